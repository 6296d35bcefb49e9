// A stroke that draws itself, about as fast as it was written.

import type { InkSpec } from './records'
import { inkSvg } from './svg'

export const replayMs = ({ ms }: InkSpec): number => Math.min(1500, Math.max(150, ms))

/** In milliseconds. */
export interface ReplayTiming {
  delay: number
  duration: number
}

/** An element that fills its container, and in which the stroke begins to appear once it stands in the page. */
export function drawOver(
  spec: InkSpec,
  w: number,
  h: number,
  { delay, duration }: ReplayTiming = { delay: 0, duration: replayMs(spec) },
): HTMLElement {
  const layer = document.createElement('span')
  layer.style.cssText = 'position: absolute; inset: 0; pointer-events: none; direction: ltr; line-height: 0'
  layer.innerHTML = inkSvg(spec, w, h, `replay${delay}`)
  const line = layer.querySelector<SVGElement>('path, ellipse, polygon, line')!
  line.setAttribute('pathLength', '1')
  line.style.strokeDasharray = '1'
  line.style.visibility = 'hidden' // a round cap would show as a dot before its time
  line.animate(
    { strokeDashoffset: [1, 0], visibility: ['visible', 'visible'] },
    { delay, duration, fill: 'forwards' },
  )
  return layer
}
