// Reviewing a deck of 200 slides: typing beside the accessibility pane, finding, replacing and spelling.
import { type SlideData, textOf } from '../../src/renderer/src/point/model'
import { addDeck, command, onStage, openDeck } from '../point/decks'
import { startProgram } from '../program'
import { part, pictureSlide, pictures, repeat, timed } from './slides.bench'
import type { Figure } from './word.bench'

/**
 * "sales" stands five times in each of the five lines, which makes 25 on a slide and 5,000 in 200
 * slides. The misspelt "slaes" gives the spelling check a word to stop at and isn't among the
 * hits.
 */
const LINES = Array.from({ length: 5 }, () => 'sales grew, sales fell, sales and sales: slaes? sales')

/** With 25 occurrences of "sales". */
function wordySlide(src: string, i: number): SlideData {
  // The other elements stay as `pictureSlide` made them; the text goes into the body placeholder.
  const slide = pictureSlide(src, i)
  return {
    ...slide,
    els: slide.els.map(el => (el.ph === 'body' ? { ...el, text: textOf(LINES, true) } : el)),
  }
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, times: number[], limit: number) =>
    figures.push({ name, value: part(times), unit: 'ms', wanted: `under ${limit}` })
  const program = await startProgram({ args: ['--app=point'] })
  try {
    const page = await program.window('point')
    const { keyboard } = page
    await addDeck(page, 'مئتا شريحة', { theme: 'plain', slides: (await pictures(page)).map(wordySlide) })
    await openDeck(page, 'مئتا شريحة')
    await page.waitForTimeout(3000)

    note(
      'F7 to the first word',
      await timed(page, 'keydown', () => keyboard.press('F7'), '.spelling-context'),
      1000,
    )
    // Leaves the spelling check, so that the keys typed later go to the slide.
    await keyboard.press('Escape')

    await command(page, 'showPanel', 'access')
    await page.mouse.dblclick(...(await onStage(page, 900, 600)))
    // Seven characters with a space at the end, so a new word starts after every six letters.
    const typing = () => repeat(page, 40, 120, i => keyboard.press('bcdfgh '[i % 7]))
    note('key to paint beside the accessibility pane', await timed(page, 'keydown', typing), 50)

    await command(page, 'replace')
    // Types the word letter by letter, so five searches are timed: for "s", "sa", "sal", "sale"
    // and "sales". The last one leaves the whole word in the field for Replace All.
    const seeking = () => repeat(page, 5, 200, i => keyboard.press('sales'[i]))
    note('key to the count of hits', await timed(page, 'keydown', seeking), 50)
    await page.getByRole('textbox', { name: 'استبدال بـ' }).fill('income')
    const replacing = () => page.getByRole('button', { name: 'استبدال الكل' }).click()
    note('Replace All of 5,000', await timed(page, 'click', replacing), 500)
    // Checks the work after the time is taken: 5 × 5 × 200 hits have to be replaced. Another
    // number leaves this waiting until it fails.
    await page.getByText('تم استبدال 5000').waitFor()
  } finally {
    await program.stop()
  }
  return figures
}
