// The line that a text is edited in, where it stands on the page and in its own type.

import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { tr } from '../../i18n'
import { chordsOf } from '../../lib/chords'
import { LINE_HEIGHT, type TextBlock } from '../model/analysis'
import type { TextEdit } from '../model/edits'
import type { FieldWay } from '../model/fieldOrder'
import { framed, spacingIn, typedWords, widenedBlanks, widthInField } from '../model/framed'
import { atEndOfBoxes, grownInFrame, runsFromRight } from '../model/newText'
import { coverColor, coverOf, fontStack } from '../model/overlay'
import { retyped } from '../model/parts'
import { dotsAt, dotsBeside, firstDots, wordAt } from '../model/wordAt'
import { arrowWay } from './arrowWay'
import { boxStyle } from './boxStyle'

/** Where the focus goes from a line that was ended by a key: to the line itself, or to the next or last field. */
export type AfterText = 'line' | FieldWay

interface TextEditorProps {
  edit: TextEdit
  line?: TextBlock // of the page, whose text it still has
  openedAt?: number | FieldWay // by the pointer, from the page's left, or by Tab at its dots
  isOldGone: boolean // the drawing leaves out what it replaces
  label?: string // of the form's field that it is written in
  place?: string // where it stands, for those who do not see it
  hasLines?: boolean // the field: Enter begins another one
  isRtlAround: boolean // the form, or else the interface
  pageWidth: number
  /** After each change; null when the field goes. */
  onTyping: (edit: TextEdit | null) => void
  onDone: (edit: TextEdit, after?: AfterText) => void
  onCancel: (edit: TextEdit) => void
  /** Before its first letter, a new text is moved by the arrow keys. */
  onMove: (dx: number, dy: number) => void
}

const ROOM = 24
const EDGE = 6 // the field's border and inner margin
const MARKS = 0.2 // of the font size, above and below a line: where an Arabic font puts what its letters carry
const LEAST_WIDTH = 160 // of a field that grows, however near the page's edge its text begins

const SAVING = ['Ctrl+S', 'F12'] // end the line, and go on to the screen

const stay = (event: { stopPropagation: () => void }) => event.stopPropagation()

/** An amount may do so too. */
const growsLeftward = ({ rtl, frame }: TextEdit) => rtl || frame?.share === 1

/**
 * Where the text is drawn, and little more: what stands beside it stays in sight. The field ends with the page, else each
 * letter would scroll the page sideways.
 */
function fieldSpan(edit: TextEdit, pageWidth: number) {
  const { x, w } = edit
  const isLeftward = growsLeftward(edit)
  const start = isLeftward ? x + w + EDGE : x - EDGE
  const room = Math.max(isLeftward ? start : pageWidth - start, LEAST_WIDTH)
  const width = Math.min(Math.max(w, widthInField(edit)) + ROOM, room)
  return { x: Math.max(0, Math.min(isLeftward ? start - width : start, pageWidth - width)), w: width }
}

