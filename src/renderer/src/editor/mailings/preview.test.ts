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
  const record = { name: 'سامي', city: '' }
  setMergePreview(a, { records: [record], index: 0, match: {} })
  expect(shown()).toEqual(['سامي', ''])
  exchange()
  expect(shown(b)).toEqual(['«name»', '«city»'])
  a.commands.undo()
  expect(a.state.doc.textContent).toBe('')
  a.commands.redo()
  expect(shown()).toEqual(['سامي', ''])
  setMergePreview(a, null)
  expect(shown()).toEqual(['«name»', '«city»'])
})
