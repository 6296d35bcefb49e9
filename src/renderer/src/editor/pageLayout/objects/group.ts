// Groups: several pictures become one drawing, and come out of it as they went in.
import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { drawingOf, type GroupItem, type GroupSpec, renderDrawing, svgDataUrl } from '../../../drawing'
import { bakePicture, hasLook } from '../../../pictures'
import { clearPicks, pickedPositions } from '../../input/picks'
import { findPosition, keepPosition } from '../../positions'
import { isPositioned } from '../../schema/spots'
import { boundsOf, chosenPictures } from './align'
import { nextZ } from './order'
import { pageRect, pictureAt } from './place'

type Attrs = Record<string, any>

/** A member as it is shown, and what it was: its attributes but for place and order. */
interface KeptItem extends GroupItem {
  original?: Attrs
}

/** What belongs to the place of a picture, and not to the picture. */
const PLACE = ['posX', 'posY', 'fromParagraph', 'z', 'wrap', 'wrapType'] as const

function withoutPlace(attrs: Attrs): Attrs {
  return Object.fromEntries(Object.entries(attrs).filter(([name]) => !PLACE.includes(name as never)))
}

/** Joins the picked pictures; false with fewer than two. Their looks are drawn in first, which takes a moment. */
export async function groupObjects(editor: Editor): Promise<boolean> {
  if (pickedPositions(editor).length < 2) return false
  const chosen = chosenPictures(editor)
  if (chosen.length < 2) return false
  const kept = chosen.map(({ pos }) => keepPosition(editor.state, pos))
  const { left, top, right, bottom } = boundsOf(chosen.map(({ rect }) => rect))
  const order = chosen.map((_, i) => i).sort((a, b) => zOf(chosen[a].attrs) - zOf(chosen[b].attrs))
  const items = await Promise.all(
    order.map(async i => {
      const { attrs, rect } = chosen[i]
      // The box that a turned picture covers is larger than the picture; both have the same centre.
      const shown = await shownPicture(attrs, attrs.width || rect.w, attrs.height || rect.h)
      return {
        src: shown.src,
        x: Math.round(rect.x - left + (rect.w - shown.w) / 2),
        y: Math.round(rect.y - top + (rect.h - shown.h) / 2),
        w: Math.round(shown.w),
        h: Math.round(shown.h),
        rotate: Number(attrs.rotate) || 0,
        drawing: attrs.drawing ?? null,
        original: withoutPlace(attrs),
      } satisfies KeptItem
    }),
  )
  if (editor.isDestroyed) return false

  const { state } = editor
  const places = kept.map(place => findPosition(state, place))
  const isSame = places.every(
    (pos, i) => pos !== null && pictureAt(editor, pos)?.attrs.src === chosen[i].attrs.src,
  )
  if (!isSame) return false // one of them was changed or deleted meanwhile

  const spec: GroupSpec = {
    kind: 'group',
    w: Math.round(right - left),
    h: Math.round(bottom - top),
    items,
  }
  const picture = renderDrawing(spec)
  const { tr, schema } = state
  const sorted = (places as number[]).toSorted((a, b) => a - b)
  for (const pos of sorted.toReversed()) tr.delete(pos, pos + 1)
  const group = schema.nodes.image.create({
    src: picture.src,
    width: picture.width,
    height: picture.height,
    drawing: JSON.stringify(spec),
    posX: Math.round(left),
    posY: Math.round(top),
    wrapType: 'front',
    wrap: 'inline',
    z: nextZ(editor, true),
  })
  tr.insert(sorted[0], group)
  editor.view.dispatch(clearPicks(tr).setSelection(NodeSelection.create(tr.doc, sorted[0])))
  return true
}

const zOf = ({ z }: Attrs): number => Number(z) || 0