export function TextEditor(props: TextEditorProps) {
  const {
    edit,
    line,
    openedAt,
    isOldGone,
    label,
    place: placeWords,
    hasLines,
    isRtlAround,
    pageWidth,
    onTyping,
    onDone,
    onCancel,
    onMove,
  } = props
  const [typed, setTyped] = useState(edit)
  const { text } = typed
  const finished = useRef(false)
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  const [printed] = useState(() => line ?? { ...edit, words: typedWords(edit) })
  const [opened] = useState((): [from: number, to: number] => {
    const isByPointer = typeof openedAt === 'number'
    const dots = isByPointer ? dotsAt(printed, openedAt) : openedAt && firstDots(edit.text, openedAt)
    return dots ?? [0, edit.text.length]
  })
  useEffect(() => {
    field.current?.focus()
    // A new text goes on: a click beside it in its field must not lose it to the next letter.
    if (edit.cover) field.current?.setSelectionRange(...opened)
    else field.current?.setSelectionRange(edit.text.length, edit.text.length)
  }, [edit, opened])

  useEffect(() => () => onTyping(null), [onTyping])

  const withText = (text: string, caret?: number | null): TextEdit => {
    if (!edit.cover) return grownInFrame(edit, text, isRtlAround)
    const changed = retyped(typed, text, caret)
    return edit.pitch ? atEndOfBoxes(changed) : { ...changed, rtl: runsFromRight(edit, text) }
  }
  const asTyped = () => withText(edit.cover ? text : text.trimEnd())
  const commit = (after?: AfterText) => {
    if (finished.current) return
    finished.current = true
    onDone(asTyped(), after)
  }
  const dotsBesideCaret = (way: FieldWay) => {
    const { selectionStart, selectionEnd } = field.current!
    return dotsBeside(text, [selectionStart!, selectionEnd!], way)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (chordsOf(event.nativeEvent).some(chord => SAVING.includes(chord))) return commit('line')
    event.stopPropagation() // the screen's shortcuts are not for this field
    if (event.nativeEvent.isComposing) return
    const isNewLine = event.key === 'Enter' && (hasLines || event.shiftKey) && !edit.cover && text
    if ((event.key === 'Enter' && !isNewLine) || event.key === 'Tab') {
      event.preventDefault() // else Enter goes on to press the button of a message that the edit brings up
      const after = event.key === 'Enter' ? 'line' : event.shiftKey ? 'last' : 'next'
      const dots = after !== 'line' && edit.cover && edit.field === undefined && dotsBesideCaret(after)
      if (dots) field.current!.setSelectionRange(...dots)
      else commit(after)
    }
    const way = !edit.cover && !text && arrowWay(event)
    if (way) {
      event.preventDefault()
      onMove(...way)
    }
    if (event.key === 'Escape') {
      finished.current = true
      onCancel(asTyped())
    }
  }

  /**
   * An opened line is selected as a whole, or its dots: a drag would carry that about, and the second press of the double
   * click that opened it would leave it so.
   */
  const selectAnew = (event: MouseEvent<HTMLInputElement & HTMLTextAreaElement>) => {
    const { detail, clientX, currentTarget: field } = event
    if (event.button || event.shiftKey || detail > 2) return
    const [from, to] = [field.selectionStart!, field.selectionEnd!]
    const isAsOpened = from === opened[0] && to === opened[1]
    if (to - from < text.length && !isAsOpened) return
    const { left, width } = field.getBoundingClientRect()
    const word = detail === 2 && wordAt(printed, place.x + ((clientX - left) * place.w) / width)
    field.setSelectionRange(...(word || [0, 0]))
    if (word) event.preventDefault()
  }

  // A new text goes on in another line where the saved page has one.
  const Field = edit.cover ? 'input' : 'textarea'
  const now = withText(text)
  const old = edit.cover && !isOldGone && coverOf(edit)
  const set = edit.cover || !text ? now : framed(now, pageWidth)
  const marks = edit.cover ? MARKS * set.size : 0
  const place = set.rows
    ? { x: set.x + (growsLeftward(set) ? EDGE - ROOM : -EDGE), y: edit.y - 2, w: set.w + ROOM, h: set.h + 4 }
    : { ...fieldSpan(set, pageWidth), y: set.y - 2 - marks, h: set.h + 4 + 2 * marks }
  return (
    <>
      {old && <div className="pdf-cover" style={{ ...boxStyle(old.box), background: old.background }} />}
      <Field
        ref={field}
        className="pdf-text-editor"
        aria-label={label || tr('نص الصفحة')}
        aria-description={text ? undefined : placeWords}
        spellCheck
        dir={now.rtl ? 'rtl' : 'ltr'}
        value={text}
        style={{
          ...boxStyle(place),
          fontFamily: fontStack(edit.family),
          fontSize: set.size,
          fontWeight: edit.bold ? 700 : 400,
          fontStyle: edit.italic ? 'italic' : 'normal',
          lineHeight: `${set.size * LINE_HEIGHT + 2 * marks}px`,
          letterSpacing: `${spacingIn(now)}em`,
          wordSpacing: text === edit.text ? widenedBlanks(set) : undefined,
          textAlign: growsLeftward(now) ? 'right' : 'left',
          color: edit.color,
          background: coverColor(edit.bg),
        }}
        onChange={({ target: { value, selectionEnd } }) => {
          const next = withText(value, selectionEnd)
          setTyped(next)
          onTyping(next)
        }}
        onKeyDown={onKeyDown}
        onBlur={() => commit()}
        onClick={stay}
        onPointerDown={stay}
        onMouseDown={selectAnew}
      />
    </>
  )
}
