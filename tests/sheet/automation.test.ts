// Macros and scripts in the real window.

import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { run, runSync } from '../outside'
import { type Program, startProgram } from '../program'
import { runInEditor } from './scripts'
import { ask, notice, openBook, poll, ready, shown } from './workbooks'

let program: Program
let page: Page

/**
 * A tab can carry the same label as a button, so tabs are left out of the search.
 */
const control = (label: string) => page.locator(`button[data-ar="${label}"]:not([role="tab"])`).first()
const tab = (label: string) => page.locator(`[role="tab"][data-ar="${label}"]`).click()
/**
 * The arguments are split at spaces, so no single argument may contain one. DISPLAY directs the
 * tools to the display the program runs on.
 */
const outside = (name: 'xdotool' | 'setxkbmap', args: string) =>
  run(name, args.split(' '), { env: { ...process.env, DISPLAY: program.display } })

/**
 * Finds the split button that contains the named control and clicks its last button, which opens
 * the menu. The item is then looked up by label like any other control.
 */
async function pickUnder(button: string, item: string): Promise<void> {
  await page
    .locator('.rb-split', { has: control(button) })
    .locator('button')
    .last()
    .click()
  await control(item).click()
}

/**
 * Typing goes to whatever has the focus, so this first waits for the grid's input to have it;
 * being attached is enough, since the input need not be visible. Enter moves down, so several
 * texts fill a column.
 */
