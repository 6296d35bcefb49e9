// Formula auditing in a workbook of 200,000 cells, 20,000 of them formulas.

import type { Page } from 'playwright-core'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import { startProgram } from '../program'
import { ask, openBook, ready } from '../sheet/workbooks'
import { type Figure, part } from './word.bench'

/**
 * Each row holds nine numbers and one formula, so 20,000 rows make the 200,000 cells.
 */
const ROWS = 20_000
const ROUNDS = 5

function ledger(): Record<string, CellRecord> {
  const cells: Record<string, CellRecord> = {}
  for (let r = 0; r < ROWS; r++) {
    for (let c = 0; c < 9; c++) cells[`${r},${c}`] = { v: (r * 7 + c) % 101 }
    // Column J sums its own row and adds the J above it, as `r` counts from zero and cell names
    // from one: r = 1 gives =SUM(A2:I2)+J1. The chain starts afresh at every hundredth row, so
    // J101 reads no J100 and no chain is longer than 100 formulas.
    cells[`${r},9`] = { f: `=SUM(A${r + 1}:I${r + 1})${r % 100 ? `+J${r}` : ''}` }
  }
  return cells
}

/** From the press to the frame with the arrow; straight after an edit, so that nothing is known yet. */
async function traceTime(page: Page, round: number): Promise<number> {
  await ask(page, 'select', `A${round + 1}`)
  return page.evaluate(async round => {
    const painted = async () => {
      // The callback of a frame runs before that frame is painted; the timeout after it lets the
      // painting come into the time.
      await new Promise(requestAnimationFrame)
      await new Promise(resolve => setTimeout(resolve))
    }
    // The edit and its own frame are over before the clock starts, so only the trace is timed.
    globalThis.__gridmont!.set('B1', String(round))
    await painted()
    const start = performance.now()
    document.querySelector<HTMLElement>('button[data-ar="تتبع التوابع"]')!.click()
    await painted()
    return performance.now() - start
  }, round)
}

/** From the entry to the status bar's saying so. */
const circleTime = (page: Page, text: string) =>
  page.evaluate(async text => {
    const isShown = () => document.querySelector('.status-bar')!.textContent!.includes('مراجع دائرية')
    const start = performance.now()
    globalThis.__gridmont!.set('A1', text)
    // A formula waits for the message to appear, a plain value for it to go. After ten seconds the
    // loop gives up and returns the time so far.
    while (isShown() !== text.startsWith('=') && performance.now() - start < 10_000)
      await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, text)

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    await openBook(program, page, 'ledger', { sheets: [{ name: 'Ledger', cells: ledger() }] })
    await page.locator('.save-state[data-state="saved"]').waitFor()
    await page.locator('[role="tab"][data-ar="صيغ"]').click()
    await page.waitForTimeout(3000)
    const traces: number[] = []
    const circles: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      traces.push(await traceTime(page, round))
      // J50 reaches A1 through J49 down to J1, so this closes a circle of 51 cells.
      circles.push(await circleTime(page, '=J50'))
      // Breaks the circle again, untimed; otherwise the message would still stand in the next
      // round and end its wait at once.
      await circleTime(page, '1')
    }
    return [
      {
        name: 'Trace Dependents among 20,000 formulas',
        value: part(traces, 0.5),
        unit: 'ms',
        wanted: 'under 100',
      },
      {
        name: 'a new circle shows in the status bar',
        value: part(circles, 0.5),
        unit: 'ms',
        wanted: 'under 500',
      },
    ]
  } finally {
    await program.stop()
  }
}
