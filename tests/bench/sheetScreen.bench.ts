// The spreadsheet's screen: keys, scrolling and sorting in long lists, and a large workbook from its file to the first key.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { runSync } from '../outside'
import { type Program, startProgram } from '../program'
import { largeSheet, median, WORDS } from './largeWorkbook'
import { type Figure, part } from './word.bench'

/**
 * One round is three keys, so a list gets 40 presses of each kind and 120 in all.
 */
const ROUNDS = 40
/**
 * Pause after each press. It leaves time for the frame of one key to be drawn and noted before the
 * next key arrives.
 */
const KEY_EVERY = 60 // ms
const SCROLLED_FRAMES = 240
/**
 * `sort` is the limit in seconds for sorting that list, and goes into the wanted text of its
 * figure.
 */
const LISTS = [
  { rows: 100_000, sort: 4 },
  { rows: 500_000, sort: 20 },
]

/**
 * Calls a function of the page's `__gridmont` by its name. `evaluate` passes one argument to the
 * page, so the name and its arguments travel as one tuple and are taken apart there.
 */
const bridge = (page: Page, key: string, ...args: unknown[]) =>
  page.evaluate(([key, args]) => globalThis.__gridmont![key](...args), [key, args] as const)

/**
 * Call this before a measurement, so that storing the last change doesn't compete with it. The
 * saved mark comes first, then three quiet seconds.
 */
const settled = async (page: Page) => {
  await page.locator('.save-state[data-state="saved"]').waitFor()
  await page.waitForTimeout(3000)
}

/** Seconds from the key that asks for the file to the frame in which its workbook has the keyboard. */
async function open(
  program: Program,
  page: Page,
  name: string,
  content: string | Uint8Array,
): Promise<number> {
  // The file has to exist and its path has to be lined up as the answer before Control+O is
  // pressed, because the key makes the program ask for a file. Writing it stays outside the
  // measured time.
  const path = join(program.folder, name)
  writeFileSync(path, content)
  program.answer({ kind: 'open', answer: path })
  const start = performance.now()
  await page.keyboard.press('Control+O')
  // Both conditions are needed: the title shows that the new workbook has replaced the last one,
  // and the focus shows that it can take keys. The title is compared with the name up to its first
  // dot, so `list100000.csv` waits for a title that starts with `list100000`.
  await page.waitForFunction(
    title => document.title.startsWith(title) && document.activeElement?.classList.contains('grid-input'),
    name.split('.')[0],
  )
  // A frame callback runs before its frame is painted. The timeout set inside it runs after that,
  // so the clock stops once the frame is done.
  await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
  return (performance.now() - start) / 1000
}

function listOf(rows: number): string {
  // The multipliers scatter the values without random numbers, so each run gets the same list. For
  // r = 1 the text ends in 2919 and the amount is 104,729 % 100,003 = 4726. Amounts repeat after
  // 100,003 rows, so they all differ in the shorter list and come back in the longer one.
  const line = (r: number) =>
    `${WORDS[r % WORDS.length]} ${(r * 7919) % 5000},${(r * 104_729) % 100_003},${r}`
  return ['name,amount,number', ...Array.from({ length: rows }, (_, r) => line(r))].join('\n')
}

/** For each kind of key, the ms until the frame that shows it is drawn. */
export async function keyTimes(page: Page): Promise<Record<string, number[]>> {
  // Listens inside the page, so the time Playwright needs to send a key isn't counted. An event's
  // `timeStamp` and `performance.now()` run on the same clock and can be subtracted.
  await page.evaluate(() => {
    // A new record for each call: the times of the second list don't mix with those of the first.
    const times: Record<string, number[]> = {}
    Object.assign(globalThis, { times })
    const note = ({ key, timeStamp }: KeyboardEvent) =>
      requestAnimationFrame(() =>
        setTimeout(() => {
          times[key] ??= []
          times[key].push(performance.now() - timeStamp)
        }),
      )
    // The capture phase on the document comes before the handlers of the elements inside it, so a
    // handler there that stops the event can't hide the key.
    document.addEventListener('keydown', note, true)
  })
  for (let i = 0; i < ROUNDS; i++) {
    for (const key of ['ArrowDown', '7', 'Enter']) {
      await page.keyboard.press(key)
      await page.waitForTimeout(KEY_EVERY)
    }
  }
  // The pause after the last key has passed by now, which gives its frame time to be noted.
  return page.evaluate(() => (globalThis as unknown as { times: Record<string, number[]> }).times)
}

/**
 * Scrolls by 110 pixels in each frame and counts how many frames fit in a second. The loop runs in
 * the page, since a round trip for each step would set the pace instead of the drawing.
 */
const framesPerSecond = (page: Page): Promise<number> =>
  page.evaluate(async frames => {
    const layer = document.querySelector('.grid-scroll')!
    // The promise resolves with the frame's own timestamp, so the measured span runs from frame to
    // frame.
    const start = await new Promise<number>(requestAnimationFrame)
    let now = start
    for (let i = 0; i < frames; i++) {
      layer.scrollTop += 110
      now = await new Promise<number>(requestAnimationFrame)
    }
    // Between `start` and `now` lie exactly `frames` intervals: 240 of them in 4000 ms make 60
    // frames a second.
    return (frames * 1000) / (now - start)
  }, SCROLLED_FRAMES)

