// Over the grid: the circles, and for the active cell its rule's arrow, list and input message.
// Places count from the sheet's start side, so the layer takes the sheet's direction.

import { useEffect } from 'react'
import { tr } from '../../../i18n'
import { Icon, stop, VirtualList } from '../../../ui'
import { fontOf, measure } from '../../cellLook'
import { areaAt, useController, useWatch } from '../../commands'
import { type GridGeometry, isInView, type LineSpan, lineSpan } from '../../grid'
import { key } from '../../model/address'
import type { CellPosition } from '../../model/records'
import type { Sheet } from '../../model/workbook'
import { hasInputMessage } from '../../validation'
import { circlesOf } from './commands'
import {
  activeRule,
  DROPDOWN_EVENT,
  dropdownState,
  LIST_ROWS,
  markedIn,
  offersList,
  openItems,
  pickItem,
  setDropdown,
} from './dropdown'

const ARROW = 17
/** `sides` are the room beside the letters, with the scroll bar. */
const LIST = { leastWidth: 120, mostWidth: 400, sides: 36, row: 24 }
const MESSAGE = { width: 220, height: 80 } // the room that it is given

interface Place {
  x: LineSpan
  y: LineSpan
}

/** Of the cell or its merged area; null while it is out of view. */
function placeOf({ rows, cols, zoom, client }: GridGeometry, sheet: Sheet, at: CellPosition): Place | null {
  const { top, left, bottom, right } = areaAt(sheet, at)
  const y = lineSpan(rows, zoom, top, bottom)
  const x = lineSpan(cols, zoom, left, right)
  return isInView(y, client.h) && isInView(x, client.w) ? { x, y } : null
}

/** Under the cell, or over it where only that has room, and never beyond the pane's end. */
function beside(
  { client, height }: GridGeometry,
  { x, y }: Place,
  w: number,
  h: number,
  inset: number,
  gap: number,
) {
  // Both must hold: too little room below, and more above than below. In a pane 400 high, a box of
  // 150 for a cell from 300 to 320 goes above. A box of 290 for a cell from 100 to 120 does not
  // fit below either, but stays there, as 280 is more than 100.
  const isAbove = y.end + gap + h > client.h && y.start > client.h - y.end
  // In a pane 500 wide, a box of 220 for a cell at 400 is pulled back to 280. Where the pane is
  // narrower than the box, it starts at 0 and its far end is cut.
  return {
    insetInlineStart: Math.max(0, Math.min(x.start + inset, client.w - w)),
    ...(isAbove ? { bottom: height - y.start + gap } : { top: y.end + gap }),
  }
}

/**
 * Draws from two sources: the watched values say what is to be shown, and `geo` says where, so
 * scrolling or zooming moves the marks without a change in the workbook. The arrow gives way to
 * the editor while a cell is being edited, and the input message also gives way to an open list.
 */
export function ValidationOverlay({ geo }: { geo: GridGeometry }) {
  const ctl = useController()
  const { rule, active, editing, open, circles } = useWatch(ctl => ({
    rule: activeRule(ctl),
    active: ctl.sel.active,
    editing: !!ctl.state.edit,
    open: !!dropdownState.get(ctl).items,
    circles: circlesOf(ctl),
  }))
  useEffect(() => {
    // Only a detail of false closes the list; an event without any detail opens it.
    const onEvent = (event: Event) => setDropdown(ctl, (event as CustomEvent).detail !== false)
    window.addEventListener(DROPDOWN_EVENT, onEvent)
    return () => window.removeEventListener(DROPDOWN_EVENT, onEvent)
  }, [ctl])
  // Stands after the hooks, which must run on every render, so the listener above stays in place
  // even when nothing is drawn.
  if (!rule && !circles.length) return null
  // Null while the active cell is out of view, which hides its arrow, list and message. Circles
  // have places of their own and are not affected.
  const place = placeOf(geo, ctl.sheet, active)
  const hasList = offersList(rule)
  return (
    <div className="validation-layer" dir={geo.rtl ? 'rtl' : 'ltr'}>
      {circles.map(at => (
        <Circle key={key(at.r, at.c)} place={placeOf(geo, ctl.sheet, at)} />
      ))}
      {place && hasList && !editing && (
        <button
          type="button"
          className="validation-arrow"
          tabIndex={-1}
          aria-label={tr('القائمة')}
          aria-haspopup="listbox"
          aria-expanded={open}
          style={{
            insetInlineStart: Math.min(place.x.end + 1, geo.client.w - ARROW),
            top: place.y.end - ARROW - 1,
          }}
          onMouseDown={stop}
          onClick={() => setDropdown(ctl, !open)}
        >
          <Icon name="chevron-down" size={11} />
        </button>
      )}
      {place && hasList && open && <ItemList geo={geo} place={place} />}
      {place && rule && hasInputMessage(rule) && !editing && !(hasList && open) && (
        <div
          className="note-bubble validation-message"
          role="note"
          style={beside(geo, place, MESSAGE.width, MESSAGE.height, 8, 6)}
        >
          {rule.input?.title && <b dir="auto">{rule.input.title}</b>}
          <div dir="auto">{rule.input?.text}</div>
        </div>
      )}
    </div>
  )
}

function Circle({ place }: { place: Place | null }) {
  if (!place) return null
  const { x, y } = place
  // The ring reaches 4 px past the cell at each side and 3 px above and below: a cell of 80 by 20
  // gets one of 88 by 26.
  const style = {
    insetInlineStart: x.start - 4,
    top: y.start - 3,
    width: x.end - x.start + 8,
    height: y.end - y.start + 6,
  }
  return <div className="validation-circle" style={style} />
}

/** Items that begin alike, such as a medicine of 50 and of 500 mg, differ at their ends. */
function widthFor(items: readonly string[]): number {
  // Length is judged by the count of characters, and only the winner is measured, so a long list
  // costs one measurement. The width is therefore close, not exact: a shorter item with wide
  // letters may need more.
  const longest = items.reduce((most, item) => (item.length > most.length ? item : most), '')
  // A text of 200.4 px gives 201 + 36 = 237.
  return Math.min(LIST.mostWidth, Math.ceil(measure(longest, fontOf(undefined, 1))) + LIST.sides)
}

/**
 * Shows the open items and marks the current one. The list and the mark are both watched, so they
 * follow the dropdown's state while it is open, and an empty list draws nothing.
 */
function ItemList({ geo, place }: { geo: GridGeometry; place: Place }) {
  const ctl = useController()
  const items = useWatch(openItems)
  const marked = useWatch(() => markedIn(ctl, items))
  if (!items.length) return null
  // The upper limit applies to the items' width alone, so under a cell wider than 400 the list is
  // still as wide as the cell.
  const width = Math.max(LIST.leastWidth, place.x.end - place.x.start, widthFor(items))
  // Three items take 3 * 24 + 2 = 74 px; beyond LIST_ROWS the list stops growing and scrolls.
  const height = Math.min(LIST_ROWS, items.length) * LIST.row + 2
  return (
    <VirtualList
      className="list-box validation-list"
      role="listbox"
      aria-label={tr('القائمة')}
      style={{ ...beside(geo, place, width, height, 0, 1), width, height }}
      count={items.length}
      rowHeight={LIST.row}
      current={marked}
      onMouseDown={stop}
    >
      {index => (
        <div
          role="option"
          aria-selected={index === marked}
          translate="no"
          title={items[index]}
          onClick={() => pickItem(ctl, items[index])}
        >
          <bdi dir="auto">{items[index]}</bdi>
        </div>
      )}
    </VirtualList>
  )
}
