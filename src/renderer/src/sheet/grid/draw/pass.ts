// The draw pass: the whole canvas painted from the model, layer over layer.

import type { ShownCell } from '../../cellLook'
import type { Geometry } from '../geometry'
import type { GridContent } from '../props'
import { drawCells } from './cells'
import { PAPER } from './colors'
import { drawFilterButtons } from './filterButtons'
import { drawFrozenLines, drawGutters, drawHeaders } from './headers'
import { drawPageBreaks } from './pageBreaks'
import { fillBox, snapped } from './pen'
import { sceneOf } from './scene'
import { drawFocusBands, drawSelection } from './selection'

/** From the bottom up, each clipped to the region. */
const LAYERS = [drawCells, drawFocusBands, drawPageBreaks, drawFilterButtons, drawSelection]

/** Gives the cells whose numbers had no room. */
export function drawGrid(
  canvas: HTMLCanvasElement,
  content: GridContent,
  geo: Geometry,
): readonly ShownCell[] {
  const { width, height } = geo
  const g = canvas.getContext('2d', { alpha: false })
  if (!g || !width || !height) return []
  const ratio = window.devicePixelRatio || 1
  const [w, h] = [Math.round(width * ratio), Math.round(height * ratio)]
  // Setting a canvas's size clears it and resets its context, even when the size is the same, so
  // it is done only for a change. A width of 801 at a ratio of 1.5 gives 1202 pixels.
  if (canvas.width !== w || canvas.height !== h) {
    canvas.width = w
    canvas.height = h
    canvas.style.width = `${width}px`
    canvas.style.height = `${height}px`
  }
  // Replaces the transform instead of adding to it, so repeated drawings do not scale up.
  g.setTransform(ratio, 0, 0, ratio, 0, 0)
  fillBox(g, { x: 0, y: 0, w: width, h: height }, PAPER)

  const scene = sceneOf(g, content, geo)
  for (const region of geo.regions()) {
    // The clip also takes back the colours, dashes and fonts that a layer sets, so none reaches
    // the next one.
    for (const draw of LAYERS) scene.pen.clipped(snapped(region.clip), () => draw(scene, region))
  }
  if (geo.headings) drawHeaders(scene)
  drawGutters(scene)
  drawFrozenLines(scene)
  // Filled while the layers were drawn, so it can be read only now.
  return scene.cut
}
