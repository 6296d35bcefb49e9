// Keys in a workbook of 200,000 cells with 20,000 formulas, while the change log runs and a review pane is open.

import type { Page } from 'playwright-core'
import { workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { startProgram } from '../program'
import { ask, chooseFile, ready } from '../sheet/workbooks'
import { largeSheet } from './largeWorkbook'
import { keyTimes } from './sheetScreen.bench'
import { type Figure, part } from './word.bench'

/**
 * The last one is still open when `commentsPane` starts, which closes it by its place in this
 * list.
 */
const PANES = ['showChanges', 'accessibility', 'performance', 'thesaurus', 'translate']
const THREADS = 50
/**
 * The properties are also the keys under which `keyTimes` returns its lists of times.
 */
const KEYS = { ArrowDown: 'an arrow', Enter: 'a committed entry' }

async function reviewPane(page: Page, pane: string): Promise<void> {
  await ask(page, 'review', pane)
  await page.locator('.side-pane').waitFor()
}

async function commentsPane(page: Page): Promise<void> {
  await ask(page, 'review', PANES.at(-1)) // closes it
  await page.locator('button[data-ar="تعليقات"]').first().click()
  // One thread to a cell, from B1 to B50; the selection then goes back to the top.
  for (let row = 1; row <= THREADS; row++) {
    await ask(page, 'select', `B${row}`)
    await page.getByPlaceholder('ابدأ محادثة').fill(`Why ${row}?`)
    await page.keyboard.press('Control+Enter')
  }
  await ask(page, 'select', 'B1')
}

/** With the most cells that one range adds. */
async function watchWindow(page: Page): Promise<void> {
  // Closes the comments, so that they don't add to the times of the watch window.
  await page.locator('.pane-head').getByTitle('إغلاق').click()
  await page.locator('[role="tab"][data-ar="صيغ"]').click()
  await page.locator('button[data-ar="نافذة المراقبة"]').click()
  // 21 columns by 51 rows make 1,071 cells, the number in this opener's name.
  await ask(page, 'select', 'A1:U51')
  await page.getByText('إضافة مراقبة…').click()
  await page.getByRole('dialog').getByRole('button', { name: 'إضافة', exact: true }).click()
  // A row for A1 in the window shows that the watches have been added.
  await page.getByRole('cell', { name: 'A1', exact: true }).waitFor()
  await ask(page, 'select', 'B1')
}

/**
 * The order matters: all of them run on the same page, and the last two each begin by closing what
 * the one before left open.
 */
const OPENERS: [string, (page: Page, pane: string) => Promise<void>][] = [
  ...PANES.map((pane): [string, typeof reviewPane] => [pane, reviewPane]),
  [`${THREADS} threads`, commentsPane],
  ['1,071 watches', watchWindow],
]

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    await chooseFile(program, page, 'large.xlsx', workbookFile(largeSheet(), 'single'))
    await ready(page, 'large')
    await page.locator('.save-state[data-state="saved"]').waitFor()
    await page.waitForTimeout(3000)
    const figures: Figure[] = []
    for (const [pane, open] of OPENERS) {
      await open(page, pane)
      // Opening a pane may leave the focus in it, and the timed keys must reach the grid.
      await page.locator('.grid-input').focus()
      const times = await keyTimes(page)
      for (const [key, name] of Object.entries(KEYS)) {
        // Two keys for each of the seven openers make 14 figures.
        figures.push({
          name: `${pane}: ${name}, median`,
          value: part(times[key], 0.5),
          unit: 'ms',
          wanted: 'under 50',
        })
      }
    }
    return figures
  } finally {
    await program.stop()
  }
}
