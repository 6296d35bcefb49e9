// One sheet of a kept workbook: its changed cells, and the elements beside them in which something changed.

import { attribute, elementsIn, isSameRecord, readRelationships, type XmlElement } from '../../../../office'
import { END, OPEN, utf8Part, XmlScanner } from '../../../../office/xmlScanner'
import { cellName, inRange, key, parseRange, unkey } from '../../../model/address'
import {
  type CellRange,
  type CellRecord,
  type CellValue,
  type ColProps,
  type CondRule,
  type EditRange,
  MAX_COLS,
  type RowProps,
  type ValidationRule,
} from '../../../model/records'
import { formattedText } from '../../../model/text/formats'
import { tag } from '../../markup'
import type { SheetSnapshot, StoredMaps, WrittenCell } from '../../snapshot'
import { NO_VALUE } from '../formulas'
import { withoutOtherBooks } from '../reach'
import { holdsDate } from '../styles'
import { planSheets } from '../write'
import { columnsXml, rowsXml } from '../write/cells'
import { areaName } from '../write/context'
import { placeDataTables } from '../write/dataTables'
import { addBackground, addDrawing } from '../write/drawing'
import { placeThreads } from '../write/notes'
import { addSheet, type PlannedSheet, plainElements, spreadBorders } from '../write/sheet'
import { PartElements } from './around'
import type { Anew } from './book'
import {
  type CellChanges,
  changesIn,
  inDaysOfFile,
  isAlmostStored,
  isOutOfReach,
  isStored,
  messageOf,
  type PatchContext,
  SheetCells,
} from './cells'
import type { ChangedPackage } from './changedPackage'
import type { DrawnCells } from './chartCopies'
import { changedColumns } from './columns'
import { beginsOtherwise, changeObjects } from './drawing'
import type { KeptFile } from './file'
import type { ChangedPlace, ChangedResult, Following } from './following'
import { changedLinks } from './links'
import { changeList, EDIT_RANGES, VALIDATIONS } from './lists'
import { lossesOf } from './losses'
import { changeNotes } from './notes'
import { withOwnFormulas } from './ownFormulas'
import { hasMore, type OldRows } from './renewed'
import {
  formulasOf,
  hasResult,
  patchedRows,
  type RowChange,
  type StoredResult,
  storedResults,
  storedValue,
} from './rows'
import { changeRules } from './rules'
import { changeTables } from './tables'
import { type ComparedField, comparedOf, otherFields, type Then } from './then'
import { Splice, Unpatchable } from './xml'

/**
 * The constructor drops `nowhere` fields, so `write` meets the other four kinds. `plain` fields
 * share one comparison in `withElements`, `element` fields have a branch of their own there or in
 * `write`, `part` fields alone do not make `withElements` run, and `anew` makes `write` throw
 * `Unpatchable`. `hides` is read by `drawnCells` and `isNamed` by `hasOtherAreas`.
 */
interface FieldRule {
  /**
   * Where a change of the field is written:
   * - `nowhere`: no file holds it;
   * - `plain`: in elements that differ, as today's writer makes them, only where the field does;
   * - `element`: in an element of its own beside the cells;
   * - `part`: among the rows, or in another part;
   * - `anew`: with the whole sheet.
   */
  in: 'nowhere' | 'plain' | 'element' | 'part' | 'anew'
  /** It may hide cells, which charts leave out. */
  hides?: true
  /** It has areas among the names of the workbook. */
  isNamed?: true
}

/**
 * The `Record` type asks for an entry for each `ComparedField`, so a field added to the comparison
 * does not compile until its place is decided here. A field may be written in one place and still
 * matter in another: `filter` is `plain`, yet a change of it also makes `changedTables` run with
 * the earlier plan.
 */
const FIELDS: Readonly<Record<ComparedField, FieldRule>> = {
  color: { in: 'plain' },
  rtl: { in: 'plain' },
  freezeRows: { in: 'plain' },
  freezeCols: { in: 'plain' },
  gridlines: { in: 'plain' },
  headings: { in: 'plain' },
  zoom: { in: 'plain' },
  filter: { in: 'plain', hides: true, isNamed: true },
  page: { in: 'plain', isNamed: true },
  validations: { in: 'element' },
  protect: { in: 'plain' },
  editRanges: { in: 'element' },
  codeName: { in: 'plain' },
  merges: { in: 'plain' },
  background: { in: 'element' },
  cond: { in: 'element' },
  style: { in: 'element' },
  cols: { in: 'element', hides: true },
  rows: { in: 'part', hides: true },
  tables: { in: 'part', hides: true, isNamed: true },
  comments: { in: 'part' },
  objects: { in: 'part' },
  advFilter: { in: 'nowhere' },
  hiding: { in: 'nowhere' }, // the rows themselves say that they are hidden
  dataTables: { in: 'nowhere' }, // their results stand in the cells
  scenarios: { in: 'nowhere' },
  inkHidden: { in: 'nowhere' },
  sheetViews: { in: 'nowhere' },
  typeIcons: { in: 'nowhere' },
  fileShapes: { in: 'anew' },
  colW: { in: 'anew' },
  rowH: { in: 'anew' },
}

