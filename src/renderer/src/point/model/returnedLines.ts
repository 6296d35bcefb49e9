// Lines that others have deleted, and that somebody has put back at a press. Their letters come back as copies where they stood. The
// document tells of them, so an undo of the deletion brings no second ones: it brings the rest, which still knows its place among them.

import * as Y from 'yjs'
import { rangesOf, type Step, takeBack } from '../../lib/undo'

export interface LostLine {
  letters: readonly Y.ID[]
  /** It comes back without its end: that of another line has taken its place. */
  isOpen: boolean
}

interface Returned {
  letters: [client: number, clock: number, length: number][]
  isOpen?: true
}

/** To be in the scope of undo: whoever takes back that he has put them back leaves them to others again. */
export const returnedLines = (ydoc: Y.Doc): Y.Map<Returned> => ydoc.getMap('returnedLines')

const recordsIn = (ydoc: Y.Doc): Returned[] =>
  [...returnedLines(ydoc).values()].filter(record => Array.isArray(record?.letters) && record.letters.length)

const lettersOf = ({ letters }: Returned): Step['deletions'] =>
  rangesOf(letters.map(([client, clock, length]) => ({ id: Y.createID(client, clock), length })))

/** What undo leaves deleted for that. */
export const standingAgain = (ydoc: Y.Doc): Step['deletions'] =>
  Y.mergeDeleteSets(recordsIn(ydoc).map(lettersOf))

/** Undo brings the rest back in the order of the text: each part then stands behind the one before. */
export const returnsIn = (text: Y.AbstractType<unknown>): boolean =>
  text instanceof Y.Text && returnedLines(text.doc!).size > 0

/**
 * What an undo brings back that stood behind such a line comes before this: behind all that was written in the line since. Null at the end.
 */
export function placeBehindLine({ doc }: Y.UndoManager, next: Y.Item): Y.ID | null | undefined {
  let last = next.left
  while (last && !last.countable) last = last.left
  const isBefore = ({ letters, isOpen }: Returned) => {
    const [client, clock, length] = letters.at(-1)!
    return !!isOpen && Y.compareIDs(last!.lastId, Y.createID(client, clock + length - 1))
  }
  if (!last || !recordsIn(doc).some(isBefore)) return undefined
  let hasMore = false
  for (let item = next.right; item; item = item.right) {
    const { id, content, deleted } = item
    if (deleted || !(content instanceof Y.ContentString)) continue
    const end = content.str.indexOf('\n')
    hasMore ||= end !== 0
    if (end >= 0) return hasMore ? Y.createID(id.client, id.clock + end) : undefined
  }
  return hasMore ? null : undefined
}

/** Brings a line back. `write` brings the text to what it is to be then. */
export function returnLine(ydoc: Y.Doc, { letters, isOpen }: LostLine, write: () => void): void {
  const deletions = rangesOf(letters.map(id => ({ id, length: 1 })))
  takeBack(ydoc, { insertions: rangesOf([]), deletions })
  write()
  const back: Returned['letters'] = []
  for (const { client, clock } of letters) {
    const item = Y.getItem(ydoc.store, Y.createID(client, clock))
    if (!(item instanceof Y.Item) || !item.redone) continue
    const last = back.at(-1)
    if (last && last[0] === client && last[1] + last[2] === clock) last[2]++
    else back.push([client, clock, 1])
  }
  if (back.length) returnedLines(ydoc).set(back[0].join(' '), { letters: back, ...(isOpen && { isOpen }) })
}
