// Going back to a version, for all devices. The others are told just before the document changes under their hands, so
// that each can show what happened and offer what stood there.

import type * as Y from 'yjs'

const RECORD = 'restored'

export interface Restoring {
  /** The version's name as it is stored, and when it was made. */
  version: VersionName
}

export interface VersionName {
  /** Null for an automatic version. */
  label: string | null
  createdAt: number
}

const records = (ydoc: Y.Doc) => ydoc.getMap<Restoring>(RECORD)

const announced = new WeakSet<Y.Doc>()

/** Called right before the document is replaced. */
export function announceRestore(ydoc: Y.Doc, { label, createdAt }: VersionName): void {
  ydoc.transact(() => records(ydoc).set('last', { version: { label, createdAt } }), RECORD)
  announced.add(ydoc)
}

/** Whether the change that is being made here is the announced one. True only once. */
export const takeAnnounced = (ydoc: Y.Doc): boolean => announced.delete(ydoc)

/** Told when another device is about to go back to a version. Answers the function that stops it. */
export function watchRestores(ydoc: Y.Doc, tell: (version: VersionName) => void): () => void {
  const map = records(ydoc)
  const look = (_event: unknown, { local }: Y.Transaction) => {
    const version = map.get('last')?.version
    if (!local && version) tell(version)
  }
  map.observe(look)
  return () => map.unobserve(look)
}

const READING_MS = 2000

/** Lets no more text into the document until the person has noticed: he pauses, or reaches for the mouse. */
export function holdTyping(isInDocument: (target: Element) => boolean): void {
  const end = () => {
    clearTimeout(timer)
    for (const type of ['keydown', 'beforeinput']) window.removeEventListener(type, hold, true)
    window.removeEventListener('pointerdown', end, true)
  }
  const hold = (event: Event) => {
    if (!isInDocument(event.target as Element)) return
    if (event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey || event.altKey)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    clearTimeout(timer)
    timer = setTimeout(end, READING_MS)
  }
  let timer = setTimeout(end, READING_MS)
  for (const type of ['keydown', 'beforeinput']) window.addEventListener(type, hold, true)
  window.addEventListener('pointerdown', end, true)
}
