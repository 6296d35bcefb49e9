// Changed cells of a sheet: which they are, and their new elements.

import { isSameRecord, signedAddress } from '../../../../office'
import { cellCount, cellName, inRange, key, sameRange, unkey } from '../../../model/address'
import { sameValue } from '../../../model/plain'
import {
  type CellPosition,
  type CellRange,
  type CellRecord,
  type CellStyle,
  type CellValue,
  LONGEST_TEXT,
  MAX_COLS,
  type RowProps,
} from '../../../model/records'
import { tag } from '../../markup'
import type { SheetSnapshot, WrittenCell } from '../../snapshot'
import type { ChartReading } from '../charts'
import { NO_VALUE } from '../formulas'
import { holdsDate } from '../styles'
import { cellXml, pxToPt } from '../write/cells'
import type { BookContext } from '../write/context'
import { textXml } from '../write/notes'
import type { PlannedSheet } from '../write/sheet'
import { hasResult, type OldCell, type RowChange, type StoredResult, type WriteCell } from './rows'
import type { FileStrings } from './strings'
import type { FileLooks } from './styles'

export interface PatchContext extends BookContext {
  /** Made when the first look is changed. */
  looks(): FileLooks
  /** Undefined as long as nobody asked for it. */
  madeLooks(): FileLooks | undefined
  strings: FileStrings
  /** Some programs write every text where it stands. */
  hasStrings: boolean
  /** Between the file's first day and the one used here. */
  dayShift: number
  /** For charts. */
  reading: ChartReading
  /** Names of what a change takes from the file. */
  gone: Set<string>
  /** Some results have to be worked out by whoever reads the file: their formulas are not calculated here. */
  isUnfinished: boolean
  /** What marks a formula that fills as many cells as it has values. */
  dynamicMark(): number
}

const NONE: CellRecord = {}
const EMPTY: WrittenCell = { value: null }

/** What was read of the file has signs in place of pictures. */
const isSamePicture = (a = '', b = '') => a === b || signedAddress(a) === signedAddress(b)

const isSameContent = (a: CellRecord, b: CellRecord) =>
  a.f === b.f && (!!a.f || a.v === b.v) && isSamePicture(a.pic, b.pic)