/**
 * The constructor compares the sheet now with what was read, and `write` turns the differences
 * into a changed part. The order of calls matters: `isFollowed` has to come before `write`,
 * because `withCells` hands both of its sets to the test that decides which stored results stay.
 * `hasOtherFormulas`, `writtenRows`, `frame` and `otherValues` say something only after `write`,
 * and `drawnCells` also looks at what was written.
 */
export class SheetPatch {
  /** Its part; undefined for a sheet that the file does not have. */
  readonly part: string | undefined
  /**
   * Set by whichever way of writing is taken: true where all rows are made anew, otherwise as
   * `SheetCells` reports after all its changes.
   */
  hasOtherFormulas = false
  /** Those that are not the file's own bytes, with those that others take their formulas from. */
  writtenRows: ReadonlySet<number> | undefined
  /** The part without its rows, where those are written anew. */
  frame: Uint8Array | undefined
  /**
   * Index among the file's sheets, or -1 for a sheet that came from elsewhere. Looking up -1 gives
   * undefined, which leaves `part` undefined, too.
   */
  private readonly from: number
  private readonly isAnew: boolean
  /**
   * Undefined as well when the whole sheet is written anew, so that the two ways of writing all
   * rows never apply together.
   */
  private readonly oldRows: OldRows | undefined
  /**
   * Keys of cells to be written again although their contents may be the same; `withCells` passes
   * them to `renew`.
   */
  private readonly again: readonly string[]
  private readonly main: string
  private readonly isChart: boolean
  /**
   * Undefined exactly when the file has no part for the sheet. `write` then goes to `writeAnew`,
   * which is why the private methods behind that check may use `cells!` and `part!`.
   */
  private readonly cells: CellChanges | undefined
  private readonly fields: readonly ComparedField[]
  /**
   * Filled by the first call of `storedResults` and kept, so the part is scanned for results once,
   * whichever method asks first.
   */
  private stored: readonly StoredResult[] | undefined
  /**
   * Stays undefined until `withCells` has run, and for good where all rows or the whole sheet are
   * written anew. Readers have to allow for that.
   */
  private written: SheetCells | undefined
  private followed: ReadonlySet<string> = new Set()
  private unsteady: ReadonlySet<string> = new Set()

  constructor(
    private readonly sheet: SheetSnapshot,
    private readonly place: number,
    private readonly file: KeptFile,
    private readonly then: Then,
    anew: Anew,
  ) {
    this.isAnew = anew.sheets.has(place)
    this.again = anew.cells.get(place) ?? []
    this.from = sheet.fromFile?.sheet ?? -1
    this.part = file.sheets[this.from]?.part
    this.main = file.main
    this.isChart = !!file.sheets[this.from]?.isChart
    this.oldRows = this.isAnew ? undefined : file.renewed.get(this.from)
    const before = this.part ? then.cells(this.from) : undefined
    // Where all rows are renewed, `withMore` first narrows the cells, because plain contents are
    // written with the rows anyway and only what stands beside them needs a comparison.
    this.cells = before && changesIn(this.oldRows ? withMore(sheet, before) : sheet, before)
    const old = this.part ? then.fields(this.from) : null
    const fields = new Set(old ? otherFields(old, comparedOf(sheet)) : [])
    const objects = old?.objects as StoredMaps['objects']
    // An object can begin elsewhere than in the file although its own record is equal, so the
    // comparison of fields alone would miss it. Adding to a set keeps `objects` from being listed
    // twice.
    if (sheet.objects.some(object => beginsOtherwise(then, this.from, objects?.[object.id ?? ''], object)))
      fields.add('objects')
    this.fields = [...fields].filter(field => FIELDS[field].in !== 'nowhere')
  }

  /**
   * Results that differ from those of the file do not count here. `write` asks for them
   * separately, so a sheet that is not changed may still get a new part.
   */
  get isChanged(): boolean {
    const { cells, fields, isAnew, oldRows, again } = this
    return (
      !cells ||
      isAnew ||
      !!oldRows ||
      again.length > 0 ||
      !!(cells.cells.size || cells.links.size || cells.notes.size || cells.pictures || fields.length)
    )
  }

  /** Formulas elsewhere may come to something else. */
  get hasOtherValues(): boolean {
    // Narrower than `isChanged`: links, notes and pictures in cells do not count, but a change of
    // any compared field does, even one that no formula reads.
    return !this.cells || !!this.oldRows || this.cells.cells.size > 0 || this.fields.length > 0
  }

  /** Print areas and titles, and filters, stand among the names of the workbook. */
  get hasOtherAreas(): boolean {
    return !this.part || this.fields.some(field => FIELDS[field].isNamed)
  }

