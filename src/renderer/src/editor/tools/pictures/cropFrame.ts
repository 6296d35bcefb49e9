// The frame in the crop dialog: where dragging and typing take its sides.

import type { PictureCrop } from '../../../pictures'

/** Per cent of two opposite sides together. */
export const MOST_CUT = 99

/** Each side is held by what its opposite was before, so that something stays. */
export function clampCrop({ t, r, b, l }: PictureCrop): PictureCrop {
  const held = (side: number, opposite: number) =>
    Math.max(0, Math.min(side, MOST_CUT - Math.max(0, opposite)))
  return { t: held(t, b), r: held(r, l), b: held(b, t), l: held(l, r) }
}

/** The whole frame, by per cent of the picture's sides. It stops at the picture's edges. */
export function moveFrame({ t, r, b, l }: PictureCrop, dx: number, dy: number): PictureCrop {
  const x = Math.min(r, Math.max(-l, dx))
  const y = Math.min(b, Math.max(-t, dy))
  return { t: t + y, r: r - x, b: b - y, l: l + x }
}

/** `grip` names the sides that move: "t", or "tl" for a corner. */
export function resizeFrame({ t, r, b, l }: PictureCrop, grip: string, dx: number, dy: number): PictureCrop {
  const by = (side: string, distance: number) => (grip.includes(side) ? distance : 0)
  return clampCrop({ t: t + by('t', dy), r: r - by('r', dx), b: b - by('b', dy), l: l + by('l', dx) })
}
