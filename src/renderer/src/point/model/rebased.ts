// What one person has written in a text, done to that text as others have left it.

import { type Deck, TYPING } from './deck'
import { difference, NOTES, rowsFrom, runsOf, tableLetters, withBreaks } from './letters'
import type { RichText, SlideData } from './records'
import { retyped } from './retyped'
import { emptyText } from './richText'
import type { LostPart, WrittenWords } from './unseenWork'

/** What `written` has made of `known`, done to the text as it is `now`. Where both have changed the same words, both stay. */
export function rebased(known: string, written: string, now: string): string {
  if (known === now) return written
  const own = difference(known, written, {})
  const others = difference(known, now, {})
  const added = written.slice(own.head, written.length - own.tail)
  const end = known.length - own.tail
  if (end <= others.head) return now.slice(0, own.head) + added + now.slice(end)
  const shift = now.length - known.length
  if (own.head >= known.length - others.tail)
    return now.slice(0, own.head + shift) + added + now.slice(end + shift)
  const behind = now.length - others.tail
  return now.slice(0, behind) + added + now.slice(behind)
}

/** Where a caret stands once others' words are in the text as well. */
export function followedCaret(before: string, after: string, caret: number): number {
  const { head } = difference(before, after, {})
  if (caret <= head) return caret
  return after.length - Math.min(before.length - caret, after.length - head)
}

/** One sign for each letter, and for each end of a line but the last. */
const shownIn = (letters: string) => withBreaks(letters).replace(/\n$/, '')

/** What the others knew of the letters that they have brought back: with those that had been deleted here meanwhile. */
function knownOf({ known, pieces = [] }: WrittenWords, now: string): string {
  let ends = new Set([0])
  for (const { letters, isDeleted } of pieces) {
    const next = new Set(isDeleted ? ends : [])
    for (const at of ends) if (now.startsWith(letters, at)) next.add(at + letters.length)
    ends = next
  }
  return ends.has(now.length) ? now : known
}

/** The text as it is now, with what one person has written in it. */
export const withWritten = (text: RichText = emptyText(), words: WrittenWords): RichText => {
  const letters = runsOf(text)
    .map(({ insert }) => insert)
    .join('')
  const now = shownIn(letters)
  return retyped(text, now, rebased(shownIn(knownOf(words, letters)), words.written, now))
}

/** Brings what was written on a slide to the one that stands under its name by now. `before` is the slide with it. */
export function bringParts(deck: Deck, { id: slideId, els }: SlideData, parts: readonly LostPart[]): void {
  for (const { id, words, gone } of parts) {
    const el = deck.element(slideId, id)
    // Letters that come back stay those, also where words have become others.
    const origin = gone ? TYPING : undefined
    const own = els.find(each => each.id === id)
    if (id === NOTES && words) {
      const now = deck.slide(slideId)?.notes ?? ''
      const notes = rebased(knownOf(words, now), words.written, now)
      deck.bringLine(slideId, id, gone, () => deck.setSlide(slideId, { notes }, origin))
    } else if (!el && own) deck.addEl(slideId, own, own.z)
    else if (el?.table && words) {
      const now = tableLetters(el.table.rows)
      const rows = rowsFrom(rebased(knownOf(words, now), words.written, now))
      deck.updateEl(slideId, id, { table: { ...el.table, rows } })
    } else if (el && words) {
      const written = shownIn(words.written)
      const text = withWritten(el.text, { ...words, written })
      deck.bringLine(slideId, id, gone, () => deck.updateEl(slideId, id, { text }, origin))
    }
  }
}
