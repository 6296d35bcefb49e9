// A PivotTable over 100,000 rows: its dialog's preview, making it, and refreshing it.

import type { Page } from 'playwright-core'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import { startProgram } from '../program'
import { ask, openBook, ready } from '../sheet/workbooks'
import type { Figure } from './word.bench'

const ROWS = 100_000

function sales(): Record<string, CellRecord> {
  const cells = Object.fromEntries<CellRecord>(
    ['city', 'item', 'day', 'sum'].map((v, c) => [`0,${c}`, { v }]),
  )
  // Row 0 holds the headings, so the data runs from 1 to ROWS inclusive. As 12 and 47 have no
  // common factor, all 564 pairs of city and item occur, which gives the table its 564 rows; the
  // 31 days give its columns.
  for (let r = 1; r <= ROWS; r++) {
    cells[`${r},0`] = { v: `مدينة ${r % 12}` }
    cells[`${r},1`] = { v: `صنف ${r % 47}` }
    // The days are plain serial numbers, 31 in a row, and only the format shows them as dates.
    cells[`${r},2`] = { v: 46_023 + (r % 31), s: { fmt: 'yyyy-mm-dd' } }
    cells[`${r},3`] = { v: (r % 997) / 4 }
  }
  return cells
}

/** The ms from a click to the end of the first frame in which `shown` is on screen and `gone` is not. */
function clickTime(page: Page, target: string, shown: string, gone = '.sheet-waiting'): Promise<number> {
  return page.evaluate(
    async ([target, shown, gone]) => {
      const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
      // Lets the work of the click before settle outside the measured time.
      await pause(700)
      const start = performance.now()
      document.querySelector<HTMLElement>(target)!.click()
      // One frame passes before the first look, since a preview from the last click may still be
      // on screen. After 20 seconds the loop gives up and the time so far is returned.
      do await new Promise(requestAnimationFrame)
      while (
        (!document.querySelector(shown) || document.querySelector(gone)) &&
        performance.now() - start < 20_000
      )
      await pause(0)
      return performance.now() - start
    },
    [target, shown, gone],
  )
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    await openBook(program, page, 'sales', { sheets: [{ name: 'Sales', cells: sales() }] })
    await page.locator('.save-state[data-state="saved"]').waitFor()
    await page.waitForTimeout(3000)
    await ask(page, 'ins', 'pivot')
    await page.locator('.pivot-fields').waitFor()
    const previews: number[] = []
    // Each click adds a field to those already chosen, so the preview grows from a single sum to
    // the full table of cities, items and days.
    for (const name of ['sum: قيم', 'city: صفوف', 'item: صفوف', 'day: أعمدة']) {
      previews.push(await clickTime(page, `[aria-label="${name}"]`, '.pivot-preview table'))
    }
    const tab = '[role="tab"][data-ar="تحليل PivotTable"]'
    // The tab of the PivotTable tools stands for a finished table, and the dialog must have closed
    // as well.
    const making = await clickTime(page, '.modal .primary', tab, '.modal')
    await page.locator(tab).click()
    // The tab is on screen from the start here, so it is the end of `.sheet-waiting` that decides.
    const refreshing = await clickTime(page, 'button[data-ar="تحديث"]', tab)
    return [
      {
        name: 'the slowest preview of 100,000 rows',
        value: Math.max(...previews),
        unit: 'ms',
        wanted: 'under 200',
      },
      { name: 'making it, 564 rows by 31 columns', value: making, unit: 'ms', wanted: 'under 1000' },
      { name: 'refreshing it', value: refreshing, unit: 'ms', wanted: 'under 1000' },
    ]
  } finally {
    await program.stop()
  }
}
