/*
 * Builds small forms in memory, runs bringFonts over them and looks at the resources of each
 * field's look. The first test follows the order in which a font is sought: the look's own, then
 * the form's shared ones, then a usual one. The second checks that one bad look doesn't stop the
 * rest.
 */
import { PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib'
import { expect, test, vi } from 'vitest'
import { bringFonts } from './fieldFonts'

const fontOf = (name: string) => ({ Type: 'Font', Subtype: 'Type1', BaseFont: name })

test.each([
  ['that the form has', { F1: fontOf('Arial') }, undefined, 'F1', 'Arial'],
  ['that nothing has', {}, undefined, 'Helvetica', 'Helvetica'],
  ['of signs', {}, {}, 'ZaDb', 'ZapfDingbats'],
  ['of its own', { F1: fontOf('Arial') }, { F1: fontOf('Times') }, 'F1', 'Times'],
])("a field's look has a font %s", async (_name, shared, own, named, expected) => {
  const doc = await PDFDocument.create()
  const { context, catalog } = doc
  const text = `/Tx BMC q BT /${named} 12 Tf 2 5 Td (Jobs) Tj ET Q EMC`
  // Without fonts of its own the look still has a resource dictionary, an empty one, so the shared
  // font must be found by its name in the form.
  const Resources = own ? { Font: own } : {}
  const N = context.register(context.stream(text, { Subtype: 'Form', BBox: [0, 0, 80, 20], Resources }))
  const field = { Subtype: 'Widget', FT: 'Tx', Rect: [0, 0, 80, 20], AP: { N } }
  doc.addPage().node.set(PDFName.of('Annots'), context.obj([context.register(context.obj(field))]))
  catalog.set(PDFName.of('AcroForm'), context.obj({ DR: { Font: shared } }))

  bringFonts(doc)
  // The look prints its dictionary with the font written inside it; a reference would print only
  // its numbers.
  expect(String(context.lookup(N))).toMatch(new RegExp(`/${named} <<[^>]*/BaseFont /${expected}\\b`))
})

test('a look that cannot be read stays as it is, and the next field gets its font', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const doc = await PDFDocument.create()
  const { context } = doc
  const damaged = ['FlateDecode', 'Unknown'].map(Filter =>
    PDFRawStream.of(context.obj({ Subtype: 'Form', Filter }), new Uint8Array()),
  )
  const whole = context.stream('BT /F1 12 Tf (Jobs) Tj ET', { Subtype: 'Form' })
  const fields = [...damaged, whole].map(look =>
    context.obj({ Subtype: 'Widget', FT: 'Tx', AP: { N: context.register(look) } }),
  )
  // The damaged looks come first, so the whole one gets its font only if the loop goes on after
  // them.
  doc.addPage().node.set(PDFName.of('Annots'), context.obj(fields))

  bringFonts(doc)
  expect([...damaged, whole].map(({ dict }) => dict.has(PDFName.of('Resources')))).toEqual([
    false,
    false,
    true,
  ])
})
