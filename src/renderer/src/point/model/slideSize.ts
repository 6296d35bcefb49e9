// What stands on a slide, for a slide of the other width. What is made smaller for the narrow one keeps its measures of
// the wide one (`wide`), and has them again there.

import {
  type Box,
  type DeckLook,
  type ElementPatch,
  type FileBacking,
  type FileDesign,
  type NewElement,
  type SlideAnimation,
  type SlideElement,
  type SlideSize,
  textKind,
} from './records'
import { mapMarks } from './richText'
import { NARROW_STAGE_W, STAGE_H, stageWidth, WIDE_STAGE_W } from './stage'

/** "max": the content keeps its size and stays in the middle. "fit": it is made smaller. */
export type Resizing = NonNullable<DeckLook['resized']>

/** "stay": only the slide around it becomes larger. */
type Change = Resizing | 'stay'

export const SHIFT = (WIDE_STAGE_W - NARROW_STAGE_W) / 2
const SCALE = NARROW_STAGE_W / WIDE_STAGE_W
const DROP = (STAGE_H * (1 - SCALE)) / 2
const FRAME = ['x', 'y', 'w', 'h'] as const

/** There and back is the same number again. */
const aside = (x: number, by: number) => Number((x + by).toFixed(6))
const scaled = (length: number) => Math.round(length * SCALE)
const smallerType = (size: number) => Math.max(6, scaled(size))

/** From here down is the foot of a slide. What belongs there keeps to the lower edge, and all else to the middle. */
const FOOT = 0.85 * STAGE_H
const smallerY = (y: number, isFooter: boolean) =>
  isFooter && y >= FOOT ? STAGE_H - (STAGE_H - y) * SCALE : y * SCALE + DROP
const largerY = (y: number, isFooter: boolean) =>
  isFooter && y >= smallerY(FOOT, true) ? STAGE_H - (STAGE_H - y) / SCALE : (y - DROP) / SCALE

const smallerFrame = ({ x, y, w, h }: Box, isFooter: boolean): Box => ({
  x: scaled(x),
  y: Math.round(smallerY(y, isFooter)),
  w: scaled(w),
  h: scaled(h),
})

/** The sizes of the letters exchanged: of the whole box, and of the runs that have their own. */
export function withType(el: NewElement, change: (size: number) => number): ElementPatch {
  const text =
    textKind(el) &&
    el.text &&
    mapMarks(el.text, marks =>
      marks.map(mark => {
        const [, size, unit] = /^([\d.]+)(pt|px)$/.exec(mark.attrs?.fontSize ?? '') ?? []
        return size ? { ...mark, attrs: { ...mark.attrs, fontSize: `${change(Number(size))}${unit}` } } : mark
      }),
    )
  return { size: el.size && change(el.size), ...(text && { text }) }
}

function narrowed(el: NewElement, isFooter: boolean): ElementPatch {
  const sizes = new Set<number>()
  const type = withType(el, size => {
    sizes.add(size)
    return smallerType(size)
  })
  const { x, y, w, h } = el
  return { ...smallerFrame(el, isFooter), ...type, wide: { x, y, w, h, sizes: [...sizes] } }
}

/** Measures that were changed on the narrow slide grow as the others do. */
function widened(el: NewElement, isFooter: boolean): ElementPatch {
  const { wide } = el
  if (!wide) return { x: aside(el.x, SHIFT) }
  const narrow = smallerFrame(wide, isFooter)
  const frame = FRAME.map(side => {
    const grown = Math.round(side === 'y' ? largerY(el.y, isFooter) : el[side] / SCALE)
    return [side, el[side] === narrow[side] ? wide[side] : grown]
  })
  const largerType = (size: number) =>
    wide.sizes.find(each => smallerType(each) === size) ?? Math.round(size / SCALE)
  return { ...Object.fromEntries(frame), ...withType(el, largerType), wide: undefined }
}

/** A number, a date or a footer stands on the design's foot. */
export function resizedEl(el: NewElement, size: SlideSize, how: Change, isFooter = !!el.field): ElementPatch {
  if (how === 'stay') return {}
  if (size === '16:9') return widened(el, isFooter)
  return how === 'fit' ? narrowed(el, isFooter) : { x: aside(el.x, -SHIFT) }
}

/** Slides in a shape of their own become slides of a usual one by way of the middle of the wide stage: this far from its side. */
export const ownShift = (stageW = WIDE_STAGE_W): number => (WIDE_STAGE_W - stageW) / 2

