// Accounts on one computer: where the documents of each are after signing in, after a restart and without a server.
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { paragraph } from '../src/renderer/src/editor/testing/pages/samples'
import { inDialog, type Program, startProgram } from './program'
import { ServerProcess } from './sync/serverProcess'
import { addDocument, sessionOf } from './wordDocuments'

/**
 * The tests share one program, one server and their documents, and each builds on what the earlier
 * ones left, so they must run in this order.
 */
let program: Program
let page: Page
let server: ServerProcess

beforeAll(async () => {
  server = await ServerProcess.create()
  program = await startProgram()
  page = await program.window()
})
// If the setup failed halfway, one of the two may be unset; what did start is still cleared away.
afterAll(async () => {
  await program?.stop()
  await server?.remove()
})

/**
 * These helpers read page at each call, so they also work on the new page after the restart.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const row = (title: string) => page.getByRole('listitem').filter({ hasText: title })
const seedOf = (words: string) => ({ content: { type: 'doc' as const, content: [paragraph(words)] } })

/**
 * Fills in the form and sends it without waiting for the outcome; that is left to the caller.
 */
async function signIn(email: string) {
  await page.getByLabel('البريد الإلكتروني').fill(email)
  await page.getByLabel('كلمة المرور').fill('password1')
  const address = page.getByLabel('عنوان الخادم')
  // The address field may be folded away. The click comes only when it is hidden, since another
  // could fold it again.
  if (!(await address.isVisible())) await page.getByText('إعدادات الخادم').click()
  await address.fill(server.url)
  await page.keyboard.press('Enter')
}

test('a document that nobody named is known, and found, by its first words', async () => {
  await button('مستند فارغ').click()
  await page.locator('.ProseMirror').fill('إلى البلدية')
  await button('الرجوع إلى المستندات').click()
  await inDialog(page, 'حفظ').click()
  await row('مستند بدون عنوان').getByText('إلى البلدية').waitFor()
  await page.getByLabel('البحث عن ملف').fill('بلدية')
  expect(await page.locator('.file-row').count()).toBe(1)
  // The search is emptied because the later tests look for other rows in the same list.
  await page.getByLabel('البحث عن ملف').fill('')
})

test('one that came from another device shows its first words after it was opened here', async () => {
  // Puts the document in through the session, not the editor, so this window has not opened it
  // yet.
  await addDocument(await sessionOf(page), 'مستند بدون عنوان', seedOf('قائمة المشتريات'))
  // Both documents have the same title. The one from the test before already shows its words,
  // which tells them apart.
  const unread = row('مستند بدون عنوان').filter({ hasNotText: 'إلى البلدية' })
  await unread.getByRole('button').first().click()
  await page.locator('.ProseMirror').getByText('قائمة المشتريات').waitFor()
  await page.locator('.save-state[data-state="saved"]').waitFor()
  await button('الرجوع إلى المستندات').click()
  await row('قائمة المشتريات').waitFor()
})

test('documents written without an account go along into one, with their words', async () => {
  const local = await sessionOf(page)
  for (const title of ['كتاب', 'شعر', 'رسالة']) await addDocument(local, title, seedOf(`نص ${title}`))
  await row('شعر').waitFor()
  await button('تسجيل الدخول').click()
  // The account is created here; the later tests sign in to the same one without this tab.
  await page.getByRole('tab', { name: 'حساب جديد' }).click()
  await signIn('sara@example.com')
  await button('نسخها إلى حسابي').click()
  for (const title of ['كتاب', 'شعر', 'رسالة']) await row(title).waitFor()
  await row('شعر').getByRole('button').first().click()
  await page.locator('.ProseMirror').getByText('نص شعر').waitFor()
  await page.locator('.save-state[data-state="saved"]').waitFor()
  await button('الرجوع إلى المستندات').click()
})

