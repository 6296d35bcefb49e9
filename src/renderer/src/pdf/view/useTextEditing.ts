// The text of a page that is open for typing, and what becomes of it.

import { useCallback, useState } from 'react'
import type { FormField, ImageBlock, TextBlock } from '../model/analysis'
import { endOf } from '../model/clusters'
import { editOf, isNewText, type PdfEdit, type TextEdit } from '../model/edits'
import type { FieldWay } from '../model/fieldOrder'
import { framed } from '../model/framed'
import { boxOnly, holds, type PdfRect } from '../model/geometry'
import { frameAt } from '../model/lineFrame'
import { fieldOf, linesIn, newTextIn, restOf } from '../model/newText'
import { TRANSPARENT } from '../model/overlay'
import { clampBox } from '../model/placing'
import { inReadingOrder } from '../model/readingOrder'
import { firstDots } from '../model/wordAt'
import { type DrawnPage, textEditOf } from './blockEdits'
import { letterGround, wholeWords } from './letterGround'
import { letterMask } from './letterMask'
import { hasMissingLetters } from './missingLetters'
import type { PdfPageProps } from './PdfPage'
import type { AfterText } from './TextEditor'

type EditingProps = Pick<
  PdfPageProps,
  | 'index'
  | 'width'
  | 'height'
  | 'edits'
  | 'apply'
  | 'onTyping'
  | 'onFieldsLeft'
  | 'notifyNoFont'
  | 'notifyGivenUp'
> & {
  texts: readonly { block: TextBlock; rect: PdfRect }[]
  images: readonly { block: ImageBlock }[]
  fields: readonly FormField[]
  printedPlaces: () => readonly FormField[] // of a form without fields
  drawnPage: () => DrawnPage
  /** A line was ended by a key: the focus goes to it. */
  onLeft: (key: string, isNew: boolean) => void
}

/** A cross, a tick or the like: it marks what it stands on. */
const TICK = /^(?:[xv]|[^\p{L}\p{N}])$/iu

/** Whether the edit is that of the line. */
const isOwn = ({ cover }: TextEdit, { x, y }: TextBlock) => cover?.x === x && cover.y === y

