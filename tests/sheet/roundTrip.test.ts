// Workbooks of other programs, saved as XLSX and opened again: here, and by a reader that forgives little.

import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { afterAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Calc } from '../../src/renderer/src/sheet/calc'
import { readXlsx, snapshotOf, writeXlsx } from '../../src/renderer/src/sheet/files'
import { unkey } from '../../src/renderer/src/sheet/model/address'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import type { BookData } from '../../src/renderer/src/sheet/model/records'
import { formatOf } from '../../src/renderer/src/sheet/model/shown'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { run } from '../outside'

const SHARED = resolve(import.meta.dirname, '../../../shared/files/xlsx')
const folder = mkdtempSync(join(tmpdir(), 'round-trip-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const DIFFERENCES: Readonly<Record<string, string[]>> = {
  // "Sheet1!#REF!" is written as "#REF!".
  '49783.xlsx': ['names'],
  'customIndexedColors.xlsx': ['formulas', 'names'],
  // A pattern without a colour is written as a black one.
  'FillWithoutColor.xlsx': ['looks'],
}

function opened(data: BookData) {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  return { data, book, calc: new Calc(book) }
}

/** What has to stay, at the cells, rows and columns that `places` has. */
function aspectsOf({ data, book, calc }: ReturnType<typeof opened>, places: BookData) {
  const sheets = book.sheets().map((sheet, i) => ({ sheet, own: data.sheets[i], at: places.sheets[i] }))
  const cells = sheets.flatMap(({ sheet, at }) =>
    Object.keys(at.cells!).map(k => ({ sheet, place: unkey(k), cell: sheet.cells.get(k) })),
  )
  const isVolatile = cells.some(({ cell }) => /RAND|NOW\(/.test(cell?.f ?? ''))
  return {
    values: isVolatile || cells.map(({ sheet, place }) => calc.value(sheet, ...place)),
    formulas: cells.map(({ cell }) => cell?.f),
    // A table's look is baked into its cells.
    looks: cells.map(
      ({ sheet, place, cell }) => !!sheet.tableAt(...place) || { ...cell?.s, fmt: formatOf(cell) },
    ),
    notes: cells.map(({ cell }) => [cell?.note, cell?.link]),
    widths: sheets.map(({ sheet, at }) => Object.keys(at.cols!).map(c => sheet.colWidth(Number(c)))),
    heights: sheets.map(({ sheet, at }) => Object.keys(at.rows!).map(r => sheet.rowHeight(Number(r)))),
    names: data.props?.names,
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
      const read = await readXlsx(readFileSync(join(SHARED, name))).catch(() => null)
      if (!read) continue
      const first = opened(read.book)
      const { bytes } = writeXlsx(snapshotOf(first.book, first.calc))
      writeFileSync(join(folder, name), bytes)
      const [before, after] = [first, opened((await readXlsx(bytes)).book)].map(book =>
        aspectsOf(book, read.book),
      )
      const differing = Object.entries(before).filter(
        ([aspect, value]) => !isDeepStrictEqual(value, after[aspect as keyof typeof after]),
      )
      if (differing.length) differences[name] = differing.map(([aspect]) => aspect)
    }
    expect(differences).toEqual(DIFFERENCES)
    const files = readdirSync(folder).map(name => join(folder, name))
    expect(files.length).toBeGreaterThan(170)
    await run('systemPython', [
      '-c',
      'import openpyxl, sys\nfor path in sys.argv[1:]: openpyxl.load_workbook(path)',
      ...files,
    ])
  },
)
