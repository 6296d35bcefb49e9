// What a slicer and a timeline share: the frame with its head, and the message in place of both.

import type { ComponentType, ReactNode, SyntheticEvent, WheelEvent } from 'react'
import { tr } from '../../../i18n'
import { IconButton } from '../../../ui'
import { type ObjectBodyProps, useWatch } from '../../commands'
import { tableOf } from './slicing'
import type { SlicedColumn, Slicing } from './useSlicing'

const keep = (event: SyntheticEvent) => event.stopPropagation()

/** For buttons: a press on them neither selects nor opens the object. */
export const OWN_PRESSES = { onPointerDown: keep, onDoubleClick: keep }

/** A list that has more than it shows takes the wheel from the grid. */
export function keepWheel(event: WheelEvent<HTMLElement>): void {
  const { scrollHeight, clientHeight, scrollWidth, clientWidth } = event.currentTarget
  if (!event.ctrlKey && (scrollHeight > clientHeight || scrollWidth > clientWidth)) keep(event)
}

export function SlicerMessage({ text }: { text: string }) {
  return <div className="slicer slicer-message">{tr(text)}</div>
}

export function onColumn(Control: ComponentType<SlicedColumn>) {
  return function ColumnControl({ object }: ObjectBodyProps) {
    const table = useWatch(({ sheet }) => tableOf(sheet, object))
    const { filter } = object
    if (!table || !filter) return <SlicerMessage text="الجدول غير موجود" />
    return <Control table={table} filter={filter} />
  }
}

interface FrameProps {
  slicing: Slicing
  onClear: () => void
  children: ReactNode
}

export function SlicerFrame({ slicing: { title, chosen }, onClear, children }: FrameProps) {
  return (
    <div className="slicer">
      <div className="slicer-head">
        <span dir="auto">{title}</span>
        <div {...OWN_PRESSES}>
          <IconButton
            icon="filter-clear"
            name={tr('مسح عامل التصفية')}
            title={tr('مسح عامل التصفية')}
            disabled={!chosen.length}
            onClick={onClear}
          />
        </div>
      </div>
      {children}
    </div>
  )
}
