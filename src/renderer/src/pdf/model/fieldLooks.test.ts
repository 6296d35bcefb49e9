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
  return askedValues(read, pagesOf(read), done)?.map(({ text, size }) => [text, size])
}

test('a form that asks for it gets all its other values drawn', async () => {
  const written = (look: string) => asked(field => dictOf(field).set(PDFName.of('DA'), PDFString.of(look)))
  expect(await written('/Helv 9 Tf 0 g')).toEqual([['other value', 9]])
  expect(await written('/Helv 0 Tf 0 0 0 rg')).toEqual([['other value', 12]])
  expect(await asked(() => undefined, false)).toBeUndefined()
})

test.each<[string, (field: PDFTextField) => void]>([
  ['several lines', field => field.enableMultiline()],
  ['a password', field => field.enablePassword()],
  ['coloured letters', field => dictOf(field).set(PDFName.of('DA'), PDFString.of('/Helv 9 Tf 1 0 0 rg'))],
  ['a value that is gone, and its look is not', field => dictOf(field).delete(PDFName.of('V'))],
  ['a border that readers draw', field => shownBy(field).delete(PDFName.of('AP'))],
])('it goes on asking for %s', async (_name, change) => {
  expect(await asked(change)).toBeUndefined()
})
