/*
 * Checks which path withExtension makes of a name typed in a save dialog, the kind chosen there
 * and the proposed name. An extension that any offered kind has is kept; otherwise the kind's own
 * is added, unless the kind is unknown and the name seems to have one.
 */
import { expect, test } from 'vitest'
import { withExtension } from './saving'

const KINDS = [
  { name: 'مستند', extensions: ['docx'] },
  { name: 'PDF', extensions: ['pdf'] },
]

// With kind null, ".txt" is kept, but ".5" is no extension as it begins with a digit.
test.each([
  ['/a/تقرير', 1, '/a/تقرير.pdf'],
  ['/a/تقرير', null, '/a/تقرير.docx'],
  ['/a/تقرير 3.5', null, '/a/تقرير 3.5.docx'],
  ['/a.b/c', 0, '/a.b/c.docx'],
  ['/a/تقرير.PDF', 0, '/a/تقرير.PDF'],
  ['/a/Budget.Q3', 0, '/a/Budget.Q3.docx'],
  ['/a/تقرير.txt', null, '/a/تقرير.txt'],
])('%s of kind %s is saved as %s', (path, kind, saved) => {
  expect(withExtension({ path, kind, isAsked: true }, KINDS, 'مستند.docx')).toBe(saved)
})

test('a dialog that offers one kind need not tell it', () => {
  // The only kind counts as chosen, so ".Q3" is not taken for an extension.
  const choice = { path: '/a/Budget.Q3', kind: null, isAsked: true }
  expect(withExtension(choice, KINDS.slice(1), 'مستند.pdf')).toBe('/a/Budget.Q3.pdf')
})

test('an extension counts however it is written', () => {
  const capital = [{ name: 'ملف', extensions: ['PDF'] }] // of an attachment, as its sender named it
  const choice = { path: '/a/REPORT.PDF', kind: 0, isAsked: true }
  expect(withExtension(choice, capital, 'REPORT.PDF')).toBe(choice.path)
})

test('a file of any kind stays as it is written', () => {
  const any = [{ name: 'ملف', extensions: ['*'] }]
  expect(withExtension({ path: '/a/b', kind: 0, isAsked: true }, any, 'b')).toBe('/a/b')
})
