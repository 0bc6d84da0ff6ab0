// The server's half of the Secure Remote Password exchange, in the user pool's variant.
import { createHash, createHmac, getDiffieHellman, hkdfSync, randomBytes } from 'node:crypto';

/** One exchange: the data for the client, and the check of its answer. */
export interface SrpChallenge {
  parameters: { SALT: string; SRP_B: string; SECRET_BLOCK: string };
  /** Whether the signature proves that the client knows the password. */
  isProvenBy(signature: string, timestamp: string): boolean;
}

interface SrpClient {
  /** The pool's id after its underscore. */
  poolName: string;
  userId: string;
  password: string;
  /** The client's public value, in hexadecimal digits. */
  srpA: string;
}

const KEY_INFO = 'Caldera Derived Key';
const KEY_BYTES = 16;

const numberOf = (bytes: Buffer) => BigInt(`0x${bytes.toString('hex')}`);
const N = numberOf(getDiffieHellman('modp15').getPrime());
const g = 2n;

/** Returns null for an unsafe public value, which would allow a valid signature without the password. */
export function challenge({ poolName, userId, password, srpA }: SrpClient): SrpChallenge | null {
  if (!/^[\da-f]+$/i.test(srpA)) return null;
  const A = BigInt(`0x${srpA}`);
  if (A % N === 0n) return null;
  const salt = numberOf(randomBytes(16));
  const b = numberOf(randomBytes(32));
  const block = randomBytes(48);
  const k = numberOf(hash(pad(N), pad(g)));
  const x = numberOf(hash(pad(salt), hash(Buffer.from(`${poolName}${userId}:${password}`))));
  const v = power(g, x);
  const B = (k * v + power(g, b)) % N;
  return {
    parameters: { SALT: salt.toString(16), SRP_B: B.toString(16), SECRET_BLOCK: block.toString('base64') },
    isProvenBy(signature, timestamp) {
      const u = numberOf(hash(pad(A), pad(B)));
      const S = power(A * power(v, u), b);
      const key = Buffer.from(hkdfSync('sha256', pad(S), pad(u), KEY_INFO, KEY_BYTES));
      const expected = createHmac('sha256', key)
        .update(poolName)
        .update(userId)
        .update(block)
        .update(timestamp);
      return signature === expected.digest('base64');
    },
  };
}

const hash = (...parts: Buffer[]) => createHash('sha256').update(Buffer.concat(parts)).digest();

/** Big-endian bytes that read as a positive number in two's complement. */
function pad(value: bigint): Buffer {
  const digits = value.toString(16);
  const even = digits.length % 2 === 0 ? digits : `0${digits}`;
  return Buffer.from(/^[89a-f]/.test(even) ? `00${even}` : even, 'hex');
}

function power(base: bigint, exponent: bigint): bigint {
  let result = 1n;
  for (let factor = base % N, rest = exponent; rest > 0n; factor = (factor * factor) % N, rest >>= 1n) {
    if (rest & 1n) result = (result * factor) % N;
  }
  return result;
}
