/** Lets the page fetch from the program's own schemes, each under the address where the browser can do so. */
export function fetchOwnSchemes(fetchable: Array<{ scheme: string; alias: string }>): void {
  const Address = URL;
  const asText = (target: unknown) =>
    typeof target === 'string' ? target : target instanceof Address ? target.href : null;

  const { fetch } = globalThis;
  globalThis.fetch = (target, init) => {
    const url = asText(target);
    for (let i = 0; url !== null && i < fetchable.length; i++) {
      const { scheme, alias } = fetchable[i]!;
      if (url.startsWith(`${scheme}://`)) return fetch(alias + url.slice(scheme.length + 3), init);
    }
    return fetch(target, init);
  };
}
