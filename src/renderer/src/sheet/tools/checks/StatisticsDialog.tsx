// The counts of the sheet shown and of the workbook.

import { type ReactNode, useMemo } from 'react'
import { tr, trAs } from '../../../i18n'
import { Modal } from '../../../ui'
import { type BookStats, bookStats, sheetStats } from '../../checks'
import { type Hosted, type HostedProps, useWatch } from '../../commands'
import './checks.css'

type Count = keyof BookStats

/**
 * The Record type demands a label for each field of BookStats, so a new count must be named here
 * even if neither list below shows it. Where a second text is given, trAs gets it as the English
 * wording.
 */
const LABELS: Record<Count, [label: string, en?: string]> = {
  sheets: ['أوراق'],
  end: ['نهاية الورقة'],
  cells: ['خلايا تحتوي على بيانات'],
  formulas: ['صيغ'],
  tables: ['جداول'],
  pivots: ['جداول PivotTable'],
  charts: ['مخططات'],
  objects: ['صور وأشكال'],
  comments: ['تعليقات'],
  notes: ['ملاحظات', 'Notes'],
}
/**
 * These lists set which rows appear and in what order. The number of sheets is missing here
 * because it says nothing about a single sheet.
 */
const OF_SHEET: Count[] = [
  'end',
  'cells',
  'formulas',
  'tables',
  'pivots',
  'charts',
  'objects',
  'comments',
  'notes',
]
/**
 * The end is left out, as it belongs to one sheet and has no sum over the workbook.
 */
const OF_BOOK: Count[] = ['sheets', 'cells', 'formulas', 'tables', 'charts', 'comments']

function Section({
  rows,
  stats,
  children,
}: {
  rows: Count[]
  /**
   * Partial, because the counts of a sheet need not have every field. A count that is missing
   * leaves its cell empty, while 0 is shown as 0.
   */
  stats: Partial<BookStats>
  children: ReactNode
}) {
  return (
    <tbody>
      <tr>
        <th colSpan={2} scope="rowgroup">
          {children}
        </th>
      </tr>
      {rows.map(name => (
        <tr key={name}>
          <th scope="row">{trAs(LABELS[name][0], LABELS[name][1])}</th>
          <td>{stats[name]?.toLocaleString('en')}</td>
        </tr>
      ))}
    </tbody>
  )
}

function StatisticsDialog({ onClose }: HostedProps<void>) {
  // The version is not displayed, but it has to be watched: an edit changes the book and the sheet
  // in place, so these two alone would not show that the counts are out of date.
  const shown = useWatch(({ book, sheet, version }) => ({ book, sheet, version }))
  // Both are counted during the render, not in slices as in the panes, so the memo matters: it
  // counts again only when `shown` is another object.
  const [ofSheet, ofBook] = useMemo(() => [sheetStats(shown.sheet), bookStats(shown.book)], [shown])
  return (
    <Modal title="إحصائيات المصنف" onClose={onClose}>
      <table className="book-statistics">
        <Section rows={OF_SHEET} stats={ofSheet}>
          {tr('الورقة الحالية')}: <bdi dir="auto">{shown.sheet.name}</bdi>
        </Section>
        <Section rows={OF_BOOK} stats={ofBook}>
          {tr('المصنف')}
        </Section>
      </table>
    </Modal>
  )
}

export const STATISTICS_DIALOG: Hosted = { slot: 'reviewDialog', View: StatisticsDialog }
