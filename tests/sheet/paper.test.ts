// Sheets on paper: what Page Setup stores, the Page Layout view shows and the PDF holds.

import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { BookSheetData, CondRule } from '../../src/renderer/src/sheet/model/records'
import { run } from '../outside'
import { type Program, startProgram } from '../program'
import { ask, openBook, poll, ready, shown } from './workbooks'

let program: Program
let page: Page

const [ROWS, COLS] = [200, 30]
const HIDDEN_COLUMN = 7
const count = (length: number) => Array.from({ length }, (_, i) => i)
const isFiltered = (r: number) => r % 4 === 3
const textOf = (r: number, c: number) => (c === 1 && r ? (isFiltered(r) ? 'out' : 'in') : `r${r}c${c}`)
const cellsIn = (text: string): string[] => text.match(/r\d+c\d+/g) ?? []

const SHOWN = count(ROWS)
  .filter(r => !isFiltered(r))
  .flatMap(r => count(COLS).flatMap(c => (c === HIDDEN_COLUMN ? [] : cellsIn(textOf(r, c)))))

const listOf = (rtl: boolean): BookSheetData => ({
  name: 'List',
  rtl,
  cells: Object.fromEntries(
    count(ROWS).flatMap(r => count(COLS).map(c => [`${r},${c}`, { v: textOf(r, c) }])),
  ),
  cols: { [HIDDEN_COLUMN]: { hidden: true } },
  filter: { range: { top: 0, left: 0, bottom: ROWS - 1, right: COLS - 1 }, criteria: { 1: ['in'] } },
})

const control = (label: string) => page.locator(`button[data-ar="${label}"]:not([role="tab"])`).first()
const tab = (label: string) => page.locator(`[role="tab"][data-ar="${label}"]`).click()

async function pick(menu: string, label: string): Promise<void> {
  await control(menu).click()
  await page.locator(`.menu-item[data-ar="${label}"]`).click()
}

async function pdfPages(name: string): Promise<{ texts: string[]; info: string }> {
  const path = join(program.folder, name)
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await page.locator('.toast', { hasText: name }).waitFor()
  const texts = (await run('pdftotext', ['-layout', path, '-'])).stdout.split('\f').slice(0, -1)
  return { texts, info: (await run('pdftotext', ['-bbox', '-l', '1', path, '-'])).stdout }
}

async function viewPage(n: number): Promise<string> {
  await page.locator('.page-view').evaluate((view, n) => {
    view.scrollTop = (view.scrollHeight * (n - 0.9)) / Number(view.dataset.pages)
  }, n)
  return page.locator(`[data-page="${n}"] .print-page`).innerText()
}

/** The PDF has the pages of the view, every cell that is shown and no other, and titles and a number on each page. */
async function expectPrinted(name: string, pages: number): Promise<string> {
  const { texts, info } = await pdfPages(name)
  expect(texts).toHaveLength(pages)
  expect(await page.locator('.page-view').getAttribute('data-pages')).toBe(String(pages))
  expect(new Set(texts.flatMap(cellsIn))).toEqual(new Set(SHOWN))
  for (const [i, text] of texts.entries()) {
    expect(cellsIn(text).sort()).toEqual(cellsIn(await viewPage(i + 1)).sort())
    expect(text).toContain('r0c0')
    expect(text).toContain(i % 2 ? `even ${i + 1}` : `odd ${i + 1} of ${pages}`)
  }
  return info
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await page.locator('.grid-input:focus').waitFor({ state: 'attached' })
})

afterAll(() => program?.stop())

