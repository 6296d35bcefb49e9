// The line that a text is edited in, where it stands on the page and in its own type.

import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { tr } from '../../i18n'
import { chordsOf } from '../../lib/chords'
import { LINE_HEIGHT } from '../model/analysis'
import type { TextEdit } from '../model/edits'
import { coverBox, coverColor, fontStack } from '../model/overlay'
import { retyped } from '../model/raised'
import { arrowWay } from './arrowWay'
import { boxStyle } from './boxStyle'
import { grownFromClick } from './keptOnPage'

/** Where the focus goes from a line that was ended by a key: to the line itself, or to the next or last field. */
export type AfterText = 'line' | 'next' | 'last'

interface TextEditorProps {
  edit: TextEdit
  label?: string // of the form's field that it is written in
  pageWidth: number
  /** After each change; null when the field goes. */
  onTyping: (edit: TextEdit | null) => void
  onDone: (edit: TextEdit, after?: AfterText) => void
  onCancel: () => void
  /** Before its first letter, a new text is moved by the arrow keys. */
  onMove: (dx: number, dy: number) => void
}

const LETTER_WIDTH = 0.62 // of the font size, rather too wide than too narrow
const ROOM = 24
const EDGE = 6 // the field's border and inner margin
const LEAST_WIDTH = 160 // of a field that grows, however near the page's edge its text begins

const SAVING = ['Ctrl+S', 'F12'] // end the line, and go on to the screen

const stay = (event: { stopPropagation: () => void }) => event.stopPropagation()

/** Where the text is drawn. The field ends with the page, else each letter would scroll the page sideways. */
function fieldSpan({ text, size, x, w, rtl }: TextEdit, pageWidth: number) {
  const start = rtl ? x + w + EDGE : x - EDGE
  const room = Math.max(rtl ? start : pageWidth - start, LEAST_WIDTH)
  const width = Math.min(Math.max(w, text.length * size * LETTER_WIDTH) + ROOM, room)
  return { x: Math.max(0, Math.min(rtl ? start - width : start, pageWidth - width)), w: width }
}

export function TextEditor(props: TextEditorProps) {
  const { edit, label, pageWidth, onTyping, onDone, onCancel, onMove } = props
  const [typed, setTyped] = useState(edit)
  const { text } = typed
  const finished = useRef(false)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [])

  useEffect(() => () => onTyping(null), [onTyping])

  const withText = (text: string) => (edit.cover ? retyped(typed, text) : grownFromClick(edit, text))
  const commit = (after?: AfterText) => {
    if (finished.current) return
    finished.current = true
    onDone(withText(text), after)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (chordsOf(event.nativeEvent).some(chord => SAVING.includes(chord))) return commit()
    event.stopPropagation() // the screen's shortcuts are not for this field
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter' || event.key === 'Tab') {
      event.preventDefault() // else Enter goes on to press the button of a message that the edit brings up
      commit(event.key === 'Enter' ? 'line' : event.shiftKey ? 'last' : 'next')
    }
    const way = !edit.cover && !text && arrowWay(event)
    if (way) {
      event.preventDefault()
      onMove(...way)
    }
    if (event.key === 'Escape') {
      finished.current = true
      onCancel()
    }
  }

  return (
    <>
      {edit.cover && (
        <div
          className="pdf-cover"
          style={{ ...boxStyle(coverBox(edit.ink ?? edit.cover)), background: coverColor(edit.bg) }}
        />
      )}
      <input
        ref={field}
        className="pdf-text-editor"
        aria-label={label || tr('نص الصفحة')}
        spellCheck
        dir={edit.cover ? (edit.rtl ? 'rtl' : 'ltr') : 'auto'}
        value={text}
        style={{
          ...boxStyle({ ...fieldSpan(withText(text), pageWidth), y: edit.y - 2, h: edit.h + 4 }),
          fontFamily: fontStack(edit.family),
          fontSize: edit.size,
          fontWeight: edit.bold ? 700 : 400,
          fontStyle: edit.italic ? 'italic' : 'normal',
          lineHeight: `${edit.size * LINE_HEIGHT}px`,
          color: edit.color,
          background: coverColor(edit.bg),
        }}
        onChange={({ target: { value } }) => {
          const next = withText(value)
          setTyped(next)
          onTyping(next)
        }}
        onKeyDown={onKeyDown}
        onBlur={() => commit()}
        onClick={stay}
        onPointerDown={stay}
      />
    </>
  )
}
