// A query of a text file with 100,000 rows: loading it, and refreshing it unchanged.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { startProgram } from '../program'
import { ask, ready } from '../sheet/workbooks'
import type { Figure } from './word.bench'

const ROWS = 100_000

function sales(): string {
  // Days beyond the month's end roll over, so r = 31 gives 2025-02-01. UTC on both sides keeps the
  // time zone from shifting the date.
  const day = (r: number) => new Date(Date.UTC(2025, 0, 1 + (r % 701))).toISOString().slice(0, 10)
  const rows = Array.from({ length: ROWS }, (_, r) => `${day(r)},صنف ${r % 40},${r % 17},${(r * 37) / 100}`)
  return ['day,item,count,sum', ...rows].join('\n')
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    const path = join(program.folder, 'sales.csv')
    writeFileSync(path, sales())
    program.answer({ kind: 'open', answer: path })
    await ask(page, 'data', 'getData', 'csv')
    await page.locator('.query-table').waitFor()
    // The preview of the file is already shown, so reading it for that is left out of the time.
    const start = performance.now()
    await page.getByText('إغلاق وتحميل').click()
    await page.locator('.query-entry').waitFor({ timeout: 120_000 })
    const loading = performance.now() - start

    await page.waitForTimeout(3000)
    // The loaded rows must be stored first, or their bytes would be counted as the refresh's.
    await page.locator('.save-state[data-state="saved"]').waitFor({ timeout: 120_000 })
    const sent = await page.evaluate(async () => {
      let bytes = 0
      const { send } = WebSocket.prototype
      // Replaced on the prototype, so that sockets already open are counted too. It has to be a
      // `function`, as `this` is the socket to send on.
      WebSocket.prototype.send = function (data: any) {
        // Buffers have `byteLength`, blobs `size` and strings `length`, which counts UTF-16 units
        // rather than bytes.
        bytes += data.byteLength ?? data.size ?? data.length
        send.call(this, data)
      }
      await globalThis.__gridmont!.data('refreshAll')
      // Gives whatever is sent shortly after the refresh time to be counted.
      await new Promise(resolve => setTimeout(resolve, 2000))
      return bytes
    })
    return [
      {
        name: 'a query loads 100,000 rows of four columns',
        value: loading,
        unit: 'ms',
        wanted: 'under 5000',
      },
      { name: 'refreshing it unchanged sends', value: sent, unit: 'bytes', wanted: 'under 2048' },
    ]
  } finally {
    await program.stop()
  }
}
