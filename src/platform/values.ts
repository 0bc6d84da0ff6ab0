/** Turns what may cross between the halves into text and back. */
export interface ValueCodec {
  /** Throws for what cannot cross: functions, symbols, big integers, maps, sets and cycles. */
  encode(value: unknown): string;
  decode(text: string): unknown;
}

export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

/**
 * Plain records, lists, texts, numbers and flags travel as their JSON text, marked with "=". Where JSON alone
 * would lose something (undefined, NaN, the infinities, dates, bytes), the text is marked with "~" and holds
 * stand-ins: records with the single key NUL. So most messages cost no more than JSON itself.
 *
 * This function is also sent to the page as text and runs before the page's scripts. It uses nothing from
 * outside its own body and keeps the built-ins it needs, so that a page that replaces them breaks nothing here.
 */
export function createValueCodec(base64: Base64): ValueCodec {
  const STAND_IN = '\u0000';
  const { parse, stringify } = JSON;
  const { isArray } = Array;
  const { keys, create } = Object;
  const { isFinite: isFiniteNumber } = Number;
  const { isView } = ArrayBuffer;
  const Bytes = Uint8Array;
  const Buffer = ArrayBuffer;
  const Moment = Date;
  const Maps = Map;
  const Sets = Set;
  const Failure = TypeError;
  const restOf = Function.prototype.call.bind(String.prototype.slice) as (
    text: string,
    from: number,
  ) => string;
  type Fields = Record<string, unknown>;

  /** Whether JSON alone carries the value exactly. */
  function isJson(value: unknown): boolean {
    if (value === null) return true;
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return true;
      case 'number':
        return isFiniteNumber(value);
      case 'object':
        break;
      default:
        return false;
    }
    if (isArray(value)) {
      for (let i = 0; i < value.length; i++) if (!isJson(value[i])) return false;
      return true;
    }
    if (isView(value)) return false;
    const names = keys(value);
    if (names.length === 0) return !isSpecialObject(value);
    for (let i = 0; i < names.length; i++) {
      const name = names[i]!;
      if (name === STAND_IN || !isJson((value as Fields)[name])) return false;
    }
    return true;
  }

  function isSpecialObject(value: object): boolean {
    return (
      value instanceof Moment || value instanceof Buffer || value instanceof Maps || value instanceof Sets
    );
  }

  function standIn(kind: string, content?: unknown): Fields {
    const record: Fields = create(null);
    record[STAND_IN] = kind;
    if (content !== undefined) record.v = content;
    return record;
  }

  function toJson(value: unknown): unknown {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
    if (value === undefined) return standIn('undefined');
    if (typeof value === 'number') return isFiniteNumber(value) ? value : standIn('number', `${value}`);
    if (typeof value !== 'object') throw new Failure(`A ${typeof value} cannot cross to the other half`);
    if (isArray(value)) {
      const list: unknown[] = [];
      for (let i = 0; i < value.length; i++) list[i] = toJson(value[i]);
      return list;
    }
    if (isView(value)) {
      return standIn(
        'bytes',
        base64.encode(new Bytes(value.buffer as ArrayBuffer, value.byteOffset, value.byteLength)),
      );
    }
    if (value instanceof Buffer) return standIn('buffer', base64.encode(new Bytes(value)));
    if (value instanceof Moment) return standIn('date', toJson(+value));
    if (value instanceof Maps || value instanceof Sets) {
      throw new Failure('A map or set cannot cross to the other half');
    }
    const record: Fields = create(null);
    const names = keys(value);
    let escaped = false;
    for (let i = 0; i < names.length; i++) {
      const name = names[i]!;
      if (name === STAND_IN) escaped = true;
      record[name] = toJson((value as Fields)[name]);
    }
    return escaped ? standIn('record', record) : record;
  }

  function fromFields(record: Fields): Fields {
    const names = keys(record);
    for (let i = 0; i < names.length; i++) record[names[i]!] = fromJson(record[names[i]!]);
    return record;
  }

  function fromJson(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value;
    if (isArray(value)) {
      for (let i = 0; i < value.length; i++) value[i] = fromJson(value[i]);
      return value;
    }
    const record = value as Fields;
    switch (record[STAND_IN]) {
      case undefined:
        return fromFields(record);
      case 'undefined':
        return undefined;
      case 'number':
        return +(record.v as string);
      case 'bytes':
        return base64.decode(record.v as string);
      case 'buffer':
        return base64.decode(record.v as string).buffer;
      case 'date':
        return new Moment(fromJson(record.v) as number);
      case 'record':
        return fromFields(record.v as Fields);
      default:
        throw new Failure('An unknown stand-in arrived from the other half');
    }
  }

  return {
    encode: (value) => (isJson(value) ? `=${stringify(value)}` : `~${stringify(toJson(value))}`),
    decode: (text) => {
      const value: unknown = parse(restOf(text, 1));
      return text[0] === '~' ? fromJson(value) : value;
    },
  };
}

/** The codec of the main process. */
export const nodeValues: ValueCodec = createValueCodec({
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  // A copy with a buffer of its own: small Node.js buffers share one, and `buffer` may be passed on.
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
});
