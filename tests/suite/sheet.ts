// The spreadsheet's scenes for the walk through every control.

import type { Page } from 'playwright-core'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import type { BookData, CondRule } from '../../src/renderer/src/sheet/model/records'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { ask, ready } from '../sheet/workbooks'
import { go, showNew } from './documents'
import { type App, TAB_STRIP } from './walker'

/**
 * Holds one small workbook and the scenes in which the walker presses the spreadsheet's controls.
 * For a new document the walker calls `open`, puts the result of `hooks` into the page, runs the
 * scene's `enter` and then its `select`. The functions inside `hooks` run in the browser and reach
 * the workbook through `__gridmont`, while `open`, `enter` and `select` steer the page from the
 * test.
 */
const ROWS = [
  ['Town', 'Item', 'Amount', 'Double'],
  ['South', 'Tea', 12.5, '=C2*2'],
  ['North', 'Dates', 3, '=C3*2'],
  ['West', 'Tea', 40, '=C4*2'],
  ['North', 'Coffee', 7, '=C5*2'],
]
/**
 * Keys are row and column counted from zero: 'Tea' in the first data row is '1,1', and '=C2*2'
 * becomes { f: '=C2*2' } under '1,3'.
 */
const cells = Object.fromEntries(
  ROWS.flatMap((row, r) =>
    row.map((v, c) => [`${r},${c}`, String(v).startsWith('=') ? { f: String(v) } : { v }]),
  ),
)
/** Something for each command that clears. */
const MARKED = { v: 3, s: { i: true }, note: 'Checked', link: 'https://example.com/' }
const RULE: CondRule = {
  id: 'bars',
  range: { top: 1, left: 2, bottom: 4, right: 2 },
  kind: 'bars',
  colors: ['#638ec6'],
}
/**
 * The marked cell must follow the spread: it replaces the plain 3 at '2,2' with the same number
 * plus style, note and link.
 */
const BOOK: BookData = {
  sheets: [
    { name: 'Sales', rtl: false, cells: { ...cells, '2,2': MARKED }, cond: [RULE] },
    { name: 'Other' },
  ],
}

const select = (range: string) => async (page: Page) => {
  await page.evaluate(range => {
    __gridmont!.cmd('goToText', range)
    document.querySelector<HTMLElement>('.grid-input')?.focus()
  }, range)
}

/**
 * Clicks the middle of the first object. With no object on the sheet, or one without a visible
 * box, it does nothing and does not fail.
 */
async function selectObject(page: Page): Promise<void> {
  const [object] = await page.locator('.sheet-object').all()
  const box = await object?.boundingBox()
  if (box) await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2)
}

async function submit(page: Page): Promise<void> {
  await page.locator('.modal .primary').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

export const SHEET: App = {
  kind: 'sheet',
  hooks: () => ({
    // Equal books must give equal text, so keys are sorted and empty plain objects dropped: { b:
    // 1, a: {} } becomes {"b":1}. A closed workbook gives 'null'.
    content: () =>
      // A control may have closed the workbook.
      JSON.stringify(document.querySelector('.sheet-area') && __gridmont!.book(), (_name, value) =>
        value?.constructor === Object
          ? Object.keys(value).length
            ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => a.localeCompare(b)))
            : undefined
          : value,
      ),
    selection: () =>
      document.querySelector('.sheet-area')
        ? `${__gridmont!.sheetName()}!${__gridmont!.selection()} ${document.querySelector('.status-bar > *')?.textContent}`
        : 'closed',
    undo: () => __gridmont!.cmd('undo'),
  }),
  async open(program, page) {
    await showNew(program, page, 'sheet', ydoc => loadBookData(new Workbook(ydoc), BOOK))
    await ready(page, 'Walk')
  },
  scenes: [
    {
      name: 'cells',
      select: select('Sales!C2:D4'),
      tabs: [
        'Home',
        'Insert',
        'Draw',
        'Page Layout',
        'Formulas',
        'Data',
        'Review',
        'View',
        'Automate',
        'Help',
        'File',
      ],
      bars: TAB_STRIP,
    },
    {
      name: 'a table',
      async enter(page) {
        // The walker calls `enter` before `select`, so the shortcut acts on the selection that a
        // new workbook starts with.
        await page.keyboard.press('Control+T')
        await submit(page)
      },
      select: select('Sales!B2'),
      tabs: ['Table Design'],
    },
    {
      name: 'a PivotTable',
      async enter(page) {
        await go(page, 'Insert', 'PivotTable')
        // 'Town' and 'Amount' are headings in ROWS and must change with them.
        for (const role of ['Town: Rows', 'Amount: Values']) await page.getByLabel(role).click()
        await submit(page)
      },
      select: select('A4'),
      tabs: ['PivotTable Analyze'],
    },
    {
      name: 'a chart',
      enter: page => ask(page, 'ins', 'chart', 'column'),
      select: selectObject,
      tabs: ['Chart Design'],
    },
    {
      name: 'a shape',
      enter: page => ask(page, 'ins', 'shape', 'heart'),
      select: selectObject,
      tabs: ['Shape Format'],
    },
  ],
}
