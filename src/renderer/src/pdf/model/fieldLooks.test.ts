import { PDFBool, PDFDocument, PDFName, PDFString, type PDFTextField } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { openDocument, pagesOf } from './document'
import { askedValues } from './fieldLooks'

const shownBy = (field: PDFTextField) => field.acroField.getWidgets()[0]!.dict
const dictOf = (field: PDFTextField) => field.acroField.dict

/** What is to be drawn of a form whose second field is made as given. */
async function asked(change: (field: PDFTextField) => void, isAsking = true) {
  const doc = await PDFDocument.create()
  const page = doc.addPage([400, 300])
  const form = doc.getForm()
  const fields = ['name', 'other'].map((name, i) => {
    const field = form.createTextField(name)
    field.setText(`${name} value`)
    field.addToPage(page, { x: 90, y: 200 - 100 * i, width: 200, height: 20 })
    return field
  })
  form.updateFieldAppearances()
  if (isAsking) form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True)
  change(fields[1]!)
  const read = await openDocument(await doc.save({ updateFieldAppearances: false }))
  const done = new Set([shownBy(read.getForm().getTextField('name'))])
  return askedValues(read, pagesOf(read), done)
}

test('a form that asks for it gets all its other values drawn', async () => {
  const written = (look: string) => asked(field => dictOf(field).set(PDFName.of('DA'), PDFString.of(look)))
  const text = 'other value'
  expect(await written('/Helv 9 Tf 0 g')).toMatchObject([{ text, size: 9, color: 'rgb(0,0,0)' }])
  expect(await written('/Helv 0 Tf 0 0 0.6 rg')).toMatchObject([{ text, size: 12, color: 'rgb(0,0,153)' }])
  expect(await written('1 0 0 0 k /Helv 9 Tf')).toMatchObject([{ text, color: 'rgb(0,255,255)' }])
  expect(await asked(() => undefined, false)).toBeUndefined()
})

test('a value in several lines or in a box for each letter is drawn so', async () => {
  const lines = await asked(field => {
    field.enableMultiline()
    field.setText('a value that goes on and on '.repeat(4))
    dictOf(field).set(PDFName.of('DA'), PDFString.of('/Helv 0 Tf 0 g'))
  })
  expect(lines).toMatchObject([{ hasLines: true }])
  expect(lines![0]!.size).toBeLessThan(12)
  const letters = await asked(field => {
    field.setText('2181')
    field.setMaxLength(10)
    field.enableCombing()
  })
  expect(letters).toMatchObject([{ pitch: expect.closeTo(20, 0), text: '2181' }])
})

test.each<[string, (field: PDFTextField) => void]>([
  ['a password', field => field.enablePassword()],
  ['a value that is gone, and its look is not', field => dictOf(field).delete(PDFName.of('V'))],
  ['a border that readers draw', field => shownBy(field).delete(PDFName.of('AP'))],
])('it goes on asking for %s', async (_name, change) => {
  expect(await asked(change)).toBeUndefined()
})
