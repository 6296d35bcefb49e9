// XLSX files: the package of a workbook, macro workbook or template read into one plain record.

import {
  type Archive,
  ArchiveError,
  attribute,
  childrenNamed,
  openArchive,
  writeArchive,
  type XmlElement,
} from '../../../office'
import { openedByStandardPassword } from '../../../office/standardPassword'
import type { BookData, BookProps, BookSheetData } from '../../model/records'
import { DEFAULT_THEME, schemesOf } from '../../model/theme'
import { FileError, type OpenedBook, type TurnedText } from '../records'
import { carryParts } from './carried'
import { CellPictures } from './cellPictures'
import { chartTheme } from './chartColors'
import { colorReader, namedColors } from './colors'
import { DrawingReader } from './drawing'
import { readLinkedBooks } from './linkedBooks'
import { addPrintNames, definedNames, type FileName, intersectionsOf, readNames } from './names'
import { keepOriginal } from './original/keeping'
import { first as firstIn, flag, Parts } from './parts'
import { readProperties } from './properties'
import { readBookProtection } from './protection'
import { lackOf } from './reach'
import { addResults } from './results'
import { readSheet, type SheetContext } from './sheet'
import { readStrings } from './strings'
import { readStyles } from './styles'
import { DAYS_TO_1904 } from './values'
import { WARNINGS, type Warn, type Warning } from './warnings'

/** Where an encrypted workbook, or one of the older kind, begins. */
const COMPOUND = [0xd0, 0xcf, 0x11, 0xe0]

interface Reading {
  /** In place of formulas, their cells hold the results. */
  valuesOnly?: boolean
  /** How much is read, from 0 to 1. */
  tell?: (done: number) => void
  /** Completes what was read, before that is kept beside the file: saving leaves alone what is still the same. */
  complete?: (book: BookData, turned: readonly TurnedText[]) => void
}

/** Throws a `FileError` or an `ArchiveError` for what is no readable workbook. */
export async function readXlsx(bytes: Uint8Array, reading: Reading = {}): Promise<OpenedBook> {
  try {
    return await readPackage(bytes, reading)
  } catch (error) {
    if (error instanceof FileError || error instanceof ArchiveError) throw error
    console.warn('[xlsx]', error)
    throw new FileError('invalid')
  }
}

async function readPackage(file: Uint8Array, reading: Reading): Promise<OpenedBook> {
  const isLocked = COMPOUND.every((byte, i) => file[i] === byte)
  const bytes = isLocked ? await openedByStandardPassword(file) : file
  if (!bytes) throw new FileError('encrypted')
  return readParts(openArchive(bytes), bytes, reading)
}

/** What a written file holds: nothing of it is kept. */
export const readAgain = async (archive: Archive): Promise<BookData> => (await readParts(archive, null)).book

/** `file` is the archive's own, where it is to be kept. */
async function readParts(
  archive: Archive,
  file: Uint8Array | null,
  { valuesOnly = false, tell, complete }: Reading = {},
): Promise<OpenedBook> {
  const warnings = new Set<Warning>()
  const warn: Warn = warning => warnings.add(warning)
  const parts = new Parts(archive, () => warn(WARNINGS.missingParts))
  const main = parts.partOf('', 'officeDocument', 'xl/workbook.xml')
  const workbook = parts.tree(main)
  if (!main || workbook?.local !== 'workbook') throw new FileError('not a spreadsheet')

  const names = readNames(workbook)
  const links = valuesOnly ? [] : readLinkedBooks(parts, main, workbook)
  let lacksResults = false
  const context = {
    ...contextOf(parts, main, workbook, names, warn, links),
    valuesOnly,
    onNoResult: () => {
      lacksResults = true
    },
    tell: tell && tellOf(archive, tell),
  }
  const theme = chartTheme(themePart(parts, main))
  const { accents } = schemesOf(theme ?? DEFAULT_THEME).colors
  const { sheets, places, drawings } = readSheets(parts, main, workbook, context, names, accents)
  if (!sheets.length) throw new FileError('no sheets')
  addPrintNames(sheets, names, tab => places.get(tab))
  if (sheets.every(sheet => sheet.hidden)) delete sheets[0].hidden

  warnOfParts(parts.archive, warn)
  if (flag(firstIn(workbook, 'calcPr'), 'iterate')) warn(WARNINGS.iteration)

  const protectBook = readBookProtection(firstIn(workbook, 'workbookProtection'), () =>
    warn(WARNINGS.passwords),
  )
  const defined = definedNames(names, tab => places.get(tab))
  const props: BookProps = {
    ...(links.length && { links }),
    ...(theme && { theme }),
    ...(Object.keys(defined).length && { names: defined }),
    ...(protectBook && { protectBook }),
    ...(await readProperties(parts)),
  }
  const book: BookData = { sheets, ...(Object.keys(props).length && { props }) }
  if (lacksResults) addResults(book, (await readParts(archive, null)).book)
  if (!file) return { book, warnings: [] }
  complete?.(book, context.turned)
  const front = places.get(Number(attribute(firstIn(workbook, 'bookViews', 'workbookView'), 'activeTab')))
  if (front) book.props = { ...book.props, front: `#${front}` }
  const macros = valuesOnly ? undefined : parts.partOf(main, 'vbaProject', 'xl/vbaProject.bin')
  const { carried, left } = carryParts(
    parts.archive,
    macros,
    workbook,
    valuesOnly ? new Map() : drawings.shapes,
    namedColors(themePart(parts, main)),
    sheets,
  )
  const original = valuesOnly ? null : keepOriginal(file, parts.archive, book, drawings.places)
  if (left.macros) warn(WARNINGS.macros)
  const unseen = [...drawings.unseen]
  if (left.shapes) unseen.forEach(warn)
  const isDamaged = warnings.delete(WARNINGS.missingParts)
  return {
    book,
    warnings: [...warnings],
    ...(isDamaged && { damaged: [WARNINGS.missingParts] }),
    ...(!left.shapes && { unseen }),
    ...((carried || original) && { carried: { ...NOTHING_BESIDE, ...carried, ...original } }),
  }
}

