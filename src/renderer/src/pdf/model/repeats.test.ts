/*
 * Checks which words count as hidden once signs stand in their place, and that the document then
 * no longer tells them in its title or links. The second test builds a page in memory, lets
 * hideRepeats change it and looks the same link objects up again.
 */
import { PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { pagesOf } from './document'
import { hiddenWords, hideRepeats } from './repeats'

// A line without signs hides nothing. Nor does one whose other words changed too: "has signed" is
// not found in the old line, so the gap cannot be placed.
test.each([
  ['Ms Eleanor Whitcombe pays £5,000.', 'Ms ████ ████ pays ███.', ['Eleanor Whitcombe', '5,000']],
  ['يمثله الأستاذ سامي يوسف، هوية 22981', 'يمثله الأستاذ XXXX، هوية ***', ['سامي يوسف', '22981']],
  ['IBAN SA-03 (a/b) of Al-Reem', 'IBAN SA-03 (a/b) of ███', ['Al-Reem']],
  ['Name: ________', 'Name: ________', []],
  ['Mr Omar signs', 'Mr Ali signs', []],
  ['Mr Omar signs today', 'Mr ███ has signed', []],
])('"%s" as "%s" hides words', (before, after, hidden) => {
  expect(hiddenWords({ before, after })).toEqual(hidden)
})

test('hidden words leave the title of the file and what stands behind links', async () => {
  const doc = await PDFDocument.create()
  const { node } = doc.addPage()
  const linkTo = (address: string) =>
    doc.context.register(
      doc.context.obj({
        Subtype: 'Link',
        Contents: PDFString.of('Write to Eleanor Whitcombe'),
        A: { S: 'URI', URI: PDFString.of(address) },
      }),
    )
  // The first address has the name in small letters with an encoded blank and must lose its
  // action; the second does not tell it and keeps its own.
  const links = ['mailto:eleanor%20whitcombe@a.example', 'https://b.example'].map(linkTo)
  node.set(PDFName.of('Annots'), doc.context.obj(links))
  doc.setTitle('Lease Eleanor Whitcombe')
  const [page] = pagesOf(doc)
  const rect = [0, 0, 100, 10] as const
  hideRepeats(doc, [{ page: page!, rect, before: 'for Eleanor Whitcombe', after: 'for ████' }])
  expect(doc.getTitle()).toBe('Lease ███')
  const left = links.map(link => String(doc.context.lookup(link)))
  expect(left.map(text => text.includes('/URI'))).toEqual([false, true])
  expect(left.join()).not.toContain('Eleanor')
})
