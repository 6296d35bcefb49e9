/*
 * Each case builds a document with one box, checks whether unseenTicks reports it, lets nameTicks
 * rename its state, and checks that none is left to report.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { nameTicks, unseenTicks } from './ticks'

const box = { FT: 'Btn', V: 'Yes', AS: 'Yes' }

// `tick` is the look that the state should take, null where the box must stay as it is. Bit 15 of
// Ff marks a radio button.
test.each([
  ['ticked under a name without a look', box, ['1', 'Off'], '1', '1'],
  ['that has a look under its name', box, ['Yes', 'Off'], null, 'Yes'],
  ['that is empty', { ...box, AS: 'Off' }, ['1'], null, 'Off'],
  ['that is one of several to choose from', { ...box, Ff: 1 << 15 }, ['1', 'Off'], null, 'Yes'],
])('a box %s', async (_name, field, looks, tick, saved) => {
  const doc = await PDFDocument.create()
  const { context } = doc
  const look = context.register(context.stream('', { BBox: [0, 0, 8, 8] }))
  const N = Object.fromEntries(looks.map(name => [name, look]))
  const widget = context.obj({ Subtype: 'Widget', Rect: [0, 0, 8, 8], AP: { N }, ...field })
  const ref = context.register(widget)
  doc.addPage().node.set(PDFName.of('Annots'), context.obj([ref]))

  // A generation of 0 is left out, so object 5 would be `5R`.
  expect(unseenTicks(doc)).toEqual(tick ? [`${ref.objectNumber}R`] : [])
  nameTicks(doc)
  expect(String(widget.get(PDFName.of('AS')))).toBe(`/${saved}`)
  expect(unseenTicks(doc)).toEqual([])
})
