// The dialogs of charts in the real program, over 2,000 rows of five series.

import type { Page } from 'playwright-core'
import { startProgram } from '../program'
import { ask, openBook, ready } from '../sheet/workbooks'
import type { Figure } from './word.bench'

/** The ms from a command until the frame that shows the previews of its dialog. */
const opening = (page: Page, ...command: string[]) =>
  page.evaluate(async command => {
    // Asked anew at every turn of the loop, because the images are not on the page before the
    // dialog is.
    const previews = () => [...document.querySelectorAll<HTMLImageElement>('img.chart-preview')]
    const start = performance.now()
    // The command is given inside the page, so the way from the test to the browser is not in the
    // time.
    globalThis.__gridmont!.ins(...command)
    // `every` is true for an empty list: without the check of the length the wait would end before
    // the dialog has any image.
    while (!previews().length || !previews().every(image => image.complete))
      await new Promise(requestAnimationFrame)
    // A frame callback runs before its frame is painted. The timer lets that painting go first.
    await new Promise(resolve => setTimeout(resolve))
    return performance.now() - start
  }, command)

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    const row = (r: number) => [`صنف ${r}`, ...[1, 2, 3, 4, 5].map(c => (r * 7919 * c) % 1000)]
    // One name and five numbers in each row, stored under "row,column". Row 1 has 919, 838, 757,
    // 676 and 595.
    const cells = Array.from({ length: 2000 }, (_, r) => row(r).map((v, c) => [`${r},${c}`, { v }]))
    await openBook(program, page, 'long', {
      sheets: [{ name: 'long', cells: Object.fromEntries(cells.flat()) }],
    })
    await page.waitForTimeout(2000)
    const insert = await opening(page, 'recCharts')
    await page.keyboard.press('Enter')
    await page.waitForTimeout(1000)
    // The id is that of the chart just inserted with Enter, so that chart has to be in the sheet
    // by now: with no objects, `[0].id` would throw.
    const change = await opening(page, 'editObject', (await ask(page, 'objects'))[0].id)
    return [
      {
        name: 'Insert Chart shows its previews, the first time',
        value: insert,
        unit: 'ms',
        wanted: 'under 300',
      },
      { name: 'Change Chart shows all 25 kinds', value: change, unit: 'ms', wanted: '' },
    ]
  } finally {
    await program.stop()
  }
}
