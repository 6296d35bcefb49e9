// Measurements of files: a long Word file beside LibreOffice's own work on it, and one full of photographs.
import { openBuiltPage } from '../files/builtPage'
import { openOffice } from '../files/office'
import type { Measurement } from './drawing.bench'

const ROUNDS = 3

export async function run(): Promise<Measurement[]> {
  const page = await openBuiltPage('tests/bench/filesPage.ts')
  const office = openOffice()
  try {
    // Must come before any openAndSave, because the page keeps these bytes and opens them in each
    // round. The copy returned as Base64 gives LibreOffice the same file.
    const file = Buffer.from(await page.call<string>('makeLong'), 'base64')
    await office.read('first.docx', file.subarray(), 'txt') // its first start makes a profile
    const theirs: number[] = []
    const ours: number[] = []
    // Both are timed in the same round, so a busy spell of the machine tends to touch both.
    // LibreOffice is timed from here, openAndSave by the page itself, without the cost of the
    // call.
    for (let i = 0; i < ROUNDS; i++) {
      const start = performance.now()
      await office.read('long.docx', file, 'docx')
      theirs.push((performance.now() - start) / 1000)
      ours.push(await page.call<number>('openAndSave'))
    }
    const photographs = await page.call<{ seconds: number; stall: number }>('openPhotographs', 100)
    // The fastest round is the least disturbed one: 14, 12 and 13 s against 2.5, 2 and 2.2 s give
    // 12 / 2 = 6 times as fast.
    const [their, our] = [Math.min(...theirs), Math.min(...ours)]
    return [
      { name: 'a Word file of 300 pages, opened and saved', value: our, unit: 's', wanted: '' },
      { name: 'the same in LibreOffice', value: their, unit: 's', wanted: '' },
      { name: 'times as fast', value: their / our, unit: '×', wanted: 'at least 5' },
      { name: '100 MB of photographs, opened', value: photographs.seconds, unit: 's', wanted: 'under 5' },
      {
        name: 'longest stall of the window meanwhile',
        value: photographs.stall,
        unit: 'ms',
        wanted: 'under 200',
      },
    ]
  } finally {
    office.close()
    await page.close()
  }
}
