// The spreadsheet's screen in the real program.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { run, runSync } from '../outside'
import { type Program, startProgram, until } from '../program'
import { ask, chooseFile, drag, nativeFile, notice, openBook, pointOf, poll, ready, shown } from './workbooks'

let program: Program
/**
 * Shared by all tests, which run in order in one program. The last test puts the window of the
 * restarted program here.
 */
let page: Page

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
// A menu or cell editor that one test leaves open would take the keys of the next.
afterEach(async () => {
  await page.keyboard.press('Escape')
})
// When the start itself failed there is no program to stop.
afterAll(() => program?.stop())

/**
 * The arguments are split at spaces, so none of them may contain one. `DISPLAY` sends the keys to
 * the screen that the program runs on.
 */
const outside = (name: 'xdotool' | 'setxkbmap', args: string) =>
  run(name, args.split(' '), { env: { ...process.env, DISPLAY: program.display } })

/** Keys by their place, named as on a Latin keyboard. */
const PLACES = Object.fromEntries(
  (
    [
      [10, '1234567890-='],
      [24, 'qwertyuiop[]'],
      [38, "asdfghjkl;'"],
      [52, 'zxcvbnm'],
    ] as const
  ).flatMap(([first, row]) => [...row].map((name, i) => [name, first + i])),
)
/**
 * Only single characters become key codes: `ctrl+z` is sent as `ctrl+52` and `h g` as `43 42`,
 * while `Tab` or `Return` stay as they are. A code means a place on the keyboard, so the layout in
 * force decides which letter comes out. A character that `PLACES` lacks would be sent as
 * "undefined".
 */
const keys = (names: string) =>
  outside('xdotool', `key --delay 1 ${names.replace(/(?<=^|[ +])\S(?= |$)/g, name => String(PLACES[name]))}`)
const click = async (cell: string, button: 'left' | 'right' = 'left') =>
  page.mouse.click(...(await pointOf(page, cell)), { button })
/**
 * xdotool is done once the keys are sent, not when the page has answered them, so what follows
 * `keys` has to be polled.
 */
const selected = async (range: string) => poll(() => ask(page, 'selection')).toEqual([range])

test('a price list, made with real keys under an Arabic layout', async () => {
  await outside('setxkbmap', 'ara')
  await keys('h g w k t Tab h g s u v Tab u ] ] Return')
  // The key `b` gives two letters in this layout, so `s b g` makes the four of سلال. The last row
  // types only two letters of قلم; the third is completed from the entry above it in the column.
  await keys('Home r g l Tab 1 2 Tab 3 Return Home s b g Tab 5 Tab 2 Return Home r g Return ctrl+Home')
  await poll(() => shown(page, 'A1', 'B1', 'C1', 'A2', 'A3', 'A4')).toEqual([
    'الصنف',
    'السعر',
    'عدد',
    'قلم',
    'سلال',
    'قلم',
  ])
  await selected('A1')
  // One undo takes back the whole entry in A4, completed letter included, and brings the selection
  // back to that cell.
  await keys('ctrl+z')
  await selected('A4')
  // The sheet runs from right to left: Right at column A goes nowhere, and three times Left leads
  // from A2 to D2.
  await keys('ctrl+Home Down Right Left Left Left =')
  await page.locator('.cell-editor').waitFor()
  // While a formula is being typed, a click on a cell writes its reference instead of leaving the
  // editor.
  await click('B2')
  await keys('shift+8')
  await poll(() => page.locator('.cell-editor').inputValue()).toBe('=B2*')
  await click('C2')
  // Return goes to D3 and Up back to D2. D2:D3 is then filled down and made bold, so D3 gets
  // `=B3*C3`, which is 5 × 2 = 10. Two steps further down, in D4, `alt+=` sums both: 36 + 10 = 46.
  await keys('Return Up shift+Down ctrl+d ctrl+b Down Down alt+= Return')
  await poll(() => shown(page, 'A4', 'D2', 'D3', 'D4')).toEqual(['', '36', '10', '46'])
  expect(await ask(page, 'cellAt', 'D3')).toEqual({ f: '=B3*C3', s: { b: true } })

  // The date goes into D5. The sum copied from D4 to D6 moves two rows, so D2:D3 becomes D4:D5.
  await keys('ctrl+; Up ctrl+c Down Down ctrl+v')
  await poll(() => ask(page, 'formula', 'D6')).toBe('=SUM(D4:D5)')
  await keys('ctrl+z')
  await poll(() => ask(page, 'cellAt', 'D6')).toBe(null)

  const path = join(program.folder, 'prices.csv')
  // The answer has to be waiting before the keys open the dialog.
  program.answer({ kind: 'save', answer: path })
  await keys('ctrl+s')
  await until(() => existsSync(path), 'the copy')
  const reader =
    'import csv, json, sys; print(json.dumps(list(csv.reader(open(sys.argv[1], encoding="utf-8-sig")))))'
  // Python's own CSV reader judges the file; `utf-8-sig` drops a byte order mark if there is one.
  const rows = JSON.parse(runSync('python3', ['-c', reader, path]))
  expect(rows.slice(1, 4)).toEqual([
    ['قلم', '12', '3', '36'],
    ['سلال', '5', '2', '10'],
    ['', '', '', '46'],
  ])
  // A date that this computer would read as another day, or not at all, is written year first.
  const [date] = await shown(page, 'D5')
  // A date shown as 5/3/2030 may stand in the file like that or as 2030-03-05.
  const [day, month, year] = date.split('/')
  expect([date, `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`]).toContain(rows[4][3])
  await outside('setxkbmap', 'us')
})

