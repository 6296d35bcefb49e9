// The text of a page that is open for typing, and what becomes of it.

import { useCallback, useState } from 'react'
import type { FormField, TextBlock } from '../model/analysis'
import { editOf, isNewText, type TextEdit } from '../model/edits'
import type { PdfRect } from '../model/geometry'
import { fieldOf, newTextIn } from '../model/newText'
import { clampBox } from '../model/placing'
import { type DrawnPage, textEditOf } from './blockEdits'
import { keptInColumn, keptOnPage } from './keptOnPage'
import { hasMissingLetters } from './missingLetters'
import type { PdfPageProps } from './PdfPage'
import { readableRoom } from './readableRoom'
import type { AfterText } from './TextEditor'

type EditingProps = Pick<
  PdfPageProps,
  'index' | 'width' | 'height' | 'edits' | 'apply' | 'onTyping' | 'notifyNoFont'
> & {
  texts: readonly { block: TextBlock; rect: PdfRect }[]
  fields: readonly FormField[]
  drawnPage: () => DrawnPage
  /** A line was ended by a key: the focus goes to it. */
  onLeft: (key: string, isNew: boolean) => void
}

export function useTextEditing(props: EditingProps) {
  const { index, width, height, edits, apply, onTyping, notifyNoFont, texts, fields, drawnPage, onLeft } =
    props
  const [editing, open] = useState<TextEdit | null>(null)

  /** A line is written anew as a whole: one with letters that no font has stays as it is. */
  const put = (edit: TextEdit, onRefused?: () => void) => {
    if (hasMissingLetters(edit.text, edit.family)) void notifyNoFont().then(onRefused)
    else apply(edit.key, keptOnPage(edit, width))
  }
  const keep = useCallback(
    (edit: TextEdit | null) => {
      if (!edit || !(edit.cover || edit.text.trim())) onTyping(null)
      else if (!hasMissingLetters(edit.text, edit.family)) onTyping(keptOnPage(edit, width))
    },
    [onTyping, width],
  )
  const blockOf = (edit: TextEdit) =>
    texts.find(({ rect }) => edit.pdfRect && editOf([edit], 'text', index, rect))?.block

  /** The value that a form's field has on the page, open to be corrected. */
  const valueIn = (field: FormField): TextEdit | undefined => {
    const value = texts.find(({ block }) => block.field !== undefined && fieldOf([field], block))
    return (
      value && (editOf(edits, 'text', index, value.rect) ?? textEditOf(value.block, value.rect, drawnPage()))
    )
  }

  const finish = (final: TextEdit, after?: AfterText) => {
    const block = blockOf(final)
    const at = fields.indexOf(fieldOf(fields, editing ?? final)!)
    const isInField = !final.cover || final.field !== undefined
    const next = isInField && after && after !== 'line' && fields[at + (after === 'next' ? 1 : -1)]
    const written = next ? edits.filter(isNewText).find(edit => fieldOf([next], edit)) : undefined
    open(next ? (written ?? valueIn(next) ?? newTextIn(index, next)) : null)
    const isUntouched = block && final.text === block.text && final.x === block.x && final.y === block.y
    const isEmpty = !final.cover && !final.text.trim()
    if (after && !next) onLeft(block?.id ?? final.key, !final.cover && !isEmpty)
    const known = edits.find(edit => edit.key === final.key)
    if (isUntouched || isEmpty) return known && apply(final.key, null)
    if (known?.kind === 'text' && known.text === final.text && known.x === final.x && known.y === final.y)
      return
    // Refused typing comes back to be put right. Left as it is once more, it is given up.
    const isTyped = final.text !== editing?.text
    const others = texts.flatMap(({ block: other }) => (other === block ? [] : other))
    const canvas = drawnPage().canvas
    const cell = block?.cell ?? (block && canvas && readableRoom(canvas, block, final.color, width))
    put(editing ? keptInColumn(final, editing, others, width, cell || undefined) : final, () => {
      if (isTyped) open(known => known ?? final)
    })
  }
  const cancel = () => {
    open(null)
    if (editing) onLeft(blockOf(editing)?.id ?? editing.key, false)
  }
  const move = (dx: number, dy: number) =>
    open(known => known && clampBox({ ...known, x: known.x + dx, y: known.y + dy }, { width, height }))
  return { editing, open, put, keep, finish, cancel, move, valueIn }
}

export type TextEditing = ReturnType<typeof useTextEditing>
