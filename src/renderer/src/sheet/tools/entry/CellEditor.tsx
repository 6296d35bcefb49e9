// The grid's text input. Unseen, it holds the keyboard; during an edit the same element lies over the cell, so that the
// focus never moves between the first letter and the second.

import { type ClipboardEvent, type CSSProperties, type MouseEvent, useCallback } from 'react'
import { COMMA, tr, trWith } from '../../../i18n'
import { cssAlign, measure } from '../../cellLook'
import {
  areaAt,
  type CellEdit,
  copyFromField,
  isOneCell,
  openCellMenu,
  type SheetController,
  useController,
  useWatch,
} from '../../commands'
import { type Box, fontOf, type GridGeometry } from '../../grid'
import { cellName, key, rangeName } from '../../model/address'
import type { CellPosition, CellStyle } from '../../model/records'
import { shownText } from '../../model/text/cellText'
import { threadAt } from '../../model/threads'
import type { Sheet } from '../../model/workbook'
import { onCopyEvent, onPasteEvent } from '../clipboard'
import { selectionWords } from '../objects'
import { AssistBox } from './AssistBox'
import { onPasteIntoEntry } from './commands'
import { onCaret, onKey, onTyped } from './keyboard'
import './entry.css'

const WIDEST = 800
/** The assist box stands above an editor that has less room than this under it. */
const ASSIST_ROOM = 300
/** A note stands on the other side of a cell that has less room than this beside it. */
const NOTE_ROOM = 270

function boxOf(geo: GridGeometry, sheet: Sheet, at: CellPosition): Box {
  const { top, left, bottom, right } = areaAt(sheet, at)
  const first = geo.box(top, left)
  const last = geo.box(bottom, right)
  const x = Math.min(first.x, last.x)
  const w = Math.max(first.x + first.w, last.x + last.w) - x
  return { x, y: first.y, w, h: last.y + last.h - first.y }
}

/** Held at the cell's start edge, so that it grows towards the later columns. */
const startOf = (geo: GridGeometry, box: Box): CSSProperties =>
  geo.rtl ? { right: geo.width - box.x - box.w - 1 } : { left: box.x - 1 }

/** A formula runs from left to right, whatever names and texts it holds. */
export const directionOf = (text: string) => (text.startsWith('=') ? 'ltr' : 'auto')

function editorStyle(geo: GridGeometry, box: Box, { text }: CellEdit, style: CellStyle): CSSProperties {
  const font = fontOf(style, geo.zoom)
  const room = geo.rtl ? box.x + box.w : geo.width - box.x
  return {
    ...startOf(geo, box),
    top: box.y - 1,
    width: Math.max(box.w + 1, Math.min(WIDEST, room, measure(text, font) + 16)),
    minHeight: box.h + 1,
    font,
    color: style.color,
    background: style.fill,
    textAlign: style.ha && cssAlign(style.ha),
  }
}

const shownEdit = ({ editing: { edit }, sheet }: SheetController) =>
  edit?.source === 'cell' && edit.sheetId === sheet.id ? edit : null

/** What a screen reader says on each move: the grid itself is a picture. During an edit it reads the field. */
function spokenCell(ctl: SheetController): string {
  const { sel, sheet, calc } = ctl
  const { edit } = ctl.editing
  const objects = edit ? '' : selectionWords(ctl)
  if (objects) return objects // the arrows move these
  const { r, c } = (edit?.sel ?? sel).active
  if (edit) return trWith('الخلية {0}', cellName(r, c))
  const shown = shownText(sheet, calc, r, c)
  return [
    !isOneCell(sheet, sel.range) && rangeName(sel.range),
    shown ? cellName(r, c) : trWith('الخلية {0}', cellName(r, c)),
    shown,
    threadAt(sheet, key(r, c)) && tr('تعليق'),
    sheet.cell(r, c)?.note && tr('ملاحظة'),
  ]
    .filter(Boolean)
    .join(COMMA)
}

