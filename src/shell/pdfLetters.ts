// Readable Arabic in a PDF that the browser has printed: its pages are written anew, and each font that they use for
// Arabic gets two more beside it. `pdfWords.ts` says what for.

import { promisify } from 'node:util'
import { deflate, inflate } from 'node:zlib'
import { BLANK, BLANK_WIDTH, INK, type PrintedFont, textOfHex, withWords } from './pdfWords'

const [packed, unpacked] = [promisify(deflate), promisify(inflate)]

/**
 * Matches only a table that starts with object 0 right after `xref`; a file whose objects are
 * listed in another way fails here and comes back untouched.
 */
const TABLE = /^xref\n0 (\d+)\n/
const ROW = 20 // bytes of an entry in the table of objects
const AT_ONCE = 8
const STREAM = ' stream\n'
const LENGTH = /\/Length (\d+)/
/**
 * Ties the order of the first keys, as the browser writes them; the digit it catches, 0 or 3,
 * decides later how codes, widths and blanks are handled.
 */
const FONT = /^\d+ 0 obj\n<<\/Type \/Font\n\/Subtype \/Type([03])\n/
const WIDTHS = /\/W \[(?:[^[\]]|\[[^\]]*\])*\]/
const USUAL_WIDTH = /\/DW (\S+?)(?=[\n>])/
const OWN_GLYPHS = '/CIDToGIDMap /Identity'
const UNSEEN = '\u200b' // a letter that readers pass over

/** What a file consists of, by number. */
type Objects = Map<number, Buffer>

interface Font extends PrintedFont {
  number: number
  dict: string
  /** Tells of the glyphs and names one without an outline; a font whose glyphs are drawings has none. */
  outlines?: { dict: string; blank: number }
}

/**
 * One above the highest number in use, or 1 for an empty map. As numbers count from 0, this is
 * also how many rows the table of objects needs.
 */
function nextNumber(objects: Objects): number {
  let last = 0
  for (const number of objects.keys()) last = Math.max(last, number)
  return last + 1
}

/**
 * Latin-1 gives one character for each byte, so the length of this text is also an offset into the
 * object. `contentOf` and `written` rely on that.
 */
const dictOf = (object: Buffer) => {
  const end = object.indexOf(STREAM)
  return object.toString('latin1', 0, end < 0 ? object.length : end)
}

async function contentOf(object: Buffer): Promise<Buffer> {
  const dict = dictOf(object)
  const start = dict.length + STREAM.length
  const bytes = object.subarray(start, start + Number(LENGTH.exec(dict)?.[1]))
  return dict.includes('/FlateDecode') ? unpacked(bytes) : bytes
}

/**
 * The packed bytes travel as Latin-1 text, so that they fit into a body; whoever makes a buffer of
 * it must use Latin-1 too, or bytes from 0x80 up are spoilt.
 */
async function streamOf(content: Buffer | string): Promise<string> {
  const bytes = await packed(content)
  return `<</Filter /FlateDecode\n/Length ${bytes.length}>>${STREAM}${bytes.toString('latin1')}\nendstream`
}

/**
 * NaN where the name is missing. No object has that number, so looking it up finds nothing and
 * callers need no check of their own.
 */
const referenceIn = (dict: string, name: string) =>
  Number(new RegExp(`/${name} \\[?(\\d+) 0 R`).exec(dict)?.[1])

/**
 * Takes rows for one code and rows for a range, where the last character counts up: `<0003> <0005>
 * <0041>` gives A for 3, B for 4 and C for 5.
 */
function textsIn(map: string): Map<number, string> {
  const texts = new Map<number, string>()
  for (const [, from, to, text] of map.matchAll(/^<(\w+)> (?:<(\w+)> )?<(\w+)>$/gm)) {
    const [first, last] = [Number.parseInt(from!, 16), Number.parseInt(to ?? from!, 16)]
    const start = textOfHex(text!)
    const end = start.charCodeAt(start.length - 1)
    // The browser names by 0000 what has no letter of its own.
    for (let code = first; code <= last && text !== '0000'; code++)
      texts.set(code, start.slice(0, -1) + String.fromCharCode(end + code - first))
  }
  return texts
}

/** Widths are written as `first [width width …]` and as `first last width`. */
function widthsIn(descendant: string): (code: number) => number {
  const widths = new Map<number, number>()
  const list = WIDTHS.exec(descendant)?.[0].slice('/W ['.length) ?? ''
  // `1 [500 600] 7 9 250` gives 500 to code 1, 600 to code 2 and 250 to codes 7, 8 and 9.
  for (const [, first, each, last, width] of list.matchAll(/(\d+) (?:\[([^\]]*)\]|(\d+) ([^\s\]]+))/g)) {
    if (each) for (const [i, one] of each.split(' ').entries()) widths.set(Number(first) + i, Number(one))
    else for (let code = Number(first); code <= Number(last); code++) widths.set(code, Number(width))
  }
  const usual = Number(USUAL_WIDTH.exec(descendant)?.[1] ?? 0)
  return code => widths.get(code) ?? usual
}