  /** Gives the name of its part. */
  write(
    pack: ChangedPackage,
    planned: PlannedSheet,
    context: PatchContext,
    hasOtherValues: boolean,
    gone: Set<string>,
  ): string {
    const { part, cells } = this
    if (!part || !cells || this.isAnew) return this.writeAnew(pack, planned, context, gone)
    // A sheet with results goes on even when nothing in it changed, since a change on another
    // sheet may have given its formulas other values. The same holds where something has moved.
    if (!this.isChanged && !this.sheet.results.length && !this.then.hasMoved) return part
    // Checked before this method changes anything in the package, so the exception leaves no
    // half-written sheet behind from here.
    const strange = this.fields.find(field => FIELDS[field].in === 'anew')
    if (strange) throw new Unpatchable(strange)
    const source = utf8Part(pack, part)
    const rows = this.oldRows && this.rowsAnew(planned, context)
    // `withCells` has to run before the condition below: it sets `written`, by which `widened`
    // limits itself to columns with new results. Without that, all narrow columns would count as
    // widened. Renewed rows skip it and are put in at the end, so the elements are first changed
    // around the old ones.
    let bytes = rows ? source : this.withCells(source, planned, context, hasOtherValues)
    const tables = this.changedTables(pack, planned, context)
    const boxes = this.changedNotes(pack, planned, context, gone)
    const drawing = this.changedObjects(pack, planned, context)
    if (
      tables !== null ||
      boxes ||
      drawing ||
      cells.links.size ||
      this.widened.length ||
      this.fields.some(field => FIELDS[field].in !== 'part')
    )
      bytes = this.withElements(bytes, planned, context, around => {
        // `null` means that the list of tables stays as it is, while an empty string means that no
        // table is left and the element goes. A plain test for truth would mix up the two.
        if (tables !== null) around.change('tableParts', () => (tables ? [tables] : []))
        if (drawing) around.change('drawing', () => [drawing])
        if (boxes) around.change('legacyDrawing', () => [boxes])
        if (cells.links.size)
          around.change('hyperlinks', ([list]) => changedLinks(pack, part, list, cells.links))
        if (this.fields.includes('background'))
          around.change('picture', ([old]) => this.changedBackground(pack, old, context))
      })
    // The frame is kept before the new rows go in, while the part still holds its old ones; the
    // elements around them are already the changed ones.
    if (rows) {
      this.frame = bytes
      const around = new PartElements(bytes)
      const { cells } = planned
      // The area starts at the first cell and its ends are inclusive, hence one less than the
      // counts: 3 rows with a width of 4 give `bottom` 2 and `right` 3. A width of 0 is held at
      // column 0.
      const used = { top: 0, left: 0, bottom: cells.rows.length - 1, right: Math.max(0, cells.width - 1) }
      around.change('dimension', () => [tag('dimension', { ref: areaName(used) })])
      around.change('sheetData', () => [rows])
      bytes = around.finish()
    }
    // Compares the arrays themselves, not their contents. `withCells` hands back `source` when it
    // has no row to change, and then the part is left as it was.
    if (bytes === source) return part
    pack.put(part, bytes)
    return part
  }

  /** The whole sheet as today's writer makes it, in the place of its part. */
  private writeAnew(
    pack: ChangedPackage,
    planned: PlannedSheet,
    context: PatchContext,
    gone: Set<string>,
  ): string {
    // Counting on from `context.last` by the place of the sheet gives each place its own number:
    // with `last` 3, the sheet at place 1 gets 5. The name uses it only where there is no part
    // yet.
    const number = context.last + this.place + 1
    const name = this.part ?? `xl/worksheets/sheet${number}.xml`
    if (this.part) {
      // Everything that needs the old part comes first: the losses and the stored results are read
      // before its relationships are cut and `addSheet` writes in its place.
      for (const loss of lossesOf(pack, this.part)) gone.add(loss)
      for (const result of this.storedResults(utf8Part(pack, this.part), planned)) {
        // A place is one number, the row times `MAX_COLS` plus the column. Division and remainder
        // undo that: `2 * MAX_COLS + 5` is row 2, column 5, both counted from 0.
        const [r, c] = [Math.floor(result.place / MAX_COLS), result.place % MAX_COLS]
        if (isOutOfReach(planned.cells.rows[r]?.[c] ?? { value: null }, result))
          context.valuesOnly.push(`${planned.sheet.name}!${cellName(r, c)}`)
      }
      // All relationships of the old part go, because the sheet is made as a new one and adds
      // those that it needs.
      pack.unrelate(this.part, () => true)
      // A tab that was a chart becomes a sheet that holds it.
      if (this.isChart) pack.setKind(this.main, this.part, 'worksheet')
    }
    this.hasOtherFormulas = true
    // Has to come before `addSheet`, which writes the planned cells as they stand at that moment.
    countDaysAsFile(planned, context)
    addSheet(planned, { number, name }, false, context)
    return name
  }

