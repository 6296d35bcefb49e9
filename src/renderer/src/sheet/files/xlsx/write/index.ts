// XLSX files: a snapshot written as the package of a workbook, macro workbook or template.

import { type Carried, escapeXml, PACKAGE_ROOT, PackageWriter, RELATIONSHIP_TYPES } from '../../../../office'
import { THEME_TYPE, themeXml } from '../../../../themes/themePart'
import { cellRef, quoted } from '../../../model/address'
import { isEnglish } from '../../../model/text/formats'
import { DEFAULT_THEME, schemesOf } from '../../../model/theme'
import { formulasLost, LOSSES, type WrittenFile } from '../../losses'
import { Numbered, tag, tagIfAny } from '../../markup'
import { fileSheetNames, renaming } from '../../sheetNames'
import { type BookSnapshot, CellRows } from '../../snapshot'
import { CarriedParts } from '../carried'
import { intersectionsOf } from '../names'
import { WARNINGS } from '../warnings'
import { explainCheckboxes } from './checkboxes'
import { type BookContext, type PartWriter, partType, SPREADSHEET } from './context'
import { FormulaWriter } from './formulas'
import { textXml } from './notes'
import { printNames } from './page'
import { addProperties } from './properties'
import { bookProtectionXml } from './protection'
import { addSheet, ownFilter, type PlannedSheet } from './sheet'
import { StyleWriter } from './styles'
import { bakeTables, type FileTable, planTables } from './tables'

/** Only a macro workbook or template takes back the macros that it came with. */
export const CONTENT_TYPES = {
  xlsx: partType('sheet.main'),
  xlsm: 'application/vnd.ms-excel.sheet.macroEnabled.main+xml',
  xltx: partType('template.main'),
  xltm: 'application/vnd.ms-excel.template.macroEnabled.main+xml',
}
export type ExcelKind = keyof typeof CONTENT_TYPES

const WORKBOOK = 'xl/workbook.xml'
/** After so many it is told how much is written. */
export const TOLD_ROWS = 4096

/** What cm="1" on a cell points to: its array formula fills as many cells as it has values. */
export const DYNAMIC_ARRAYS =
  `<metadata xmlns="${SPREADSHEET}" xmlns:xda="http://schemas.microsoft.com/office/spreadsheetml/2017/dynamicarray">` +
  '<metadataTypes count="1"><metadataType name="XLDAPR" minSupportedVersion="120000" copy="1" pasteAll="1" ' +
  'pasteValues="1" merge="1" splitFirst="1" rowColShift="1" clearFormats="1" clearComments="1" assign="1" ' +
  'coerce="1" cellMeta="1"/></metadataTypes><futureMetadata name="XLDAPR" count="1"><bk><extLst>' +
  '<ext uri="{bdbb8cdc-fa1e-496e-a857-3c3f30c029c3}"><xda:dynamicArrayProperties fDynamic="1" fCollapsed="0"/></ext>' +
  '</extLst></bk></futureMetadata><cellMetadata count="1"><bk><rc t="1" v="0"/></bk></cellMetadata></metadata>'

/**
 * The order matters: sheets are planned first, because formulas need the names and tables of the
 * whole book. Writing the sheets then fills the styles, strings, media and charts, so the parts
 * that list those come after. `lost` and `valuesOnly` gather along the way what the file cannot
 * hold.
 */
