// Text that has grown, kept on its page: what runs over the edge is not saved.

import { ASCENT } from '../model/analysis'
import type { TextEdit } from '../model/edits'
import { textRuns } from '../model/families'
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

/** A line wider than the whole page is set smaller, on its baseline. */
function fitted(edit: TextEdit, pageWidth: number): TextEdit {
  const width = widthOf(edit)
  if (width <= pageWidth) return edit
  const scale = (WIDEST * pageWidth) / width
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
