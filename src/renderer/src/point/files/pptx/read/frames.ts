// Where things stand: from the measures of a file's slide to the stage.

import type { Box } from '../../../model'
import { PER_DEGREE } from '../units'
import { child, flag, type Node, num } from './nodes'

/** A point of the file lies at x + its x × sx on the stage, and likewise downwards. */
export interface Mapping {
  x: number
  y: number
  sx: number
  sy: number
  /** The groups around it that are turned or flipped, the innermost first, each as it lies before that. */
  turned?: Frame[]
}

export interface Frame extends Box {
  rot?: number
  flipH?: boolean
  flipV?: boolean
}

const LINE_BOX = 20 // px high

export const rounded = (value: number): number => Math.round(value * 100) / 100 + 0 // never -0

function boxOf(offset: Node, extent: Node): Box | undefined {
  if (!offset || !extent) return undefined
  const [x = 0, y = 0, w = 0, h = 0] = [
    num(offset, 'x'),
    num(offset, 'y'),
    num(extent, 'cx'),
    num(extent, 'cy'),
  ]
  return { x, y, w, h }
}

/** A member goes round the middle of its group, which is flipped first and turned then. */
function turnedWith(member: Frame, group: Frame): Frame {
  const [across, down] = [group.flipH ? -1 : 1, group.flipV ? -1 : 1]
  const [cx, cy] = [group.x + group.w / 2, group.y + group.h / 2]
  const [dx, dy] = [across * (member.x + member.w / 2 - cx), down * (member.y + member.h / 2 - cy)]
  const { rot = 0 } = group
  const [sin, cos] = [Math.sin((rot * Math.PI) / 180), Math.cos((rot * Math.PI) / 180)]
  return {
    ...member,
    x: rounded(cx + dx * cos - dy * sin - member.w / 2),
    y: rounded(cy + dx * sin + dy * cos - member.h / 2),
    rot: rounded((rot + across * down * (member.rot ?? 0) + 720) % 360) || undefined,
    flipH: member.flipH !== group.flipH || undefined,
    flipV: member.flipV !== group.flipV || undefined,
  }
}

export function frameOf(xfrm: Node, { x, y, sx, sy, turned = [] }: Mapping): Frame | undefined {
  const box = boxOf(child(xfrm, 'off'), child(xfrm, 'ext'))
  if (!box) return undefined
  return turned.reduce(turnedWith, {
    x: rounded(x + box.x * sx),
    y: rounded(y + box.y * sy),
    w: rounded(box.w * sx),
    h: rounded(box.h * sy),
    rot: rounded((num(xfrm, 'rot') ?? 0) / PER_DEGREE) || undefined,
    flipH: flag(xfrm, 'flipH') || undefined,
    flipV: flag(xfrm, 'flipV') || undefined,
  })
}

/** For the members of a group. */
export function groupMapping(xfrm: Node, outer: Mapping): Mapping {
  const own = boxOf(child(xfrm, 'off'), child(xfrm, 'ext'))
  const inner = boxOf(child(xfrm, 'chOff'), child(xfrm, 'chExt'))
  if (!own || !inner) return outer
  const sx = (outer.sx * own.w) / (inner.w || 1)
  const sy = (outer.sy * own.h) / (inner.h || 1)
  const frame = frameOf(xfrm, { ...outer, turned: [] })!
  return {
    x: outer.x + own.x * outer.sx - inner.x * sx,
    y: outer.y + own.y * outer.sy - inner.y * sy,
    sx,
    sy,
    turned: frame.rot || frame.flipH || frame.flipV ? [frame, ...(outer.turned ?? [])] : outer.turned,
  }
}

/** A file's line is the diagonal of its frame; a deck's runs level through the middle of its box. */
export function lineFrame({ x, y, w, h, rot = 0, flipH, flipV }: Frame): Frame {
  const length = Math.hypot(w, h)
  const slope = (Math.atan2(flipH === flipV ? h : -h, w) * 180) / Math.PI
  return {
    x: rounded(x + (w - length) / 2),
    y: rounded(y + (h - LINE_BOX) / 2),
    w: rounded(length),
    h: LINE_BOX,
    rot: rounded((rot + slope + 360) % 360) || undefined,
  }
}