export function useTextEditing(props: EditingProps) {
  const { index, width, height, edits, apply, onTyping, onFieldsLeft, notifyNoFont, notifyGivenUp } = props
  const { texts, images, fields, printedPlaces, drawnPage, onLeft } = props
  const [editing, open] = useState<TextEdit | null>(null)
  const [opened, setOpened] = useState<{ key: string; at?: number | FieldWay }>()
  const openAt = (edit: TextEdit, at?: number | FieldWay) => {
    setOpened({ key: edit.key, at })
    open(edit)
  }

  /** A line is written anew as a whole: one with letters that no font has stays as it is. */
  const put = (edit: TextEdit, onRefused?: () => void) => {
    if (hasMissingLetters(edit.text, edit.family)) void notifyNoFont().then(onRefused)
    else apply(edit.key, onGround(framed(edit, width)))
  }
  const onGround = (edit: TextEdit): TextEdit => {
    const { canvas } = drawnPage()
    const [x, y] = [edit.x + edit.w / 2, edit.y + edit.h / 2]
    const isOnPicture = images.some(({ block }) =>
      holds([block.x, block.y, block.x + block.w, block.y + block.h], x, y),
    )
    if (!isNewText(edit) || !canvas) return edit
    const hides = isOnPicture && !TICK.test(edit.text.trim())
    const bg = hides ? letterGround(canvas, edit, width) : TRANSPARENT
    if (bg === TRANSPARENT) return { ...edit, bg, ink: undefined, mask: undefined }
    const ink = wholeWords(canvas, boxOnly(edit), width, bg)
    const under = { covered: ink, outliers: [], others: [], pageWidth: width, paper: bg }
    return { ...edit, bg, ink, mask: letterMask(canvas, ink, under) }
  }
  /** Takes a text to another place on the page. */
  const moveTo = (edit: TextEdit, x: number, y: number) => {
    const moved = clampBox({ ...edit, x, y, pitch: undefined }, { width, height })
    put({
      ...moved,
      frame: frameAt(
        moved,
        drawnPage().lines.filter(line => !isOwn(edit, line)),
        width,
      ),
    })
  }
  const keep = useCallback(
    (edit: TextEdit | null) => {
      if (!edit || !(edit.cover || edit.text.trim())) onTyping(null)
      else if (!hasMissingLetters(edit.text, edit.family)) onTyping(framed(edit, width))
    },
    [onTyping, width],
  )
  const blockOf = (edit: TextEdit) =>
    texts.find(({ rect }) => edit.pdfRect && editOf([edit], 'text', index, rect))?.block

  /**
   * What a form's field holds, open to be corrected: its value, or a text that was put into it, the one at `x` if there
   * are several. Else a new text.
   */
  const textIn = (field: FormField, x = 0): TextEdit => {
    const value = texts.find(({ block }) => block.field !== undefined && fieldOf([field], block))
    const added = value ? undefined : edits.filter(isNewText).find(edit => fieldOf([field], edit))
    if (added) return added
    const lines = linesIn(field, value ? [] : texts.map(({ block }) => block))
    const rest = value ? undefined : restOf(field, lines)
    const line = lines.find(one => endOf(one) > x) ?? lines.at(-1)
    const known = value ?? texts.find(({ block }) => block === line)
    if (rest || !known) return newTextIn(index, rest ?? field)
    return editOf(edits, 'text', index, known.rect) ?? textEditOf(known.block, known.rect, drawnPage())
  }

  /** Where Tab goes on from a text: the form's fields, or what a printed form leaves to new texts. */
  const placesAround = (edit?: PdfEdit): readonly FormField[] =>
    fields.length || !edit || !isNewText(edit) ? fields : printedPlaces()

  /** To the field before or after one, also on another page. Answers the one that is open now. */
  const goOn = (from: FormField, way: FieldWay, places = fields): FormField | undefined => {
    const next = places[places.indexOf(from) + (way === 'next' ? 1 : -1)]
    open(next ? textIn(next) : null)
    if (!next && places === fields) onFieldsLeft(index, way)
    return next
  }

  /** What a printed form leaves to be written on is gone through like fields, from line to line. */
  const dottedLine = (from: TextBlock, way: FieldWay): TextEdit | undefined => {
    if (from.field !== undefined || !firstDots(from.text, way)) return undefined
    const lines = inReadingOrder(texts.map(({ block }) => block))
    const at = lines.indexOf(from)
    for (const line of way === 'next' ? lines.slice(at + 1) : lines.slice(0, at).reverse()) {
      const { rect } = texts.find(({ block }) => block === line)!
      const edit = editOf(edits, 'text', index, rect)
      if (firstDots((edit ?? line).text, way)) return edit ?? textEditOf(line, rect, drawnPage())
    }
    return undefined
  }

  const finish = (final: TextEdit, after?: AfterText) => {
    const block = blockOf(final)
    const way = after === 'line' ? undefined : after
    const places = way ? placesAround(final) : fields
    // A text beside the fields has none after it: the first one, which may be filled, would take what is typed next.
    const field = fieldOf(places, editing ?? final)
    const dotted = way && block && !field && dottedLine(block, way)
    const next = way && field ? goOn(field, way, places) : dotted
    if (dotted) openAt(dotted, way)
    else if (!way || !field) open(null)
    const isUntouched = block && final.text === block.text && final.x === block.x && final.y === block.y
    const isEmpty = !final.cover && !final.text.trim()
    if (after && !next) onLeft(block?.id ?? final.key, !final.cover && !isEmpty)
    const known = edits.find(edit => edit.key === final.key)
    if (isUntouched || isEmpty) return known && apply(final.key, null)
    if (known?.kind === 'text' && known.text === final.text && known.x === final.x && known.y === final.y)
      return
    // Refused typing comes back to be put right. Left as it is once more, it is given up.
    const isTyped = final.text !== editing?.text
    put(final, () => {
      if (isTyped) open(known => known ?? final)
    })
  }
  const cancel = (typed: TextEdit) => {
    open(null)
    if (!editing) return
    onLeft(blockOf(editing)?.id ?? editing.key, false)
    if (typed.text.trim() && typed.text !== editing.text) notifyGivenUp(() => put(typed))
  }
  const move = (dx: number, dy: number) =>
    open(known => {
      if (!known) return known
      const moved = clampBox(
        { ...known, x: known.x + dx, y: known.y + dy, pitch: undefined },
        { width, height },
      )
      return { ...moved, frame: frameAt(moved, [], width) }
    })
  const line = editing ? blockOf(editing) : undefined
  const own = line?.text === editing?.text ? line : undefined
  const thing = editing && (line?.id ?? editing.key) // what it is once it is closed
  const openedAt = opened?.key === editing?.key ? opened?.at : undefined
  return {
    editing,
    line: own,
    openedAt,
    thing,
    open,
    openAt,
    moveTo,
    keep,
    finish,
    placesAround,
    goOn,
    cancel,
    move,
    textIn,
  }
}

export type TextEditing = ReturnType<typeof useTextEditing>
