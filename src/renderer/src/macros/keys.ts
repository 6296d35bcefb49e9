// Keys of macros, named alike under every keyboard layout.

import { chordsOf } from '../lib/chords'
import type { KeyStep } from './records'

type Press = Parameters<typeof chordsOf>[0]

const MODIFIERS = [
  'Control',
  'Shift',
  'Alt',
  'AltGraph',
  'Meta',
  'CapsLock',
  'NumLock',
  'GroupNext',
  'GroupPrevious',
]

/** '' for a modifier, a dead key and what AltGr writes. A digit key is its digit, also where it writes a sign. */
function keyOf(press: Press): string {
  const { key, code } = press
  if (MODIFIERS.includes(key)) return ''
  const names = chordsOf({
    key,
    code,
    ctrlKey: false,
    metaKey: false,
    altKey: false,
    shiftKey: false,
    getModifierState: name => press.getModifierState?.(name) ?? false,
  })
  return names.find(name => /^\w$/.test(name)) ?? names[0] ?? ''
}

/** Such as "Ctrl+Alt+Shift+M" or "Alt+1". */
export function shortcutOf(press: Press): string {
  const key = keyOf(press)
  const held = [press.ctrlKey && 'Ctrl', press.altKey && 'Alt', press.shiftKey && 'Shift']
  return key && [...held, key].filter(Boolean).join('+')
}

/** Null for a key that writes: its text is recorded as it arrives. */
export function keyStepOf(press: Press): KeyStep | null {
  const name = keyOf(press)
  const ctrl = press.ctrlKey || press.metaKey
  const writes = name.length === 1 || name === 'Space'
  if (!name || (writes && !ctrl && !press.altKey)) return null
  const key = name === 'Space' ? ' ' : writes ? name.toLowerCase() : name
  return { kind: 'key', key, ctrl, shift: press.shiftKey, alt: press.altKey }
}