  /** All rows as today's writer makes them. */
  private rowsAnew(planned: PlannedSheet, context: PatchContext): string {
    const { sheet, cells, tables } = planned
    this.hasOtherFormulas = true
    // The old rows go as a whole, so the texts that they used are noted as left behind.
    for (const text of this.oldRows!.texts) context.strings.left.add(text)
    countDaysAsFile(planned, context)
    spreadBorders(sheet, cells)
    const xml = rowsXml(sheet, cells, tables, context)
    // `cm` gives the number of a cell's metadata in the workbook. The row writer puts 1, which in
    // a kept file may be another entry, so the number from `dynamicMark` takes its place. That is
    // asked for only when some cell has the mark.
    return xml.includes(' cm="1"') ? xml.replaceAll(' cm="1"', ` cm="${context.dynamicMark()}"`) : xml
  }

  private withCells(
    source: Uint8Array,
    planned: PlannedSheet,
    context: PatchContext,
    hasOtherValues: boolean,
  ): Uint8Array {
    const { sheet, then, from, fields } = this
    const cells = new SheetCells(planned, context)
    const tables = placeDataTables(sheet, planned.cells)
    // The changes of the user go in first, because later steps build on them: `hasChanged` below
    // finds shared formulas whose first cell was changed, and `follow` comes after all cells with
    // a reason of their own to be written.
    cells.change(this.cells!.cells)
    cells.uncover(this.otherMerges())
    for (const k of this.again) cells.renew(...unkey(k))
    if (fields.includes('tables') || then.hasMoved) cells.entitle()
    const results = this.storedResults(source, planned)
    cells.nameMoved(this.cells!.cells, results)
    cells.fill([...sheet.spills.map(({ range }) => range), ...tables], results)
    // The others keep their formula when the cell changes that had it for all.
    const lost = new Set(
      results.flatMap(({ shared, isFirst, place }) =>
        shared !== undefined && isFirst && cells.hasChanged(place) ? [shared] : [],
      ),
    )
    // Must be done on the bytes before `patchedRows` replaces the first cell, since the formula
    // text of the whole group stands only there. If A1 holds the shared formula for A1:A3 and
    // changes, A2 and A3 get their own first.
    const own = lost.size ? withOwnFormulas(source, shared => lost.has(shared)) : source
    cells.follow(results, this.staysStored(hasOtherValues))
    // Rows that the filter hid when the file was read. On a sheet where nothing changed or moved
    // they are not asked for, so its rows are not touched on their account.
    const wasHidden = this.isChanged || then.hasMoved ? then.filteredRead(from) : undefined
    if (fields.includes('rows') || wasHidden || (sheet.filter && this.isChanged)) {
      const before = then.fields(from).rows as Record<string, RowProps>
      const now = comparedOf(sheet).rows as Record<string, RowProps>
      cells.changeLines(now, before, new Set(sheet.filtered), new Set(wasHidden))
    }
    cells.growLines(sheet)
    this.hasOtherFormulas = cells.hasOtherFormulas
    // Takes in the rows where a formula for others begins, and all rows of a group that lost its
    // first cell. The dash stands in for a cell without a shared formula, so that the lookup has a
    // string.
    const first = results.flatMap(({ isFirst, shared, place }) =>
      isFirst || lost.has(shared ?? '-') ? [Math.floor(place / MAX_COLS)] : [],
    )
    this.writtenRows = new Set([...cells.rows.keys(), ...first])
    this.written = cells
    // With no row to change, the source itself comes back, which lets `write` see that the part is
    // the same.
    return cells.rows.size ? withDimension(patchedRows(own, cells.rows), cells.rows) : source
  }

  /** With the formulas of cells that have none here. */
  private storedResults(source: Uint8Array, { cells: { rows } }: PlannedSheet): readonly StoredResult[] {
    // The callback tells the scan at which places the planned sheet has no usable formula: none at
    // all, or `NO_VALUE`. As the list is kept, the answers of the first planned sheet given hold
    // for later calls.
    this.stored ??= storedResults(source, place => {
      const f = rows[Math.floor(place / MAX_COLS)]?.[place % MAX_COLS]?.f
      return !f || f === NO_VALUE
    })
    return this.stored
  }

  /** Cells with other contents, for those that read them. */
  changedPlaces(): ChangedPlace[] {
    const sheet = this.sheet.name.toLowerCase()
    const { height = 0, width = 0 } = this.oldRows ?? {}
    // Renewed rows count as changed throughout, so every place of the old area is listed, row by
    // row: with a width of 3, index 4 is row 1, column 1. An empty area has length 0, so nothing
    // is divided by a width of 0.
    const old = Array.from({ length: height * width }, (_, i) => [Math.floor(i / width), i % width] as const)
    const changed = this.oldRows ? this.sheet.keys : [...(this.cells?.cells.keys() ?? [])]
    return [...old, ...changed.map(unkey)].map(([r, c]) => ({ sheet, r, c }))
  }

