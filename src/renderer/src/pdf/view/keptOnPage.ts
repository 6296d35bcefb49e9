// Text that has grown, kept on its page: what runs over the edge is not saved.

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

/** Moved back by as much as its end is over the edge, but never its beginning over the other. */
export function keptOnPage(edit: TextEdit, pageWidth: number): TextEdit {
  const start = edit.rtl ? pageWidth - edit.x - edit.w : edit.x
  const back = Math.min(start, start + widthOf(edit) - pageWidth)
  return back > 0 ? { ...edit, x: edit.x + (edit.rtl ? back : -back) } : edit
}
