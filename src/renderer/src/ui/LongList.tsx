// Long lists of rows whose heights differ: a row is drawn when it comes near the view.

import { type ReactNode, useRef } from 'react'
import { useNearSight } from './useNearSight'

const MARGIN = 600 // px
const ROWS_AT_ONCE = 20

interface NearProps {
  height: number // px, until it is drawn
  /** Draws it wherever it stands. */
  now?: boolean
  children: () => ReactNode
}

export function Near({ height, now, children }: NearProps) {
  const box = useRef<HTMLDivElement>(null)
  const isDrawn = useNearSight(box, MARGIN, now) || now
  return (
    <div ref={box} style={isDrawn ? undefined : { height }}>
      {isDrawn && children()}
    </div>
  )
}

interface LongListProps<Item> {
  items: readonly Item[]
  rowHeight: number // px, roughly
  children: (item: Item, index: number) => ReactNode
}

/** For rows without a state of their own. */
export function LongList<Item>({ items, rowHeight, children }: LongListProps<Item>) {
  const parts: ReactNode[] = []
  for (let start = 0; start < items.length; start += ROWS_AT_ONCE) {
    const rows = items.slice(start, start + ROWS_AT_ONCE)
    parts.push(
      <Near key={start} height={rows.length * rowHeight} now={!start}>
        {() => rows.map((item, i) => children(item, start + i))}
      </Near>,
    )
  }
  return parts
}
