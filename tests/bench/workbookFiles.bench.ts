// Workbook files under load: a large one opened and calculated beside LibreOffice, and long delimited texts.

import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as Y from 'yjs'
import { Calc } from '../../src/renderer/src/sheet/calc/calc'
import { workbookFile } from '../../src/renderer/src/sheet/calc/reference/libreOffice'
import { readCsv, readXlsx } from '../../src/renderer/src/sheet/files'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import type { Typed } from '../../src/renderer/src/sheet/model/testing'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'

interface Measured {
  name: string
  value: number
  unit: string
  wanted: string
}

const ROWS = 20_000
const FORMULAS = 9 // their column
const WORDS = ['قلم', 'دفتر', 'كتاب', 'ورق', 'pen', 'book', 'ink']

/** Nine columns of values, and a formula at the end of each row. */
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

const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]

async function seconds(act: () => unknown): Promise<number> {
  const started = performance.now()
  await act()
  return (performance.now() - started) / 1000
}

async function openAndCalculate(file: Uint8Array): Promise<void> {
  const { book: data } = await readXlsx(file)
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  const calc = new Calc(book)
  const [sheet] = book.sheets()
  for (let r = 0; r < ROWS; r++) calc.value(sheet, r, FORMULAS)
  calc.close()
}

/** What LibreOffice needs to open and calculate the file, less its own start; null where it is not installed. */
async function referenceSeconds(file: Uint8Array): Promise<number | null> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const convert = (name: string, content: Uint8Array) => {
    const path = join(folder, name)
    writeFileSync(path, content)
    const profile = `-env:UserInstallation=file://${folder}/profile`
    const args = [profile, '--headless', '--convert-to', 'csv', '--outdir', join(folder, 'out'), path]
    return seconds(() => execFileSync('soffice', args, { stdio: 'ignore' }))
  }
  try {
    const empty = workbookFile([[1]])
    await convert('first.xlsx', empty) // makes the profile
    const start = median([await convert('a.xlsx', empty), await convert('b.xlsx', empty)])
    return (await convert('large.xlsx', file)) - start
  } catch {
    return null
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

export async function run(): Promise<Measured[]> {
  const file = workbookFile(largeSheet(), 'single')
  const reference = await referenceSeconds(file)
  const times: number[] = []
  for (let turn = 0; turn < 3; turn++) times.push(await seconds(() => openAndCalculate(file)))
  const lines = Array.from({ length: 300_000 }, (_, r) => `${r},${WORDS[r % 7]},${(r % 977) / 4},2026-01-15`)
  const csv = new TextEncoder().encode(lines.join('\r\n'))
  return [
    {
      name: 'an XLSX file of 200,000 cells with 20,000 formulas: opened and calculated',
      value: median(times),
      unit: 's',
      wanted: `under 2.3 s${reference === null ? '' : `; LibreOffice ${reference.toFixed(1)} s`}`,
    },
    {
      name: 'a CSV file of 300,000 rows: read',
      value: await seconds(() => readCsv(csv)),
      unit: 's',
      wanted: 'under 5 s',
    },
  ]
}