  /** Results that are not those of the file. */
  otherResults(pack: ChangedPackage, planned: PlannedSheet, dayShift: number): ChangedResult[] {
    const { part, sheet } = this
    if (!part || !sheet.results.length) return []
    const name = sheet.name.toLowerCase()
    return this.storedResults(utf8Part(pack, part), planned).flatMap(result => {
      const [r, c] = [Math.floor(result.place / MAX_COLS), result.place % MAX_COLS]
      const cell = planned.cells.rows[r]?.[c]
      // Left out are places without a planned cell and results that agree with the file.
      if (!cell || isStored(cell.value, result)) return []
      // A result in the file beside an unknown name here suggests that only this program cannot
      // calculate the formula, so the difference is marked as doubtful. An error in the file does
      // not count as such a result.
      const isUnknown = messageOf(cell.value) === UNKNOWN && hasResult(result) && result.type !== 'e'
      // Formulas about days come to other numbers where those are counted from 1904.
      const isDoubtful = !!dayShift || isUnknown || isOutOfReach(cell, result)
      // What an array formula fills follows from that formula, which stands elsewhere.
      return [{ sheet: name, r, c, f: cell.f ?? '=INDIRECT()', isDoubtful }]
    })
  }

  /** Whether the file has nothing, or an error, where a formula has a value here. */
  lacksResults(pack: ChangedPackage, planned: PlannedSheet): boolean {
    const { part, sheet } = this
    if (!part || !sheet.results.length) return false
    return this.storedResults(utf8Part(pack, part), planned).some(result => {
      const cell = planned.cells.rows[Math.floor(result.place / MAX_COLS)]?.[result.place % MAX_COLS]
      // Skipped are cells without a formula, those that an array formula fills from elsewhere, and
      // formulas that are not calculated here.
      if (!cell?.f || result.isPart || isOutOfReach(cell, result)) return false
      // Errors and `null` both have the type `object`, so this leaves numbers, booleans and texts
      // that are not empty.
      const hasValue = typeof cell.value !== 'object' && cell.value !== ''
      return hasValue && (!hasResult(result) || result.type === 'e')
    })
  }

  /** Formulas of the file that are not calculated here, and have the result that they came with. */
  outOfReach(pack: ChangedPackage, planned: PlannedSheet): ChangedResult[] {
    const { part, sheet, cells } = this
    if (!part || !cells || this.isAnew || this.oldRows) return []
    const results = this.storedResults(utf8Part(pack, part), planned)
    // Built from the whole list, because a cell in a shared group may have its formula only
    // through another cell.
    const formulaOf = formulasOf(results)
    return results.flatMap(result => {
      const [r, c] = [Math.floor(result.place / MAX_COLS), result.place % MAX_COLS]
      const cell = planned.cells.rows[r]?.[c] ?? { value: null }
      // A cell that the user changed no longer has the result that it came with, so it is left out
      // even where its formula is out of reach.
      if (!isOutOfReach(cell, result) || cells.cells.has(key(r, c))) return []
      const f = withoutOtherBooks(formulaOf(result) ?? '=INDIRECT()')
      return [{ sheet: sheet.name.toLowerCase(), r, c, f }]
    })
  }

  /** Columns that are wider for results which the file gets anew: for all others they are as wide as they came. */
  private get widened(): string[] {
    // Before `withCells` has run, or where it does not run, there is no list of new results, and
    // all narrow columns count.
    const changed = this.written && new Set(this.written.otherValues.map(({ c }) => String(c)))
    return Object.keys(this.sheet.narrow).filter(c => !changed || changed.has(c))
  }

  /** Where the file has another value now. */
  otherValues(): ChangedPlace[] {
    const sheet = this.sheet.name.toLowerCase()
    return (this.written?.otherValues ?? []).map(at => ({ sheet, ...at }))
  }

  /** Formulas may read other cells than before, or leave out others, though their texts are the same. */
  get hasOtherSense(): boolean {
    return this.isAnew || !!this.oldRows || this.fields.includes('tables')
  }

  /**
   * Sheet names are compared in lower case, as `changedPlaces` and `otherResults` give them.
   * Results on other sheets are passed over. Without this call both sets are empty, and
   * `staysStored` then keeps just the results that almost agree with the file.
   */
  isFollowed({ found, unsteady }: Following): void {
    const name = this.sheet.name.toLowerCase()
    const keysOf = (results: ReadonlySet<ChangedResult>) =>
      new Set([...results].flatMap(({ sheet, r, c }) => (sheet === name ? [key(r, c)] : [])))
    this.followed = keysOf(found)
    this.unsteady = keysOf(unsteady)
  }

  /** Whether the file keeps a result that is another here: no change led to that. */
  private staysStored(hasOtherValues: boolean) {
    // The tests run from strong to weak. A result that no change led to and that almost agrees
    // stays. One that differs and is not unsteady is replaced. For an unsteady one, a missing
    // result stays missing unless there is a real value here; a followed one is replaced; and with
    // no changed values anywhere the file's result stays.
    const { then, from, followed, unsteady } = this
    return (result: StoredResult, { value }: WrittenCell) => {
      const [r, c] = [Math.floor(result.place / MAX_COLS), result.place % MAX_COLS]
      const k = key(r, c)
      if (!followed.has(k) && isAlmostStored(value, result)) return true
      if (!unsteady.has(k)) return false
      if (!hasResult(result)) return typeof value === 'object'
      if (followed.has(k)) return false
      if (!hasOtherValues) return true
      // Last case: values changed somewhere, but not in a way that leads here. The file's result
      // stays only if the value gives the same message as when the file was read, so a formula
      // that has since turned into an error is not kept at its old result.
      const before = then.valueRead(from, r, c)
      return before !== undefined && messageOf(before) === messageOf(value)
    }
  }

