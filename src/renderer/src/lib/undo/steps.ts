// Steps of undo: what one command, or typing without a pause, has added to a shared document and deleted from it.
import * as Y from 'yjs'

export type Step = Y.UndoManager['undoStack'][number]
export type Changes = Pick<Step, 'insertions' | 'deletions'>

export const joined = (steps: readonly Changes[]): Changes => ({
  insertions: Y.mergeDeleteSets(steps.map(({ insertions }) => insertions)),
  deletions: Y.mergeDeleteSets(steps.map(({ deletions }) => deletions)),
})

/** Makes one step of several, with what each app has noted of them. */
export function joinInto(step: Step, others: readonly Step[]): void {
  Object.assign(step, joined([step, ...others]))
  for (const { meta } of others)
    for (const [key, value] of meta) {
      const known = step.meta.get(key)
      step.meta.set(
        key,
        Array.isArray(known) && Array.isArray(value) ? [...known, ...value] : (known ?? value),
      )
    }
}

function add({ clients }: Step['insertions'], { client, clock }: Y.ID, len: number): void {
  if (!clients.has(client)) clients.set(client, [])
  clients.get(client)!.push({ clock, len })
}

const WRITTEN = Symbol('written')
const TAKEN_BACK = Symbol('takenBack')

/** All that a step has written, by every name that it has had: a redo writes the same once more. */
export const writtenBy = ({ insertions, meta }: Step): Step['insertions'] =>
  Y.mergeDeleteSets([insertions, ...(meta.get(WRITTEN) ?? [])])

/** To be called when an undo or redo has taken a step back, and made the one that takes that back in turn. */
export function turn(made: Step, taken: Step): void {
  made.meta.set(WRITTEN, taken.meta.get(TAKEN_BACK) ?? [])
  made.meta.set(TAKEN_BACK, [writtenBy(taken)])
}

interface Range {
  id: Y.ID
  length: number
}

export function rangesOf(items: readonly Range[]): Step['insertions'] {
  const ranges = Y.createDeleteSet()
  for (const { id, length } of items) add(ranges, id, length)
  return Y.mergeDeleteSets([ranges])
}

const holderOf = ({ parent }: Y.Item) => (parent as Y.AbstractType<unknown>)._item

/** Its content and all that holds it is to stay, so that it can be taken back again. */
export function keep(item: Y.Item): void {
  for (let each: Y.Item | null = item; each && !each.keep; each = holderOf(each)) each.keep = true
}

/** Keeps what a change has deleted, so that it can come back. To be called in `afterTransaction`: Yjs forgets it then. */
export const keepDeleted = (change: Y.Transaction): void =>
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    if (item instanceof Y.Item) keep(item)
  })

/** What holds that which a step has deleted, and still stood then: other steps may have deleted more of it. */
export function holdersLeft(ydoc: Y.Doc, { deletions }: Changes): Y.Item[] {
  const holders = new Set<Y.Item>()
  const note = (change: Y.Transaction) =>
    Y.iterateDeletedStructs(change, deletions, item => {
      const holder = item instanceof Y.Item ? holderOf(item) : null
      if (holder?.keep && !Y.isDeleted(deletions, holder.id)) holders.add(holder)
    })
  ydoc.transact(note)
  return [...holders]
}

/** What a change has done, kept so that it can be taken back. Ask in `afterTransaction`. */
export function keptChange(change: Y.Transaction): Changes {
  const { beforeState, afterState, deleteSet } = change
  const insertions = Y.createDeleteSet()
  for (const [client, end] of afterState) {
    const clock = beforeState.get(client) ?? 0
    if (end > clock) add(insertions, { client, clock }, end - clock)
  }
  keepDeleted(change)
  return { insertions, deletions: Y.mergeDeleteSets([deleteSet]) }
}

const othersSteps = new WeakSet<Step>()

export function othersStepOf(changes: Changes): Step {
  const step: Step = { ...changes, meta: new Map() }
  othersSteps.add(step)
  return step
}

/** Whether somebody else has done what the step did. */
export const isOthersStep = (step: Step): boolean => othersSteps.has(step)

/** Tells a copy of a document what has come back as what: the document notes that for itself alone. */
export function noteReturned(from: Y.Doc, copy: Y.Doc): void {
  copy.transact(change => {
    for (const structs of from.store.clients.values())
      for (const item of structs) {
        if (!(item instanceof Y.Item) || !item.redone) continue
        const { id, redone } = item
        Y.iterateDeletedStructs(change, rangesOf([item]), part => {
          if (part instanceof Y.Item)
            part.redone = Y.createID(redone.client, redone.clock + part.id.clock - id.clock)
        })
      }
  })
}

/** Undo of the step takes these away too: they stand for what it added. */
export function claim(step: Step, items: readonly Range[]): void {
  step.insertions = Y.mergeDeleteSets([step.insertions, rangesOf(items)])
}

/** Lets a step forget some of what it added: undo leaves that alone. */
export function disclaim(step: Step, change: Y.Transaction, isForgotten: (item: Y.Item) => boolean): void {
  const rest = Y.createDeleteSet()
  Y.iterateDeletedStructs(change, step.insertions, item => {
    if (!(item instanceof Y.Item && isForgotten(item))) add(rest, item.id, item.length)
  })
  step.insertions = rest
}

/** The step without some of what it has deleted. */
export function without(step: Changes, change: Y.Transaction, gone: Step['deletions']): Changes {
  if (!gone.clients.size) return step
  const deletions = Y.createDeleteSet()
  Y.iterateDeletedStructs(change, gone, () => undefined) // parts the items
  Y.iterateDeletedStructs(change, step.deletions, item => {
    if (!Y.isDeleted(gone, item.id)) add(deletions, item.id, item.length)
  })
  return { insertions: step.insertions, deletions }
}
