// Steps of undo: what one command, or typing without a pause, has added to a shared document and deleted from it.
import * as Y from 'yjs'

export type Step = Y.UndoManager['undoStack'][number]
type Changes = Pick<Step, 'insertions' | 'deletions'>

export const joined = (steps: readonly Changes[]): Changes => ({
  insertions: Y.mergeDeleteSets(steps.map(({ insertions }) => insertions)),
  deletions: Y.mergeDeleteSets(steps.map(({ deletions }) => deletions)),
})

function add({ clients }: Step['insertions'], { client, clock }: Y.ID, len: number): void {
  if (!clients.has(client)) clients.set(client, [])
  clients.get(client)!.push({ clock, len })
}

/** Undo of the step takes these away too: they stand for what it added. */
export function claim(step: Step, items: readonly { id: Y.ID; length: number }[]): void {
  const more = Y.createDeleteSet()
  for (const { id, length } of items) add(more, id, length)
  step.insertions = Y.mergeDeleteSets([step.insertions, more])
}

/** Lets a step forget some of what it added: undo leaves that alone. */
export function disclaim(step: Step, change: Y.Transaction, isForgotten: (item: Y.Item) => boolean): void {
  const rest = Y.createDeleteSet()
  Y.iterateDeletedStructs(change, step.insertions, item => {
    if (!(item instanceof Y.Item && isForgotten(item))) add(rest, item.id, item.length)
  })
  step.insertions = rest
}