test('composed text, the list of functions and the formula bar', async () => {
  await openBook(program, page, 'typing', {
    sheets: [{ name: 'a', cells: { '0,1': { v: 4 }, '1,1': { v: 5 } } }],
  })
  // Plays an input method: each call replaces the text being composed, and `insertText` settles
  // it. A1 must end up with the settled text and no trace of "nih".
  const input = await page.context().newCDPSession(page)
  for (const text of ['n', 'ni', 'nih']) {
    await input.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  }
  await input.send('Input.insertText', { text: '你好' })
  await page.keyboard.press('Enter')
  // Tab takes the function from the list, the drag adds B1:B2, and the average of 4 and 5 is 4.5.
  // The formula bar then doubles it in A3, and Escape leaves A4 empty.
  await page.keyboard.type('=averag')
  await page.keyboard.press('Tab')
  await drag(page, await pointOf(page, 'B1'), await pointOf(page, 'B2'))
  await page.keyboard.press('Enter')
  await page.getByLabel('شريط الصيغة').click()
  await page.keyboard.type('=A2*2\n')
  await page.keyboard.type('dropped')
  await page.keyboard.press('Escape')
  expect(await shown(page, 'A1', 'A2', 'A3', 'A4')).toEqual(['你好', '4.5', '9', ''])

  const nameBox = page.getByLabel('مربع الاسم')
  await nameBox.fill('nowhere!B2')
  await nameBox.press('Enter')
  expect(await notice(page)).toContain('مرجع غير صالح')
  // The last cell that a sheet has, in small letters. The editor has to open within the visible
  // pane, so the view must have scrolled there.
  await nameBox.fill('xfd1048576')
  await nameBox.press('Enter')
  await page.keyboard.type('end')
  await poll(async () => {
    const [editor, pane] = [page.locator('.cell-editor'), page.locator('[data-pane="main"]')]
    const [inner, outer] = [(await editor.boundingBox())!, (await pane.boundingBox())!]
    return inner.y > outer.y && inner.y < outer.y + outer.height && inner.x < outer.x + outer.width
  }).toBe(true)
  await page.keyboard.press('Enter')
  expect(await shown(page, 'XFD1048576')).toEqual(['end'])
})

