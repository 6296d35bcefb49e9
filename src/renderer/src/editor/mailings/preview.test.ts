// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { closeEditors, openPair, paragraph } from '../testing/editors'
import { setMergePreview } from '.'

afterEach(closeEditors)

test('a preview shows one recipient, here only and outside undo', () => {
  const { a, b, exchange } = openPair()
  const field = (name: string) => ({ type: 'mergeField', attrs: { name } })
  a.commands.insertContentAt(0, paragraph('Dear ', field('name'), field('city')))
  exchange()
  const shown = (editor = a) =>
    [...editor.view.dom.querySelectorAll('.merge-field')].map(element => element.textContent)
  // The empty city shows that a blank value appears as nothing, not as the field's name.
  const record = { name: 'سامي', city: '' }
  setMergePreview(a, { records: [record], index: 0, match: {} })
  expect(shown()).toEqual(['سامي', ''])
  exchange()
  // The other editor has received the paragraph but not the preview, so it still shows the names.
  expect(shown(b)).toEqual(['«name»', '«city»'])
  // One undo takes back the insertion, though the preview was set after it: the preview is no step
  // of its own. After redo the fields show the record again, without a second call.
  a.commands.undo()
  expect(a.state.doc.textContent).toBe('')
  a.commands.redo()
  expect(shown()).toEqual(['سامي', ''])
  setMergePreview(a, null)
  expect(shown()).toEqual(['«name»', '«city»'])
})

test('a paragraph of fields alone runs like what they show', () => {
  const { a } = openPair()
  const field = { type: 'mergeField', attrs: { name: 'name' } }
  // The middle paragraph has text of its own beside the field, so it gets no direction from the
  // preview. A full stop alone, as in the third, does not count as such text.
  a.commands.insertContentAt(0, [paragraph(field), paragraph('عزيزي ', field), paragraph(field, '.')])
  const directions = () =>
    [...a.view.dom.querySelectorAll<HTMLElement>('p:has(.merge-field)')].map(({ style }) => style.direction)
  const show = (name: string) => setMergePreview(a, { records: [{ name }], index: 0, match: {} })
  show('Sami')
  expect(directions()).toEqual(['ltr', '', 'ltr'])
  show('سامي')
  expect(directions()).toEqual(['rtl', '', 'rtl'])
  // With the preview gone, the directions it set must go too.
  setMergePreview(a, null)
  expect(directions()).toEqual(['', '', ''])
})

test('the lines of a row are as high as they will be beside the Arabic text of its fields', () => {
  const { a } = openPair()
  const cell = (name: string) => ({
    type: 'tableCell',
    content: [paragraph({ type: 'mergeField', attrs: { name } })],
  })
  const row = (...names: string[]) => ({ type: 'tableRow', content: names.map(cell) })
  // The second row has only prices, so it shows that digits do not raise a row; in the first, one
  // Arabic cell is enough for the whole row.
  a.commands.insertContentAt(0, { type: 'table', content: [row('name', 'price'), row('price', 'price')] })
  // Asks whether the row has the data-holds-arabic attribute at all, whatever its value.
  const raised = () => [...a.view.dom.querySelectorAll('tr')].map(tr => 'holdsArabic' in tr.dataset)
  setMergePreview(a, { records: [{ name: 'دفتر', price: '1.250' }], index: 0, match: {} })
  expect(raised()).toEqual([true, false])
  setMergePreview(a, null)
  expect(raised()).toEqual([false, false])
})
