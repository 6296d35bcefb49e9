// Downloaded fonts in real pages: one window fetches a family, every window draws with it.

import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { FONT_PATH } from '../../src/common/fontFiles'
import { runSync } from '../outside'
import { openSourcePage, type SourcePage } from './page'

const FONTS = 'src/renderer/src/fonts/index.ts'
const FAMILY = 'Open Sans'
// Any face whose letters are wider than those that stand in for a missing one.
const file = readFileSync(runSync('fc-match', ['-f', '%{file}', 'DejaVu Sans Mono']))

let source: SourcePage
/**
 * The first window does all the asking. The second shows what a window learns without having
 * asked.
 */
let pages: Page[]
let service: () => Promise<unknown> // what the font service does with the next request
/**
 * Stands for the fonts already downloaded. Both windows read this one list through readFonts, and
 * only a successful fetch adds to it.
 */
const onDisk: object[] = []

beforeAll(async () => {
  source = await openSourcePage(FONTS)
  const context = source.page.context()
  // Every request for a font file gets the same local font, whatever family it names.
  await context.route(`**${FONT_PATH}**`, route => route.fulfill({ body: file, contentType: 'font/ttf' }))
  await context.exposeFunction('readFonts', () => onDisk)
  await context.exposeFunction('fetchFont', async (family: string) => {
    // Only the value true counts as success, so a text such as a busy page is refused although it
    // is truthy.
    if ((await service()) !== true) return false
    onDisk.push({ family, faces: [{ weight: 400, style: 'normal' }] })
    // Every window's listeners are called before the asking window gets its answer.
    await Promise.all(pages.map(page => page.evaluate('told.forEach(tell => tell())')))
    return true
  })
  // The script takes effect when a page loads. That is why it is added before the loop below,
  // which also loads the first page again although it was already open.
  await context.addInitScript(`
    globalThis.told = []
    globalThis.quorvel = { fonts: {
      downloaded: () => readFonts(),
      download: family => fetchFont(family),
      system: async () => [],
      onAdded: listener => told.push(listener),
    } }`)
  pages = [source.page, await context.newPage()]
  for (const page of pages) {
    await page.goto(source.page.url())
    // A page keeps one instance of a module for each address, so the later imports in states and
    // ask meet the fonts started here.
    await page.evaluate(`import('/${FONTS}').then(fonts => fonts.startFonts())`)
    await page.evaluate(
      `document.body.innerHTML = '<span style="font: 40px \\'${FAMILY}\\', Arial">illicit</span>'`,
    )
  }
})
afterAll(() => source?.close())

/**
 * The width of the text tells which font draws it, since the span falls back to Arial while the
 * family is missing.
 */
const widths = () =>
  Promise.all(pages.map(page => page.evaluate<number>("document.querySelector('span').offsetWidth")))
const states = () =>
  Promise.all(
    pages.map(page => page.evaluate(`import('/${FONTS}').then(fonts => fonts.fontState('${FAMILY}'))`)),
  )
const ask = () => pages[0].evaluate(`import('/${FONTS}').then(fonts => fonts.ensureFont('${FAMILY}'))`)

test('a service that fails leaves the text as it was and says so; then one download serves every window', async () => {
  const before = await widths()
  // One service says no, one answers with something that is no boolean, and one rejects. The
  // second window stays at cloud throughout, and each turn shows that a failed family can be asked
  // for again.
  for (const failure of [
    async () => false,
    async () => '<html>busy</html>',
    () => Promise.reject(new Error('down')),
  ]) {
    service = failure
    expect(await ask()).toBe(false)
    expect(await states()).toEqual(['failed', 'cloud'])
    expect(await widths()).toEqual(before)
  }

  let answer: (done: boolean) => void = () => undefined
  service = () =>
    new Promise(resolve => {
      // The answer is held back here, so that the downloading state lasts long enough to be
      // observed.
      answer = resolve
    })
  const slow = ask()
  await expect.poll(states).toEqual(['downloading', 'cloud'])
  expect(await widths()).toEqual(before)
  answer(true)
  expect(await slow).toBe(true)
  expect(await states()).toEqual(['here', 'here'])
  // The letters of the sample word are mostly narrow, so a font that gives each letter equal room
  // makes it much wider: a text of 100 px must pass 150. It is polled because drawing may follow
  // the state a little later.
  await expect.poll(async () => (await widths()).every((width, i) => width > before[i] * 1.5)).toBe(true)
})
