// Rendering: the picture of a drawing record. The record is the truth; the picture is made from it, again and again.
import { drawChart } from './charts'
import { drawGroup } from './groups'
import { drawShape } from './shapes'
import { drawESign, drawSignature } from './signatures'
import { drawSmartArt } from './smartart'
import { type DrawingSpec, type Frame, numberOf, type RenderedDrawing } from './spec'
import { rendered, svgDataUrl } from './svg'
import { type DrawingTheme, withDrawingTheme } from './theme'
import { drawWordArt } from './wordart'

const RENDERERS: {
  [K in DrawingSpec['kind']]: (spec: Extract<DrawingSpec, { kind: K }>, frame?: Frame) => RenderedDrawing
} = {
  shape: drawShape,
  wordart: drawWordArt,
  smartart: drawSmartArt,
  chart: drawChart,
  signature: drawSignature,
  esign: drawESign,
  group: drawGroup,
  icon: ({ svg }) => stored(svg, 96, 96),
  equation: ({ svg, w, h }) => stored(svg, numberOf(w), numberOf(h)),
}

/**
 * The same record under the same theme always gives the same picture. Without a theme it is the window's. A chart takes the
 * proportions of its frame; all else has its own.
 */
export function renderDrawing(spec: DrawingSpec, theme?: DrawingTheme, frame?: Frame): RenderedDrawing {
  if (theme) return withDrawingTheme(theme, () => renderDrawing(spec, undefined, frame))
  const kind = spec?.kind
  // A kind that this version doesn't know leaves an empty place, so that whoever shows it goes on.
  if (!Object.hasOwn(RENDERERS, kind ?? '')) return rendered(160, 110, '')
  return (RENDERERS[kind] as (spec: DrawingSpec, frame?: Frame) => RenderedDrawing)(spec, frame)
}

function stored(svg: unknown, width: number, height: number): RenderedDrawing {
  if (typeof svg !== 'string') return rendered(width, height, '')
  return { src: svgDataUrl(svg), width, height }
}