test('on a protected sheet every way is refused alike', async () => {
  // B1 is the one unlocked cell; at the end it still has to take text.
  const cells = { '0,0': { v: 2 }, '1,0': { v: 1 }, '0,1': { s: { unlocked: true } } }
  await openBook(program, page, 'locked', {
    sheets: [{ name: 'a', cells, protect: { hash: '', salt: '', allow: [] } }],
  })
  const ways = [
    () => page.keyboard.press('x'),
    () => page.keyboard.press('Delete'),
    () => page.keyboard.press('Control+B'),
    () => page.getByLabel('شريط الصيغة').click(),
    () => page.locator('.rb-panel [data-ar="غامق"]').click(),
    async () => {
      await click('A1', 'right')
      await page.getByRole('menuitem', { name: 'حذف صفوف' }).click()
    },
    async () => {
      // This drag would change a column's width, which is why `colsMeta` is checked to be empty at
      // the end.
      const [x, y] = await pointOf(page, 'A1', 1, -0.5)
      await drag(page, [x, y], [x + 40, y])
    },
    () => ask(page, 'cmd', 'sort', false),
    () => ask(page, 'set', 'A1', 'x'),
  ]
  for (const way of ways) {
    await way()
    expect(await notice(page)).toContain('ورقة محمية')
    await ready(page, 'locked')
  }
  await page.keyboard.press('Tab')
  await page.keyboard.type('open\n')
  expect([await ask(page, 'cellAt', 'A1'), await ask(page, 'colsMeta'), await shown(page, 'B1')]).toEqual([
    { v: 2 },
    {},
    ['open'],
  ])
})

test.each<[string, Uint8Array | string, string]>([
  ['cut.veltgrid', nativeFile({ sheets: [{ name: 'a' }] }).subarray(0, 90), 'تعذّر قراءة الملف'],
  ['renamed.xlsx', 'plain text', 'تعذّر قراءة الملف'],
  ['newer.veltgrid', nativeFile({ sheets: [{ name: 'a' }] }, 2), 'بإصدار أحدث'],
  ['old.xls', 'anything', 'الصيغة القديمة'],
])('%s is refused with a message', async (name, content, words) => {
  // Read beforehand because it depends on the test that ran before: after the refusal the same
  // workbook must still be open.
  const title = await page.title()
  await chooseFile(program, page, name, content)
  expect(await notice(page)).toContain(words)
  await ready(page, title)
})

test("Don't Save takes back this window's rows, and another's entry stays in its row, also after a crash", async () => {
  await openBook(program, page, 'shared', {
    sheets: [{ name: 'a', cells: { '0,0': { v: 'one' }, '1,0': { v: 'two' } } }],
  })
  await ask(page, 'cmd', 'newWindow')
  const other = await program.window('sheet', 1)
  await ready(other, 'shared')
  await ask(other, 'select', 'B2')
  // Left unfinished on purpose: the editor is still open in B2 while the first window inserts two
  // rows above it.
  await other.keyboard.type('his')
  await page.keyboard.type('mine\n')
  await ask(page, 'select', '1:2')
  await ask(page, 'cmd', 'insert', 'rows')
  // Enter may come only after the rows have arrived in the other window; the entry then lands in
  // B4, beside "two".
  await poll(() => shown(other, 'A4')).toEqual(['two'])
  await other.keyboard.press('Enter')
  await poll(() => shown(page, 'A3', 'A4', 'B4')).toEqual(['mine', 'two', 'his'])

  const docId = new URL(other.url()).searchParams.get('doc')!
  // This window leaves first and reaches the start page without a question; the one that leaves
  // last is asked about saving.
  await other.getByLabel('الرجوع إلى المصنفات').click()
  await other.locator('.start').waitFor()
  await page.getByLabel('الرجوع إلى المصنفات').click()
  await page.getByRole('button', { name: 'عدم الحفظ' }).click()
  await page.locator('.start').waitFor()

  await page.waitForTimeout(1000) // what is promised to outlast a crash is all but the last second
  await program.kill()
  await program.run(['--app=sheet'])
  const start = await program.window('sheet')
  await start.evaluate(id => globalThis.quorvel!.windows.open(id), docId)
  // The old page went with the killed process, and `afterEach` needs one that lives.
  page = await program.window('sheet', 1)
  await ready(page, 'shared')
  // "mine" and the inserted rows are gone, so "two" is back in row 2, with "his" still beside it.
  await poll(() => shown(page, 'A1', 'A2', 'B2', 'A4', 'B4')).toEqual(['one', 'two', 'his', '', ''])
})