async function enter(...texts: string[]): Promise<void> {
  await page.locator('.grid-input:focus').waitFor({ state: 'attached' })
  for (const text of texts) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(() => program?.stop())

test('a macro with relative references runs by its shortcut under an Arabic layout', async () => {
  await tab('عرض')
  // Relative references are turned on before recording starts, because the same macro must write
  // at D4 and later at F1 instead of where it was recorded.
  await pickUnder('وحدات الماكرو', 'استخدام المراجع النسبية')
  await pickUnder('وحدات الماكرو', 'تسجيل ماكرو…')
  await page.getByPlaceholder('M').fill('m')
  await page.keyboard.press('Enter')
  // Typing before this button appears could go unrecorded.
  await page.locator('.stop-recording').waitFor()
  await enter('7', '8')
  await page.locator('.stop-recording').click()
  await ask(page, 'select', 'D4')
  // The shortcut was given as a Latin letter. With the Arabic layout active, xdotool presses the
  // key by its keycode, so the physical key stays the same while the character it produces
  // changes.
  await outside('setxkbmap', 'ara')
  await outside('xdotool', 'keydown ctrl keydown shift key 58 keyup shift keyup ctrl')
  await poll(() => shown(page, 'D4', 'D5')).toEqual(['7', '8'])
  // The layout is put back after the cells have filled, so that it still holds while the shortcut
  // is handled.
  await outside('setxkbmap', 'us')

  await ask(page, 'select', 'F1')
  await control('وحدات الماكرو').click()
  await page.getByRole('option', { name: 'Macro1 (Ctrl+Shift+M)' }).dblclick()
  await poll(() => shown(page, 'F1', 'F2')).toEqual(['7', '8'])
})

test('recorded actions become a script that is saved, and repeats them from the list', async () => {
  await openBook(program, page, 'actions', { sheets: [{ name: 'a' }] })
  await tab('أتمتة')
  await pickUnder('سكربت جديد', 'تسجيل الإجراءات')
  await enter('20', '=A1+1')
  await page.locator('.stop-recording').click()
  // The shortcut is pressed inside the code field, so that the editor receives it. The wait for
  // the saved state keeps the run from the list from starting too early.
  await page.locator('.script-code textarea').press('Control+s')
  await page.getByRole('button', { name: 'محفوظ', exact: true }).waitFor()
  // The cells are emptied so that 20 and 21 can come only from running the script. A2 also shows
  // that the formula was recorded, not its result.
  await ask(page, 'select', 'A1:A2')
  await ask(page, 'cmd', 'clear', 'all')
  await control('عرض السكربتات').click()
  await page.getByRole('button', { name: 'تشغيل' }).click()
  await poll(() => shown(page, 'A1', 'A2')).toEqual(['20', '21'])
})

test("Python reads the last sample's output as the table's rows", async () => {
  // The quotation marks in the text have to be escaped in the JSON, and the formula has to arrive
  // as the number 1.5.
  const cells = { '0,0': { v: 'الصنف' }, '0,1': { v: 'n' }, '1,0': { v: 'قلم "أزرق"' }, '1,1': { f: '=3/2' } }
  await openBook(program, page, 'samples', { sheets: [{ name: 'a', cells }] })
  await ask(page, 'select', 'A1:B2')
  await tab('أتمتة')
  // The order matters: the first sample turns the selection into a table, and the second returns
  // that table's data.
  for (const sample of ['جدول فرعي من التحديد', 'إرجاع بيانات الجدول بصيغة JSON']) {
    await control(sample).click()
    expect(await runInEditor(page)).toContain('انتهى التشغيل')
  }
  const input = await page.locator('.script-output pre').innerText()
  // Reading the raw bytes lets json detect the encoding itself, so the Arabic text does not depend
  // on Python's locale.
  const read = runSync('python3', ['-c', 'import json, sys; print(json.load(sys.stdin.buffer))'], { input })
  // This is Python's own notation for a list of dictionaries. The missing quotes around 1.5 show
  // that it was read as a number.
  expect(read.trim()).toBe(`[{'الصنف': 'قلم "أزرق"', 'n': 1.5}]`)
  await page.locator('.script-editor').getByRole('button', { name: 'إغلاق' }).click()
  await ready(page, 'samples')
})

test("someone else's scripts do not run on opening, and reach nothing of the page", async () => {
  // The script writes to the cell before it throws, so an early run would leave a 1 in A1. The
  // thrown value is a plain object, not an Error, and its message contains markup.
  const code = 'function main(w) { w.getActiveCell().setValue(1); throw { message: "<b>x</b>" } }'
  const props = { scripts: { main: { name: 'main', code, at: 1 } } }
  await openBook(program, page, 'hostile', { sheets: [{ name: 'a' }], props })
  await tab('أتمتة')
  await control('عرض السكربتات').click()
  // Opening the book and listing its scripts must both leave the cell empty.
  expect(await ask(page, 'cellAt', 'A1')).toBeNull()
  await page.getByRole('button', { name: 'تشغيل' }).click()
  expect(await notice(page)).toContain('<b>x</b>')

  await control('سكربت جديد').click()
  const requests: string[] = []
  // The listener is in place before the first body runs, so a request made by the import would be
  // recorded for the check at the end.
  page.on('request', request => requests.push(request.url()))
  // Each pair is a script body and a text its output must contain. The bodies try to reach page
  // globals, import a module, recurse without end, fill memory, break the syntax and pass a bad
  // colour. The last is valid and shows that scripts still run after those failures.
  for (const [body, said] of [
    ['return workbook.constructor.constructor("return window")()', "'window' is not defined"],
    ['return __gridmont', "'__gridmont' is not defined"],
    ['return import("/stolen.js")', 'خطأ'],
    ['const deeper = () => [0].map(deeper); deeper()', 'استدعاءات متداخلة'],
    ['for (const all = []; ; ) all.push(new ArrayBuffer(1e7))', 'ذاكرة'],
    ['let = = 1', '(السطر 2)'],
    ['workbook.getActiveCell().getFormat().getFill().setColor("reddish")', 'قيمة غير صالحة: reddish'],
    ['workbook.getActiveCell().getFormat().getFill().setColor("red")', 'انتهى التشغيل'],
  ]) {
    expect(await runInEditor(page, body)).toContain(said)
  }
  // The colour name is stored as its hex value, and the exact comparison also rules out any other
  // formatting.
  expect(await ask(page, 'style', 'A1')).toEqual({ fill: '#ff0000' })
  expect(requests.filter(url => url.includes('stolen'))).toEqual([])
})
