// Charts in the real program: made and changed in their dialogs, following their cells, and on paper.

import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { BookSheetData } from '../../src/renderer/src/sheet/model/records'
import { run } from '../outside'
import { type Program, startProgram } from '../program'
import { ask, openBook, poll, ready } from './workbooks'

let program: Program
let page: Page

const SALES = [
  ['الدولة', 'المبيعات'],
  ['مصر', 120],
  ['البحرين', 777],
  ['المغرب', 90],
]
const cells: BookSheetData['cells'] = Object.fromEntries(
  SALES.flatMap((row, r) => row.map((v, c) => [`${r},${c}`, { v }])),
)

/**
 * The image's source is a URL-encoded SVG, so decoding it gives text that can be searched for
 * titles and values. The locator needs exactly one such image in the window. The default is worked
 * out at each call, after page has been set.
 */
const picture = async (window = page) =>
  decodeURIComponent((await window.locator('.sheet-object > img').getAttribute('src'))!)
/**
 * Gives undefined while the sheet has no objects, which is also the state that the last undo must
 * reach.
 */
const definition = async () => (await ask(page, 'objectsFull'))[0]?.chart
const option = (name: string) => page.getByRole('option', { name, exact: true })
const confirm = () => page.getByRole('button', { name: 'موافق' }).click()

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(() => program?.stop())

test('a map that was never on screen is in a print that the browser begins, and in the PDF', async () => {
  const chart = { type: 'map', title: 'Sales', range: 'A1:B4' }
  // Row index 70 puts the map far below the first screen, so nothing has drawn it before printing
  // begins.
  const objects = {
    map: { kind: 'map', anchor: { r: 70, c: 0, dx: 0, dy: 0 }, w: 480, h: 300, chart },
  } as const
  await openBook(program, page, 'far', { sheets: [{ name: 'far', cells, objects }] })
  // The images are counted between the two print events, within one call in the page, because the
  // print view is looked for only at that moment. Polling repeats the whole cycle until the map's
  // picture is there.
  const printedPictures = () =>
    page.evaluate(() => {
      dispatchEvent(new Event('beforeprint'))
      const { length } = document.querySelectorAll('.sheet-print img')
      dispatchEvent(new Event('afterprint'))
      return length
    })
  await poll(printedPictures).toBeGreaterThan(0)

  const path = join(program.folder, 'far.pdf')
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await page.locator('.toast', { hasText: 'far.pdf' }).waitFor()
  // Reading starts at page two because the table's own 777 is at the top of the sheet, on the
  // first page. A 777 after the title therefore comes from the map.
  expect((await run('pdftotext', ['-f', '2', '-layout', path, '-'])).stdout).toMatch(/Sales[\s\S]+777/)
})

test('a recommended chart is changed, follows its cells in two windows, and each step is undone alone', async () => {
  await openBook(program, page, 'sales', { sheets: [{ name: 'sales', rtl: true, cells }] })
  // Holds the chart's definition after each step, beginning with undefined for no chart. Each act
  // must be a single entry in the undo history, or the walk back at the end falls out of step.
  const steps: unknown[] = [undefined]
  const step = async (act: () => Promise<unknown>, expected: object) => {
    // Polling waits for the change to arrive; then the whole definition is kept, not just the
    // expected part.
    await act()
    await poll(definition).toMatchObject(expected)
    steps.push(await definition())
  }
  await ask(page, 'ins', 'recCharts')
  // The arrow key would have nothing to move through until the list is filled.
  await option('خريطة').waitFor()
  await page.keyboard.press('ArrowDown')
  await step(() => page.keyboard.press('Enter'), { type: 'column', range: 'A1:B4', title: '' })

  const [{ id }] = await ask(page, 'objects')
  await ask(page, 'ins', 'changeChartType', id)
  await option('الأخيرة').waitFor()
  await option('خطي').click()
  await step(() => option('خطوط مع علامات').dblclick(), { type: 'lineMarkers' })
  // Two settings go in with one call and must be undone together.
  await step(() => ask(page, 'ins', 'chartChange', { axisMax: 1000, trendline: 'linear' }, id), {
    axisMax: 1000,
  })

  await page.locator('.sheet-object').dblclick()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('العنوان').fill('مبيعات العام')
  await dialog.getByLabel('تسميات البيانات').check()
  // The dialog changes title and labels, and the trend line from the step before must survive
  // that.
  await step(confirm, { title: 'مبيعات العام', labels: true, trendline: 'linear' })
  await poll(picture).toMatch(/مبيعات العام.*trendline.*>777</)

  await ask(page, 'cmd', 'newWindow')
  const second = await program.window('sheet', 1)
  await poll(() => picture(second)).toContain('>777<')
  // Two selected rows make the insertion two rows high, so A1:B4 moves to A3:B6.
  await ask(page, 'select', '1:2')
  await step(() => ask(page, 'cmd', 'insert', 'rows'), { range: 'A3:B6' })
  // Bahrain's 777 was in B3 and is now in B5. The chart's definition stays the same, so nothing is
  // expected of it, but the entry still takes one undo and needs its place in the list.
  await step(() => ask(page, 'set', 'B5', '555'), {})
  for (const window of [page, second]) await poll(() => picture(window)).toContain('>555<')

  // Six steps were made, so six undos follow, from the newest back. The latest definition is left
  // out because it is the one in force before the first undo.
  for (const before of steps.slice(0, -1).reverse()) {
    await ask(page, 'cmd', 'undo')
    expect(await definition()).toEqual(before)
  }
})
