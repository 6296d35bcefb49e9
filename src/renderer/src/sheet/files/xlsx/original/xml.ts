// Pieces of new XML for a part that may give its elements a prefix, and a part put together from pieces.

export const prefixed = (xml: string, prefix: string): string =>
  prefix ? xml.replace(/<(\/?)(?=[A-Za-z][\w.-]*[\s/>])/g, `<$1${prefix}`) : xml

/** Elements of the prefix without it, as new ones are written. */
export const unprefixed = (xml: string, prefix: string): string =>
  prefix ? xml.replaceAll(`<${prefix}`, '<').replaceAll(`</${prefix}`, '</') : xml

const SIGNS: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

export const unescapeXml = (text: string): string =>
  text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (whole, hex, decimal, name) =>
    hex || decimal
      ? String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal))
      : (SIGNS[name] ?? whole),
  )

/** What stands before the root element of a part. */
export const headOf = (source: string): string => /^\ufeff?\s*(?:<[?!][^>]*>\s*)*/.exec(source)?.[0] ?? ''

export function joined(pieces: readonly (Uint8Array | string)[]): Uint8Array {
  const encoder = new TextEncoder()
  const bytes = pieces.map(piece => (typeof piece === 'string' ? encoder.encode(piece) : piece))
  const all = new Uint8Array(bytes.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const piece of bytes) {
    all.set(piece, at)
    at += piece.length
  }
  return all
}

/** For what has no sound way in a sheet: the next larger unit is written anew. Without a sheet, the whole workbook. */
export class Unpatchable extends Error {
  constructor(
    reason: string,
    readonly sheet?: number,
    /** Only these of its cells. */
    readonly cells: readonly string[] = [],
  ) {
    super(reason)
  }
}
