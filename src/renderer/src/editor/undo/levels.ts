// Steps that have only begun points of a list, written in them and given points other levels. As soon as others have changed the list, no
// copy of a line can go back to where that stood: then the lines become what they would be without the step, wherever they stand by now.
import type { Node as PmNode } from '@tiptap/pm/model'
import type * as Y from 'yjs'
import type { Step, UndoManager } from '../../lib/undo'
import { lineageOf } from './copies'

/** How a line stands in a list, if it does. */
export interface Standing {
  level: number
  isPoint: boolean
  item?: PmNode
  list?: PmNode
}

export interface LevelledLine {
  /** Its start and its letters. */
  ids: readonly Y.ID[]
  was: Standing
  is: Standing
}

/** A line that is to be begun again. */
export interface Returning {
  /** The lines above it, the nearest first, each by its start and its letters: how many levels it stood below that. */
  above: readonly { names: readonly string[]; by: number }[]
  names: readonly string[]
  /** Its start and its letters, as they stood last. */
  ids: readonly Y.ID[]
  block: PmNode
  standing: Standing
}

interface Written {
  from: Y.ID
  length: number
}

export interface ListChange {
  levelled: readonly LevelledLine[]
  /** Where a line was parted: the start and the letters of both halves. */
  parted: readonly (readonly [upper: readonly Y.ID[], lower: readonly Y.ID[]])[]
  /** What was written with it. */
  written: Written
  /** The last letter above the lines that got another level. */
  above?: Y.ID
  /** Of a step that was taken back: the lines that it had begun. */
  returning?: readonly Returning[]
  /** What that step had done. */
  former?: readonly ListChange[]
  /** What had been written by then: what came under these lines since goes along. */
  clocks: ReadonlyMap<number, number>
}

/** Stands among the changes of a step for all else that it has done, also where it is joined to others. */
interface OtherChange {
  isOther: true
  /** What a redo that knows the step by its letters alone will have done again. */
  former?: readonly ListChange[]
}
type Change = ListChange | OtherChange

const CHANGES = Symbol('listChanges')
const OTHER: OtherChange = { isOther: true }

const isOther = (change: Change): change is OtherChange => 'isOther' in change
const changesOf = (step: Step | null | undefined): readonly Change[] => step?.meta.get(CHANGES) ?? []
/** None where anything else was done. */
const listChangesIn = (changes: readonly Change[]): readonly ListChange[] =>
  changes.some(isOther) ? [] : (changes as readonly ListChange[])

/** What the present edit has done, until it has its step. */
const latest = new WeakMap<Y.Doc, ListChange>()

export const noteListChange = (ydoc: Y.Doc, change: ListChange): void => void latest.set(ydoc, change)

/** None where a step has done anything else. */
export function listChangesBy(step: Step | null | undefined): readonly ListChange[] {
  const changes = listChangesIn(changesOf(step))
  return changes.some(change => !isTyping(change)) ? changes : []
}

/** To be called where a step has changed anything but the text. */
export const noteOtherChange = ({ meta }: Step): void => void meta.set(CHANGES, [OTHER])

/** Whether its lines still stand where they did: those that have gone along with others which somebody has moved go back to their place. */
export function areListChangesKept(step: Step, ydoc: Y.Doc): boolean {
  const changes = listChangesBy(step)
  const lineage = changes.length ? lineageOf(ydoc) : null
  return !!lineage && !changes.some(({ above }) => above && lineage.wasPasted(above))
}

const isTyping = ({ levelled, parted, returning }: ListChange) =>
  !levelled.length && !parted.length && !returning?.length

const around = ({ from }: Written, { from: last, length }: Written): Written => ({
  from,
  length: last.clock + length - from.clock,
})

function add(changes: readonly Change[], change: ListChange | undefined): readonly Change[] {
  if (!change || changes.some(isOther)) return [OTHER]
  const last = changes.at(-1)
  if (!last || isOther(last) || !isTyping(change) || !isTyping(last)) return [...changes, change]
  // A long sentence is one.
  return [...changes.slice(0, -1), { ...last, written: around(last.written, change.written) }]
}

/** What an undo or redo writes, until it is over. */
const made = new WeakMap<Y.Doc, readonly Change[]>()

/** To be called for each edit when it has its step, if it is one of a step. */
export function keepListChange(
  ydoc: Y.Doc,
  isOfStep: boolean,
  step: Step | undefined,
  isTurning: boolean,
): void {
  const change = latest.get(ydoc)
  latest.delete(ydoc)
  if (isOfStep && isTurning) made.set(ydoc, add(made.get(ydoc) ?? [], change))
  else if (isOfStep) step?.meta.set(CHANGES, add(changesOf(step), change))
}

/**
 * To be called when an undo or redo is over, which has taken these changes back. `returning` is what a redo has to write again; none where
 * that is to be known by the letters alone.
 */
export function turnListChanges(
  { doc, currStackItem, turned: next }: UndoManager,
  changes: readonly ListChange[],
  returning: ListChange['returning'],
): void {
  const written = listChangesIn(made.get(doc) ?? [])
  made.delete(doc)
  if (next && !changes.length) {
    const [other = OTHER, ...more] = changesOf(currStackItem)
    const former = isOther(other) && !more.length ? other.former : undefined
    next.meta.set(CHANGES, former ?? [OTHER])
  }
  if (!next || !changes.length) return
  const isLevelsOnly = changes.every(({ levelled, parted }) => levelled.length && !parted.length)
  if (isLevelsOnly) {
    const turned = changes.toReversed().map(change => ({
      ...change,
      levelled: change.levelled.map(({ ids, was, is }) => ({ ids, was: is, is: was })),
    }))
    next.meta.set(CHANGES, turned)
  } else if (changes[0].former) next.meta.set(CHANGES, written.length ? written : changes[0].former)
  else if (returning?.length) {
    const [{ written, clocks }] = changes
    next.meta.set(CHANGES, [{ levelled: [], parted: [], written, clocks, returning, former: changes }])
  } else next.meta.set(CHANGES, [{ isOther: true, former: changes }])
}
