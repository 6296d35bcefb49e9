import { expect, test } from 'vitest'
import { withExtension } from './saving'

const KINDS = [
  { name: 'مستند', extensions: ['docx'] },
  { name: 'PDF', extensions: ['pdf'] },
]

test.each([
  ['/a/تقرير', 1, '/a/تقرير.pdf'],
  ['/a/تقرير', null, '/a/تقرير.docx'],
  ['/a/تقرير 3.5', null, '/a/تقرير 3.5.docx'],
  ['/a.b/c', 0, '/a.b/c.docx'],
  ['/a/تقرير.txt', 1, '/a/تقرير.txt'],
])('%s of kind %s is saved as %s', (path, kind, saved) => {
  expect(withExtension({ path, kind, isAsked: true }, KINDS, 'مستند.docx')).toBe(saved)
})

test('a file of any kind stays as it is written', () => {
  const any = [{ name: 'ملف', extensions: ['*'] }]
  expect(withExtension({ path: '/a/b', kind: 0, isAsked: true }, any, 'b')).toBe('/a/b')
})
