// Looks that a step has given to letters. They are kept by letter, since these may stand elsewhere by the time of the undo.
import type { Attrs } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { append } from '../../../../common/longLists'
import type { Step } from '../../lib/undo'
import { type Lineage, lineageOf } from './copies'

/** Letters that follow each other. */
export type IdRange = [client: number, clock: number, length: number]

/** The attributes of a mark, or null for none; of a line, those that have changed. */
export interface Look {
  /** None for a line. */
  mark?: string
  was: Attrs | null
  is: Attrs | null
}

export interface LookNote extends Look {
  letters: IdRange[]
  /** What the edit wrote: whoever has deleted any of it had seen the look. */
  written: IdRange
  /** Others have changed it since, and so have seen it, or its user has taken it back. */
  isPast?: boolean
}

const LOOKS = Symbol('looks')

export const looksOf = (step: Step | null): readonly LookNote[] => step?.meta.get(LOOKS) ?? []

export const keepLooks = (step: Step, notes: readonly LookNote[]): void => void step.meta.set(LOOKS, notes)

export const lettersStanding = (letters: readonly IdRange[], lineage: Lineage): Y.ID[] =>
  letters.flatMap(([client, clock, length]) =>
    Array.from({ length }, (_, i) => Y.createID(client, clock + i)).flatMap(id => {
      const standing = lineage.isLive(id) ? id : lineage.heirOf(id)
      return standing ? [standing] : []
    }),
  )

/** The same, with one letter for all that stand together. */
export function itemsStanding(letters: readonly IdRange[], lineage: Lineage, { store }: Y.Doc): Y.ID[] {
  const found: Y.ID[] = []
  for (const [client, clock, length] of letters)
    for (let at = clock; at < clock + length; ) {
      const { id, deleted, length: size } = Y.getItem(store, Y.createID(client, at))
      const end = Math.min(id.clock + size, clock + length)
      if (deleted) append(found, lettersStanding([[client, at, end - at]], lineage))
      else found.push(Y.createID(client, at))
      at = end
    }
  return found
}

/** Whether letters stand to which the step has given a look. */
export function looksLiveOn(step: Step, doc: Y.Doc): boolean {
  const notes = looksOf(step)
  const lineage = notes.length && lineageOf(doc)
  return !!lineage && notes.some(({ letters }) => itemsStanding(letters, lineage, doc).length > 0)
}
