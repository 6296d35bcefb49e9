// The top or bottom margin of a page, in which the centre part of its header or footer is typed.

import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { useController } from '../../commands'
import { type HeaderSide, hasText, hfOf, partsKey, withText } from '../../model/headerFooter'
import { paperOf } from '../../model/paper'
import type { PrintJob } from '../../print'

/**
 * Shows a margin as a button that turns into a text area while its text is edited. Enter, Escape
 * and a click elsewhere all end in the blur of that area, which calls `end`; a page that is
 * unmounted calls it too. `end` either drops the text or writes it to the page setup of the job's
 * sheet, and `isCancelled` tells it which.
 */
const WORDS = {
  header: { name: 'الرأس', invitation: 'انقر لإضافة رأس' },
  footer: { name: 'التذييل', invitation: 'انقر لإضافة تذييل' },
}

export function MarginStrip({ job, index, side }: { job: PrintJob; index: number; side: HeaderSide }) {
  const ctl = useController()
  const [isEditing, setEditing] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  const isCancelled = useRef(false)
  const set = hfOf(job.setup)
  // `index` counts from 0 but the key is asked for by page number, so the first page passes 1.
  const key = partsKey(set, side, index + 1)
  const text = set[key]?.c ?? ''
  const [top, bottom] = paperOf(job.setup).margins
  const style = side === 'header' ? { top: 0, height: top } : { bottom: 0, height: bottom }
  const { name, invitation } = WORDS[side]

  // The flag is cleared first, or an Escape in an earlier edit would discard this one. An open
  // cell edit is committed before the field opens, and the field opens only if that succeeds.
  const start = () => {
    isCancelled.current = false
    setEditing(ctl.editing.commit('none'))
  }
  const end = (typed: string) => {
    setEditing(false)
    // Text left as it was writes nothing, so merely entering and leaving the strip does not change
    // the sheet.
    if (isCancelled.current || typed === text) return
    ctl.cmd.layout.setPage({ hf: withText(set, key, 'c', typed.trim()), [side]: undefined }, job.sheet)
  }
  // A page that scrolls out of sight takes its field along, without a blur.
  const onGone = useEffectEvent(() => {
    if (!field.current) return
    end(field.current.value)
    ctl.focusGrid()
  })
  // It has to be a layout effect: its cleanup runs while the ref still holds the text area,
  // whereas that of a passive effect would find it null.
  useLayoutEffect(() => () => onGone(), [])
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const ends = event.key === 'Escape' || (event.key === 'Enter' && !event.shiftKey)
    // An Enter that accepts a word from an input method must not end the edit. Shift+Enter is left
    // to the browser, which starts a new line.
    if (!ends || event.nativeEvent.isComposing) return
    event.preventDefault()
    // Set before `blur()`, which runs `onBlur` and so `end` at once.
    isCancelled.current = event.key === 'Escape'
    event.currentTarget.blur()
    ctl.focusGrid()
  }

  if (!isEditing) {
    const isEmpty = !hasText(set[key]) && !(side === 'footer' && job.marking)
    return (
      <button type="button" className="paper-strip" aria-label={tr(name)} style={style} onClick={start}>
        {isEmpty && tr(invitation)}
      </button>
    )
  }
  return (
    <textarea
      className="paper-strip"
      aria-label={tr(name)}
      dir="auto"
      ref={field}
      autoFocus
      spellCheck={false}
      style={style}
      defaultValue={text}
      onFocus={({ target }) => target.setSelectionRange(target.value.length, target.value.length)}
      onBlur={({ target }) => end(target.value)}
      onKeyDown={onKeyDown}
    />
  )
}
