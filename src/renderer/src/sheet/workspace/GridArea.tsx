// The sheet's area: the main pane with its layers, the further panes of a split window, and a view that covers them.

import { type CSSProperties, useLayoutEffect, useMemo, useRef } from 'react'
import { type DragEnd, useDrag } from '../../lib/drag'
import type { ShownCell } from '../cellLook'
import { fitResults, type SheetController, useController, useWatch } from '../commands'
import { Grid, type GridGeometry, type GridHandle, type ScrollPosition } from '../grid'
import type { Sheet } from '../model/workbook'
import { SPLIT_BAR, type Split, splitState } from '../tools/display'
import { gridContent, gridEvents } from './gridProps'

/**
 * The main pane lies below and after the bands, and is the one that is there without a split.
 */
type PaneName = 'main' | 'topEnd' | 'bottomStart' | 'topStart'

/** The panes that take over a pane's horizontal and its vertical position. */
const PARTNERS: Record<PaneName, { x: PaneName; y: PaneName }> = {
  main: { x: 'topEnd', y: 'bottomStart' },
  topEnd: { x: 'main', y: 'topStart' },
  bottomStart: { x: 'topStart', y: 'main' },
  topStart: { x: 'bottomStart', y: 'topEnd' },
}

/** A band that is released narrower than this goes. */
const LEAST_BAND = 30

/**
 * A band of 0 adds no room for its bar, because `h && …` stays 0. With h = 100 and w = 0, the main
 * pane starts at 100 + `SPLIT_BAR` from the top and at 0 from the side, `topEnd` is 100 high, and
 * the two start panes get 0 for a place.
 */
function panePlaces({ h, w }: Split): [PaneName, CSSProperties][] {
  const top = h && h + SPLIT_BAR
  const start = w && w + SPLIT_BAR
  const places: [PaneName, CSSProperties | 0][] = [
    ['main', { top, insetInlineStart: start }],
    ['topEnd', h && { height: h, insetInlineStart: start }],
    ['bottomStart', w && { top, width: w }],
    ['topStart', h && w && { height: h, width: w }],
  ]
  // The place of the main pane is an object whatever the split, so it passes even when both bands
  // are 0.
  return places.filter((place): place is [PaneName, CSSProperties] => !!place[1])
}

export function GridArea() {
  const ctl = useController()
  const content = useWatch(gridContent)
  // Inside a record, so that it is compared as an object: the same cell may have to be revealed again.
  const { revealing } = useWatch(() => ({ revealing: ctl.revealing }))
  const { scrolling } = useWatch(() => ({ scrolling: ctl.scrolling }))
  const { split, from } = useWatch(splitState.get)
  const Cover = useWatch(({ lists, state }) => lists.views.find(({ mode }) => mode === state.viewMode)?.Cover)
  const area = useRef<HTMLDivElement>(null)
  // Made once for a controller, so that the refs and handlers keep their identity from one drawing
  // to the next. A new ref function would make React detach and attach the grid's handle again.
  const { events, overlay, panes, handles } = useMemo(() => wire(ctl), [ctl])

  // The split bars measure the pointer against this element.
  useLayoutEffect(() => {
    ctl.area = area.current
  }, [ctl])
  useLayoutEffect(() => {
    if (!scrolling) return
    ctl.grid?.scrollTo(scrolling.x, scrolling.y)
    // The request is used up here, so that mounting the area again does not scroll back to an old
    // position. It has to come after the scrolling that reads it.
    ctl.scrolling = null
  }, [ctl, scrolling])
  useLayoutEffect(() => {
    if (revealing) ctl.grid?.reveal(revealing.r, revealing.c, revealing.end)
  }, [ctl, revealing])
  // After a change of the split, each pane gets the position that belongs to it: the corner both
  // positions of the bands, the other two one of the bands and one of the main pane. The handles
  // are looked up when the frame comes, and panes that the split lacks are passed over. A newer
  // `from`, or leaving the screen, cancels a frame that still waits.
  useLayoutEffect(() => {
    if (!from) return
    const frame = requestAnimationFrame(() => {
      handles.topStart?.scrollTo(from.bands.x, from.bands.y)
      handles.topEnd?.scrollTo(from.main.x, from.bands.y)
      handles.bottomStart?.scrollTo(from.bands.x, from.main.y)
      handles.main?.scrollTo(from.main.x, from.main.y)
    })
    return () => cancelAnimationFrame(frame)
  }, [handles, from])

  return (
    <div
      className="sheet-area"
      ref={area}
      dir={content.sheet.field('rtl') ? 'rtl' : 'ltr'}
      data-region="document"
    >
      {panePlaces(split ?? { h: 0, w: 0 }).map(([name, place]) => (
        <div key={name} className="sheet-pane" data-pane={name} style={place}>
          <Grid {...content} {...events} {...panes[name]} overlay={name === 'main' ? overlay : undefined} />
        </div>
      ))}
      {!!split?.h && <SplitBar band="h" place={{ top: split.h, height: SPLIT_BAR }} />}
      {!!split?.w && <SplitBar band="w" place={{ insetInlineStart: split.w, width: SPLIT_BAR }} />}
      {Cover && (
        <div className="sheet-cover">
          <Cover />
        </div>
      )}
    </div>
  )
}

