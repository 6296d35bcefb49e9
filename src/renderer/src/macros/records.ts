// Recorded macros: lists of what the user typed and pressed. Nothing in them is ever evaluated.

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

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

function cleanStep(value: unknown): MacroStep[] {
  const { kind, text, key, ctrl, shift, alt, tab, label, menu, nth, value: entry } = Object(value)
  if (kind === 'text' && textOf(text)) return [{ kind, text }]
  if (kind === 'key' && textOf(key))
    return [{ kind, key, ctrl: ctrl === true, shift: shift === true, alt: alt === true }]
  if (!textOf(label)) return []
  const isLater = Number.isInteger(nth) && nth > 0
  if (kind === 'field' && typeof entry === 'string')
    return [{ kind, tab: textOf(tab), label, value: entry, ...(isLater && { nth }) }]
  if (kind !== 'click') return []
  return [{ kind, tab: textOf(tab), label, ...(menu === true && { menu }), ...(isLater && { nth }) }]
}

/** Drops macros without an id or a name, and steps that cannot be played. */
export function cleanMacros(value: unknown, scope: RecordedMacro['scope']): RecordedMacro[] {
  if (!Array.isArray(value)) return []
  return value
    .filter(item => textOf(item?.id) && textOf(item.name))
    .map(({ id, name, description, shortcut, steps }) => ({
      id,
      name,
      description: textOf(description),
      scope,
      shortcut: textOf(shortcut),
      steps: Array.isArray(steps) ? steps.flatMap(cleanStep) : [],
    }))
}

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
