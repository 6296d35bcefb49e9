// Files of the word processor: opened from the command line and the dialog, saved as each kind, refused when damaged.
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WORD_NAMESPACE } from '../../src/renderer/src/editor/formats/docx/read/carriedPages'
import { docxBytes } from '../../src/renderer/src/editor/formats/docx/write'
import { EVERYTHING, PICTURE } from '../../src/renderer/src/editor/formats/testing/everything'
import { PACKAGE_ROOT, PackageWriter } from '../../src/renderer/src/office'
import { type Program, startProgram, until } from '../program'

/**
 * These tests build on each other and must run in order: the document opened in the first is the
 * one saved by the second, and two of its copies are opened again further down.
 */
let program: Program
let page: Page

/**
 * The folder and the page are known only once beforeAll has run, so these are functions and not
 * values.
 */
const fileNamed = (name: string) => join(program.folder, name)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const text = () => page.locator('.doc-content.ProseMirror').innerText()
const dialog = () => page.getByRole('dialog')

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
  // The sample is written by the program's own docx writer and later read through its dialog, so
  // the first test covers both directions.
  writeFileSync(fileNamed('بحث.docx'), docxBytes(EVERYTHING))
})
afterAll(() => program?.stop())

/** From the start screen. Answers the message that came instead of or over the document, '' for none. */
async function openByDialog(path: string): Promise<string> {
  // The file dialog takes its answer from here, so it has to be set before the button that opens
  // it is clicked.
  program.answer({ kind: 'open', answer: path })
  await page.getByRole('navigation').getByRole('button', { name: 'فتح', exact: true }).click()
  await button('استعراض').click()
  // Either may come first, and first() is needed because a locator that matches both would be an
  // error.
  await dialog().or(page.locator('.doc-content.ProseMirror')).first().waitFor()
  // A message can appear over a document that is already shown. count() does not wait, so without
  // this pause such a message would be missed and '' returned.
  await page.waitForTimeout(300)
  if (!(await dialog().count())) return ''
  // Read before the button closes the dialog and its words are gone.
  const message = await dialog().innerText()
  await dialog().getByRole('button', { name: 'حسنًا' }).click()
  return message
}

async function leave(): Promise<void> {
  await button('الرجوع إلى المستندات').click()
  const unsaved = button('عدم الحفظ')
  // Leaving ends on the start screen or at the question about unsaved changes, depending on the
  // document. Waiting for whichever comes avoids a fixed pause and lets the count below be
  // trusted.
  await page
    .getByRole('navigation')
    .getByRole('button', { name: 'فتح', exact: true })
    .or(unsaved)
    .first()
    .waitFor()
  if (await unsaved.count()) await unsaved.click()
}

/**
 * Every opening of the sample is held against this one list, so a copy has to show the same words
 * as the original.
 */
const SEEN = ['الفصل الأول', 'على صفين', 'نص داخل مربع', 'ثالثًا', 'Second page']

test('a Word file opens from the dialog with what it holds', async () => {
  expect(await openByDialog(fileNamed('بحث.docx'))).toBe('')
  const shown = await text()
  for (const words of SEEN) expect(shown).toContain(words)
  expect(await page.locator('.doc-content .comment-mark').count()).toBeGreaterThan(0)
  expect(await page.locator('.doc-content .rev-del').count()).toBeGreaterThan(0)
})

