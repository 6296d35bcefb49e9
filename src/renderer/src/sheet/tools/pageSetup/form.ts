// The form of Page Setup: a sheet's settings as the texts of its boxes, and what was typed as settings again.

import { latinDigits } from '../../../../../common/digits'
import { colName, parseRange } from '../../model/address'
import { type HeaderFooterContext, HF_MARGIN, hfOf } from '../../model/headerFooter'
import { fitOf } from '../../model/pages'
import { MARGINS, marginsOf } from '../../model/paper'
import {
  type CellRange,
  type HeaderFooterSet,
  MAX_COLS,
  MAX_ROWS,
  type SheetPageSetup,
} from '../../model/records'

export const ORIENTATIONS = [
  { value: 'portrait', label: 'عمودي', en: 'Portrait' },
  { value: 'landscape', label: 'أفقي', en: 'Landscape' },
] as const

/**
 * The order matters: marginsOf and the MARGINS presets are read by position, so index 0 is top and
 * index 3 is right.
 */
const SIDES = ['top', 'bottom', 'left', 'right'] as const
const FLAGS = ['centerH', 'centerV', 'gridlines', 'blackWhite', 'draft', 'headings', 'chartsBW'] as const

export type Flag = (typeof FLAGS)[number]
export type Distance = (typeof SIDES)[number] | 'header' | 'footer'
export type Reference = 'area' | 'titleRows' | 'titleCols'

/**
 * Numbers and references are kept as text, so a box can be empty or half typed; collect is where
 * they are checked and converted.
 */
export interface SetupForm
  extends Record<Flag, boolean>,
    Record<Distance | Reference | 'scale' | 'fitW' | 'fitH' | 'firstPage', string> {
  orientation: 'portrait' | 'landscape'
  size: string
  fit: boolean
  hf: HeaderFooterSet
  errors: NonNullable<SheetPageSetup['errors']> | 'shown'
}

export interface TabProps {
  form: SetupForm
  set: (patch: Partial<SetupForm>) => void
  /** For the previews of headers and footers. */
  ctx: HeaderFooterContext
  /**
   * Set when the last save failed on a reference.
   */
  isRefused: boolean
}

// Past the noise of the product: three quarters of an inch are 1.905, and read 1.91.
const cm = (inches: number) => Math.round(inches * 254 + 1e-6) / 100

/**
 * Builds a record from a list of keys. The index goes to the callback too, for values that come
 * from an array in the same order.
 */
const recordOf = <Key extends string, Value>(keys: readonly Key[], of: (key: Key, i: number) => Value) =>
  Object.fromEntries(keys.map((key, i) => [key, of(key, i)])) as Record<Key, Value>

const rowText = (r: number) => `$${r + 1}`
const colText = (c: number) => `$${colName(c)}`
/**
 * Writes a stored pair as a reference: rows [0, 2] become "$1:$3", as indexes start at 0. No span
 * gives an empty box.
 */
const spanText = (span: readonly number[] | undefined, text: (i: number) => string) =>
  span?.map(text).join(':') ?? ''

/**
 * Columns count as whole when the range runs from the first row to the last possible one.
 */
const isWholeColumns = ({ top, bottom }: CellRange) => top === 0 && bottom === MAX_ROWS - 1
const isWholeRows = ({ left, right }: CellRange) => left === 0 && right === MAX_COLS - 1

function areaText(area: CellRange): string {
  const { top, left, bottom, right } = area
  // Whole columns are shown as "$B:$D" and whole rows as "$1:$3"; other areas name both corners,
  // as "$A$1:$B$2". An area covering the full sheet passes both tests and is written as columns.
  if (isWholeColumns(area)) return spanText([left, right], colText)
  if (isWholeRows(area)) return spanText([top, bottom], rowText)
  return `${colText(left)}${rowText(top)}:${colText(right)}${rowText(bottom)}`
}

/**
 * Fills every box, putting the default where the sheet stores nothing. As collect removes many of
 * these defaults again, opening the dialog and pressing OK leaves few traces: orientation, size
 * and hf are the ones then written out.
 */
export function formOf(page: SheetPageSetup): SetupForm {
  const { fitW, fitH } = fitOf(page)
  const margins = marginsOf(page)
  return {
    ...recordOf(FLAGS, flag => !!page[flag]),
    ...recordOf(SIDES, (_, i) => String(cm(margins[i]))),
    ...recordOf(['header', 'footer'], side => String(page.hfMargin?.[side] ?? HF_MARGIN)),
    orientation: page.orientation ?? 'portrait',
    size: page.size ?? 'A4',
    fit: !!(fitW || fitH),
    scale: String(page.scale ?? 100),
    // With only a height limit, a 1 here would add a width limit at the next OK.
    fitW: String(fitW || (fitH ? 0 : 1)),
    fitH: String(fitH || ''),
    firstPage: String(page.firstPage ?? ''),
    hf: hfOf(page),
    area: page.area ? areaText(page.area) : '',
    titleRows: spanText(page.titleRows, rowText),
    titleCols: spanText(page.titleCols, colText),
    errors: page.errors ?? 'shown',
  }
}

