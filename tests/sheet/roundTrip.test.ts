// Workbooks of other programs, saved as XLSX and opened again: here, and by a reader that forgives little.

import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { afterAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { openArchive } from '../../src/renderer/src/office'
import { Calc } from '../../src/renderer/src/sheet/calc'
import { drawPictures, readXlsx, snapshotOf, writeXlsx } from '../../src/renderer/src/sheet/files'
import { WARNINGS } from '../../src/renderer/src/sheet/files/xlsx/warnings'
import { unkey } from '../../src/renderer/src/sheet/model/address'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import type { BookData } from '../../src/renderer/src/sheet/model/records'
import { formatOf } from '../../src/renderer/src/sheet/model/text/cellText'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { run } from '../outside'

/**
 * Lies next to the project's own folder, not in it, so it may be absent. Both tests below run only
 * where it exists.
 */
const SHARED = resolve(import.meta.dirname, '../../../shared/files/xlsx')
/**
 * Keeps the rewritten files under their own names until the end, when one Python process opens
 * them together.
 */
const folder = mkdtempSync(join(tmpdir(), 'round-trip-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The names in the lists are keys of what `aspectsOf` returns, in the order in which it returns
 * them, since the comparison minds the order of a list. It is also exact both ways: a file that
 * stops differing has to leave this table, or the test fails as it does for a new difference.
 */
const DIFFERENCES: Readonly<Record<string, string[]>> = {
  // "Sheet1!#REF!" is written as "#REF!".
  '49783.xlsx': ['names'],
  '61652.xlsx': ['sheets'],
  'customIndexedColors.xlsx': ['formulas', 'names'],
  // L6-(-4,3) is written as L6-(-4.3).
  'clone_sheet.xlsx': ['formulas'],
  // Written anew, a file has no links to other workbooks: what named them has its value alone.
  '54399.xlsx': ['names'],
  '63934.xlsx': ['names'],
  'ref-56737.xlsx': ['formulas'],
  'ref2-56737.xlsx': ['formulas'],
  'stress020.xlsx': ['formulas'],
  // A list of more letters than a file can hold.
  'DataValidationListTooLong.xlsx': ['sheets'],
  // A pattern without a colour is written as a black one.
  'FillWithoutColor.xlsx': ['looks'],
}

/**
 * Each workbook gets a document of its own, so nothing of one file reaches the next. The data
 * stays beside the book because `aspectsOf` takes objects, tables and names from the data as read,
 * but values, looks and sizes from the loaded book.
 */
function opened(data: BookData) {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  return { data, book, calc: new Calc(book) }
}

async function saved({ book, calc }: ReturnType<typeof opened>): Promise<Uint8Array> {
  const snapshot = snapshotOf(book, calc)
  // `writeXlsx` is given the snapshot alone, so the pictures have to be drawn before it runs. The
  // index pairs a sheet of the book with its snapshot, which needs both in the same order.
  for (const [i, sheet] of book.sheets().entries()) await drawPictures(snapshot.sheets[i], book, sheet, calc)
  return writeXlsx(snapshot).bytes
}

/** What has to stay, at the cells, rows and columns that `places` has. */
function aspectsOf({ data, book, calc }: ReturnType<typeof opened>, places: BookData) {
  // Sheets are paired by position. `places` comes from the first reading for both sides, so a copy
  // with more sheets than that throws here, and one with fewer gives shorter lists, which count as
  // a difference.
  const sheets = book.sheets().map((sheet, i) => ({ sheet, own: data.sheets[i], at: places.sheets[i] }))
  // Walking the first reading's cells on both sides lets an index mean the same cell in both
  // lists. A cell that was lost has no formula, look or note then; one that only the copy has is
  // not noticed.
  const cells = sheets.flatMap(({ sheet, at }) =>
    Object.keys(at.cells!).map(k => ({ sheet, place: unkey(k), cell: sheet.cells.get(k) })),
  )
  // One such formula anywhere turns `values` into `true` for the whole workbook, because other
  // cells may depend on it. If only one side has it, `true` meets a list and that is a difference.
  const isVolatile = cells.some(({ cell }) => /RAND|NOW\(/.test(cell?.f ?? ''))
  // Objects are sorted by `z` and tables by name, so the order of their keys does not count. A
  // look carries the format that `formatOf` finds in place of the stored one. Of a chart only type
  // and title are compared, and of conditional rules only their number.
  return {
    values: isVolatile || cells.map(({ sheet, place }) => calc.value(sheet, ...place)),
    formulas: cells.map(({ cell }) => cell?.f),
    looks: cells.map(({ sheet, cell }) => ({ ...cell?.s, fmt: formatOf(sheet, cell) })),
    notes: cells.map(({ cell }) => [cell?.note, cell?.link]),
    widths: sheets.map(({ sheet, at }) => Object.keys(at.cols!).map(c => sheet.colWidth(Number(c)))),
    heights: sheets.map(({ sheet, at }) => Object.keys(at.rows!).map(r => sheet.rowHeight(Number(r)))),
    objects: sheets.map(({ own }) =>
      Object.values(own.objects ?? {})
        .sort((a, b) => a.z! - b.z!)
        .map(({ chart, ...rest }) => [rest, chart?.type, chart?.title]),
    ),
    names: data.props?.names,
    protection: data.props?.protectBook,
    tables: sheets.map(({ own }) =>
      Object.values(own.tables ?? {}).sort((a, b) => a.name.localeCompare(b.name)),
    ),
    sheets: sheets.map(({ own }) => [
      own.name,
      own.filter,
      own.merges,
      own.rtl,
      own.hidden,
      own.cond?.length,
      own.validations,
      own.protect,
      own.editRanges,
      own.codeName,
    ]),
  }
}

test.runIf(existsSync(SHARED))(
  'every workbook that opens comes back the same',
  { timeout: 600_000 },
  async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const differences: Record<string, string[]> = {}
    for (const name of readdirSync(SHARED)) {
      // A file that cannot be read is passed over, not failed. The least number of files expected
      // at the end keeps this from hiding a reader that refuses too many.
      const read = await readXlsx(readFileSync(join(SHARED, name))).catch(() => null)
      if (!read) continue
      const first = opened(read.book)
      const bytes = await saved(first)
      writeFileSync(join(folder, name), bytes)
      // Here nothing is caught: a copy that cannot be opened again fails the test.
      const [before, after] = [first, opened((await readXlsx(bytes)).book)].map(book =>
        aspectsOf(book, read.book),
      )
      // Unlike `toEqual`, this comparison tells a key that is undefined from one that is missing.
      const differing = Object.entries(before).filter(
        ([aspect, value]) => !isDeepStrictEqual(value, after[aspect as keyof typeof after]),
      )
      if (differing.length) differences[name] = differing.map(([aspect]) => aspect)
    }
    // Compared once, after all files, so that a single run shows every file that differs.
    expect(differences).toEqual(DIFFERENCES)
    const files = readdirSync(folder).map(name => join(folder, name))
    expect(files.length).toBeGreaterThan(170)
    // An exception while loading ends the script with a failing status. After `-c` the paths begin
    // at `sys.argv[1]`.
    await run('systemPython', [
      '-c',
      'import openpyxl, sys\nfor path in sys.argv[1:]: openpyxl.load_workbook(path)',
      ...files,
    ])
  },
)

const LEFT_OUT = 'left out, with a warning'

/** Files whose charts show other series here, or not at all. */
const OTHER_SERIES: Readonly<Record<string, string>> = {
  // No series names any cells.
  '65016.xlsx': LEFT_OUT,
  // Names of series that refer to nothing are written as they read, and so is a title that a cell gave.
  'clone_sheet.xlsx': 'standard, measurement',
  'dataValidationTableRange.xlsx': 'County Ranking!B7',
}

/**
 * `markup` needs the `g` flag, or `match` would give the first hit with its groups instead of all
 * hits. A part without a hit gives null, hence the empty list.
 */
function allIn(file: Uint8Array, part: RegExp, markup: RegExp): string[] {
  const archive = openArchive(file)
  const texts = archive.names.filter(name => part.test(name)).map(name => archive.text(name)!)
  return texts.flatMap(text => text.match(markup) ?? [])
}

/** The references of all series: their names, categories and values. */
const cellsIn = (file: Uint8Array) =>
  allIn(file, /charts\/chart\d+\.xml$/, /(?<=<(?:c:)?f>)[^<]*/g).map(cells =>
    cells.replace(/['$]/g, '').replace(/!(\w+):\1$/, '!$1'),
  )
const countIn = (file: Uint8Array, markup: RegExp) => allIn(file, /drawings\/drawing\d+\.xml$/, markup).length

test.runIf(existsSync(SHARED))(
  'every chart and picture is kept with its series, or a warning names it',
  { timeout: 600_000 },
  async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const otherSeries: Record<string, string> = {}
    for (const name of readdirSync(SHARED)) {
      const file = readFileSync(join(SHARED, name))
      // Names of entries stand uncompressed in a ZIP, and latin1 makes one character of each byte,
      // so the paths can be sought without unpacking anything.
      if (!/xl\/(?:media|charts)\//.test(file.toString('latin1'))) continue
      const read = await readXlsx(file).catch(() => null)
      if (!read) continue
      const { book, warnings } = read
      const ours = await saved(opened(book))
      // Only fewer counts as a lack; a copy may have more pictures than its source.
      const lacks = (markup: RegExp) => countIn(ours, markup) < countIn(file, markup)
      // Checked both ways: a warning without a loss fails just as a loss without a warning does.
      // The `\b` keeps tags such as `a:picLocks` from being counted as pictures.
      expect(warnings.includes(WARNINGS.somePictures), name).toBe(lacks(/<(?:\w+:)?pic\b/g))
      const isWarned = warnings.some(text => text === WARNINGS.someCharts || text.startsWith('المخطط '))
      expect(isWarned, name).toBe(lacks(/<(?:\w+:)?chart\b/g))
      const [theirs, own] = [file, ours].map(cellsIn)
      // References that only one side has: A1, B1 against A1, C1 gives "B1, C1". `cellsIn` has
      // already made `'My Data'!$B$2:$B$2` into `My Data!B2`, so ways of writing do not count, nor
      // does how often both sides repeat a reference.
      const differing = [...theirs, ...own]
        .filter(cells => theirs.includes(cells) !== own.includes(cells))
        .join(', ')
      if (isWarned || differing) otherSeries[name] = isWarned ? LEFT_OUT : differing
    }
    expect(otherSeries).toEqual(OTHER_SERIES)
  },
)