/** Of the sheets together: each counts by its size. */
function tellOf({ names, sizeOf }: Archive, tell: (done: number) => void) {
  const sheets = names.filter(name => /sheets\/[^/]+\.xml$/i.test(name))
  const size = sheets.reduce((sum, name) => sum + sizeOf(name), 0)
  const read = new Map<string, number>()
  return (part: string, done: number) => {
    read.set(part, done * sizeOf(part))
    tell([...read.values()].reduce((sum, bytes) => sum + bytes, 0) / size)
  }
}

/** Where the file has neither macros nor shapes that are kept for themselves. */
const NOTHING_BESIDE = { parts: writeArchive([]), anchors: {} }

function readSheets(
  parts: Parts,
  main: string,
  workbook: XmlElement,
  context: SheetContext,
  names: readonly FileName[],
  accents: readonly string[],
): { sheets: BookSheetData[]; places: Map<number, number>; drawings: DrawingReader } {
  const targets = new Map(parts.related(main).map(each => [each.id, each]))
  const sheets: BookSheetData[] = []
  const places = new Map<number, number>() // of the tabs among the sheets that are read
  const sheetParts: string[] = []
  childrenNamed(firstIn(workbook, 'sheets'), 'sheet').forEach((tab, i) => {
    const target = targets.get(attribute(tab, 'id'))
    const isChart = target?.kind === 'chartsheet'
    if (target && !isChart && target.kind !== 'worksheet') context.warn(WARNINGS.macros)
    if (!target || !(isChart || target.kind === 'worksheet')) return
    const state = attribute(tab, 'state')
    places.set(i, sheets.length)
    sheetParts.push(target.target)
    sheets.push({
      name: attribute(tab, 'name'),
      // A tab that is a chart becomes a sheet that holds it.
      ...(isChart
        ? { cells: {}, rows: {}, cols: {}, merges: {}, gridlines: false }
        : readSheet(target.target, context)),
      ...((state === 'hidden' || state === 'veryHidden') && { hidden: true }),
    })
  })
  const drawings = new DrawingReader(parts, sheets, names, accents, context.warn)
  sheets.forEach((sheet, i) => {
    const objects = drawings.objectsOf(sheet, sheetParts[i], context.filtered.get(sheetParts[i]))
    if (Object.keys(objects).length) sheet.objects = objects
  })
  return { sheets, places, drawings }
}

// What formulas and cells need to know of the whole workbook

const themePart = (parts: Parts, main: string) =>
  parts.tree(parts.partOf(main, 'theme', 'xl/theme/theme1.xml'))

function contextOf(
  parts: Parts,
  main: string,
  workbook: XmlElement,
  names: readonly FileName[],
  warn: Warn,
  links: readonly BookSheetData[],
): Omit<SheetContext, 'valuesOnly' | 'onNoResult'> {
  const stylesPart = parts.tree(parts.partOf(main, 'styles', 'xl/styles.xml'))
  const color = colorReader(themePart(parts, main), stylesPart)
  const styles = readStyles(stylesPart, color)
  const stringsPart = parts.partOf(main, 'sharedStrings', 'xl/sharedStrings.xml')
  const metadata = parts.partOf(main, 'sheetMetadata', 'xl/metadata.xml')

  const lack = lackOf(names, links)
  return {
    turned: [],
    parts,
    pictures: new CellPictures(parts, main),
    styles,
    color,
    warn,
    values: {
      strings: readStrings(stringsPart ? parts.bytes(stringsPart) : undefined, () => warn(WARNINGS.runs)),
      dayShift: flag(firstIn(workbook, 'workbookPr'), 'date1904') ? DAYS_TO_1904 : 0,
      isDate: styles.isDate,
      isMoment: styles.isMoment,
    },
    filtered: new Map(),
    isOfCalc: attribute(firstIn(workbook, 'fileVersion'), 'appName') === 'Calc',
    hasDynamicArrays: !!metadata && /XLDAPR/.test(parts.archive.text(metadata) ?? ''),
    intersections: intersectionsOf(names),
    isOutOfReach(formula) {
      const warning = lack(formula)
      if (warning) warn(warning)
      return !!warning
    },
    onUnreadable: () => warn(WARNINGS.formulas),
  }
}

// What is not read

const LEFT_OUT: readonly (readonly [part: RegExp, warning: Warning])[] = [
  [/\/pivotTables\/[^/]+\.xml$/i, WARNINGS.pivots],
  [/\/slicers\/[^/]+\.xml$/i, WARNINGS.slicers],
  [/\/timelines\/[^/]+\.xml$/i, WARNINGS.timelines],
  [/\/(?:activeX|ctrlProps)\/[^/]+\.xml$/i, WARNINGS.controls],
]

function warnOfParts(archive: Archive, warn: Warn): void {
  for (const [part, warning] of LEFT_OUT) if (archive.names.some(name => part.test(name))) warn(warning)
}
