// Checks: the cleaners that many records of a workbook share, and the tests of its links and names.

import {
  among,
  type Cleaner,
  type Cleaners,
  flag,
  index,
  isRecord,
  matching,
  NEEDED,
  number,
  recordWith,
  text,
  that,
} from '../../../../common/cleaning'
import { type BorderLine, type CellRange, type CellStyle, type Color, MAX_COLS, MAX_ROWS } from './records'

export const color: Cleaner<Color> = matching(/^#[\da-f]{6}$/i)
export const row = index(MAX_ROWS)
export const col = index(MAX_COLS)
export const picture = matching(/^data:image\//i)

export function isRange(value: unknown): value is CellRange {
  if (!isRecord(value)) return false
  const { top, left, bottom, right } = value
  const isWhole = [row(top), row(bottom), col(left), col(right)].every(line => line !== undefined)
  return isWhole && Number(top) <= Number(bottom) && Number(left) <= Number(right)
}
export const range = that<CellRange>(isRange)

const border = recordWith<BorderLine>({ style: text, color }, { style: NEEDED })

export const STYLE: Cleaners<CellStyle> = {
  fmt: text,
  font: text,
  size: that(value => Number(number(value)) > 0),
  b: flag,
  i: flag,
  u: flag,
  ul: among('double', 'singleAccounting', 'doubleAccounting'),
  strike: flag,
  script: among('super', 'sub'),
  color,
  fill: color,
  pat: recordWith<NonNullable<CellStyle['pat']>>({ type: text, color }, { type: NEEDED }),
  grad: recordWith<NonNullable<CellStyle['grad']>>(
    { from: color, to: color, angle: number },
    { from: NEEDED, to: NEEDED, angle: NEEDED },
  ),
  ha: among('left', 'center', 'right', 'fill', 'justify', 'centerContinuous', 'distributed'),
  va: among('top', 'middle', 'bottom', 'justify', 'distributed'),
  indent: number,
  jd: flag,
  wrap: flag,
  shrink: flag,
  dir: among('ltr', 'rtl'),
  rot: number,
  unlocked: flag,
  hiddenF: flag,
  check: flag,
  bt: border,
  bb: border,
  bl: border,
  br: border,
  bd: border,
  bu: border,
}
export const cellStyle = recordWith(STYLE)

/** The schemes that a click on a link may open. */
export const SAFE_LINK = /^(?:https?|mailto):/i
/** A link to cells of the same workbook, such as "#Journal!A6". */
export const PLACE_LINK = /^#[^#\n]{1,300}$/
/** A link that can be followed here. */
export const isOpenLink = (text: string): boolean => SAFE_LINK.test(text) || PLACE_LINK.test(text)
/** An address of a received workbook that nothing here opens, as of a file beside it: it stays with its cell. */
const FILE_LINK = /^(?!(?:javascript|vbscript|data|blob):|#)[^\s\p{Cc}][^\p{Cc}]{0,2000}$/iu
export const isCellLink = (text: string): boolean => isOpenLink(text) || FILE_LINK.test(text)
/** A link to a file that is named without a scheme: by the way there from the workbook, or by its folders. */
export const isFileLink = (link: string): boolean =>
  !isOpenLink(link) && isCellLink(link) && !/^[a-z][\w+.-]+:/i.test(link)
/** What stands before the "#" of a link to a place in another file, and what behind it. */
export const fileLinkParts = (link: string): [file: string, place: string] => {
  const at = isOpenLink(link) ? -1 : link.indexOf('#')
  return at < 0 ? [link, ''] : [link.slice(0, at), link.slice(at + 1)]
}

/** Whether a name can be a key of a stored record: Yjs refuses the one, and loses the other. */
export const isStorableName = (name: string): boolean => name !== 'constructor' && name !== '__proto__'
