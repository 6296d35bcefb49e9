// Pieces of new XML in a part: all other bytes of it stay, and its elements may have a prefix.

import { OPEN, type Token, type XmlScanner } from '../../../../office/xmlScanner'
import { MAX_COLS } from '../../../model/records'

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

function joined(pieces: readonly (Uint8Array | string)[]): Uint8Array {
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

const decoder = new TextDecoder()

/** A part of which pieces are replaced, from its beginning to its end. */
export class Splice {
  private readonly pieces: (Uint8Array | string)[] = []
  private copied = 0

  constructor(private readonly bytes: Uint8Array) {}

  text(from: number, to: number): string {
    return decoder.decode(this.bytes.subarray(from, to))
  }

  replace(from: number, to: number, xml: string): void {
    this.pieces.push(this.bytes.subarray(this.copied, from), xml)
    this.copied = to
  }

  insert(at: number, xml: string): void {
    if (xml) this.replace(at, at, xml)
  }

  /** The bytes themselves where nothing was replaced. */
  finish(): Uint8Array {
    if (!this.pieces.length) return this.bytes
    return joined([...this.pieces, this.bytes.subarray(this.copied)])
  }
}

/** The prefix of an element, with its colon, by its name or its tag. */
export const prefixOf = (element: string): string => /^<?([^\s:/<>]+:)?/.exec(element)?.[1] ?? ''

/** An empty element, given by its tag, with content. */
export const filled = (tag: string, content: string): string =>
  `${tag.replace(/\s*\/>$/, '>')}${content}</${/^<([^\s/>]+)/.exec(tag)?.[1]}>`

/** Whether the rows of a worksheet begin here. */
export const opensRows = (token: Token, { depth, name }: XmlScanner): boolean =>
  token === OPEN && depth === 2 && name === 'sheetData'

/** The row that was just opened: without a number it follows the last one. */
export function rowAfter(last: number, scanner: XmlScanner): number {
  const number = scanner.numberIn('r')
  return number > 0 ? number - 1 : last + 1
}

/** The same for the column of a cell. */
export function columnAfter(last: number, scanner: XmlScanner): number {
  const place = scanner.cell('r')
  return place < 0 ? last + 1 : place % MAX_COLS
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