  /** As charts draw them: what the file has otherwise than this program stays so in their copies, too. */
  drawnCells(pack: ChangedPackage, planned: PlannedSheet, dayShift: number): DrawnCells {
    const { sheet, cells } = planned
    const { part, then, from, isAnew } = this
    // Charts leave out what is hidden.
    const hasOtherLines = this.fields.some(field => FIELDS[field].hides)
    const isWritten = !part || isAnew || !!this.oldRows
    const isOther = isWritten || hasOtherLines || then.moves.some(each => each.sheet === from)
    const filtered = new Set(sheet.filtered)
    let results: Map<number, StoredResult> | undefined
    const value = (r: number, c: number): CellValue => {
      const cell = cells.rows[r]?.[c]
      // What was written anew has the file's days already.
      if (isWritten) return cell?.value ?? null
      // Cells without a formula, and those written by this patch, are given as the file now has
      // them, counted in its days. For other formulas the file's own result is looked up, and wins
      // where it differs.
      if (!cell?.f || this.written?.rows.get(r)?.cells.has(c))
        return cell ? inDaysOfFile(cell, dayShift).value : null
      results ??= new Map(this.storedResults(utf8Part(pack, part), planned).map(each => [each.place, each]))
      const own = results.get(r * MAX_COLS + c)
      return own && !isStored(cell.value, own) ? storedValue(own) : cell.value
    }
    // `value` counts days as the file does, but the formats count as this program does, so the
    // shift is added back for dates: with a `dayShift` of 1462, a 100 is shown as day 1562. Other
    // numbers stay as they are.
    const shownValue = (r: number, c: number): CellValue => {
      const [number, fmt] = [value(r, c), cells.rows[r]?.[c]?.s?.fmt]
      return typeof number === 'number' && holdsDate(fmt ?? '') ? number + dayShift : number
    }
    return {
      hasChanged: range =>
        isOther ||
        [...(this.written?.rows ?? [])].some(
          ([r, row]) =>
            r >= range.top && r <= range.bottom && [...row.cells.keys()].some(c => inRange(range, r, c)),
        ),
      value,
      text: (r, c) => formattedText(shownValue(r, c), cells.rows[r]?.[c]?.s?.fmt),
      isHidden: (r, c) => !!sheet.rows[r]?.hidden || filtered.has(r) || !!sheet.cols[c]?.hidden,
    }
  }

  /** Merged areas that are gone, whose other cells the file may still hold, and those whose borders are others. */
  private otherMerges(): CellRange[] {
    const { cells, sheet, then, from, fields } = this
    const changed = [...cells!.cells].map(([k]) => unkey(k))
    // A merged area is taken up when its first cell changed and the borders of that cell are not
    // those of the sheet's record. Comparing as JSON turns a missing border into `null` on both
    // sides, so two missing ones are equal.
    const recoloured = sheet.merges.filter(
      range =>
        changed.some(([r, c]) => r === range.top && c === range.left) &&
        JSON.stringify(bordersOf(cells!.cells.get(`${range.top},${range.left}`))) !==
          JSON.stringify(bordersOf(sheet.records[sheet.keys.indexOf(`${range.top},${range.left}`)])),
    )
    if (!fields.includes('merges')) return recoloured
    const now = new Set(sheet.merges.map(areaName))
    const before = Object.entries(
      then.fields(from).merges as Record<string, { bottom: number; right: number }>,
    )
    // The earlier areas are stored under their first cell with only `bottom` and `right`, so the
    // key supplies the rest. Whole names are compared: an area that went from A1:B2 to A1:C3
    // counts as gone in its old extent.
    const gone = before.flatMap(([k, span]) => {
      const [top, left] = unkey(k)
      const range = { top, left, ...span }
      return now.has(areaName(range)) ? [] : [range]
    })
    return [...recoloured, ...gone]
  }

  /** Their list among the elements of the sheet, where it is another. */
  private changedTables(pack: ChangedPackage, planned: PlannedSheet, context: PatchContext): string | null {
    const { sheet, then, from, fields } = this
    const [read, now] = [then.tablesRead(from), sheet.stored?.tables ?? {}]
    const hasOthers = fields.includes('tables') || fields.includes('filter')
    // The top row of a table holds the names of its columns, which the table's own part repeats,
    // so a changed cell there makes the tables change, too.
    const isTitle = ([k]: [string, unknown]) => {
      const [r, c] = unkey(k)
      return sheet.tables.some(({ range }) => range.top === r && inRange(range, r, c))
    }
    if (!hasOthers && !then.hasMoved && !this.oldRows && ![...this.cells!.cells].some(isTitle)) return null
    if (!Object.keys(read).length && !Object.keys(now).length) return null
    // Planning the earlier sheet again is work that is needed only when tables or the filter
    // differ; otherwise the tables get no earlier plan.
    const before = hasOthers ? this.plannedThen() : undefined
    return changeTables(pack, { part: this.part!, read, now, planned, before }, context)
  }