/** Undefined for an empty box, null for what names no cells. `single` is one row, or column, written alone. */
function readRange(typed: string, single?: RegExp): CellRange | null | undefined {
  // Digits are converted before the patterns are tried, since \d matches only ASCII digits. With
  // the row pattern "$5" becomes "5:5"; a text that the pattern does not match goes to parseRange
  // as it is.
  const text = latinDigits(typed).trim().replaceAll('$', '')
  if (!text) return undefined
  return parseRange(single?.test(text) ? `${text}:${text}` : text)
}

function numberIn(text: string, least: number, most: number, otherwise: number): number {
  // The blank test is needed because Number('') is 0, which would pass for a typed zero. Numbers
  // outside the range move to its nearest end, while the fallback is returned without being
  // limited.
  return text.trim() && Number.isFinite(Number(text))
    ? Math.min(most, Math.max(least, Number(text)))
    : otherwise
}

/**
 * Rounds to a whole page after limiting: '2.5' gives 3, while '-3' and an empty box give 1.
 */
export const firstPageOf = ({ firstPage }: SetupForm): number =>
  Math.round(numberIn(firstPage, 1, Number.MAX_SAFE_INTEGER, 1))

function marginFields(form: SetupForm, opened: SetupForm): SheetPageSetup {
  // A blank or unreadable margin returns to the one the dialog opened with rather than to zero.
  const custom = recordOf(SIDES, side => numberIn(form[side], 0, 20, Number(opened[side])))
  // Finds a preset whose four sides all match. The tolerance lets 1.905 pass for a side shown as
  // 1.91, but 1.9 is 0.01 away and makes the margins custom.
  const preset = (['normal', 'narrow', 'wide'] as const).find(name =>
    SIDES.every((side, i) => Math.abs(cm(MARGINS[name][i]) - custom[side]) < 0.0099),
  )
  const distances = recordOf(['header', 'footer'], side => numberIn(form[side], 0, 10, HF_MARGIN))
  // Both distances are left out only when both are usual. If one differs the pair is stored: a
  // header of '12' is limited to 10 and kept with the footer's 0.76.
  const isUsual = Object.values(distances).every(distance => Math.abs(distance - HF_MARGIN) <= 0.005)
  return {
    margins: preset ?? 'custom',
    custom: preset ? undefined : custom,
    hfMargin: isUsual ? undefined : distances,
  }
}

/** Every field that the dialog owns, as nothing where it is to go; null when a reference is wrong. */
export function collect(form: SetupForm, opened: SetupForm): SheetPageSetup | null {
  const area = readRange(form.area)
  const rows = readRange(form.titleRows, /^\d+$/)
  const cols = readRange(form.titleCols, /^[a-z]+$/i)
  // The comparison has to be with null exactly: undefined means an empty box, which is allowed and
  // removes the setting.
  if (area === null || rows === null || cols === null) return null
  // Title rows given as 'A:B' would repeat every row, and columns given as '1:2' every column, so
  // both are refused. A block such as 'a1:c3' is accepted for rows and only its rows 0 to 2 are
  // used.
  if ((rows && isWholeColumns(rows)) || (cols && isWholeRows(cols))) return null
  // Zero means no limit and ends as undefined, as does any text while fit is off. An empty width
  // counts as 1 page, an empty height as no limit.
  const limit = (text: string, otherwise: number) =>
    (form.fit && Math.round(numberIn(text, 0, 99, otherwise))) || undefined
  // Fields at their usual value are named as undefined instead of being left out, because setPage
  // merges and would otherwise keep the old value. Scale and fitting exclude each other, so
  // turning fit on drops the scale. The older fitWidth, header and footer are cleared, their
  // content having moved to fitW and hf through formOf.
  return {
    ...recordOf(FLAGS, flag => form[flag] || undefined),
    ...marginFields(form, opened),
    orientation: form.orientation,
    size: form.size,
    scale: form.fit ? undefined : numberIn(form.scale, 10, 400, 100),
    fitW: limit(form.fitW, 1),
    fitH: limit(form.fitH, 0),
    fitWidth: undefined,
    firstPage: firstPageOf(form) > 1 ? firstPageOf(form) : undefined,
    hf: form.hf,
    header: undefined,
    footer: undefined,
    area,
    titleRows: rows && [rows.top, rows.bottom],
    titleCols: cols && [cols.left, cols.right],
    errors: form.errors === 'shown' ? undefined : form.errors,
  }
}
