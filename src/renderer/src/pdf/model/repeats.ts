// What a file repeats of a line beside its pages: the addresses behind links, and words that were hidden by signs in their
// place. Its properties, bookmarks, links and remarks must not tell them.

import {
  type PDFContext,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  type PDFObject,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib'
import { literal } from '../../../../common/literal'
import { type ChangedLine, plain, retitled } from './bookmarks'
import type { PdfRect } from './geometry'
import { decoded, followed } from './linkAddresses'
import { arrayIn, asDict, decodeStream, dictIn, key, nameOf, numbersIn, resolved, textOf } from './objects'

/**
 * One block, star or underscore is enough, but x takes three in a row, so that a word with an x in
 * it is no sign.
 */
const SIGN = '(?:[\\u2580-\\u259f■▬▮●*_…]+|x{3,})'
/**
 * Signs parted only by blanks are one gap: "████ ████" stands for "Eleanor Whitcombe" as a whole.
 */
const SIGNS = new RegExp(`${SIGN}(?:\\s+${SIGN})*`, 'giu')
const HIDDEN = '███'
const TELLING = ['Title', 'Subject', 'Keywords', 'Author', 'Alt', 'E', 'ActualText', 'Contents']

/**
 * Takes off what surrounds the words, so "£5,000" is searched for as "5,000".
 */
const EDGES = /^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu

/** The words of a line that stood where it has signs now. */
export function hiddenWords({ before, after }: Pick<ChangedLine, 'before' | 'after'>): string[] {
  const rest = plain(after).split(SIGNS)
  if (rest.length < 2) return []
  // What is left between the signs must match the old line from end to end, and the groups catch
  // what stood in the gaps. "Ms ████ pays ███." becomes "Ms", a group, "pays", a group and a full
  // stop. If anything else changed there is no match and no word.
  const found = new RegExp(`^${rest.map(literal).join('(.+?)')}$`, 'u').exec(plain(before))
  return (found?.slice(1) ?? [])
    .map(words => words.replace(EDGES, ''))
    .filter(words => /[\p{L}\p{N}]{2}/u.test(words))
}

/** Finds whole words, also where they go on in another row, or stand in XML. */
export const anyOf = (hidden: readonly string[]) => {
  const patterns = hidden.map(words => literal(words).replace(/ /g, '\\s+').replace(/&/g, '&(?:amp;)?'))
  // The lookarounds stand in for \b, which knows only ASCII letters and would find no edge of an
  // Arabic word. The list must not be empty, or the pattern would match empty places.
  return new RegExp(`(?<![\\p{L}\\p{N}])(?:${patterns.join('|')})(?![\\p{L}\\p{N}])`, 'giu')
}

export function hideRepeats({ context, catalog }: PDFDocument, lines: readonly ChangedLine[]): void {
  // Longer words come first, because an alternation takes the first branch that fits: "Eleanor"
  // before "Eleanor Whitcombe" would leave the surname.
  const hidden = [...new Set(lines.flatMap(hiddenWords))].sort((a, b) => b.length - a.length)
  if (!hidden.length) return
  const words = anyOf(hidden)
  const without = (text: string) => text.replace(words, HIDDEN)
  const clean = (dict: PDFDict) => {
    for (const name of TELLING) {
      const text = textOf(context, dict.get(key(name)))
      if (text !== undefined && without(text) !== text)
        dict.set(key(name), PDFHexString.fromText(without(text)))
    }
    // The address is compared in its decoded form, and the action goes as a whole, since an
    // address with signs in it would lead nowhere.
    const address = decoded(textOf(context, dictIn(context, dict, 'A')?.get(key('URI'))) ?? '')
    if (without(address) !== address) dict.delete(key('A'))
    // Only dictionaries written in place are entered. One behind a reference gets its turn in the
    // loop over the indirect objects, so the recursion cannot run in circles.
    for (const value of dict.values()) if (value instanceof PDFDict) clean(value)
  }
  for (const [, object] of context.enumerateIndirectObjects()) if (object instanceof PDFDict) clean(object)
  const metadata = resolved(context, catalog.get(key('Metadata')))
  if (metadata instanceof PDFStream) {
    const text = new TextDecoder().decode(decodeStream(metadata))
    // The new stream starts with an empty dictionary and has to be told again what it is.
    const look = { Type: 'Metadata', Subtype: 'XML' }
    if (without(text) !== text)
      catalog.set(
        key('Metadata'),
        context.register(context.stream(new TextEncoder().encode(without(text)), look)),
      )
  }
}

/**
 * The widths need only touch, but the heights must share more than half of the first one's, so the
 * line goes first. A line from 0 to 10 does not meet a link from 6 to 20, which shares only 4.
 */
const meet = ([ax, ay, bx, by]: PdfRect, [cx, cy, dx, dy]: PdfRect) =>
  ax < dx && cx < bx && Math.min(by, dy) - Math.max(ay, cy) > (by - ay) / 2

export function annotationsOf(context: PDFContext, page: PDFDict, kinds: readonly string[]): PDFDict[] {
  return (arrayIn(context, page, 'Annots')?.asArray() ?? [])
    .map((entry: PDFObject) => asDict(context, entry))
    .filter(link => link !== undefined)
    .filter(link => kinds.includes(nameOf(context, link.get(key('Subtype'))) ?? ''))
}

/** Whoever corrects an address means the link that stands on it as well. */
export function followLinks({ context }: PDFDocument, lines: readonly ChangedLine[]): void {
  for (const line of lines)
    for (const link of annotationsOf(context, line.page.dict, ['Link'])) {
      const rect = numbersIn(context, link, 'Rect') as unknown as PdfRect | undefined
      if (!rect || !meet(line.rect, rect)) continue
      const told = textOf(context, link.get(key('Contents')))
      // Undefined stands for a text that is missing or needs no change, and then Contents is left
      // alone.
      const next = told === undefined ? undefined : retitled(told, line)
      if (next !== undefined) link.set(key('Contents'), PDFHexString.fromText(next))
      const action = dictIn(context, link, 'A')
      const address = textOf(context, action?.get(key('URI')))
      // Three outcomes: undefined without an address, null when the link has to lose its action,
      // and otherwise the address to write, if it differs.
      const changed = address === undefined ? address : followed(address, line)
      if (changed === null) link.delete(key('A'))
      else if (changed !== undefined && changed !== address) action!.set(key('URI'), PDFString.of(changed))
    }
}
