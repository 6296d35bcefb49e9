// Marks of the slides that another device changed. They stay on this computer until they are read.

import type * as Y from 'yjs'
import { writePreference } from '../../lib/preferences'
import { type Deck, slidesTouched } from '../model'
import { readRecord } from './state'

/** Slide id to the time of the change. */
export type ChangeMarks = Readonly<Record<string, number>>

export const marksKey = (userId: string, docId: string) => `slidmere:changes:${userId}:${docId}`

export function readMarks(key: string): ChangeMarks {
  const entries = Object.entries(readRecord(key))
  return Object.fromEntries(
    entries.filter((entry): entry is [string, number] => typeof entry[1] === 'number'),
  )
}

export function storeMarks(key: string, marks: ChangeMarks): void {
  writePreference(key, Object.keys(marks).length ? JSON.stringify(marks) : null)
}

/** The slides that a transaction touched and left in the deck. The first filling of a document touches none. */
export function changedSlides(transaction: Y.Transaction, deck: Deck): string[] {
  if (!transaction.beforeState.size) return []
  const { slides } = deck
  const touched = new Set<string | null | undefined>()
  for (const [type, keys] of transaction.changed) {
    if (Object.is(type, slides)) for (const key of keys) touched.add(key)
    for (const id of slidesTouched(slides, type, keys)) touched.add(id)
  }
  return deck.ids().filter(id => touched.has(id))
}
