// Whoever splits, sorts or restyles lines writes copies of them (`copies.ts`), and undo brings the old ones back: without what
// others have deleted of the copies since. They can still take that back: their undo finds where the line stands now.
import * as Y from 'yjs'
import { type Changes, rangesOf, type Step } from '../../lib/undo'
import { holderOf, type Lineage, lineageOf, logOf } from './copies'
import { Decisions } from './decisions'
import { isCell, nodeOf, presentItems, typeOf } from './othersWords'
import { Stretches } from './stretches'
import { Wishes } from './wishes'

/** What comes back as a whole, such as a line with its words or a row with its cells. */
interface Returning {
  items: { id: Y.ID; length: number }[]
  /** Some of it still stands, or only this user has deleted it. Unknown of what has no lines, such as a row below merged cells. */
  isWanted?: boolean
  /** Deleted letters of lines that still stand. */
  words: Y.ID[]
}

/** Of what a step has deleted, what others want gone since, or what has gone by a decision on a tracked change. */
export function deletedSince(step: Step, ydoc: Y.Doc): Step['deletions'] {
  if (!logOf(ydoc).length) return Y.createDeleteSet()
  const lineage = lineageOf(ydoc)
  const wishes = new Wishes(ydoc, lineage)
  const decisions = new Decisions(ydoc, lineage)
  return goneOf(step, ydoc, lineage, id => {
    // What others have kept of it, and the step has taken over, goes with that.
    const heir = lineage.heirOf(id)
    if (heir && Y.isDeleted(step.insertions, heir)) return false
    return wishes.isTheirs(id) || decisions.goes(id)
  })
}

/**
 * Of that, what comes back with the undo of the step as soon as these others want it back, too. Cells wait by themselves
 * (`deletedCells.ts`), with all that was in them.
 */
export function unwantedSince(step: Step, ydoc: Y.Doc): Step['deletions'] {
  if (!logOf(ydoc).length) return Y.createDeleteSet()
  const lineage = lineageOf(ydoc)
  const wishes = new Wishes(ydoc, lineage)
  const isInCell = (item: Y.Item): boolean => {
    const holder = holderOf(item)
    return !!holder && Y.isDeleted(step.deletions, holder.id) && (isCell(holder) || isInCell(holder))
  }
  return goneOf(
    step,
    ydoc,
    lineage,
    id => wishes.isTheirs(id) && !lineage.heirOf(id) && !isInCell(Y.getItem(ydoc.store, id) as Y.Item),
  )
}

/** What has to wait on of the letters that `wasUnwanted` is true of, as they are unwanted still, or stand elsewhere. */
export function stillUnwanted(
  deletions: Step['deletions'],
  wasUnwanted: (id: Y.ID) => boolean,
  ydoc: Y.Doc,
): Step['deletions'] {
  const lineage = lineageOf(ydoc)
  const wishes = new Wishes(ydoc, lineage)
  const decisions = new Decisions(ydoc, lineage)
  const heirOf = lineage.heirs()
  const areTakenBack = new Stretches(id => ({ ...wishes.aroundOf(id), answer: wishes.areTakenBack(id) }))
  const isUnwanted = (id: Y.ID) => !areTakenBack.of(id).answer || !!heirOf(id) || decisions.goes(id)
  const step = { insertions: Y.createDeleteSet(), deletions }
  return goneOf(step, ydoc, lineage, id => wasUnwanted(id) && isUnwanted(id))
}

function goneOf(
  step: Changes,
  ydoc: Y.Doc,
  lineage: Lineage,
  isAsked: (id: Y.ID) => boolean,
): Step['deletions'] {
  const { insertions, deletions } = step
  const isGone = (id: Y.ID) => lineage.isCopied(id, 1) && isAsked(id)
  const returns = (id: Y.ID) => Y.isDeleted(deletions, id) && !Y.isDeleted(insertions, id)
  const blocks = new Map<Y.Item, Returning>()
  for (const [item, id, length] of deletedItems(ydoc, deletions)) {
    if (!returns(id)) continue
    let top = item
    for (let holder = holderOf(top); holder && returns(holder.id); holder = holderOf(top)) top = holder
    const isBlock = !!typeOf(top) && !nodeOf(top)?.isInline
    const block = blocks.get(top) ?? { items: [], isWanted: isBlock ? undefined : true, words: [] }
    blocks.set(top, block)
    block.items.push({ id, length })
    if (item.parentSub !== null) continue
    const node = nodeOf(item)
    if (node?.isTextblock || node?.isLeaf) block.isWanted ||= !isGone(id)
    if (!(item.content instanceof Y.ContentString)) continue
    if (!lineage.isCopied(id, length)) {
      block.isWanted = true
      continue
    }
    for (let i = 0; i < length; i++) {
      const letter = Y.createID(id.client, id.clock + i)
      if (!isGone(letter)) block.isWanted = true
      else block.words.push(letter)
    }
  }
  const kinds = new Set(newHolders(step, ydoc))
  // What was deleted in something that goes with the step, such as a new list, could not be brought back any more.
  const hasPlace = (top: Y.Item) => [...kinds].every(kind => kind === nodeOf(top))
  return rangesOf(
    [...blocks].flatMap(([top, { items, isWanted, words }]) =>
      isWanted !== false || !hasPlace(top) ? words.map(id => ({ id, length: 1 })) : items,
    ),
  )
}

/** The kinds of what the step has put around lines. */
function newHolders({ insertions }: Changes, { store }: Y.Doc) {
  const added = new Set([...presentItems(store, insertions)].map(([item]) => item))
  return [...added].flatMap(item => {
    const node = item.parentSub === null ? nodeOf(item) : undefined
    return !node || node.isInline || node.isTextblock || added.has(holderOf(item)!) ? [] : [node]
  })
}

/** All that a step has deleted, each with where that begins in it, and how long it is. */
export function* deletedItems(
  { store }: Y.Doc,
  { clients }: Step['deletions'],
): Generator<[Y.Item, Y.ID, number]> {
  for (const [client, ranges] of clients) {
    const structs = store.clients.get(client) ?? []
    for (const { clock, len } of ranges)
      for (let i = Y.findIndexSS(structs, clock); structs[i]?.id.clock < clock + len; i++) {
        const item = structs[i]
        if (!(item instanceof Y.Item)) continue
        const from = Math.max(clock, item.id.clock)
        yield [item, Y.createID(client, from), Math.min(clock + len, item.id.clock + item.length) - from]
      }
  }
}
