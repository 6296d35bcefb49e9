// The small pictures in cells: icons of conditional formats, and sparklines.

import { ICON_SIZE } from '../cellLook'
import { drawSpark, sparkValues } from '../charts'
import { drawCondIcon } from '../conditional'
import { key } from '../model/address'
import { boxAt } from './boxes'
import type { PrintedCell } from './cellText'
import type { PrintJob } from './job'
import type { Box } from './plan'

/** Painted so much larger than they stand, since paper shows more than a screen. */
const DETAIL = 4

/**
 * Kept across jobs, by set and index. This works because each icon is painted at the full
 * ICON_SIZE and only scaled when placed.
 */
const icons = new Map<string, string>()

/**
 * The scale lets paint work in unenlarged pixels: a mark of 60 by 20 gets a canvas of 240 by 80.
 */
function painted(w: number, h: number, paint: (g: CanvasRenderingContext2D) => void): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: w * DETAIL, height: h * DETAIL })
  const g = canvas.getContext('2d')!
  g.scale(DETAIL, DETAIL)
  paint(g)
  return canvas.toDataURL()
}

const markAt = ({ setup }: PrintJob, box: Box, src: string): HTMLElement =>
  boxAt(box, setup.blackWhite ? 'print-grey' : '', { background: `url(${src}) 0 0 / 100% 100%` })

export function iconOf(job: PrintJob, { r, c, box }: PrintedCell): HTMLElement | null {
  const icon = job.setup.draft ? undefined : job.cond.at(r, c)?.icon
  // Leaves 2 pixels above and below: a row of 12 allows an icon of at most 8, and a row of 4 or
  // less shows none.
  const size = Math.min(ICON_SIZE, box.h - 4)
  if (!icon || size <= 0) return null
  const { set, index } = icon
  const name = `${set} ${index}`
  const src =
    icons.get(name) ?? painted(ICON_SIZE, ICON_SIZE, g => drawCondIcon(g, set, index, 0, 0, ICON_SIZE))
  icons.set(name, src)
  const x = job.rtl ? box.x + box.w - 3 - size : box.x + 3
  return markAt(job, { x, y: box.y + (box.h - size) / 2, w: size, h: size }, src)
}

/**
 * Not cached, unlike the icons, since the picture depends on the cell's values and size. On a
 * right-to-left sheet the values are reversed in a copy, so the source array keeps its order.
 */
export function sparklineOf(job: PrintJob, { r, c, box }: PrintedCell): HTMLElement | null {
  const spark = job.setup.draft ? undefined : job.sheet.peek('sparks')?.get(key(r, c))
  const values = spark ? sparkValues(spark, job.sheet, job.calc) : []
  // A canvas without width or height has no image to give, so a box without size is left out.
  if (!spark || !values.length || !box.w || !box.h) return null
  const { w, h } = box
  return markAt(
    job,
    box,
    painted(w, h, g => drawSpark(g, { x: 0, y: 0, w, h }, spark, job.rtl ? values.toReversed() : values, 1)),
  )
}
