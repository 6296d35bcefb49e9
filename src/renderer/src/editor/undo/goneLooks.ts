// How letters looked that a step has deleted. An undo writes them again, and where somebody else has copied their line meanwhile,
// no mark is left there that would tell it.
import type { Attrs, Mark, Schema } from '@tiptap/pm/model'
import * as Y from 'yjs'
import type { Step } from '../../lib/undo'
import { holderOf } from './copies'
import type { IdRange } from './looks'

export interface GoneLetters {
  letters: IdRange
  /** By the names that Yjs has for them. */
  marks: Record<string, Attrs>
}

/** Whether letters had a mark of a kind, such as comments, which may lie on each other. */
export const isMarked = ({ marks }: GoneLetters, name: string): boolean =>
  Object.keys(marks).some(key => key.split('--')[0] === name)

const GONE = Symbol('goneLooks')

export const goneIn = (step: Step | null | undefined): readonly GoneLetters[] => step?.meta.get(GONE) ?? []

export function keepGone(step: Step | undefined, gone: readonly GoneLetters[]): void {
  if (step && gone.length) step.meta.set(GONE, [...goneIn(step), ...gone])
}

/** Of lines that stay: others come back whole. Ask in `afterTransaction`. */
export const goneWith = (change: Y.Transaction): GoneLetters[] =>
  lettersGone(change, item => !holderOf(item)?.deleted).filter(({ marks }) => Object.keys(marks).length > 0)

/** All letters that a change has deleted, or those that are asked for. */
export function lettersGone(
  change: Y.Transaction,
  isAsked: (item: Y.Item) => boolean = () => true,
): GoneLetters[] {
  const { deleteSet, beforeState } = change
  const texts = new Set<Y.AbstractType<unknown>>()
  Y.iterateDeletedStructs(change, deleteSet, item => {
    if (item instanceof Y.Item && item.content instanceof Y.ContentString && isAsked(item))
      texts.add(item.parent as Y.AbstractType<unknown>)
  })
  const gone: GoneLetters[] = []
  for (const text of texts) {
    const marks = new Map<string, Attrs>()
    for (let item = text._start; item; item = item.right) {
      const { id, content, length, deleted } = item
      const isGoing = deleted && Y.isDeleted(deleteSet, id)
      if ((deleted && !isGoing) || id.clock >= (beforeState.get(id.client) ?? 0)) continue
      if (content instanceof Y.ContentFormat) {
        const { key, value } = content as unknown as { key: string; value: Attrs | null }
        if (value) marks.set(key, value)
        else marks.delete(key)
      } else if (isGoing && content instanceof Y.ContentString)
        gone.push({ letters: [id.client, id.clock, length], marks: Object.fromEntries(marks) })
    }
  }
  return gone
}

export const marksOf = ({ marks }: GoneLetters, schema: Schema): Mark[] =>
  Object.entries(marks).flatMap(([key, attrs]) => schema.marks[key.split('--')[0]]?.create(attrs) ?? [])
