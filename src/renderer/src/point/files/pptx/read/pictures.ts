// Pictures of a slide: objects of their own, and the fills of shapes.

import { fitText, label } from '../../../../drawing/text'
import {
  cropOfUpright,
  dataUrl,
  photoSize,
  pictureSize,
  readDataUrl,
  type Sides,
  tag,
  turnAroundUpright,
  type XmlElement,
} from '../../../../office'
import { newId, type SlideElement } from '../../../model'
import { WHOLE } from '../units'
import { clipIn, narrationSeconds, recordingOf } from './clips'
import { type Frame, frameOf, type Mapping, rounded } from './frames'
import { PATTERN } from './freeform'
import { attr, child, contentOf, first, flag, lookUp, type Node, nearest, num, prefixed } from './nodes'
import { objectProps, outlineOf, ownOf } from './objectProps'
import type { SlideScope } from './scope'
import type { Loss } from './source'
import { findPh, phOf } from './template'

/** As shares of the whole. */
export type Crop = Sides

/**
 * Keys are extensions in lower case, so a target such as 'a.EMF' is lowered before the lookup.
 * sourceOf and standIn go by the same table: a format the first turns down is one the second may
 * draw a frame for.
 */
const TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  png: 'image/png',
  bmp: 'image/bmp',
}

/**
 * Follows the relationship id of the blip to a part of the archive and asks for its address under
 * the MIME type of its extension. A missing or external target is noted as 'absentPicture', an
 * extension outside TYPES as `loss`.
 */
export function sourceOf(
  fill: Node,
  { source, part }: Pick<SlideScope, 'source' | 'part'>,
  loss: Loss = 'pictureFormat',
): string | undefined {
  const embedded = prefixed(first(fill, 'blip'), 'embed') ?? prefixed(first(fill, 'svgBlip'), 'embed')
  const picture = part.related.get(embedded ?? '')
  if (!picture || picture.external) return void source.losses.add('absentPicture')
  const type = lookUp(TYPES, picture.target.split('.').at(-1)!.toLowerCase())
  return type ? source.address(picture.target, type) : void source.losses.add(loss)
}

/** The measures of a picture that fills an area again and again. */
export function tileOf(fill: Node, src: string): Record<'width' | 'height', number> | undefined {
  // Without a tile element, or where no size can be read from the data, the result is undefined
  // and patternOf stretches one image over the whole shape.
  const tile = child(fill, 'tile')
  const { type, bytes } = readDataUrl(src) ?? {}
  const size = tile && type && bytes && pictureSize(type, bytes)
  if (!size) return undefined
  // A scale that is not given counts as 1; an sx of 50000 repeats a picture 200 px wide every 100
  // px.
  const [across, down] = ['sx', 'sy'].map(name => (num(tile, name) ?? WHOLE) / WHOLE)
  return { width: size.width * across, height: size.height * down }
}

/** What fills a drawn shape, with the id `PATTERN`. */
export function patternOf(fill: Node, { w, h }: Frame, scope: SlideScope): string | undefined {
  const src = sourceOf(fill, scope)
  if (!src) return undefined
  const size = tileOf(fill, src) ?? { width: w, height: h }
  const opacity = String((num(first(fill, 'alphaModFix'), 'amt') ?? WHOLE) / WHOLE)
  const image = tag('image', { href: src, ...size, opacity, preserveAspectRatio: 'none' })
  return tag('pattern', { id: PATTERN, patternUnits: 'userSpaceOnUse', ...size }, image)
}

/** A crop below zero leaves room beside the picture: the frame closes in by that much. */
function withoutMargins(frame: Frame, { l, t, r, b }: Crop): Frame {
  // The frame shows only the share 1 - l - r of the picture, so dividing by it gives the full
  // width. With l = -1 and w = 400 that is 200, and the margin of 200 moves x from 100 to 300.
  // Sides above zero give no margin.
  const [across, down] = [frame.w / (1 - l - r), frame.h / (1 - t - b)]
  const [left, top, right, bottom] = [l * across, t * down, r * across, b * down].map(side =>
    Math.max(0, -side),
  )
  // A flipped frame has the right side of its picture at the left, so there the right margin moves
  // x; the same goes for top and bottom.
  return {
    ...frame,
    x: rounded(frame.x + (frame.flipH ? right : left)),
    y: rounded(frame.y + (frame.flipV ? bottom : top)),
    w: rounded(frame.w - left - right),
    h: rounded(frame.h - top - bottom),
  }
}

/**
 * A quarter turn swaps width and height about the same centre: 400 by 200 at (100, 100) becomes
 * 200 by 400 at (200, 0). Half a turn keeps the box.
 */
function aroundUpright(frame: Frame, angle: number): Frame {
  const { x, y, w, h } = frame
  const onSide = angle !== 180 && { x: rounded(x + (w - h) / 2), y: rounded(y + (h - w) / 2), w: h, h: w }
  return { ...frame, ...onSide, rot: rounded(turnAroundUpright(frame, angle)) || undefined }
}

const SVG = 'http://www.w3.org/2000/svg'

const NAME_SIZE = 16

