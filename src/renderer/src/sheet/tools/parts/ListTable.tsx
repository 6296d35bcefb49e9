// A table of one-line rows under a fixed head, of which only the rows in view are drawn.

import type { HTMLAttributes, ReactNode } from 'react'
import { trAs } from '../../../i18n'
import { VirtualList } from '../../../ui'
import { formulaText } from './formulaText'

export interface ListColumn {
  label: string
  en?: string
  /** A track of a CSS grid. */
  width: string
}

interface ListTableProps<Item> {
  /** As it is shown. */
  label: string
  columns: readonly ListColumn[]
  items: readonly Item[]
  /** Its greatest height. */
  rows: number
  /** One for each column. */
  cells: (item: Item) => readonly ReactNode[]
  rowProps?: (item: Item) => HTMLAttributes<HTMLDivElement>
  /** Stands under the head in place of the rows. */
  empty?: ReactNode
}

const ROW_HEIGHT = 30

export function ListTable<Item>({
  label,
  columns,
  items,
  rows,
  cells,
  rowProps,
  empty,
}: ListTableProps<Item>) {
  const style = { gridTemplateColumns: columns.map(({ width }) => width).join(' ') }
  return (
    <div className="list-table" role="table" aria-label={label}>
      <div role="row" style={style}>
        {columns.map(column => (
          <span key={column.label} role="columnheader" data-en={column.en}>
            {trAs(column.label, column.en)}
          </span>
        ))}
      </div>
      <VirtualList
        role="rowgroup"
        style={{ maxHeight: rows * ROW_HEIGHT }}
        count={items.length}
        rowHeight={ROW_HEIGHT}
      >
        {index => (
          <div role="row" translate="no" style={style} {...rowProps?.(items[index])}>
            {cells(items[index]).map((cell, i) => (
              <span key={columns[i].label} role="cell">
                {cell}
              </span>
            ))}
          </div>
        )}
      </VirtualList>
      {empty && <p className="hint">{empty}</p>}
    </div>
  )
}

/** A text of the user's own in a cell; the whole of it shows as a tip. */
export const ownText = (text: string, dir: 'ltr' | 'auto' = 'auto') => (
  <bdi dir={dir} title={text}>
    {dir === 'ltr' ? formulaText(text) : text}
  </bdi>
)