  /** Gives the element that names their boxes, where it is new. */
  private changedNotes(
    pack: ChangedPackage,
    { cells }: PlannedSheet,
    context: PatchContext,
    gone: Set<string>,
  ): string | null {
    const { sheet, then, from, fields, place } = this
    // A copy, since the comments below add to it, and `isChanged` still reads the size of the
    // original.
    const changed = new Map(this.cells!.notes)
    if (fields.includes('comments')) {
      const before = then.fields(from).comments as SheetSnapshot['comments']
      // Has to come before the loop, which reads the notes of the planned cells that this fills
      // in.
      placeThreads(sheet, cells)
      // Keys from both sides, so that removed comments are found as well as new ones. For a
      // removed one the note may be undefined, and the key is set all the same so that
      // `changeNotes` hears of it.
      for (const k of new Set([...Object.keys(before), ...Object.keys(sheet.comments)])) {
        if (isSameRecord(before[k], sheet.comments[k])) continue
        const [r, c] = unkey(k)
        changed.set(k, cells.rows[r]?.[c]?.note)
      }
    }
    return changed.size ? changeNotes(pack, this.part!, changed, context.last + place + 1, gone) : null
  }

  /** Gives the element that names the drawing, where the sheet had none. */
  private changedObjects(pack: ChangedPackage, planned: PlannedSheet, context: PatchContext): string {
    const { sheet, then, from, fields, file, place } = this
    // A picture in a cell stands over it in a file.
    if (!fields.includes('objects') && !this.cells!.pictures) return ''
    const part = this.part!
    // A sheet with a drawing has it changed in place, and no new element is needed, hence the
    // empty string at the end. Only a sheet without one gets a new drawing and an element that
    // names it.
    const drawing = [...readRelationships(pack, part).values()].find(({ kind }) => kind === 'drawing')?.target
    if (!drawing) return addDrawing(sheet, { number: context.last + place + 1, name: part }, context)
    const before = (then.fields(from).objects ?? {}) as NonNullable<StoredMaps['objects']>
    const objects = { from, before, now: sheet.stored?.objects ?? {}, planned }
    changeObjects(pack, drawing, file.anchors, objects, then, context)
    return ''
  }

  private changedBackground(
    pack: ChangedPackage,
    old: XmlElement | undefined,
    context: PatchContext,
  ): (XmlElement | string)[] {
    const { sheet, place } = this
    const next = addBackground(sheet, { number: context.last + place + 1, name: this.part! }, context)
    // No new element although the sheet has a background: the old element stays, with its
    // relationship. Only when there is a new one, or no background at all, is the old relationship
    // cut.
    if (!next && sheet.background) return old ? [old] : []
    if (old) pack.unrelate(this.part!, ({ id }) => id === attribute(old, 'id'))
    return next ? [next] : []
  }

  private plannedThen(): PlannedSheet {
    return planSheets(this.then.snapshot, new Set(), [])[this.from]
  }

  private withElements(
    bytes: Uint8Array,
    planned: PlannedSheet,
    context: PatchContext,
    changeParts: (around: PartElements) => void,
  ): Uint8Array {
    const { sheet, then, from, fields } = this
    const around = new PartElements(bytes)
    changeParts(around)
    if (fields.some(field => FIELDS[field].in === 'plain')) {
      // Both states go through the same writer, so what differs between them comes from a change
      // of the sheet and not from how the file was written. Validations and editable ranges are
      // left out because `changeList` handles them below.
      const [was, is] = [this.plannedThen(), planned].map(each => plainElements(each, false, context))
      for (const name of Object.keys(is) as (keyof typeof is)[])
        if (name !== 'validations' && name !== 'editRanges') around.merge(was[name], is[name])
    }
    // After the merge above, so that the selections are held against the new panes.
    if (fields.includes('freezeRows') || fields.includes('freezeCols'))
      around.change('sheetViews', views => views.map(withOwnSelections))
    if (fields.includes('style')) around.change('cols', () => [columnsXml(sheet, context)])
    else if (fields.includes('cols') || this.widened.length) {
      const was = then.fields(from).cols as Record<string, ColProps>
      const wider = this.widened.map(c => [c, sheet.cols[c]] as const)
      // Later entries win: columns widened for new results take their present properties, in place
      // of those that the comparison gives.
      const is = { ...comparedOf(sheet).cols, ...Object.fromEntries(wider) }
      around.change('cols', ([cols]) => {
        const children = changedColumns(cols, was, is, context.styles.cell)
        // Columns without any entry must not leave an empty `cols` behind, so the element is
        // dropped. Where there was none, `COLS` is the start of a new one.
        return children.length ? [{ ...(cols ?? COLS), children }] : []
      })
    }
    if (fields.includes('validations')) {
      const was = (then.fields(from).validations ?? []) as ValidationRule[]
      changeList(around, VALIDATIONS, was, sheet.validations ?? [], context)
    }
    if (fields.includes('editRanges')) {
      const was = (then.fields(from).editRanges ?? []) as EditRange[]
      changeList(around, EDIT_RANGES, was, sheet.editRanges ?? [], context)
    }
    if (fields.includes('cond'))
      changeRules(around, (then.fields(from).cond ?? []) as CondRule[], sheet.cond ?? [], context)
    return around.finish()
  }
}

