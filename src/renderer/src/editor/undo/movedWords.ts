// What somebody has cut and pasted, and others have written in since. These words belong to those that they stand among, so they go
// where these go: the paste is taken back at once with its cut, as if it had been dragged there. Until then it stays as it is. So it is with
// what others have moved elsewhere at the same time: it stands once, and would go from them as well.
import * as Y from 'yjs'
import { rangesOf, type Step } from '../../lib/undo'
import { holderOf, keyOf, type Lineage, lineageOf, logOf } from './copies'
import { struckIn, struckLog } from './halves'
import { looksOf } from './looks'
import { isCell, nodeOf, presentItems, typeOf } from './othersWords'

/** Tells of a step whether it has struck out a letter, while changes were tracked. */
export const hasStruck = (step: Step, { client, clock }: Y.ID): boolean =>
  looksOf(step).some(
    ({ mark, is, letters }) =>
      mark === 'deletion' &&
      !!is &&
      letters.some(([of, start, length]) => of === client && clock >= start && clock < start + length),
  )

/** The earlier step that had taken away what a later one has written elsewhere. `struck` has the tracked ones by their copies. */
function cutterOf(
  id: Y.ID,
  step: Step,
  earlier: readonly Step[],
  lineage: Lineage,
  struck: ReadonlyMap<string, Y.ID>,
): Step | undefined {
  for (let copy: Y.ID | undefined = id; copy && struck.size; copy = lineage.sourceOf(copy)) {
    const old = struck.get(keyOf(copy))
    const cutter = old && earlier.findLast(each => hasStruck(each, old))
    if (cutter) return cutter
  }
  for (let source = lineage.sourceOf(id); source; source = lineage.sourceOf(source)) {
    if (Y.isDeleted(step.deletions, source)) return undefined
    const cutter = earlier.findLast(({ deletions }) => Y.isDeleted(deletions, source!))
    if (cutter) return cutter
  }
}

function lineOf(item: Y.Item): Y.Item | null {
  let line = holderOf(item)
  while (line && !nodeOf(line)?.isTextblock) line = holderOf(line)
  return line
}

interface Cutter {
  step: Step
  /** Others have written in what was pasted, and not only moved it as well. */
  isFilled: boolean
}

/**
 * `earlier` has the steps whose turn comes after that of the one which is to be taken back, or done again. None where nobody else has
 * written in what that has put into its place, or moved it as well.
 */
export function cutBefore(step: Step, earlier: readonly Step[], ydoc: Y.Doc): Cutter | undefined {
  if (!earlier.length || (!logOf(ydoc).length && !struckLog(ydoc).length)) return undefined
  const struck = new Map(
    struckIn(ydoc, () => true).flatMap(([old, copy]) => (copy ? [[keyOf(copy), old]] : [])),
  )
  const lineage = lineageOf(ydoc)
  const isOthers = (id: Y.ID) => lineage.rootOf(id).client !== ydoc.clientID
  // Undo may have brought some of it back, with other numbers.
  const present = [...presentItems(ydoc.store, step.insertions)]
  const pasted = Y.mergeDeleteSets([
    step.insertions,
    rangesOf(present.map(([, id, length]) => ({ id, length }))),
  ])
  const isPasted = (id: Y.ID) => Y.isDeleted(pasted, id)
  /** Whether others have written behind pasted letters, behind what was written there, or at the start of a pasted line. */
  const isWrittenIn = (text: Y.Item, line: Y.Item) => {
    const behind = new Set<Y.Item>()
    for (let item = typeOf(text)?._start; item; item = item.right) {
      const { id, origin, deleted, countable } = item
      const isBehind = origin
        ? isPasted(origin) || behind.has(Y.getItem(ydoc.store, origin) as Y.Item)
        : isPasted(line.id)
      if (!isBehind) continue
      behind.add(item)
      if (!deleted && countable && !isPasted(id) && isOthers(id)) return true
    }
    return false
  }
  /** Of a pasted table, the cells stay in which others have written. */
  const isInPastedCell = (line: Y.Item) => {
    for (let holder = holderOf(line); holder; holder = holderOf(holder))
      if (isCell(holder)) return isPasted(holder.id)
    return false
  }
  /** Of a line that was begun for words to be pasted: the step that had cut them, where their paste goes with that by now. */
  const waitingCutter = (line: Y.Item) => {
    for (let part = typeOf(line)?._start; part; part = part.right)
      for (let item = typeOf(part)?._start; item; item = item.right) {
        const { id, deleted } = item
        const cutter = deleted ? undefined : cutterOf(id, step, earlier, lineage, struck)
        if (cutter && Y.isDeleted(cutter.insertions, id)) return cutter
      }
  }
  const seen = new Set<Y.Item>()
  for (const [item, id] of present) {
    const waiting = nodeOf(item)?.isTextblock ? waitingCutter(item) : undefined
    if (waiting) return { step: waiting, isFilled: true }
    if (!(item.content instanceof Y.ContentString)) continue
    const text = holderOf(item)
    const line = lineOf(item)
    // What others have cut out of it, and pasted elsewhere, has left it.
    const hasLeft = id.client !== ydoc.clientID && lineage.isCarried(id)
    if (!text || !line || seen.has(text) || hasLeft || isInPastedCell(line)) continue
    const cutter = cutterOf(id, step, earlier, lineage, struck)
    if (!cutter) continue
    seen.add(text)
    const isParted =
      id.client !== ydoc.clientID && lineage.hasMoved(id) && !isPasted(line.id) && !lineage.sourceOf(line.id)
    const isFilled = isParted || isWrittenIn(text, line)
    if (isFilled || lineage.isCarriedByTwo(id)) return { step: cutter, isFilled }
  }
}
