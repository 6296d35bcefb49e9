// The first page of a file in the program's real window, beside poppler's drawing of it.

import type { Page } from 'playwright-core'
import type { Program } from '../program'
import { drawPages } from './bench'

/** Files whose first page the window does not show as poppler does, and why. */
export const EXCEPTIONS: Record<string, string> = {
  'bomb_giant.pdf': 'made to exhaust readers: poppler does not finish it in a minute',
  'encrypted-attachment.pdf':
    'only its attachment is encrypted, but the renderer asks for the password first',
  'pr6531_2.pdf': 'its owner password is empty, which poppler tries and the renderer does not: it asks',
  'issue4260_reduced.pdf': 'its frame is drawn, but the renderer loses the fine grid inside',
  'issue16263.pdf':
    'forty masks of 150 million pixels: still being drawn, and saying so, after 45 s on a busy computer',
}

export interface FirstPage {
  /** The shares of the page that are not white. */
  ink: number
  /**
   * Counted from poppler's drawing of the same page, while `ink` is counted from the canvas in the
   * window.
   */
  wanted: number
  state: 'drawn' | 'says that it failed' | 'refused' | 'locked'
}

const WHITE = 240
const SOMETHING = 0.0002
const FAINTEST = 0.1 // of poppler's ink

/**
 * A page that poppler leaves all but blank is not called lost: with `wanted` 0.0001 the first test
 * fails, whatever `ink` is. With `wanted` 0.05 the page is lost once `ink` is below 0.005.
 */
export const isLost = ({ ink, wanted }: FirstPage) => wanted > SOMETHING && ink < FAINTEST * wanted

/** From the start screen. */
export async function openPdf(program: Program, page: Page, path: string): Promise<void> {
  // The answer goes in before the click, as the click may ask for the file at once.
  program.answer({ kind: 'open', answer: path })
  await page.locator('.pdf-tile').first().click()
}

export const leavePdf = (page: Page) =>
  page.getByRole('button', { name: /^(الرجوع إلى Pagora|رجوع)$/ }).click()

async function shownState(page: Page): Promise<FirstPage['state']> {
  const signs = {
    'says that it failed': page.locator('[data-page="1"] [role="alert"]'),
    drawn: page.locator('[data-page="1"] canvas'),
    locked: page.getByLabel('كلمة مرور الملف'),
    refused: page.getByText('قد يكون الملف تالفًا'),
  }
  await Object.values(signs)
    .reduce((all, sign) => all.or(sign))
    .first()
    .waitFor()
  // Asked in the order of `signs`: a page with both an alert and a canvas counts as failed, not as
  // drawn.
  for (const [state, sign] of Object.entries(signs))
    if (await sign.count()) return state as FirstPage['state']
  // The sign that ended the wait can be gone before it is counted; then the wait starts again.
  return shownState(page)
}

const inkShown = (page: Page) =>
  page.evaluate(white => {
    const canvas = document.querySelector<HTMLCanvasElement>('[data-page="1"] canvas')
    if (!canvas) return 0
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    let dark = 0
    // Four values to a pixel. One with alpha 0 is skipped, since an untouched canvas reads as 0,
    // 0, 0 and would count as black.
    for (let i = 0; i < data.length; i += 4)
      if (data[i + 3] && 0.3 * data[i]! + 0.59 * data[i + 1]! + 0.11 * data[i + 2]! < white) dark++
    // `data` holds four values a pixel: 50 dark ones among 200 pixels give 200 / 800 = 0.25.
    return (4 * dark) / data.length
  }, WHITE)

export async function firstPage(program: Program, path: string): Promise<FirstPage> {
  const page = await program.window('pdf')
  await openPdf(program, page, path)
  const [state, [drawing]] = await Promise.all([shownState(page), drawPages(path, 1, 1)])
  const ink = await inkShown(page)
  if (state === 'locked') await page.keyboard.press('Escape')
  await leavePdf(page)
  const dark = drawing?.gray.reduce((sum, value) => sum + (value < WHITE ? 1 : 0), 0) ?? 0
  // Without a drawing `dark` is 0 and the divisor 1, so `wanted` is 0 and `isLost` answers false.
  return { ink, wanted: dark / (drawing?.gray.length || 1), state }
}
