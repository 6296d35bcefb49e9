// What the user was writing in was deleted on another device: his words, and the keys that follow, go on in a card.

import {
  type ClipboardEvent,
  type KeyboardEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
} from 'react'
import type * as Y from 'yjs'
import { tr } from '../../i18n'
import { chordsOf } from '../../lib/chords'
import { entryKeyOf, lettersFor, withoutKeys } from '../../lib/entryKeys'
import { type Listed, orphansOf } from '../../lib/orphans'
import { useDialogs } from '../../ui'
import { keepingLabel, letGo as mayGo } from './lettingGo'

export function OrphanCards({ ydoc }: { ydoc: Y.Doc }) {
  const { subscribe, get } = orphansOf(ydoc)
  // React draws what comes from a store before the browser hands over the next key.
  const orphans = useSyncExternalStore(subscribe, get)
  return (
    !!orphans.length && (
      <div className="orphan-cards">
        {orphans.map(orphan => (
          <OrphanCard key={orphan.id} orphan={orphan} ydoc={ydoc} />
        ))}
      </div>
    )
  )
}

/** Who has not paused for so many milliseconds since the card came is still writing, and has not seen it. */
const PAUSE = 1000

/**
 * What is typed on presses no button of the card: `lettersOf` stand for a key that was meant for the document, such as Tab, which
 * ends a cell, for most until there is a pause. Letters lead back. Null for a key that has led elsewhere.
 */
function useTypingOn(
  goOn: (letters?: string) => void,
  lettersOf: (event: KeyboardEvent, isWriting: boolean) => string | null | undefined,
  caret?: number,
): (event: KeyboardEvent) => void {
  const last = useRef(performance.now())
  useLayoutEffect(() => {
    if (caret !== undefined) last.current = performance.now()
  }, [caret])
  return event => {
    const { key, timeStamp, target } = event
    // The app's own keys mean the document.
    event.stopPropagation()
    const isWriting = timeStamp - last.current < PAUSE
    last.current = isWriting ? timeStamp : Number.NEGATIVE_INFINITY
    if (event.ctrlKey || event.altKey || event.metaKey) return
    const letters = lettersOf(event, isWriting)
    const isWord = key.length === 1 && key !== ' ' && target instanceof HTMLButtonElement
    if (letters !== undefined) event.preventDefault()
    if (letters === null) return
    if (letters !== undefined || isWord) goOn(letters)
  }
}

const HISTORY = ['Ctrl+Z', 'Ctrl+Y', 'Ctrl+Shift+Z']
/** To other words, or another place. */
const LEADING = ['Ctrl+F', 'Ctrl+H', 'Ctrl+G']

/**
 * Keys that mean the document, where he was when the card came: who searches there goes on elsewhere, and whoever has typed nothing in
 * the card takes back his last step.
 */
function useDocumentsKeys(isUntouched: boolean, onLeave: () => void): (event: KeyboardEvent) => boolean {
  const before = useRef(document.activeElement)
  return ({ nativeEvent }) => {
    const { current: place } = before
    const isOne = (chords: readonly string[]) => chordsOf(nativeEvent).some(chord => chords.includes(chord))
    const isLeading = isOne(LEADING)
    const isMeant = isLeading || (isUntouched && isOne(HISTORY))
    // A cell that was deleted with its row can't take them any more, and the window does.
    const isThere = place instanceof HTMLElement && place.isConnected && place !== document.body
    if (!isMeant || !(isThere || isOne(HISTORY))) return false
    nativeEvent.preventDefault()
    nativeEvent.stopPropagation()
    if (isThere) place.focus()
    else (document.activeElement as HTMLElement).blur()
    const target = isThere ? place : document.body
    target.dispatchEvent(new globalThis.KeyboardEvent(nativeEvent.type, nativeEvent))
    if (isLeading) onLeave()
    return true
  }
}

