// Shapes as the other apps know them, and those of the other apps as shapes of a slide.

import type { DrawingSpec } from '../../../drawing'
import { type DeckTheme, inkOn, type NewElement, plainText, type SlideElement, textOf } from '../../model'
import { shapePaint } from '../../stage/render'

/** By their names on slides. */
const NAMES: Record<string, string> = {
  rect: 'rect',
  roundRect: 'rounded',
  ellipse: 'ellipse',
  triangle: 'triangle',
  diamond: 'diamond',
  hexagon: 'hexagon',
  star: 'star5',
  rightArrow: 'arrow-right',
  leftArrow: 'arrow-left',
  callout: 'callout',
  line: 'line',
}

type ShapeDrawing = Extract<DrawingSpec, { kind: 'shape' }>

const CLEAR = '#ffffff00'

export function drawingOfShape(el: SlideElement, theme: DeckTheme): ShapeDrawing {
  const { fill, stroke, strokeWidth } = shapePaint(el, theme)
  const isOutlined = stroke !== 'none'
  const { shape = 'rect', w, h } = el
  return {
    kind: 'shape',
    shape: Object.hasOwn(NAMES, shape) ? NAMES[shape] : 'rect',
    fill: fill === 'none' ? CLEAR : fill,
    stroke: isOutlined ? stroke : 'theme',
    strokeWidth: isOutlined ? strokeWidth : 0,
    text: plainText(el.text),
    textColor: el.color ?? (fill === 'none' ? theme.text : inkOn(fill)),
    w,
    h,
  }
}

/** Undefined for one that slides have no shape for. */
export function shapeOfDrawing(spec: ShapeDrawing): Omit<NewElement, 'x' | 'y' | 'w' | 'h'> | undefined {
  const shape = Object.keys(NAMES).find(name => NAMES[name] === spec.shape)
  if (!shape) return undefined
  /** The deck's own theme takes the place of the document's. */
  const own = (color: string) => (color === 'theme' ? undefined : color)
  return {
    kind: 'shape',
    shape,
    ...(shape !== 'line' && { fill: own(spec.fill) }),
    ...(spec.strokeWidth > 0 && { line: own(spec.stroke), lineW: spec.strokeWidth }),
    ...(spec.text && { text: textOf(spec.text.split('\n')), color: spec.textColor }),
  }
}
