// The columns of a table of the file, where they were changed or its line is another one: as wide as the page shows them.
import { attribute, childrenNamed, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { fillsLine } from '../../../schema/tables'
import { elementsFrom, withElements } from '../elementOrder'
import { child, valueIn } from '../read/elements'
import { wrapped } from '../read/tables'
import { sharesOf, tableWidth } from '../write/tables'
import { CELL_ORDER } from './changedLooks'
import { Unpatchable } from './compare'
import { columnsOf, fills, isMoved, type LineRoom } from './lineRooms'
import { withReplaced } from './replacedElements'

const sum = (widths: readonly number[]) => widths.reduce((all, width) => all + width, 0)
const gridOf = (table: XmlElement) =>
  childrenNamed(child(table, 'tblGrid'), 'gridCol').map(one => Number(attribute(one, 'w')) || 0)

interface Grid {
  columns: readonly number[] // twips
  /** How wide the table is; undefined where the file has it right. */
  tblW?: string
}

/** What tells the widths of a table's columns. */
interface Widths {
  own: readonly number[] // px; 0 for a column without one
  was: readonly number[]
  isSame: boolean
  given: readonly number[] // twips, in the file
  /** As the page shows them in new columns or between new margins, where a table gives way to its words. */
  seen?: readonly number[]
  room: LineRoom
  indent: number // px
  isPushed: boolean // by another indent than it had
}

/** Null where the file's own holds, and with cells over several rows where the number of columns is another. */
export function newGrid(table: XmlElement, before: NodeJson, after: NodeJson, room: LineRoom): Grid | null {
  const [was, own] = [before, after].map(columnsOf)
  const given = gridOf(table)
  const isSame = was.length === own.length && was.every((width, i) => width === own[i])
  const isMerged = [before, after].some(({ content = [] }) =>
    content.some(row => row.content?.some(({ attrs }) => (attrs?.rowspan ?? 1) > 1)),
  )
  if ((isSame && !sum(given)) || (was.length !== own.length && isMerged)) return null
  // Some of the file's columns may be none here: its grid holds as it is, in whatever length.
  const hasOthers = given.length > 0 && given.length !== was.length
  if (hasOthers && !isSame) throw new Unpatchable('columns that are not shown')
  const { narrowed = [] } = (isMoved(room) && !hasOthers && after.seen) || {}
  const seen = narrowed.length === own.length && narrowed.every(Boolean) ? narrowed : undefined
  const [indentBefore, indent] = [before, after].map(({ attrs }) => Number(attrs?.tableIndent) || 0)
  const widths = { own, was, isSame, given, seen, room, indent, isPushed: indent !== indentBefore }
  const isPart = attribute(child(child(table, 'tblPr'), 'tblW'), 'type') === 'pct'
  return fills(after) ? gridOfLine(widths) : ownGrid(widths, isPart)
}

const sharesIn = ({ own, isSame, given }: Widths) =>
  isSame ? given : own.every(Boolean) ? own : own.map(() => 1)

/** Of a table that ends with its line. */
function gridOfLine(widths: Widths): Grid | null {
  const { isSame, given, seen, room, indent, isPushed } = widths
  const line = room.is - indent
  const isThere = !isMoved(room) && !isPushed && fillsLine(sum(given) / 15, line)
  if (isSame && isThere) return null
  // On paper of its own it has more room for its words than the page shows.
  const shares = seen && fillsLine(sum(seen), line) ? seen : sharesIn(widths)
  const columns = sharesOf(isThere ? sum(given) : line * 15, shares)
  return { columns, ...(!isThere && { tblW: tableWidth(columns, !indent) }) }
}

/** Of any other; `isPart` where the file gives it a part of its line. */
function ownGrid(widths: Widths, isPart: boolean): Grid | null {
  const { own, was, isSame, given, seen, room, indent, isPushed } = widths
  const line = isPushed ? room.is - indent : Number.POSITIVE_INFINITY
  const isRight = !seen && !(isPart && isMoved(room)) && sum(own) <= line
  if (isSame && isRight) return null
  // On wider paper than the document shows the file's table is wider too.
  const scale = was.every(Boolean) && sum(given) ? sum(given) / sum(was) : 15
  const length = seen ? sum(seen) * 15 : sum(own) * scale || sum(given)
  const columns = sharesOf(Math.min(length, line * 15), seen ?? sharesIn(widths))
  const isOther = !isRight || Math.abs(sum(columns) - sum(given)) > columns.length
  return { columns, ...(isOther && { tblW: tableWidth(columns, false) }) }
}

export function withGrid(table: XmlElement, { columns, tblW }: Grid): XmlElement {
  const replaced = new Map<XmlElement, XmlElement>()
  for (const row of wrapped(table, 'tr')) {
    let column = Number(valueIn(child(row, 'trPr'), 'gridBefore')) || 0
    for (const cell of wrapped(row, 'tc')) {
      const properties = child(cell, 'tcPr')
      const span = Number(valueIn(properties, 'gridSpan')) || 1
      const tcW = `<w:tcW w:w="${sum(columns.slice(column, column + span))}" w:type="dxa"/>`
      column += span
      if (properties) replaced.set(properties, withElements(properties, { tcW }, CELL_ORDER))
    }
  }
  const given = child(table, 'tblGrid')
  const own = columns.map(width => `<w:gridCol w:w="${width}"/>`).join('')
  if (given) replaced.set(given, { ...given, children: elementsFrom(own) })
  // Programs would stretch the columns to the width that the table had with others.
  const whole = child(child(table, 'tblPr'), 'tblW')
  if (whole && tblW && attribute(whole, 'type') !== 'auto') replaced.set(whole, elementsFrom(tblW)[0])
  return withReplaced(table, replaced)
}
