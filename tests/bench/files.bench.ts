// Measurements of files: a long Word file beside LibreOffice's own work on it, and one full of photographs.
import { openSourcePage } from '../drawing/page'
import { loadModule } from '../editor/load'
import { openOffice } from '../files/office'
import type { Measurement } from './drawing.bench'

const PAGE = 'tests/bench/filesPage.ts'
const ROUNDS = 3

export async function run(): Promise<Measurement[]> {
  const source = await openSourcePage()
  const office = openOffice()
  try {
    await loadModule(source, PAGE)
    const file = Buffer.from(await source.call<string>(PAGE, 'makeLong'), 'base64')
    await office.read('first.docx', file.subarray(), 'txt') // its first start makes a profile
    const theirs: number[] = []
    const ours: number[] = []
    for (let i = 0; i < ROUNDS; i++) {
      const start = performance.now()
      await office.read('long.docx', file, 'docx')
      theirs.push((performance.now() - start) / 1000)
      ours.push(await source.call<number>(PAGE, 'openAndSave'))
    }
    const photographs = await source.call<{ seconds: number; stall: number }>(PAGE, 'openPhotographs', 100)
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
    await source.close()
  }
}
