// Saving as PPTX: 200 slides beside LibreOffice's time for the same file, and 45 MB of media while keys are pressed.
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { textOf } from '../../src/renderer/src/point/model'
import { el, slideOf as plainSlide } from '../../src/renderer/src/point/testing/decks'
import { addDeck, command, leaveDeck, openDeck } from '../point/decks'
import { type Program, startProgram } from '../program'
import { libreOfficeTime } from './sheetScreen.bench'
import { slideOf } from './slidePaper.bench'
import { part, pictures, timed } from './slides.bench'
import type { Figure } from './word.bench'

const RUNS = 3
/**
 * Three videos of this size make the 45 MB. As base64 each is a third longer, 20 million
 * characters.
 */
const VIDEO_BYTES = 15e6

/**
 * The answer comes before the command that asks for it. A failed save throws instead of counting
 * as a short time.
 */
async function saveTime(program: Program, name: string): Promise<number> {
  const page = await program.window('point')
  program.answer({ kind: 'save', answer: join(program.folder, name) })
  const start = performance.now()
  if (!(await command(page, 'saveAs'))) throw new Error(`${name} was not saved`)
  return performance.now() - start
}

async function manySlides(program: Program): Promise<Figure[]> {
  const page = await program.window('point')
  await addDeck(page, 'long', { theme: 'plain', slides: (await pictures(page)).map(slideOf) })
  await openDeck(page, 'long')
  const times: number[] = []
  // All runs write to the same file, so the later ones replace one that exists. The first time is
  // reported by itself as well.
  for (let n = 0; n < RUNS; n++) times.push(await saveTime(program, 'long.pptx'))
  // `largeMedia` opens another deck in the same window, so this one has to be left first.
  await leaveDeck(page)
  const theirs = libreOfficeTime(program.folder, join(program.folder, 'long.pptx'), 'pptx')
  const name = 'saving 200 slides'
  return [
    { name, value: part(times) / 1000, unit: 's', wanted: `under ${(theirs / 5).toFixed(1)}` },
    { name: `${name}: the first time`, value: times[0] / 1000, unit: 's', wanted: '' },
    { name: `${name}: LibreOffice converts them`, value: theirs, unit: 's', wanted: '' },
  ]
}

async function largeMedia(program: Program): Promise<Figure[]> {
  const page = await program.window('point')
  const videos = ['a', 'b', 'c'].map(id => {
    // Random bytes hardly compress, so the saved file really carries the whole amount. They aren't
    // a video that could be played; the content is just weight.
    const src = `data:video/mp4;base64,${randomBytes(VIDEO_BYTES).toString('base64')}`
    return plainSlide(id, [el(id, { kind: 'media', media: 'video', src })])
  })
  // The text box covers the whole slide, so a double click in the middle of the stage lands in it
  // and the keys have somewhere to go.
  const first = plainSlide('first', [el('words', { w: 1280, h: 720, text: textOf(['نص']) })])
  await addDeck(page, 'heavy', { theme: 'plain', slides: [first, ...videos] })
  await openDeck(page, 'heavy')
  await page.locator('.editing-stage').dblclick()
  await page.waitForTimeout(5000) // the local copy is being written
  // The same key at the same pace with no save going on, to compare with the keys pressed during
  // one.
  const idle = await timed(page, 'keydown', () => page.keyboard.type('a'.repeat(100), { delay: 20 }))
  const times: number[] = []
  const keys = await timed(page, 'keydown', async () => {
    for (let n = 1; n <= RUNS; n++) {
      // Not awaited, so that keys can be pressed while the save is going on. Its time is added
      // when it ends.
      const saved = saveTime(program, 'heavy.pptx').then(time => times.push(time))
      // Presses keys until this run's time is in the list. Racing with the save also brings its
      // failure here: an error ends the benchmark, where otherwise the list would stay short and
      // the loop would go on.
      while (times.length < n) await Promise.race([saved, page.keyboard.press('a', { delay: 20 })])
    }
  })
  const name = 'saving 45 MB of media'
  return [
    { name, value: part(times) / 1000, unit: 's', wanted: 'under 3' },
    { name: `${name}: the slowest key`, value: part(keys, 1), unit: 'ms', wanted: 'under 100' },
    { name: `${name}: 95 of 100 keys`, value: part(keys, 0.95), unit: 'ms', wanted: '' },
    { name: `${name}: the slowest key before it`, value: part(idle, 1), unit: 'ms', wanted: '' },
  ]
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=point'] })
  try {
    await (await program.window('point')).getByRole('button', { name: 'عرض تقديمي فارغ' }).waitFor()
    // The two parts use the same window, so the second starts when the first has returned.
    return [...(await manySlides(program)), ...(await largeMedia(program))]
  } finally {
    await program.stop()
  }
}
