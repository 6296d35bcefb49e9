// The picture of a floating object: the same on paper, in files and in thumbnails.

import { type DrawingSpec, renderDrawing, svgDataUrl } from '../../drawing'
import { chartKind, loadWorld } from '../../drawing/charts'
import { cleanInk, inkSvg } from '../../ink'
import type { Calc } from '../calc'
import { chartPicture, cleanChart } from '../charts'
import type { SheetObject } from '../model/records'
import type { Sheet } from '../model/workbook'

type Draw = (object: SheetObject, sheet: Sheet, calc: Calc) => string | null

const LEAST_CHART = { w: 60, h: 40 }

const drawChart: Draw = ({ chart, w, h }, sheet, calc) => {
  const def = cleanChart(chart)
  if (!def || !Number.isFinite(w + h)) return null
  return chartPicture(def, sheet, calc, { w: Math.max(LEAST_CHART.w, w), h: Math.max(LEAST_CHART.h, h) })
}

/** Slicers and timelines are controls of the screen, and have no picture. */
const PICTURES: Partial<Record<SheetObject['kind'], Draw>> = {
  picture: ({ src }) => (src && /^data:image\//i.test(src) ? src : null),
  drawing: ({ spec }) => (spec ? renderDrawing(spec as DrawingSpec).src : null),
  chart: drawChart,
  map: drawChart,
  ink({ spec, w, h }) {
    const ink = cleanInk(spec)
    return ink ? svgDataUrl(inkSvg(ink, w, h)) : null
  },
}

/** A data address that fills the object's box before it is turned or flipped. Null when it cannot be drawn. */
export function objectPicture(object: SheetObject, sheet: Sheet, calc: Calc): string | null {
  try {
    return (Object.hasOwn(PICTURES, object.kind) && PICTURES[object.kind]?.(object, sheet, calc)) || null
  } catch (error) {
    console.warn('[object picture]', error)
    return null
  }
}

/** Loads what `objectPicture` needs for the objects of these sheets. For those who draw once and for all. */
export async function picturesReady(sheets: readonly Sheet[]): Promise<void> {
  const objects = sheets.flatMap(sheet => [...(sheet.peek('objects')?.values() ?? [])])
  if (objects.some(object => object?.chart && chartKind(object.chart.type).isMap)) await loadWorld()
}

export async function loadPicture(src: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = src
  await image.decode()
  return image
}
