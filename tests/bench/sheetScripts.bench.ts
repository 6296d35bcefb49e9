// Scripts: how soon the first one runs, how fast they write and read, and how soon an endless one is stopped.

import { startProgram } from '../program'
import { runInEditor } from '../sheet/scripts'
import { ready } from '../sheet/workbooks'
import type { Figure } from './word.bench'

/**
 * Put at the start of each script that touches cells, as every script runs on its own and needs
 * its own `sheet`.
 */
const SHEET = 'const sheet = workbook.getActiveWorksheet()'

/**
 * The order counts: the first entry has to stay first, since after it the scripting engine has
 * already run once. The last entry also checks the result: B1 has to be twice A1 right after each
 * write, and a stale value throws, which ends the whole benchmark.
 */
const RUNS = [
  { name: 'the first script', wanted: 'under 400', body: 'return 1' },
  {
    name: '50,000 setValue calls',
    wanted: 'under 1500',
    body: `${SHEET}; for (let r = 0; r < 50000; r++) sheet.getCell(r, 3).setValue(r)`,
  },
  {
    name: '10,000 rounds of writing a cell and reading a formula on it',
    wanted: 'under 2000',
    body: `${SHEET}; sheet.getRange("B1").setFormula("=A1*2")
      for (let i = 0; i < 10000; i++) {
        sheet.getRange("A1").setValue(i)
        if (sheet.getRange("B1").getValue() !== i * 2) throw new Error("stale")
      }`,
  },
]

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    await page.locator('[role="tab"][data-ar="أتمتة"]').click()
    await page.locator('button[data-ar="سكربت جديد"]').click()
    await page.waitForTimeout(2000) // the program's own start is over
    const figures: Figure[] = []
    for (const { name, wanted, body } of RUNS) {
      const status = await runInEditor(page, body)
      // The time comes from the program's own message, which says that the run has ended and gives
      // its ms in brackets. A script that failed leaves another text, which is thrown as it stands
      // and so names the reason.
      const ms = /^انتهى التشغيل \((\d+)/.exec(status)
      if (!ms) throw new Error(status)
      figures.push({ name, value: Number(ms[1]), unit: 'ms', wanted })
    }
    // An endless script has no finishing time to read, so the clock runs here, around the whole
    // call. That includes what `runInEditor` does to enter and start the script.
    const start = performance.now()
    await runInEditor(page, 'for (;;) {}')
    const value = performance.now() - start
    return [...figures, { name: 'an empty endless loop is stopped', value, unit: 'ms', wanted: 'under 5000' }]
  } finally {
    await program.stop()
  }
}