/** What every result of a data table has here. A file has one formula for all, or their values. */
export const OF_DATA_TABLE = /^=TABLE\(/

export interface CellChanges {
  /** Places of cells with other contents or another look, with what they were. */
  cells: Map<string, CellRecord>
  /** What they are now, by the keys of their cells. */
  links: Map<string, string | undefined>
  notes: Map<string, string | undefined>
  /** Pictures in cells, which stand over them in a file. */
  pictures: boolean
}

export function changesIn(
  { keys, records }: SheetSnapshot,
  then: Readonly<Record<string, CellRecord>>,
): CellChanges {
  const changes: CellChanges = { cells: new Map(), links: new Map(), notes: new Map(), pictures: false }
  const compare = (k: string, was: CellRecord, is: CellRecord) => {
    if (was === is) return
    if (!isSameContent(was, is) || !isSameRecord(was.s, is.s)) changes.cells.set(k, was)
    if (was.link !== is.link) changes.links.set(k, is.link)
    if (was.note !== is.note) changes.notes.set(k, is.note)
    if (!isSamePicture(was.pic, is.pic)) changes.pictures = true
  }
  let there = 0
  keys.forEach((k, i) => {
    const was = then[k]
    if (was) there++
    compare(k, was ?? NONE, records[i])
  })
  if (there === Object.keys(then).length) return changes
  const now = new Set(keys)
  for (const k in then) if (!now.has(k)) compare(k, then[k], NONE)
  return changes
}

export const messageOf = (value: CellValue) => (typeof value === 'object' && value ? value.message : value)

/** Whether the file says the same of a result, up to what numbers lose on their way. */
export function isStored(value: CellValue, result: StoredResult): boolean {
  const { type, text } = result
  if (!hasResult(result)) return value === null
  const plain = messageOf(value)
  if (type === 'b') return plain === /^(1|true)$/.test(text)
  if (typeof plain !== 'number') return String(plain ?? (type === 'str' ? '' : 0)) === text
  return isSameNumber(plain, Number(text))
}

/** Whether a formula of the file needs what is not here: its cell has the stored value, or `NO_VALUE`. */
export const isOutOfReach = ({ f, formulaXml, spill }: WrittenCell, { hasFormula }: StoredResult): boolean =>
  hasFormula && !formulaXml && !spill && (!f || f === NO_VALUE)

/** Each program comes to other last digits, where it looks for a rate step by step above all. */
export const isAlmostStored = (value: CellValue, { type, text }: StoredResult): boolean =>
  typeof value === 'number' && !!text && (!type || type === 'n') && isSameNumber(value, Number(text), 1e-8)

/** Up to what is lost where one is written as text. */
export const isSameNumber = (a: number, b: number, share = 1e-12): boolean =>
  Math.abs(a - b) <= share * Math.max(Math.abs(a), Math.abs(b))

/** `dayShift` lies between the file's first day and the one used here. */
export const inDaysOfFile = <Cell extends WrittenCell>(cell: Cell, dayShift: number): Cell =>
  dayShift && typeof cell.value === 'number' && holdsDate(cell.s?.fmt ?? '')
    ? { ...cell, value: cell.value - dayShift }
    : cell

export class SheetCells {
  readonly rows = new Map<number, RowChange>()
  /** Formulas came, went or moved. */
  hasOtherFormulas = false
  /** Where the file gets another value than it had. */
  readonly otherValues: CellPosition[] = []
  /** Formulas of which only the look is another, with what it was: their results may follow from a change. */
  private readonly otherLooks = new Map<number, CellStyle>()

  constructor(
    private readonly planned: PlannedSheet,
    private readonly context: PatchContext,
  ) {}

  private rowAt(r: number): RowChange {
    if (!this.rows.has(r)) this.rows.set(r, { cells: new Map() })
    return this.rows.get(r)!
  }

  private cellAt = (r: number, c: number): WrittenCell => this.planned.cells.rows[r]?.[c] ?? EMPTY

  change(changes: ReadonlyMap<string, CellRecord>): void {
    for (const [k, was] of changes) {
      const [r, c] = unkey(k)
      const cell = this.cellAt(r, c)
      const isOtherLook = !sameValue(was.s ?? {}, cell.s ?? {})
      const hasOtherContent =
        was.f !== cell.f || (!cell.f && (was.v ?? null) !== cell.value) || !isSamePicture(was.pic, cell.pic)
      if (was.f !== cell.f) this.hasOtherFormulas = true
      if (hasOtherContent) this.otherValues.push({ r, c })
      else if (cell.f) this.otherLooks.set(r * MAX_COLS + c, was.s ?? {})
      this.rowAt(r).cells.set(
        c,
        this.writer(cell, r, c, isOtherLook ? (was.s ?? {}) : undefined, hasOtherContent),
      )
    }
  }

  /** Gives the element; `was` is the look that the cell had, where it has another now. */
  private writer(cell: WrittenCell, r: number, c: number, was?: CellStyle, isWhole = true): WriteCell {
    return old => {
      if (isWhole || !old) return this.marked(this.elementOf(cell, r, c, old, was))
      const { s: _s, ...attributes } = old.attributes
      return element({ ...attributes, ...this.look(cell, r, c, was, old) }, old.content)
    }
  }

  /** `formula` is its element in the file, where that stays letter for letter. */
  private elementOf(
    cell: WrittenCell,
    r: number,
    c: number,
    old?: OldCell,
    was?: CellStyle,
    formula?: string,
  ): string {
    if (old?.text !== undefined) {
      this.context.strings.left.add(old.text)
      if (cell.value) this.context.strings.replaced.add(old.text)
    }
    const look = this.look(cell, r, c, was, old)
    const xml = this.contentXml(formula ? { ...cell, f: undefined, formulaXml: formula } : cell, r, c)
    if (xml) return look.s ? xml.replace(/^<c r="[^"]*"/, head => `${head} s="${look.s}"`) : xml
    return look.s ? element({ r: old?.attributes.r ?? cellName(r, c), ...look }, '') : ''
  }

  private look(
    cell: WrittenCell,
    r: number,
    c: number,
    was: CellStyle | undefined,
    old?: OldCell,
  ): { s?: string } {
    if (!was && old) return old.attributes.s ? { s: old.attributes.s } : {}
    const is = cell.s ?? {}
    const looks = this.context.looks()
    const isPlain = !Object.keys(is).length
    if (isPlain) return this.hasLineLook(r, c) ? { s: String(looks.cell({})) } : {}
    return { s: String(old ? looks.changed(Number(old.attributes.s ?? 0), was!, is) : looks.cell(is)) }
  }

  /** Whether a cell without a look would take that of its row or column. */
  private hasLineLook(r: number, c: number): boolean {
    const { rows, cols, style } = this.planned.sheet
    return !!(rows[r]?.s || cols[c]?.s || style)
  }

  private contentXml(given: WrittenCell, r: number, c: number): string {
    const { context, planned } = this
    const { dayShift, hasStrings } = context
    const cell = { ...inDaysOfFile(given, dayShift), s: undefined }
    if (!hasStrings && typeof cell.value === 'string' && !cell.f && !cell.formulaXml)
      return `<c r="${cellName(r, c)}" t="inlineStr"><is>${textXml(cell.value.slice(0, LONGEST_TEXT))}</is></c>`
    let xml = cellXml(cell, r, c, planned.tables, context)
    if (xml === null) {
      context.valuesOnly.push(`${planned.sheet.name}!${cellName(r, c)}`)
      xml = cellXml({ ...cell, f: undefined }, r, c, planned.tables, context)!
    }
    return xml
  }

  /** With the file's own number for formulas that fill as many cells as they have values. */
  private marked(xml: string): string {
    return xml.includes(' cm="1"') ? xml.replace(' cm="1"', ` cm="${this.context.dynamicMark()}"`) : xml
  }

  /** Formulas that are not calculated here stay in their places: cells that were sorted or moved have only their values. */
  nameMoved(changes: ReadonlyMap<string, CellRecord>, stored: readonly StoredResult[]): void {
    const left = new Set(
      stored.flatMap(result => {
        const { place, hasFormula } = result
        const [r, c] = [Math.floor(place / MAX_COLS), place % MAX_COLS]
        const was = hasFormula && changes.get(key(r, c))
        return was && !was.f && was.v !== this.cellAt(r, c).value ? [was.v] : []
      }),
    )
    if (!left.size) return
    for (const [k, was] of changes) {
      const [r, c] = unkey(k)
      const { f, value } = this.cellAt(r, c)
      if (f || value === null || typeof value === 'object' || value === was.v || !left.has(value)) continue
      this.context.valuesOnly.push(`${this.planned.sheet.name}!${cellName(r, c)}`)
    }
  }

  /** Whether the cell is written. */
  hasChanged = (place: number): boolean =>
    !!this.rows.get(Math.floor(place / MAX_COLS))?.cells.has(place % MAX_COLS)

  /** Results that are others than the file's, or new there. */
  follow(
    stored: readonly StoredResult[],
    staysStored: (result: StoredResult, cell: WrittenCell) => boolean,
  ): void {
    for (const result of stored) {
      const { place, isPart } = result
      const [r, c] = [Math.floor(place / MAX_COLS), place % MAX_COLS]
      const cell = this.cellAt(r, c)
      const look = this.otherLooks.get(place)
      if (this.hasChanged(place) && !look) continue
      if (isOutOfReach(cell, result) && !(isPart && cell.value === null)) {
        if (isPart) this.keepValue(r, c)
        continue
      }
      if (isPart) {
        this.renew(r, c)
        continue
      }
      if (isStored(cell.value, result) || staysStored(result, cell)) continue
      this.rowAt(r).cells.set(c, old => this.withResult(cell, r, c, old, look))
      this.otherValues.push({ r, c })
    }
  }

  /**
   * Formulas that fill other cells than in the file are written with all of those. Some programs write the first cell
   * alone: the others come in beside it.
   */
  fill(blocks: readonly CellRange[], stored: readonly StoredResult[]): void {
    const others = [...this.otherValues]
    const known = new Map(stored.map(result => [result.place, result]))
    for (const range of blocks) {
      const { top, left, bottom, right } = range
      const before = known.get(top * MAX_COLS + left)?.block
      const isSame = !!before && sameRange(before, range)
      for (let r = top; r <= bottom; r++)
        for (let c = left; c <= right; c++)
          if (!(isSame && known.has(r * MAX_COLS + c)) && !this.rows.get(r)?.cells.has(c)) {
            this.rowAt(r).cells.set(c, this.writer(this.cellAt(r, c), r, c))
            this.otherValues.push({ r, c })
          }
    }
    // Where something else was written among them, the cells that one filled have their values alone.
    const firsts = new Set(blocks.map(({ top, left }) => top * MAX_COLS + left))
    const gone = stored.flatMap(({ block, place }) => {
      if (!block || cellCount(block) < 2 || firsts.has(place)) return []
      const { f = '' } = this.cellAt(Math.floor(place / MAX_COLS), place % MAX_COLS)
      return OF_DATA_TABLE.test(f) || others.some(({ r, c }) => inRange(block, r, c)) ? [block] : []
    })
    if (!gone.length) return
    for (const { place } of stored) {
      const [r, c] = [Math.floor(place / MAX_COLS), place % MAX_COLS]
      if (this.hasChanged(place) || !gone.some(block => inRange(block, r, c))) continue
      const { f, value } = this.cellAt(r, c)
      if (!f && value !== null) this.keepValue(r, c)
      else this.renew(r, c)
    }
  }

  /** In place of a formula that is not calculated here, and no longer has all the cells that it filled. */
  private keepValue(r: number, c: number): void {
    this.context.valuesOnly.push(`${this.planned.sheet.name}!${cellName(r, c)}`)
    this.hasOtherFormulas = true
    this.rowAt(r).cells.set(c, old => element(old!.attributes, old!.content.replace(old!.formula, '')))
  }

  private withResult(
    cell: WrittenCell,
    r: number,
    c: number,
    old: OldCell | undefined,
    was?: CellStyle,
  ): string {
    if (!old?.formula) return this.marked(this.elementOf(cell, r, c, old, was))
    const xml = this.elementOf(cell, r, c, old, was, old.formula)
    return old.attributes.cm ? xml.replace('<c ', `<c cm="${old.attributes.cm}" `) : xml
  }

  /** Cells under a merged area that was taken apart, and those along the edge of one with other borders. */
  uncover(areas: readonly CellRange[]): void {
    for (const { top, left, bottom, right } of areas)
      for (let r = top; r <= bottom; r++)
        for (let c = left; c <= right; c++) if (r !== top || c !== left) this.renew(r, c)
  }

  /** Titles of a table are texts in a file, each of them another, also in the cells. */
  entitle(): void {
    const { tables, sheet } = this.planned
    const places = new Map(sheet.keys.map((k, i) => [k, i]))
    for (const { def, titles } of tables) {
      const { top, left } = def.range
      if (!def.header) continue
      titles.forEach((title, i) => {
        const { v, f } = sheet.records[places.get(key(top, left + i)) ?? -1] ?? NONE
        if (f || v !== title) this.renew(top, left + i)
      })
    }
  }

  /** Writes a cell as it is now, whatever the file has there. */
  renew(r: number, c: number): void {
    if (!this.rows.get(r)?.cells.has(c)) this.rowAt(r).cells.set(c, this.writer(this.cellAt(r, c), r, c, {}))
  }

  /** Sizes, levels, looks, and what is hidden; of today's and of what was opened. */
  changeLines(
    now: Readonly<Record<string, RowProps>>,
    before: Readonly<Record<string, RowProps>>,
    hidden: ReadonlySet<number>,
    wasHidden: ReadonlySet<number>,
  ): void {
    const numbers = new Set([...Object.keys(now), ...Object.keys(before)].map(Number))
    for (const r of new Set([...numbers, ...hidden, ...wasHidden])) {
      const [a = {}, b = {}] = [before[r], now[r]]
      const [was, is] = [!!a.hidden || wasHidden.has(r), !!b.hidden || hidden.has(r)]
      if (sameValue(a, b) && was === is) continue
      const look = b.s && Object.keys(b.s).length ? this.context.looks().cell(b.s) : undefined
      this.rowAt(r).attributes = {
        ...(was !== is && { hidden: is }),
        ...((a.h !== b.h || a.auto !== b.auto) && {
          ht: b.h && pxToPt(b.h),
          customHeight: !!b.h && !b.auto,
        }),
        ...(a.lvl !== b.lvl && { outlineLevel: b.lvl }),
        ...(!sameValue(a.s, b.s) && { s: look, customFormat: look !== undefined }),
      }
    }
  }

  /** Rows that grow with large letters are as tall in the file, once one of their cells is written there. */
  growLines({ rows, grown }: SheetSnapshot): void {
    for (const r of grown) {
      const row = this.rows.get(r)
      if (row) row.attributes = { ...row.attributes, ht: pxToPt(rows[r].h!), customHeight: false }
    }
  }
}

const element = (attributes: Record<string, string>, content: string) => tag('c', attributes, content)
