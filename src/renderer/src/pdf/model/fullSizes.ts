// A line that was set smaller to fit its place tells in the file how large it was: it is so again where it has room. The
// page's content names it at the middle of the line, in marked content that draws nothing.

import type { TextEdit } from './edits'
import { type Box, holds, type PageBox, type Point, toPdfRect } from './geometry'
import { fmt } from './writing'

/** A line of this size, which stands here, was as large as that. */
export interface FullSize {
  at: Point
  size: number
  full: number
}

const TAG = /^QVSize_([\d.]+)_([\d.]+)$/
const SAME = 0.05 // of the font size

export const fullSizeIn = (tag: string, at: Point): FullSize | undefined => {
  const [, size, full] = TAG.exec(tag) ?? []
  return full ? { at, size: Number(size), full: Number(full) } : undefined
}

/** What a page's content has to say of its new lines. */
export const fullSizeMarks = (box: PageBox, texts: readonly TextEdit[]): string[] =>
  texts.flatMap(edit => {
    const { size, frame, rows, text } = edit
    if (!frame || rows || !text.trim() || frame.size <= size) return []
    const [x0, y0, x1, y1] = toPdfRect(box, edit)
    const middle = `${fmt((x0 + x1) / 2)} ${fmt((y0 + y1) / 2)}`
    return [`q 1 0 0 1 ${middle} cm /QVSize_${fmt(size)}_${fmt(frame.size)} BMC EMC Q`]
  })

/** The last one that was said of a line. */
export const fullSizeOf = (line: Box & { size: number }, sizes: readonly FullSize[]): number | undefined =>
  sizes.findLast(
    ({ at, size }) =>
      holds([line.x, line.y, line.x + line.w, line.y + line.h], ...at) &&
      Math.abs(size - line.size) < SAME * line.size,
  )?.full
