// Defined names: what they are called, where they are kept and which one a formula means.

import { rewriteFormulas } from './positions'
import type { NameDef } from './records'
import { renameNameIn } from './references'
import { setPropStep } from './undo/propSteps'
import type { Sheet, Workbook } from './workbook'

// Without the Arabic comma and semicolon, which separate arguments.
const NAME = /^(?!.*[،؛])[A-Za-z_\\\u0600-\u06FF][A-Za-z0-9_.\u0600-\u06FF]{0,254}$/
/** A cell's address, its R1C1 forms and the two truth values. */
const TAKEN = /^(?:[A-Z]{1,3}\d{1,7}|R\d*C\d*|TRUE|FALSE)$/i

export function validName(name: string): boolean {
  return NAME.test(name) && !TAKEN.test(name)
}

/** The names by key; a key is the name, or the name, "@" and the id of the sheet that it belongs to. */
export function namesOf(book: Workbook): Record<string, NameDef> {
  return book.prop('names') ?? {}
}

export function nameKey(name: string, scope?: string): string {
  return scope ? `${name}@${scope}` : name
}

/** The keys that mean this name in this scope: formulas ignore the case of names, keys do not. */
export function storedKeys(names: Record<string, NameDef>, name: string, scope?: string): string[] {
  const wanted = nameKey(name, scope).toLowerCase()
  return Object.keys(names).filter(key => key.toLowerCase() === wanted)
}

export const nameOfKey = (key: string): string => key.split('@', 1)[0]

/** One step of undo. */
export function setNames(book: Workbook, next: Record<string, NameDef>): void {
  setPropStep(book, 'names', next)
}

/** Seen from a sheet: a name of that sheet before one of the workbook, and never one of another sheet. */
export function findName(
  book: Workbook,
  name: string,
  sheetId: string,
): (NameDef & { key: string; name: string }) | null {
  const wanted = name.toLowerCase()
  let found: (NameDef & { key: string; name: string }) | null = null
  for (const [k, def] of Object.entries(namesOf(book))) {
    const own = k.split('@', 1)[0]
    if (own.toLowerCase() !== wanted) continue
    if (def.scope === sheetId) return { ...def, key: k, name: own }
    if (!def.scope) found = { ...def, key: k, name: own }
  }
  return found
}

/** Gives the name under `key` another one, with all that uses it, as one step; `next` are all names as they are then. */
export function renameName(book: Workbook, key: string, to: string, next: Record<string, NameDef>): void {
  const name = nameOfKey(key)
  const users = new Set(
    [null, ...book.sheets()].filter(sheet => findName(book, name, sheet?.id ?? '')?.key === key),
  )
  const isMeant = (here: Sheet | null, other: string | null) =>
    users.has(other === null ? here : book.sheetByName(other))
  book.transact(() => {
    setNames(book, next)
    rewriteFormulas(book, (formula, here) => renameNameIn(formula, name, to, other => isMeant(here, other)))
  })
}