/** What stays the same for the life of the screen. */
function wire(ctl: SheetController) {
  // Filled and emptied by the refs below and read at the moment of scrolling, so a pane that comes
  // or goes needs no new handlers.
  const handles: Partial<Record<PaneName, GridHandle | null>> = {}
  const pane = (name: PaneName) => ({
    // React calls this with null when the pane goes, which also clears the entry here. `ctl.grid`
    // follows the main pane alone, so commands that scroll or reveal act on that one.
    ref: (handle: GridHandle | null) => {
      handles[name] = handle
      if (name === 'main') ctl.grid = handle
    },
    // Hands the horizontal position to the pane that shares the columns and the vertical one to
    // the pane that shares the rows, while each keeps its other position. When `bottomStart`
    // scrolls to x 10, y 200, `topStart` gets x 10 and the main pane gets y 200.
    onScrolled: (ratio: number, { x, y }: ScrollPosition) => {
      const beside = handles[PARTNERS[name].y]
      const above = handles[PARTNERS[name].x]
      above?.scrollTo(x, above.scrollPos().y)
      beside?.scrollTo(beside.scrollPos().x, y)
      // The listeners hear of the main pane alone, so panes that move along with it do not report
      // the same scrolling again.
      if (name === 'main') for (const listener of ctl.lists.onScroll) listener(ctl, ratio)
    },
  })
  return {
    handles,
    events: {
      ...gridEvents(ctl),
      onCut: (sheet: Sheet, cells: readonly ShownCell[]) => fitResults(ctl, sheet, cells),
    },
    panes: {
      main: pane('main'),
      topEnd: pane('topEnd'),
      bottomStart: pane('bottomStart'),
      topStart: pane('topStart'),
    },
    // biome-ignore lint/suspicious/noArrayIndexKey: the lists never change
    overlay: (geo: GridGeometry) => ctl.lists.layers.map((Layer, index) => <Layer key={index} geo={geo} />),
  }
}

/**
 * Keeps no size of its own: a drag writes to the split state, and the area places the panes and
 * this bar anew from there.
 */
function SplitBar({ band, place }: { band: keyof Split; place: CSSProperties }) {
  const ctl = useController()
  const startDrag = useDrag()
  const onMove = (event: MouseEvent) => {
    const { split } = splitState.get(ctl)
    if (!split || !ctl.area) return
    const box = ctl.area.getBoundingClientRect()
    // The bar is placed from the inline start, which is the right edge in a right-to-left sheet.
    // With a box from 0 to 1000, a pointer at 700 means 300 there.
    const across = ctl.area.dir === 'rtl' ? box.right - event.clientX : event.clientX - box.left
    const [at, room] = band === 'h' ? [event.clientY - box.top, box.height] : [across, box.width]
    // At least 1: without its band the bar would go in the midst of the drag.
    const size = Math.round(Math.max(1, Math.min(at, room - LEAST_BAND)))
    // Replaces one band and leaves the size of the other as it is.
    splitState.set(ctl, { split: { ...split, [band]: size } })
  }
  // A drag that did not end in a drop puts back the split from before it. After a drop, a band
  // under `LEAST_BAND` becomes 0, so 12 closes it and 30 stays; when both are 0 the split is null.
  const onEnd = (how: DragEnd, before: Split | null) => {
    const { split } = splitState.get(ctl)
    if (!split) return
    if (how !== 'dropped') return splitState.set(ctl, { split: before })
    const [h, w] = [split.h, split.w].map(size => (size < LEAST_BAND ? 0 : size))
    splitState.set(ctl, { split: h || w ? { h, w } : null })
  }
  return (
    <div
      className="split-bar"
      data-band={band}
      style={place}
      onPointerDown={event => {
        event.preventDefault()
        // Read at the press, before the first move overwrites the state, because this is what a
        // cancelled drag returns to.
        const { split } = splitState.get(ctl)
        startDrag(event, { onMove, onEnd: how => onEnd(how, split) })
      }}
    />
  )
}
