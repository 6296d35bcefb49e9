// Presentations on paper in the real program, as poppler reads them.
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { markingText } from '../../src/renderer/src/lib/sensitivity'
import { type DeckData, type SlideData, textOf } from '../../src/renderer/src/point/model'
import { el, slideOf } from '../../src/renderer/src/point/testing/decks'
import { runSync } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDeck, command, deckOf, leaveDeck, openDeck } from './decks'

const LABEL = { label: 'confidential', mark: true } as const
const PDF_TITLE = 'عنوان'

let program: Program
let page: Page
/**
 * Counts the decks opened so far. Each gets a title of its own from it, and savePdf uses it for
 * the name of its file.
 */
let decks = 0

/**
 * The number stands between two T in the title, where titlesOf finds it again in the text of a
 * PDF. The red box is there for saturationOf, which needs something that is not grey.
 */
function slide(n: number, fields: Partial<SlideData> = {}, points = [`point${n}a`, `point${n}b`]): SlideData {
  const els = [
    el('t', { ph: 'title', x: 80, y: 40, w: 800, h: 110, size: 40, text: textOf([`${PDF_TITLE} T${n}T`]) }),
    el('b', { ph: 'body', x: 80, y: 170, w: 500, h: 400, size: 24, text: textOf(points, true) }),
    el('s', {
      kind: 'shape',
      shape: 'rect',
      x: 700,
      y: 600,
      w: 200,
      h: 200,
      fill: '#e00000',
      shadow: true,
      text: textOf(['shaded']),
    }),
  ]
  return slideOf(`s${n}`, els, fields)
}

const slides = (count: number, fields: (n: number) => Partial<SlideData> = () => ({})) =>
  Array.from({ length: count }, (_, i) => slide(i + 1, fields(i + 1)))

async function open(deck: Omit<DeckData, 'theme'>): Promise<void> {
  const title = `paper-${++decks}`
  await addDeck(page, title, { theme: 'plain', ...deck })
  await openDeck(page, title)
}

const press = (label: string) => page.locator(`button[data-ar="${label}"]`).last().click()
const confirm = () => page.locator('.modal .primary').click()
/**
 * pdftotext ends each page with a form feed, the last one too, so the split leaves an empty piece
 * at the end that is dropped.
 */
const pagesOf = (path: string) => runSync('pdftotext', ['-layout', path, '-']).split('\f').slice(0, -1)
/**
 * pdfinfo gives the size of the first page in points, as in 960 x 540.
 */
const sizeOf = (path: string) => /Page size:\s+(\S+ x \S+)/.exec(runSync('pdfinfo', [path]))![1]
const titlesOf = (text: string) => [...text.matchAll(/T(\d+)T/g)].map(([, n]) => Number(n))

/** 0 where the first page has nothing but greys. */
function saturationOf(path: string): number {
  // Draws the first page alone, at a low resolution, and adds .ppm to the name it is given. The
  // measure is the strongest chroma of all pixels, the second channel of HCL.
  runSync('pdftoppm', ['-r', '30', '-singlefile', path, path])
  const measure = ['-colorspace', 'HCL', '-format', '%[fx:maxima.g]', 'info:']
  return Number(runSync('convert', [`${path}.ppm`, ...measure]))
}

async function savePdf(): Promise<string> {
  // The answer to the save dialog is set before the command, which does not end without it.
  const path = join(program.folder, `deck-${decks}.pdf`)
  program.answer({ kind: 'save', answer: path })
  expect(await command(page, 'saveAs')).toBe(true)
  return path
}

/**
 * Gives back the path of the new print job. The log keeps the earlier ones, so their number is
 * taken first: after two jobs the new one is at index 2, and until waits for it to appear there.
 */
async function print(layout: string, choose?: () => Promise<unknown>): Promise<string> {
  const jobs = () => program.log().filter(({ kind }) => kind === 'print')
  const before = jobs().length
  await page.keyboard.press('Control+P')
  await page.getByRole('radio', { name: layout }).check()
  await choose?.()
  await confirm()
  const { path } = await until(() => jobs()[before])
  // What was laid out for the printer has to be gone before the test goes on with the page.
  await page.locator('.point-print').waitFor({ state: 'detached' })
  return path as string
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=point'] })
  page = await program.window('point')
  await page.getByRole('button', { name: 'عرض تقديمي فارغ' }).waitFor()
})
afterEach(() => leaveDeck(page))
afterAll(() => program.stop())