export function writeXlsx(
  book: BookSnapshot,
  kind: ExcelKind = 'xlsx',
  carried?: Carried,
  tell?: (done: number) => void,
): WrittenFile {
  const lost = new Set<string>()
  const valuesOnly: string[] = []
  const sheets = planSheets(book, lost, valuesOnly)
  const writer = new PackageWriter()
  const [styles, strings] = [new StyleWriter(), new Numbered()]
  const keepsMacros = kind === 'xlsm' || kind === 'xltm'
  const back = CarriedParts.open(carried, keepsMacros)
  // All rows of all sheets, as the measure for the progress that is told.
  const count = sheets.reduce((sum, { cells }) => sum + cells.rows.length, 0)
  let rows = 0
  const context: BookContext = {
    // The rows make up the first 80 percent; the rest is left for the parts after them. With 10240
    // rows, the first call comes at 4096 and tells 0.32.
    onRow: () => ++rows % TOLD_ROWS === 0 && tell?.((0.8 * rows) / count),
    last: 0,
    writer,
    styles,
    strings,
    formulas: formulasOf(book, sheets),
    media: new Map(),
    charts: [],
    // From a sheet's name in the book to its name in the file. A name that no sheet has stays as
    // it is.
    fileName: name => sheets.find(({ sheet }) => sheet.name === name)?.name ?? name,
    carried: back,
    lost,
    valuesOnly,
  }
  const seen = book.sheets.filter(({ hidden }) => !hidden)
  // A hidden sheet cannot be in front: the first visible one takes its place.
  const front = seen.find(({ id }) => id === book.props.front) ?? seen[0]
  // If every sheet is hidden, indexOf gives -1 and the first sheet becomes the active one.
  const active = Math.max(0, book.sheets.indexOf(front))
  // One name serves twice: the workbook lies in xl, so a path below xl is also the target relative
  // to it.
  const addPart = (kind: string, name: string, xml: string) => {
    writer.addXml(`xl/${name}`, xml, partType(kind))
    writer.relate(WORKBOOK, kind, name)
  }

  // Readers find the workbook through this relationship of the package, not by its path.
  writer.relate(PACKAGE_ROOT, 'officeDocument', WORKBOOK)
  const tabs = sheets.map((planned, i) => {
    const target = `worksheets/sheet${i + 1}.xml`
    addSheet(planned, { number: i + 1, name: `xl/${target}` }, i === active, context)
    // The active sheet is written as visible even if the book hides it, since Excel needs at least
    // one visible sheet.
    const state = planned.sheet.hidden && i !== active && 'hidden'
    return tag('sheet', {
      name: planned.name,
      sheetId: i + 1,
      state,
      'r:id': writer.relate(WORKBOOK, 'worksheet', target),
    })
  })
  // Any other kind leaves the macros out and reports it, if there were some.
  if (keepsMacros) back?.addMacros(writer, WORKBOOK)
  else if (back?.hasMacros) lost.add(WARNINGS.macros)
  back?.putBack(writer)
  const plain = bookElements(book, sheets, context)
  // The schema fixes this order of elements, so a new one has to go in at its own place.
  const elements = [
    tagIfAny('workbookPr', { codeName: keepsMacros && back?.codeName }),
    plain.protection,
    tag('bookViews', {}, tag('workbookView', { activeTab: active })),
    tag('sheets', {}, tabs.join('')),
    plain.names,
    plain.calc,
  ]
  const namespaces = { xmlns: SPREADSHEET, 'xmlns:r': RELATIONSHIP_TYPES }
  writer.addXml(WORKBOOK, tag('workbook', namespaces, elements.join('')), CONTENT_TYPES[kind])
  // Cells refer to these by position, so the order of the list must stay. It is complete only now
  // that the sheets are written.
  const texts = strings.all.map(text => `<si>${textXml(text)}</si>`)
  // Taken once every look has been asked for, those of colour filters included: a later one would
  // be missing from the part.
  const looks = styles.xml()
  addPart('styles', 'styles.xml', looks)
  explainCheckboxes(writer, WORKBOOK, looks)
  addPart('sharedStrings', 'sharedStrings.xml', tag('sst', { xmlns: SPREADSHEET }, texts.join('')))
  // Written for every book, so a cell with cm="1" has its target without a check here.
  addPart('sheetMetadata', 'metadata.xml', DYNAMIC_ARRAYS)
  const hasShapes = book.sheets.some(({ fileShapes }) => fileShapes?.length)
  // Also for a theme of the book's own, with no chart or shape to need it.
  if (context.charts.length || hasShapes || book.props.theme) addTheme(writer, WORKBOOK, book)
  addProperties(
    writer,
    book.props,
    sheets.flatMap(({ tables }) => tables.map(({ def }) => def)),
  )
  // The set has already merged repeated warnings; formulas kept only as values are added as
  // messages of their own.
  return { bytes: writer.finish(), lost: [...lost, ...formulasLost(valuesOnly)] }
}

/** The elements that need no other parts, by what they are about. */
export function bookElements(book: BookSnapshot, sheets: readonly PlannedSheet[], context: BookContext) {
  // flatMap hands the sheet's index to builtInNames as its second argument, which becomes
  // localSheetId. The plan must therefore keep the order of the tabs.
  const names = [...sheets.flatMap(builtInNames), ...definedNames(book, context)]
  return {
    protection: bookProtectionXml(book.props.protectBook),
    names: tagIfAny('definedNames', {}, names.join('')),
    calc: tagIfAny('calcPr', { calcMode: book.props.calc }),
  }
}

