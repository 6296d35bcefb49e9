// Written files, read by LibreOffice: the text is there, in order, with its notes, comments and revisions.
import { strFromU8, unzipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSourcePage, type SourcePage } from '../drawing/page'
import { type Office, openOffice } from './office'

const PAGE = 'tests/files/writersPage.ts'
const KINDS = ['docx', 'odt', 'rtf', 'html']

let source: SourcePage
let office: Office
/** What LibreOffice reads from each kind of file, and from a long one. */
let texts: Record<string, string>
/**
 * Kept as bytes, since two tests below look into the file itself.
 */
let docx: Uint8Array
beforeAll(async () => {
  office = openOffice()
  source = await openSourcePage(PAGE)
  // With 3000 paragraphs more, this one is long enough for the worker; the files in the loop below
  // have none added.
  const files: Record<string, Uint8Array> = { 'long.docx': await write('docx', 3000) }
  // The name under which a file goes to LibreOffice, such as rtf.rtf, is also the key of its text.
  for (const kind of KINDS) files[`${kind}.${kind}`] = await write(kind)
  docx = files['docx.docx']
  texts = await office.readAll(files, 'txt')
})
afterAll(async () => {
  office?.close()
  await source?.close()
})

/**
 * The files are made inside the page, and their bytes cross over to the test as base64.
 */
const write = async (kind: string, more = 0) =>
  Buffer.from(await source.call<string>(PAGE, 'write', kind, more), 'base64')

/** From the start of the document to its end. */
const PHRASES = [
  'الفصل الأول',
  'كان يا ما كان',
  'نص عربي غامق ومائل',
  'English text with a link and a\ttab.',
  'أضافت منى كلمات جديدة',
  'ثالثًا',
  'نقطة داخلية',
  'One two',
  '☑',
  'مهمة منجزة',
  'وسطره الثاني',
  'return "&"',
  'عنوان على عمودين',
  'على صفين',
  'Beta',
  'نص داخل مربع',
  'داخل القسم',
  'الاسم: سالم.',
  '«First Name»',
  'شكل 1: منظر',
  '(طه، 2020)',
  'المحتويات',
  'Text before the section ends.',
  'فقرة 8 في عمودين',
]

/** What LibreOffice leaves out when it turns such a file into text: frames, and the boxes of tasks. */
const NOT_AS_TEXT: Record<string, string[]> = {
  docx: ['نص داخل مربع', 'كان يا ما كان'],
  odt: ['نص داخل مربع'],
  html: ['☑'],
}

test.each(KINDS)('%s: all words in their order', kind => {
  const text = texts[`${kind}.${kind}`]
  // Phrases that LibreOffice does not put into plain text for this kind are not looked for; the
  // rest must keep their order.
  const phrases = PHRASES.filter(phrase => !NOT_AS_TEXT[kind]?.includes(phrase))
  // Line breaks, tabs and runs of spaces become one space, here and in each phrase, as the kinds
  // of file break their lines differently.
  const words = text.replace(/\s+/g, ' ')
  let at = 0
  for (const phrase of phrases) {
    // The search goes on from the last find. A phrase that stands only before it counts as
    // missing, and the message names it.
    const found = words.indexOf(phrase.replace(/\s+/g, ' '), at)
    expect(found, phrase).toBeGreaterThanOrEqual(0)
    at = found
  }
})

test('docx: drawings of 80 × 40 px keep their size and shape, also in a wider box', () => {
  // Here the XML is read straight from the file, since the exact numbers matter and not what
  // LibreOffice makes of them.
  const xml = strFromU8(unzipSync(docx)['word/document.xml'])
  const sizes = Array.from(xml.matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g), ([, x, y]) =>
    [x, y].map(Number),
  )
  // One pixel is 9525 EMU, so both drawings must measure 762000 by 381000. The second was given a
  // box of 200 by 40, and is still to have its own proportions.
  expect(sizes.slice(0, 2)).toEqual(Array(2).fill([80 * 9525, 40 * 9525]))
})

test('docx: revisions by author, comments with replies, notes, bookmarks, sides', async () => {
  const xml = await office.read('rich.docx', docx, 'fodt')
  // Finds the first author after each opening tag of that kind of change.
  const authorsOf = (change: string) =>
    [...xml.matchAll(new RegExp(`<text:${change}>[\\s\\S]*?<dc:creator>([^<]*)`, 'g'))].map(match => match[1])
  expect(authorsOf('insertion')).toContain('منى')
  expect(authorsOf('deletion')).toContain('Omar')
  const comments = [...xml.matchAll(/<office:annotation [\s\S]*?<\/office:annotation>/g)].map(String)
  // The question and its reply come as two annotations.
  expect(comments).toHaveLength(2)
  expect(xml).toMatch(/<draw:text-box[\s\S]*?نص داخل مربع/)
  expect(comments.join()).toContain('هل هذا دقيق؟')
  expect(comments.join()).toContain('Yes, it is.')
  expect(xml).toMatch(/text:note-class="footnote"[\s\S]*?نص الحاشية السفلية/)
  expect(xml).toMatch(/text:note-class="endnote"[\s\S]*?An endnote/)
  expect(xml).toContain('text:name="place"')
  expect(xml).toContain('xlink:href="#place"')
  expect(xml.match(/ترويسة \u200f?<text:title>كل شيء &amp; more/g)?.length).toBeGreaterThanOrEqual(2) // in each page style
})

test('a long document, which a worker writes, is whole', () => {
  // The paragraphs count from 0, so 2999 is the last of the 3000.
  expect(texts['long.docx']).toContain('فقرة 2999')
})
