// A protected form, and a conversation between two windows, in the real program.

import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openArchive } from '../../src/renderer/src/office'
import type { BookData } from '../../src/renderer/src/sheet/model/records'
import { type Program, startProgram } from '../program'
import { ask, chooseFile, notice, openBook, poll, ready, shown } from './workbooks'

/**
 * The tests share this window, and the second opens its own book in it. Its other window belongs
 * to the same program, so afterAll closes both by stopping that.
 */
let program: Program
let page: Page

const press = (label: string, on = page) => on.locator(`button[data-ar="${label}"]`).first().click()
/**
 * Key presses go to whatever element has focus, so this must pass before typing that is meant for
 * cells.
 */
const gridHasKeys = () => page.waitForFunction(() => document.activeElement?.matches('.grid-input'))

/** Types into the dialog's masked boxes, and waits for them to go. */
async function givePasswords(...passwords: string[]): Promise<void> {
  // One password is given per box, in page order; protecting a sheet asks for it twice. The boxes
  // also go after a wrong password, so returning does not mean that it was accepted.
  const boxes = page.locator('[type="password"]')
  for (const [i, password] of passwords.entries()) await boxes.nth(i).fill(password)
  await page.keyboard.press('Enter')
  await poll(() => boxes.count()).toBe(0)
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(() => program?.stop())

/**
 * Writes to A1, a locked cell, so running it must fail in the same way as the edits by hand.
 */
const SCRIPT = 'function main(workbook) { workbook.getActiveWorksheet().getRange("A1").setValue("x") }'
const FORM: BookData = {
  sheets: [{ name: 'Form', cells: { '0,0': { v: 'Name' }, '1,0': { v: 'Salary' } } }],
  props: {
    macros: { over: { name: 'over', relative: true, key: 'M', steps: [{ kind: 'enter', text: 'x' }] } },
    scripts: { over: { name: 'over', code: SCRIPT, at: 1 } },
  },
}

test('a protected form keeps its locked cells, and its file keeps the protection but no password', async () => {
  await openBook(program, page, 'form', FORM)
  // B1 is unlocked and B2 gets a range password before the sheet is protected, which leaves three
  // kinds of cell: locked, free, and open to those who know the password.
  await ask(page, 'select', 'B1')
  await press('تنسيق')
  await page.getByText('إلغاء تأمين الخلية').click()
  await ask(page, 'select', 'B2')
  await press('مراجعة')
  await press('السماح بتحرير النطاقات')
  await page.getByText('جديد…').click()
  await givePasswords('range-secret')
  await page.getByRole('cell', { name: 'B2' }).waitFor()
  await page.keyboard.press('Escape')
  await press('حماية الورقة')
  await givePasswords('sheet-secret', 'sheet-secret')

  // Typing, deleting, pasting, filling, setting and a recorded macro are separate ways into a
  // cell, and the protection has to stop them all.
  const attempts = [
    () => page.keyboard.press('x'),
    () => page.keyboard.press('Delete'),
    () => ask(page, 'cmd', 'pasteData', 'x\nx', ''),
    () => ask(page, 'fill', 'A1', 'A1:A2'),
    () => ask(page, 'set', 'A1', 'x'),
    () => page.keyboard.press('Control+Shift+M'),
  ]
  for (const attempt of attempts) {
    await gridHasKeys()
    await ask(page, 'select', 'A1')
    await attempt()
    // String(attempt) gives the arrow function's source, so a failure names the attempt that
    // caused it.
    expect(await notice(page), String(attempt)).toContain('ورقة محمية')
  }
  await press('أتمتة')
  await press('عرض السكربتات')
  await page.locator('.side-pane').getByTitle('تشغيل').click()
  const dialog = page.getByRole('dialog')
  for (const words of ['ورقة محمية', 'خطأ']) {
    await dialog.getByText(words).first().waitFor()
    await page.keyboard.press('Enter')
  }
  await page.locator('.pane-head').getByTitle('إغلاق').click()
  await gridHasKeys()
  // Undo after refused edits must not lift the protection: if it did, the password box awaited
  // below would not appear.
  await page.keyboard.press('Control+Z')
  await ask(page, 'select', 'B1')
  // Enter moves from B1 to B2, where the 9 brings up the password question. That 9 is dropped, so
  // the whole number is typed again afterwards.
  await page.keyboard.type('Huda\n9')
  await givePasswords('range-secret')
  await page.getByText('يمكنك الآن تعديل هذا النطاق').waitFor()
  await gridHasKeys()
  await page.keyboard.type('900\n')
  await poll(() => shown(page, 'A1', 'A2', 'B1', 'B2')).toEqual(['Name', 'Salary', 'Huda', '900'])

  const path = join(program.folder, 'kept.veltgrid')
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await poll(() => existsSync(path)).toBe(true)
  const bytes = readFileSync(path)
  // Both passwords contain this word, so one check covers the two.
  expect(openArchive(bytes).text('workbook.json')).not.toContain('secret')
  // The new name lets ready tell the reopened file from the book already in the window.
  await chooseFile(program, page, 'again.veltgrid', bytes)
  await ready(page, 'again')
  await press('مراجعة')
  await press('إلغاء حماية الورقة')
  // The password of a range must not unprotect the sheet.
  await givePasswords('range-secret')
  expect(await notice(page)).toContain('كلمة مرور غير صحيحة')
  await press('إلغاء حماية الورقة')
  await givePasswords('sheet-secret')
  await poll(() => ask(page, 'protect')).toBe(null)
})

test('two windows comment, reply and resolve', async () => {
  await openBook(program, page, 'talk', { sheets: [{ name: 'a', cells: { '0,0': { v: 12 } } }] })
  await ask(page, 'cmd', 'newWindow')
  const other = await program.window('sheet', 1)
  await ready(other, 'talk')
  await press('تعليقات')
  await page.getByPlaceholder('ابدأ محادثة').fill(' Why 12? ')
  await page.getByRole('button', { name: 'نشر' }).click()

  await other.locator('.thread-count').click()
  const reply = other.getByPlaceholder('رد', { exact: true })
  await reply.fill('Months')
  // The row goes in above the thread while a reply is half typed in the other window. The thread
  // has to move from A1 to A2 there without losing the draft.
  await ask(page, 'cmd', 'insert', 'rows')
  await poll(() => other.locator('.thread-cell').innerText()).toMatch(/A2\s+12/)
  await reply.press('Enter')
  await poll(() => page.locator('.comment-remark > p').allInnerTexts()).toEqual(['Why 12?', 'Months'])
  await page.getByTitle('حل المحادثة').click()
  await poll(() => reply.count()).toBe(0)
  await other.getByTitle('إعادة فتح').click()
  // Keys are zero-based row and column, so 1,0 is A2.
  await poll(() => ask(page, 'comments')).toMatchObject({ '1,0': { resolved: false } })
})
