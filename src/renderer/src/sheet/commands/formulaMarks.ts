// Formulas in text fields: after an Arabic name or text a mark keeps what follows in its place, or the arguments of a
// formula would change places on screen. Only the field holds these marks, never an edit or a cell.

import { sameEnds } from '../../../../common/matches'

const MARK = '\u200e'
const PIECES = /"(?:[^"]|"")*"?|'(?:[^']|'')*'?|[\p{L}\p{M}\p{N}_.]+/gu
const ARABIC = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

type Field = HTMLInputElement | HTMLTextAreaElement

/** The places in the text that a mark follows. */
function marksOf(text: string): number[] {
  if (!text.startsWith('=') || !ARABIC.test(text)) return []
  return [...text.matchAll(PIECES)].flatMap(({ 0: piece, index }) => {
    const end = index + piece.length
    return ARABIC.test(piece) && end < text.length ? [end] : []
  })
}

function marked(text: string): string {
  let from = 0
  const parts = marksOf(text).map(end => text.slice(from, (from = end)))
  return [...parts, text.slice(from)].join(MARK)
}

/** What was last written into each field: tells its marks from those that are the user's own. */
const written = new WeakMap<Field, string>()

/** Where the marks of the last writing are now; something in one place was typed or deleted since. */
function writtenMarks(field: Field): number[] {
  const text = written.get(field) ?? ''
  const marks = marksOf(text).map((at, index) => at + index)
  if (!marks.length) return marks
  const [before, { value }] = [marked(text), field]
  const { head, tail } = sameEnds(before, value)
  const moved = value.length - before.length
  return marks.flatMap(at => (at < head ? at : at >= before.length - tail ? at + moved : []))
}

/** Marks in a formula mean something only inside a text in quotes. */
const idleMarks = (value: string): number[] =>
  value.startsWith('=') && value.includes(MARK)
    ? [...value.matchAll(/"(?:[^"]|"")*"?|\u200e/g)].flatMap(({ 0: part, index }) =>
        part === MARK ? index : [],
      )
    : []

/** The text of a field, and what is selected of it. */
export function readField(field: Field) {
  const { value, selectionStart, selectionEnd } = field
  const marks = new Set([...writtenMarks(field), ...idleMarks(value)])
  const plain = (end?: number | null) =>
    value.slice(0, end ?? undefined).replace(/\u200e/g, (mark, at: number) => (marks.has(at) ? '' : mark))
  return { text: plain(), start: plain(selectionStart).length, end: plain(selectionEnd).length }
}

/** False when the field holds the text already: writing it would end a composition. */
export function writeField(field: Field, text: string): boolean {
  const value = marked(text)
  written.set(field, text)
  if (field.value === value) return false
  field.value = value
  return true
}

export function selectInField(field: Field, start: number, end = start): void {
  const marks = marksOf(readField(field).text)
  const place = (at: number) => at + marks.filter(mark => mark < at).length
  field.setSelectionRange(place(start), place(end))
}

/** An arrow key passes a mark together with what stands beside it. */
export function passMark(field: Field, key: string): void {
  const { value, selectionStart: at, selectionEnd } = field
  if (at === null || at !== selectionEnd) return
  if (key === 'ArrowRight' && value[at] === MARK) field.setSelectionRange(at + 1, at + 1)
  else if (key === 'ArrowLeft' && value[at - 1] === MARK) field.setSelectionRange(at - 1, at - 1)
}

/** What is copied of a formula has no marks. */
export function copyFromField(field: Field, event: ClipboardEvent): void {
  const { text, start, end } = readField(field)
  if (text === field.value || start === end) return
  event.preventDefault()
  event.clipboardData?.setData('text/plain', text.slice(start, end))
  if (event.type === 'cut') document.execCommand('delete')
}
