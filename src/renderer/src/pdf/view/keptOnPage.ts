// Text that has grown, kept on its page: what runs over the edge is not saved.

import { english } from '../../i18n'
import { ASCENT } from '../model/analysis'
import { RTL_LETTER } from '../model/arabic'
import { growthToLeft, roomAround, roomToGrow } from '../model/beside'
import type { TextEdit } from '../model/edits'
import { textRuns } from '../model/families'
import type { Box } from '../model/geometry'
import { fontStack } from '../model/overlay'

function widthOf(edit: TextEdit): number {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return 0
  const look = `${edit.italic ? 'italic' : 'normal'} ${edit.bold ? 700 : 400}`
  return textRuns(edit).reduce((sum, { text, family, raised }) => {
    context.font = `${look} ${edit.size * (raised?.scale ?? 1)}px ${fontStack(family)}`
    return sum + context.measureText(text).width
  }, 0)
}

const WIDEST = 0.98 // of the page: printed letters are not exactly as wide as measured ones

/** On its baseline. */
function scaled(edit: TextEdit, scale: number): TextEdit {
  const size = edit.size * scale
  return { ...edit, size, h: edit.h * scale, y: edit.y + ASCENT * (edit.size - size) }
}

/** A line wider than its room is set smaller. */
function fitted(edit: TextEdit, room: number): TextEdit {
  const width = widthOf(edit)
  return width <= room ? edit : scaled(edit, (WIDEST * room) / width)
}

/**
 * A new text as it grows from the place of the click. In the Arabic interface a number or a date goes to the left as words
 * do: on a form, its label stands to the right.
 */
export function grownFromClick(before: TextEdit, text: string): TextEdit {
  const typed = { ...before, text, rtl: RTL_LETTER.test(text) }
  if (english || (!typed.rtl && /\p{L}/u.test(text))) return typed
  const end = before.x + (before.rtl || !before.text ? before.w : widthOf(before))
  const w = typed.rtl ? typed.w : widthOf(typed)
  return { ...typed, x: end - w, w }
}

/** Moved by as much as it is over an edge. */
export function keptOnPage(typed: TextEdit, pageWidth: number): TextEdit {
  const edit = fitted(typed, pageWidth)
  const width = widthOf(edit)
  const left = edit.rtl ? edit.x + edit.w - width : edit.x
  return { ...edit, x: edit.x + Math.max(0, Math.min(left, pageWidth - width)) - left }
}

/**
 * A line that was typed anew, in its cell or its column and clear of its neighbours. `others` are the page's other
 * lines.
 */
export function keptInColumn(
  typed: TextEdit,
  before: TextEdit,
  others: readonly Box[],
  pageWidth: number,
  cell?: Box,
) {
  if (!typed.cover || typed.text === before.text) return keptOnPage(typed, pageWidth)
  const ownSide = typed.rtl ? 1 : 0
  // Where the page's own line still stands, its width is known: another program may have spaced it otherwise.
  const w = before.x === typed.cover.x ? before.w : widthOf(before)
  const x = typed.x + ownSide * (typed.w - w)
  const line = { ...typed.cover, x, y: typed.y, w, rtl: typed.rtl, text: before.text }
  const [from, to] = roomAround(line, others, pageWidth, cell)
  const isBounded = from > 0 || to < pageWidth
  const share = isBounded ? growthToLeft(line, others, cell) : ownSide // alone in its row, it keeps its start
  const whole = scaled(typed, typed.cover.h / typed.h) // it may have been set smaller for a longer text
  const edit = isBounded ? fitted(whole, roomToGrow(line, [from, to], share)) : whole
  return keptOnPage({ ...edit, x: edit.x + (widthOf(edit) - w) * (ownSide - share) }, pageWidth)
}