test('a copy of each kind is written, and those that open again hold the same words', async () => {
  // The document comes from the test before, still open.
  for (const kind of ['dodo', 'docx', 'dotx', 'rtf', 'odt', 'html', 'txt']) {
    const path = fileNamed(`نسخة.${kind}`)
    program.answer({ kind: 'save', answer: path })
    await page.keyboard.press('F12')
    // A file exists from the moment it is created, before its content is there, so its size is
    // looked at too.
    await until(() => existsSync(path) && statSync(path).size > 0, `the ${kind} file`)
    await page.waitForTimeout(300)
    // Some kinds may bring up a message about what they cannot hold. It has to be closed, or the
    // next F12 would meet an open dialog.
    const told = dialog().getByRole('button', { name: 'حسنًا' })
    if (await told.count()) await told.click()
  }
  await leave()
  // Only four of the seven kinds are opened again, and each of them without a message.
  for (const kind of ['dodo', 'docx', 'html', 'txt']) {
    expect(await openByDialog(fileNamed(`نسخة.${kind}`))).toBe('')
    const shown = await text()
    for (const words of SEEN) expect(shown, kind).toContain(words)
    await leave()
  }
})

test('what a Word file hides from the page is named when another kind of file loses it', async () => {
  // Two runs in one paragraph, of which the second is marked as hidden: السعر may be seen, الكلفة
  // may not.
  const runs = '<w:r><w:t>السعر</w:t></w:r><w:r><w:rPr><w:vanish/></w:rPr><w:t>الكلفة</w:t></w:r>'
  const names = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  const body = `<w:document ${names}><w:body><w:p>${runs}</w:p></w:body></w:document>`
  // The package holds nothing but the main part, without relationships or content types, and still
  // has to open.
  writeFileSync(fileNamed('عرض.docx'), zipSync({ 'word/document.xml': Buffer.from(body) }))
  // The hidden text is named at the opening already, over a document that is shown all the same.
  expect(await openByDialog(fileNamed('عرض.docx'))).toContain('النص المخفي')
  await page.locator('.doc-content.ProseMirror').getByText('السعر').waitFor()
  program.answer({ kind: 'save', answer: fileNamed('عرض.html') })
  await page.keyboard.press('F12')
  // The message is awaited before the file is read, so the check below looks at a finished copy.
  await dialog().getByText('هذا النوع من الملفات لا يحفظ: النص المخفي.').waitFor()
  expect(readFileSync(fileNamed('عرض.html'), 'utf8')).not.toContain('الكلفة')
  await dialog().getByRole('button', { name: 'حسنًا' }).click()
  await leave()
})

