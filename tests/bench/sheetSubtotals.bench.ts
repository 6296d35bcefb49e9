// Subtotals on a long list.

import type { Page } from 'playwright-core'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import { startProgram } from '../program'
import { ask, openBook, ready } from '../sheet/workbooks'
import type { Figure } from './word.bench'

const ROWS = 20_000
/**
 * 20,000 rows in 500 groups make 40 rows for each.
 */
const GROUPS = 500

function sales(): Record<string, CellRecord> {
  const cells: Record<string, CellRecord> = {}
  for (let r = 0; r <= ROWS; r++) {
    // Rows of one group stand together, as subtotals need them: rows 1 to 40 give ceil(r / 40) = 1
    // and row 41 starts group 2. Row 0 gets the headers a, b, c and d.
    const row = r ? [`مدينة ${Math.ceil((r * GROUPS) / ROWS)}`, `صنف ${r % 30}`, r % 9, r % 997] : [...'abcd']
    for (const [c, v] of row.entries()) cells[`${r},${c}`] = { v }
  }
  return cells
}

/** The ms from OK to the frame after the grand total can be read. */
async function subtotalTime(page: Page, fn: string): Promise<number> {
  // Waits for the last change to be stored. For the second call this is the first call's
  // subtotals.
  await page.locator('.save-state[data-state="saved"]').waitFor()
  await ask(page, 'data', 'subtotal')
  await page.getByLabel('استخدام الدالة', { exact: true }).selectOption(fn)
  return page.evaluate(
    async cell => {
      // The cell is where the grand total will stand: one header, 20,000 rows, 500 group totals
      // and the grand total itself make D20502. It is empty before the first call and holds the
      // old total before the second.
      const total = () => globalThis.__gridmont!.shown(cell)
      const [before, start] = [total(), performance.now()]
      document.querySelector<HTMLElement>('.modal-actions .primary')!.click()
      // Ends when the cell shows something else, or after 60 seconds, so a total that doesn't
      // change gives a long time instead of a hang.
      while (total() === before && performance.now() - start < 60_000)
        await new Promise(requestAnimationFrame)
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
      return performance.now() - start
    },
    `D${ROWS + GROUPS + 2}`,
  )
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    await openBook(program, page, 'sales', { sheets: [{ name: 'Sales', cells: sales() }] })
    const figure = async (name: string, fn: string): Promise<Figure> => ({
      name,
      value: await subtotalTime(page, fn),
      unit: 'ms',
      wanted: 'under 3000',
    })
    // The order matters, because the second call replaces what the first has inserted. Function 9
    // is the sum and 4 the maximum, so the grand total differs between them and the wait in
    // `subtotalTime` can see the change.
    return [await figure('subtotals for 500 groups in 20,000 rows', '9'), await figure('replacing them', '4')]
  } finally {
    await program.stop()
  }
}
