// An open list of which one entry is chosen, by pointer or by the arrow keys.

import { type CSSProperties, type KeyboardEvent, type ReactNode, useId } from 'react'
import { trAs } from '../../../i18n'
import { VirtualList } from '../../../ui'
import { entryAfterKey } from './listKeys'

export interface ListEntry<Value> {
  value: Value
  /** As it is shown, so translated already. */
  text: ReactNode
  style?: CSSProperties
}

interface ListBoxProps<Value> {
  label: string
  en?: string
  entries: readonly ListEntry<Value>[]
  value: Value
  /** Its height. */
  rows: number
  /** Of every entry; each has that of its own text when absent. */
  dir?: 'ltr'
  onChange: (value: Value) => void
  /** A double press. */
  onOpen?: (value: Value) => void
}

const ROW_HEIGHT = 26

export function ListBox<Value>({
  label,
  en,
  entries,
  value,
  rows,
  dir,
  onChange,
  onOpen,
}: ListBoxProps<Value>) {
  const id = useId()
  const current = entries.findIndex(entry => entry.value === value)

  const onKeyDown = (event: KeyboardEvent) => {
    // The space bar chooses what a press would, even if it is chosen already.
    const next = event.key === ' ' ? current : entryAfterKey(event.key, current, entries.length, rows)
    if (next === null || next < 0) return
    event.preventDefault()
    onChange(entries[next].value)
  }

  return (
    <VirtualList
      className="list-box"
      role="listbox"
      aria-label={trAs(label, en)}
      aria-activedescendant={current < 0 ? undefined : `${id}-${current}`}
      tabIndex={0}
      style={{ height: rows * ROW_HEIGHT + 2 }}
      count={entries.length}
      rowHeight={ROW_HEIGHT}
      current={current}
      onKeyDown={onKeyDown}
    >
      {index => (
        <div
          id={`${id}-${index}`}
          role="option"
          aria-selected={index === current}
          translate="no"
          style={entries[index].style}
          onClick={() => onChange(entries[index].value)}
          onDoubleClick={() => onOpen?.(entries[index].value)}
        >
          <bdi dir={dir ?? 'auto'}>{entries[index].text}</bdi>
        </div>
      )}
    </VirtualList>
  )
}
