// Orphans: words in the making whose paragraph, comment, slide or sheet another device has deleted. A field of their own
// takes the keyboard before the next key (`screens/document/OrphanCard.tsx`), so none goes elsewhere, and one press puts
// them back.

import { type RefObject, useLayoutEffect, useRef } from 'react'
import type * as Y from 'yjs'
import type { EntryKey } from './entryKeys'

export interface Orphan {
  /** What was deleted, in Arabic or the interface language. */
  message: string
  /** Takes the function that changes the message, as when it names a cell that moves. */
  onOffer?: (rename: (message: string) => void, id: number) => void
  /** The words of the place that had the keyboard, as plain text. Missing where nothing was being typed. */
  text?: string
  /** Missing when the keyboard was elsewhere, and stays there. */
  caret?: number
  /** They are those of a cell, and what is typed on may be meant for the next ones: Tab parts them, as Enter does. */
  isEntry?: true
  /** That cell had been opened: arrows lead through its letters, not to the next one. */
  isOpen?: boolean
  /** He had only come to it, and written nothing there: if he goes elsewhere, there is nothing to tell. */
  isAhead?: boolean
  /**
   * For a key after `words` that leads to a cell that still stands: answers what takes him there, and the keyboard with him. The
   * card takes the other keys. Without the keyboard it has no `caret`.
   */
  leadOn?: (key: EntryKey, words: string) => (() => void) | null
  /** Told of what is typed on. */
  onType?: (text: string) => void
  /** Puts back what was deleted, with these words, and the caret where it is in them. Without it they can be copied. */
  putBack?: (text: string, caret?: number) => void
  /** Without a caret it leaves the user where he is: so it may be done for him when what was deleted stands again. */
  isQuiet?: boolean
  /**
   * Calls when what was deleted stands again, as after it was pasted elsewhere. Without `putBack`, the words are there too by then.
   * Answers the function that ends it. `onBack` answers the caret in the words, if they had the keyboard.
   */
  whenBack?: (onBack: () => number | undefined) => () => void
  /** It was only put aside, with all its words: once it stands again, there is nothing to put back but what was typed on. */
  isKept?: boolean
  /** The words are somebody else's, who is told of them too: nothing asks before they go. */
  isTheirs?: boolean
  /** They stand in a version of the document as well. */
  isInVersion?: boolean
  /** They only name what comes back, such as cells: its user can't change them. */
  isList?: true
  /** The user leaves it deleted. */
  letGo?: () => void
}

export interface Listed extends Orphan {
  id: number
  /** What its card holds by now. */
  words: string
  /** What of that is kept elsewhere: its user has copied it. Or he was told that it is deleted, and has written nothing since. */
  settled?: string
}

/** Those of one open document. */
class Orphanage {
  readonly #listeners = new Set<() => void>()
  #orphans: readonly Listed[] = []
  #lastId = 0

  get isWatched(): boolean {
    return this.#listeners.size > 0
  }

  get = () => this.#orphans

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  add(orphan: Orphan): void {
    const { text: words = '', putBack } = orphan
    const id = ++this.#lastId
    this.#set([...this.#orphans, { ...orphan, id, words, settled: putBack && words }])
    orphan.onOffer?.(message => this.change(id, { message }), id)
  }

  find = (id: number): Listed | undefined => this.#orphans.find(each => each.id === id)

  change(
    id: number,
    change: Partial<Pick<Listed, 'message' | 'words' | 'caret' | 'settled' | 'putBack'>>,
  ): void {
    this.#set(this.#orphans.map(each => (each.id === id ? { ...each, ...change } : each)))
  }

  /** Where nobody can be asked any more. */
  putAllBack(): void {
    for (const { id, words, settled, putBack } of this.#orphans)
      if (putBack && words !== settled) {
        this.remove(id)
        putBack(words)
      }
  }

  remove = (id: number): void => this.#set(this.#orphans.filter(each => each.id !== id))

  #set(orphans: readonly Listed[]): void {
    this.#orphans = orphans
    for (const listener of this.#listeners) listener()
  }
}

const orphanages = new WeakMap<Y.Doc, Orphanage>()

export function orphansOf(ydoc: Y.Doc): Orphanage {
  const known = orphanages.get(ydoc) ?? new Orphanage()
  orphanages.set(ydoc, known)
  return known
}

/** False when no screen shows the document: nobody can be asked. */
export function offerOrphan(ydoc: Y.Doc, orphan: Orphan): boolean {
  const orphans = orphansOf(ydoc)
  if (orphans.isWatched) orphans.add(orphan)
  return orphans.isWatched
}

/**
 * For `whenBack`: tells when others bring back what was gone, and not at what they change later. The card may stay, and hold words that
 * its user comes to copy.
 */
export function onBroughtBack(ydoc: Y.Doc, stands: () => boolean, tell: () => void): () => void {
  let wasThere = false
  const look = ({ local }: Pick<Y.Transaction, 'local'>) => {
    const isThere = stands()
    if (isThere && !wasThere && !local) tell()
    wasThere = isThere
  }
  ydoc.on('afterTransaction', look)
  look({ local: false }) // it may have come back before the card was drawn
  return () => ydoc.off('afterTransaction', look)
}

type TextField = HTMLInputElement | HTMLTextAreaElement

/**
 * For a field that goes away when others delete what it belongs to. `orphaned` answers nothing where that still stands, as when
 * a pane is closed. Its `text` is what was sent already, and goes with it: that is offered wherever the keyboard is. Whoever
 * deletes it himself has it back by undo, with the draft in the field.
 */
export function useOrphaned(
  field: RefObject<TextField | null>,
  ydoc: Y.Doc,
  orphaned: () => Pick<Orphan, 'message' | 'onType' | 'text' | 'whenBack'> | null,
): void {
  const latest = useRef(orphaned)
  latest.current = orphaned
  useLayoutEffect(() => {
    let isOwn: boolean | null = null // while it stands, nobody's
    const watch = ({ local }: Y.Transaction) => {
      isOwn = latest.current() ? (isOwn ?? local) : null
    }
    ydoc.on('afterTransaction', watch)
    return () => {
      ydoc.off('afterTransaction', watch)
      // React calls this before it takes the field out of the page.
      const element = field.current
      const orphan = element && !isOwn && latest.current()
      const hasKeyboard = element === document.activeElement
      if (!orphan || !(hasKeyboard || orphan.text)) return
      const { value, selectionEnd } = element
      const sent = orphan.text ? `${orphan.text}\n` : ''
      const caret = hasKeyboard ? sent.length + (selectionEnd ?? value.length) : undefined
      offerOrphan(ydoc, { ...orphan, text: sent + value, caret })
    }
  }, [field, ydoc])
}

/** How long the comment's card may take to be drawn, in frames. */
const MOST_FRAMES = 30

/** The comment stands again: whoever was answering it goes on in its field. `leave` tells where the caret was. */
export function goOnAnswering(id: string, leave: () => number | undefined, frames = MOST_FRAMES): void {
  const field = document.querySelector<HTMLInputElement>(`[data-reply="${CSS.escape(id)}"]`)
  if (!field && frames) {
    requestAnimationFrame(() => goOnAnswering(id, leave, frames - 1))
    return
  }
  const caret = leave()
  if (caret === undefined) return
  field?.focus()
  field?.setSelectionRange(caret, caret)
}