test('a letterhead with a high logo between its tabs stands whole on the page, and lines with tabs beside a logo', async () => {
  const writer = new PackageWriter()
  const names = `xmlns:w="${WORD_NAMESPACE}" xmlns:r="r" xmlns:a="a" xmlns:wp="wp"`
  const runs = (...inner: string[]) => inner.map(one => `<w:r>${one}</w:r>`).join('')
  // Sizes are in EMU, 9525 to a pixel: 1428750 / 9525 = 150, the width and height expected below.
  const picture = '<wp:extent cx="1428750" cy="1428750"/><a:blip r:embed="rId1"/>'
  const logo = `<w:drawing><wp:inline>${picture}</wp:inline></w:drawing>`
  // Positions are in twentieths of a point: 4500 is 225 pt or 300 pixels, 9000 is 450 pt or 600
  // pixels.
  const stops = '<w:tabs><w:tab w:val="center" w:pos="4500"/><w:tab w:val="right" w:pos="9000"/></w:tabs>'
  const beside = `<w:drawing><wp:anchor>${picture}<wp:wrapSquare wrapText="bothSides"/></wp:anchor></w:drawing>`
  // Each line uses two tabs to reach the right stop. The first has the logo in the line itself at
  // the centre stop, the second has it floating with text around it, the third has no picture.
  const lines = [
    ['<w:t>Jenin</w:t>', '<w:tab/>', logo, '<w:tab/>', '<w:t>Town hall</w:t>'],
    [beside, '<w:t>Street</w:t>', '<w:tab/>', '<w:tab/>', '<w:t>Phone</w:t>'],
    ['<w:t>Post</w:t>', '<w:tab/>', '<w:tab/>', '<w:t>Fax</w:t>'],
  ].map(line => `<w:p><w:pPr>${stops}</w:pPr>${runs(...line)}</w:p>`)
  const [main, header] = ['word/document.xml', 'word/header1.xml']
  writer.relate(PACKAGE_ROOT, 'officeDocument', main)
  writer.addXml(header, `<w:hdr ${names}>${lines.join('')}</w:hdr>`, 'header+xml')
  // PICTURE is a data address; the bytes are what follows the comma.
  writer.addPicture('word/media/logo.png', Buffer.from(PICTURE.split(',')[1], 'base64'))
  // The markup above names rId1 outright, so this has to remain the first relationship of the
  // header. The document's reference to the header uses the id that relate returns.
  writer.relate(header, 'image', 'media/logo.png')
  const reference = `<w:headerReference w:type="default" r:id="${writer.relate(main, 'header', 'header1.xml')}"/>`
  const body = `<w:p>${runs('<w:t>Dear Sirs</w:t>')}</w:p><w:sectPr>${reference}</w:sectPr>`
  writer.addXml(main, `<w:document ${names}><w:body>${body}</w:body></w:document>`, 'main')
  writeFileSync(fileNamed('letter.docx'), writer.finish())
  expect(await openByDialog(fileNamed('letter.docx'))).toBe('')
  const sheet = page.locator('.doc-content')
  const places = [
    sheet.locator('.pw-header'),
    sheet.locator('.pw-header .pw-stop > img'),
    sheet.getByText('Dear Sirs'),
  ]
  const [paper, shown, words] = await Promise.all(places.map(place => place.first().boundingBox()))
  expect([shown!.width, shown!.height]).toEqual([150, 150])
  expect(shown!.y).toBeGreaterThan(paper!.y + 40)
  // The header holds two pictures of 150 pixels, one below the other. The letter can begin only
  // 300 pixels under the top of the first, less one for rounding.
  expect(words!.y).toBeGreaterThan(shown!.y + 299)
  const ends = ['Town hall', 'Phone', 'Fax'].map(text => sheet.locator('.pw-stop', { hasText: text }).first())
  const [hall, phone, fax] = await Promise.all(ends.map(end => end.boundingBox()))
  const right = hall!.x + hall!.width
  // All three texts must end at the same right stop, though they begin in different places and one
  // line has a picture beside it.
  expect([phone!.x + phone!.width - right, fax!.x + fax!.width - right].map(Math.round)).toEqual([0, 0])
  // Less than 30 pixels between the two lines means that the third stands beside the floating logo
  // and not under its 150 pixels.
  expect(fax!.y - phone!.y).toBeLessThan(30)
  await leave()
})

/** The texts of the page's lists together with the numbers that the browser counts, those in tables last. */
async function listsShown(): Promise<string> {
  // Numbers made by CSS counters are not in the text of the DOM. The accessibility tree has them,
  // and it is reached through the browser's debugging protocol.
  const session = await page.context().newCDPSession(page)
  const { nodes } = await session.send('Accessibility.getFullAXTree')
  await session.detach()
  const byId = new Map(nodes.map(node => [node.nodeId, node]))
  // Gathers the words depth first and stops at the first static text on each branch, so nothing
  // below that is added again.
  const wordsOf = (id: string): string => {
    const { role, name, childIds = [] } = byId.get(id)!
    return role?.value === 'StaticText' ? name?.value : childIds.map(wordsOf).join('')
  }
  const isList = ({ role }: (typeof nodes)[number]) => role?.value === 'list'
  // A list inside an item is already part of the words of its outer list and would otherwise
  // appear twice.
  const isInner = ({ parentId }: (typeof nodes)[number]) =>
    byId.get(parentId ?? '')?.role?.value === 'listitem'
  const lists = nodes.filter(node => isList(node) && !isInner(node)).map(({ nodeId }) => wordsOf(nodeId))
  // The marks that isolate directions are invisible but would break the comparison.
  return lists.join(' | ').replace(/[\u2066-\u2069]/g, '')
}