test('what goes along for the second time is in the document, and its file is said to lack it', async () => {
  // The copy without an account is still there after the first move, so it can be opened and
  // written on. The document stays open, because the two rounds below leave it in different ways.
  const withoutAccount = async (words: string) => {
    await button('خروج').click()
    await button('متابعة بدون حساب').click()
    await row('كتاب').getByRole('button').first().click()
    await page.locator('.ProseMirror').getByText('نص كتاب').click()
    await page.keyboard.press('End')
    await page.keyboard.type(words)
  }
  const goAlong = async () => {
    await button('تسجيل الدخول').click()
    await signIn('sara@example.com')
    await button('نسخها إلى حسابي').click()
  }
  await withoutAccount(' أول')
  // The answer for the native save dialog has to be ready before the keys that open it.
  program.answer({ kind: 'save', answer: join(program.folder, 'كتاب.docx') })
  await page.keyboard.press('Control+s')
  await page.getByText('تم حفظ كتاب.docx').waitFor()
  await button('الرجوع إلى المستندات').click()
  await goAlong()
  await row('كتاب').getByText('كتاب.docx').waitFor()

  await withoutAccount(' ثانٍ')
  await button('الرجوع إلى المستندات').click()
  // Second round: the words are kept in the document but not written to the file. After the move
  // the row must therefore say that the file lacks the latest changes.
  await page.getByLabel('كتابتها في الملف').uncheck()
  await inDialog(page, 'حفظ').click()
  await goAlong()
  await row('كتاب').getByText('ليست فيه آخر تغييراتك').waitFor()
})

test('a restart without the server still opens the documents of the account, and signing in sends what was written', async () => {
  // The server goes first, so that the program finds none when it starts again.
  await server.stop('SIGTERM')
  await program.kill()
  await program.run()
  // The old page ended with the killed program; everything after this needs the new one.
  page = await program.window()
  await page.getByText('كنت مسجّل الدخول بحساب').waitFor()
  await button('فتح مستنداته').click()
  await row('شعر').getByRole('button').first().click()
  const editor = page.locator('.ProseMirror')
  await editor.getByText('نص شعر').click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' في القطار')
  await button('الرجوع إلى المستندات').click()
  await inDialog(page, 'حفظ').click()

  await server.start()
  await page.locator('.start-notice').getByRole('button').click()
  // The address is remembered, so only the password is typed in.
  expect(await page.getByLabel('البريد الإلكتروني').inputValue()).toBe('sara@example.com')
  await page.getByLabel('كلمة المرور').fill('password1')
  await page.keyboard.press('Enter')
  // count does not wait. Without this line the check for no dialog could pass before the sign-in
  // has finished.
  await page.getByText('متصل', { exact: true }).waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0) // all was taken along before
  await row('شعر').getByRole('button').first().click()
  // The words written while the server was away must still be there after signing in.
  await editor.getByText('نص شعر في القطار').waitFor()
  await page.locator('.save-state[data-state="saved"]').waitFor()
})

test('who is signed out elsewhere is told why, and every window goes on after one has signed in', async () => {
  // Relies on the test before, which left this document open in the page.
  const id = await page.evaluate(() => sessionStorage.getItem('quorvel.openDoc.word')!)
  await page.evaluate(doc => globalThis.quorvel!.windows.open(doc), id)
  const other = await program.window('word', 1)
  await other.locator('.ProseMirror').getByText('نص شعر').waitFor()
  // Ends the program's own session directly at the server, past its sign-out button, so the
  // windows have to find out for themselves.
  await page.evaluate(async () => {
    const { serverUrl, token } = (await globalThis.quorvel!.session.own())!
    await fetch(`${serverUrl}/api/logout`, { method: 'POST', headers: { Authorization: `Bearer ${token}` } })
  })
  for (const each of [page, other]) await each.getByText('سجّل الدخول لتكمل').getByText('شعر').waitFor()
  await page.getByLabel('كلمة المرور').fill('password1')
  await page.keyboard.press('Enter')
  // The password was typed in the first window only; the second must come back without one of its
  // own.
  for (const each of [page, other]) await each.locator('.ProseMirror').getByText('نص شعر').waitFor()
})
