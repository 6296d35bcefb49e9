// Going back to a version, for all devices. The others are told just before the document changes under their hands, so
// that each can show what happened and offer what stood there.

import type * as Y from 'yjs'
import { sameEnds } from '../../../common/matches'
import { RESTORED } from '../../../common/sync'
import { WRITES } from './firstKey'
import { type Orphan, offerOrphan, orphansOf } from './orphans'

export interface Restoring {
  /** The version's name as it is stored, and when it was made. */
  version: VersionName
}

export interface VersionName {
  /** Null for an automatic version. */
  label: string | null
  createdAt: number
}

const records = (ydoc: Y.Doc) => ydoc.getMap<Restoring>(RESTORED)

const announced = new WeakSet<Y.Doc>()

/** Called right before the document is replaced. */
export function announceRestore(ydoc: Y.Doc, { label, createdAt }: VersionName): void {
  ydoc.transact(() => records(ydoc).set('last', { version: { label, createdAt } }), RESTORED)
  announced.add(ydoc)
}

/** Whether the change that is being made here is the announced one. True only once. */
export const takeAnnounced = (ydoc: Y.Doc): boolean => announced.delete(ydoc)

/** Whether the document goes back to a version with a change, here or elsewhere. */
export const isRestoring = ({ changed, doc }: Y.Transaction): boolean =>
  changed.has(records(doc) as Y.AbstractType<any>)

/**
 * Told when another device goes back to a version, before anybody else hears of the change that brings it: all that it replaces
 * mostly comes with it. Answers the function that stops it.
 */
export function watchRestores(
  ydoc: Y.Doc,
  tell: (version: VersionName, change: Y.Transaction) => void,
): () => void {
  const map = records(ydoc) // before any comes: what a change brings is no map until somebody asks for one
  const look = (change: Y.Transaction) => {
    const version = !change.local && isRestoring(change) && map.get('last')?.version
    if (version) tell(version, change)
  }
  ydoc.on('beforeObserverCalls', look)
  return () => ydoc.off('beforeObserverCalls', look)
}

/** The person at work when another device goes back to a version. */
interface Interrupted {
  message: string
  /** What he was typing, if that is in no document yet: it has a card of its own. */
  entry?: Orphan & { text: string }
  /** His keys are meant for cells. */
  isEntry?: true
  /** Where his keys are meant for the document as it was. */
  isInDocument: (target: Element) => boolean
  /** Brings that back, with what he has typed on since. */
  goBack: (words: string) => void
}

export type ShowNotice = (text: string, action?: { label: string; run: () => void }) => void

/** A notice offers the way back. Whoever is writing finds it in a card, which takes his words until he has noticed. */
export function tellInterrupted(
  ydoc: Y.Doc,
  { message, entry, isEntry, isInDocument, goBack }: Interrupted,
  notify: ShowNotice,
): void {
  const known = new Set(
    orphansOf(ydoc)
      .get()
      .map(({ id }) => id),
  )
  const comeBack = (words: string) => goBack(words + takeTyped(ydoc, known))
  const hasCard = !!entry && offerOrphan(ydoc, entry)
  if (!hasCard)
    holdTyping(isInDocument, () => {
      const isOffered = offerOrphan(ydoc, { message, text: '', caret: 0, isEntry, putBack: comeBack })
      if (isOffered) notify('')
      return isOffered
    })
  notify(message, { label: 'تراجع', run: () => comeBack(entry?.text ?? '') })
}

/** Cards that came with it hold what the document had as it was: new is only what was typed on in them. */
function takeTyped(ydoc: Y.Doc, known: ReadonlySet<number>): string {
  const orphans = orphansOf(ydoc)
  const cards = orphans.get().filter(({ id }) => !known.has(id))
  for (const { id } of cards) orphans.remove(id)
  const typed = cards.map(({ text = '', words }) => {
    const { head, tail } = sameEnds(text, words)
    return words.slice(head, words.length - tail)
  })
  return typed.join('')
}

const READING_MS = 2000

/** Lets no more text into the document until the person has noticed: he pauses, reaches for the mouse, or `takeOver` gives him a field. */
function holdTyping(isInDocument: (target: Element) => boolean, takeOver: () => boolean): void {
  const end = () => {
    clearTimeout(timer)
    for (const type of ['keydown', 'beforeinput']) window.removeEventListener(type, hold, true)
    window.removeEventListener('pointerdown', end, true)
  }
  const hold = (event: Event) => {
    if (!isInDocument(event.target as Element)) return
    if (event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey || event.altKey)) return
    event.stopImmediatePropagation()
    // The field has the keyboard before this key writes.
    if (event instanceof KeyboardEvent && WRITES.test(event.key) && takeOver()) {
      end()
      return
    }
    event.preventDefault()
    clearTimeout(timer)
    timer = setTimeout(end, READING_MS)
  }
  let timer = setTimeout(end, READING_MS)
  for (const type of ['keydown', 'beforeinput']) window.addEventListener(type, hold, true)
  window.addEventListener('pointerdown', end, true)
}
