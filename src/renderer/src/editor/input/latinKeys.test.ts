// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openClient } from '../testing/clients'

const FOOTNOTE = { code: 'KeyF', altKey: true }
const BOLD = { code: 'KeyB', shiftKey: true }

/**
 * What is held along with Ctrl. AltGr is no part of a keyboard event's settings, so the test takes
 * isAltGr out and answers getModifierState with it.
 */
interface Held {
  code: string
  altKey?: boolean
  shiftKey?: boolean
  isAltGr?: boolean
}

// The code names the place of the key and the key what it writes, which may be one letter, one
// joined sign or two letters.
test.each<[string, string, Held, string | null]>([
  ['a footnote', 'f', FOOTNOTE, 'noteRef'],
  ['a footnote by an Arabic key', 'ب', FOOTNOTE, 'noteRef'],
  ['an endnote by an Arabic key', 'ي', { code: 'KeyD', altKey: true }, 'noteRef'],
  ['bold letters by a key of one sign', 'ﻵ', BOLD, 'bold'],
  ['bold letters by a key of two letters', 'لآ', BOLD, 'bold'],
  ['nothing by a chord that no button names', 'ُ', { code: 'KeyE', shiftKey: true }, null],
  ['nothing by AltGr, which writes', 'ب', { ...FOOTNOTE, isAltGr: true }, null],
])('the keys make %s', (_name, key, { isAltGr = false, ...held }, made) => {
  const { editor, close } = openClient('Layla')
  editor.commands.setContent('<p>words</p>')
  editor.commands.setTextSelection(3)
  const press = new KeyboardEvent('keydown', {
    key,
    ctrlKey: true,
    bubbles: true,
    cancelable: true,
    ...held,
  })
  press.getModifierState = () => isAltGr // happy-dom takes every Alt for AltGr
  editor.view.dom.dispatchEvent(press)
  // Centring is looked for as well because Tiptap gives it Ctrl+Shift+E, the chord that is to do
  // nothing here.
  const found = ['bold', { textAlign: 'center' }].filter(look => editor.isActive(look as string))
  editor.state.doc.descendants(({ type: { name } }) => void (name === 'noteRef' && found.push(name)))
  expect(found).toEqual(made ? [made] : [])
  close()
})
