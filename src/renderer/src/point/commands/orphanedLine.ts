// A line of a box or of the notes that another device deletes while this user stands in it. If he has written in it, he is told at
// once, and can have it back. Whoever only stood there is asked when he types: that is meant for it.

import { flushSync } from 'react-dom'
import type * as Y from 'yjs'
import { onFirstKey } from '../../lib/firstKey'
import { offerOrphan, onBroughtBack } from '../../lib/orphans'
import { bringParts, NOTES, placeOfLine, plainText, takenLine } from '../model'
import { putCaret } from '../text'
import type { Controller } from './controller'

const MESSAGE = 'حُذف على جهاز آخر النص الذي كنت تكتب فيه.'

/** Where the line stands by now, if somebody has brought it back: `left` is the text without it. */
function standing(words: string, left: string, now: string, near: number): number | null {
  const places = (text: string) => {
    const found: number[] = []
    let at = 0
    for (const line of text.split('\n')) {
      if (line === words) found.push(at)
      at += line.length + 1
    }
    return found
  }
  const found = places(now)
  if (found.length <= places(left).length) return null
  return found.reduce((best, at) => (Math.abs(at - near) < Math.abs(best - near) ? at : best))
}

/** `caret` counts the letters before it, as they were before the change. Without an id the line is one of the notes. */
export function offerLine(
  controller: Controller,
  slideId: string,
  elementId: string | undefined,
  caret: number,
  change: Y.Transaction,
): void {
  const { deck } = controller
  const field = document.activeElement
  const letters = deck.letters(slideId, elementId)
  const line = letters && takenLine(letters, change, caret, controller.isRecent)
  if (!line || !field) return
  const { words, at } = line
  const read = () =>
    elementId ? plainText(deck.element(slideId, elementId)?.text) : (deck.slide(slideId)?.notes ?? '')
  const left = read()
  const goTo = (place: number) => {
    const { typing } = controller
    if (!elementId) (field as HTMLTextAreaElement).setSelectionRange(place, place)
    else if (typing) putCaret(typing, place)
  }
  const putBack = (written: string, caret = written.length) => {
    const slide = deck.slide(slideId)
    // The box or the slide may be gone by now.
    if (!slide || (elementId && !deck.element(slideId, elementId))) {
      if (written.trim()) offerOrphan(deck.ydoc, { message: MESSAGE, text: written, caret })
      return
    }
    const back = standing(words, left, read(), at)
    const place = back === null ? placeOfLine(deck.letters(slideId, elementId), line, !elementId) : null
    const known = read() + (elementId ? '\n' : '') // each line of a box has an end
    const from = back ?? place!.at
    const [above, below] = [place?.isJoined, place?.runsOn].map(isNeeded => (isNeeded ? '\n' : ''))
    const behind = known.slice(from + (place ? 0 : words.length))
    const change = { known, written: known.slice(0, from) + above + written + below + behind }
    const start = from + above.length
    const parts = [{ id: elementId ?? NOTES, words: change, gone: place?.gone }]
    deck.transact(() => bringParts(deck, slide, parts))
    controller.reveal(slideId, elementId)
    if (elementId) {
      flushSync(() => controller.edit(elementId))
      controller.focus() // a box that was open all the time takes no keyboard by itself, and the next key is near
    } else if (field instanceof HTMLElement) field.focus()
    goTo(start + caret)
  }
  const stands = () => standing(words, left, read(), at) !== null
  const whenBack = (onBack: () => void) =>
    onBroughtBack(deck.ydoc, stands, () => setTimeout(() => stands() && onBack()))
  const orphan = { message: MESSAGE, text: words, caret: line.caret, whenBack }
  // Where something else stands in its place, he can copy his words.
  const offer = () => offerOrphan(deck.ydoc, line.isRewritten ? orphan : { ...orphan, putBack })
  if (line.isOwn && offer()) return
  const onNext = (isWriting: boolean) => {
    if (!isWriting || controller.state.currentId !== slideId) return false
    const back = standing(words, left, read(), at)
    if (back === null) return offer()
    goTo(back + line.caret)
    return false
  }
  onFirstKey(target => field.contains(target), onNext)
}

/** The words of a cell that still stands, where they are in no other: it may hold somebody else's by now, so his can be copied. */
export function offerCellWords(
  { deck, isRecent }: Controller,
  slideId: string,
  tableId: string,
  caret: number,
  change: Y.Transaction,
): void {
  const letters = deck.letters(slideId, tableId)
  const line = letters && takenLine(letters, change, caret, isRecent)
  const cells = deck.element(slideId, tableId)?.table?.rows.flat() ?? []
  if (!line?.isOwn || !line.words.trim() || cells.some(text => text.split('\n').includes(line.words))) return
  offerOrphan(deck.ydoc, { message: MESSAGE, text: line.words, caret: line.caret })
}