test.each([
  ['960 x 540', {}],
  ['720 x 540', { size: '4:3' }],
] as const)(
  'a PDF has a sheet of %s for each slide that is not hidden, whatever was printed before',
  async (size, look) => {
    // Slides 2 and 10 are hidden, one in the middle and the last one, which leaves eight.
    await open({ look, sensitivity: LABEL, slides: slides(10, n => ({ hidden: n === 2 || n === 10 })) })
    // Printing notes pages with the hidden slides first gives ten upright sheets. Neither that
    // layout nor that choice may carry over into the PDF that is saved next.
    const printed = await print('صفحات الملاحظات', () => page.getByLabel('طباعة الشرائح المخفية').check())
    expect(pagesOf(printed)).toHaveLength(10)

    const path = await savePdf()
    expect(sizeOf(path)).toBe(size)
    expect(pagesOf(path).map(titlesOf)).toEqual([[1], [3], [4], [5], [6], [7], [8], [9]])
    for (const text of pagesOf(path)) {
      // The words of the marking are looked for one by one, since pdftotext may space or order
      // them in its own way.
      for (const word of [PDF_TITLE, 'shaded', ...markingText(LABEL).match(/\p{L}+/gu)!])
        expect(text).toContain(word)
    }
    expect(saturationOf(path)).toBeGreaterThan(0.5)
  },
)

test('notes typed on the notes page print under their slide, with the header and its number, and long ones go on', async () => {
  const words = Array.from({ length: 600 }, (_, i) => `w${i}`)
  // 600 words are more than the sheet has room for under its slide, so they have to go on to
  // another.
  await open({ slides: slides(3, n => ({ hidden: n === 2, ...(n === 1 && { notes: words.join(' ') }) })) })
  await page.getByRole('tab', { name: 'عرض', exact: true }).click()
  await press('صفحة الملاحظات')
  await page.locator('.slide-item').last().click()
  await page.locator('.paper-page').getByLabel('الملاحظات').fill('remember\nthis')
  await press('الملاحظات الرئيسية')
  await page.getByLabel('رأس', { exact: true }).click()
  await page.getByLabel('الرأس', { exact: true }).fill(' Course ')
  await confirm()
  // The spaces around the header are cut off, and the number is on although the test did not touch
  // it.
  expect((await deckOf(page)).nh).toEqual({ header: 'Course', number: true })

  const path = await print('صفحات الملاحظات')
  expect(sizeOf(path)).toBe('540 x 720')
  // The sheets are joined first, because the notes run from one to the next. No word may be lost,
  // doubled or out of place.
  expect(
    pagesOf(path)
      .join('')
      .match(/\bw\d+/g),
  ).toEqual(words)
  // The number at the foot is that of the slide and not of the sheet: both sheets of slide 1 say
  // 1, and slide 3 has its own 3 although the slide before it is hidden.
  expect(pagesOf(path)).toEqual([
    expect.stringMatching(/^\s*Course\s.*T1T.*\s1\s*$/s),
    expect.stringMatching(/^\s*Course\s.*w599\s+1\s*$/s),
    expect.stringMatching(/^\s*Course\s.*T3T.*remember\s+this\s+3\s*$/s),
  ])
})

test('seven slides at three a page fill three sheets in both orientations, and leave the deck at six', async () => {
  await open({ slides: slides(7) })
  const three = () => page.getByLabel('شرائح لكل صفحة').last().selectOption('3')
  const upright = await print('النشرات', three)
  expect(sizeOf(upright)).toBe('540 x 720')
  expect(pagesOf(upright).map(titlesOf)).toEqual([[1, 2, 3], [4, 5, 6], [7]])

  // Here the orientation is set for the deck itself, in the handout view, while three a page is a
  // choice for one print.
  await command(page, 'setView', 'handout')
  await press('اتجاه النشرة')
  await press('أفقي')
  const turned = await print('النشرات', async () => {
    await three()
    await page.locator('select[data-ar="اللون"]').selectOption('gray')
    await page.getByLabel('إطار حول الشرائح').check()
  })
  expect([sizeOf(turned), pagesOf(turned).length]).toEqual(['720 x 540', 3])
  // The same red that has to be above 0.5 in a PDF must all but vanish in grey.
  expect(saturationOf(turned)).toBeLessThan(0.02)
  // The orientation is kept, and the two prints at three a page have left the number at six.
  expect((await deckOf(page)).handout).toEqual({ perPage: 6, landscape: true })
})

test('the outline of 100 slides flows over numbered pages and loses no line', async () => {
  const words = Array.from({ length: 1500 }, (_, i) => `word${i}`)
  // The last slide has 1500 words in a single paragraph, more than a sheet holds, so the outline
  // has to break inside a paragraph as well as between slides.
  await open({ slides: [...slides(99), slide(100, {}, [words.join(' ')])] })
  const pages = pagesOf(await print('المخطط التفصيلي'))
  const text = pages.join('')
  const numbers = Array.from({ length: 100 }, (_, i) => i + 1)
  expect(titlesOf(text)).toEqual(numbers)
  expect(text.match(/point\w+/g)).toEqual(numbers.slice(0, 99).flatMap(n => [`point${n}a`, `point${n}b`]))
  expect(text.match(/word\d+/g)).toEqual(words)
  // The last number on each sheet is its own, counted from 1 without a gap.
  expect(pages.map(text => Number(/(\d+)\s*$/.exec(text)![1]))).toEqual(numbers.slice(0, pages.length))
})
