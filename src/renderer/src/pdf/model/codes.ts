// The codes in the strings of a composite font, where the file brings its own map from them to the font's glyphs.

import { type PDFContext, type PDFObject, PDFStream } from '@cantoo/pdf-lib'
import { decodeStream, key, nameOf, numberIn, resolved, toLatin1 } from './objects'

export interface Codes {
  bytes: 1 | 2 // of one code
  glyph: (code: number) => number
}

const IDENTITY: Codes = { bytes: 2, glyph: code => code }
const MAX_RANGE = 70_000

const HEX = '<\\s*([\\da-fA-F]+)\\s*>'
const SPACES = new RegExp(`${HEX}\\s*${HEX}`, 'g')
const RANGES = new RegExp(`${HEX}\\s*${HEX}\\s*(\\d+)`, 'g')
const CHARS = new RegExp(`${HEX}\\s*(\\d+)`, 'g')

const sections = (map: string, name: string) =>
  [...map.matchAll(new RegExp(`begin${name}([^]*?)end${name}`, 'g'))].map(found => found[1]!).join('\n')

/** Nothing for maps that are known by name alone, build on another one, run downward or mix lengths. */
export function codesOf(context: PDFContext, encoding: PDFObject | undefined): Codes | undefined {
  if (nameOf(context, encoding) === 'Identity-H') return IDENTITY
  const stream = resolved(context, encoding)
  if (!(stream instanceof PDFStream) || stream.dict.has(key('UseCMap'))) return undefined
  const map = toLatin1(decodeStream(stream))
  const isDownward = numberIn(context, stream.dict.get(key('WMode'))) === 1 || /\/WMode\s+1\b/.test(map)
  if (isDownward || /\busecmap\b/.test(map)) return undefined
  const lengths = new Set(
    [...sections(map, 'codespacerange').matchAll(SPACES)].flatMap(([, from, to]) => [
      from!.length,
      to!.length,
    ]),
  )
  const [digits] = lengths
  if (lengths.size !== 1 || (digits !== 2 && digits !== 4)) return undefined
  const glyphs = new Map<number, number>()
  for (const [, first, last, glyph] of sections(map, 'cidrange').matchAll(RANGES)) {
    const [from, to] = [Number.parseInt(first!, 16), Number.parseInt(last!, 16)]
    for (let code = from; code <= Math.min(to, from + MAX_RANGE); code++)
      glyphs.set(code, Number(glyph) + code - from)
  }
  for (const [, code, glyph] of sections(map, 'cidchar').matchAll(CHARS))
    glyphs.set(Number.parseInt(code!, 16), Number(glyph))
  return { bytes: digits === 2 ? 1 : 2, glyph: code => glyphs.get(code) ?? 0 }
}