/** Seconds from the click in the context menu to the frame that shows the new order. */
async function sortTime(page: Page): Promise<number> {
  // The selected cell decides which column is sorted, here the amounts. B2 holds the first row's
  // amount, 0, the smallest in the list, so putting the largest first has to change it. That
  // change is the sign that the sort is done.
  await bridge(page, 'select', 'B2')
  const before = await bridge(page, 'shown', 'B2')
  await page.keyboard.press('ContextMenu')
  const item = page.getByRole('menuitem', { name: 'فرز من الأكبر إلى الأصغر' })
  await item.hover()
  // The clock starts after the menu is open and the pointer is on the item, which leaves both out
  // of the figure.
  const start = performance.now()
  await item.click()
  await page.waitForFunction(before => globalThis.__gridmont!.shown('B2') !== before, before)
  await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
  return (performance.now() - start) / 1000
}

/**
 * The steps build on each other: the file is opened without the colour scale, then scrolling, keys
 * and the sort are measured with it.
 */
async function measureList(
  program: Program,
  page: Page,
  { rows, sort }: (typeof LISTS)[number],
): Promise<Figure[]> {
  const where = `${rows.toLocaleString('en')} rows with a colour scale`
  const opening = await open(program, page, `list${rows}.csv`, listOf(rows))
  // Rows and columns count from 0 here. Row 0 is the header and column 1 is B, so the range covers
  // the amounts of all `rows` lines.
  const range = { top: 1, left: 1, bottom: rows, right: 1 }
  await bridge(page, 'cmd', 'setSheet', {
    cond: [{ id: 's', kind: 'scale', range, colors: ['#f8696b', '#ffeb84', '#63be7b'] }],
  })
  // Starts scrolling and typing from the middle of the list, with many rows above and below:
  // B50000 for 100,000 rows.
  await bridge(page, 'select', `B${rows / 2}`)
  await settled(page)
  const frames = await framesPerSecond(page)
  const times = await keyTimes(page)
  // The keys have changed cells, and storing them must be over before the sort is timed.
  await settled(page)
  // The sort is awaited inside this array, after the other values have been taken, so its new
  // order can't affect them. `Object.entries` puts the integer-like key 7 first, so its two
  // figures come before those of the arrow and Enter.
  return [
    { name: `${where}: from the CSV file to the first key`, value: opening, unit: 's', wanted: '' },
    { name: `${where}: scrolling`, value: frames, unit: 'frames/s', wanted: 'at least 58' },
    ...Object.entries({ ArrowDown: 'an arrow', 7: 'a letter', Enter: 'Enter' }).flatMap(([key, name]) => [
      { name: `${where}: ${name}, median`, value: part(times[key], 0.5), unit: 'ms', wanted: 'under 17' },
      {
        name: `${where}: ${name}, 95th percentile`,
        value: part(times[key], 0.95),
        unit: 'ms',
        wanted: 'under 34',
      },
    ]),
    {
      name: `${where}: a sort, from click to paint`,
      value: await sortTime(page),
      unit: 's',
      wanted: `under ${sort}`,
    },
  ]
}

/** Seconds by the clock, the program's own start included. */
export function libreOfficeTime(folder: string, path: string, format = 'csv'): number {
  // A profile of its own keeps the run apart from a LibreOffice that is already open with the
  // user's profile. The separate `out` folder matters when a file is converted to its own format:
  // the result has the same name and would land on the source.
  const args = [
    `-env:UserInstallation=file://${folder}/profile`,
    '--headless',
    '--convert-to',
    format,
    '--outdir',
    `${folder}/out`,
    path,
  ]
  const once = () => {
    const start = performance.now()
    runSync('soffice', args, { stdio: 'ignore' })
    return (performance.now() - start) / 1000
  }
  // This run isn't counted, because creating the profile would make it longer than the others.
  once() // makes the profile
  return median([once(), once(), once()])
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await settled(page)
    // `open` leaves the file in the program's folder, and LibreOffice reads that same file below.
    const value = await open(program, page, 'large.xlsx', workbookFile(largeSheet(), 'single'))
    await settled(page)
    // Runs after the workbook has settled, so the two programs don't compete for the processor.
    // The result becomes the limit for the program's own figure.
    const theirs = libreOfficeTime(program.folder, join(program.folder, 'large.xlsx'))
    const name =
      'an XLSX file of 200,000 cells with 20,000 formulas, to the first key (wanted: sooner than LibreOffice)'
    const figures: Figure[] = [{ name, value, unit: 's', wanted: `under ${theirs.toFixed(1)}` }]
    for (const list of LISTS) figures.push(...(await measureList(program, page, list)))
    return figures
  } finally {
    await program.stop()
  }
}
