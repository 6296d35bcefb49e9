// Keys in a workbook of 200,000 cells with 20,000 formulas, while the change log runs and a review pane is open.

import { workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { startProgram } from '../program'
import { ask, chooseFile, ready } from '../sheet/workbooks'
import { largeSheet } from './largeWorkbook'
import { keyTimes } from './sheetScreen.bench'
import { type Figure, part } from './word.bench'

const PANES = ['showChanges', 'accessibility', 'performance', 'thesaurus', 'translate']
const KEYS = { ArrowDown: 'an arrow', Enter: 'a committed entry' }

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
    for (const pane of PANES) {
      await ask(page, 'review', pane)
      await page.locator('.side-pane').waitFor()
      await page.locator('.grid-input').focus()
      const times = await keyTimes(page)
      for (const [key, name] of Object.entries(KEYS)) {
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
