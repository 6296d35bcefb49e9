// Looking a workbook over in the real program: spelling, synonyms, translation, the checks and the change log.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram } from '../program'
import { ask, notice, openBook, poll, ready, shown } from './workbooks'

/**
 * The tests share one page, and each opens a book of its own. The local service stands behind the
 * program's translation for the whole run, so it starts before the program and closes after it.
 */
let program: Program
let page: Page

/** Translates into capitals. */
const service = createServer((request, response) => {
  // request.url holds just the path and query, so URL needs a base; the host given here plays no
  // part.
  const text = new URL(request.url!, 'http://localhost').searchParams.get('q') ?? ''
  // A text with this word gets status 500 and an empty body, which lets a test bring about a
  // failure at will.
  const isDown = text.includes('broken')
  response.writeHead(isDown ? 500 : 200, { 'content-type': 'application/json' })
  const answer = { responseStatus: 200, responseData: { translatedText: text.toUpperCase() } }
  response.end(isDown ? '' : JSON.stringify(answer))
})

beforeAll(async () => {
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve))
  const QUORVEL_TRANSLATE_URL = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  program = await startProgram({ args: ['--app=sheet'], env: { QUORVEL_TRANSLATE_URL } })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(async () => {
  await program?.stop()
  service.close()
})

/**
 * The ribbon and a pane can have buttons of the same name, as with the translation; the last one
 * in the page is the pane's.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last()
const field = (name: string) => page.getByRole('textbox', { name, exact: true })
/**
 * For example, column('a', 'b') gives a under 0,0 and b under 1,0, which are A1 and A2.
 */
const column = (...texts: string[]) => Object.fromEntries(texts.map((v, r) => [`${r},0`, { v }]))
const keyboardInGrid = () =>
  page.waitForFunction(() => document.activeElement?.classList.contains('grid-input'))

async function review(label: string): Promise<void> {
  await page.getByRole('tab', { name: 'مراجعة' }).click()
  await page.locator(`.rb-panel button[data-ar="${label}"]`).click()
}

test('spelling corrects an Arabic and an English word, each as a step of its own', async () => {
  await openBook(program, page, 'words', {
    sheets: [{ name: 'a', cells: column('ذهب إلى المدرصة', 'we recieve it') }],
  })
  await page.keyboard.press('F7')
  // The order matters: the check goes down the sheet, so the Arabic word in A1 comes before the
  // English one in A2.
  for (const word of ['المدرسة', 'receive']) {
    await page.getByRole('option', { name: word, exact: true }).click()
    await button('تغيير').click()
  }
  await page.getByText('اكتمل التدقيق الإملائي للورقة كلها.').waitFor()
  await page.keyboard.press('Escape')
  expect(await shown(page, 'A1', 'A2')).toEqual(['ذهب إلى المدرسة', 'we receive it'])
  await keyboardInGrid()
  // One undo takes back the English correction alone, which shows that the two were not joined
  // into one step.
  await page.keyboard.press('Control+z')
  await poll(() => shown(page, 'A1', 'A2')).toEqual(['ذهب إلى المدرسة', 'we recieve it'])
})

test('a synonym replaces the first word, and a translation fills three cells', async () => {
  // Sixty times five characters, less the last space, makes 299.
  const long = 'pear '.repeat(60).trim() // two of them go to the service apart
  await openBook(program, page, 'texts', {
    sheets: [{ name: 'a', cells: column('big big', long, long, 'fig') }],
  })
  await review('المرادفات')
  await button('إدراج large').click()
  // Just the first of the two equal words is replaced.
  expect(await shown(page, 'A1')).toEqual(['large big'])

  await ask(page, 'select', 'A2:A4')
  await review('ترجمة')
  await button('ترجمة').click()
  await button('إدراج في الخلية').click()
  const translated = [long.toUpperCase(), long.toUpperCase(), 'FIG']
  expect(await shown(page, 'A2', 'A3', 'A4')).toEqual(translated)
  // A failed translation must show an alert and leave the cells as the earlier one filled them.
  await field('النص الأصلي').fill('broken')
  await button('ترجمة').click()
  await page.locator('.translator [role="alert"]').waitFor()
  expect(await shown(page, 'A2', 'A3', 'A4')).toEqual(translated)
  // Pressing the same ribbon button again has to give the keyboard back to the grid.
  await review('ترجمة')
  await keyboardInGrid()
})

test('findings are mended from their panes, but not on a protected sheet', async () => {
  // J10 has a style but no value, which gives the performance check something to find. Both sheets
  // share these cells, so the protection is what makes their outcomes differ.
  const cells = { '0,0': { v: 1 }, '9,9': { s: { b: true } } }
  const chart = { type: 'column', range: 'A1:A1', title: '' }
  const objects = {
    c: { kind: 'chart', chart, anchor: { r: 2, c: 1, dx: 0, dy: 0 }, w: 200, h: 120 },
  } as const
  const protect = { hash: '', salt: '', allow: [] }
  await openBook(program, page, 'findings', {
    sheets: [
      { name: 'locked', cells, protect },
      { name: 'open', cells, objects },
    ],
  })
  await review('التحقق من إمكانية الوصول')
  await page.getByRole('button', { name: 'نص بديل مفقود' }).click()
  // The contextual tab shows that the finding led to the chart and selected it, which adding a
  // description depends on.
  await page.locator('.rb-tabs .contextual').waitFor()
  await button('إضافة وصف').click()
  await field('صف هذا الكائن لمن لا يراه').fill('المبيعات')
  await page.keyboard.press('Enter')
  await page.getByText('لم نجد مشكلات.').waitFor()

  await review('فحص الأداء')
  await button('تحسين الكل').click()
  expect(await notice(page)).toContain('ورقة محمية')
  // The open sheet is mended although the locked one is refused, so one finding remains.
  await poll(() => page.locator('.finding > b').allInnerTexts()).toEqual(['locked'])
  await keyboardInGrid()
})

test('Show Changes names who changed what, and leads there', async () => {
  await openBook(program, page, 'edits', { sheets: [{ name: 'a', cells: column('old') }] })
  await page.keyboard.type('new\n5\n')
  await review('إظهار التغييرات')
  // The name is taken from the log itself, so the test does not depend on who runs it.
  const [{ author }] = await ask(page, 'changes')
  const cards = page.locator('.sheet-changes .pane-row')
  // Invisible format characters, such as direction marks around mixed Arabic and Latin text, are
  // removed, or the comparison would fail on text that looks the same.
  const texts = async () =>
    (await cards.allInnerTexts()).map(text => text.replace(/\p{Cf}/gu, '').split('\n'))
  // The newest change comes first. The middle line of a card varies between runs, so any string
  // will do.
  await poll(texts).toEqual([
    [author, expect.any(String), 'أدخل «5» في الخلية a!A2'],
    [author, expect.any(String), 'غيّر الخلية a!A1 من «old» إلى «new»'],
  ])
  // The last card is the oldest change, the one in A1, while typing had moved the selection
  // further down.
  await cards.last().click()
  expect(await ask(page, 'selection')).toEqual(['A1'])
})
