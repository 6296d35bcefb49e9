// How tables are drawn, before they are on a slide.

import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { DeckTheme, SlideElement } from '../../model'
import { TableView } from './TableView'

/** What `read` finds at each table, which is drawn as wide as its element. */
function drawnApart<T>(
  els: readonly SlideElement[],
  theme: DeckTheme,
  read: (place: HTMLElement, el: SlideElement) => T,
): T[] {
  const stage = Object.assign(document.createElement('div'), { className: 'slide-stage' })
  stage.style.visibility = 'hidden'
  const places = els.map(({ w }) => {
    const place = stage.appendChild(document.createElement('div'))
    place.style.width = `${w}px`
    return place
  })
  document.body.append(stage)
  const roots = places.map(place => createRoot(place))
  flushSync(() => {
    for (const [i, root] of roots.entries()) root.render(<TableView el={els[i]} theme={theme} />)
  })
  const found = places.map((place, i) => read(place, els[i]))
  for (const root of roots) root.unmount()
  stage.remove()
  return found
}

/** In px. A table is never lower than its text needs. */
export const tableHeights = (els: readonly SlideElement[], theme: DeckTheme): number[] =>
  drawnApart(els, theme, place => place.offsetHeight)

export interface ColumnNeeds {
  /** In px, with no word broken. */
  least: number[]
  /** As wide as their words ask for within the table. */
  own: number[]
  /** With no line broken. */
  whole: number[]
}

export function columnNeeds(el: SlideElement, theme: DeckTheme): ColumnNeeds {
  const [needs] = drawnApart([el], theme, (place, { w }) => {
    const table = place.querySelector('table')!
    table.style.tableLayout = 'auto'
    for (const column of table.querySelectorAll('col')) column.style.width = ''
    for (const cell of table.querySelectorAll('td')) cell.style.overflowWrap = 'normal'
    // Under a heading that reaches over several columns each has a cell of its own.
    const line = [...table.rows].reduce((most, row) => (row.cells.length > most.cells.length ? row : most))
    const widthsWithin = (width: number | string) => {
      table.style.width = typeof width === 'number' ? `${width}px` : width
      return [...line.cells].map(cell => cell.getBoundingClientRect().width)
    }
    return { least: widthsWithin(0), own: widthsWithin(w), whole: widthsWithin('max-content') }
  })
  return needs
}
