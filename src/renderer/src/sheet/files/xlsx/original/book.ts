// A kept workbook with what was changed in it: each sheet by its cells and the elements beside them, and the workbook's
// own lists.

import {
  type Archive,
  attribute,
  type Carried,
  readContentTypes,
  smoothsLines,
  XML_HEAD,
} from '../../../../office'
import { utf8Part } from '../../../../office/xmlScanner'
import { absRef } from '../../../model/address'
import { nameOfKey } from '../../../model/names'
import { countedFrom, countsFromCell } from '../../../model/references'
import { DEFAULT_THEME, schemesOf } from '../../../model/theme'
import { formulasLost, type WrittenFile } from '../../losses'
import type { BookSnapshot, SheetSnapshot } from '../../snapshot'
import { CarriedParts } from '../carried'
import type { ChartReading } from '../charts'
import { colorReader } from '../colors'
import { first, flag, Parts } from '../parts'
import { readStrings } from '../strings'
import { readStyles } from '../styles'
import { DAYS_TO_1904 } from '../values'
import { WARNINGS } from '../warnings'
import { CONTENT_TYPES, type ExcelKind, formulasOf, planSheets, TOLD_ROWS } from '../write'
import { EXPLAINED_BY, explainCheckboxes } from '../write/checkboxes'
import { partType, SPREADSHEET } from '../write/context'
import type { PlannedSheet } from '../write/sheet'
import { StyleWriter } from '../write/styles'
import type { PatchContext } from './cells'
import { ChangedPackage } from './changedPackage'
import { renewChartCopies } from './chartCopies'
import { dynamicMark } from './dynamicMark'
import type { KeptFile } from './file'
import { MISSING } from './file'
import { type ChangedResult, followingFrom, type MeaningOf, readsBook } from './following'
import { moveParts } from './moves'
import { withOwnFormulas } from './ownFormulas'
import { overlaid } from './renewed'
import { withRowsOnly } from './rows'
import { SheetPatch } from './sheet'
import { showTab } from './shownTab'
import { FileStrings } from './strings'
import { FileLooks } from './styles'
import type { Then } from './then'
import { WorkbookPatch } from './workbook'
import { Unpatchable } from './xml'

/** What has no sound way, by the places of the sheets now. */
export interface Anew {
  sheets: Set<number>
  cells: Map<number, readonly string[]>
}

/** Bytes of a part that takes long to read. */
const LONG_SHEET = 2 ** 20

export class BookPatch {
  private readonly pack: ChangedPackage
  private readonly lost = new Set<string>()
  private readonly gone = new Set<string>()
  private readonly valuesOnly: string[] = []
  private sheets: readonly SheetPatch[] = []

  constructor(
    private readonly file: KeptFile,
    private readonly then: Then,
    private readonly now: BookSnapshot,
    private readonly kind: ExcelKind,
    private readonly carried: Carried,
    private readonly anew: Anew,
  ) {
    this.pack = new ChangedPackage(file.archive, `added${file.archive.names.length}-`)
  }

  /** Whether it is another file than the one that came. */
  get isChanged(): boolean {
    return this.pack.isChanged()
  }

