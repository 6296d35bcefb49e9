// Opening a PPTX of 200 slides with text, tables and 50 photographs, beside LibreOffice's time for the same file.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { packPptx } from '../../src/renderer/src/point/files/pptx/write'
import { leaveDeck } from '../point/decks'
import { startProgram } from '../program'
import { libreOfficeTime } from './sheetScreen.bench'
import { slideOf } from './slidePaper.bench'
import { part, pictures } from './slides.bench'
import type { Figure } from './word.bench'

const RUNS = 3

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=point'] })
  try {
    const page = await program.window('point')
    await page.getByRole('button', { name: 'عرض تقديمي فارغ' }).click()
    await page.locator('.editing-stage').waitFor()
    const deck = { theme: 'plain', slides: (await pictures(page)).map(slideOf) }
    // Packed once, so all runs open the same bytes and neither packing nor writing counts.
    const { bytes } = packPptx({ deck, title: 'long', rtl: true })
    // One for each run: a file that is open already would only be shown.
    const paths = Array.from({ length: RUNS }, (_run, n) => join(program.folder, `long${n}.pptx`))
    for (const path of paths) writeFileSync(path, bytes)

    const times: number[] = []
    for (const path of paths) {
      await page.waitForTimeout(3000) // the deck before is being stored
      // Has to be set before the `open` command, which asks for the file.
      program.answer({ kind: 'open', answer: [path] })
      const start = performance.now()
      await page.evaluate(async () => {
        // Kept to tell the new deck from the old one: `__slidmere` is another object once the new
        // deck is there.
        const before = __slidmere!
        await before.cmd('open')
        // The middle check covers a moment without any deck. The picture is the last sign:
        // `slideOf` leaves slide 0 its photograph, so an image on the stage shows that the first
        // slide is drawn with its media.
        const isShown = () =>
          __slidmere !== before && __slidmere && document.querySelector('.editing-stage img')
        while (!isShown()) await new Promise(requestAnimationFrame)
      })
      times.push(performance.now() - start)
    }
    // The deck is left before LibreOffice runs, so that the program has less to do meanwhile.
    await leaveDeck(page)
    const theirs = libreOfficeTime(program.folder, paths[0], 'pptx')
    const name = 'opening 200 slides'
    // The program's times are in ms and are divided by 1000, while LibreOffice's are seconds
    // already. The limit is a fifth of the latter: 10 seconds give under 2.0.
    return [
      { name, value: part(times) / 1000, unit: 's', wanted: `under ${(theirs / 5).toFixed(1)}` },
      { name: `${name}: the first time`, value: times[0] / 1000, unit: 's', wanted: '' },
      { name: `${name}: LibreOffice converts them`, value: theirs, unit: 's', wanted: '' },
    ]
  } finally {
    await program.stop()
  }
}