/** Charts and shapes take their looks from it: without one, LibreOffice draws them without colours. */
export function addTheme(writer: PartWriter, main: string, { props }: BookSnapshot): void {
  // What the book's theme leaves out comes from the default one.
  const { colors, fonts } = schemesOf({ ...DEFAULT_THEME, ...props.theme })
  writer.addXml('xl/theme/theme1.xml', themeXml(colors, fonts, { inEnglish: isEnglish }), THEME_TYPE)
  // The target is absolute, so it holds whatever folder `main` lies in.
  writer.relate(main, 'theme', '/xl/theme/theme1.xml')
}

/** `last` is the highest number that a table has already. */
export function planSheets(
  { sheets }: BookSnapshot,
  lost: Set<string>,
  valuesOnly: string[],
  last = 0,
): PlannedSheet[] {
  // Named in one go and matched by index, so the result has to stay in step with the sheets.
  const names = fileSheetNames(sheets.map(({ name }) => name))
  // One list for the whole book, handed to planTables with each sheet in turn.
  const all: FileTable[] = []
  return sheets.map((sheet, i) => {
    const cells = new CellRows(sheet)
    const tables = planTables(sheet, cells, all, lost, valuesOnly, last)
    // Tables without a place in the plan go to bakeTables, with the same cells that are written
    // later.
    bakeTables(
      sheet.tables.filter(def => !tables.some(table => table.def.name === def.name)),
      cells,
    )
    return { sheet, name: names[i], cells, tables }
  })
}

/** Not those of a sheet that is gone. */
function namesOf({ sheets, props }: BookSnapshot) {
  // A key can carry its scope after an "@", which is cut off the name. The scope itself is looked
  // up by the id of the sheet.
  return Object.entries(props.names ?? {}).flatMap(([key, { ref, scope, comment }]) => {
    // Three outcomes: undefined for a name of the whole book, -1 for a sheet that is gone, else an
    // index. As 0 is a real index, the next line compares with -1 instead of testing for a falsy
    // value.
    const tab = scope ? sheets.findIndex(({ id }) => id === scope) : undefined
    return tab === -1 ? [] : [{ name: key.split('@', 1)[0], ref: ref.replace(/^=/, ''), tab, comment }]
  })
}

/**
 * Gathers what FormulaWriter has to know of the whole book. Unless `hasLinks` is set, it refuses
 * formulas that read other workbooks; writeXlsx leaves it unset.
 */
export function formulasOf(
  book: BookSnapshot,
  sheets: readonly PlannedSheet[],
  hasLinks = false,
): FormulaWriter {
  const names = namesOf(book)
  const tables = sheets.flatMap(planned => planned.tables)
  // Starts with every table of the book and then strikes out the planned ones. Small letters on
  // both sides, since FormulaWriter looks names up that way.
  const missing = new Set(book.sheets.flatMap(sheet => sheet.tables.map(({ name }) => name.toLowerCase())))
  for (const { def } of tables) missing.delete(def.name.toLowerCase())
  return new FormulaWriter({
    intersections: intersectionsOf(names),
    rename: renaming(
      book.sheets.map(({ name }) => name),
      sheets.map(({ name }) => name),
    ),
    tables,
    defined: new Set(names.map(({ name }) => name.toLowerCase())),
    missing,
    hasLinks,
  })
}

function definedNames(book: BookSnapshot, { formulas, lost }: BookContext): string[] {
  return namesOf(book).map(({ name, ref, tab, comment }) => {
    // Null means that the file cannot hold the formula: the name is dropped and reported, and its
    // empty text vanishes when the names are joined.
    const text = formulas.alone(ref)
    if (text === null) lost.add(LOSSES.names)
    return text === null ? '' : tag('definedName', { name, comment, localSheetId: tab }, escapeXml(text))
  })
}

function builtInNames(planned: PlannedSheet, localSheetId: number): string[] {
  const names = printNames(planned.sheet.page ?? {}, planned.name).map(([name, ref]) =>
    tag('definedName', { name, localSheetId }, escapeXml(ref)),
  )
  // Excel keeps the range of a sheet's filter in a hidden name too, next to the autoFilter
  // element.
  const range = ownFilter(planned)?.range
  if (!range) return names
  const ref = `${quoted(planned.name)}${cellRef(range.top, range.left)}:${cellRef(range.bottom, range.right)}`
  return [
    tag('definedName', { name: '_xlnm._FilterDatabase', localSheetId, hidden: true }, escapeXml(ref)),
    ...names,
  ]
}