/**
 * Brings widths in the font's own units to thousandths of the font size: with a matrix of 0.01 the
 * unit is 10, and a width of 50 becomes 500. Codes outside the list get 0.
 */
function drawnWidthsIn(dict: string): (code: number) => number {
  const unit = 1000 * Number(/\/FontMatrix \[(\S+)/.exec(dict)?.[1])
  const first = Number(/\/FirstChar (\d+)/.exec(dict)?.[1])
  const widths = /\/Widths \[([^\]]*)/.exec(dict)?.[1]?.split(' ').map(Number) ?? []
  return code => (widths[code - first] ?? 0) * unit
}

/** Nothing for a font of another kind, or with an outline in every glyph. The browser empties those it doesn't use. */
async function outlinesOf(objects: Objects, font: string): Promise<Font['outlines']> {
  const partOf = (dict: string, name: string) => {
    const part = objects.get(referenceIn(dict, name))
    return part ? dictOf(part) : ''
  }
  const dict = partOf(font, 'DescendantFonts')
  const file = objects.get(referenceIn(partOf(dict, 'FontDescriptor'), 'FontFile2'))
  // Only with the identity map is a code also the number of its glyph. The blank glyph found below
  // is used as a code as well, so any other map rules the font out.
  if (!file || !dict.includes(OWN_GLYPHS)) return undefined
  const bytes = await contentOf(file)
  const tables = new Map<string, number>()
  // A TrueType file opens with 12 bytes, the number of tables at byte 4, then 16 bytes for each
  // table: its name first, its offset at byte 8.
  for (let at = 12; at < 12 + 16 * bytes.readUInt16BE(4); at += 16)
    tables.set(bytes.toString('latin1', at, at + 4), bytes.readUInt32BE(at + 8))
  const [head, places, most] = ['head', 'loca', 'maxp'].map(name => tables.get(name))
  if (!head || !places || !most) return undefined
  const isLong = bytes.readUInt16BE(head + 50)
  // Short entries hold half the offset. They needn't be doubled, as places are only compared with
  // each other.
  const placeOf = (glyph: number) =>
    isLong ? bytes.readUInt32BE(places + 4 * glyph) : bytes.readUInt16BE(places + 2 * glyph)
  // A glyph is empty if it starts where the next one does. The search goes down from the last
  // glyph and gives up at 0, which stands for missing characters.
  let blank = bytes.readUInt16BE(most + 4) - 1
  while (blank > 0 && placeOf(blank) !== placeOf(blank + 1)) blank--
  return blank > 0 ? { dict, blank } : undefined
}

/** By the name that pages call them. */
async function fontsIn(objects: Objects): Promise<Map<string, Font>> {
  const fonts = new Map<string, Font>()
  for (const [number, object] of objects) {
    const type = FONT.exec(object.toString('latin1', 0, 80))?.[1]
    const dict = type ? dictOf(object) : ''
    const map = objects.get(referenceIn(dict, 'ToUnicode'))
    const outlines = type === '0' ? await outlinesOf(objects, dict) : undefined
    if (!map || (type === '0' && !outlines)) continue
    const name = `F${number}`
    fonts.set(name, {
      name,
      number,
      dict,
      outlines,
      codeBytes: outlines ? 2 : 1,
      textOf: textsIn((await contentOf(map)).toString('latin1')),
      widthOf: outlines ? widthsIn(outlines.dict) : drawnWidthsIn(dict),
      empty: outlines?.blank,
      ink: new Set(),
      blanks: new Map(),
    })
  }
  return fonts
}

/**
 * UTF-16 with the high byte first, as maps in a PDF want it: U+0627 becomes `0627`.
 */
const hexOf = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex')

/** A map holds at most 100 entries in one list. */
function mapOf({ codeBytes }: Font, entries: readonly (readonly [code: number, text: string])[]): string {
  const codeOf = (code: number) => code.toString(16).padStart(2 * codeBytes, '0')
  const lists: string[] = []
  for (let from = 0; from < entries.length; from += 100) {
    const rows = entries.slice(from, from + 100).map(([code, text]) => `<${codeOf(code)}> <${hexOf(text)}>`)
    lists.push(`${rows.length} beginbfchar\n${rows.join('\n')}\nendbfchar\n`)
  }
  return `/CIDInit /ProcSet findresource begin
12 dict begin
begincmap
/CIDSystemInfo <</Registry (Adobe) /Ordering (UCS) /Supplement 0>> def
/CMapName /Adobe-Identity-UCS def
/CMapType 2 def
1 begincodespacerange
<${codeOf(0)}> <${codeOf(256 ** codeBytes - 1)}>
endcodespacerange
${lists.join('')}endcmap
CMapName currentdict /CMap defineresource pop
end
end`
}

/**
 * Drops the `12 0 obj` before and the `endobj` after, so that `add` can put a copy under a new
 * number.
 */
const bodyOf = (dict: string) => dict.slice(dict.indexOf('<<'), dict.lastIndexOf('>>') + 2)

/**
 * The pattern has a single group, so in `$157 0 R` the digits after `$1` are taken as part of the
 * number 57. A dictionary without the name stays as it is.
 */
const withReference = (dict: string, name: string, reference: string) =>
  dict.replace(new RegExp(`(/${name} \\[?)\\d+ 0 R`), `$1${reference}`)

/** Adds the fonts beside one, and answers their entries for the pages that use it. */
async function addFonts(objects: Objects, font: Font): Promise<string> {
  // Takes the number and fills it in one go, without awaiting, so no two objects get the same.
  // Inner calls finish first, and an object can name those it refers to.
  const add = (body: string) => {
    const number = nextNumber(objects)
    objects.set(number, Buffer.from(`${number} 0 obj\n${body}\nendobj\n`, 'latin1'))
    return `${number} 0 R`
  }
  const dict = bodyOf(font.dict)
  // Codes were given out as 1, 2, 3 … in the order of insertion, so the position in this list is
  // the code less one. The widths below lean on that.
  const letters = [...font.blanks].map(([text, code]) => [code, text] as const)
  const widths = letters.map(([, text]) => text.length * BLANK_WIDTH)
  const named = async (own: string, entries: Parameters<typeof mapOf>[1]) =>
    add(withReference(own, 'ToUnicode', add(await streamOf(mapOf(font, entries)))))

  const asGlyphs = async (outlines: NonNullable<Font['outlines']>) => {
    // Two bytes for each code: 0 keeps glyph 0, and all the others lead to the one blank glyph.
    // Letters differ only in their code, text and width.
    const glyphs = Buffer.alloc(2 * (letters.length + 1))
    for (let at = 2; at < glyphs.length; at += 2) glyphs.writeUInt16BE(outlines.blank, at)
    const own = bodyOf(outlines.dict)
      .replace(WIDTHS, `/W [1 [${widths.join(' ')}]]`)
      .replace(OWN_GLYPHS, `/CIDToGIDMap ${add(await streamOf(glyphs))}`)
    return withReference(dict, 'DescendantFonts', add(own))
  }
  const asDrawings = async () => {
    // The way back from `drawnWidthsIn`: with a matrix of 0.01, a blank of 500 thousandths is
    // written as 50.
    const unit = Number(/\/FontMatrix \[(\S+)/.exec(dict)?.[1]) * 1000
    const nothing = add(await streamOf('0 0 d0'))
    return dict
      .replace(/\/FirstChar \d+/, '/FirstChar 1')
      .replace(/\/LastChar \d+/, `/LastChar ${letters.length}`)
      .replace(/\/Widths \[[^\]]*/, `/Widths [${widths.map(width => width / unit).join(' ')}`)
      .replace(/\/Differences \[[^\]]*/, `/Differences [1${' /blank'.repeat(letters.length)}`)
      .replace(/\/CharProcs <<[^>]*/, `/CharProcs <</blank ${nothing}`)
  }
  // The browser's viewer heeds the empty text around ink only if the font knows its one character.
  const ink = await named(dict, [[0, '\0'], ...[...font.ink].map(code => [code, UNSEEN] as const)])
  const entries = [`/${font.name}${INK} ${ink}`]
  // The blanks of a word are all written in the font of its first piece, so a font that only draws
  // later pieces has ink but no letters.
  if (letters.length) {
    const blanks = font.outlines ? await asGlyphs(font.outlines) : await asDrawings()
    entries.push(`/${font.name}${BLANK} ${await named(blanks, letters)}`)
  }
  return entries.join('\n')
}

/**
 * Either a stream that tells nothing but its filter and length, as pages have, or a form. Other
 * streams with so plain a dictionary pass too, and keep their bytes if `withWords` changes
 * nothing.
 */
const CONTENT = /^\d+ 0 obj\n<<(?:\/Filter \/FlateDecode\n\/Length \d+>>$|[\s\S]*\/Subtype \/Form\b)/
const isContent = (object: Buffer) => object.includes(STREAM) && CONTENT.test(dictOf(object))

/**
 * Must be through before `addFonts` runs, since `withWords` fills `ink` and `blanks` of the fonts
 * on the way. All pages share these sets, so a letter has the same code throughout the file.
 */
async function rewriteContents(objects: Objects, fonts: ReadonlyMap<string, Font>): Promise<void> {
  const numbers = [...objects].flatMap(([number, object]) => (isContent(object) ? number : []))
  for (let from = 0; from < numbers.length; from += AT_ONCE)
    await Promise.all(
      numbers.slice(from, from + AT_ONCE).map(async number => {
        const object = objects.get(number)!
        const old = (await contentOf(object)).toString('latin1')
        const content = withWords(old, fonts)
        if (content === old) return
        const bytes = await packed(Buffer.from(content, 'latin1'))
        const head = dictOf(object).replace(LENGTH, `/Length ${bytes.length}`) + STREAM
        objects.set(
          number,
          Buffer.concat([Buffer.from(head, 'latin1'), bytes, Buffer.from('\nendstream\nendobj\n')]),
        )
      }),
    )
}

/** `pdf` as the browser wrote it; one that is written otherwise comes back as it is. */
export async function withReadableLetters(pdf: Buffer): Promise<Buffer> {
  const end = /startxref\n(\d+)\n%%EOF\s*$/.exec(pdf.toString('latin1', Math.max(0, pdf.length - 64)))
  // NaN if the end of the file isn't as expected, which the check below treats like a missing
  // table.
  const start = Number(end?.[1])
  const [head, count] = TABLE.exec(pdf.toString('latin1', start || 0, start + 40)) ?? []
  if (!start || !head) return pdf
  const rows = start + head.length
  // In `0000000017 00000 n ` the offset takes the first ten characters, and character 17 tells
  // whether the object is in use.
  const places = Array.from({ length: Number(count) }, (_none, number) => {
    const row = pdf.toString('latin1', rows + number * ROW, rows + (number + 1) * ROW)
    return { number, isUsed: row[17] === 'n', at: Number(row.slice(0, 10)) }
  })
    .filter(({ isUsed }) => isUsed)
    .sort((a, b) => a.at - b.at)
  // An object reaches to the start of the next, the last one to the table; hence the sorting by
  // place. The slices share memory with `pdf` and must not be written to.
  const objects: Objects = new Map(
    places.map(({ number, at }, i) => [number, pdf.subarray(at, places[i + 1]?.at ?? start)]),
  )
  const fonts = await fontsIn(objects)
  await rewriteContents(objects, fonts)
  const more = new Map<string, string>()
  // The key is the very entry that stands in the resources of a page, such as `/F4 4 0 R`, because
  // `written` looks it up letter by letter.
  for (const font of fonts.values())
    if (font.ink.size) more.set(`/${font.name} ${font.number} 0 R`, await addFonts(objects, font))
  if (!more.size) return pdf
  return written(
    pdf.subarray(0, places[0]!.at),
    objects,
    more,
    pdf.toString('latin1', rows + Number(count) * ROW),
  )
}

const FONT_ENTRY = /\/F\d+ \d+ 0 R/g

function written(head: Buffer, objects: Objects, more: ReadonlyMap<string, string>, trailer: string): Buffer {
  const parts = [head]
  const count = nextNumber(objects)
  // Numbers without an object keep this row, which marks them as free. Each row must have exactly
  // 20 bytes, since readers jump to a row by its number.
  const rows = Array.from({ length: count }, () => '0000000000 65535 f \n')
  let at = head.length
  for (const [number, object] of objects) {
    const dict = dictOf(object)
    // `/F4 4 0 R` stays and is followed by `/F4Ink 57 0 R` and, where there are blanks, `/F4Blank
    // 60 0 R`.
    const longer = dict.replace(FONT_ENTRY, entry =>
      more.has(entry) ? `${entry}\n${more.get(entry)}` : entry,
    )
    const own = longer === dict ? [object] : [Buffer.from(longer, 'latin1'), object.subarray(dict.length)]
    rows[number] = `${String(at).padStart(10, '0')} 00000 n \n`
    for (const part of own) {
      parts.push(part)
      at += part.length
    }
  }
  // By now `at` is where the table begins. Objects have moved and grown in number, so both the
  // size and the start in the old trailer must be replaced.
  const tail = trailer.replace(/\/Size \d+/, `/Size ${count}`).replace(/startxref\n\d+/, `startxref\n${at}`)
  return Buffer.concat([...parts, Buffer.from(`xref\n0 ${count}\n${rows.join('')}${tail}`, 'latin1')])
}
