// The stack: a sheet's floating objects from the lowest to the highest, and how they are written.

import { newId } from '../model/ids'
import type { SheetObject } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { cleanObject } from './clean'

export type StackEntry = readonly [id: string, object: SheetObject]

const cleaned = new WeakMap<SheetObject, SheetObject | null>()

/** Another device may have sent anything. The same record gives the same answer. */
export function objectOf(sheet: Sheet, id: string): SheetObject | null {
  const stored = sheet.peek('objects')?.get(id)
  if (!stored || typeof stored !== 'object') return null
  if (!cleaned.has(stored)) cleaned.set(stored, cleanObject(stored) ?? null)
  return cleaned.get(stored)!
}

/** Objects of one level keep the order in which they are stored. */
export const stackOf = (sheet: Sheet): StackEntry[] =>
  [...(sheet.peek('objects')?.keys() ?? [])]
    .map(id => [id, objectOf(sheet, id)] as const)
    .filter((entry): entry is StackEntry => !!entry[1])
    .sort(([, a], [, b]) => (a.z ?? 0) - (b.z ?? 0))

export const isShown = (object: SheetObject, sheet: Sheet): boolean =>
  !object.hidden && !(object.kind === 'ink' && sheet.field('inkHidden'))

export const shownObjects = (sheet: Sheet): StackEntry[] =>
  stackOf(sheet).filter(([, object]) => isShown(object, sheet))

/** Puts it on top of the others, and gives its id. */
export function addObject(book: Workbook, sheet: Sheet, object: SheetObject, id = newId()): string {
  const z = Math.max(0, stackOf(sheet).at(-1)?.[1].z ?? 0) + 1
  book.transact(() => sheet.objects.set(id, { ...object, z }))
  return id
}

const isSame = (a: unknown, b: unknown) =>
  a === b || (typeof a === 'object' && JSON.stringify(a) === JSON.stringify(b))

/**
 * Lays fields over objects, in one transaction; a field given as nothing is removed. A record is sent whole, its
 * picture included, so those that stay the same are not written.
 */
export function changeObjects(
  book: Workbook,
  sheet: Sheet,
  changes: Iterable<readonly [id: string, fields: Partial<SheetObject>]>,
): void {
  book.transact(() => {
    for (const [id, fields] of changes) {
      const old = sheet.peek('objects')?.get(id)
      const names = Object.keys(fields) as (keyof SheetObject)[]
      if (!old || names.every(name => isSame(old[name], fields[name]))) continue
      const next = { ...old, ...fields }
      for (const name of names) if (next[name] === undefined) delete next[name]
      sheet.objects.set(id, next)
    }
  })
}

export function deleteObjects(book: Workbook, sheet: Sheet, ids: readonly string[]): void {
  book.transact(() => {
    for (const id of ids) sheet.peek('objects')?.delete(id)
  })
}
