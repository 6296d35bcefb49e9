/*
 * Checks that `lowerGrounds` takes a painted background out of a field's look and draws it as a
 * part of the page. The tests build a page in memory, call `lowerGrounds` with one place that
 * overlaps the lowest field, then read back the field's look or colours and the content of the
 * page. Page content that stays empty shows that nothing was lowered onto it.
 */
import { PDFArray, PDFDict, PDFDocument, PDFName, PDFStream, PDFString } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { contentText } from './content'
import { pagesOf } from './document'
import { lowerGrounds } from './fieldGrounds'
import { decodeStream, toLatin1 } from './objects'

const GROUND = '1 g 0 0 80 20 re f'

/** Fields one above the other that share one look. */
async function form(look: string, ...fields: Record<string, any>[]) {
  const doc = await PDFDocument.create()
  const { context } = doc
  const page = doc.addPage([200, 300])
  // One stream stands in all fields, so a change made in place for one of them would show in the
  // others too.
  const stream = context.register(context.stream(look, { BBox: [0, 0, 80, 20] }))
  const widgets = fields.map((field, i) => {
    // A box to tick has a look for each state, here the same stream under both names.
    const N = field.AS ? { Off: stream, Yes: stream } : stream
    const Rect = [10, 100 * i, 90, 100 * i + 20]
    return context.register(
      context.obj({ Subtype: 'Widget', Rect, MK: { BG: [1] }, AP: context.obj({ N }), ...field }),
    )
  })
  page.node.set(PDFName.of('Annots'), context.obj(widgets))
  const lookOf = (i: number) => {
    const normal = (context.lookup(widgets[i]) as any).lookup(PDFName.of('AP')).lookup(PDFName.of('N'))
    const shown = normal instanceof PDFStream ? normal : normal.lookup(PDFName.of('Off'))
    return toLatin1(decodeStream(shown)).trim()
  }
  const [leaf] = pagesOf(doc)
  return { context, leaf: leaf!, lookOf, drawn: () => contentText(context, leaf!.dict) }
}

const value = { V: PDFString.of('Omar') }

test.each([
  ['an empty field', GROUND, {}, ''],
  ['a box to tick', GROUND, { AS: 'Off', FT: 'Btn' }, ''],
  ['a filled field', `${GROUND} /Tx BMC (Omar) Tj EMC`, value, '/Tx BMC (Omar) Tj EMC'],
  [
    'a field with its text in a state of the ground',
    `q ${GROUND} /Tx BMC (Omar) Tj EMC Q`,
    value,
    'q 1 g 0 0 80 20 re n /Tx BMC (Omar) Tj EMC Q',
  ],
])('the background of %s goes under what is new', async (_name, look, field, left) => {
  // The place lies within the first field, [10, 0, 90, 20], and below the second, which begins at
  // y 100. So only the first look may change, though both fields share it.
  const { context, leaf, lookOf, drawn } = await form(look, field, field)
  lowerGrounds(context, leaf, [[20, 5, 40, 15]])
  expect([lookOf(0), lookOf(1)]).toEqual([left, look])
  // Box and field are both 80 by 20, so the scale is 1 and only the shift to x 10 is left.
  expect(drawn()).toContain('q 1 0 0 1 10 0 cm /QV1F Do Q')
})

// A stroke alone covers nothing. In the other case no `/Tx BMC` tells where the value begins, so
// background and text cannot be parted.
test.each([
  ['has no background', '0 0 80 20 re S', {}],
  ['mixes it with its value', `${GROUND} (Omar) Tj`, value],
])('a field stays as it is where it %s', async (_name, look, field) => {
  const { context, leaf, lookOf, drawn } = await form(look, field)
  lowerGrounds(context, leaf, [[20, 5, 40, 15]])
  expect([lookOf(0), drawn()]).toEqual([look, ''])
})

/** With one field, which has no look, or only that of a ticked box. */
async function formWithoutLook(own: Record<string, any>) {
  const { context, leaf, drawn } = await form('', { MK: { BG: [1, 1, 0], BC: [0] }, ...own })
  const field = context.lookup(leaf.dict.lookup(PDFName.of('Annots'), PDFArray).get(0), PDFDict)
  // What is left is a look for "Yes" alone. `colorGround` then paints nothing, as its readers
  // would, unless the form asks for it.
  if (own.AS)
    field.lookup(PDFName.of('AP'), PDFDict).lookup(PDFName.of('N'), PDFDict).delete(PDFName.of('Off'))
  else field.delete(PDFName.of('AP'))
  lowerGrounds(context, leaf, [[20, 5, 40, 15]])
  return { colors: String(field.get(PDFName.of('MK'))).replace(/\s+/g, ' '), drawn: drawn() }
}

test('a field without a look keeps its border, and its background goes under what is new', async () => {
  const { colors, drawn } = await formWithoutLook({})
  // Only the background colour goes: readers still draw the border from what is left.
  expect(colors).toBe('<< /BC [ 0 ] >>')
  expect(drawn).toContain('q 1 0 0 1 10 0 cm /QV1F Do Q')
})

test.each([
  ['a box that shows nothing until it is ticked', { AS: 'Off', FT: 'Btn' }],
  ['a hidden field', { F: 2 }],
])('%s paints nothing over the page', async (_name, own) => {
  expect((await formWithoutLook(own)).drawn).toBe('')
})

test('where readers draw a form, its own colours go under what is new, whatever its looks have', async () => {
  // This look has nothing ahead of its text, so the ground can come only from the field's colours.
  const { context, leaf, drawn } = await form('/Tx BMC EMC', { MK: { BG: [1, 1, 0], BC: [0] } })
  lowerGrounds(context, leaf, [[20, 5, 40, 15]], true)
  const field = context.lookup(leaf.dict.lookup(PDFName.of('Annots'), PDFArray).get(0), PDFDict)
  expect(String(field.get(PDFName.of('MK'))).replace(/\s+/g, ' ')).toBe('<< /BC [ 0 ] >>')
  expect(drawn()).toContain('q 1 0 0 1 10 0 cm /QV1F Do Q')
})

test('a field that is only printed hides nothing on paper, and shows nothing on the screen', async () => {
  // 36 has the bit 32, for fields seen on paper only. The background is dropped from the field,
  // but as a part of the page it would show on the screen.
  expect(await formWithoutLook({ F: 36 })).toEqual({ colors: '<< /BC [ 0 ] >>', drawn: '' })
})

test('the background of a round button stays round', async () => {
  const { context, leaf } = await form('', { MK: { BG: [1, 1, 0] }, FT: 'Btn', Ff: 1 << 15 })
  context.lookup(leaf.dict.lookup(PDFName.of('Annots'), PDFArray).get(0), PDFDict).delete(PDFName.of('AP'))
  lowerGrounds(context, leaf, [[20, 5, 40, 15]])
  const forms = leaf.dict.lookup(PDFName.of('Resources'), PDFDict).lookup(PDFName.of('XObject'), PDFDict)
  const ground = forms.lookup(forms.keys()[0], PDFStream)
  // A line of no length with round ends is a dot. Its width is the shorter side of the 80 by 20
  // field, 20, and it stands in the middle, at 40 10.
  expect(toLatin1(decodeStream(ground))).toBe('1 1 0 RG 1 J 20 w 40 10 m 40 10 l S')
})
