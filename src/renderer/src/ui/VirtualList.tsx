// A long list of rows of one height, of which only those in view are drawn.

import {
  type HTMLAttributes,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'

export interface VirtualListHandle {
  /** Scrolls as little as it takes to show the row. */
  reveal(index: number): void
  /** The element that scrolls. */
  readonly element: HTMLDivElement | null
}

interface VirtualListProps extends Omit<HTMLAttributes<HTMLDivElement>, 'children'> {
  count: number
  rowHeight: number // px
  /** A row that is kept in view whenever it becomes another one. */
  current?: number
  /** Rows drawn beyond each edge, so that Tab and fast scrolling find them there. */
  overscan?: number
  /** What makes a row the same one after the list has changed; its index when absent. */
  rowKey?: (index: number) => string | number
  children: (index: number) => ReactNode
  ref?: Ref<VirtualListHandle>
}

/** The owner gives it a height or a greatest height. */
export function VirtualList(props: VirtualListProps) {
  const { count, rowHeight, current, overscan = 4, rowKey, children, ref, style, onScroll, ...rest } = props
  const box = useRef<HTMLDivElement>(null)
  const [topRow, setTopRow] = useState(0)
  const [height, setHeight] = useState(0)

  useLayoutEffect(() => {
    const element = box.current
    if (!element) return
    setHeight(element.clientHeight)
    const observer = new ResizeObserver(() => setHeight(element.clientHeight))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  const reveal = (index: number) => {
    const element = box.current
    if (!element || index < 0) return
    const top = index * rowHeight
    element.scrollTop = Math.min(top, Math.max(element.scrollTop, top + rowHeight - element.clientHeight))
    setTopRow(Math.floor(element.scrollTop / rowHeight))
  }
  useImperativeHandle(ref, () => ({ reveal, element: box.current }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another row scrolls, not every drawing
  useLayoutEffect(() => reveal(current ?? -1), [current])

  const inView = Math.ceil(height / rowHeight) + 1
  // A list that has just become shorter is still scrolled to where it was.
  const start = Math.min(topRow, count - inView)
  const first = Math.max(0, start - overscan)
  const end = Math.min(count, Math.max(0, start) + inView + overscan)
  const rows: ReactNode[] = []
  for (let index = first; index < end; index++) {
    rows.push(
      <div
        key={rowKey ? rowKey(index) : index}
        role="presentation"
        style={{ position: 'absolute', insetInline: 0, top: index * rowHeight, height: rowHeight }}
      >
        {children(index)}
      </div>,
    )
  }

  return (
    <div
      {...rest}
      ref={box}
      style={{ overflowY: 'auto', ...style }}
      onScroll={event => {
        setTopRow(Math.floor(event.currentTarget.scrollTop / rowHeight))
        onScroll?.(event)
      }}
    >
      <div role="presentation" style={{ position: 'relative', height: count * rowHeight }}>
        {rows}
      </div>
    </div>
  )
}
