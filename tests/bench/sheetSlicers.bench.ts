// Slicers and timelines on a table of 100,000 rows.

import type { Page } from 'playwright-core'
import type { CellRecord, SheetObject } from '../../src/renderer/src/sheet/model/records'
import { startProgram } from '../program'
import { openBook, ready } from '../sheet/workbooks'
import { type Figure, part } from './word.bench'

const ROWS = 100_000
/**
 * Clicks for each control. The first five buttons are used, one for each click, so both controls
 * need at least five.
 */
const PICKS = 5

/**
 * Keys are `row,column`, counted from 0. The remainders give 12 cities, 701 days in succession and
 * sums from 0 to 996, the same on each run.
 */
function sales(): Record<string, CellRecord> {
  const cells: Record<string, CellRecord> = { '0,0': { v: 'city' }, '0,1': { v: 'day' }, '0,2': { v: 'sum' } }
  for (let r = 1; r <= ROWS; r++) {
    cells[`${r},0`] = { v: `مدينة ${r % 12}` }
    cells[`${r},1`] = { v: 45_000 + (r % 701), s: { fmt: 'yyyy-mm-dd' } }
    cells[`${r},2`] = { v: r % 997 }
  }
  // The formula counts rows from 1, so data rows 1 to 100,000 are C2 to C100001 and the total
  // stands just below them. Function 109 sums without the hidden rows, so each pick makes the
  // total be worked out again.
  cells[`${ROWS + 1},2`] = { f: `=SUBTOTAL(109,C2:C${ROWS + 1})` }
  return cells
}

/**
 * `table: 't'` has to match the key under which `run` puts the table into `tables`. `col` counts
 * from the table's first column: 0 for the cities, 1 for the days.
 */
const control = (kind: SheetObject['kind'], col: number, c: number, w: number, h: number): SheetObject => ({
  kind,
  anchor: { r: 0, c, dx: 0, dy: 0 },
  w,
  h,
  filter: { table: 't', col },
})

/** The median ms from a click to the frame that shows how many rows are left. */
async function pickTime(page: Page, buttons: string): Promise<number> {
  // Clicks and waits inside the page, so that messages between the two processes don't add to the
  // times.
  const times = await page.evaluate(
    async ([buttons, count]) => {
      const times: number[] = []
      const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
      const status = () => document.querySelector('.status-bar')!.textContent
      for (let i = 0; i < count; i++) {
        // Gives the work of the pick before time to end.
        await pause(700)
        const [before, start] = [status(), performance.now()]
        // Looked up again for each click, since drawing the last pick may have replaced the
        // buttons.
        const button = document.querySelectorAll(buttons)[i]
        // The first click is plain and the later ones hold both Ctrl and Shift.
        button.dispatchEvent(new MouseEvent('click', { bubbles: true, ctrlKey: i > 0, shiftKey: i > 0 }))
        // The status bar's text is the sign that the filter is done, so each click has to change
        // it. If it stays the same, the loop gives up after 10 seconds and that time goes into the
        // list.
        while (status() === before && performance.now() - start < 10_000)
          await new Promise(requestAnimationFrame)
        // Moves on from the frame callback to a task after it, so the painting of the frame is
        // counted too.
        await pause(0)
        times.push(performance.now() - start)
      }
      return times
    },
    [buttons, PICKS] as const,
  )
  return part(times, 0.5)
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    // From the header to the totals row: row 0, the 100,000 data rows and row 100,001.
    const range = { top: 0, left: 0, bottom: ROWS + 1, right: 2 }
    const tables = { t: { name: 'Sales', range, style: 'green', header: true, totals: true, banded: true } }
    const objects = { a: control('slicer', 0, 4, 180, 230), b: control('timeline', 1, 7, 420, 110) }
    await openBook(program, page, 'sales', { sheets: [{ name: 'Sales', cells: sales(), tables, objects }] })
    await page.locator('.save-state[data-state="saved"]').waitFor()
    await page.locator('.timeline-strip button').first().waitFor()
    await page.waitForTimeout(3000)
    const figure = async (name: string, buttons: string): Promise<Figure> => ({
      name: `${name} filters 100,000 rows with a total`,
      value: await pickTime(page, buttons),
      unit: 'ms',
      wanted: 'under 500',
    })
    // The slicer's picks stay in force while the timeline is measured, so the order of the two is
    // part of what the second figure means.
    return [
      await figure('a slicer', '.slicer-button'),
      await figure('a timeline, after that,', '.timeline-strip button'),
    ]
  } finally {
    await program.stop()
  }
}
