// Define Name: the form that makes or changes one defined name.

import { IS_GONE } from '../../../ui'
import { clippedRange, type SheetController } from '../../commands'
import { absRef } from '../../model/address'
import { findTable } from '../../model/lists/tables'
import { nameKey, nameOfKey, namesOf, renameName, setNames, storedKeys, validName } from '../../model/names'
import { sameValue } from '../../model/plain'
import type { NameDef } from '../../model/records'
import { countedFrom, countsFromCell, rewriteRefs } from '../../model/references'
import { cellPick } from '../picking'

/** A name means the same cells wherever it is used, in other programs too; one that doesn't (`counts`) stays so. */
function fixedRefs(formula: string, sheetName: string, counts: boolean): string {
  let isFixed = true
  const fixed = rewriteRefs(formula, reference => {
    const { context = [], range } = reference
    // A reference is complete when all four sides are anchored, or when the name is meant to count
    // from the cell and so needs no anchors.
    const hasAll = counts || (range.$top && range.$left && range.$bottom && range.$right)
    if (context.length && hasAll) return reference
    isFixed = false
    // With the sheet Data, A1:B2 becomes Data!$A$1:$B$2, or Data!A1:B2 when `counts` is set. A
    // sheet that was already written is kept.
    const all = counts ? range : { ...range, $top: true, $left: true, $bottom: true, $right: true }
    return { ...reference, context: context.length ? context : [sheetName], range: all }
  })
  // When no reference had to change, the text is returned just as it was typed, not as rewriteRefs
  // put it together.
  return isFixed ? formula : fixed
}

/**
 * `key` is where the entry is stored, made of name and scope; `name` is the part that people read.
 */
export type NameEntry = NameDef & { key: string; name: string }

type Names = Readonly<Record<string, NameDef>>

/** The key by which a name of `before` is known now, also where others have renamed it; undefined when it is gone. */
function keyNow(before: Names, key: string, now: Names): string | undefined {
  if (Object.hasOwn(now, key)) return key
  // A renamed entry is a key that `before` did not have, with the same reference. If Rate is gone
  // and a new Tax refers to the same cells, Tax is taken to be it.
  const isRenamed = (other: string) =>
    !Object.hasOwn(before, other) && sameValue(now[other].ref, before[key]?.ref)
  return Object.keys(now).find(isRenamed)
}

/** True when a name was stored. A new one refers to the selection. */
export async function defineName(ctl: SheetController, edited?: NameEntry): Promise<boolean> {
  const { book, dialogs } = ctl
  // Taken before the form opens, so that picking cells while it is open does not change the
  // default.
  const selection = absRef(ctl.sheet.name, clippedRange(ctl))
  const scopes = [
    { value: '', label: 'المصنف', en: 'Workbook' },
    ...book.sheets().map(({ id, name }) => ({ value: id, label: name, own: true })),
  ]
  // Read once, before waiting: the reference is shown as counted from this cell and has to be
  // counted back from the same one, wherever the active cell is by then.
  const { r, c } = ctl.sel.active
  const before = namesOf(book)
  const shown = edited && countedFrom(edited.ref, r, c)
  // A scope that is not among the sheets falls back to the whole workbook in the form.
  const startScope = scopes.find(({ value }) => value === edited?.scope)?.value
  // What the form starts with. `settled` compares the answer with it to tell which fields were
  // changed here.
  const seen = { name: edited?.name ?? '', scope: startScope ?? '', comment: edited?.comment ?? '' }
  const answer = await dialogs.form(edited ? 'تحرير الاسم' : 'اسم جديد', [
    { name: 'name', label: 'الاسم', value: seen.name },
    { name: 'scope', label: 'النطاق', en: 'Scope', value: seen.scope, options: scopes },
    { name: 'comment', label: 'تعليق', value: seen.comment },
    {
      name: 'ref',
      label: 'يشير إلى',
      dir: 'ltr',
      value: shown ?? selection,
      pick: cellPick(ctl, true),
    },
  ])
  if (!answer || ctl.closed) return false

  // Read again, as the names may have changed while the form was open. Building on `before` would
  // undo those changes.
  const names = namesOf(book)
  const oldKey = edited && keyNow(before, edited.key, names)
  if (edited && oldKey === undefined) {
    ctl.toast(IS_GONE)
    return false
  }
  const old = oldKey === undefined ? undefined : { ...names[oldKey], name: nameOfKey(oldKey) }
  /** What was not changed here stays as others have it by now. */
  const settled = (field: keyof typeof seen) =>
    (old && answer[field] === seen[field] ? (old[field] ?? '') : answer[field]).trim()
  const [name, scope, comment] = [settled('name'), settled('scope'), settled('comment')]
  // An emptied reference falls back to the cells that were selected when the form opened.
  const ref = answer.ref.trim() || selection
  if (!validName(name)) {
    await dialogs.info(
      'اسم غير صالح',
      'يبدأ الاسم بحرف أو شرطة سفلية، بلا مسافات، ولا يشبه عنوان خلية مثل A1.',
    )
    return false
  }
  const key = nameKey(name, scope)
  // The entry being changed is left out, so that it does not collide with itself and its old key
  // disappears when it is renamed or moved to another scope.
  const others = namesWithout(names, oldKey === undefined ? [] : [oldKey])
  // With the same key only the reference or comment can differ, so there is no clash to look for.
  if (key !== oldKey) {
    const isTaken = storedKeys(others, name, scope).length > 0
    // To formulas it would hide the table.
    if (isTaken || findTable(book, name)) {
      const words = isTaken ? 'يوجد اسم بهذا الاسم في نفس النطاق.' : 'يوجد جدول بهذا الاسم. اختر اسمًا آخر.'
      await dialogs.info('اسم مستخدم', words)
      return false
    }
  }
  const formula = ref.startsWith('=') ? ref : `=${ref}`
  const home = book.sheet(scope) ?? ctl.sheet
  // An untouched formula keeps the stored reference as it is by now. Otherwise sheet and anchors
  // are filled in, and counting by -r, -c takes back the shift with which the form showed it.
  // Scope and comment are left out when empty.
  const def = {
    ref:
      old && formula === shown
        ? old.ref
        : countedFrom(fixedRefs(formula, home.name, !!old && countsFromCell(old.ref)), -r, -c),
    ...(scope && { scope }),
    ...(comment && { comment }),
  }
  const next = { ...others, [key]: def }
  // A new name for an old entry goes through renameName, which also gets the old key; a change of
  // scope, reference or comment only stores the new set. `oldKey` is set whenever `old` is.
  ctl.apply('cells', () =>
    old && name !== old.name ? renameName(book, oldKey!, name, next) : setNames(book, next),
  )
  return true
}

/**
 * Returns a new record and leaves `names` as it was; keys that are not in it are passed over.
 */
export function namesWithout(
  names: Record<string, NameDef>,
  keys: readonly string[],
): Record<string, NameDef> {
  return Object.fromEntries(Object.entries(names).filter(([key]) => !keys.includes(key)))
}