/** With its look, crop and mirroring drawn in, since a group draws nothing but pictures. */
async function shownPicture(
  attrs: Attrs,
  w: number,
  h: number,
): Promise<{ src: string; w: number; h: number }> {
  const baked = hasLook(attrs) ? await bakePicture({ ...attrs, width: w, height: h }) : null
  const src = baked?.src ?? attrs.src
  const size = { w: baked?.width ?? w, h: baked?.height ?? h }
  if (!attrs.flipH && !attrs.flipV) return { src, ...size }
  const [sx, sy] = [attrs.flipH ? -1 : 1, attrs.flipV ? -1 : 1]
  const turn = `translate(${sx < 0 ? size.w : 0} ${sy < 0 ? size.h : 0}) scale(${sx} ${sy})`
  const href = String(src).replace(/&/g, '&amp;').replace(/"/g, '&quot;').replace(/</g, '&lt;')
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size.w}" height="${size.h}">` +
    `<image width="${size.w}" height="${size.h}" preserveAspectRatio="none" transform="${turn}" href="${href}"/></svg>`
  return { src: svgDataUrl(svg), ...size }
}

/** Takes the selected group apart; false when the selection is none. */
export function ungroupObject(editor: Editor): boolean {
  const { state } = editor
  const pos = state.selection.from
  const group = pictureAt(editor, pos)
  const spec = group && drawingOf(group.attrs)
  if (!group || spec?.kind !== 'group' || !Array.isArray(spec.items)) return false
  const { z } = group.attrs
  const placeOf = placeIn(editor, pos, spec)
  const members = (spec.items as KeptItem[]).map((item, i) => {
    const original = typeof item.original === 'object' && item.original ? item.original : {}
    return state.schema.nodes.image.create({
      src: item.src,
      drawing: item.drawing ?? null,
      ...withoutPlace(original),
      ...placeOf(item, original),
      wrapType: 'front',
      wrap: 'inline',
      z: (Number(z) || 1) + i,
    })
  })
  editor.view.dispatch(state.tr.replaceWith(pos, pos + 1, members))
  return true
}

/** Where the members of a group are seen, which may have been resized, turned and mirrored since it was made. */
function placeIn(editor: Editor, pos: number, spec: GroupSpec) {
  const { attrs } = pictureAt(editor, pos)!
  const size = {
    w: Number(attrs.width) || Number(spec.w) || 1,
    h: Number(attrs.height) || Number(spec.h) || 1,
  }
  const rect = isPositioned(attrs) ? null : pageRect(editor, pos)
  const corner = rect ?? { x: Number(attrs.posX) || 0, y: Number(attrs.posY) || 0 }
  const { w, h } = rect ?? size
  const middle = { x: corner.x + w / 2, y: corner.y + h / 2 }
  const [across, down] = [size.w / (Number(spec.w) || size.w), size.h / (Number(spec.h) || size.h)]
  const turn = Number(attrs.rotate) || 0
  const [cos, sin] = [Math.cos((turn * Math.PI) / 180), Math.sin((turn * Math.PI) / 180)]
  const isMirrored = Boolean(attrs.flipH) !== Boolean(attrs.flipV)

  return (item: KeptItem, original: Attrs) => {
    const [itemW, itemH] = [Number(item.w) || 0, Number(item.h) || 0]
    const own = Number(original.rotate ?? item.rotate) || 0
    // A member that lies on its side grows upwards when its group grows wider.
    const [wider, higher] = Math.round(own / 90) % 2 ? [down, across] : [across, down]
    const width = Math.round((Number(original.width) || itemW) * wider)
    const height = Math.round((Number(original.height) || itemH) * higher)
    const x = ((Number(item.x) || 0) + itemW / 2) * across - size.w / 2
    const y = ((Number(item.y) || 0) + itemH / 2) * down - size.h / 2
    const [dx, dy] = [attrs.flipH ? -x : x, attrs.flipV ? -y : y]
    return {
      width: width || null,
      height: height || null,
      rotate: ((((isMirrored ? -own : own) + turn) % 360) + 360) % 360,
      flipH: Boolean(original.flipH) !== Boolean(attrs.flipH),
      flipV: Boolean(original.flipV) !== Boolean(attrs.flipV),
      posX: Math.round(middle.x + dx * cos - dy * sin - width / 2),
      posY: Math.round(middle.y + dx * sin + dy * cos - height / 2),
    }
  }
}
