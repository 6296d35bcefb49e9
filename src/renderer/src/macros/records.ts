// Recorded macros: lists of what the user typed and pressed. Nothing in them is ever evaluated.

import {
  among,
  flag,
  listOf,
  NEEDED,
  ofKind,
  recordWith,
  text,
  that,
  word,
  yes,
} from '../../../common/cleaning'
import { tr, trWith } from '../i18n'

export type TextStep = { kind: 'text'; text: string }
export type KeyStep = { kind: 'key'; key: string; ctrl: boolean; shift: boolean; alt: boolean }
/** Labels are Arabic, whatever the interface's language was. `nth` counts from 0 among controls of the same label. */
export type ClickStep = { kind: 'click'; tab: string; label: string; menu?: true; nth?: number }
/** What was chosen in a list, ticked ("true" or "false") or entered as a number. */
export type FieldStep = { kind: 'field'; tab: string; label: string; value: string; nth?: number }
export type MacroStep = TextStep | KeyStep | ClickStep | FieldStep

export interface RecordedMacro {
  id: string
  name: string
  description: string
  /** Stored on this computer for all documents, or in one document. */
  scope: 'all' | 'doc'
  shortcut: string // '' or as `shortcutOf` gives it
  steps: MacroStep[]
}

/** A macro whose recording is still to come. */
export type MacroDraft = Omit<RecordedMacro, 'steps'>

export const validMacroName = (name: string): boolean => /^\p{L}[\p{L}\p{N}_]{0,79}$/u.test(name)

const nth = that<number>(value => Number.isInteger(value) && (value as number) > 0)

const step = ofKind<MacroStep>({
  text: recordWith<TextStep>({ kind: among('text'), text: word }, { kind: NEEDED, text: NEEDED }),
  key: recordWith<KeyStep>(
    { kind: among('key'), key: word, ctrl: flag, shift: flag, alt: flag },
    { kind: NEEDED, key: NEEDED, ctrl: false, shift: false, alt: false },
  ),
  click: recordWith<ClickStep>(
    { kind: among('click'), tab: text, label: word, menu: yes, nth },
    { kind: NEEDED, label: NEEDED, tab: '' },
  ),
  field: recordWith<FieldStep>(
    { kind: among('field'), tab: text, label: word, value: text, nth },
    { kind: NEEDED, label: NEEDED, value: NEEDED, tab: '' },
  ),
})

const macro = recordWith<Omit<RecordedMacro, 'scope'>>(
  { id: word, name: word, description: text, shortcut: text, steps: listOf(step) },
  { id: NEEDED, name: NEEDED, description: '', shortcut: '', steps: [] },
)

/** Drops macros without an id or a name, and steps that cannot be played. */
export const cleanMacros = (value: unknown, scope: RecordedMacro['scope']): RecordedMacro[] =>
  (listOf(macro)(value) ?? []).map(sound => ({ ...sound, scope }))

/** One line, in the interface's language. */
export function describeStep(step: MacroStep): string {
  if (step.kind === 'text') return trWith('كتابة: «{0}»', step.text)
  if (step.kind === 'key') {
    const chord = [step.ctrl && 'Ctrl', step.alt && 'Alt', step.shift && 'Shift', step.key]
    return trWith('مفتاح: {0}', chord.filter(Boolean).join('+'))
  }
  const pressed = tr(step.label) + (step.tab && ` (${tr(step.tab)})`)
  return trWith(step.kind === 'field' || step.menu ? 'اختيار: {0}' : 'زر: {0}', pressed)
}
