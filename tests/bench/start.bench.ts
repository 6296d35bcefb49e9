// The start screen with 500 documents and 60 recent files: from the page's start to the painted list, and its pages.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startProgram } from '../program'

const ROUNDS = 5

/**
 * Sorts a copy, so the caller's order stays. Of five values it takes the third; of an even number,
 * the upper of the middle two.
 */
const median = (values: number[]) => [...values].sort((a, b) => a - b)[values.length >> 1]

async function fill(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { serverUrl, token } = (await globalThis.quorvel!.localSession())!
    // One request at a time, each under a fresh id, so that the list grows by 500 separate
    // documents.
    for (let i = 0; i < 500; i++) {
      await fetch(`${serverUrl}/api/docs/${crypto.randomUUID()}`, {
        method: 'PUT',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
        body: JSON.stringify({ title: `مستند رقم ${i}` }),
      })
    }
  })
}

/** When the largest part of the screen was painted, in ms since the page's start. */
const paintTime = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>(resolve => {
        // `buffered` also delivers paints from before the observer existed. Each new entry of this
        // type is larger than the one before, so the last is the largest so far. Only the first
        // delivery settles the promise.
        new PerformanceObserver(list => resolve(list.getEntries().at(-1)!.startTime)).observe({
          type: 'largest-contentful-paint',
          buffered: true,
        })
      }),
  )

/** The slowest of the four sections, from the click to the next frame. */
const switchTime = (page: Page) =>
  page.evaluate(async () => {
    let slowest = 0
    const items = [...document.querySelectorAll<HTMLElement>('.start-nav > .nav-item')]
    for (const item of items.slice(0, -1)) {
      // the last one signs in
      const start = performance.now()
      item.click()
      // The timeout set in the frame callback runs after that frame, so drawing the section is
      // part of its time.
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
      slowest = Math.max(slowest, performance.now() - start)
    }
    items[0]!.click()
    return slowest
  })

export async function run() {
  const program = await startProgram()
  try {
    const page = await program.window()
    await fill(page)
    for (let i = 0; i < 60; i++) {
      const path = join(program.folder, `file ${i}.txt`)
      writeFileSync(path, 'x')
      // The answer must be ready before `openFile` asks for a path, or the dialog would have
      // nothing to return.
      program.answer({ kind: 'open', answer: path })
      await page.evaluate(() => globalThis.quorvel!.openFile([{ name: 'نص', extensions: ['txt'] }]))
    }
    const paints: number[] = []
    const switches: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      // `void` keeps `evaluate` from waiting for a promise that the reload would cut off. The
      // reload gives each round a new page start to measure from.
      await page.evaluate(() => void globalThis.quorvel!.setLanguage('ar', true))
      await page.waitForEvent('load')
      await page.locator('.file-row').first().waitFor()
      await page.waitForTimeout(500)
      // Read before the sections are switched: a scripted click does not end the recording of
      // largest paints, so a later section could replace the entry.
      paints.push(await paintTime(page))
      switches.push(await switchTime(page))
    }
    return [
      { name: 'start screen painted', value: median(paints), unit: 'ms', wanted: 'under 300' },
      { name: 'slowest switch of its pages', value: median(switches), unit: 'ms', wanted: 'under 50' },
    ]
  } finally {
    await program.stop()
  }
}
