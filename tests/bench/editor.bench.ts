// The word processor's document of 300 pages in both scripts: keys, edits from elsewhere, replacing everywhere.
import { openSourcePage } from '../drawing/page'

const PAGE = 'tests/bench/editorPage.ts'
const KEY_EVERY = 120 // ms
const KEYS = 60

export interface Figure {
  name: string
  value: number
  unit: string
  wanted: string
}

/**
 * Sorts a copy and takes the value at that share of the list: of 60 values, 0.95 gives index 57.
 * The upper bound is for a share of 1, which would point past the end.
 */
const part = (values: number[], share: number) =>
  Math.round(values.toSorted((a, b) => a - b)[Math.min(values.length - 1, Math.floor(values.length * share))])

/** The page writes such words ten to a page. */
const DICTIONARY = `globalThis.quorvel = { spell: {
  check: async words => {
    await new Promise(resolve => setTimeout(resolve, 200))
    return words.filter(word => word.startsWith('zz'))
  },
} }`

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  // Each way of input gets a page of its own, so the second does not start with a document that
  // the first has changed.
  for (const viaContext of [true, false]) {
    const source = await openSourcePage(PAGE)
    const { page, call } = source
    const input = viaContext ? 'EditContext' : 'native input'
    // Every ninth key is a space, so the keys form words of eight letters. The wait after each one
    // gives its frame time to be painted before the next.
    const type = async (keys: number) => {
      await call(PAGE, 'startTyping')
      for (let i = 0; i < keys; i++) {
        await page.keyboard.press('abcdefgh '[i % 9])
        await page.waitForTimeout(KEY_EVERY)
      }
      return call<number[]>(PAGE, 'keyTimes')
    }
    const add = (name: string, value: number, wanted: string, unit = 'ms') =>
      figures.push({ name: `${name} (${input})`, value, unit, wanted })
    try {
      const session = await page.context().newCDPSession(page)
      // With `threadTicks` the durations are processor time of the thread, not time on the clock,
      // and it has to be chosen when the metrics are enabled.
      await session.send('Performance.enable', { timeDomain: 'threadTicks' })
      /** What the page's thread has worked by now, in ms. It tells a slow page from a busy machine. */
      const worked = async () => {
        const { metrics } = await session.send('Performance.getMetrics')
        // TaskDuration comes in seconds.
        return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
      }
      await page.addInitScript(DICTIONARY)
      await page.reload()
      const { opened, words } = await call<{ opened: number; words: number }>(PAGE, 'open', viaContext)
      add(`${words} words, opened and drawn`, Math.round(opened), 'no limit')
      // Typed right after opening, while the answers of the dictionary, 200 ms late each, are
      // still to come.
      const early = await type(KEYS)
      add('key to paint while spelling is checked after opening, 95 %', part(early, 0.95), 'as below')
      // Waits for at most 50 turns of 200 ms, about 10 seconds, and then goes on in either case.
      for (let i = 0; !(await call<boolean>(PAGE, 'isChecked')) && i < 50; i++) await page.waitForTimeout(200)
      const before = await worked()
      const times = await type(KEYS)
      add('key to paint, median', part(times, 0.5), 'under 50')
      add('key to paint, 95 %', part(times, 0.95), 'no limit')
      // All the work of the thread between the two readings is shared out over the keys: 1,200 ms
      // for 60 keys are 20 ms each. The preparation in `startTyping` is in it too.
      add('processor time of a key', Math.round(((await worked()) - before) / KEYS), 'no limit')
      // The rest is measured once, with EditContext. `finally` still closes the page here.
      if (!viaContext) continue
      const remote = await call<number[]>(PAGE, 'remoteEdits', 40)
      add('an edit from elsewhere is drawn, median', part(remote, 0.5), 'under 30')
      for (const [query, replacement, options] of [
        ['people', 'persons', {}],
        ['الكتاب', 'السِفر', { ignoreDiacritics: true, ignoreHamza: true }],
      ] as const) {
        const all = await call<Record<'count' | 'find' | 'replace' | 'undo', number> & { restored: boolean }>(
          PAGE,
          'replaceEverywhere',
          query,
          replacement,
          options,
        )
        add(`"${query}" found ${all.count} times`, Math.round(all.find), 'no limit')
        add(`"${query}" replaced everywhere`, Math.round(all.replace), 'under 2000')
        // The page compares the text after the undo with the text before. If they differ, -1
        // misses the wanted "at least 0", however quick the undo was.
        add(`"${query}" brought back by one undo`, all.restored ? Math.round(all.undo) : -1, 'at least 0')
      }
    } finally {
      await source.close()
    }
  }
  return figures
}
