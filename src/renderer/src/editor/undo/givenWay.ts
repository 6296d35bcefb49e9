// Copies that gave way to another one (`copies.ts`). Each device takes away those that do not count, as far as it has heard, and
// two may do so crosswise: each for the copy that the other takes away. What went like this was deleted by nobody.
import * as Y from 'yjs'
import { rangesOf, type Step, writtenBy } from '../../lib/undo'
import { addEntry, type Lineage } from './copies'
import { lettersIn } from './told'

/** Stretches of letters, the latest last: client, clock and length of each. */
const NOTES = 'givenWay'
const STRETCH = 3
const MOST_NUMBERS = 10_000
/** What lies between two letters of a line or table that gave way went with them, such as their looks. */
const BETWEEN = 20

type Ranges = Step['insertions']

/** To be asked before anything arrives, like the log of copies. */
export const notesOf = (ydoc: Y.Doc): Y.Array<number[]> => ydoc.getArray(NOTES)

/** To be called before they go, so that others know it by then. */
export function noteGivenWay(ydoc: Y.Doc, ids: readonly Y.ID[]): void {
  if (!ids.length) return
  const entry: number[] = []
  for (const { client, clock } of [...ids].sort((a, b) => a.client - b.client || a.clock - b.clock)) {
    const [lastClient, start, length] = entry.slice(-STRETCH)
    if (client === lastClient && clock <= start + length + BETWEEN)
      entry[entry.length - 1] = clock - start + 1
    else entry.push(client, clock, 1)
  }
  ydoc.transact(() => addEntry(notesOf(ydoc), entry, MOST_NUMBERS), NOTES)
}

function rangesIn(ydoc: Y.Doc, since?: Y.Transaction['beforeState']): Ranges {
  const stretches: { id: Y.ID; length: number }[] = []
  const isAsked = ({ deleted, id }: Y.Item) => !deleted && (!since || id.clock >= (since.get(id.client) ?? 0))
  const entries: unknown[] = []
  for (let item = notesOf(ydoc)._start; item; item = item.right)
    if (isAsked(item)) entries.push(...item.content.getContent())
  for (const entry of entries)
    if (Array.isArray(entry) && entry.every(Number.isSafeInteger))
      for (let i = 0; i + STRETCH <= entry.length; i += STRETCH)
        stretches.push({ id: Y.createID(entry[i], entry[i + 1]), length: entry[i + 2] })
  return rangesOf(stretches)
}

/** The letters of which a change tells that they gave way. */
export const notedIn = ({ doc, beforeState, changed }: Y.Transaction): Ranges =>
  changed.has(notesOf(doc) as Y.AbstractType<any>) ? rangesIn(doc, beforeState) : Y.createDeleteSet()

/** The letters that gave way, as far as that is still known. */
export const allGivenWay = (ydoc: Y.Doc): Ranges => rangesIn(ydoc)

/** Tells of the letters that a change takes away whether they gave way; null where none did. */
export function givenWayIn({ doc, deleteSet }: Y.Transaction): ((id: Y.ID) => boolean) | null {
  if (!deleteSet.clients.size || !notesOf(doc).length) return null
  const noted = rangesIn(doc)
  const touches = [...deleteSet.clients].some(([client, ranges]) => {
    const own = noted.clients.get(client) ?? []
    return ranges.some(({ clock, len }) =>
      own.some(each => each.clock < clock + len && clock < each.clock + each.len),
    )
  })
  return touches ? id => Y.isDeleted(deleteSet, id) && Y.isDeleted(noted, id) : null
}

/** What this user had cut and pasted, or brought back, and an undo takes away again: he never wanted it gone. */
export function returnsTakenBack(change: Y.Transaction, lineage: Lineage): Y.ID[] {
  const { currStackItem: step, undoing } = change.origin as Y.UndoManager
  // What he had written with the step itself goes for good.
  const isWritten = step ? lineage.writtenBy(step) : () => false
  const ofStep = step ? writtenBy(step) : Y.createDeleteSet()
  const isReturn = (id: Y.ID): boolean => {
    if (lineage.isOwnReturn(id)) return true
    if (!undoing || !lineage.isRestored(id)) return false
    // A redo may have brought it back once more, or the undo of what he had done with it since, as where he had parted its line.
    for (let source = lineage.sourceOf(id); source; source = lineage.sourceOf(source))
      if (Y.isDeleted(ofStep, source) && lineage.isOwnReturn(source)) return true
    return false
  }
  const found: Y.ID[] = []
  Y.iterateDeletedStructs(change, change.deleteSet, ({ id, length }) => {
    for (const returned of lineage.among([id.client, id.clock, length], isReturn))
      for (const letter of lettersIn([returned])) if (!isWritten(letter)) found.push(letter)
  })
  return found
}
