// Charts of documents and slides: small tables of numbers in the colours and the font of their theme.

import { drawBars, drawColumns, drawStacks } from './bars'
import { drawLines, drawPiles, drawPoints } from './lines'
import { onAxes, type Plot } from './plot'

export { slices } from './pie'
export type { PlainChart, PlainRenderer } from './plot'

/** Which of a file's series are lines stands in its look. */
function drawMixture(plot: Plot): string {
  const lines = plot.look?.lines ?? []
  const only = (isLine: boolean): Plot => {
    const places = [...plot.series.keys()].filter(s => lines.includes(s) === isLine)
    return { ...plot, series: places.map(s => plot.series[s]), colorOf: i => plot.colorOf(places[i]) }
  }
  return drawColumns(only(false)) + drawLines(only(true))
}

export const columns = onAxes(drawColumns)
export const lyingBars = onAxes(drawBars, { isLying: true })
export const stacks = onAxes(drawStacks, { isPiled: true })
export const lines = onAxes(plot => drawLines(plot), { arePoints: true })
export const areas = onAxes(plot => drawLines(plot, true))
export const lyingStacks = onAxes(drawStacks, { isLying: true, isPiled: true })
export const shares = onAxes(drawStacks, { areShares: true })
export const piledAreas = onAxes(drawPiles, { isPiled: true })
export const points = onAxes(drawPoints, { arePoints: true, hasX: true })
export const columnsAndLines = onAxes(drawMixture)
