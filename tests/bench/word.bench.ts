// The word processor's screen: from a click on a recent document to a page that takes keys, and typing with everything
// around it open.
import type { Page } from 'playwright-core'
import { sampleDocument } from '../../src/renderer/src/editor/testing/pages/samples'
import { inDialog, startProgram } from '../program'
import { addDocument, recentRow, sessionOf } from '../wordDocuments'

/**
 * The limit travels as text beside the measurement. Nothing here compares value with wanted, so a
 * slow run still returns normally.
 */
export interface Figure {
  name: string
  value: number
  unit: string
  wanted: string
}

const DOCUMENTS = [
  { title: 'عشر صفحات', blocks: 115, wanted: 'under 700' },
  { title: 'ثلاثمئة صفحة', blocks: 3400, wanted: 'under 1500' },
]
const KEYS = 60
const KEY_EVERY = 120 // ms
const RUNS = 5

/**
 * Picks the value at a share of the sorted list, rounded to a whole number: five values at 0.5
 * give index 2, sixty at 0.95 give index 57. The cap on the index keeps a share of 1 inside the
 * list. An empty list gives NaN. The caller's array keeps its order, because toSorted copies it.
 */
export const part = (values: number[], share: number) =>
  Math.round(values.toSorted((a, b) => a - b)[Math.min(values.length - 1, Math.floor(values.length * share))])

/** From the click to the frame after the document has the keyboard. */
export async function openTime(page: Page, title: string): Promise<number> {
  const row = recentRow(page, title)
  await row.waitFor()
  await page.waitForTimeout(1000)
  // The promise has to exist in the page before the click, and it is parked on globalThis rather
  // than returned, since evaluate would wait for a returned promise and the click would never
  // come.
  await page.evaluate(() => {
    const page = globalThis as unknown as { taken: Promise<number> }
    page.taken = new Promise(resolve => {
      const clicked = () => {
        const start = performance.now()
        const look = () => {
          const ready = document.activeElement?.classList.contains('doc-content')
          // Once the document has the focus, one more frame is awaited, and the timeout inside it
          // runs after that frame's work. Until then the check repeats once a frame, so the result
          // is no finer than a frame.
          requestAnimationFrame(ready ? () => setTimeout(() => resolve(performance.now() - start)) : look)
        }
        look()
      }
      // Capturing at the document starts the clock before the row's own handlers run. Each call of
      // openTime adds a fresh listener, which goes away after one click.
      document.addEventListener('click', clicked, { capture: true, once: true })
    })
  })
  await row.click()
  return page.evaluate(() => (globalThis as unknown as { taken: Promise<number> }).taken)
}

/** From each key to the frame that shows it. */
export async function keyTimes(page: Page): Promise<number[]> {
  await page.evaluate(() => {
    const page = globalThis as unknown as { times: number[] }
    page.times = []
    const note = ({ timeStamp }: Event) =>
      requestAnimationFrame(() => setTimeout(() => page.times.push(performance.now() - timeStamp)))
    document.addEventListener('keydown', note, true)
  })
  // The remainder by 9 runs through eight letters and a space, so words form while typing. The
  // pause after each key leaves time for its frame to be noted before the next key, and before the
  // list is read at the end.
  for (let i = 0; i < KEYS; i++) {
    await page.keyboard.press('abcdefgh '[i % 9])
    await page.waitForTimeout(KEY_EVERY)
  }
  return page.evaluate(() => (globalThis as unknown as { times: number[] }).times)
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const program = await startProgram()
  try {
    const page = await program.window()
    const session = await sessionOf(page)
    const back = () => page.getByRole('button', { name: 'الرجوع إلى المستندات' }).click()
    for (const { title, blocks, wanted } of DOCUMENTS) {
      await addDocument(session, title, { content: sampleDocument({ blocks, tables: 100, notes: 60 }) })
      // The first opening is kept out of the median, as its own figure without a limit.
      const first = await openTime(page, title)
      figures.push({
        name: `${title}: first opening, from the server`,
        value: first,
        unit: 'ms',
        wanted: 'no limit',
      })
      const times: number[] = []
      // Every turn begins with the document open, so it goes back before it measures. The last
      // turn leaves the document open for the typing that follows.
      for (let i = 0; i < RUNS; i++) {
        await page.waitForTimeout(1500)
        await back()
        times.push(await openTime(page, title))
      }
      figures.push({ name: `${title}: click to keys, median`, value: part(times, 0.5), unit: 'ms', wanted })
      await page.waitForTimeout(5000)
      // The file information and the version history are opened before the first key, so the key
      // times include whatever they cost.
      await page.getByRole('button', { name: 'معلومات الملف' }).click()
      await page.getByText('سجل النسخ').click()
      const keys = await keyTimes(page)
      for (const [name, share, limit] of [
        ['median', 0.5, 'under 50'],
        ['95 %', 0.95, 'no limit'],
      ] as const)
        figures.push({
          name: `${title}: key to paint, ${name}`,
          value: part(keys, share),
          unit: 'ms',
          wanted: limit,
        })
      await back()
      // The typing has changed the document, so going back brings up a dialog. It must be answered
      // with save before the next document's row can be clicked.
      await inDialog(page, 'حفظ').click()
    }
  } finally {
    // Runs also when a step times out, so that a failed measurement leaves no program running.
    await program.stop()
  }
  return figures
}
