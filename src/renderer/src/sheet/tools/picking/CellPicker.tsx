// The strip that stands over the window while cells are selected for a dialog's field.

import { useEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { stop } from '../../../ui'
import { useController, useWatch } from '../../commands'
import { pickedReference, picking, selectTyped } from './picking'
import './picking.css'

/** The keys that select; letters go into the box, and all others would write into the sheet. */
const SELECTS = /^(Arrow\w+|Page(Up|Down)|Home|End|Shift|Control|Meta)$/

/**
 * Draws nothing until `picking` holds a `done`. Then the box shows the grid's selection or what
 * was typed over it, and `done` is called with true or false to end the wait in `pickCells`.
 */
export function CellPicker() {
  const ctl = useController()
  const { done } = useWatch(picking.get)
  const reference = useWatch(ctl => (picking.get(ctl).done ? pickedReference(ctl) : ''))
  const box = useRef<HTMLInputElement>(null)
  /** What was typed since cells were selected. */
  const [typed, setTyped] = useState<{ text: string; over: string; isWrong?: true } | null>(null)
  // A draft counts only for the reference it was typed over. Typed over A1, it is dropped once B2
  // is selected, and the box shows B2.
  const draft = done && typed?.over === reference ? typed : null
  // Without a draft the selection stands as it is. A draft must first select its cells; if it
  // names none, the strip stays open with the text marked as wrong.
  const choose = () => {
    if (!draft || selectTyped(ctl, draft.text)) return done?.(true)
    setTyped({ ...draft, isWrong: true })
    box.current?.focus()
  }
  // The key listener stays the same for a whole picking, so it needs this to reach the present
  // draft and not the one from when it was added.
  const latest = useRef(choose)
  latest.current = choose
  useEffect(() => {
    setTyped(null)
    if (!done) return
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, target } = event
      const isInBox = target === box.current
      if (key !== 'Enter' && key !== 'Escape') {
        // Left alone: typing in the box, keys that move the selection, and keys on the strip's
        // buttons.
        if (isInBox || SELECTS.test(key) || (target as Element).closest('.cell-picker')) return
        // The letter arrives in what has the keyboard by then.
        if (key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) {
          // The default action is kept, so the letter is still typed and replaces the selected
          // text.
          event.stopImmediatePropagation()
          return box.current?.select()
        }
      } else if (!isInBox && (target as Element).closest('.cell-picker')) return
      // Reached by Enter and Escape from the box or the grid, and by keys such as Delete, which
      // would otherwise change the sheet.
      event.preventDefault()
      event.stopImmediatePropagation()
      if (key === 'Enter') latest.current()
      else if (key === 'Escape') done(false)
    }
    // Listens in the capture phase, so it decides before the handlers of the grid; removal must
    // name the same phase.
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [done])
  if (!done) return null
  return (
    <div className="cell-picker" role="status">
      <span>{tr('حدد الخلايا، ثم اضغط Enter')}</span>
      <input
        ref={box}
        dir="ltr"
        translate="no"
        spellCheck={false}
        aria-label={tr('المرجع')}
        aria-invalid={draft?.isWrong}
        value={draft?.text ?? reference}
        onChange={({ target }) => setTyped({ text: target.value, over: reference })}
      />
      <button type="button" className="btn primary" onMouseDown={stop} onClick={choose}>
        {tr('موافق')}
      </button>
      <button type="button" className="btn" onMouseDown={stop} onClick={() => done(false)}>
        {tr('إلغاء')}
      </button>
    </div>
  )
}
