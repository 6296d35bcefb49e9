// Sheets on paper in the real program: a long list as a PDF, and the Page Layout view of a very long one.

import { statSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { type Program, startProgram } from '../program'
import { chooseFile } from '../sheet/workbooks'
import { median, WORDS } from './largeWorkbook'
import { libreOfficeTime } from './sheetScreen.bench'
import type { Figure } from './word.bench'

const PATIENCE = 300_000
const EDITS = 9

async function openList(
  program: Program,
  page: Page,
  name: string,
  rows: number,
  cols: number,
): Promise<void> {
  // The first column takes a word and the others quarters of a number: row 1, column 2 gives
  // 15,838 % 10,000 / 4 = 1,459.5.
  const row = (r: number) =>
    Array.from({ length: cols }, (_, c) => (c ? ((r * 7919 * c) % 10_000) / 4 : WORDS[r % WORDS.length]))
  await chooseFile(
    program,
    page,
    `${name}.xlsx`,
    workbookFile(Array.from({ length: rows }, (_, r) => row(r))),
  )
  // The title shows that the book is open, but its first saving may still be under way. Both waits
  // get the long limit because one of the lists has 100,000 rows.
  await page.waitForFunction(name => document.title.startsWith(name), name, { timeout: PATIENCE })
  await page.locator('.save-state[data-state="saved"]').waitFor({ timeout: PATIENCE })
  await page.waitForTimeout(3000)
}

async function measurePdf(program: Program, page: Page): Promise<Figure[]> {
  await openList(program, page, 'printed', 5000, 8)
  const path = join(program.folder, 'printed.pdf')
  // Must be set before F12, which asks for the path.
  program.answer({ kind: 'save', answer: path })
  const start = performance.now()
  await page.keyboard.press('F12')
  // The toast that names the file marks the end of the export; the size is read from disk only
  // after it.
  await page.locator('.toast', { hasText: 'printed.pdf' }).waitFor({ timeout: PATIENCE })
  const ours = (performance.now() - start) / 1000
  // Run after the program's own time has been taken, so that neither slows the other. It is there
  // for comparison, which is why its figure has no target.
  const theirs = libreOfficeTime(program.folder, join(program.folder, 'printed.xlsx'), 'pdf')
  const name = '5,000 rows of eight columns as a PDF'
  return [
    { name, value: ours, unit: 's', wanted: 'under 8' },
    { name: `${name}: its size`, value: statSync(path).size / 1e6, unit: 'MB', wanted: 'under 2' },
    { name: `${name}: LibreOffice, with its start`, value: theirs, unit: 's', wanted: '' },
  ]
}

/** The ms from a click on the view's button, or from an entry, until the frame that shows it is drawn. */
const timeOf = (page: Page, entry: string | null) =>
  page.evaluate(async entry => {
    const start = performance.now()
    // A null entry stands for opening the view by its button.
    if (entry) globalThis.__gridmont!.set('A2', entry)
    else document.querySelector<HTMLElement>('.rb[data-ar="تخطيط الصفحة"]')!.click()
    // At least one frame passes before the first look, and the timeout lets its painting count.
    // For an entry, the stage must contain that text; for null, the empty string matches as soon
    // as there is a stage. The loop has no time limit of its own.
    do await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    while (!document.querySelector('.print-stage')?.textContent.includes(entry ?? ''))
    return performance.now() - start
  }, entry)

async function measureView(program: Program, page: Page): Promise<Figure[]> {
  await openList(program, page, 'viewed', 100_000, 4)
  await page.locator('[role="tab"][data-ar="عرض"]').click()
  const opening = await timeOf(page, null)
  const edits: number[] = []
  // Each round enters another text, so the one before can't end the wait early.
  for (let n = 0; n < EDITS; n++) edits.push(await timeOf(page, `edit ${n}`))
  const name = 'the Page Layout view of 100,000 rows'
  return [
    { name: `${name} opens`, value: opening, unit: 'ms', wanted: 'under 500' },
    { name: `${name} follows an edit`, value: median(edits), unit: 'ms', wanted: 'under 100' },
  ]
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await page.locator('.grid-input:focus').waitFor({ state: 'attached' })
    // The PDF is finished before the second list is opened, as the elements are evaluated in
    // order.
    return [...(await measurePdf(program, page)), ...(await measureView(program, page))]
  } finally {
    await program.stop()
  }
}
