// What the user was writing in was deleted on another device: his words, and the keys that follow, go on in a card.

import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import type * as Y from 'yjs'
import { tr } from '../../i18n'
import { type Orphan, orphansOf } from '../../lib/orphans'

export function OrphanCards({ ydoc }: { ydoc: Y.Doc }) {
  const { subscribe, get, remove } = orphansOf(ydoc)
  // React draws what comes from a store before the browser hands over the next key.
  const orphans = useSyncExternalStore(subscribe, get)
  return (
    !!orphans.length && (
      <div className="orphan-cards">
        {orphans.map(orphan => (
          <OrphanCard key={orphan.id} orphan={orphan} onEnd={() => remove(orphan.id)} />
        ))}
      </div>
    )
  )
}

function OrphanCard({ orphan, onEnd }: { orphan: Orphan; onEnd: () => void }) {
  const { message, caret, onType, putBack, whenBack, letGo } = orphan
  const [text, setText] = useState(orphan.text ?? '')
  const card = useRef<HTMLElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  useLayoutEffect(() => {
    if (caret === undefined) return
    const taker = field.current ?? card.current
    taker?.focus()
    field.current?.setSelectionRange(caret, caret)
  }, [caret])

  const type = (next: string) => {
    setText(next)
    onType?.(next)
  }
  const copy = () => {
    field.current?.select()
    document.execCommand('copy')
  }
  const leave = () => {
    onEnd()
    letGo?.()
  }
  const bringBack = () => {
    const { selectionEnd } = field.current ?? {}
    onEnd()
    putBack?.(text, selectionEnd)
  }
  const goOn = useRef(bringBack)
  goOn.current = bringBack
  // The keys go on where the words stand again; without the keyboard, a card with words to put back waits for its user.
  const isWaiting = () => !!putBack && !card.current?.contains(document.activeElement)
  const waits = useRef(isWaiting)
  waits.current = isWaiting
  useEffect(() => whenBack?.(() => waits.current() || goOn.current()), [whenBack])
  return (
    <section
      ref={card}
      className="orphan-card"
      role="alertdialog"
      aria-label={tr(message)}
      tabIndex={-1}
      data-keeps-focus
      // The app's own keys mean the document.
      onKeyDown={event => event.stopPropagation()}
    >
      <p>{tr(message)}</p>
      {orphan.text !== undefined && (
        <textarea
          ref={field}
          rows={3}
          dir={text ? 'auto' : undefined}
          aria-label={tr('كلماتك')}
          value={text}
          onChange={({ target }) => type(target.value)}
        />
      )}
      <div className="orphan-actions">
        <button type="button" className="btn primary" onClick={putBack ? bringBack : copy}>
          {tr(putBack ? 'إعادة ما حُذف' : 'نسخ')}
        </button>
        <button type="button" className="btn" onClick={leave}>
          {tr('إغلاق')}
        </button>
      </div>
    </section>
  )
}
