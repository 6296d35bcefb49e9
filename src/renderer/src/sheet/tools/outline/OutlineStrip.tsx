// The outline's controls in the gutters beside the headers: a button for each level, and for each group its bracket
// and the button that folds it. Places count from the sheet's start side, so the strip takes the sheet's direction.

import { type CSSProperties, Fragment } from 'react'
import { tr } from '../../../i18n'
import { stop } from '../../../ui'
import { span, useController, useWatch } from '../../commands'
import { type GridGeometry, isInView, lineSpan, outlineGutter } from '../../grid'
import type { Axis } from '../../model/shift'
import { type OutlineGroup, outlineOf, showLevel, toggleGroup } from '../../outline'
import { wheelGrid } from '../objects'

const LEVEL_W = 14

const levelOffset = (level: number) => 3 + (level - 1) * LEVEL_W

/** `along` runs with the lines, `across` from level to level. */
const PLACES: Record<Axis, (along: number, across: number, length?: number) => CSSProperties> = {
  rows: (along, across, length) => ({ top: along, insetInlineStart: across, height: length }),
  cols: (along, across, length) => ({ insetInlineStart: along, top: across, width: length }),
}

export function OutlineStrip({ geo }: { geo: GridGeometry }) {
  return (
    <>
      <Gutter geo={geo} what="rows" />
      <Gutter geo={geo} what="cols" />
    </>
  )
}

function Gutter({ geo, what }: { geo: GridGeometry; what: Axis }) {
  const ctl = useController()
  const { outline } = useWatch(({ sheet }) => ({ outline: outlineOf(sheet, what) }))
  if (!outline.max) return null
  const { book, sheet } = ctl
  const lines = geo[what]
  const place = PLACES[what]
  const length = what === 'rows' ? geo.client.h : geo.client.w
  const thickness = outlineGutter(outline.max)
  const change = (write: () => void) => {
    if (ctl.editing.commit('none')) ctl.apply('cells', write)
  }

  const drawGroup = (group: OutlineGroup) => {
    const { level, start, end, collapsed } = group
    const own = lineSpan(lines, geo.zoom, start, end)
    const next = lineSpan(lines, geo.zoom, end + 1)
    const [from, to] = [Math.max(own.edge, own.start + 3), Math.min(length, own.end)]
    const hasBracket = !collapsed && to > from
    // A group inside a folded one has no button; one before a line that is hidden by hand keeps it.
    const isBeforeHidden = next.start === next.end && !sheet[what].get(String(end + 1))?.lvl
    const hasButton = isInView(isBeforeHidden ? { ...next, end: next.end + 1 } : next, length)
    if (!hasBracket && !hasButton) return null
    const label = tr(collapsed ? 'إظهار التفاصيل' : 'إخفاء التفاصيل')
    return (
      <Fragment key={`${level} ${start}`}>
        {hasBracket && (
          <div className="outline-bracket" style={place(from, levelOffset(level) + 6, to - from)} />
        )}
        {hasButton && (
          <button
            type="button"
            tabIndex={-1}
            aria-label={label}
            title={label}
            style={place(next.start + Math.max(0, (next.end - next.start) / 2 - 7), levelOffset(level))}
            onClick={() => change(() => toggleGroup(book, sheet, what, group, !collapsed))}
          >
            {collapsed ? '+' : '−'}
          </button>
        )}
      </Fragment>
    )
  }

  return (
    <div
      className="outline-gutter"
      data-axis={what}
      dir={geo.rtl ? 'rtl' : 'ltr'}
      style={what === 'rows' ? { width: thickness } : { height: thickness }}
      onMouseDown={stop}
      onWheel={event => wheelGrid(ctl, event)}
    >
      {outline.groups.map(drawGroup)}
      {span(1, outline.max + 1).map(level => (
        <button
          key={level}
          type="button"
          tabIndex={-1}
          style={place(Math.max(2, lines.head - 17), levelOffset(level))}
          onClick={() => change(() => showLevel(book, sheet, what, level))}
        >
          {level}
        </button>
      ))}
    </div>
  )
}
