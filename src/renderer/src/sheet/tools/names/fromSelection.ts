// Create from Selection: a name for each column or row of the selection, from the labels along one of its edges.

import { trWith } from '../../../i18n'
import { isError, toText } from '../../calc'
import { askAbout, clippedRange, type SheetController, span } from '../../commands'
import { absRef } from '../../model/address'
import { findTable } from '../../model/lists/tables'
import { namesOf, setNames, validName } from '../../model/names'
import type { CellPosition, CellRange, CellValue, NameDef } from '../../model/records'

interface Edge {
  label: string
  /** Each label's cell with the cells that it names. */
  lines: (range: CellRange) => [CellPosition, CellRange][]
}

const columns = ({ left, right }: CellRange, r: number, top: number, bottom: number) =>
  span(left, right).map((c): [CellPosition, CellRange] => [
    { r, c },
    { top, bottom, left: c, right: c },
  ])

const rows = ({ top, bottom }: CellRange, c: number, left: number, right: number) =>
  span(top, bottom).map((r): [CellPosition, CellRange] => [
    { r, c },
    { top: r, bottom: r, left, right },
  ])

const EDGES: Readonly<Record<string, Edge>> = {
  top: { label: 'الصف العلوي', lines: all => columns(all, all.top, all.top + 1, all.bottom) },
  left: { label: 'العمود الأيسر', lines: all => rows(all, all.left, all.left + 1, all.right) },
  bottom: { label: 'الصف السفلي', lines: all => columns(all, all.bottom, all.top, all.bottom - 1) },
  right: { label: 'العمود الأيمن', lines: all => rows(all, all.right, all.left, all.right - 1) },
}

/** On a right-to-left sheet the first column is the one at the right. */
const MIRRORED: Readonly<Record<string, string>> = { left: 'right', right: 'left' }

function nameFrom(label: CellValue): string {
  if (isError(label)) return ''
  return toText(label)
    .trim()
    .replace(/\s+/g, '_')
    .replace(/[^A-Za-z0-9_.\u0600-\u06FF]/g, '')
}

export async function createFromSelection(ctl: SheetController): Promise<void> {
  const { book, sheet, calc } = ctl
  const selected = clippedRange(ctl)
  const hasTitles = span(selected.left, selected.right).every(
    c => typeof calc.value(sheet, selected.top, c) === 'string',
  )
  const options = Object.keys(EDGES).map(value => ({
    value,
    label: EDGES[(sheet.field('rtl') && MIRRORED[value]) || value].label,
  }))
  const question = ctl.dialogs.form('إنشاء أسماء من التحديد', [
    { name: 'edge', label: 'إنشاء الأسماء من القيم الموجودة في', value: hasTitles ? 'top' : 'left', options },
  ])
  const asked = await askAbout(ctl, [selected], question)
  if (!asked) return
  const range = asked.now[0]!

  // By their small letters: to formulas "RATE" and "Rate" are one name.
  const made = new Map<string, [string, NameDef]>()
  let count = 0
  for (const [{ r, c }, cells] of EDGES[asked.answer.edge].lines(range)) {
    const name = nameFrom(calc.value(sheet, r, c))
    // To formulas a name hides the table that is called the same.
    if (!validName(name) || findTable(book, name) || cells.top > cells.bottom || cells.left > cells.right)
      continue
    made.set(name.toLowerCase(), [name, { ref: absRef(sheet.name, cells) }])
    count++
  }
  const kept = Object.entries(namesOf(book)).filter(([key]) => !made.has(key.toLowerCase()))
  ctl.apply('cells', () => setNames(book, Object.fromEntries([...kept, ...made.values()])))
  ctl.toast(trWith('تم إنشاء {0} اسمًا', count))
}
