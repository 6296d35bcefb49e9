// Drafts: comments and replies that are typed but not sent. They are kept beside their document, and outlast a crash.

import { createContext, type RefObject, useContext, useLayoutEffect, useSyncExternalStore } from 'react'
import { recordOf } from '../../../common/cleaning'
import { type AccountDb, draftsKey } from './accountDb'

const warn = (error: unknown) => console.warn('[drafts]', error)

export class Drafts {
  readonly #texts = new Map<string, string>()
  readonly #listeners = new Set<() => void>()

  /** `stored` answers when the document's own changes are on the disk. */
  constructor(
    private readonly db: AccountDb,
    private docId: string,
    private readonly stored: () => Promise<unknown>,
  ) {
    this.#read().catch(warn)
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  get(box: string): string {
    return this.#texts.get(box) ?? ''
  }

  /** The boxes with words in them whose names begin so. */
  filled(start: string): [string, string][] {
    return [...this.#texts].filter(([box, text]) => text && box.startsWith(start))
  }

  set(box: string, text: string): void {
    this.#show(box, text)
    // A box is emptied by sending: the draft goes only once the document holds its words.
    const written = text ? this.#write(box) : this.stored().then(() => this.#write(box))
    written.catch(warn)
  }

  /** Another document takes over all that its own one held. */
  passOn(docId: string): void {
    this.docId = docId
    for (const [box, text] of this.#texts) if (text) this.#write(box).catch(warn)
  }

  #show(box: string, text: string): void {
    this.#texts.set(box, text)
    for (const listener of this.#listeners) listener()
  }

  async #read(): Promise<void> {
    const saved = await this.db.change(draftsKey(this.docId), recordOrNone)
    for (const [box, text] of Object.entries(saved ?? {}))
      if (typeof text === 'string' && !this.#texts.has(box)) this.#show(box, text)
  }

  /** Only this box: another window may be typing into the others. */
  #write(box: string): Promise<unknown> {
    return this.db.change(draftsKey(this.docId), saved =>
      recordOrNone({ ...recordOf(saved), [box]: this.get(box) }),
    )
  }
}

/** Without its empty boxes. */
function recordOrNone(saved: unknown): Record<string, unknown> | undefined {
  const filled = Object.entries(recordOf(saved) ?? {}).filter(([, text]) => text)
  return filled.length ? Object.fromEntries(filled) : undefined
}

export const DraftsContext = createContext<Drafts | null>(null)

/** As `useState`, for the text in one box of the open document. */
export function useDraft(box: string): [string, (text: string) => void] {
  const drafts = useContext(DraftsContext)!
  return [useSyncExternalStore(drafts.subscribe, () => drafts.get(box)), text => drafts.set(box, text)]
}

interface DraftField {
  box: string
  write: (text: string) => void
}

const fields = new WeakMap<EventTarget, DraftField>()

/** Says which draft a field shows: what it belongs to may be deleted while the field has the keyboard. */
export const registerDraft = (element: EventTarget, field: DraftField): void =>
  void fields.set(element, field)

export const draftIn = (element: EventTarget | null): DraftField | undefined =>
  element ? fields.get(element) : undefined

/** As `useDraft`, for a field that others may take away. */
export function useDraftField(
  element: RefObject<HTMLElement | null>,
  box: string,
): [string, (text: string) => void] {
  const [text, write] = useDraft(box)
  useLayoutEffect(() => {
    if (element.current) registerDraft(element.current, { box, write })
  })
  return [text, write]
}
