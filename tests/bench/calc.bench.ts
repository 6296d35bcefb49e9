// The formula engine under load: a large workbook opened and edited, lookups over long lists, running balances.

import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as Y from 'yjs'
import { Calc } from '../../src/renderer/src/sheet/calc/calc'
import { workbookFile } from '../../src/renderer/src/sheet/calc/reference/libreOffice'
import { cellName, key } from '../../src/renderer/src/sheet/model/address'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import type { Typed } from '../../src/renderer/src/sheet/model/testing'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'

interface Measured {
  name: string
  value: number
  unit: string
  wanted: string
}

const ROWS = 20_000
const WORDS = ['قلم', 'دفتر', 'كتاب', 'ورق', 'pen', 'book', 'ink']

/** 180,000 values in nine columns, and a formula at the end of each row, of five kinds. */
function largeSheet(): Typed[][] {
  return Array.from({ length: ROWS }, (_, r) => {
    const n = r + 1
    const values: Typed[] = Array.from({ length: 8 }, (__, c) => ((r * 7919 + c * 104_729) % 1000) / 4)
    const formulas = [
      `=A${n}*B${n}+C${n}`,
      `=SUM(A${n}:H${n})`,
      `=IF(A${n}>100,D${n},ROUND(E${n}/3,2))`,
      `=VLOOKUP(A${n},$B$1:$D$200,3,TRUE)`,
      `=I${n}&"-"&TEXT(F${n},"0.0")`,
    ]
    return [...values, WORDS[r % WORDS.length], formulas[r % formulas.length]]
  })
}

function bookOf(rows: readonly (readonly Typed[])[]): Workbook {
  const cells: Record<string, CellRecord> = {}
  rows.forEach((row, r) => {
    row.forEach((value, c) => {
      if (value === null || value === undefined) return
      const isFormula = typeof value === 'string' && value.startsWith('=')
      cells[key(r, c)] = isFormula ? { f: value } : { v: value as string | number }
    })
  })
  const book = new Workbook(new Y.Doc())
  loadBookData(book, { sheets: [{ name: 'Sheet1', cells }] }, 'seed')
  return book
}

function seconds(run: () => void): number {
  const started = performance.now()
  run()
  return (performance.now() - started) / 1000
}

const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]

/** Reads a column of results, as opening, saving or scrolling to the end does. */
function readColumn(calc: Calc, book: Workbook, c: number, from = 0, to = ROWS): void {
  const [sheet] = book.sheets()
  for (let r = from; r < to; r++) calc.value(sheet, r, c)
}

/** What LibreOffice needs for the same workbook, and of that for its own start; null without it. */
function reference(rows: readonly (readonly Typed[])[]): { whole: number; start: number } | null {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const convert = (name: string, content: Uint8Array) => {
    writeFileSync(join(folder, name), content)
    const profile = `-env:UserInstallation=file://${folder}/profile`
    // To a text file of the formulas' column alone nothing but opening and calculating takes time.
    const args = [
      profile,
      '--headless',
      '--convert-to',
      'csv',
      '--outdir',
      join(folder, 'out'),
      join(folder, name),
    ]
    return seconds(() => execFileSync('soffice', args, { stdio: 'ignore' }))
  }
  try {
    const empty = workbookFile([[1]])
    convert('first.xlsx', empty) // makes the profile
    const start = median([convert('a.xlsx', empty), convert('b.xlsx', empty), convert('c.xlsx', empty)])
    const file = workbookFile(rows, 'single')
    const whole = median([convert('d.xlsx', file), convert('e.xlsx', file), convert('f.xlsx', file)])
    return { whole, start }
  } catch {
    return null // not installed on this machine
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function opening(rows: readonly (readonly Typed[])[]): Measured[] {
  const book = bookOf(rows)
  const [sheet] = book.sheets()
  const state = Y.encodeStateAsUpdate(book.ydoc)
  const opened = [0, 1, 2].map(() =>
    seconds(() => {
      const doc = new Y.Doc()
      Y.applyUpdate(doc, state)
      const copy = new Workbook(doc)
      readColumn(new Calc(copy), copy, 9)
    }),
  )
  const calc = new Calc(book)
  readColumn(calc, book, 9)
  const edits = Array.from({ length: 41 }, (_, i) => {
    const typed = seconds(() => book.setCell(sheet, 60, 1, { v: i }))
    return typed + seconds(() => readView(calc, book))
  })
  const other = reference(rows)
  return [
    {
      name: '200,000 cells with 20,000 formulas: opened and calculated',
      value: median(opened),
      unit: 's',
      wanted: other
        ? `1.5 times as fast as LibreOffice (${other.whole.toFixed(1)} s, ${other.start.toFixed(1)} of them its start)`
        : 'under 2.3 s',
    },
    {
      name: 'an edit there, and the 1,500 cells in view',
      value: median(edits) * 1000,
      unit: 'ms',
      wanted: 'under 16 ms',
    },
  ]
}

function readView(calc: Calc, book: Workbook): void {
  const [sheet] = book.sheets()
  for (let r = 50; r < 200; r++) for (let c = 0; c < 10; c++) calc.value(sheet, r, c)
}

const LONG = 100_000

function lookups(): Measured[] {
  const list: Typed[][] = Array.from({ length: LONG }, (_, r) => [`k${(r * 7919) % LONG}`, (r * 31) % 977, r])
  const kinds = {
    SUMIF: (n: number) => `=SUMIF(B1:B${LONG},${n % 977},C1:C${LONG})`,
    'SUMIF of texts': (n: number) => `=SUMIF(A1:A${LONG},"k${n}",C1:C${LONG})`,
    'SUMIF by size': (n: number) => `=SUMIF(B1:B${LONG},">${n % 977}",C1:C${LONG})`,
    XLOOKUP: (n: number) => `=XLOOKUP("k${n * 91}",A1:A${LONG},C1:C${LONG})`,
    'XLOOKUP of the next smaller': (n: number) => `=XLOOKUP(${n % 977}.5,B1:B${LONG},C1:C${LONG},,-1)`,
  }
  return Object.entries(kinds).map(([name, formula]) => {
    const book = bookOf(list.map((row, r) => (r < 1000 ? [...row, null, formula(r)] : row)))
    const calc = new Calc(book)
    calc.value(book.sheets()[0], 0, 0)
    const value = seconds(() => readColumn(calc, book, 4, 0, 1000))
    return { name: `1,000 ${name} over 100,000 rows`, value, unit: 's', wanted: 'under 1 s' }
  })
}

function balances(): Measured[] {
  const kinds = {
    'running balance over 100,000 rows, from its end': (r: number) =>
      r ? `=C${r}+A${r + 1}-B${r + 1}` : '=A1-B1',
    'the same by SUM from the first row on': (r: number) => `=SUM(A$1:A${r + 1})`,
  }
  return Object.entries(kinds).map(([name, formula]) => {
    const book = bookOf(Array.from({ length: LONG }, (_, r) => [r % 97, r % 89, formula(r)]))
    const [sheet] = book.sheets()
    const calc = new Calc(book)
    const value = seconds(() => {
      for (let r = LONG - 1; r >= 0; r--) calc.value(sheet, r, 2)
    })
    if (typeof calc.value(sheet, LONG - 1, 2) !== 'number')
      throw new Error(`${cellName(LONG - 1, 2)} has no number`)
    return { name, value, unit: 's', wanted: 'under 1 s' }
  })
}

export async function run(): Promise<Measured[]> {
  return [...opening(largeSheet()), ...lookups(), ...balances()]
}
