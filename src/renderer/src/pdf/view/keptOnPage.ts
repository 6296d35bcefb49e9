// Text that has grown, kept on its page: what runs over the edge is not saved.

import { ASCENT } from '../model/analysis'
import { growthToLeft, roomAround } from '../model/beside'
import type { TextEdit } from '../model/edits'
import { textRuns } from '../model/families'
import type { Box } from '../model/geometry'
import { fontStack } from '../model/overlay'

function widthOf(edit: TextEdit): number {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return 0
  const look = `${edit.italic ? 'italic' : 'normal'} ${edit.bold ? 700 : 400} ${edit.size}px`
  return textRuns(edit).reduce((sum, { text, family }) => {
    context.font = `${look} ${fontStack(family)}`
    return sum + context.measureText(text).width
  }, 0)
}

const WIDEST = 0.98 // of the page: printed letters are not exactly as wide as measured ones

/** A line wider than its room is set smaller, on its baseline. */
function fitted(edit: TextEdit, room: number): TextEdit {
  const width = widthOf(edit)
  if (width <= room) return edit
  const scale = (WIDEST * room) / width
  const size = edit.size * scale
  return { ...edit, size, h: edit.h * scale, y: edit.y + ASCENT * (edit.size - size) }
}

/** Moved back by as much as its end is over the edge, but never its beginning over the other. */
export function keptOnPage(typed: TextEdit, pageWidth: number): TextEdit {
  const edit = fitted(typed, pageWidth)
  const start = edit.rtl ? pageWidth - edit.x - edit.w : edit.x
  const back = Math.min(start, start + widthOf(edit) - pageWidth)
  return back > 0 ? { ...edit, x: edit.x + (edit.rtl ? back : -back) } : edit
}

/** A line that was typed anew, in its column and clear of its neighbours. `others` are the page's other lines. */
export function keptInColumn(typed: TextEdit, before: TextEdit, others: readonly Box[], pageWidth: number) {
  if (!typed.cover || typed.text === before.text) return keptOnPage(typed, pageWidth)
  const own = { ...typed.cover, rtl: typed.rtl, text: before.text }
  const [from, to] = roomAround({ ...own, x: typed.x, y: typed.y }, others, pageWidth)
  const isBounded = from > 0 || to < pageWidth
  const ownSide = typed.rtl ? 1 : 0
  const share = isBounded ? growthToLeft(own, others) : ownSide // alone in its row, it keeps its start
  const start = typed.rtl ? typed.x + typed.w : typed.x
  const room = share === ownSide ? (typed.rtl ? start - from : to - start) : to - from
  const edit = isBounded ? fitted(typed, room) : typed
  // Where the page's own line still stands, its width is known: another program may have spaced it otherwise.
  const growth = widthOf(edit) - (before.x === typed.cover.x ? before.w : widthOf(before))
  return keptOnPage({ ...edit, x: edit.x + growth * (ownSide - share) }, pageWidth)
}