test('the levels of a list count for themselves in the cells of a table and below other numbers', async () => {
  const item = (text: string, ...inner: object[]) => ({
    type: 'listItem',
    content: [{ type: 'paragraph', content: [{ type: 'text', text }] }, ...inner],
  })
  // A nested list with the style null has none of its own and is numbered by the list around it.
  const list = (listStyle: string | null, ...content: object[]) => ({
    type: 'orderedList',
    attrs: { listStyle },
    content,
  })
  // The same style as the first list, so a count carried on into the cell would show 3 instead of
  // 1.
  const cell = { type: 'tableCell', content: [list('multilevel', item('c', list(null, item('d'))))] }
  const articles = list('Article decimal', item('e'), item('f', list('multilevel', item('g'))))
  const content = [
    list('multilevel', item('a'), item('b', list(null, item('b')))),
    { type: 'table', content: [{ type: 'tableRow', content: [cell] }] },
    { ...articles, attrs: { ...articles.attrs, start: 9 } },
  ]
  const doc = { type: 'doc' as const, content } as typeof EVERYTHING.doc
  writeFileSync(fileNamed('بنود.docx'), docxBytes({ ...EVERYTHING, doc }))
  expect(await openByDialog(fileNamed('بنود.docx'))).toBe('')
  await until(async () => /g/.test(await listsShown()), 'the lists')
  // Left open on purpose for what follows: the next test expects its file to take the place of
  // this document.
  expect(await listsShown()).toBe('1. a2. b2.1. b | ef10.1. g | 1. c1.1. d')
})

test('a file of its own kind opens from the command line', async () => {
  await program.startAgain([fileNamed('نسخة.dodo')])
  await until(async () => (await text()).includes(SEEN[0]), 'the document in place of the one before')
  await leave()
})

test('what is no document is refused in seconds, and nothing is made of it', async () => {
  const whole = readFileSync(fileNamed('بحث.docx'))
  // 150 million zero bytes shrink to a small file, so only the unpacked size is large. The low
  // level keeps the packing quick.
  const bomb = zipSync({ 'word/document.xml': new Uint8Array(150_000_000) }, { level: 1 })
  // No zip package at all: a few leading bytes, 600 zeros and a name in two-byte letters are
  // enough to bring the message about a password.
  const locked = Buffer.concat([
    Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1]),
    Buffer.alloc(600),
    Buffer.from('EncryptedPackage', 'utf16le'),
  ])
  // The half file lacks the directory that a zip keeps at its end. The last two are the intact
  // Word file under other endings: the ending decides how a file is read, not its content.
  const cases: [name: string, data: Uint8Array, message: string][] = [
    ['مقطوع.docx', whole.subarray(0, whole.length / 2), 'ليس ملف docx صالحًا'],
    ['قنبلة.docx', bomb, 'ليس ملف docx صالحًا'],
    ['مقفل.docx', locked, 'محمي بكلمة مرور'],
    ['نص.docx', Buffer.from('نص عادي'), 'ليس ملف docx صالحًا'],
    ['مستند.xlsx', whole, 'ليس ملف xlsx صالحًا'],
    ['مستند.dodo', whole, 'تعذّر قراءة الملف'],
  ]
  // All stored values with a change time, joined. Equal before and after means that no refused
  // file added a document or touched one.
  const documents = () =>
    page.evaluate(() =>
      Object.values(localStorage)
        .filter(value => value.includes('updatedAt'))
        .join(),
    )
  const before = await documents()
  // No leave() between the cases, as a refused file must leave the start screen in place; the next
  // opening begins there.
  for (const [name, data, message] of cases) {
    writeFileSync(fileNamed(name), data)
    expect(await openByDialog(fileNamed(name)), name).toContain(message)
  }
  expect(await documents()).toBe(before)
  expect(await openByDialog(fileNamed('نسخة.docx'))).toBe('') // the window goes on
})
