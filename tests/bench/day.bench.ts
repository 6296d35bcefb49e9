// A day's work in one run: 40 documents of three apps opened, written in and closed. What was closed is to be gone.
import type { Page } from 'playwright-core'
import type { DocKind } from '../../src/renderer/src/lib/apps'
import { leaveDeck } from '../point/decks'
import { startProgram } from '../program'
import { memoryOf } from './memory'

/**
 * The kinds take turns, so the 40 documents are 14 of word and 13 each of sheet and point.
 */
const DOCUMENTS = 40
const FIRST_HOUR = 8
/** Where one writes in a document. */
const SURFACES: Record<DocKind, string> = {
  word: '.doc-content',
  sheet: '.grid-scroll',
  point: '.editing-stage',
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/** From the first template with content back to the start screen. */
async function work(page: Page, kind: DocKind): Promise<void> {
  await page.locator('.tile').nth(1).click()
  // `force` skips Playwright's checks before a click, among them whether another element would
  // receive it.
  await page.locator(SURFACES[kind]).first().click({ force: true })
  await pause(500)
  for (const line of ['أول سطر', 'second line', '12345']) {
    await page.keyboard.type(line)
    await page.keyboard.press('Enter')
  }
  await leaveDeck(page)
}

export async function run() {
  const program = await startProgram()
  try {
    const word = await program.window()
    // The first window opens the two others, and only then can they be waited for by their kind.
    for (const app of ['sheet', 'point'] as const)
      await word.evaluate(name => globalThis.quorvel!.openApp(name), app)
    const kinds: DocKind[] = ['word', 'sheet', 'point']
    const pages = await Promise.all(kinds.map(kind => program.window(kind)))
    // Garbage is collected in each of the three pages first, so the figure shows what is still
    // held and not what merely waits to be freed. The pause leaves time for memory to go back
    // before it is read.
    const held = async () => {
      for (const page of pages) {
        const tools = await page.context().newCDPSession(page)
        await tools.send('HeapProfiler.collectGarbage')
        await tools.detach()
      }
      await pause(2000)
      return memoryOf(program.process.pid!)
    }
    let firstHour = 0
    for (let i = 0; i < DOCUMENTS; i++) {
      await work(pages[i % 3], kinds[i % 3])
      // The later reading is compared with this one and not with the start, so what the first
      // eight documents load for good does not count as growth.
      if (i + 1 === FIRST_HOUR) firstHour = await held()
    }
    // The second reading is made while this list is built, after the last document was closed.
    // With 900 MB after eight documents and 980 MB now, the figure is 80.
    return [
      { name: `memory after ${FIRST_HOUR} documents`, value: firstHour, unit: 'MB', wanted: '' },
      {
        name: `more after ${DOCUMENTS} documents`,
        value: (await held()) - firstHour,
        unit: 'MB',
        wanted: 'under 150',
      },
    ]
  } finally {
    await program.stop()
  }
}