function OrphanCard({ orphan, ydoc }: { orphan: Listed; ydoc: Y.Doc }) {
  const { id, message, words, settled, caret, onType, putBack, isQuiet, whenBack, isKept, letGo } = orphan
  const { isEntry, isOpen, isAhead, leadOn } = orphan
  const orphans = orphansOf(ydoc)
  const onEnd = () => orphans.remove(id)
  /** He types on elsewhere, and stays there. */
  const isPassed = !!leadOn && caret === undefined
  const dialogs = useDialogs()
  const card = useRef<HTMLElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const takeKeys = useCallback(() => (field.current ?? card.current)?.focus(), [])
  useLayoutEffect(() => {
    if (caret === undefined) return
    // Whoever is typing in another card goes on there.
    if (!document.activeElement?.closest('.orphan-card')) takeKeys()
    field.current?.setSelectionRange(caret, caret)
  }, [caret, takeKeys])

  const between = isEntry ? '\t' : ' '
  const onKeyDown = useTypingOn(
    (letters = between) => {
      takeKeys()
      if (isEntry || field.current?.value) document.execCommand('insertText', false, letters)
    },
    (event, isWriting) => {
      const { key, target } = event
      if (!isEntry) return isWriting && key === 'Tab' ? '\t' : undefined
      const { value = '', selectionEnd } = field.current ?? {}
      // In the text, these two do nothing.
      const isFree = key === 'F2' || (key === 'ArrowDown' && selectionEnd === value.length)
      const isEnd = key === 'Enter' && !!leadOn
      if (!isWriting && !((isFree || isEnd) && target === field.current)) return undefined
      const before = value.slice(0, selectionEnd ?? undefined)
      const entryKey = entryKeyOf(event, before, isOpen)
      const go = entryKey && leadOn?.(entryKey, before)
      if (!go) return lettersFor(event, before, isOpen)
      ;(document.activeElement as HTMLElement).blur()
      go()
      return null
    },
    caret,
  )
  const goThere = useDocumentsKeys(words === (orphan.text ?? ''), () => {
    if (!isAhead || words) return
    onEnd()
    letGo?.()
  })
  /** They stand nowhere else. */
  const hasOwnWords = !!words.trim() && words !== settled
  const type = (next: string) => {
    orphans.change(id, { words: next })
    onType?.(next)
  }
  const copyWords = (event: ClipboardEvent<HTMLTextAreaElement>) => {
    const { value, selectionStart, selectionEnd } = event.currentTarget
    const selected = value.slice(selectionStart, selectionEnd)
    if (withoutKeys(selected) === selected) return
    event.preventDefault()
    event.clipboardData.setData('text/plain', withoutKeys(selected))
  }
  const copy = () => {
    field.current?.select()
    if (document.execCommand('copy')) orphans.change(id, { settled: words })
  }
  const leave = async () => {
    if (hasOwnWords && !(await mayGo(ydoc, orphan, dialogs))) {
      takeKeys()
      return
    }
    if (!orphans.find(id)) return
    onEnd()
    letGo?.()
  }
  const bringBack = (isQuiet = false) => {
    const { selectionEnd } = field.current ?? {}
    onEnd()
    putBack?.(words, isQuiet ? undefined : selectionEnd)
  }
  // The keys go on where the words stand again. Without the keyboard, a card waits for its user if he would be taken there.
  const stand = () => {
    const hasKeyboard = card.current?.contains(document.activeElement)
    const { selectionEnd } = field.current ?? {}
    if (isKept && !hasKeyboard && !hasOwnWords) onEnd()
    else if (!putBack || hasKeyboard || isQuiet || isPassed) bringBack(!hasKeyboard)
    return hasKeyboard ? (selectionEnd ?? undefined) : undefined
  }
  const onBack = useRef(stand)
  onBack.current = stand
  useEffect(() => whenBack?.(() => onBack.current()), [whenBack])
  return (
    <section
      ref={card}
      className="orphan-card"
      role="alertdialog"
      aria-label={tr(message)}
      tabIndex={-1}
      data-keeps-focus
      onKeyDown={event => goThere(event) || onKeyDown(event)}
    >
      <p>{tr(message)}</p>
      {orphan.text !== undefined && (
        <textarea
          ref={field}
          rows={3}
          dir={words ? 'auto' : undefined}
          aria-label={tr(orphan.isTheirs ? 'ما كتبه الجهاز الآخر' : 'كلماتك')}
          value={words}
          readOnly={orphan.isList}
          onChange={({ target }) => type(target.value)}
          onCopy={copyWords}
        />
      )}
      <div className="orphan-actions">
        <button type="button" className="btn primary" onClick={putBack ? () => bringBack(isPassed) : copy}>
          {tr(keepingLabel(orphan))}
        </button>
        <button type="button" className="btn" onClick={leave}>
          {tr('إغلاق')}
        </button>
      </div>
    </section>
  )
}
