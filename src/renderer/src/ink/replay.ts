// A stroke that draws itself, about as fast as it was written.

import type { InkSpec } from './records'
import { inkSvg } from './svg'

export const replayMs = ({ ms }: InkSpec): number => Math.min(1500, Math.max(150, ms))

/** An element that fills its container, and in which the stroke begins to appear once it stands in the page. */
export function drawOver(spec: InkSpec, w: number, h: number): HTMLElement {
  const layer = document.createElement('span')
  layer.style.cssText = 'position: absolute; inset: 0; pointer-events: none; direction: ltr; line-height: 0'
  layer.innerHTML = inkSvg(spec, w, h, 'replay')
  const line = layer.querySelector<SVGElement>('path, ellipse, polygon, line')!
  line.setAttribute('pathLength', '1')
  line.style.strokeDasharray = '1'
  line.animate({ strokeDashoffset: [1, 0] }, replayMs(spec))
  return layer
}
