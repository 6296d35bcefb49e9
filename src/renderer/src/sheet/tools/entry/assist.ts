// Aids while a cell is typed into: the rest of a text that its column has already, and names and arguments in formulas.

import { FUNCTION_INFO, FUNCTION_NAMES } from '../../calc'
import { type SheetController, toolState } from '../../commands'
import { namesOf } from '../../model/names'
import { readTyped } from '../../model/text/entry'
import { calledFunction, entriesAround, formulaWord } from '../../model/typing'
import type { Workbook } from '../../model/workbook'

const MOST_ITEMS = 12

/** `off`: Escape has hidden the list. `index`: its chosen line. */
export const assistState = toolState(() => ({ off: false, index: 0 }))

/** The column's entries, gathered once for each edit. */
const column = toolState<{ of: string; entries: string[] }>(() => ({ of: '', entries: [] }))

/** Each name once, without the sheet that it belongs to. */
export const definedNames = (book: Workbook): string[] =>
  [...new Set(Object.keys(namesOf(book)).map(key => key.split('@')[0]))].sort()

/** The text with the rest of the one entry of the column that begins with it; null when there is not just one. */
export function completeEntry(ctl: SheetController, text: string, caret: number): string | null {
  if (!text.trim() || text.startsWith('=') || caret < text.length) return null
  // Under the heading "18 to 40", 18 is a number.
  if (typeof readTyped(text)?.value === 'number') return null
  const { r, c } = ctl.editing.edit?.sel.active ?? ctl.sel.active
  const of = `${ctl.version} ${ctl.sheet.id} ${r} ${c}`
  if (column.get(ctl).of !== of) column.set(ctl, { of, entries: entriesAround(ctl.sheet, ctl.calc, r, c) })
  const start = text.toLowerCase()
  const found = column.get(ctl).entries.filter(entry => entry.toLowerCase().startsWith(start))
  // A text that stands in the column as it is may be all that the user means.
  if (found.length !== 1 || found[0].length <= text.length) return null
  const rest = found[0].slice(text.length)
  // Number 3 in a street is whole, though somebody lives at number 39.
  if (/\p{N}$/u.test(text) && /^\p{N}/u.test(rest)) return null
  return text + rest
}

/** Functions, defined names and tables that begin with the word at the caret. */
export function suggestions(ctl: SheetController): string[] {
  const { edit } = ctl.editing
  const typed = edit && !edit.point && !assistState.get(ctl).off && formulaWord(edit.text, edit.caret)
  if (!typed) return []
  const word = typed.word.toUpperCase()
  const tables = [...(ctl.sheet.peek('tables')?.values() ?? [])].map(table => table.name)
  const names = [...FUNCTION_NAMES, ...definedNames(ctl.book), ...tables]
  const matching = names.filter(name => name.toUpperCase().startsWith(word) && name.toUpperCase() !== word)
  return [...new Set(matching)].sort().slice(0, MOST_ITEMS)
}

export function acceptAssist(ctl: SheetController, name: string): void {
  const { edit } = ctl.editing
  const typed = edit && formulaWord(edit.text, edit.caret)
  if (!typed) return
  assistState.set(ctl, { index: 0 })
  ctl.editing.replace(
    { start: typed.start, end: edit.caret },
    FUNCTION_NAMES.includes(name) ? `${name}(` : name,
  )
}

/** The function whose arguments are being typed: its name, its argument list, and the argument at the caret. */
export function argumentTip({
  editing: { edit },
}: SheetController): { name: string; list: string; arg: number } | null {
  const call = edit?.text.startsWith('=') && calledFunction(edit.text, edit.caret)
  return call && Object.hasOwn(FUNCTION_INFO, call.name)
    ? { ...call, list: FUNCTION_INFO[call.name][0] }
    : null
}
