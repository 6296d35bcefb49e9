// Going back to a version, for all devices. The others are told just before the document changes under their hands, so
// that each can show what happened and offer what stood there.

import * as Y from 'yjs'
import { RESTORED } from '../../../common/sync'
import { lettersFor, withoutLastKey } from './entryKeys'
import { WRITES } from './firstKey'
import { offerOrphan, orphansOf } from './orphans'
import { unconfirmedOf } from './unconfirmed'

interface Restoring {
  /** The version's name as it is stored, and when it was made. */
  version: VersionName
  /** How much of each window's writing the version has: the clock by client. Earlier versions of the program do not tell. */
  has?: Record<string, number>
}

/** Written behind all that came with the version. */
const END = 'end'

export interface VersionName {
  /** Null for an automatic version. */
  label: string | null
  createdAt: number
}

const records = (ydoc: Y.Doc) => ydoc.getMap<Restoring>(RESTORED)

/** Replaces the document by a version, in one change. `state` is the version's state vector. */
export function goBack<T>(
  ydoc: Y.Doc,
  { label, createdAt }: VersionName,
  state: Uint8Array,
  origin: unknown,
  replace: () => T,
): T {
  return ydoc.transact(() => {
    const has = Object.fromEntries(Y.decodeStateVector(state))
    records(ydoc).set('last', { version: { label, createdAt }, has })
    const done = replace()
    ydoc.getMap(RESTORED).set(END, true)
    return done
  }, origin)
}

/** Whether the document goes back to a version with a change, here or elsewhere. */
export const isRestoring = ({ changed, doc }: Y.Transaction): boolean =>
  changed.has(records(doc) as Y.AbstractType<any>)

type Clock = Readonly<{ client: number; clock: number }>

/** What a change that goes back to a version has replaced, and by what. */
export interface Restored {
  /** Whether the version was made after something had been written. */
  isKnown: (id: Clock) => boolean
  /** Whether something was written to bring the version back. */
  isOfVersion: (id: Clock) => boolean
  /** The server had all that stood here, and keeps that as a version before it takes such a change. */
  isKept: boolean
}

/** Null for other changes, and for those of earlier versions of the program. */
export function restoredBy(change: Y.Transaction): Restored | null {
  const { doc } = change
  const { has } = (isRestoring(change) && records(doc).get('last')) || {}
  const [start, end] = ['last', END].map(name => records(doc)._map.get(name)?.id)
  if (!has || !start || start.client !== end?.client) return null
  return {
    isKnown: ({ client, clock }) => clock < (has[client] ?? 0),
    isOfVersion: ({ client, clock }) => client === start.client && clock > start.clock && clock < end.clock,
    isKept: !unconfirmedOf(doc).hasAnyOf(change.beforeState),
  }
}

/**
 * Told when another device goes back to a version, before anybody else hears of the change that brings it. Answers the function that
 * stops it.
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

/** The one to which the document was put back last. */
export const lastVersion = (ydoc: Y.Doc): VersionName => records(ydoc).get('last')!.version

/** The person at work when another device goes back to a version. */
interface Interrupted {
  message: string
  /** His keys are meant for cells. */
  isEntry?: true
  /** Where his keys are meant for the document as it was. */
  isInDocument: (target: Element) => boolean
  /** Writes where he is when it is asked for. */
  writeHere: () => (words: string) => void
}

export type ShowNotice = (text: string, action?: { label: string; run: () => void }) => void

/**
 * What he has written since the version was made waits in a card of its own: there he is told as well. Whoever goes on typing has not seen
 * the document as it is now, so another card takes his words.
 */
export function tellInterrupted(
  ydoc: Y.Doc,
  { message, isEntry, isInDocument, writeHere }: Interrupted,
  notify: ShowNotice,
): void {
  const orphans = orphansOf(ydoc)
  const known = orphans.get().length
  const leadOn = (led: string, event: KeyboardEvent) => {
    if (!isEntry && event.key === 'Backspace') return withoutLastKey(led)
    return isEntry || /^(Enter|Tab)$/.test(event.key) ? led + (lettersFor(event, led) ?? '') : led
  }
  holdTyping(isInDocument, leadOn, led => {
    const write = writeHere()
    const putBack = (words: string) => write(words)
    return offerOrphan(ydoc, { message, text: led, caret: led.length, isEntry, putBack })
  })
  setTimeout(() => {
    if (orphans.get().length <= known) notify(message)
  })
}

const READING_MS = 2000

/**
 * Lets no more text into the document until the person has noticed: he pauses, reaches for the mouse, or `takeOver` gives him a field.
 * That begins with the letters for the keys that have led him on before, to the next line or cell.
 */
function holdTyping(
  isInDocument: (target: Element) => boolean,
  leadOn: (led: string, event: KeyboardEvent) => string,
  takeOver: (led: string) => boolean,
): void {
  let led = ''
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
    if (event instanceof KeyboardEvent && WRITES.test(event.key) && takeOver(led)) {
      end()
      return
    }
    if (event instanceof KeyboardEvent) led = leadOn(led, event)
    event.preventDefault()
    clearTimeout(timer)
    timer = setTimeout(end, READING_MS)
  }
  let timer = setTimeout(end, READING_MS)
  for (const type of ['keydown', 'beforeinput']) window.addEventListener(type, hold, true)
  window.addEventListener('pointerdown', end, true)
}
