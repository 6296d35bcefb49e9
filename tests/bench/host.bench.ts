// The program itself: how soon its windows show, what it weighs, and how it carries large files.
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { APP_KINDS, type AppKind } from '../../src/common/apps'
import { MAX_OPEN_BYTES } from '../../src/main/settings'
import { type Program, startProgram } from '../program'
import { memoryOf } from './memory'

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/** Whoever looks at a page while it starts slows it down: it is asked afterwards. */
const UNSEEN_MS = 3000

/** When the page first showed something, on the computer's clock. */
const painted = (page: Page) =>
  page.evaluate(async () => {
    for (;;) {
      const [paint] = performance.getEntriesByName('first-contentful-paint')
      if (paint) return performance.timeOrigin + paint.startTime
      await new Promise(resolve => setTimeout(resolve, 20))
    }
  })

async function carry(program: Program, page: Page) {
  const path = join(program.folder, 'large.bin')
  program.answer({ kind: 'save', answer: path })
  program.answer({ kind: 'open', answer: path })
  const other = await program.window('word', 1)
  await other.evaluate(() => {
    const seen = { slowest: 0, on: true }
    Object.assign(globalThis, { seen })
    void (async () => {
      while (seen.on) {
        const start = performance.now()
        await globalThis.quorvel!.windows.state()
        seen.slowest = Math.max(seen.slowest, performance.now() - start)
        await new Promise(resolve => setTimeout(resolve, 5))
      }
    })()
  })
  const times = await page.evaluate(async size => {
    const bridge = globalThis.quorvel!
    const bytes = new Uint8Array(size).fill(7)
    const path = (await bridge.chooseSavePath('a.bin', []))!
    const start = performance.now()
    await bridge.writeSavedFile(path, bytes)
    const middle = performance.now()
    await bridge.openFile([])
    return { up: (middle - start) / 1000, down: (performance.now() - middle) / 1000 }
  }, MAX_OPEN_BYTES)
  const slowest = await other.evaluate(() => {
    const { seen } = globalThis as any
    seen.on = false
    return seen.slowest as number
  })
  return { ...times, slowest }
}

/** From the start of the program to the first picture of an app's window. */
async function firstWindow(program: Program, app: AppKind): Promise<number> {
  await program.kill()
  const start = Date.now()
  await program.run([`--app=${app}`])
  await pause(UNSEEN_MS)
  return (await painted(await program.window(app))) - start
}

export async function run() {
  const program = await startProgram()
  try {
    // The first start has made the browser's profile. The word processor comes last, and stays.
    const firsts = []
    for (const app of APP_KINDS.toReversed()) {
      const value = await firstWindow(program, app)
      firsts.unshift({ name: `first window painted, ${app}`, value, unit: 'ms', wanted: 'under 3000' })
    }
    const page = await program.window()
    const memory = memoryOf(program.process.pid!)

    const asked = Date.now()
    await page.evaluate(() => globalThis.quorvel!.windows.open())
    await pause(UNSEEN_MS)
    const further = (await painted(await program.window('word', 1))) - asked
    const { up, down, slowest } = await carry(program, page)
    return [
      ...firsts,
      { name: 'further window painted', value: further, unit: 'ms', wanted: 'under 500' },
      { name: 'memory with one empty window', value: memory, unit: 'MB', wanted: 'under 450' },
      { name: '200 MiB from page to disk', value: up, unit: 's', wanted: 'under 5' },
      { name: '200 MiB from disk to page', value: down, unit: 's', wanted: 'under 5' },
      { name: 'slowest answer meanwhile', value: slowest, unit: 'ms', wanted: 'under 50' },
    ]
  } finally {
    await program.stop()
  }
}
