// The Page Layout view: the sheet as a column of printed pages, of which only those in sight are drawn.

import { useEffectEvent, useLayoutEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { loadedWorld, onWorldLoaded } from '../../../drawing/charts'
import { cellRange, type SheetController, span, useController, useWatch } from '../../commands'
import { layoutOf } from '../../model/layout'
import { type PageSplit, pageCount, pageOfCell, pagesOf } from '../../model/pages'
import { paperOf } from '../../model/paper'
import type { CellPosition } from '../../model/records'
import { boxesOf, type PrintJob, planOf, printJob } from '../../print'
import { Paper } from './Paper'
import { RULER_HEIGHT, Ruler, rulerState } from './ruler'
import './pageView.css'

/**
 * Turns the sheet into a print job, works out the height of one page with its surroundings, and
 * from that and the scroll position finds which pages to render. `sight` holds the last measured
 * scroll position and height; `look` refreshes it after a scroll, a resize, a reveal or a change
 * of zoom. Positions are reckoned in a column of full height and converted by `stride` where the
 * scrolling box has to be shorter.
 */
const GAP = 20 // px around a page
/** Browsers end a scrolling box somewhere past this; a longer column scrolls in larger steps. */
const MOST_HEIGHT = 8_000_000

/** An empty sheet shows one page to begin on. */
const firstPage = ({ sheet }: SheetController): PageSplit => ({
  area: { top: 0, left: 0, bottom: 29, right: 9 },
  rows: [0],
  cols: [0],
  manualRows: [],
  manualCols: [],
  scale: 1,
  layout: layoutOf(sheet),
})

/**
 * The gridlines of the job are replaced by the sheet's own field, so the view follows what the
 * sheet shows and not its print setting. A missing field counts as shown; only false hides them.
 */
function jobOf(ctl: SheetController): PrintJob {
  const { sheet, calc, screen } = ctl
  const job = printJob(sheet, calc, pagesOf(sheet, calc) ?? firstPage(ctl), screen.title())
  return { ...job, gridlines: sheet.field('gridlines') !== false }
}

export function PageLayoutView() {
  const ctl = useController()
  const shown = useWatch(({ sheet, version, screen }) => ({ sheet, version, title: screen.title() }))
  const { zoom, revealing, hasRuler } = useWatch(({ state, revealing }) => ({
    zoom: state.zoom,
    revealing,
    hasRuler: rulerState.get(ctl).shown,
  }))
  const world = useSyncExternalStore(onWorldLoaded, loadedWorld)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `shown` and `world` say when the pages read differently
  const job = useMemo(() => jobOf(ctl), [ctl, shown, world])
  const scroller = useRef<HTMLDivElement>(null)
  const [sight, setSight] = useState({ top: 0, height: 0 })
  const look = () => setSight({ top: scroller.current!.scrollTop, height: scroller.current!.clientHeight })

  const paper = paperOf(job.setup)
  const count = pageCount(job.pages)
  const above = GAP + (hasRuler ? RULER_HEIGHT : 0)
  // The distance from one page to the next. With the ruler shown, a paper 1000 px high at zoom 0.5
  // gives (20 + 24 + 1000) * 0.5 = 522.
  const step = (above + paper.h) * zoom
  const whole = count * step + GAP * zoom
  const height = Math.min(whole, MOST_HEIGHT)
  // Taking the visible height from both numbers makes the ends agree: the furthest scroll of the
  // box falls on the end of the whole column. A column of 16,000,000 px in a box of 8,000,000 has
  // a stride of about 2.
  const stride = whole > height ? (whole - sight.height) / (height - sight.height) : 1
  // `top` is the place in the whole column, `sight.top` that in the scrolling box. Pages are drawn
  // shifted by the difference, which is 0 while the stride is 1.
  const top = sight.top * stride

  const reveal = useEffectEvent(({ r, c }: CellPosition) => {
    const index = pageOfCell(job.pages, r, c)
    // A cell that is on no page has no box, and the view then stays where it is.
    const [box] = index < 0 ? [] : boxesOf(planOf(job, index), cellRange({ r, c }))
    const element = scroller.current
    if (!box || !element) return
    const y = index * step + (above + box.y) * zoom
    // A column narrower than the scroller is reckoned as centred, so half of the spare width is
    // added; a wider one starts at 0.
    const x = Math.max(0, (element.clientWidth - (paper.w + 2 * GAP) * zoom) / 2) + (GAP + box.x) * zoom
    // The scroll position is taken into the whole column for the comparison and divided back
    // afterwards.
    element.scrollTop = nearest(element.scrollTop * stride, element.clientHeight, y, box.h * zoom) / stride
    element.scrollLeft = nearest(element.scrollLeft, element.clientWidth, x, box.w * zoom)
    look()
  })
  useLayoutEffect(() => {
    if (revealing) reveal(revealing)
  }, [revealing])

  const onResize = useEffectEvent(look)
  // The first call measures before the browser paints, since `sight` starts with a height of 0.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => onResize())
    observer.observe(scroller.current!)
    onResize()
    return () => observer.disconnect()
  }, [])

  // Another zoom or paper keeps the same page in sight.
  const lastStep = useRef(step)
  // A scroll of 1044 at a step of 522 becomes 2088 at a step of 1044, the top of the same page. In
  // a shortened column the stride itself grows with the step, so the same scroll position already
  // stands for about the same page.
  const keepPlace = useEffectEvent((ratio: number) => {
    if (stride === 1) scroller.current!.scrollTop = sight.top * ratio
    look()
  })
  useLayoutEffect(() => {
    if (step !== lastStep.current) keepPlace(step / lastStep.current)
    lastStep.current = step
  }, [step])

  // From the page at the upper edge to the one at the lower edge, but not past the last. With a
  // step of 522, a top of 600 and a height of 900, these are the indexes 1 and 2.
  const inSight = span(Math.floor(top / step), Math.min(count - 1, Math.floor((top + sight.height) / step)))
  return (
    <div className="page-view" ref={scroller} onScroll={look} data-pages={count}>
      <div style={{ height, width: (paper.w + 2 * GAP) * zoom }}>
        {inSight.map(index => (
          <section
            key={`${shown.sheet.id} ${index}`}
            data-page={index + 1}
            style={{
              top: sight.top - top + index * step + GAP * zoom,
              left: GAP * zoom,
              width: paper.w,
              scale: zoom,
            }}
          >
            {hasRuler && <Ruler width={paper.w} rtl={job.rtl} />}
            <Paper job={job} index={index} />
          </section>
        ))}
      </div>
    </div>
  )
}

/** The scroll position next to this one at which the stretch is in sight. */
const nearest = (now: number, room: number, at: number, size: number) =>
  Math.min(at - GAP, Math.max(now, at + size + GAP - room))
