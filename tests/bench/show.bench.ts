// A show of 200 slides with pictures at 1920 × 1080: starting it, its keys, and its memory in a kiosk loop.
import type { Page } from 'playwright-core'
import type { SlideAnimation, SlideData } from '../../src/renderer/src/point/model'
import { addDeck, command, openDeck } from '../point/decks'
import { startProgram, until } from '../program'
import { part, pictureSlide, pictures, repeat, timed } from './slides.bench'
import type { Figure } from './word.bench'

const CHANGES = 1000
/**
 * It starts on a click, so each slide takes two keys: one for the fade and one for the next slide.
 */
const FADE_IN: SlideAnimation = {
  id: 'a',
  el: 'body',
  type: 'entr',
  effect: 'fade',
  start: 'click',
  dur: 0.2,
  delay: 0,
}

/**
 * The very short times let the kiosk loop run through its slides quickly. They don't disturb the
 * measurements with keys, because the deck is added with `useTimings` off and `kioskGrowth` turns
 * it on.
 */
const movingSlide = (src: string, i: number): SlideData => ({
  ...pictureSlide(src, i),
  anims: [FADE_IN],
  transition: { kind: 'fade', dur: 0.02, after: 0.02 },
})

/**
 * The show has to be gone from the page before another can be started; the extra second keeps its
 * closing out of the next measurement.
 */
async function end(page: Page): Promise<void> {
  await page.keyboard.press('Escape')
  await page.locator('.slide-show').waitFor({ state: 'detached' })
  await page.waitForTimeout(1000)
}

/** To the end of the first frame in which a slide fills its screen, in this window or in the audience's. */
async function starting(page: Page): Promise<number> {
  const times: number[] = []
  await repeat(page, 5, 0, async () => {
    // Not awaited yet: the promise settles after F5, which is pressed below. Awaiting it here
    // would wait for ever.
    const shown = page.evaluate(async () => {
      let view: Window = window
      const { open } = window
      // Presenter view opens a second window for the audience. This catches it, so that the loop
      // below looks for the slide there. If no window is opened, `view` stays this one.
      window.open = (...args) => {
        view = open(...args)!
        return view
      }
      const { timeStamp } = await new Promise<Event>(resolve =>
        addEventListener('keydown', resolve, { once: true }),
      )
      // 1920 is the width of both screens in `run`, so a stage that is still smaller doesn't count
      // as shown.
      while (view.document.querySelector('.show-stage')?.clientWidth !== 1920)
        await new Promise(requestAnimationFrame)
      // Asks the window that shows the slide for its frame, since two windows needn't draw at the
      // same moment.
      await new Promise(resolve => view.requestAnimationFrame(() => setTimeout(resolve)))
      // Put back before the next round, or each round would wrap the wrapper of the one before.
      window.open = open
      return performance.now() - timeStamp
    })
    // Gives the page time to add its key listener. A key that came sooner would be missed and
    // `shown` would not settle.
    await page.waitForTimeout(100)
    await page.keyboard.press('F5')
    times.push(await shown)
    await end(page)
  })
  return part(times)
}

/** Steps and slides in turn. The show keeps its keys from listeners after its own, so this one comes first. */
async function keys(page: Page): Promise<number> {
  const times = await timed(page, 'keydown', async () => {
    await command(page, 'showFromStart')
    // The show's start is over before the first key is timed.
    await page.waitForTimeout(1500)
    await repeat(page, 40, 300, () => page.keyboard.press('ArrowRight'))
  })
  await end(page)
  return part(times)
}

/** What 1,000 changes add after a first round, which fills the caches. */
async function kioskGrowth(page: Page): Promise<{ megabytes: number; nodes: number }> {
  await command(page, 'setShow', { type: 'kiosk', useTimings: true })
  await command(page, 'showFromStart')
  // A handle keeps the counter in the page, where the observer goes on raising it, and lets
  // `after` read it whenever it asks.
  const changes = await page.evaluateHandle(() => {
    const seen = { count: 0 }
    const note = (records: MutationRecord[]) => {
      for (const { addedNodes } of records) seen.count += addedNodes.length
    }
    new MutationObserver(note).observe(document.querySelector('.player-layers')!, { childList: true })
    return seen
  })
  const session = await page.context().newCDPSession(page)
  const after = async (count: number) => {
    // Allows ten minutes for the changes to come round.
    await until(async () => (await changes.evaluate(seen => seen.count)) >= count, 'the changes', 600_000)
    // Collects garbage first, so that the difference between two readings is what is still held
    // and not what merely waits to be freed.
    await session.send('HeapProfiler.collectGarbage')
    const { usedSize, embedderHeapUsedSize } = await session.send('Runtime.getHeapUsage')
    // Adds the browser's own objects to the script heap, and the counters bring the number of
    // `nodes`.
    return { bytes: usedSize + embedderHeapUsedSize, ...(await session.send('Memory.getDOMCounters')) }
  }
  // 200 layers are one round of the 200 slides. The caches are full from here on, so growth after
  // this point is what the loop itself keeps.
  const first = await after(200)
  const last = await after(200 + CHANGES)
  // Two readings are subtracted, so 3,145,728 bytes more give 3 MB, and a fall gives a negative
  // number.
  return { megabytes: (last.bytes - first.bytes) / 2 ** 20, nodes: last.nodes - first.nodes }
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, value: number, limit: number, unit = 'ms') =>
    figures.push({ name, value, unit, wanted: `under ${limit}` })
  // The second screen gives presenter view a place for the audience's window. Both sizes are 1920
  // wide, as `starting` expects.
  const program = await startProgram({ args: ['--app=point'], size: '1920x1080', projector: '1920x1080' })
  try {
    const page = await program.window('point')
    const slides = (await pictures(page)).map(movingSlide)
    await addDeck(page, 'محاضرة', { theme: 'plain', slides, show: { useTimings: false } })
    await openDeck(page, 'محاضرة')
    await page.waitForTimeout(2000)
    note('presenter view: F5 to the first slide', await starting(page), 500)
    note('presenter view: key to the next step or slide', await keys(page), 50)
    await command(page, 'setPresenterView', false)
    note('F5 to the first slide', await starting(page), 500)
    note('key to the next step or slide', await keys(page), 50)
    // Comes last, because it changes the deck's show settings and leaves the loop running until
    // the program stops.
    const { megabytes, nodes } = await kioskGrowth(page)
    note('memory added by 1,000 changes in a kiosk loop', megabytes, 5, 'MB')
    note('nodes added by them', nodes, 200, '')
  } finally {
    await program.stop()
  }
  return figures
}
