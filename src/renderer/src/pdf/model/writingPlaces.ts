// Where a form without fields is written on: its rows of dots and strokes, and the room in its ruled boxes.

import { ASCENT, type FormField, LINE_HEIGHT, type PageContent } from './analysis'
import { cellAround } from './cells'
import { type Box, holds } from './geometry'
import { isRtlBeside, SIZE } from './newText'
import { isBeside } from './readingOrder'

const LINE = SIZE * LINE_HEIGHT
const LOWEST = 0.7 * LINE // in a box, under its label
const NARROWEST = 2 * LINE // smaller boxes are to be ticked, or hold a letter

const BESIDE = 4 // points from a border

type Printed = Pick<PageContent, 'texts' | 'writingLines' | 'rules' | 'levels'>

const boundsOf = ({ x, y, w, h }: Box) => [x, y, x + w, y + h] as const

/** Found from a corner in which two strokes begin, and from one to the next. Between a drawing's lines is less room. */
function boxesOf({ rules, levels }: Printed): Box[] {
  const boxes: Box[] = []
  const add = (x: number, y: number) => {
    const isKnown = boxes.some(box => holds(boundsOf(box), x, y))
    const box = isKnown ? undefined : cellAround({ x, y, w: 0, h: 0 }, rules, levels)
    if (box && box.w >= NARROWEST && box.h >= LOWEST) boxes.push(box)
  }
  for (const { x, top } of rules)
    for (const { y, left } of levels)
      if (Math.abs(top - y) < BESIDE && Math.abs(left - x) < BESIDE) add(x + BESIDE, y + BESIDE)
  for (const { x, y, w, h } of boxes) {
    add(x - BESIDE, y + BESIDE)
    add(x + w + BESIDE, y + BESIDE)
    add(x + BESIDE, y - BESIDE)
    add(x + BESIDE, y + h + BESIDE)
  }
  return boxes
}

/** Row by row, from the side at which the form begins. */
export function writingPlaces(page: Printed): FormField[] {
  const { texts, writingLines } = page
  const lines = writingLines.map(
    ({ left, right, y }): Box => ({ x: left, y: y - ASCENT * SIZE, w: right - left, h: LINE }),
  )
  const isIn = (cell: Box) => (line: Box) => holds(boundsOf(cell), line.x + line.w / 2, line.y + line.h / 2)
  const boxes = boxesOf(page).flatMap((cell): Box[] => {
    const y = Math.max(cell.y, ...texts.filter(isIn(cell)).map(label => label.y + label.h))
    const room = { ...cell, y, h: cell.y + cell.h - y }
    return room.h < LOWEST || lines.some(isIn(cell)) ? [] : [room]
  })
  const rows: Box[][] = []
  for (const place of [...lines, ...boxes].sort((a, b) => a.y - b.y)) {
    const row = rows.find(([first]) => isBeside(first!, place))
    if (row) row.push(place)
    else rows.push([place])
  }
  return rows.flatMap(row => {
    const side = isRtlBeside(row[0]!, texts) ? -1 : 1
    return row.sort((a, b) => side * (a.x - b.x)).map(place => ({ ...place, name: '' }))
  })
}