export const shifted = <El extends NewElement>(el: El, by: number): El =>
  by ? { ...el, x: aside(el.x, by) } : el

/** The usual size that slides have by now, and how they came to it from that of their file. */
export function sizeChosen({ size = '16:9', resized = 'max', stageW }: DeckLook = {}): {
  now: SlideSize
  how: Change
} {
  return { now: size, how: stageW && size === '16:9' ? 'stay' : resized }
}

/** Ways lead as far as the element that they move has become larger. */
export function resizedAnims(
  anims: readonly SlideAnimation[] | undefined,
  els: readonly SlideElement[],
  patches: ReadonlyMap<string, ElementPatch>,
): SlideAnimation[] | undefined {
  if (!anims?.some(({ way }) => way)) return undefined
  const sizeOf = (id: string) => {
    if (patches.get(id)?.wide) return SCALE
    return els.find(el => el.id === id)?.wide ? 1 / SCALE : 1
  }
  return anims.map(({ way, ...anim }) => ({
    ...anim,
    ...(way && { way: way.map(at => aside(at * sizeOf(anim.el), 0)) }),
  }))
}

/** How places and lengths on the stage change, as an author's own measures do. */
export function stageMove(size: SlideSize, how: Change): { by: number; x: number; y: number } {
  if (how === 'stay') return { by: 1, x: 0, y: 0 }
  if (size === '16:9') return { by: 1, x: SHIFT, y: 0 }
  return how === 'fit' ? { by: SCALE, x: 0, y: DROP } : { by: 1, x: -SHIFT, y: 0 }
}

const EDGE = 1
/** Of the slide's width or height: what is as long is a band. */
const LONG = 0.8

/** Bands go on reaching the edges that they reached. */
export function resizedArtwork<El extends NewElement>(el: El, size: SlideSize, how: Change): El {
  if (how === 'stay') return el
  const [from, to] = size === '16:9' ? [NARROW_STAGE_W, WIDE_STAGE_W] : [WIDE_STAGE_W, NARROW_STAGE_W]
  const moved = { ...el, ...resizedEl(el, size, how, true) }
  const lowerEdge = el.y + el.h
  const reaches = {
    left: el.x <= EDGE,
    right: el.x + el.w >= from - EDGE,
    top: el.y <= EDGE,
    bottom: lowerEdge >= STAGE_H - EDGE,
  }
  const isBand = el.w >= LONG * from || el.h >= LONG * STAGE_H
  if (!isBand || el.rot) return moved
  // One that stands upright keeps its width at its edge.
  const isWide = el.w >= LONG * from
  const x = reaches.left ? 0 : reaches.right && !isWide ? to - moved.w : moved.x
  const y = reaches.top ? 0 : moved.y
  const right = reaches.right ? to : (isWide ? moved.x : x) + moved.w
  const isSmaller = size === '4:3' && how === 'fit'
  const bottom = reaches.bottom ? STAGE_H : isSmaller ? Math.round(smallerY(lowerEdge, true)) : lowerEdge
  return { ...moved, x, y, w: right - x, h: bottom - y }
}

const known = new WeakMap<FileDesign, Map<string, FileDesign>>()

/** What a file brought along to stand behind its slides, for the size that they have now. The same until that changes. */
export function sizedDesign(design: FileDesign, look?: DeckLook): FileDesign {
  const shift = look?.size ? ownShift(look.stageW) : 0
  const how = look?.resized ?? 'stay'
  if (how === 'stay' && !shift) return design
  const size = stageWidth(look) === WIDE_STAGE_W ? '16:9' : '4:3'
  const sized = known.get(design) ?? new Map<string, FileDesign>()
  known.set(design, sized)
  const key = `${size} ${how}`
  const behind = <Layer extends FileBacking>(layer: Layer): Layer => ({
    ...layer,
    els: layer.els.map(el => resizedArtwork(shifted(el, shift), size, how)),
  })
  if (!sized.has(key))
    sized.set(key, {
      masters: design.masters.map(behind),
      layouts: design.layouts.map(layout => ({
        ...behind(layout),
        boxes: layout.boxes.map(each => {
          const box = shifted(each, shift)
          return { ...box, ...resizedEl(box, size, how) }
        }),
      })),
    })
  return sized.get(key)!
}
