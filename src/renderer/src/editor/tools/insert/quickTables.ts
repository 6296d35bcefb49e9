// Tables made from rows of texts, and the ready ones, whose texts are in the interface's language.

import { tr } from '../../../i18n'
import type { NodeJson } from '../../schema'

/**
 * Builds table nodes as plain JSON from rows of texts, for the ready tables below and for callers
 * with rows of their own. An empty text gives a paragraph without content, because ProseMirror
 * allows no empty text node. The texts of ready tables are translated when the table is made, and
 * empty cells are passed over.
 */
export function makeTable(rows: readonly (readonly string[])[], header: boolean): NodeJson {
  const cell = (text: string, row: number): NodeJson => ({
    type: header && !row ? 'tableHeader' : 'tableCell',
    content: [{ type: 'paragraph', ...(text && { content: [{ type: 'text', text }] }) }],
  })
  return {
    type: 'table',
    content: rows.map((texts, row) => ({ type: 'tableRow', content: texts.map(text => cell(text, row)) })),
  }
}

const readyTable = (rows: readonly (readonly string[])[]) =>
  makeTable(
    rows.map(texts => texts.map(text => text && tr(text))),
    true,
  )

const empty = (count: number) => new Array<string>(count).fill('')

/** The weeks of a month, from Sunday. */
export function monthTable(today = new Date()): NodeJson {
  const [year, month] = [today.getFullYear(), today.getMonth()]
  // Day 0 of the next month is the last day of this one: for February 2024 it is the 29th, so the
  // texts run from 1 to 29.
  const days = Array.from({ length: new Date(year, month + 1, 0).getDate() }, (_, day) => String(day + 1))
  const cells = [...empty(new Date(year, month, 1).getDay()), ...days]
  // A month of 31 days that begins on a Wednesday has 3 empty cells in front, 34 in all, which
  // makes 5 weeks. The last one is filled up with empty texts.
  const weeks = Array.from({ length: Math.ceil(cells.length / 7) }, (_, week) =>
    empty(7).map((_, day) => cells[7 * week + day] ?? ''),
  )
  return readyTable([['أحد', 'إثنين', 'ثلاثاء', 'أربعاء', 'خميس', 'جمعة', 'سبت'], ...weeks])
}

const PRICES = [
  ['الصنف', 'الكمية', 'السعر', 'المجموع'],
  empty(4),
  empty(4),
  empty(4),
  ['الإجمالي', ...empty(3)],
]

const SCHEDULE = [
  ['الوقت', 'الأحد', 'الإثنين', 'الثلاثاء', 'الأربعاء', 'الخميس'],
  ...['9:00', '10:00', '11:00', '12:00'].map(time => [time, ...empty(5)]),
]

export const QUICK_TABLES = [
  { label: 'جدول سريع: تقويم الشهر', make: () => monthTable() },
  { label: 'جدول سريع: قائمة أسعار', make: () => readyTable(PRICES) },
  { label: 'جدول سريع: برنامج أسبوعي', make: () => readyTable(SCHEDULE) },
]