/** A selection is gone with the part of the window that it was in. */
function withOwnSelections(views: XmlElement): XmlElement {
  const fitted = (view: XmlElement): XmlElement => {
    const pane = elementsIn(view).find(({ local }) => local === 'pane')
    // A missing pane or split becomes no number above 0 and so counts as not split. With only
    // `ySplit` set, selections in `bottomLeft` stay, while `topRight` and `bottomRight` go. One in
    // `topLeft`, or without a pane, stays in any case.
    const [hasRight, hasBottom] = ['xSplit', 'ySplit'].map(name => Number(attribute(pane, name)) > 0)
    const isThere = (name: string) =>
      (hasRight || !name.endsWith('Right')) && (hasBottom || !name.startsWith('bottom'))
    const children = view.children.filter(
      child => typeof child === 'string' || child.local !== 'selection' || isThere(attribute(child, 'pane')),
    )
    return { ...view, children }
  }
  return { ...views, children: elementsIn(views).map(fitted) }
}

/** Only those of its cells beside which something stands, or did. */
function withMore(sheet: SheetSnapshot, before: Readonly<Record<string, CellRecord>>): SheetSnapshot {
  const keys: string[] = []
  const records: CellRecord[] = []
  sheet.keys.forEach((k, i) => {
    // A cell that had a record before is kept even if nothing stands beside it now, or the
    // comparison would not see that a link or note was removed.
    if (!hasMore(sheet.records[i]) && !before[k]) return
    keys.push(k)
    records.push(sheet.records[i])
  })
  return { ...sheet, keys, records }
}

/**
 * Replaces the cells in the planned rows themselves, so it should run once for a planned sheet.
 * `drawnCells` relies on it: for sheets written anew it takes the values as they stand. Rows may
 * be missing, and a shift of 0 leaves everything alone.
 */
function countDaysAsFile({ cells }: PlannedSheet, { dayShift }: PatchContext): void {
  if (!dayShift) return
  for (const row of cells.rows)
    row?.forEach((cell, c) => {
      row[c] = inDaysOfFile(cell, dayShift)
    })
}

/** What a formula comes to that names something unknown. */
const UNKNOWN = '#NAME?'

/**
 * Shared by all sheets without such an element, so it is spread into a new object and not changed
 * itself.
 */
const COLS: XmlElement = { name: 'cols', local: 'cols', attributes: {}, children: [] }

const bordersOf = (record: CellRecord | undefined) => {
  const { bl, br, bt, bb } = record?.s ?? {}
  return [bl, br, bt, bb]
}

/** Some programs read no further than the area that the sheet names. */
function withDimension(bytes: Uint8Array, changes: ReadonlyMap<number, RowChange>): Uint8Array {
  const scanner = new XmlScanner(bytes)
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    // Depth 2 is a direct child of the root element. An element of the same name further down is
    // not meant.
    if (token !== OPEN || scanner.depth !== 2) continue
    // The dimension stands before the rows in a sheet, so reaching these means that there is none,
    // and the scan need not go through all cells.
    if (scanner.name === 'sheetData') return bytes
    if (scanner.name !== 'dimension') continue
    const ref = scanner.attribute('ref') ?? ''
    const range = parseRange(ref)
    if (!range) return bytes
    // A copy that only grows, while the original is kept for the comparison below. With A1:C5 and
    // a change in row 6, column 4, both counted from 0, it becomes A1:E7. Cells that were emptied
    // never make it smaller.
    const wide = { ...range }
    for (const [r, { cells }] of changes) {
      for (const c of cells.keys()) {
        if (inRange(wide, r, c)) continue
        wide.top = Math.min(wide.top, r)
        wide.left = Math.min(wide.left, c)
        wide.bottom = Math.max(wide.bottom, r)
        wide.right = Math.max(wide.right, c)
      }
    }
    if (areaName(wide) === areaName(range)) return bytes
    const part = new Splice(bytes)
    const head = part.text(scanner.tagStart, scanner.at)
    // Only the quoted area inside the tag is exchanged, so its other attributes and spaces stay as
    // they came.
    part.replace(scanner.tagStart, scanner.at, head.replace(`"${ref}"`, `"${areaName(wide)}"`))
    return part.finish()
  }
  return bytes
}
