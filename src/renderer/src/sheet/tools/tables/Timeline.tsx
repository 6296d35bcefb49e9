// A timeline: a button for each month that the dates of a table's column cover.

import { useMemo, useRef, type WheelEvent } from 'react'
import { keepWheel, OWN_PRESSES, SlicerFrame, SlicerMessage } from './SlicerFrame'
import { monthStrip, textsBetween, textsByMonth } from './slicing'
import { type SlicedColumn, useReading, useSlicing } from './useSlicing'

/**
 * Draws a scrolling strip of month buttons for a date column and turns clicks into filter picks.
 * textsByMonth groups the shown texts by month number, monthStrip fills the gaps between months,
 * and textsBetween turns a span of months back into the texts that are picked. The anchor outlives
 * renders without causing one.
 */
function monthNames(language: string): string[] {
  const format = new Intl.DateTimeFormat(language, { month: 'short', calendar: 'gregory' })
  return Array.from({ length: 12 }, (_, month) => format.format(new Date(2000, month, 1)))
}

/** Most wheels only turn up and down. */
function wheelAcross(event: WheelEvent<HTMLElement>): void {
  keepWheel(event)
  if (event.ctrlKey || event.shiftKey) return
  const strip = event.currentTarget
  // In a right-to-left strip scrollLeft runs from 0 downwards, so the wheel's movement is negated:
  // a deltaY of 100 scrolls by -100.
  strip.scrollLeft += strip.matches(':dir(rtl)') ? -event.deltaY : event.deltaY
}

export function Timeline(column: SlicedColumn) {
  const slicing = useSlicing(column)
  const { chosen, pick } = slicing
  const months = useReading(column, textsByMonth)
  const anchor = useRef<number | null>(null)
  const language = document.documentElement.lang || 'ar'
  const names = useMemo(() => monthNames(language), [language])
  const strip = useMemo(() => {
    const ticked = new Set(chosen)
    // One ticked text is enough to light a month; a gap month without texts stays off.
    const isOn = (month: number) =>
      ticked.size > 0 && [...(months?.get(month) ?? [])].some(text => ticked.has(text))
    return months ? monthStrip(months).map(month => ({ month, on: isOn(month) })) : []
  }, [months, chosen])
  // Stands after the hooks, which must run in the same order on each render. While the reading is
  // pending, the strip is merely empty.
  if (months && !months.size) return <SlicerMessage text="لا توجد تواريخ في هذا العمود" />

  // Click March, then Shift-click June, and March to June are picked; a Shift-click on January
  // next gives January to March, as the anchor stays. Without an anchor, Shift picks just the one
  // month.
  const choose = (month: number, extending: boolean) => {
    if (!extending) anchor.current = month
    if (months) pick(textsBetween(months, anchor.current ?? month, month))
  }
  const clear = () => {
    anchor.current = null
    pick([])
  }
  return (
    <SlicerFrame slicing={slicing} onClear={clear}>
      <div {...OWN_PRESSES} className="timeline-strip" translate="no" onWheel={wheelAcross}>
        {strip.map(({ month, on }, index) => {
          // March 2024 is 24290: divided by 12 it gives 2024, and the remainder 2 indexes the
          // names.
          const year = Math.floor(month / 12)
          const name = names[month - year * 12]
          return (
            <button
              key={month}
              type="button"
              title={`${name} ${year}`}
              aria-label={`${name} ${year}`}
              aria-pressed={on}
              onClick={event => choose(month, event.shiftKey)}
            >
              <b>{(index === 0 || month % 12 === 0) && year}</b>
              <span>{name}</span>
            </button>
          )
        })}
      </div>
    </SlicerFrame>
  )
}
