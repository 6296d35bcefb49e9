/*
 * A small file whose font name stands with its blanks goes through a page rotation, which writes
 * it anew, and is opened again. Its objects must still hold what the font leads to, and the name
 * in its escaped form.
 */
import { expect, test } from 'vitest'
import { openDocument } from './document'
import { toLatin1 } from './objects'
import { rotatePages } from './pages'

const FILE = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Resources <</Font <</F1 4 0 R>>>>>> endobj
4 0 obj <</Type /Font /BaseFont /Simplified Arabic Fixed /DescendantFonts [5 0 R]>> endobj
5 0 obj <</Type /Font /Subtype /CIDFontType2 /FontDescriptor 6 0 R>> endobj
6 0 obj <</FontName /Simplified Arabic Fixed>> endobj
trailer <</Root 1 0 R>>`

test('a font whose name is written with its blanks keeps its letters', async () => {
  const turned = await rotatePages(new TextEncoder().encode(FILE), [0], 90)
  const { context } = await openDocument(turned)
  const objects = context.enumerateIndirectObjects().map(([, object]) => String(object))
  // Only the broken font object leads to this one, so it is lost when the font is not repaired.
  expect(objects.join('\n')).toMatch(/CIDFontType2/)
  // Two: the font under /BaseFont and the descriptor under /FontName.
  expect(objects.filter(object => object.includes('Simplified#20Arabic#20Fixed'))).toHaveLength(2)
  expect(toLatin1(turned)).not.toContain('Simplified Arabic')
})
