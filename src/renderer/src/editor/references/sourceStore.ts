// Where sources are kept: those of a document in its shared map, those of a user in local storage.
import type * as Y from 'yjs'
import { SETTINGS_ORIGIN } from '../undo/history'
import { type CitationSource, cleanSources } from './model/sources'

const mapOf = (ydoc: Y.Doc): Y.Map<unknown> => ydoc.getMap('sources')

// Every citation asks after every change of the text; the list is only made anew when the map changes.
const read = new WeakMap<Y.Doc, readonly CitationSource[]>()
const watched = new WeakSet<Y.Doc>()

function forgetAtChanges(ydoc: Y.Doc): void {
  if (watched.has(ydoc)) return
  watched.add(ydoc)
  mapOf(ydoc).observe(() => read.delete(ydoc))
}

export function readSources(ydoc: Y.Doc): readonly CitationSource[] {
  const known = read.get(ydoc)
  if (known) return known
  forgetAtChanges(ydoc)
  const sources = cleanSources([...mapOf(ydoc).values()])
  read.set(ydoc, sources)
  return sources
}

/** Stores a source under its tag; `oldTag` is the one it had before it was renamed. */
export function writeSource(ydoc: Y.Doc, source: CitationSource, oldTag?: string): void {
  ydoc.transact(() => {
    const map = mapOf(ydoc)
    if (oldTag && oldTag !== source.tag) map.delete(oldTag)
    map.set(source.tag, source)
  }, SETTINGS_ORIGIN)
}

export function deleteSource(ydoc: Y.Doc, tag: string): void {
  ydoc.transact(() => mapOf(ydoc).delete(tag), SETTINGS_ORIGIN)
}

/** Calls `listener` on every change; the answer stops it. */
export function observeSources(ydoc: Y.Doc, listener: () => void): () => void {
  forgetAtChanges(ydoc) // first, so that a listener reads what is new
  const map = mapOf(ydoc)
  map.observe(listener)
  return () => map.unobserve(listener)
}

const masterKey = (userId: string) => `quorvel:sources:${userId}`

/** The sources that a user has in every document. */
export function readMasterList(userId: string): CitationSource[] {
  try {
    return cleanSources(JSON.parse(localStorage.getItem(masterKey(userId)) ?? '[]'))
  } catch {
    return [] // unreadable storage, or a text that is no list
  }
}

/** False when storage has refused it. */
export function writeMasterList(userId: string, sources: readonly CitationSource[]): boolean {
  try {
    localStorage.setItem(masterKey(userId), JSON.stringify(sources))
    return true
  } catch (error) {
    console.warn('[sources]', error)
    return false
  }
}
