/*
 * Runs chordsOf on made-up presses that differ in layout, modifiers and kind of key. The order of
 * the expected names counts: the first is the surer.
 */
import { expect, test } from 'vitest'
import { chordsOf } from './chords'

const press = (key: string, code: string, held = 'ctrl') => ({
  key,
  code,
  ctrlKey: held.includes('ctrl'),
  metaKey: held.includes('meta'),
  altKey: held.includes('alt'),
  shiftKey: held.includes('shift'),
  // AltGr arrives with Ctrl and Alt also held, so only this call tells it from a real Ctrl+Alt
  // chord.
  getModifierState: (name: string) => name === 'AltGraph' && held.includes('gr'),
})

// "لا" has two characters but is no named key, which must begin with a Latin capital, so its place
// decides.
test.each([
  ['a Latin letter', press('f', 'KeyF'), ['Ctrl+F']],
  ['an Arabic layout goes by the place', press('ب', 'KeyF'), ['Ctrl+F']],
  ['two letters on one key', press('لا', 'KeyB'), ['Ctrl+B']],
  ['a French layout goes by the letter', press('z', 'KeyW'), ['Ctrl+Z']],
  ['a French figure', press('&', 'Digit1'), ['Ctrl+&', 'Ctrl+1']],
  ['punctuation goes by the place too', press('ك', 'Semicolon'), ['Ctrl+;']],
  ['capitals with Shift', press('S', 'KeyS', 'ctrl shift'), ['Ctrl+Shift+S']],
  ['the command key', press('s', 'KeyS', 'meta'), ['Ctrl+S']],
  ['a named key', press('F7', 'F7', 'shift'), ['Shift+F7']],
  ['a dead key is none', press('Dead', 'BracketLeft'), []],
  ['AltGr writes', press('€', 'KeyE', 'ctrl alt gr'), []],
])('chordsOf %s', (_name, event, chords) => {
  expect(chordsOf(event)).toEqual(chords)
})
