// Clipboard: cells copied, cut and pasted inside a workbook and between it and other programs.

import { isDateFormat } from 'numfmt'
import { readsAlike } from '../../../../common/digits'
import { cellName, holds, inRange, key, overlaps, rangeName, sameRange } from './address'
import { shownLooks, withoutTableFill } from './cellLook'
import { asItStands, blocksOf, type Standing, standOf, takenOut } from './copiedCells'
import { pasteCond, pasteValidations } from './copiedRules'
import type { Evaluator } from './evaluator'
import { filteredRows } from './lists/filteredRows'
import { freeColumns } from './lists/tableRemoval'
import { leavesDataTable } from './movedOutputs'
import { sameValue } from './plain'
import { followBlocks, linkMoved } from './positions'
import { actionAllowed, hidesFormula } from './protection'
import {
  type CellKey,
  type CellPosition,
  type CellRange,
  type CellRecord,
  type CellStyle,
  type CellValue,
  MAX_COLS,
  MAX_ROWS,
} from './records'
import { type BlockMove, movesNamed, reachesOver, withoutOwnSheet } from './references'
import { filledIn, isFilled } from './regions'
import { finish, part, STEP, type Steps } from './slices'
import { shownFormat } from './text/cellText'
import { formattedText } from './text/formats'
import { storedOrderOf } from './text/storedOrder'
import { orderOf, secondsCode } from './text/typedDates'
import { MAY_BE_MORE } from './text/typedFields'
import { readNumber } from './text/typedNumbers'
import { type Birth, Births } from './together/births'
import { blockMoved, copied, turned } from './together/carried'
import { tellCutBlock } from './together/cutBlocks'
import { isError, toText } from './values'
import { type CellWrites, clean, type Sheet, type Workbook } from './workbook'

export type MaybeCell = CellRecord | undefined

/** Cells as they were when they were copied. */
export interface Clip {
  sheetId: string
  range: CellRange
  /** The blocks in it that were copied, where they are several. */
  blocks?: readonly CellRange[]
  /** The sheet's rows that it holds: without those that a filter hides. */
  rows: number[]
  /** A cut that takes hidden rows along, and goes over such. */
  isBlock?: boolean
  /** Columns on its left that stayed behind when its rows were sorted. */
  indent?: number
  /** Its rows as they were copied, where they have changed places since. */
  order?: readonly number[]
  /** Where its cells stand, where these are not simply those of its rows in `range`. */
  stands?: readonly (readonly Standing[])[]
  /** Row by row; nothing for a cell that is not stored. */
  cells: MaybeCell[][]
  /** What they showed, for when they are gone. */
  values: CellValue[][]
  /** Merged areas that lie in it whole, counted from its first cell. */
  merges: CellRange[]
  cut: boolean
  /** The window that has cut it, if that was another one. */
  cutIn?: number
  /** The forms on the system clipboard, by which a paste knows its own copy. */
  text: string
  html: string
}

export function escapeHtml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}

const NONE: ReadonlySet<number> = new Set()

const DIGIT_WIDTH = 8 // px, and rather too much
/** Pixels that the margins of other programs' cells take from what just fits into a cell here. */
const WIDER_MARGINS = 10

/** Of hidden columns and rows: other workbooks take them over, a text or a slide gets what is seen. */
const UNSEEN = ' style="display:none"'

const span = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, i) => first + i)

export const copyRange = (...what: Parameters<typeof copySteps>): Clip => finish(copySteps(...what))

/** Whoever cuts a whole list moves it with its filter, and so with what that hides. */
const takesFilter = (sheet: Sheet, range: CellRange): boolean => {
  const filter = sheet.field('filter')
  return !!filter && holds(range, filter.range)
}

/**
 * `range` is cut to the used area by the caller. Of several blocks, which stand in its columns one below the other or in
 * its rows side by side, only their cells are copied, with the results of formulas; so it is with totals in a filtered list.
 * Other programs get what the cells show. `isBlock` is for what is cut with all that it holds, as whole columns are, also
 * where a filter hides it.
 */