  /** `tell` takes how much is done, from 0 to 1. */
  write(tell: (done: number) => void): void {
    const { file, then, now, pack, gone } = this
    this.changeKind()
    this.move()
    this.sheets = now.sheets.map((sheet, i) => new SheetPatch(sheet, i, file, then, this.anew))
    tell(0.5)
    const { sheets } = this
    const workbook = new WorkbookPatch(file, then, now)
    let parts = file.sheets.map(({ part }) => part)
    const hasChanges = then.hasMoved || workbook.isChanged || sheets.some(sheet => sheet.isChanged)
    if (hasChanges || this.lacksResults()) {
      const planned = planSheets(now, new Set(), [], this.last())
      const context = this.context(planned, done => tell(0.5 + 0.5 * done))
      const hasOtherValues =
        then.hasMoved || workbook.hasOtherNames || sheets.some(sheet => sheet.hasOtherValues)
      const results = sheets.flatMap((sheet, i) => sheet.otherResults(pack, planned[i], context.dayShift))
      const changed = results.length ? sheets.flatMap(sheet => sheet.changedPlaces()) : []
      const meaningOf = meaningsIn(now)
      const following = followingFrom(changed, results, meaningOf)
      for (const sheet of sheets) sheet.isFollowed(following)
      parts = sheets.map((sheet, i) => {
        try {
          return sheet.write(pack, planned[i], context, hasOtherValues, gone)
        } catch (error) {
          throw error instanceof Unpatchable ? new Unpatchable(error.message, i) : error
        }
      })
      if (hasOtherValues && !context.isUnfinished) {
        const formulas = sheets
          .flatMap((sheet, i) => sheet.outOfReach(pack, planned[i]))
          .filter(formula => readsBook(formula, meaningOf))
        const hasOtherSense =
          then.hasMoved || workbook.hasOtherNames || sheets.some(sheet => sheet.hasOtherSense)
        context.isUnfinished = formulas.length > 0 && (hasOtherSense || this.mayFollow(formulas, meaningOf))
      }
      workbook.write(
        pack,
        planned,
        parts,
        context,
        sheets.some(sheet => sheet.hasOtherAreas),
      )
      this.renewCharts(planned, context.dayShift)
      this.finishLists(context, sheets)
    }
    if (pack.names.some(name => pack.bytes(name) === MISSING)) throw new Unpatchable('a deleted picture')
    if (!pack.isChanged()) return
    const front = now.sheets.findIndex(({ id }) => id === now.props.front)
    const tab = workbook.hasOtherTabs ? front : file.sheets[front]?.tab
    if (front >= 0) showTab(pack, file.main, tab, parts, parts[front])
    if (pack.names.some(name => /^_xmlsignatures\//i.test(name))) {
      gone.add(WARNINGS.signature)
      pack.unrelate('', ({ kind }) => kind === 'origin')
    }
    const damaged = pack.damaged()
    if (damaged) throw new Error(`damaged ${damaged}`)
  }

  /** Some programs write formulas without their results, or errors for functions that they do not know. */
  private lacksResults(): boolean {
    const { now, pack, sheets } = this
    if (!now.sheets.some(({ results }) => results.length)) return false
    const planned = planSheets(now, new Set(), [], this.last())
    return sheets.some((sheet, i) => sheet.lacksResults(pack, planned[i]))
  }

  /** Whether one of them reads what the file has otherwise now. */
  private mayFollow(formulas: readonly ChangedResult[], meaningOf: MeaningOf) {
    const places = this.sheets.flatMap(sheet => sheet.otherValues())
    const { found, open } = followingFrom(places, formulas, meaningOf)
    return found.size + open.length > 0
  }

  finish(): WrittenFile {
    const { file, pack, lost, gone, valuesOnly } = this
    if (!pack.isChanged()) return { bytes: this.unchanged(), lost: [], gone: [...file.gone] }
    return {
      bytes: pack.finish(),
      lost: [...lost, ...formulasLost(valuesOnly)],
      gone: [...file.gone, ...gone],
    }
  }

  /** What is read before the file is written: of long sheets only the rows that are not the file's own bytes. */
  toRead(): { archive: Archive; rows: Map<number, ReadonlySet<number>> } {
    const { pack, then, sheets } = this
    const rows = new Map<number, ReadonlySet<number>>()
    const short = new Map<string, Uint8Array>()
    sheets.forEach(({ part, writtenRows, frame }, i) => {
      if (part && frame) {
        rows.set(i, new Set())
        short.set(part, frame)
        return
      }
      if (then.hasMoved || !part || pack.sizeOf(part) < LONG_SHEET) return
      const own = writtenRows ?? (pack.isChanged(part) ? undefined : new Set<number>())
      if (!own) return
      rows.set(i, own)
      short.set(part, withRowsOnly(utf8Part(pack, part), own))
    })
    return { archive: short.size ? overlaid(pack, short) : pack, rows }
  }

  private renewCharts(planned: readonly PlannedSheet[], dayShift: number): void {
    const { pack, sheets, now } = this
    const cells = new Map(
      planned.map(
        (each, i) => [each.name.toLowerCase(), sheets[i].drawnCells(pack, each, dayShift)] as const,
      ),
    )
    const names = Object.entries(now.props.names ?? {}).map(
      ([name, { ref }]) => [name.split('@', 1)[0].toLowerCase(), ref.replace(/^=/, '')] as const,
    )
    const defined = new Map(names)
    renewChartCopies(pack, {
      sheet: name => cells.get(name),
      defined: name => defined.get(name.toLowerCase()),
    })
  }

  private unchanged(): Uint8Array {
    const { original } = this.carried
    return this.file.archive.has('carried.json') ? this.pack.finish() : original!
  }

  /** Everything in the package follows its cells first; only then is it compared with today's workbook. */
  private move(): void {
    const { file, then, pack } = this
    const parts = file.sheets.map(({ part }) => part)
    const names = file.read.sheets.map(({ name = '' }) => name)
    if (then.moves.length)
      parts.forEach((part, i) => {
        const source = utf8Part(pack, part)
        const shifts = then.moves.filter(({ sheet }) => sheet === i).map(({ shift }) => shift)
        const own = withOwnFormulas(source, () => true, shifts)
        if (own !== source) pack.put(part, own)
      })
    for (const { sheet, shift } of then.moves)
      moveParts(pack, parts, { part: parts[sheet], tabs: { names, at: sheet }, shift })
    for (const renamed of then.renames) {
      moveParts(pack, parts, { part: parts[renamed.sheet], tabs: { names, at: renamed.sheet }, renamed })
    }
  }

  /** The type of the main part says whether it is a template, and whether it may have macros. */
  private changeKind(): void {
    const { file, kind, pack } = this
    const type = CONTENT_TYPES[kind]
    if (readContentTypes(file.archive)(file.main) !== type) pack.setType(file.main, type)
    if (kind === 'xlsm' || kind === 'xltm') return
    if (file.parts.related(file.main).some(each => each.kind === 'vbaProject')) {
      this.lost.add(WARNINGS.macros)
      pack.unrelate(file.main, each => each.kind === 'vbaProject')
    }
  }

  /** The highest number that a part or a table of the file has. */
  private last(): number {
    const { archive, parts } = this.file
    const inNames = archive.names.map(name => Number(/(\d{1,6})\.\w+$/.exec(name)?.[1] ?? 0))
    const tables = archive.names.filter(name => /\/tables\/[^/]+\.xml$/i.test(name))
    return Math.max(0, ...inNames, ...tables.map(name => Number(attribute(parts.tree(name), 'id')) || 0))
  }

  /**
   * That of the first sheet, so that new ones print as it does; empty where its page setup names none, which other programs
   * take for Letter. Without a page setup it follows the printer, and new ones have the paper that they have here.
   */
  private paper(): string | undefined {
    const { sheets, archive } = this.file
    const part = sheets.find(({ isChart }) => !isChart)?.part
    const end = part && new TextDecoder().decode(utf8Part(archive, part).slice(-100_000))
    const [setup] = /<(?:\w+:)?pageSetup\b[^>]*/.exec(end || '') ?? []
    return setup && (/\spaperSize="(\d+)"/.exec(setup)?.[1] ?? '')
  }

  private context(planned: ReturnType<typeof planSheets>, tell: (done: number) => void): PatchContext {
    const { file, now, pack, lost, gone, valuesOnly } = this
    const { parts, main } = file
    const workbook = parts.tree(main)
    const stringsPart = parts.partOf(main, 'sharedStrings', 'xl/sharedStrings.xml')
    let made: FileLooks | undefined
    const looks = () => {
      if (!made) {
        const part = this.stylesPart()
        const tree = new Parts(pack).tree(part)
        const theme = parts.tree(parts.partOf(main, 'theme', 'xl/theme/theme1.xml'))
        const color = colorReader(theme, tree)
        made = new FileLooks(pack.text(part)!, readStyles(tree, color), color)
      }
      return made
    }
    const keepsMacros = this.kind === 'xlsm' || this.kind === 'xltm'
    const count = planned.reduce((sum, { cells }) => sum + cells.rows.length, 0)
    let rows = 0
    return {
      onRow: () => ++rows % TOLD_ROWS === 0 && tell(rows / count),
      last: this.last(),
      gone,
      writer: pack,
      paper: this.paper(),
      styles: {
        cell: style => looks().cell(style),
        look: look => looks().look(look),
        table: id => looks().table(id),
      },
      strings: fileStrings(stringsPart ? parts.bytes(stringsPart) : undefined),
      formulas: formulasOf(now, planned, !!first(workbook, 'externalReferences')),
      media: new Map(),
      cellPictures: file.cellPictures,
      charts: [],
      fileName: name => planned.find(({ sheet }) => sheet.name === name)?.name ?? name,
      carried: CarriedParts.open(this.carried, keepsMacros),
      lost,
      valuesOnly,
      looks,
      madeLooks: () => made,
      hasStrings: !!stringsPart,
      dayShift: flag(first(workbook, 'workbookPr'), 'date1904') ? DAYS_TO_1904 : 0,
      reading: chartReading(now, this.file.archive),
      isUnfinished: flag(first(workbook, 'calcPr'), 'iterate'),
      dynamicMark: () => dynamicMark(pack, main),
    }
  }

  /** A file without looks gets a plain list of them first. */
  private stylesPart(): string {
    const { pack, file } = this
    const known = new Parts(pack).partOf(file.main, 'styles', 'xl/styles.xml')
    if (known) return known
    pack.addXml('xl/styles.xml', new StyleWriter().xml(), partType('styles'))
    pack.relate(file.main, 'styles', '/xl/styles.xml')
    return 'xl/styles.xml'
  }

  private finishLists({ madeLooks, strings, carried }: PatchContext, sheets: readonly SheetPatch[]): void {
    const { file, then, now, pack } = this
    const { parts, main } = file
    const styles = madeLooks()?.xml()
    if (styles && styles !== pack.text(this.stylesPart())) {
      pack.put(this.stylesPart(), styles)
      if (!parts.related(main).some(({ kind }) => EXPLAINED_BY.endsWith(kind)))
        explainCheckboxes(pack, main, styles)
    }
    const stringsPart = parts.partOf(main, 'sharedStrings', 'xl/sharedStrings.xml')
    const before = stringsPart ? parts.bytes(stringsPart) : new TextEncoder().encode(NO_STRINGS)
    const after = strings.bytes(before, texts => textsIn(now.sheets, texts))
    if (strings.hasLostLooks) this.gone.add(WARNINGS.runs)
    if (stringsPart && after !== before) pack.put(stringsPart, after)
    else if (after !== before) {
      pack.addPart('xl/sharedStrings.xml', after, partType('sharedStrings'))
      pack.relate(main, 'sharedStrings', '/xl/sharedStrings.xml')
    }
    carried?.putBack(pack)
    if (then.hasMoved || sheets.some(sheet => sheet.hasOtherFormulas))
      pack.unrelate(main, ({ kind }) => kind === 'calcChain')
  }
}

/** What defined names and tables stand for in formulas. */
function meaningsIn({ sheets, props }: BookSnapshot): MeaningOf {
  const meanings = new Map<string, { formula: string; counts?: boolean }>()
  const keyOf = (name: string, sheet = '') => `${sheet}!${name}`.toLowerCase()
  for (const { name, tables } of sheets)
    for (const table of tables) meanings.set(keyOf(table.name), { formula: absRef(name, table.range) })
  for (const [key, { ref, scope }] of Object.entries(props.names ?? {})) {
    const formula = ref.startsWith('=') ? ref : `=${ref}`
    const sheet = sheets.find(({ id }) => id === scope)?.name
    if (!scope || sheet !== undefined)
      meanings.set(keyOf(nameOfKey(key), sheet), { formula, counts: countsFromCell(formula) })
  }
  return (text, { sheet, r, c }) => {
    const name = text.split('[', 1)[0]
    const meaning = meanings.get(keyOf(name, sheet)) ?? meanings.get(keyOf(name))
    return meaning?.counts ? countedFrom(meaning.formula, r, c) : meaning?.formula
  }
}

function fileStrings(bytes: Uint8Array | undefined): FileStrings {
  const rich = new Set<number>()
  const texts: string[] = readStrings(bytes, number => rich.add(number))
  return new FileStrings(texts, rich)
}

function chartReading({ sheets, props }: BookSnapshot, file: Archive): ChartReading {
  const names = new Set(sheets.map(({ name }) => name.toLowerCase()))
  const defined = new Set(Object.keys(props.names ?? {}).map(key => key.split('@', 1)[0].toLowerCase()))
  const { accents } = schemesOf({ ...DEFAULT_THEME, ...props.theme }).colors
  return {
    known: { hasSheet: name => names.has(name), hasName: name => defined.has(name.toLowerCase()) },
    accents,
    isSmooth: smoothsLines(file),
  }
}

const NO_STRINGS = `${XML_HEAD}<sst xmlns="${SPREADSHEET}"/>`

/** Those of the texts that some cell has: its own, or the result of a formula, which may fill other cells too. */
function textsIn(sheets: readonly SheetSnapshot[], texts: ReadonlySet<string>): Set<string> {
  const found = new Set<string>()
  const note = (value: unknown) => {
    if (typeof value === 'string' && texts.has(value)) found.add(value)
  }
  for (const { records, results, spills } of sheets) {
    for (const { v, f } of records) if (!f) note(v)
    results.forEach(note)
    for (const { rows } of spills) rows.flat().forEach(note)
  }
  return found
}
