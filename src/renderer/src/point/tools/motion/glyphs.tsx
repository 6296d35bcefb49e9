// The small pictures of transitions and of the types of animation. Their colours stand in motion.css.

import type { ReactNode } from 'react'
import type { AnimType, TransitionKind } from '../../motion'

/**
 * Draws the icons as inline SVG from shapes shared by several glyphs. TransitionIcon looks up a
 * ready-made drawing by kind, and the Record type makes a kind without a drawing a type error.
 * AnimIcon draws a star or, for a path, a curve with two end points. Shapes carry class names and
 * data-type values rather than fixed colours, so renaming one here means changing the stylesheet
 * too.
 */
const OLD = <rect className="old" width="30" height="20" />
const NEW = <rect className="new" width="30" height="20" />
const ARROW = 'M26 10H17M20 7l-3 3 3 3'

/**
 * SVG paints in document order, so the old slide must come first, then the new shape, then the
 * mark on top. Without a mark just the two slides are drawn.
 */
const overOld = (d: string, mark?: string) => (
  <>
    {OLD}
    <path className="new" d={d} />
    {mark && <path className="mark" d={mark} />}
  </>
)

/** On a slide of 30 by 20. */
const GLYPHS: Record<TransitionKind, ReactNode> = {
  none: <rect className="empty" width="30" height="20" />,
  morph: (
    <>
      {OLD}
      <circle className="white" cx="7" cy="14" r="3" opacity="0.7" />
      <path className="mark" d="M11 12l5-2.5" />
      <circle className="new" cx="22" cy="7" r="5" />
    </>
  ),
  fade: (
    <>
      <linearGradient id="fade-glyph">
        <stop className="old" offset="0" />
        <stop className="new" offset="1" />
      </linearGradient>
      <rect width="30" height="20" fill="url(#fade-glyph)" />
    </>
  ),
  push: overOld('M13 0H30V20H13z', ARROW),
  wipe: overOld('M15 0H30V20H15z', 'M15 0V20'),
  split: overOld('M9 0H21V20H9z'),
  reveal: (
    <>
      {NEW}
      <rect className="old" width="14" height="20" opacity="0.7" />
    </>
  ),
  cut: (
    <>
      {NEW}
      <path className="mark" d="M15 0V20" strokeDasharray="3 2" />
    </>
  ),
  randomBars: overOld([2, 6, 12, 15, 21, 27].map(x => `M${x} 0h2V20h-2z`).join('')),
  shape: overOld('M8 10a7 7 0 1 0 14 0a7 7 0 1 0-14 0'),
  uncover: (
    <>
      {overOld('M12 0H30V20H12z')}
      <path className="mark new" d="M10 10H2M5 7l-3 3 3 3" />
    </>
  ),
  cover: overOld('M11 0H30V20H11z', ARROW),
  zoom: overOld('M8 5H22V15H8z'),
  flash: (
    <>
      {NEW}
      <path className="white" d="M17 2l-7 9h4l-1 7 7-9h-4z" />
    </>
  ),
  blinds: overOld([0, 7, 14].map(y => `M0 ${y}H30v4H0z`).join('')),
  clock: overOld('M15 10V0a10 10 0 0 1 10 10z'),
}

/**
 * The view box leaves 3 units around the 30 by 20 slide: 30 + 3 + 3 = 36 and 20 + 3 + 3 = 26, the
 * same as the size, so one unit is one pixel.
 */
export function TransitionIcon({ kind }: { kind: TransitionKind }) {
  return (
    <svg className="transition-glyph" width="36" height="26" viewBox="-3 -3 36 26" aria-hidden="true">
      {GLYPHS[kind]}
    </svg>
  )
}

const STAR = 'M15 1.5l3.1 8 8.6.5-6.7 5.4 2.2 8.3L15 19l-7.2 4.7 2.2-8.3L3.3 10l8.6-.5z'

/** Without a type it is the grey star. */
export function AnimIcon({ type, plus }: { type?: AnimType; plus?: boolean }) {
  // There is no view box here, so path coordinates are pixels and must stay within 30 by 26.
  return (
    <svg className="anim-glyph" data-type={type} width="30" height="26" aria-hidden="true">
      {type === 'path' ? (
        <>
          <path className="way" d="M4 21C7 1 21 1 26 18" />
          <circle data-type="entr" cx="4" cy="21" r="2.5" />
          <circle data-type="exit" cx="26" cy="18" r="2.5" />
        </>
      ) : (
        <path className="star" d={STAR} />
      )}
      {plus && <path className="plus" d="M26 14v7M22.5 17.5h7" />}
    </svg>
  )
}
