// Where a form without fields is written on: its rows of dots and strokes, and the room in its ruled boxes.

import { ASCENT, type FormField, LINE_HEIGHT, type PageContent } from './analysis'
import { cellsIn } from './cells'
import { type Box, holds } from './geometry'
import { isRtlBeside, SIZE } from './newText'
import { isBeside } from './readingOrder'

const LINE = SIZE * LINE_HEIGHT
const LOWEST = 0.7 * LINE // in a box, under its label
const NARROWEST = 2 * LINE // smaller boxes are to be ticked, or hold a letter

type Printed = Pick<PageContent, 'texts' | 'writingLines' | 'rules' | 'levels'>

/** Row by row, from the side at which the form begins. */
export function writingPlaces({ texts, writingLines, rules, levels }: Printed): FormField[] {
  const lines = writingLines.map(
    ({ left, right, y }): Box => ({ x: left, y: y - ASCENT * SIZE, w: right - left, h: LINE }),
  )
  const isIn = (cell: Box) => (line: Box) =>
    holds([cell.x, cell.y, cell.x + cell.w, cell.y + cell.h], line.x + line.w / 2, line.y + line.h / 2)
  const boxes = cellsIn(rules, levels).flatMap((cell): Box[] => {
    const y = Math.max(cell.y, ...texts.filter(isIn(cell)).map(label => label.y + label.h))
    const room = { ...cell, y, h: cell.y + cell.h - y }
    return room.h < LOWEST || room.w < NARROWEST || lines.some(isIn(cell)) ? [] : [room]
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
