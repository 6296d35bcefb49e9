// A command: a value that ribbon, keys, menus and macros share.

import type { IconName } from '../../ui'
import type { EditorContext } from './types'

export interface Command {
  id: string // for lists and tests; recorded macros hold labels
  label: string // Arabic
  /** English, where the Arabic word has another meaning in the interface table. */
  en?: string
  icon?: IconName
  /** Chords such as "Ctrl+Shift+S", "Alt+ArrowUp" or "F12"; the first is the one that tooltips show. */
  keys?: readonly string[]
  /**
   * The keys work in the whole window, also in a box or a pane; or there, but not in a field that holds words of its
   * own. Otherwise only in the text.
   */
  everywhere?: boolean | 'but in fields'
  /** It works in an open footnote or endnote too, with the note's own editor. */
  inNotes?: boolean
  /** Absent: always. */
  allowed?: (context: EditorContext) => boolean
  /** Whether it is in force at the selection. Absent: the command has no such state. */
  active?: (context: EditorContext) => boolean
  run: (context: EditorContext) => unknown
}

export const isAllowed = (command: Command, context: EditorContext): boolean =>
  command.allowed?.(context) ?? true

/** Runs the command if it is allowed. The answer tells whether it was. */
export function runCommand(command: Command, context: EditorContext): boolean {
  if (!isAllowed(command, context)) return false
  const done = command.run(context)
  if (done instanceof Promise) done.catch(error => console.error(`[command ${command.id}]`, error))
  return true
}