test('a filtered list prints as the Page Layout view shows it', async () => {
  await openBook(program, page, 'List', { sheets: [listOf(true)] })
  await tab('عرض')
  await control('تخطيط الصفحة').click()
  await tab('تخطيط الصفحة')
  await ask(page, 'select', 'A21')
  await pick('فواصل', 'إدراج فاصل صفحات')

  await control('طباعة العناوين').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('صفوف تتكرر في الأعلى:').fill('A:A')
  await dialog.getByLabel('أعمدة تتكرر على الجانب:').fill('a')
  await page.keyboard.press('Enter')
  await dialog.getByRole('alert').waitFor()
  await dialog.getByLabel('صفوف تتكرر في الأعلى:').fill('$1:$1')
  await dialog.getByRole('tab', { name: 'الرأس/التذييل' }).click()
  await dialog.getByLabel('صفحات فردية وزوجية مختلفة').check()
  await dialog.getByRole('button', { name: 'تذييل مخصص…' }).click()
  const editor = page.getByRole('dialog', { name: 'تذييل مخصص' })
  await editor.getByLabel('القسم الأوسط:').fill('odd &[page] of ')
  await editor.getByRole('button', { name: 'عدد الصفحات' }).click()
  await editor.getByRole('tab', { name: 'تذييل الصفحات الزوجية' }).click()
  await editor.getByLabel('القسم الأيسر:').fill('even &[Page]')
  await editor.getByRole('button', { name: 'موافق' }).click()
  await dialog.getByRole('button', { name: 'موافق' }).click()
  await expectPrinted('upright.pdf', 20)

  await pick('الاتجاه', 'أفقي')
  await pick('الحجم', 'A3')
  await page.locator('select[data-ar="العرض"]').selectOption('1')
  expect(await expectPrinted('wide.pdf', 4)).toMatch(/<page width="119\d[.\d]*" height="84\d/)
})

test('in English too, even parts go on even pages', async () => {
  const hf = {
    diffOddEven: true,
    footer: { c: 'odd &[Page] of &[Pages]' },
    evenFooter: { r: 'even &[Page]' },
  }
  const list: BookSheetData = {
    ...listOf(false),
    page: { titleRows: [0, 0], titleCols: [0, 0], rowBreaks: [20], hf },
  }
  await page.evaluate(() => localStorage.setItem('quorvel.lang', 'en'))
  await program.reload(page)
  await ready(page, 'List')
  await openBook(program, page, 'English', { sheets: [list] })
  await tab('عرض')
  await control('تخطيط الصفحة').click()
  await expectPrinted('english.pdf', 20)
})

test('in the Page Layout view cells are chosen and edited, and a header is typed in place', async () => {
  const cells = { '0,0': { v: 'one' }, '1,1': { v: 'two' }, '2,0': { v: 1e12, s: { fmt: '0.00' } } }
  await openBook(program, page, 'Small', {
    sheets: [{ name: 'S', rtl: true, cells, page: { header: 'old', scale: 150 } }],
  })
  await tab('عرض')
  await control('تخطيط الصفحة').click()
  await page.locator('.print-text', { hasText: 'two' }).click()
  await page.keyboard.type('three')
  await page.keyboard.press('Enter')
  await poll(() => shown(page, 'B2')).toEqual(['three'])

  const header = page.locator('.paper-strip').first()
  for (const [typed, key] of [
    [' dropped', 'Escape'],
    [' &[Tab]', 'Enter'],
  ]) {
    await header.click()
    await page.keyboard.type(typed)
    await page.keyboard.press(key)
  }
  await poll(() => page.locator('.print-page').innerText()).toMatch(/^old S\s+one\s+three\s+#+\s*$/)
  await page.keyboard.press('Control+Z')
  await poll(() => page.locator('.print-header').innerText()).toMatch(/^old\s*$/)

  await header.click()
  await page.keyboard.type(' left')
  await page.locator('.print-text', { hasText: 'one' }).click()
  await poll(() => page.locator('.print-header').innerText()).toMatch(/^old left\s*$/)

  await tab('تخطيط الصفحة')
  await page.locator('.scale-fields input').fill('1000')
  await page.keyboard.press('Enter')
  await poll(() => page.locator('.print-stage').evaluate(stage => stage.style.scale)).toBe('4')
  await page.locator('.grid-input:focus').waitFor({ state: 'attached' })
  expect(await shown(page, 'A1')).toEqual(['one'])
})

test('Print hands the pages to the printer, and is no change that could be undone', async () => {
  const cells = { '0,0': { f: '=1/0' }, '1,0': { f: '=SEQUENCE(2,1,70)' } }
  await openBook(program, page, 'Job', {
    sheets: [{ name: 'S', cells, page: { errors: 'na', firstPage: 5, footer: 'p&[Page]' } }],
  })
  await page.keyboard.press('Control+P')
  const job = () => program.log().find(({ kind }) => kind === 'print')
  await poll(job).toBeDefined()
  const { stdout } = await run('pdftotext', ['-layout', job()!.path as string, '-'])
  expect(stdout.trim().split(/\s+/)).toEqual(['#N/A', '70', '71', 'p5'])
  expect(await page.locator('.sheet-quick button:disabled').count()).toBe(2)
})

test('what stands beside a long list takes no empty paper, but a text that runs into a page has it', async () => {
  const list = Object.fromEntries(count(100).map(r => [`${r},0`, { v: r }]))
  const printed = async (name: string, more: BookSheetData['cells']) => {
    const footer = '&[Page]/&[Pages]'
    await openBook(program, page, name, {
      sheets: [{ name: 'S', cells: { ...list, ...more }, page: { footer } }],
    })
    return (await pdfPages(`${name}.pdf`)).texts.map(text => text.trim().split(/\s+/).at(-1))
  }
  const beside = { '0,11': { v: 'beside' } }
  expect(await printed('Beside', beside)).toEqual(['1/4', '2/4', '3/4', '4/4'])
  const long = { '99,8': { v: 'a text that goes on over the edge of its paper' } }
  expect(await printed('Over', { ...beside, ...long })).toHaveLength(6)
})

test('in a row that hardly holds it a line stands in the middle, and is cut at its top in a lower one', async () => {
  const cell = { v: 'Agy', s: { font: 'Arial', size: 10 } }
  const rows = { '0': { h: 17 }, '1': { h: 10 } }
  await openBook(program, page, 'Low', { sheets: [{ name: 'S', cells: { '0,0': cell, '1,0': cell }, rows }] })
  await page.evaluate(() => window.dispatchEvent(new Event('gridmont:print')))
  await page.emulateMedia({ media: 'print' })
  await page.locator('.print-text').first().waitFor()
  const margins = await page.locator('.print-text').evaluateAll(cells =>
    cells.map(cell => {
      const words = document.createRange()
      words.selectNodeContents(cell)
      const [box, line] = [cell, words].map(part => part.getBoundingClientRect())
      return [line.top - box.top, box.bottom - line.bottom]
    }),
  )
  await page.emulateMedia({ media: null })
  const [[above, below], [cut, foot]] = margins
  expect(Math.abs(above - below)).toBeLessThan(1)
  expect([cut < -3, foot >= 0, foot < 2]).toEqual([true, true, true])
})

test('a long print says so until it is over, can be given up, and comes once however often it is asked for', async () => {
  const cells = Object.fromEntries(count(3000).flatMap(r => count(13).map(c => [`${r},${c}`, { v: r * c }])))
  await openBook(program, page, 'Long', { sheets: [{ name: 'S', cells }] })
  const sign = page.locator('.sheet-waiting')
  const jobs = () => program.log().filter(({ kind }) => kind === 'print').length
  const before = jobs()
  await page.evaluate(() => {
    const tell = () =>
      console.log(`printing: ${document.querySelector('.sheet-waiting [role="status"]')?.textContent}`)
    addEventListener('beforeprint', tell)
  })
  const told: string[] = []
  page.on('console', message => message.text().startsWith('printing') && told.push(message.text()))

  for (const giveUp of [() => sign.getByRole('button').click(), () => page.keyboard.press('Escape')]) {
    await page.keyboard.press('Control+P')
    await sign.getByRole('button').waitFor()
    await giveUp()
    await sign.waitFor({ state: 'detached' })
  }
  expect(told).toEqual([])

  await page.keyboard.press('Control+P')
  await page.keyboard.press('Control+P')
  await poll(() => told.length).toBe(1)
  // The window hears of both keys when it goes on: neither waits for the other to be heard.
  await Promise.all(['Control', 'P'].map(key => page.keyboard.down(key)))
  for (const key of ['P', 'Control']) await page.keyboard.up(key)
  await sign.waitFor({ state: 'detached' })
  await poll(jobs).toBe(before + 1)
  expect(told).toEqual(['printing: Working…'])
})

test('icons of conditional formats and sparklines stand on paper, also where no cell is filled', async () => {
  const cells = { '0,0': { v: 1 }, '1,0': { v: 5 }, '2,0': { v: 9 } }
  const cond: CondRule[] = [
    { id: 'i', kind: 'icons', icons: 'arrows3', range: { top: 0, left: 0, bottom: 9, right: 0 } },
  ]
  const sparks = { '0,2': { type: 'line', range: 'A1:A3' } } as const
  await openBook(program, page, 'Marks', { sheets: [{ name: 'S', cells, cond, sparks }] })
  await tab('عرض')
  await control('تخطيط الصفحة').click()
  await poll(() => page.locator('.print-stage [style*="image/png"]').count()).toBe(4)
})

test('results that grew by what was typed on another sheet have room in each pane of the window and on paper', async () => {
  const total = { f: '=Data!A1*1', s: { fmt: '#,##0.00' } }
  const sums = { name: 'Sums', cells: { '0,1': total, '99,2': total, '299,3': total } }
  await openBook(program, page, 'Totals', { sheets: [{ name: 'Data', cells: { '0,0': { v: 5 } } }, sums] })
  const show = (name: string) => page.getByRole('tab', { name, exact: true }).click()
  const widths = () =>
    Promise.all(['A1', 'B1', 'C1', 'D1'].map(async cell => (await ask(page, 'cellBox', cell)).w as number))
  const wider = async () => (await widths()).map((width, _, [usual]) => width > usual)
  await ask(page, 'set', 'A1', '12345678.5')
  await show('Sums')
  await poll(wider).toEqual([false, true, false, false])
  await ask(page, 'select', 'E10')
  await ask(page, 'view', 'toggleSplit')
  await page.locator('[data-pane="topEnd"] .grid-scroll').evaluate(layer => {
    layer.scrollTop = 98 * 22
  })
  await poll(wider).toEqual([false, true, true, false])
  await ask(page, 'view', 'toggleSplit')
  const { texts } = await pdfPages('totals.pdf')
  expect(texts.join(' ').trim().split(/\s+/)).toEqual(Array(3).fill('12,345,678.50'))
})
