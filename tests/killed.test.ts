// A power cut while a document of each app is being typed in: all of them come back.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AppKind } from '../src/common/apps'
import { onStage } from './point/decks'
import { type Program, startProgram, until } from './program'
import { poll, ready, shown } from './sheet/workbooks'

let program: Program

beforeEach(async () => {
  program = await startProgram()
})
afterEach(() => program?.stop())

interface Typist {
  /** Leaves the caret in a new document. */
  begin(page: Page): Promise<void>
  /** From the start screen: what stands where the typing was. */
  readBack(page: Page): Promise<string | null>
}

const openNewest = (page: Page) => page.getByRole('listitem').getByRole('button').first().click()

/**
 * Typed by `AppKind`, so an app without an entry does not compile; `APPS` takes its list and its
 * order from here.
 */
const TYPISTS: Record<AppKind, Typist> = {
  word: {
    async begin(page) {
      await page.getByText('مستند فارغ').click()
      await page.locator('.doc-content.ProseMirror').click()
    },
    async readBack(page) {
      await openNewest(page)
      return page.locator('.doc-content.ProseMirror p').first().innerText()
    },
  },
  sheet: {
    async begin(page) {
      await page.getByText('مصنف فارغ').click()
      await ready(page, 'مصنف')
      // The newline finishes A1 and moves to A2, so the typing that follows stands in a cell that
      // is never completed.
      await page.keyboard.type('done\n')
    },
    async readBack(page) {
      await openNewest(page)
      // The unfinished cell has to come back as an open editor. Enter then completes it, and only
      // after that can A2 be read like A1.
      await page.locator('.cell-editor:focus').waitFor()
      await page.keyboard.press('Enter')
      await poll(() => shown(page, 'A1', 'A2')).toEqual(['done', expect.stringMatching(/./)])
      return (await shown(page, 'A2'))[0]
    },
  },
  point: {
    async begin(page) {
      await page.getByText('عرض تقديمي فارغ').click()
      await page.mouse.dblclick(...(await onStage(page, 640, 290)))
      await page.locator('.ProseMirror:focus').waitFor()
    },
    async readBack(page) {
      await openNewest(page)
      return page.locator('.status-title').innerText()
    },
  },
  pdf: {
    async begin(page) {
      const path = join(program.folder, 'form.pdf')
      const pdf = await PDFDocument.create()
      pdf.addPage([500, 400]).drawText('Name', { x: 50, y: 300 })
      writeFileSync(path, await pdf.save())
      // The answer to the file dialog is prepared before the click that opens it.
      program.answer({ kind: 'open', answer: path })
      await page.locator('.pdf-tile').first().click()
      await page.getByLabel('تعديل: Name').click()
      await page.getByLabel('نص الصفحة').waitFor()
    },
    readBack: page => page.locator('.pdf-text').first().innerText(),
  },
}
const APPS = Object.keys(TYPISTS) as AppKind[]

async function windowOf(app: AppKind): Promise<Page> {
  await program.startAgain([`--app=${app}`])
  return program.window(app)
}

/** Whether one of the browser's databases holds the text, in a record or among a document's changes. */
const isOnDisk = (page: Page, text: string) =>
  page.evaluate(async text => {
    const done = (request: IDBRequest) => new Promise(resolve => request.addEventListener('success', resolve))
    // `JSON.stringify` would hide the text in both cases: it turns the bytes of "In" into
    // {"0":73,"1":110} and a Map into {}. So bytes are decoded and Maps spread into their entries
    // first.
    const readable = (_key: string, value: unknown) =>
      value instanceof Uint8Array
        ? new TextDecoder().decode(value)
        : value instanceof Map
          ? [...value]
          : value
    for (const { name } of await indexedDB.databases()) {
      const opening = indexedDB.open(name!)
      await done(opening)
      // The connection is closed again after reading, as an open one would block a later upgrade
      // or deletion of the database.
      const db = opening.result
      const reads = [...db.objectStoreNames].map(store => db.transaction(store).objectStore(store).getAll())
      await Promise.all(reads.map(done))
      db.close()
      if (reads.some(({ result }) => JSON.stringify(result, readable).includes(text))) return true
    }
    return false
  }, text)

test('typing that never pauses and is never ended with Enter outlasts a power cut, in each app', async () => {
  const typing: Promise<unknown>[] = []
  const pages: Page[] = []
  for (const app of APPS) {
    const page = await windowOf(app)
    await TYPISTS[app].begin(page)
    pages.push(page)
  }
  // A second loop, so that typing begins only when every window is ready and then runs in all of
  // them at once.
  for (const [at, page] of pages.entries()) {
    await page.keyboard.insertText(`In ${APPS[at]} so`)
    // 2000 keys at 150 ms take 300 seconds, the whole time limit of the test, so the typing is
    // still going on when the program is killed. The kill makes the call fail, which is expected.
    typing.push(page.keyboard.type('o'.repeat(2000), { delay: 150 }).catch(() => undefined))
  }
  // One page can look for the texts of all apps, because the windows share the browser's
  // databases. The kill follows as soon as each text has been found.
  for (const app of APPS) await until(() => isOnDisk(pages[0], `In ${app} so`), `the text of ${app}`)
  await program.kill()
  await Promise.all(typing)

  await program.run()
  // Only the beginning is compared, since the number of letters saved after it differs from run to
  // run.
  for (const app of APPS) expect(await TYPISTS[app].readBack(await windowOf(app))).toContain(`In ${app} so`)
}, 300_000)

async function press(page: Page, ...labels: string[]): Promise<void> {
  await page.locator('[role="tab"][data-ar="مراجعة"]').click()
  for (const label of labels) await page.locator(`.rb-panel button[data-ar="${label}"]`).last().click()
}

/** What leads to the box in which a comment or a reply is typed. */
const COMMENT_BOXES: [AppKind, (page: Page) => Promise<void>, string][] = [
  ['sheet', page => press(page, 'تعليق جديد'), 'ابدأ محادثة'],
  ['point', page => press(page, 'تعليق جديد'), 'تعليق جديد'],
  ['word', page => press(page, 'خيارات إظهار التعليقات', 'عرض قائمة'), 'رد على التعليق'],
]

test('a comment that was not sent yet stands in its box again', async () => {
  for (const [app, show, label] of COMMENT_BOXES) {
    const page = await windowOf(app)
    await TYPISTS[app].begin(page)
    // The box for a reply exists only where there is a thread, so a comment is sent first; the
    // reply is what stays unsent.
    if (app === 'word') {
      await page.keyboard.type('word')
      await press(page, 'تعليق جديد')
      await page.locator('.modal textarea').fill('Asked')
      await page.locator('.modal .btn.primary').click()
    } else await show(page)
    await page.getByRole('textbox', { name: label, exact: true }).fill(`Unsent in ${app}`)
    await until(() => isOnDisk(page, `Unsent in ${app}`), `the comment of ${app}`)
    // The thread must be stored as well, or after the restart there would be nothing to reply to.
    if (app === 'word') await until(() => isOnDisk(page, 'Asked'), 'the thread')
  }
  await program.kill()

  await program.run()
  for (const [app, show, label] of COMMENT_BOXES) {
    const page = await windowOf(app)
    await openNewest(page)
    if (app === 'sheet') {
      await ready(page, 'مصنف')
      // `begin` typed "done" and Enter, so the comment was started at A2, one step below A1.
      await page.keyboard.press('ArrowDown') // it waits at its own cell
    }
    await show(page)
    const box = page.getByRole('textbox', { name: label, exact: true })
    await poll(() => box.inputValue()).toBe(`Unsent in ${app}`)
  }
}, 300_000)
