// Where macros are kept: on this computer under a key of the app, or in the document. Writes throw when storage is full.

import type * as Y from 'yjs'
import { textOrder } from '../../../common/textOrder'
import { readPreference } from '../lib/preferences'
import { cleanMacros, type RecordedMacro } from './records'

const WORD_KEY = 'quorvel:macros'

const compareTexts = textOrder()
const byName = (a: RecordedMacro, b: RecordedMacro) => compareTexts(a.name, b.name)

export const macrosMap = (ydoc: Y.Doc) => ydoc.getMap<unknown>('macros')

function localMacros(key: string): RecordedMacro[] {
  try {
    return cleanMacros(JSON.parse(readPreference(key) ?? '[]'), 'all').sort(byName)
  } catch {
    return []
  }
}

function writeLocal(key: string, without: string, added: RecordedMacro[] = []): void {
  const others = localMacros(key).filter(({ id }) => id !== without)
  localStorage.setItem(key, JSON.stringify([...others, ...added]))
}

/** By name; of two with the same name, this computer's first. */
export function readMacros(ydoc: Y.Doc, key = WORD_KEY): RecordedMacro[] {
  // The id is the entry's key: only by that can it be deleted.
  const stored = [...macrosMap(ydoc).entries()].map(([id, macro]) => ({ ...Object(macro), id }))
  return [...localMacros(key), ...cleanMacros(stored, 'doc')].sort(byName)
}

/** The new place is written first, so that a failure loses nothing. */
export function saveMacro(ydoc: Y.Doc, macro: RecordedMacro, key = WORD_KEY): void {
  if (macro.scope === 'all') {
    writeLocal(key, macro.id, [macro])
    macrosMap(ydoc).delete(macro.id)
    return
  }
  macrosMap(ydoc).set(macro.id, macro)
  if (localMacros(key).some(({ id }) => id === macro.id)) writeLocal(key, macro.id)
}

export function removeMacro(ydoc: Y.Doc, id: string, key = WORD_KEY): void {
  macrosMap(ydoc).delete(id)
  writeLocal(key, id)
}
