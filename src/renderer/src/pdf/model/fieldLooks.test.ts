/*
 * Checks which places `askedPlaces` gives to be drawn and what `textsIn` makes of the value there.
 * The tests go through `drawn`, which makes a form with one text field, lets the test change it,
 * then saves and opens it again, so that the value is read as from any file. An empty list means
 * that there is nothing to draw, and `undefined` that the form is left to its readers.
 */
import { PDFDocument, PDFName, PDFString, type PDFTextField } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { openDocument, pagesOf } from './document'
import { askedPlaces, textsIn } from './fieldLooks'
import { placesOf } from './fieldValues'

const shownBy = (field: PDFTextField) => field.acroField.getWidgets()[0]!.dict
const dictOf = (field: PDFTextField) => field.acroField.dict

/** Makes its value an amount that a script of the form writes in its own way. */
function format(field: PDFTextField, shown: string): void {
  const { context } = dictOf(field)
  // The value stays 1234.5 while the look says `shown`; the tests turn on whether the two agree.
  field.setText('1234.5')
  dictOf(field).set(PDFName.of('AA'), context.obj({ F: { S: 'JavaScript' } }))
  const look = context.flateStream(`/Tx BMC BT /Helv 9 Tf (${shown}) Tj ET EMC`, { Subtype: 'Form' })
  shownBy(field).set(PDFName.of('AP'), context.obj({ N: context.register(look) }))
}

const enrich = (field: PDFTextField) => dictOf(field).set(PDFName.of('RV'), PDFString.of('<b>a</b> value'))

/** What is to be drawn of a form's only field, made as given; nothing where it is left to those who read it. */
async function drawn(change: (field: PDFTextField) => void, height = 20) {
  const doc = await PDFDocument.create()
  const form = doc.getForm()
  const field = form.createTextField('name')
  field.setText('a value')
  field.addToPage(doc.addPage([400, 300]), { x: 90, y: 200, width: 200, height })
  // Looks are made before the change, so that it has one to replace or delete. Saving must not
  // make them again, or it would undo that.
  form.updateFieldAppearances()
  change(field)
  const read = await openDocument(await doc.save({ updateFieldAppearances: false }))
  return askedPlaces(read.context, placesOf(read.context, pagesOf(read)))?.flatMap(place =>
    textsIn(read, place),
  )
}

test('a value is drawn in the letters of its field', async () => {
  const written = (look: string) => drawn(field => dictOf(field).set(PDFName.of('DA'), PDFString.of(look)))
  // A size of 0 leaves it to the reader, here 12. Of the colours, 0.6 of blue gives 255 * 0.6 =
  // 153, and full cyan takes away all red.
  const text = 'a value'
  expect(await written('/Helv 14 Tf 0 g')).toMatchObject([{ text, size: 14, color: 'rgb(0,0,0)' }])
  expect(await written('/Helv 0 Tf 0 0 0.6 rg')).toMatchObject([{ text, size: 12, color: 'rgb(0,0,153)' }])
  expect(await written('1 0 0 0 k /Helv 9 Tf')).toMatchObject([{ text, color: 'rgb(0,255,255)' }])
})

test('a value in several lines begins at the top, another stands in the middle', async () => {
  const [line] = (await drawn(() => undefined, 60))!
  const [lines] = (await drawn(field => field.enableMultiline(), 60))!
  // The field reaches from 200 to 260 on a page 300 high, so counted from the top it spans 40 to
  // 100, with its middle at 70.
  expect(line!.y + line!.h / 2).toBeCloseTo(70)
  expect(lines!.y).toBeLessThan(45)
})

test('a value with a box for each letter is drawn so', async () => {
  const letters = await drawn(field => {
    field.setText('2181')
    field.setMaxLength(10)
    field.enableCombing()
  })
  // Ten boxes share a width of 200, so each has 20, though only four are filled.
  expect(letters).toMatchObject([{ pitch: expect.closeTo(20, 0), text: '2181' }])
})

test.each<[string, (field: PDFTextField) => void, object[] | undefined]>([
  ['hides a password', field => field.enablePassword(), [{ text: '*******' }]],
  ['shows nothing of a value that is gone', field => dictOf(field).delete(PDFName.of('V')), []],
  ['draws a field without a look', field => shownBy(field).delete(PDFName.of('AP')), [{ text: 'a value' }]],
  ['leaves an amount as a script of the form has set it', field => format(field, '1,234.50 ?'), []],
  ['leaves it to others where its look is of another one', field => format(field, '1,200.00 ?'), undefined],
  ['leaves words with looks of their own as they are', field => enrich(field), []],
  [
    'leaves them to others where they have none',
    field => {
      enrich(field)
      shownBy(field).delete(PDFName.of('AP'))
    },
    undefined,
  ],
])('it %s', async (_name, change, expected) => {
  const found = await drawn(change)
  // An empty list matches only an empty one, so `[]` still checks that nothing is drawn.
  if (expected) expect(found).toMatchObject(expected)
  else expect(found).toBeUndefined()
})
