// How high tables are drawn, before they are on a slide.

import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { DeckTheme, SlideElement } from '../../model'
import { TableView } from './TableView'

/** In px. A table is never lower than its text needs. */
export function tableHeights(els: readonly SlideElement[], theme: DeckTheme): number[] {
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
  const heights = places.map(place => place.offsetHeight)
  for (const root of roots) root.unmount()
  stage.remove()
  return heights
}
