/*
 * Checks how a document's title follows the words that were changed on its pages. The first test
 * covers the comparison of two texts alone. The second runs the whole way on a new document: it
 * sets a title, passes one changed line to `followProperties` and reads the title back.
 */
import { PDFDocument } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { pagesOf } from './document'
import { followProperties, replacedWords } from './properties'

// The 5 that became 6 is missing from the result on purpose: a single digit tells too little to be
// replaced elsewhere.
test('only the words that changed are replaced', () => {
  const line = { before: 'Mr Omar Aziz pays 5 euros today', after: 'The buyer pays 6 euros' }
  expect(replacedWords(line)).toEqual([
    { words: 'Mr Omar Aziz', by: 'The buyer' },
    { words: 'today', by: '' },
  ])
})

// Each row holds the title, the line before and after, the text that still stands on the pages,
// and the title wanted. A name still found there stays in the title, even across a line break, and
// so does a short number such as 25.
test.each([
  ['Settlement Omar Aziz', 'Settlement with Omar Aziz', 'Settlement with', '', 'Settlement'],
  ['Settlement Omar Aziz', 'to Omar Aziz, Cairo', 'to [redacted], Cairo', '', 'Settlement [redacted]'],
  ['Settlement Omar Aziz', 'to Omar Aziz', 'to Omar Azzam', '', 'Settlement Omar Azzam'],
  ['Omar Aziz – lease', 'Omar Aziz signs', 'signs', '', 'lease'],
  ['Settlement Omar Aziz', 'to Omar Aziz', 'to him', 'Omar\nAziz signs', 'Settlement Omar Aziz'],
  ['عقد إيجار سامي يوسف', 'المستأجر: سامي يوسف', 'المستأجر: (محجوب)', '', 'عقد إيجار (محجوب)'],
  ['Lease Al-Nakheel', 'to Al-Nakheel', 'to Al-Reem', '', 'Lease Al-Reem'],
  ['Lease 9925558810', 'Reed (ID 9925558810)', 'Reed (ID withheld)', '', 'Lease withheld'],
  ['Lease (Ann Reed)', 'the tenant (Ann Reed), and', 'the tenant (Ann Smith), and', '', 'Lease (Ann Smith)'],
  ['Lease (Ann Reed)', 'the tenant (Ann Reed)', 'the tenant', '', 'Lease'],
  ['Using main() by “Ann Reed”', 'by Ann Reed', 'by', '', 'Using main() by'],
  ['Plotter++ manual', 'Open Plotter++, then', 'Open Word, then', '', 'Word manual'],
  ['عقد 9925558810', 'ليلى (9925558810).', 'ليلى (محجوب).', '', 'عقد محجوب'],
  ['Lease, clause 25', 'pays 25 euros', 'pays 30 euros', '', 'Lease, clause 25'],
  ['Lease of 2026', 'The lease of a flat', 'A flat', '', 'Lease of 2026'],
])('the title "%s" follows "%s" to "%s" beside "%s"', async (title, before, after, elsewhere, wanted) => {
  const doc = await PDFDocument.create()
  doc.addPage()
  doc.setTitle(title)
  const [page] = pagesOf(doc)
  // Plays the search through the pages, with `elsewhere` as their only text.
  const isOnPages = async (words: RegExp) => elsewhere.search(words) >= 0
  await followProperties(doc, [{ page: page!, rect: [0, 0, 100, 10], before, after }], isOnPages)
  expect(doc.getTitle()).toBe(wanted)
})
