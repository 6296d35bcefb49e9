// A page's text as it is read and copied: its lines in order, and what stands between them.

import type { PageContent, TextBlock, Word } from './analysis'
import { RTL_LETTER } from './arabic'
import { TAB_TO_LEFT, withTablesRead } from './cells'
import { editOf, type PdfEdit, type TextEdit } from './edits'
import { type Box, type PageBox, toPdfRect } from './geometry'
import { inReadingOrder, isBeside, wrappedLines } from './readingOrder'

export interface ReadableLine {
  line: TextBlock | TextEdit
  mark: string // an unseen one, which is not copied
  words: readonly Word[] | null // null for a line that was typed here
  after: string // begins with a mark where the next line goes on in Latin letters
}

/** Letter marks: what follows is laid out as after an Arabic or a Latin letter. */
const AFTER_ARABIC = '\u061c'
const AFTER_LATIN = '\u200e'
/** Browsers part a word at a line's end by a hyphen of its own kind. */
const UNTYPED = new RegExp(`${AFTER_ARABIC}|${AFTER_LATIN}|\u2010 `, 'g')
const PARTED = /[\p{L}\p{N}]-$|[([{«]$/u // no blank follows
/** A Latin name that goes on in a number is laid out as one word: HR-07. */
const LATIN_PARTED = /\p{Script=Latin}[\p{L}\p{N}]*-$/u
const FIRST_LETTER = /\p{L}/u
const LAST_LETTER = /\p{L}(?=\P{L}*$)/u

/** What was typed, of the text that the page shows to be selected. Marks of tables stay, for `clipOfText`. */
export const typedText = (text: string) => text.replace(UNTYPED, '').replace(/[\s\u200f]+$/, '')

const NUMBER = /^\p{N}[\p{N}.,:/-]*$/u

/** Of a line that runs from the right: after a Latin letter, the numbers at its start run from the left. */
function wordsAfterLatin(words: readonly Word[]): readonly Word[] | undefined {
  const end = words.findIndex(({ text }) => text !== ' ' && !NUMBER.test(text))
  const length = words.slice(0, end < 0 ? undefined : end).findLastIndex(({ text }) => text !== ' ') + 1
  return length > 1 ? [...words.slice(0, length).reverse(), ...words.slice(length)] : undefined
}

export function readableLines(
  index: number,
  box: PageBox,
  { texts }: PageContent,
  edits: readonly PdfEdit[],
): ReadableLine[] {
  const own = texts.map((block): (TextBlock | TextEdit) & { drawn: number; cell?: Box } => {
    const edit = editOf(edits, 'text', index, toPdfRect(box, block))
    return { ...(edit ?? block), drawn: block.drawn, cell: block.tableCell ?? block.cell }
  })
  const added = edits.filter((edit): edit is TextEdit => edit.kind === 'text' && !edit.cover)
  const read = withTablesRead(
    inReadingOrder([...own, ...added.map(edit => ({ ...edit, drawn: Number.POSITIVE_INFINITY }))]),
  )
  const lines = read.map(([line]) => line)
  const isWrapped = wrappedLines(lines).map((goesOn, i) => (read[i]![1] ? read[i]![1] === ' ' : goesOn))
  const wordsBeforeLatin = (i: number) => {
    const words = isWrapped[i] && 'wordsBeforeLatin' in lines[i]! && lines[i]!.wordsBeforeLatin
    if (!words) return undefined
    const next = lines[i + 1]!.text
    const letter = FIRST_LETTER.exec(next)?.[0]
    const isLatin = !!letter && !RTL_LETTER.test(letter)
    return isLatin || (/^\p{N}/u.test(next) && LATIN_PARTED.test(words.at(-1)!.text)) ? words : undefined
  }
  const between = (i: number) => {
    const last = wordsBeforeLatin(i)?.at(-1)?.text
    if (last) return AFTER_LATIN + (PARTED.test(last) ? '' : ' ')
    if (isWrapped[i]) return PARTED.test(lines[i]!.text) ? '' : ' '
    const [line, next] = [lines[i]!, lines[i + 1]]
    if (read[i]![1] !== undefined) return read[i]![1]
    if (!next || !isBeside(line, next)) return '\n'
    return next.x < line.x ? TAB_TO_LEFT : '\t'
  }
  let letter: string | undefined // the last one of the paragraph so far, where the line goes on from one
  return lines.map((line, i) => {
    const own = 'words' in line ? line.words : null
    const isAfterArabic = !!letter && RTL_LETTER.test(letter)
    const other =
      isAfterArabic && 'wordsAfterArabic' in line
        ? line.wordsAfterArabic
        : letter && !isAfterArabic && line.rtl && own && wordsAfterLatin(own)
    letter = isWrapped[i] ? (LAST_LETTER.exec(line.text)?.[0] ?? letter) : undefined
    const mark = isAfterArabic ? AFTER_ARABIC : AFTER_LATIN
    return { line, mark: other ? mark : '', words: other || wordsBeforeLatin(i) || own, after: between(i) }
  })
}

export const textOfLines = (lines: readonly ReadableLine[]) =>
  typedText(
    lines
      .flatMap(({ line, words, after }) => [...(words?.map(word => word.text) ?? [line.text]), after])
      .join(''),
  )