/** A faint frame with its name in the place of a picture that no browser draws, and the part that it is. */
export function standIn(
  fill: Node,
  { w, h }: Frame,
  { part, source, isArtwork }: SlideScope,
  name?: string,
): { src: string; picture: string } | undefined {
  const picture = part.related.get(prefixed(first(fill, 'blip'), 'embed') ?? '')
  const isUnknown = picture && !lookUp(TYPES, picture.target.split('.').at(-1)!.toLowerCase())
  if (!isUnknown || isArtwork || picture.external || !source.has(picture.target)) return undefined
  const line = { fill: 'none', stroke: '#9aa3ad', 'stroke-dasharray': '6 4' }
  // The inset of 1 keeps the dashes inside the view box, and the lower bound keeps a tiny frame
  // from a zero or negative size.
  const frame = tag('rect', { x: 1, y: 1, width: Math.max(1, w - 2), height: Math.max(1, h - 2), ...line })
  const [file] = (name || picture.target).split(/[\\/]/).slice(-1) // some descriptions are paths
  const words = label(fitText(file, NAME_SIZE, w - NAME_SIZE), w / 2, h / 2, 'middle', NAME_SIZE)
  const svg = tag('svg', { xmlns: SVG, width: w, height: h, viewBox: `0 0 ${w} ${h}` }, frame + words)
  return { src: dataUrl('image/svg+xml', new TextEncoder().encode(svg)), picture: picture.target }
}

/** Outlines that a picture has here too. */
const ROUNDINGS = ['ellipse', 'roundRect']
const presetOf = (object: XmlElement) => attr(child(object, 'spPr', 'prstGeom'), 'prst')

/** `outline` is that of its shape in the file. */
export function pictureOf(
  fill: Node,
  frame: Frame,
  scope: SlideScope,
  { outline = '', loss }: { outline?: string; loss?: Loss } = {},
): SlideElement | undefined {
  const src = sourceOf(fill, scope, loss)
  if (!src) {
    // The area is noted even where readPicture then puts a named frame there.
    scope.roughAreas.push(frame)
    return undefined
  }
  const [l, t, r, b] = ['l', 't', 'r', 'b'].map(side => (num(child(fill, 'srcRect'), side) ?? 0) / WHOLE)
  // Sides that together reach 1 would make withoutMargins divide by zero or by a negative share,
  // so such a frame stays as it is.
  const isSound = l + r < 1 && t + b < 1
  const angle = photoSize(src)?.angle ?? 0
  const lying = isSound ? withoutMargins(frame, { l, t, r, b }) : frame
  const el: SlideElement = {
    id: newId(),
    kind: 'image',
    ...(angle ? aroundUpright(lying, angle) : lying),
    src,
    ...(ROUNDINGS.includes(outline) && { shape: outline }),
  }
  // Sides below zero have already narrowed the frame and must not cut as well. Only a real cut is
  // recorded, turned to the way the stored pixels lie.
  const crop = { l: Math.max(0, l), t: Math.max(0, t), r: Math.max(0, r), b: Math.max(0, b) }
  if (Object.values(crop).some(Boolean)) scope.crops.set(el, cropOfUpright(crop, angle))
  return el
}

/** A speaker's picture may be round. */
const roundOf = (object: XmlElement) => (presetOf(object) === 'ellipse' ? 'ellipse' : undefined)

/**
 * The first case that fits wins: narration, camera, clip, picture, then a frame with the name. The
 * place comes from the object itself or else from its placeholders; without any the object is
 * dropped.
 */
export function readPicture(object: XmlElement, mapping: Mapping, scope: SlideScope): SlideElement[] {
  const shapes = [object, ...findPh(phOf(object), scope.template)]
  const frame = nearest(shapes, shape => frameOf(child(shape, 'spPr', 'xfrm'), mapping))
  if (!frame) return []
  const fill = contentOf(object).find(({ local }) => local === 'blipFill')
  const own = ownOf(object)
  const clip = clipIn(object)
  const recording = clip && recordingOf(object, clip, scope)
  const narrated = narrationSeconds(object, scope)
  // Only the first narration with a source becomes that of the slide; a later one is treated like
  // any other clip.
  if (recording?.src && narrated !== undefined && !scope.narration) {
    scope.narration = { src: recording.src, dur: narrated }
    return []
  }
  const look = { ...objectProps(object, scope), ...outlineOf([object], scope) }
  if (!clip && attr(own, 'kind') === 'camera') {
    return [{ id: newId(), kind: 'camera', ...frame, ...look, shape: roundOf(object) }]
  }
  if (recording?.kind) {
    const poster =
      recording.media === 'video' && flag(own, 'poster') !== false ? sourceOf(fill, scope) : undefined
    return [
      { id: newId(), kind: recording.kind, ...frame, ...look, ...recording, poster, shape: roundOf(object) },
    ]
  }
  // A clip without an embedded blip skips pictureOf, which would note an absent picture.
  const el =
    (!clip || prefixed(first(fill, 'blip'), 'embed')) &&
    pictureOf(fill, frame, scope, {
      outline: clip ? undefined : presetOf(object),
      loss: clip || scope.isArtwork ? undefined : 'framedPicture',
    })
  // Assigned in place, because scope.crops holds the crop under this very object; a copy would
  // lose it.
  if (el) return [Object.assign(el, look, recording)]
  const unseen = clip ? undefined : standIn(fill, frame, scope, look.alt)
  if (!unseen) return []
  const carried = scope.carrying.keep({ kind: 'picture', part: unseen.picture })
  return [{ id: newId(), kind: 'image', ...frame, ...look, src: unseen.src, carried }]
}
