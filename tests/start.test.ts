// The start screen, signing in and the interface language, in real windows against the real server.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { inDialog, type Program, startProgram, until } from './program'
import { ServerProcess } from './sync/serverProcess'

let program: Program
let page: Page
let online: ServerProcess
let server: string

beforeAll(async () => {
  // The server takes its address when it is created, so `server` can only be filled in here. The
  // tests below share one window, one storage and one server, and run in order on what the earlier
  // ones left.
  online = await ServerProcess.create()
  server = online.url
  program = await startProgram()
  page = await program.window()
})
// The program goes before the server it talks to. The question marks cover a setup that failed
// before either was there.
afterAll(async () => {
  await program?.stop()
  await online?.remove()
})

/** As after a switch of language: the host reloads its windows. */
async function reload() {
  // `void` keeps the promise from being returned: the reload ends the page's context, and waiting
  // for the answer there could fail.
  await page.evaluate(() => void globalThis.quorvel!.setLanguage('ar', true))
  await page.waitForEvent('load')
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * The address field is folded away at first. The heading is clicked only while the field is
 * hidden, since clicking it again would fold it back.
 */
async function fillSignIn(email: string, password: string, address = server) {
  const settings = page.getByText('إعدادات الخادم')
  const field = page.getByLabel('عنوان الخادم')
  if (!(await field.isVisible())) await settings.click()
  await field.fill(address)
  await page.getByLabel('البريد الإلكتروني').fill(email)
  await page.getByLabel('كلمة المرور').fill(password)
}

test('a first start ends on the start screen with the account of this computer', async () => {
  await page.getByText('محفوظ على هذا الجهاز').waitFor()
  await page.getByText('لا توجد مستندات بعد. أنشئ أول مستند من الأعلى.').waitFor()
  expect(await page.title()).toBe('Quorvel')
  expect(await page.locator('.modal').count()).toBe(0)
})

test('keys open a file and find one', async () => {
  // A null answer stands for a dialog that was cancelled, so no file opens and only the request
  // itself is looked for in the log.
  program.answer({ kind: 'open', answer: null })
  await button('مستند فارغ').waitFor() // the templates are there, and with them what opens files
  await page.keyboard.press('Control+o')
  await until(() => program.log().some(({ kind }) => kind === 'open'), 'the open dialog')
  await page.keyboard.press('Control+f')
  // Typed without choosing a field: the words reach the search only if the shortcut has put the
  // focus there.
  await page.keyboard.type('خطة')
  const search = page.locator('.start-top input')
  await until(async () => (await search.inputValue()) === 'خطة', 'the search')
  await page.keyboard.press('Escape')
})

test('a document made from the blank merges between two windows and stands in the list', async () => {
  await page.keyboard.press('Control+n')
  await page.locator('.ProseMirror').fill('نص أول')
  // The open document's id is kept per window in the session storage. Handing it to `windows.open`
  // brings the same document up in a second window, not a new one.
  const id = await page.evaluate(() => sessionStorage.getItem('quorvel.openDoc.word'))
  await page.evaluate(doc => globalThis.quorvel!.windows.open(doc!), id)
  const other = await program.window('word', 1)
  await other.getByText('نص أول').waitFor()
  // Goes to the end, so the second window adds to the text. The first then has to show both parts
  // without being touched.
  await other.locator('.ProseMirror').press('Control+End')
  await other.keyboard.type(' وثانٍ')
  await page.getByText('نص أول وثانٍ').waitFor()
  await other.close()

  await page.locator('#doc-title-input').fill('خطة المشروع')
  await button('الرجوع إلى المستندات').click()
  await inDialog(page, 'حفظ').click()
  await page.getByRole('listitem').filter({ hasText: 'خطة المشروع' }).waitFor()
})

test('rename, star and delete a document with the keyboard alone', async () => {
  const row = page.getByRole('listitem').filter({ hasText: 'خطة المشروع' })
  // The first button of the row is the starting point; each Tab from there reaches the next tool,
  // so this test also holds the order of the tools.
  await row.getByRole('button').first().focus()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter') // the star
  expect(await row.getByRole('button', { pressed: true }).count()).toBe(1)
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter') // rename: the old name is selected
  await page.getByRole('dialog').waitFor()
  await page.keyboard.type('Plan 2026')
  await page.keyboard.press('Enter')
  const renamed = page.getByRole('listitem').filter({ hasText: 'Plan 2026' })
  await renamed.waitFor()

  await page.keyboard.press('Tab') // back on the tool that opened the dialog, so the next one
  await page.keyboard.press('Enter')
  await page.getByText('سيُحذف').waitFor()
  // The first question is dismissed, and the document must still be there. The next Enter is
  // pressed without moving the focus, so it asks again only if closing the dialog gave the focus
  // back to the delete button.
  await page.keyboard.press('Escape')
  await until(async () => !(await page.getByRole('dialog').count()), 'the question to go')
  expect(await renamed.count()).toBe(1)
  await page.keyboard.press('Enter')
  await page.getByText('سيُحذف').waitFor()
  await page.keyboard.press('Enter')
  await page.getByText('تم حذف المستند').waitFor()
  expect(await renamed.count()).toBe(0)
})

// These tests build on each other: the first needs an address that is not registered yet, the
// second registers it, and the later ones use that account.
describe('accounts', () => {
  test('what goes wrong is said, and the form stays', async () => {
    await button('تسجيل الدخول').click()
    // The tests run no server at this address, so the connection fails. An address that never
    // answered must not be remembered, hence the null below.
    await fillSignIn('sara@example.com', 'password1', 'http://127.0.0.1:9')
    await button('دخول').click()
    await page.getByText('تعذّر الوصول إلى الخادم.').waitFor()
    expect(await page.evaluate(() => localStorage.getItem('quorvel:server'))).toBeNull()

    // The server is reached this time, but nobody has registered, so it refuses the pair. The form
    // keeps the address that was typed.
    await fillSignIn('sara@example.com', 'password1')
    await button('دخول').click()
    await page.getByText('البريد الإلكتروني أو كلمة المرور غير صحيحة.').waitFor()
    expect(await page.getByLabel('البريد الإلكتروني').inputValue()).toBe('sara@example.com')

    await page.keyboard.press('Escape') // back to the account of this computer
    await page.getByText('محفوظ على هذا الجهاز').waitFor()
  })

  test('register, sign out and sign in again', async () => {
    await button('تسجيل الدخول').click()
    await page.getByRole('tab', { name: 'حساب جديد' }).click()
    await page.getByLabel('الاسم').fill('سارة العلي')
    // Five characters are below the field's minimum, so the browser itself marks the field as too
    // short.
    await fillSignIn('sara@example.com', 'short')
    await button('إنشاء الحساب').click()
    expect(
      await page.getByLabel('كلمة المرور').evaluate((field: HTMLInputElement) => field.validity.tooShort),
    ).toBe(true)
    // Spaces around the address and slashes at its end are dropped: what is stored must equal the
    // plain address.
    await fillSignIn('sara@example.com', 'password1', `  ${server}// `)
    await button('إنشاء الحساب').click()
    await page.getByText('سارة العلي').waitFor()
    await page.getByText('متصل', { exact: true }).waitFor()
    expect(await page.evaluate(() => localStorage.getItem('quorvel:server'))).toBe(server)

    // The session has to survive a reload before signing out and in again is tried.
    await reload()
    await page.getByText('سارة العلي').waitFor()
    await button('خروج').click()
    await fillSignIn('sara@example.com', 'password1')
    await page.keyboard.press('Enter')
    await page.getByText('سارة العلي').waitFor()
  })

  test('a request to support is sent and listed', async () => {
    await button('مستند فارغ').click()
    await page.getByRole('tab', { name: 'مساعدة' }).click()
    await button('الاتصال بالدعم').click()
    await page.getByLabel('وصف المشكلة').fill('لا تُطبع الصفحة')
    await page.getByLabel('إرفاق لقطة شاشة', { exact: true }).check()
    await page.locator('.help-shot img').waitFor()
    // Cuts off only the requests for feedback, which acts as a lost connection while the rest of
    // the program stays online. After the notice the same form is sent again without filling it
    // in.
    await page.route('**/api/feedback', route => route.abort())
    await button('إرسال').click()
    await page.getByText('لا يوجد اتصال بالخادم الآن').waitFor()
    await page.unroute('**/api/feedback')
    await button('إرسال').click()
    await page.locator('.help-request').filter({ hasText: 'لا تُطبع الصفحة' }).waitFor()
    // Asks the server directly with the session's own token. The list must hold exactly one item,
    // so the failed attempt has left no second request behind.
    const { serverUrl, token } = (await page.evaluate(() => globalThis.quorvel!.session.load()))!
    const listed = await fetch(`${serverUrl}/api/feedback`, { headers: { authorization: `Bearer ${token}` } })
    expect(await listed.json()).toMatchObject({ items: [{ kind: 'support', screenshot: true }] })
    await button('الرجوع إلى المستندات').click()
  })

  test('an ended session brings the sign-in screen, and leaves a newer saved one alone', async () => {
    await button('فتح').click()
    await button('الصفحة الرئيسية').click()
    await button('مستند فارغ').click()
    // Signs in a second time and saves that session before ending the old one. The window still
    // works with the old token, so it learns that its session is over while a newer one is already
    // stored; in the other order it would find only its own.
    const saved = await page.evaluate(async () => {
      const old = (await globalThis.quorvel!.session.load())!
      const answer = await fetch(`${old.serverUrl}/api/login`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ email: 'sara@example.com', password: 'password1' }),
      })
      const next = { ...(await answer.json()), serverUrl: old.serverUrl }
      await globalThis.quorvel!.session.save(next) // as another window does
      await fetch(`${old.serverUrl}/api/logout`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${old.token}` },
      })
      return next.token
    })
    await page.getByLabel('كلمة المرور').waitFor()
    // Showing the sign-in screen must not wipe the stored session, because the token in it is not
    // the one that ended.
    expect(await page.evaluate(async () => (await globalThis.quorvel!.session.load())?.token)).toBe(saved)
    await button('متابعة بدون حساب').click()
    await button('الصفحة الرئيسية').waitFor() // and not the document of the other account
    // Removes the newer session as well, so the tests below start without an account.
    await page.evaluate(() => globalThis.quorvel!.session.clear())
  })
})

test('the language switch starts every window again in English, and back', async () => {
  await page.getByLabel('لغة البرنامج').selectOption('en')
  await page.getByText('Saved on this device').waitFor()
  expect(await page.evaluate(() => [document.documentElement.dir, document.documentElement.lang])).toEqual([
    'ltr',
    'en',
  ])
  // Visits each main screen and collects the Arabic text still on it. The list itself is returned,
  // so a failure names the words that were not translated.
  for (const name of ['Home', 'New', 'Open', 'Account']) {
    await page.getByRole('navigation').getByRole('button', { name, exact: true }).click()
    const left = await page.evaluate(() => {
      const words: string[] = []
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      for (let node = walker.nextNode(); node; node = walker.nextNode()) {
        // Text inside these elements is content, or a name shown as it stands, and may be Arabic
        // in an English interface.
        const own = node.parentElement!.closest('[translate="no"], [dir="auto"], bdi')
        if (!own && /[\u0621-\u064a]/.test(node.textContent!)) words.push(node.textContent!)
      }
      return words
    })
    expect(left).toEqual([])
  }
  // `first` is needed because the loop ends on the account screen, where the label may fit more
  // than one control and an ambiguous locator would throw.
  await page.getByLabel('لغة البرنامج').first().selectOption('ar')
  await page.getByText('محفوظ على هذا الجهاز').waitFor()
})

test('a theme chosen in one window colours every window', async () => {
  // Opened before the theme is changed, so the second window has to take on the colour while it is
  // running, not at its start.
  await page.evaluate(() => globalThis.quorvel!.windows.open())
  const other = await program.window('word', 1)
  await button('الحساب').click()
  await page.getByLabel('سمة البرنامج').selectOption('dark')
  await other.waitForFunction(() => document.documentElement.dataset.theme === 'dark')
  await other.close()
})

test('the picture of the user is kept, and what is no picture is refused', async () => {
  const chooser = page.getByLabel('تغيير الصورة', { exact: true }).first()
  // A canvas gives a valid PNG without a file on disk. The part after the comma is the base64 data
  // of the address. An untouched canvas is 300 by 150, so the 192 by 192 found below shows that
  // the picture was made square and resized.
  const png = await page.evaluate(() => document.createElement('canvas').toDataURL('image/png').split(',')[1])
  const picture = { name: 'me.png', mimeType: 'image/png', buffer: Buffer.from(png!, 'base64') }
  await chooser.setInputFiles(picture)
  await page.getByText('تم تغيير الصورة').waitFor()
  const avatar = page.locator('.avatar img')
  expect(
    await avatar.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight]),
  ).toEqual([192, 192])
  // The name and type still claim a PNG and only the bytes differ, so the refusal must come from
  // reading the content.
  await chooser.setInputFiles({ ...picture, buffer: Buffer.from('no picture') })
  await page.getByText('تعذّر فتح هذه الصورة').waitFor()
  await button('إزالة الصورة').click()
  expect(await avatar.count()).toBe(0)
})

test('damaged storage still brings a start screen', async () => {
  await page.evaluate(() => {
    // Each stored value becomes text that is no valid JSON. The theme is then set to a plain word
    // that names no theme, and the start has to fall back to `colorful`.
    for (const key of Object.keys(localStorage)) localStorage.setItem(key, '{"oops')
    localStorage.setItem('quorvel.theme', 'blue')
  })
  await reload()
  await page.getByText('محفوظ على هذا الجهاز').waitFor()
  expect(await page.evaluate(() => document.documentElement.dataset.theme)).toBe('colorful')
})

test('a full storage stops neither the start screen nor a new document', async () => {
  await page.evaluate(() => {
    // Fills the storage with pieces of 1,048,576 characters until one is refused, then with pieces
    // half as long, down to a single character, so that no gap remains. The added 0.5 ends the
    // loop: a piece of length 1 is cut at 1 and becomes empty, where a cut at 0.5 would round down
    // to 0 and keep it for ever.
    for (let piece = 'x'.repeat(1 << 20); piece; piece = piece.slice(piece.length / 2 + 0.5)) {
      try {
        // Has no end of its own; the error thrown by a full storage is the way out. The length in
        // the key keeps pieces of different sizes from overwriting each other.
        for (let i = 0; ; i++) localStorage.setItem(`full ${piece.length} ${i}`, piece)
      } catch {
        // no room for a piece of this size: a smaller one is next
      }
    }
  })
  await reload()
  await button('مستند فارغ').click()
  await page.locator('.ProseMirror').fill('بلا مكان')
  await button('الرجوع إلى المستندات').click()
  await inDialog(page, 'حفظ').click()
  await page.getByRole('listitem').filter({ hasText: 'مستند بدون عنوان' }).waitFor()
  // Makes room again for the tests that follow.
  await page.evaluate(() => localStorage.clear())
})

test('a document comes back from under a PDF with its words, and no longer counts as new', async () => {
  const pdf = await PDFDocument.create()
  pdf.addPage()
  const path = join(program.folder, 'over.pdf')
  writeFileSync(path, await pdf.save())
  // The document is still new and unsaved when the PDF is opened over it, so going back once must
  // lead to the document and not to the start screen.
  await button('مستند فارغ').click()
  await page.locator('.ProseMirror').fill('تحت الملف')
  program.answer({ kind: 'open', answer: path })
  await page.getByRole('tab', { name: 'ملف', exact: true }).click()
  await button('فتح ملف').click()
  await page.getByText('over.pdf').waitFor()
  await button('الرجوع إلى المستندات').click()
  await page.locator('.ProseMirror').getByText('تحت الملف').waitFor()
  await page.locator('.ProseMirror').fill('كلام آخر')
  await button('الرجوع إلى المستندات').click()
  // The question on leaving must no longer speak of deletion, as the document does not count as
  // new any more.
  expect(await page.locator('.leave-note').textContent()).not.toContain('يُحذف')
  await inDialog(page, 'حفظ').click()
  await button('مستند فارغ').waitFor()
})

test('a recent file that another program changed meanwhile opens with its new words', async () => {
  const path = join(program.folder, 'list.txt')
  writeFileSync(path, 'حليب')
  program.answer({ kind: 'open', answer: path })
  await button('فتح ملف').click()
  await page.locator('.ProseMirror').getByText('حليب').waitFor()
  await button('الرجوع إلى المستندات').click()
  const row = page.getByRole('listitem').filter({ hasText: 'list.txt' }).getByRole('button').first()
  // The row has to be listed before the file is rewritten, so that the change falls between the
  // two openings.
  await row.waitFor()
  // The file changes on disk behind the program's back. Opening it from the list must read it
  // again and not show the words kept from the first time.
  writeFileSync(path, 'حليب وخبز')
  await row.click()
  await page.locator('.ProseMirror').getByText('حليب وخبز').waitFor()
  await button('الرجوع إلى المستندات').click()
  await button('مستند فارغ').waitFor()
})

// Stands last because the refusal lasts for a while and would get in the way of another sign-in on
// this server.
test('too many attempts are refused for a while', async () => {
  await button('تسجيل الدخول').click()
  const refused = page.getByText('محاولات كثيرة. انتظر قليلًا ثم حاول مجددًا.')
  await fillSignIn('sara@example.com', 'wrong-one')
  // The number of attempts allowed is not fixed here: wrong passwords are sent until the refusal
  // shows. Waiting for an alert after each click lets the answer appear before it is judged.
  await until(async () => {
    await button('دخول').click()
    await page.getByRole('alert').waitFor()
    return refused.isVisible()
  }, 'the refusal')
})
