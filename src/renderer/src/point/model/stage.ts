// The stage: the space in which slides are laid out, at 96 px to the inch.

import type { Box, DeckLook } from './records'

export const STAGE_H = 720
export const WIDE_STAGE_W = 1280
export const NARROW_STAGE_W = 960
export const PX_PER_POINT = 96 / 72

export function stageWidth({ size, stageW }: DeckLook = {}): number {
  if (size) return size === '4:3' ? NARROW_STAGE_W : WIDE_STAGE_W
  return stageW ?? WIDE_STAGE_W
}

/** A box that was laid out for the wide stage, narrowed to this one. */
export function fitToStage<B extends Box>(box: B, stageW: number): B {
  const share = stageW / WIDE_STAGE_W
  return { ...box, x: Math.round(box.x * share), w: Math.round(box.w * share) }
}

/** What would stand over the side of a narrow stage, such as that of an upright page, goes to its middle. */
export function onStage<B extends Box>(box: B, stageW: number): B {
  if (box.x + box.w <= stageW) return box
  const w = Math.min(box.w, stageW - 2 * ASIDE)
  return { ...box, x: Math.round((stageW - w) / 2), w }
}

/** In the middle of the stage, made smaller where it is larger than the limits. */
export function fitBox(stageW: number, width: number, height: number, maxW = 640, maxH = 480): Box {
  const scale = Math.min(1, maxW / width, maxH / height)
  const w = Math.max(1, Math.round(width * scale))
  const h = Math.max(1, Math.round(height * scale))
  return { x: Math.round((stageW - w) / 2), y: Math.round((STAGE_H - h) / 2), w, h }
}

export const ASIDE = 20

/** How far new elements go aside, both ways, so that none lies exactly on one that is there. */
export function asideOf(els: readonly Box[], there: readonly Box[], least = 0): number {
  const taken = new Set(there.map(({ x, y }) => `${x} ${y}`))
  let aside = least
  while (els.some(({ x, y }) => taken.has(`${x + aside} ${y + aside}`))) aside += ASIDE
  return aside
}