export function CellEditor({ geo }: { geo: GridGeometry }) {
  const ctl = useController()
  const edit = useWatch(shownEdit)
  const at = useWatch(({ editing, sel }) => (editing.edit?.sel ?? sel).active)
  const spoken = useWatch(spokenCell)
  const register = useCallback(
    (field: HTMLTextAreaElement | null) => {
      ctl.focus.cell = field
      if (field) ctl.returnFocus()
    },
    [ctl],
  )
  const box = edit && boxOf(geo, ctl.sheet, at)
  const style = edit && box && editorStyle(geo, box, edit, ctl.sheet.typedCell(at.r, at.c)?.s ?? {})

  // Without an edit, the clipboard and the menu key mean the cells.
  const idle = () => !ctl.editing.edit
  const onCopy = ({ currentTarget, nativeEvent }: ClipboardEvent<HTMLTextAreaElement>) =>
    idle() ? onCopyEvent(ctl, nativeEvent) : copyFromField(currentTarget, nativeEvent)
  const onMenuKey = (event: MouseEvent) => {
    if (!idle()) return
    event.preventDefault()
    openCellMenu(ctl)
  }
  return (
    <>
      <textarea
        ref={register}
        className={edit ? 'cell-editor' : 'grid-input'}
        style={style ?? undefined}
        dir={directionOf(edit?.text ?? '')}
        rows={1}
        wrap="off"
        spellCheck={false}
        aria-label={spoken}
        data-over-cell={edit ? undefined : ''}
        onKeyDown={event => onKey(ctl, event.currentTarget, event.nativeEvent)}
        onInput={event => onTyped(ctl, event.currentTarget, event.nativeEvent as InputEvent)}
        onSelect={event => onCaret(ctl, event.currentTarget)}
        onCopy={onCopy}
        onCut={onCopy}
        onPaste={event => (idle() ? onPasteEvent : onPasteIntoEntry)(ctl, event.nativeEvent)}
        onContextMenu={onMenuKey}
      />
      {box && edit.text.startsWith('=') && <AssistBox place={assistPlace(geo, box)} />}
    </>
  )
}

function assistPlace(geo: GridGeometry, box: Box): CSSProperties {
  const below = geo.height - box.y - box.h
  const side =
    below < ASSIST_ROOM && box.y > below
      ? { bottom: geo.height - box.y + 2, maxHeight: box.y - 4 }
      : { top: box.y + box.h + 2, maxHeight: below - 4 }
  return { ...startOf(geo, box), ...side }
}

/** The active cell's note, beside it. */
export function NoteBubble({ geo }: { geo: GridGeometry }) {
  const shown = useWatch(({ editing, sheet, sel: { active } }) => {
    const note = !editing.edit && sheet.cell(active.r, active.c)?.note
    return note ? { note, ...active } : null
  })
  return shown && <NoteBox geo={geo} {...shown} />
}

interface NoteBoxProps extends CellPosition {
  geo: GridGeometry
  note: string
  /** Shown although its cell is not the active one. */
  pinned?: boolean
}

export function NoteBox({ geo, note, pinned, ...at }: NoteBoxProps) {
  const box = boxOf(geo, useController().sheet, at)
  const [before, behind] = [box.x, geo.width - box.x - box.w]
  const isBefore = geo.rtl ? before >= NOTE_ROOM || before > behind : behind < NOTE_ROOM && before > behind
  const side = isBefore ? { right: geo.width - box.x + 6 } : { left: box.x + box.w + 6 }
  const below = geo.client.h - box.y
  // Level with its cell, or as much higher as it needs to end in sight.
  const translate = below > 0 ? `0 clamp(${-box.y}px, ${below}px - 100%, 0px)` : undefined
  const style = { ...side, top: box.y, translate }
  return (
    <p className={pinned ? 'note-bubble pinned' : 'note-bubble'} dir="auto" style={style}>
      {note}
    </p>
  )
}
