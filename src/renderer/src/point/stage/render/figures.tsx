// Shapes, ink and pictures on a slide.

import { use, useId, useMemo } from 'react'
import { drawingThemeOf, themedPicture } from '../../insert'
import type { DeckTheme, SlideElement } from '../../model'
import { shapeOutline } from '../../outlines'
import { OwnBackground } from './context'
import { borderOf, flipOf, inkPaint, roundingOf, shapePaint } from './elementLook'

export interface LayerProps {
  el: SlideElement
  theme: DeckTheme
}

/**
 * The outline comes from the element and the paint from the theme. Flipping turns the whole
 * drawing, so the path itself stays as it was computed.
 */
export function ShapeView({ el, theme }: LayerProps) {
  if (!el.shape) return null
  const { data, rule } = shapeOutline(el)
  return (
    // A picture without width or height is not drawn at all, and a line may have neither.
    <svg className="slide-figure" width={el.w || 1} height={el.h || 1} style={{ transform: flipOf(el) }}>
      <path d={data} fillRule={rule} {...shapePaint(el, theme)} />
    </svg>
  )
}

/**
 * Unlike a shape, a box takes nothing from the theme: with neither fill nor line of its own it is
 * not drawn.
 */
export function BoxView({ el }: LayerProps) {
  if (!el.fill && !el.line) return null
  return <div className="slide-fill" style={{ background: el.fill, border: borderOf(el) }} />
}

export function PictureView({ el, theme }: LayerProps) {
  // These fields are taken out so that the memo depends on them and not on the whole element.
  // Moving a picture makes a new record but does not compute the picture again; a new size, theme
  // or slide background does.
  const { src, drawing, w, h } = el
  const bg = use(OwnBackground)
  const shown = useMemo(
    () => themedPicture({ src, drawing, w, h }, drawingThemeOf(theme, bg)),
    [src, drawing, w, h, theme, bg],
  )
  if (!shown) return null
  const style = { border: borderOf(el), borderRadius: roundingOf(el), transform: flipOf(el) }
  return <img className="slide-fill" src={shown} alt={el.alt ?? ''} draggable={false} style={style} />
}

/**
 * The id keeps each pencil filter apart, since `url(#…)` is looked up in the whole page and a
 * shared id would lead to another stroke's filter.
 */
export function InkView({ el }: LayerProps) {
  const grain = useId()
  // The path is in units of `vw` by `vh` and is stretched to the box without keeping proportions:
  // with a `vw` of 100 and a `w` of 200 it is drawn twice as wide.
  const { path, pencil } = el
  if (!path) return null
  return (
    <svg
      className="slide-figure slide-ink"
      width={el.w}
      height={el.h}
      viewBox={`0 0 ${el.vw || el.w} ${el.vh || el.h}`}
      preserveAspectRatio="none"
      style={{ transform: flipOf(el) }}
    >
      {pencil && (
        // Measured on the box, which has the stroke's width in it: a level stroke has no height of its own.
        <filter id={grain} filterUnits="userSpaceOnUse" x="-5%" y="-5%" width="110%" height="110%">
          <feTurbulence type="fractalNoise" baseFrequency={1.4} numOctaves={1} />
          <feComponentTransfer result="grain">
            <feFuncA type="table" tableValues="0 1 1" />
          </feComponentTransfer>
          <feComposite in="SourceGraphic" in2="grain" operator="in" />
        </filter>
      )}
      <path d={path} {...inkPaint(el)} filter={pencil ? `url(#${grain})` : undefined} />
    </svg>
  )
}
