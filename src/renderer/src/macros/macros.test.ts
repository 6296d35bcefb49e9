// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { keepRecording } from './keepRecording'
import { keyStepOf, shortcutOf } from './keys'
import { cleanMacros, type RecordedMacro, validMacroName } from './records'
import { readMacros, removeMacro, saveMacro } from './storage'

/**
 * The name serves as the id too, so the tests can remove a macro by its name.
 */
const macro = (name: string, scope: RecordedMacro['scope']): RecordedMacro => ({
  id: name,
  name,
  description: '',
  scope,
  shortcut: '',
  steps: [{ kind: 'text', text: 'نص' }],
})

// The stub goes first: it has no `clear`, and the real storage is the one to be emptied.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a recording for which this computer has no room goes into the document, and that is told', () => {
  const ydoc = new Y.Doc()
  const info = vi.fn(async () => undefined)
  expect(keepRecording(ydoc, macro('أ', 'all'), info)).toBe(true)
  expect(info).not.toHaveBeenCalled()
  // Reads find nothing and writes throw, so `saveMacro` fails before it touches the document.
  vi.stubGlobal('localStorage', {
    getItem: () => null,
    setItem() {
      throw new Error('full')
    },
  })
  expect(keepRecording(ydoc, macro('ب', 'all'), info)).toBe(false)
  // The first macro is missing because the stub hides the real list.
  expect(readMacros(ydoc)).toEqual([macro('ب', 'doc')])
  expect(info).toHaveBeenCalledOnce()
})

test('a macro stands in one place, and a write that fails takes it from neither', () => {
  const ydoc = new Y.Doc()
  const listed = (key?: string) => readMacros(ydoc, key).map(({ name, scope }) => `${name} ${scope}`)
  // 'أ' is saved to this computer and then to the document, which must take it off the first list.
  for (const one of [macro('ب', 'all'), macro('أ', 'all'), macro('ت', 'doc'), macro('أ', 'doc')])
    saveMacro(ydoc, one)
  removeMacro(ydoc, 'ت')
  // Another key has a computer list of its own, but shares the macros of the document.
  expect([listed(), listed('other')]).toEqual([['أ doc', 'ب all'], ['أ doc']])

  vi.stubGlobal('localStorage', {
    getItem: () => null,
    setItem: () => {
      throw new Error('full')
    },
  })
  // The write to this computer throws before the document's entry is deleted, so 'أ' stays where
  // it was.
  expect(() => saveMacro(ydoc, macro('أ', 'all'))).toThrow('full')
  expect(listed()).toEqual(['أ doc'])
})

test('damaged macros are cleaned when they are read', () => {
  const ydoc = new Y.Doc()
  // Broken JSON counts as an empty list and does not hide the document's macros.
  localStorage.setItem('quorvel:macros', '[{')
  // Only the last step survives: the others are no record, a text that is a number, and an unknown
  // kind.
  const steps = [null, { kind: 'text', text: 5 }, { kind: 'run' }, { kind: 'text', text: 'نص' }]
  // The place read from decides the scope, so 'all' becomes 'doc'. The number 7 gives way to '',
  // and the id comes from the entry's key.
  ydoc.getMap('macros').set('أ', { name: 'أ', scope: 'all', shortcut: 7, steps })
  ydoc.getMap('macros').set('nameless', null)
  expect(readMacros(ydoc)).toEqual([macro('أ', 'doc')])
})

test('a macro whose steps cannot be read has none', () => {
  const stored = { id: 'a', name: 'x', description: '', shortcut: '' }
  expect(cleanMacros([{ ...stored, steps: null }], 'all')).toEqual([{ ...stored, scope: 'all', steps: [] }])
})

test('names begin with a letter and hold no signs', () => {
  // Arabic digits pass as numbers. One letter and up to 79 more signs make 80 the longest length.
  const names = ['ماكرو_١', 'a'.repeat(80), 'a'.repeat(81), '1a', 'a b', 'a-b', '']
  expect(names.filter(validMacroName)).toEqual(names.slice(0, 2))
})

// Each row holds a title, the press, its shortcut and the key of its step. Undefined stands for no
// step: the lam-alef key alone can name a shortcut key, B, but its text is recorded as writing.
test.each([
  ['Ctrl+B under an Arabic layout', { key: 'لا', code: 'KeyB', ctrlKey: true }, 'Ctrl+B', 'b'],
  ['Ctrl+Z under a French layout', { key: 'z', code: 'KeyW', ctrlKey: true }, 'Ctrl+Z', 'z'],
  ['a digit with Shift', { key: '!', code: 'Digit1', altKey: true, shiftKey: true }, 'Alt+Shift+1', '1'],
  ['a named key', { key: 'Enter', code: 'Enter' }, 'Enter', 'Enter'],
  ['the lam-alef key', { key: 'لا', code: 'KeyB' }, 'B', undefined],
  ['the space bar', { key: ' ', code: 'Space' }, 'Space', undefined],
  ['a dead key', { key: 'Dead', code: 'Quote' }, '', undefined],
  [
    'AltGr',
    { key: '€', code: 'KeyE', ctrlKey: true, altKey: true, getModifierState: () => true },
    '',
    undefined,
  ],
  ['a modifier', { key: 'Control', code: 'ControlLeft', ctrlKey: true }, '', undefined],
])('%s', (_name, given, shortcut, key) => {
  const press = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false, ...given }
  expect([shortcutOf(press), keyStepOf(press)?.key]).toEqual([shortcut, key])
})