export function* copySteps(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  cut: boolean,
  blocks: readonly CellRange[] = [range],
  isBlock = cut && takesFilter(sheet, range),
): Steps<Clip> {
  const { top, left, bottom, right } = range
  const look = shownLooks(sheet, calc)
  const hidden = isBlock ? NONE : filteredRows(sheet, calc)
  const rows = [...new Set(blocks.flatMap(block => span(block.top, block.bottom)))].filter(
    r => !hidden.has(r),
  )
  const columns = [...new Set(blocks.flatMap(block => span(block.left, block.right)))]
  // Of these, the formula doesn't come along, or would fill rows that are left out between its results.
  const spills = calc.spillsOf?.(sheet) ?? []
  const torn = spills.filter(({ range: spill }) => {
    if (!overlaps(spill, range)) return false
    const last = Math.min(spill.bottom, bottom)
    const held = rows.filter(r => r >= spill.top && r <= last).length
    return !inRange(range, spill.top, spill.left) || held < last - spill.top + 1
  })
  /** What a total adds up does not come along with it. */
  const isCutOff = (formula: string, r: number) =>
    blocks.length > 1 ||
    (!cut && hidden.size > 0 && reachesOver(formula, sheet.name, r, row => hidden.has(row)))
  const isWhole = rows.length === bottom - top + 1
  const merges = (isWhole ? sheet.mergesIn(range) : [])
    .filter(area => area.top >= top && area.left >= left && area.bottom <= bottom && area.right <= right)
    .map(area => ({
      top: area.top - top,
      left: area.left - left,
      bottom: area.bottom - top,
      right: area.right - left,
    }))
  /** Of merged cells in the table that other programs get, by their place in it; null where another one covers them. */
  const spans = new Map<CellKey, string | null>()
  for (const area of blocks.length > 1 ? [] : merges) {
    for (const r of span(area.top, area.bottom))
      for (const c of span(area.left, area.right)) spans.set(key(r, c), null)
    const [height, width] = [area.bottom - area.top + 1, area.right - area.left + 1]
    spans.set(key(area.top, area.left), ` colspan="${width}" rowspan="${height}"`)
  }
  const cells: MaybeCell[][] = []
  const values: CellValue[][] = []
  const lines: string[] = []
  const ownLooks = new Map<string, number>()
  let body = ''
  /** By column, the characters of the longest number. */
  const digits = Array<number>(right - left + 1).fill(0)
  for (const r of rows) {
    const row: MaybeCell[] = []
    const shown: CellValue[] = []
    const fields: string[] = []
    let html = ''
    for (const c of columns) {
      const own = sheet.cell(r, c)
      const cell = cut ? own : withoutTableFill(sheet, r, c, own)
      const value = calc.value(sheet, r, c)
      shown.push(value)
      const format = shownFormat(sheet, calc, r, c) || 'General'
      const text = formattedText(value, format)
      const isSecret = cell?.f && hidesFormula(sheet, cell) && !(cut && cell.s?.unlocked)
      const isTorn = torn.some(({ range: spill }) => inRange(spill, r, c))
      if ((isTorn && !cut) || (cell?.f && isCutOff(cell.f, r)))
        row.push(
          withValue({ ...cell, s: { ...cell?.s, ...(format !== 'General' && { fmt: format }) } }, value),
        )
      else row.push(isSecret ? withValue(cell, value) : cell)
      fields.push(/^"|[\t\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
      const isNumber = typeof value === 'number'
      const rtl = sheet.field('rtl')
      // On the sheet, what has no letters runs from the left: numbers, and depths such as 0-20 above them.
      const isBare = !!text && !/\p{L}/u.test(text)
      if (isNumber && isBare) digits[c - left] = Math.max(digits[c - left], text.length)
      const side = rtl && (isNumber || isBare) ? 'left' : isNumber ? 'right' : undefined
      const dir = rtl && isBare && !readsAlike(text) ? ' dir="ltr"' : ''
      const filling =
        text && !isFilled(cell) ? spills.find(({ range: spill }) => inRange(spill, r, c))?.range : undefined
      const data =
        exactValue(value, text, format) +
        formulaBehind(row.at(-1), sheet, r, c, isTorn, filling) +
        lookBehind(row.at(-1), ownLooks)
      const spanned = spans.get(key(r - top, c - left))
      if (spanned === null) continue
      html += `<td${spanned ?? ''}${dir}${htmlStyle(look(r, c), side, !sheet.colWidth(c))}${data}>${escapeHtml(text).replaceAll('\n', '<br>')}</td>`
    }
    cells.push(row)
    values.push(shown)
    lines.push(fields.join('\t'))
    body += `<tr${sheet.rowHeight(r) ? '' : UNSEEN}>${html}</tr>`
    yield lines.length / rows.length
  }
  const direction = sheet.field('rtl') ? ' dir="rtl"' : ''
  // Here General shortens a number for its column; elsewhere it would be broken into two lines.
  const widths = columns.map(c => {
    const width = sheet.colWidth(c)
    if (!width) return `<col width="0"${UNSEEN}>`
    return `<col width="${Math.max(width + WIDER_MARGINS, digits[c - left] * DIGIT_WIDTH + 16)}">`
  })
  const order = ` data-gridmont-dates="${storedOrderOf(sheet)}"`
  const looks = ownLooks.size
    ? ` data-gridmont-looks="${quotedAttribute(`[${[...ownLooks.keys()].join()}]`)}"`
    : ''
  const block = cut ? ` data-gridmont-cut="${rangeName(range)}"` : ''
  const html = `<table${direction}${order}${block}${looks}><colgroup>${widths.join('')}</colgroup>${body}</table>`
  return {
    sheetId: sheet.id,
    range: { ...range },
    ...(blocks.length > 1 && { blocks }),
    ...(isBlock && { isBlock }),
    ...{ rows, cells, values, merges, cut, text: lines.join('\n'), html },
  }
}

/** Lines and blanks that a web page would run together. */
const BLANKS = /^\s|\s$|\s\s|[^\S ]/

/**
 * Tells another workbook what the shown text leaves open: that a text stays one, as telephone numbers with their zeros, or
 * that it has lines, and the number behind a format.
 */
function exactValue(value: CellValue, text: string, format: string): string {
  if (typeof value === 'string')
    return value === text && (MAY_BE_MORE.test(text) || BLANKS.test(text)) ? ' data-gridmont=""' : ''
  if (typeof value !== 'number' || text === String(value)) return ''
  const shown = format === 'General' ? '' : ` data-format="${quotedAttribute(format)}"`
  return ` data-gridmont-number="${value}"${shown}${text && typedNumber(value, text, format)}`
}

/**
 * For those who don't take over its format: the digits that it leaves out, and which number of a date is its month.
 */
function typedNumber(value: number, text: string, format: string): string {
  if (isDateFormat(format)) {
    if (!orderOf(format)) return ''
    const time = Number.isInteger(value) ? '' : ` h:mm:${secondsCode(format)}`
    const day = formattedText(value, `yyyy-mm-dd${time}`)
    return ` data-gridmont-day="${day}"`
  }
  // Typed with its sign, an amount or a percentage keeps its format.
  const full = toText(value)
  const isWhole = (typed: string) => (readNumber(typed, '.')?.value ?? Number.NaN) === Number(full)
  if (isWhole(text)) return ''
  const longer = withAllDigits(value, text)
  return ` data-gridmont="${quotedAttribute(longer && isWhole(longer) ? longer : full)}"`
}

/**
 * Tells another workbook the formula with its place, such as B1=A1*2, or for a cell that another one's formula fills, the
 * place of that. Of a cut one that is hidden, or fills rows that are left out, it learns only that a formula is.
 */
function formulaBehind(
  copied: MaybeCell,
  on: Sheet,
  r: number,
  c: number,
  isTorn: boolean,
  filling?: CellRange,
): string {
  if (copied?.f) {
    const isKept = isTorn || hidesFormula(on, copied)
    const formula = isKept ? '' : cellName(r, c) + withoutOwnSheet(copied.f, on.name)
    return ` data-gridmont-formula="${quotedAttribute(formula)}"`
  }
  const isFilledIn = filling && copied?.v === undefined
  return isFilledIn ? ` data-gridmont-formula="${cellName(filling.top, filling.left)}"` : ''
}

/** Tells another workbook the look by its number among those of the copy. What a protected sheet allows stays there. */
function lookBehind(copied: MaybeCell, looks: Map<string, number>): string {
  const { unlocked: _unlocked, hiddenF: _hiddenF, ...look } = copied?.s ?? {}
  if (!Object.keys(look).length) return ''
  const json = JSON.stringify(look)
  if (!looks.has(json)) looks.set(json, looks.size)
  return ` data-gridmont-look="${looks.get(json)}"`
}

const quotedAttribute = (text: string) => escapeHtml(text).replaceAll('"', '&quot;')

/** Typed with its signs, an amount or a percentage keeps its format. */
export function withAllDigits(value: number, text: string): string | null {
  const shown = /\d[\d,]*(?:\.\d+)?/.exec(text)?.[0]
  if (!shown || !/[^\d.E+-]/.test(text)) return null
  const size = toText(Math.abs(text.includes('%') ? value * 100 : value))
  const [whole, decimals] = size.split('.')
  const grouped = shown.includes(',') ? whole.replace(/\B(?=(?:\d{3})+$)/g, ',') : whole
  return text.replace(shown, decimals ? `${grouped}.${decimals}` : grouped)
}

/** A hidden formula would be read wherever it is pasted: its copy holds the result. */
export function withValue({ f: _formula, ...rest }: CellRecord, value: CellValue): CellRecord {
  return value === null ? rest : { ...rest, v: isError(value) ? value.message : value }
}

const SIDES = ['left', 'center', 'right'] as const

/** The parts of a look that other programs take over. Colours are checked, since files may hold anything there. */
function htmlStyle(style: CellStyle = {}, usualSide?: 'left' | 'right', isHidden = false): string {
  const css = isHidden ? ['display:none'] : []
  const side = SIDES.find(name => name === style.ha) ?? usualSide
  if (side) css.push(`text-align:${side}`)
  if (style.b) css.push('font-weight:bold')
  if (style.i) css.push('font-style:italic')
  if (style.u) css.push('text-decoration:underline')
  if (/^#[0-9a-f]{6}$/i.test(style.color ?? '')) css.push(`color:${style.color}`)
  if (/^#[0-9a-f]{6}$/i.test(style.fill ?? '')) css.push(`background:${style.fill}`)
  if (Math.abs(style.rot ?? 0) === 90)
    css.push(`writing-mode:${style.rot! > 0 ? 'sideways-lr' : 'vertical-rl'}`)
  return css.length ? ` style="${css.join(';')}"` : ''
}

/** What a paste reads: the clip's size, its cells and their computed values, swapped when transposed. */
export interface Source {
  sheet: Sheet | null
  height: number
  width: number
  /** Columns that stay free on the left of it. */
  indent: number
  /** From a place in the clip to that in what is pasted, and back. */
  turned(row: number, col: number): readonly [number, number]
  /** A cell of the clip, its value, and its place on the source sheet; `held` is what the clip holds of a cut one. */
  at(row: number, col: number): { cell: MaybeCell; value: CellValue; held?: CellRecord; r: number; c: number }
}

export function* sourceOf(book: Workbook, calc: Evaluator, clip: Clip, transpose: boolean): Steps<Source> {
  const sheet = book.sheet(clip.sheetId)
  // Values are read now: the paste may write over the cells that they come from.
  const values: CellValue[][] = []
  for (const [i, row] of clip.cells.entries()) {
    if (i % STEP === STEP - 1) yield i / clip.cells.length
    values.push(
      row.map((_, j) => {
        const { r, c, isHeld } = standOf(clip, i, j)
        return sheet && !isHeld ? calc.value(sheet, r, c) : clip.values[i][j]
      }),
    )
  }
  const height = clip.cells.length
  const width = clip.cells[0]?.length ?? 0
  const turned = (row: number, col: number) => (transpose ? ([col, row] as const) : ([row, col] as const))
  return {
    sheet,
    height: transpose ? width : height,
    width: transpose ? height : width,
    indent: transpose ? 0 : (clip.indent ?? 0),
    turned,
    at(row, col) {
      const [i, j] = turned(row, col)
      const { r, c, isHeld } = standOf(clip, i, j)
      const cell = clip.cells[i]?.[j]
      const value = values[i]?.[j] ?? null
      if (!isHeld || !cell) return { cell, value, r, c }
      const [down, across] = [r - (clip.order?.[i] ?? i), c - j - (clip.indent ?? 0)]
      const placeOf = (row: number, col: number) => ({ r: row + down, c: col + across })
      const near = takenOut(cell, placeOf, sheet && [])
      return { cell: near, value, held: cell, r, c }
    },
  }
}

/** A computed value as it is typed into a cell. */
export function fixedValue(value: CellValue): CellRecord['v'] {
  if (value === null || value === undefined) return undefined
  return isError(value) ? (value as { message: string }).message : (value as CellRecord['v'])
}

export function withFormat(style: CellStyle | undefined, from: MaybeCell): CellStyle | undefined {
  return from?.s?.fmt ? { ...style, fmt: from.s.fmt } : style
}

/** Whatever is pasted goes into the rows that can be seen: the first `count` of them from `top` on. */
export function rowsInView(top: number, count: number, hidden: ReadonlySet<number>): number[] {
  const rows: number[] = []
  for (let r = top; rows.length < count && r < MAX_ROWS; r++) if (!hidden.has(r)) rows.push(r)
  return rows
}

/** What holds the rows in view goes into such. */
export const passedOver = (sheet: Sheet, calc: Evaluator, clip: Clip): ReadonlySet<number> =>
  clip.isBlock ? NONE : filteredRows(sheet, calc)

/** Where the source goes: it fills the selection where that holds it a whole number of times. */
export function placeOf(
  book: Workbook,
  sheet: Sheet,
  at: CellRange,
  { height, width, indent }: Source,
  hidden: ReadonlySet<number>,
) {
  const clipped = book.clip(sheet, at)
  const repeats = (length: number, shown: number, size: number) =>
    length > size && length % size === 0 ? Math.max(1, Math.floor(shown / size)) : 1
  const inView = ({ top, bottom }: CellRange) => {
    let count = bottom - top + 1
    for (const r of hidden) if (r >= top && r <= bottom) count--
    return count
  }
  const down = repeats(inView(at), inView(clipped), height)
  const across = repeats(at.right - at.left + 1, clipped.right - clipped.left + 1, width)
  const rows = rowsInView(at.top, height * down, hidden)
  const left = at.left + indent
  const right = left + width * across - 1
  const target: CellRange = {
    top: at.top,
    left,
    bottom: rows.at(-1) ?? at.top,
    right: Math.min(right, MAX_COLS - 1),
  }
  book.needRoom(rows.length * (target.right - target.left + 1))
  return {
    rows,
    target,
    isOnce: down * across === 1,
    fits: rows.length === height * down && right < MAX_COLS,
  }
}

/**
 * What a cell of the clip says in a copy with rows in place of columns: the one whose first cell stands in `rows[first]` and
 * the column `left`.
 */
export function turning(clip: Clip, { sheet }: Source, to: Sheet, rows: readonly number[]) {
  const on = sheet ?? to
  const home = homeOf(sheet, to)
  /** By where the cells stand, their places in the clip. */
  const places = new Map<CellKey, readonly [number, number]>()
  for (const [i, row] of clip.cells.entries())
    for (const j of row.keys()) {
      const { r, c, isGone } = standOf(clip, i, j)
      if (!isGone) places.set(key(r, c), [i, j])
    }
  return (cell: CellRecord, held: CellRecord | undefined, first: number, left: number): CellRecord => {
    const placeAt = (i: number, j: number): CellPosition | null => {
      const r = rows[first + j]
      return r === undefined ? null : { r, c: left + i }
    }
    if (held) return takenOut(held, (i, j) => placeAt(...placeCopied(clip, i, j)), home, true)
    return turned(cell, on, to, (r, c) => {
      const place = places.get(key(r, c))
      return place ? placeAt(...place) : null
    })
  }
}

/** How cells that a clip was copied beside are named from another sheet; null once their own is gone. */
const homeOf = (from: Sheet | null, to: Sheet): readonly string[] | null =>
  from && (from === to ? [] : [from.name])

/** Where a cell stands in the clip by now that was copied at this place of it. */
const placeCopied = ({ order, indent = 0 }: Clip, i: number, j: number) =>
  [order?.indexOf(i) ?? i, j - indent] as const

/** Rows that a paste into the selection may reach over, whichever way round. */
export const rowsReached = (
  { cells }: Clip,
  { top, bottom }: CellRange,
  hidden: ReadonlySet<number>,
): number => Math.max(bottom - top + 1, cells.length, cells[0]?.length ?? 0) + hidden.size

export type PasteMode = 'all' | 'values' | 'formulas' | 'formats' | 'transpose'

/**
 * Pastes the internal clip into the selection, repeated where it fits a whole number of times.
 * Returns the range written, or null when a cut cannot be pasted whole: then nothing changes.
 */
export const pasteClip = (...what: Parameters<typeof pasteSteps>): CellRange | null =>
  finish(pasteSteps(...what))()

/** Moves cells on their sheet, whatever a filter hides. Null when there is no room for them. */
export const moveBlock = (book: Workbook, sheet: Sheet, calc: Evaluator, from: CellRange, to: CellRange) =>
  pasteClip(book, calc, copyRange(sheet, calc, from, true, [from], true), sheet, to)

/** Records that are put into their own list go on from the row above, whichever one they were copied without. */
export function goingOn({ range, rows, blocks, stands }: Clip, on: Sheet, to: Sheet, { left }: CellRange) {
  const hasGaps = rows.length < range.bottom - range.top + 1
  const isHome = hasGaps && on === to && left === range.left && !blocks && !stands
  return (cell: CellRecord, { value, r, c }: ReturnType<Source['at']>): CellRecord => {
    const own = isHome && !cell.f ? on.cell(r, c) : undefined
    // Otherwise it was written since.
    const isSame = !!own?.f && !hidesFormula(on, own) && fixedValue(value) === cell.v
    const isNear = isSame && !reachesOver(own.f!, on.name, r, row => Math.abs(row - r) > 1)
    return isNear ? { ...cell, v: undefined, f: own.f } : cell
  }
}

/** The reading half of pasting; what it hands out writes. */
export function* pasteSteps(
  book: Workbook,
  calc: Evaluator,
  copy: Clip,
  sheet: Sheet,
  selected: CellRange,
  mode: PasteMode = 'all',
): Steps<() => CellRange | null> {
  const clip = asItStands(copy)
  const source = yield* part(sourceOf(book, calc, clip, mode === 'transpose'), 0, 0.3)
  const { height, width } = source
  if (!height || !width) return () => null
  const merged = sheet.mergeAt(selected.top, selected.left)
  const isOneCell = merged && sameRange(merged, selected)
  // A merged area keeps its frame in all its cells: one cell gives its look to each, several begin at the first.
  const isSpread = isOneCell && height === 1 && width === 1
  const at = isOneCell && !isSpread ? { ...selected, bottom: selected.top, right: selected.left } : selected
  // A merged area is one cell, whichever of its rows are hidden.
  const hidden = isSpread ? NONE : passedOver(sheet, calc, clip)
  const { rows, target, isOnce, fits } = placeOf(book, sheet, at, source, hidden)
  // No merged area can stand over rows between which others are hidden.
  const isBlock = rows.length === target.bottom - target.top + 1
  const isWhole = isBlock && (mode === 'all' || mode === 'transpose')
  const isMove = clip.cut && mode !== 'transpose' && (isSpread || isOnce)
  const on = source.sheet ?? sheet
  const placeAt = (i: number, j: number): CellPosition => ({ r: rows[i], c: target.left + j })
  const movesOf = (isMeant?: (stand: Standing) => boolean) => {
    const parts = isMove && source.sheet ? blockMoves(clip, on, sheet, placeAt, isMeant) : []
    return on === sheet ? inTurn(parts) : parts
  }
  const all = movesOf()
  /** What the clip holds is named by the cells that were cut with it alone: all others mean what stands there by now. */
  const moves = clip.stands ? movesOf(({ isHeld }) => !isHeld) : all
  const isFollowed = moves.length > 0
  const home = homeOf(source.sheet, sheet)
  const placeOfCopied = (i: number, j: number) => placeAt(...placeCopied(clip, i, j))
  /** What a cell of the clip says in its new place. On another sheet, its own part tells first what is there with it. */
  const named = movesNamed(all)
  const moved = (cell: CellRecord, r: number) => {
    const isOwn = ({ block }: BlockMove) => r >= block.top && r <= block.bottom
    const own = all.filter(isOwn)
    const others = cell.whole ? all : named(`${cell.f} ${cell.link}`)
    const inOrder = on === sheet ? others : [...own, ...others.filter(move => !isOwn(move))]
    return inOrder.reduce((each, move, i) => {
      const home = i ? sheet : on
      return linkMoved(blockMoved(each, [on, sheet], move, home, sheet), home, sheet, move)
    }, cell)
  }

  const goOn = goingOn(clip, on, sheet, target)
  const turn = mode === 'transpose' ? turning(clip, source, sheet, rows) : null
  const writes: CellWrites = { sheet, keys: [], records: [] }
  /** Beside each key, where its cell stood that was cut. */
  const were: (CellKey | null)[] = []
  for (const [i, r] of rows.entries()) {
    if (i % STEP === STEP - 1) yield 0.3 + (0.7 * i) / rows.length
    for (let c = target.left; c <= target.right; c++) {
      const column = (c - target.left) % width
      const from = withoutDataTable(source.at(i % height, column), on, sheet, moves)
      const record = pasted(from, sheet.cell(r, c), mode, cell => {
        if (turn) return turn(cell, from.held, i - (i % height), c - column)
        if (!clip.cut) return copied(goOn(cell, from), on, r - from.r, c - from.c, sheet)
        return from.held ? takenOut(from.held, placeOfCopied, home) : moved(cell, from.r)
      })
      const isCovered = isSpread && (r > target.top || c > target.left)
      writes.keys.push(key(r, c))
      writes.records.push(clean(isCovered ? { s: record?.s } : record))
      were.push(isCovered || from.held ? null : key(from.r, from.c))
    }
  }
  if (!clip.cut || mode === 'formats') {
    // Formats alone leave the contents where they are, or nothing would be left of them.
    return () =>
      book.transact(() => {
        book.setAllowedCells(writes)
        if (isWhole) pasteMerges(book, source, clip, sheet, target)
        if (isBlock && (mode === 'all' || mode === 'formats')) pasteColours(book, source, clip, sheet, target)
        if (isBlock && mode === 'all') pasteEntryRules(book, source, clip, sheet, target)
        return target
      })
  }
  if (!fits) return () => null
  const hasLooks = isBlock && mode === 'all'
  const written = new Set(rows)
  const isWritten = (here: Sheet, r: number, c: number) =>
    here === sheet && written.has(r) && c >= target.left && c <= target.right
  const cleared = source.sheet ? [emptied(source.sheet, clip, isWritten)] : []
  return () =>
    book.transact(() => {
      if (isFollowed && !on.field('protect') && !sheet.field('protect'))
        freeColumns(book, on, clip.range, sheet, target)
      if (isFollowed) writes.cut = birthsOf(book, on, were)
      if (on !== sheet) writes.cutFrom = on
      if (!book.setCells(...cleared, writes)) return null
      if (isFollowed) {
        followBlocks(book, on, sheet, isWritten, moves, hasLooks)
        if (!isSpread && moves.length <= MOST_TOLD)
          tellCutBlock(book, on, sheet, moves, { cutIn: clip.cutIn })
      }
      if (isWhole) pasteMerges(book, source, clip, sheet, target)
      if (hasLooks) pasteColours(book, source, clip, sheet, target)
      // Those of cells that moved have gone along with them.
      if (hasLooks && !isFollowed) pasteEntryRules(book, source, clip, sheet, target)
      return target
    })
}

export function pasteColours(
  book: Workbook,
  source: Source,
  clip: Clip,
  sheet: Sheet,
  target: CellRange,
): void {
  if (!source.sheet || !actionAllowed(sheet, 'formatCells')) return
  const { rows, range } = clip
  const copied = { rows, left: range.left, width: source.width }
  pasteCond(book, source.sheet.field('cond'), copied, sheet, target)
}

/** What may be typed in the cells, such as the entries of a list, comes with them. */
export function pasteEntryRules(
  book: Workbook,
  { sheet: from, width, height }: Source,
  { rows, range }: Clip,
  sheet: Sheet,
  target: CellRange,
  isTurned = false,
): void {
  const copied = { rows, left: range.left, width: isTurned ? height : width, isTurned }
  if (from) pasteValidations(book, from, copied, sheet, target)
}

/** Tables have no merged cells. */
export const canMerge = (sheet: Sheet, target: CellRange): boolean =>
  actionAllowed(sheet, 'formatCells') &&
  ![...(sheet.peek('tables')?.values() ?? [])].some(table => overlaps(table.range, target))

/** Each copy of the clip gets its merged areas; those of a cut go from where they were. */
function pasteMerges(book: Workbook, source: Source, clip: Clip, sheet: Sheet, target: CellRange): void {
  if (!clip.merges.length || !canMerge(sheet, target)) return
  const areas: CellRange[] = []
  for (const { top, left, bottom, right } of clip.merges) {
    const { r: row, c: col, isHeld } = standOf(clip, top, left)
    if (clip.cut && !isHeld) source.sheet?.merges.delete(key(row, col))
    const [down, across] = source.turned(top, left)
    const [toRow, toCol] = source.turned(bottom, right)
    for (let r = target.top; r + toRow <= target.bottom; r += source.height) {
      for (let c = target.left; c + toCol <= target.right; c += source.width) {
        areas.push({ top: r + down, left: c + across, bottom: r + toRow, right: c + toCol })
      }
    }
  }
  book.mergeEach(sheet, target, areas)
}

/** The births of cells in these places. */
export function birthsOf(
  { ydoc }: Workbook,
  sheet: Sheet,
  places: readonly (CellKey | null)[],
): (Birth | null)[] {
  const births = new Births(ydoc, sheet.id)
  return places.map(k => {
    const item = k === null ? undefined : sheet.cells._map.get(k)
    if (!item || item.deleted) return null
    const { client, clock } = births.find(item.lastId)
    return { client, clock }
  })
}

/** How a cut goes to its place: as one block, or as several where other cells stand between its own, here or there. */
function blockMoves(
  clip: Clip,
  from: Sheet,
  to: Sheet,
  placeOf: (i: number, j: number) => CellPosition,
  isMeant?: (stand: Standing) => boolean,
): BlockMove[] {
  const moves = blocksOf(clip, placeOf, isMeant).map(block => ({ ...block, from: from.name, to: to.name }))
  const [only, ...others] = moves
  const columns = only && !others.length ? columnsOf(only, from, to) : undefined
  return columns ? [{ ...only, columns }] : moves
}

/** What several rows mean to whoever names their columns as a whole; undefined where these hold something else, too. */
function columnsOf({ block, rows, cols }: BlockMove, from: Sheet, to: Sheet): BlockMove['columns'] {
  const { top, left, bottom, right } = block
  if (top === bottom) return
  const place = { top: top + rows, left: left + cols, bottom: bottom + rows, right: right + cols }
  const holdAll = (sheet: Sheet, columns: CellRange, blocks: readonly CellRange[]) =>
    filledIn(sheet, { ...columns, top: 0, bottom: MAX_ROWS - 1 }).every(([r, c]) =>
      blocks.some(each => inRange(each, r, c)),
    )
  if (!holdAll(from, block, [block])) return
  return holdAll(to, place, from === to ? [block, place] : [place]) ? 'whole' : 'part'
}

/** More parts would make the change too large for other devices. */
const MOST_TOLD = 200

/** The blocks that move on one sheet, in an order in which none goes to where another still stands. */
const inTurn = (moves: readonly BlockMove[]): readonly BlockMove[] => [
  ...moves.filter(({ rows }) => rows <= 0),
  ...moves.filter(({ rows }) => rows > 0).reverse(),
]

/** The source of a cut, but for what the paste wrote there and cells that the clip holds. */
function emptied(
  from: Sheet,
  clip: Clip,
  isWritten: (sheet: Sheet, r: number, c: number) => boolean,
): CellWrites {
  const writes: CellWrites = { sheet: from, keys: [], records: [] }
  for (const [i, row] of clip.cells.entries()) {
    for (const [j, cut] of row.entries()) {
      const { r, c, isHeld } = standOf(clip, i, j)
      const k = key(r, c)
      if (isHeld || isWritten(from, r, c) || !cut || !sameValue(from.cells.get(k), cut)) continue
      writes.keys.push(k)
      writes.records.push(null)
    }
  }
  return writes
}

const withoutDataTable = (
  from: ReturnType<Source['at']>,
  on: Sheet,
  to: Sheet,
  moves: readonly BlockMove[],
): ReturnType<Source['at']> =>
  from.cell && leavesDataTable(on, to, moves, from.cell, from.r, from.c)
    ? { ...from, cell: withValue(from.cell, from.value) }
    : from

function pasted(
  { cell, value }: { cell: MaybeCell; value: CellValue },
  there: MaybeCell,
  mode: PasteMode,
  moved: (cell: CellRecord) => CellRecord,
): CellRecord | null {
  if (mode === 'formats') return { ...there, s: cell?.s }
  if (mode === 'values')
    return { ...there, f: undefined, v: fixedValue(value), s: withFormat(there?.s, cell) }
  if (!cell) return null
  const record = moved(cell)
  return mode === 'formulas' ? { ...record, s: there?.s } : record
}
