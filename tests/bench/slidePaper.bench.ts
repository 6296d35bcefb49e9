// 200 slides with text, tables and 50 photographs as a PDF, beside LibreOffice's from the same deck.
import { statSync } from 'node:fs'
import { join } from 'node:path'
import type { SlideData, SlideElement } from '../../src/renderer/src/point/model'
import { addDeck, command, openDeck } from '../point/decks'
import { startProgram } from '../program'
import { libreOfficeTime } from './sheetScreen.bench'
import { part, pictureSlide, pictures } from './slides.bench'
import type { Figure } from './word.bench'

const RUNS = 3

/** Three of four slides have a table in place of their picture. */
export function slideOf(src: string, i: number): SlideData {
  const slide = pictureSlide(src, i)
  // Slides 0, 4, 8 and so on keep their picture, which leaves 50 photographs among 200 slides.
  if (i % 4 === 0) return slide
  // Six rows of a word and three numbers. The numbers depend on the slide and the row, so tables
  // differ from slide to slide: slide 1 starts with 3, 7, 11 and ends with 18, 42, 66.
  const rows = Array.from({ length: 6 }, (_, row) => ['الفرع', ...[3, 7, 11].map(n => String(n * (i + row)))])
  const table: SlideElement = { id: 'table', kind: 'table', x: 80, y: 200, w: 545, h: 300, table: { rows } }
  // Swaps the element in its place, so the order of the others on the slide stays as it was.
  return { ...slide, els: slide.els.map(el => (el.kind === 'image' ? table : el)) }
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=point'] })
  try {
    const page = await program.window('point')
    await page.getByRole('button', { name: 'عرض تقديمي فارغ' }).waitFor()
    await addDeck(page, 'printed', { theme: 'plain', slides: (await pictures(page)).map(slideOf) })
    await openDeck(page, 'printed')
    // The answer has to be ready before `saveAs` asks where to save. A save that reports failure
    // throws, so that it can't pass for a quick one.
    const save = async (name: string) => {
      program.answer({ kind: 'save', answer: join(program.folder, name) })
      const start = performance.now()
      if (!(await command(page, 'saveAs'))) throw new Error(`${name} was not saved`)
      return performance.now() - start
    }
    const times: number[] = []
    // Each run writes to the same name, so one PDF is left, whose size is read below.
    for (let n = 0; n < RUNS; n++) times.push(await save('printed.pdf'))
    // Not timed: it gives LibreOffice a file of the same deck to turn into a PDF.
    await save('printed.pptx')
    const theirs = libreOfficeTime(program.folder, join(program.folder, 'printed.pptx'), 'pdf')
    const size = statSync(join(program.folder, 'printed.pdf')).size
    const name = '200 slides as a PDF'
    return [
      { name, value: part(times) / 1000, unit: 's', wanted: `under ${theirs.toFixed(1)}` },
      { name: `${name}: LibreOffice, with its start`, value: theirs, unit: 's', wanted: '' },
      { name: `${name}: its size`, value: size / 1e6, unit: 'MB', wanted: '' },
    ]
  } finally {
    await program.stop()
  }
}
