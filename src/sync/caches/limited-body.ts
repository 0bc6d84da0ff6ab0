/** The body of a response, given up with the error text as soon as it is longer than `maxBytes`. */
export async function readLimitedBody(
  response: Response,
  maxBytes: number,
  tooLarge: string,
): Promise<Uint8Array> {
  const { body } = response;
  if (!body) return new Uint8Array();
  const chunks: Uint8Array[] = [];
  let total = Number(response.headers.get('content-length')) > maxBytes ? Number.POSITIVE_INFINITY : 0;
  const reader = body.getReader();
  try {
    while (total <= maxBytes) {
      const { done, value } = await reader.read();
      if (done) return Buffer.concat(chunks);
      chunks.push(value);
      total += value.length;
    }
    throw new Error(tooLarge);
  } finally {
    await reader.cancel().catch(() => {}); // the failure, or the bytes, matter more
  }
}
