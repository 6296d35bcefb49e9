// The equation dialog: from the click to its first formula, which loads the typesetter, and from a key to the next one.
import type { Page } from 'playwright-core'
import { startProgram } from '../program'

const TYPED = ' + abc + 123 - xyz + 456'
const KEY_EVERY = 120 // ms

/** Notes, for each click or key, how long it takes until another formula is painted. */
const watchFormulas = (page: Page) =>
  page.evaluate(() => {
    const times: number[] = []
    Object.assign(globalThis, { times })
    const formula = () => document.querySelector<HTMLImageElement>('.equation-preview img')
    const note = ({ timeStamp }: Event) => {
      const before = formula()?.alt
      const look = () => {
        const isShown = formula()?.complete && formula()?.alt !== before
        if (isShown) setTimeout(() => times.push(performance.now() - timeStamp))
        else requestAnimationFrame(look)
      }
      requestAnimationFrame(look)
    }
    for (const name of ['click', 'keydown']) document.addEventListener(name, note, true)
  })

export async function run() {
  const program = await startProgram()
  try {
    const page = await program.window()
    await page.getByRole('button', { name: 'مستند فارغ', exact: true }).click()
    await page.getByRole('tab', { name: 'إدراج' }).click()
    await page.waitForTimeout(2000)
    await watchFormulas(page)
    await page.getByRole('button', { name: 'معادلة' }).click()
    await page.locator('.equation-preview img').waitFor()
    await page.waitForTimeout(500)
    await page.keyboard.type(TYPED, { delay: KEY_EVERY })
    const [first, ...keys] = await page.evaluate(() => (globalThis as unknown as { times: number[] }).times)
    const median = keys.sort((a, b) => a - b)[keys.length >> 1]
    return [
      { name: 'equation dialog: click to its first formula', value: first, unit: 'ms', wanted: 'under 1000' },
      { name: 'equation dialog: key to formula, median', value: median, unit: 'ms', wanted: 'under 50' },
    ]
  } finally {
    await program.stop()
  }
}
