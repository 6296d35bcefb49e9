// Pictures that stand at a spot of their own on a page, and the room that the text leaves around them.
import type { EditorView } from '@tiptap/pm/view'
import { placesOf } from '../../positions/places'
import type { PageContributor } from '../contributor'
import { div } from '../draw/bands'
import { nodeLook } from '../draw/decorations'
import { type DocLayout, pageBox } from '../model'

/** Page px from the corner of the page that holds the picture's paragraph. */
export interface PlacedObject {
  pos: number
  page: number
  x: number
  y: number
  w: number
  h: number
  z: number
  wrap: string
}

const CLEAR = 9 // px beside and under a picture
const CLEAR_ABOVE = 12 // px more above it
const ABOVE_BOTTOM = 8 // px above the bottom margin, where no room is taken any more
const MIDDLE = [0.35, 0.65] // of the page's width: a picture over all of it leaves no text beside it
const UNKNOWN_SIDE = 100 // px

const numberOf = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

export const isPositioned = ({ posX, posY }: Record<string, unknown>): boolean =>
  posX !== null && posX !== undefined && posY !== null && posY !== undefined

/** In document order; only pictures that stand directly in a paragraph of the text itself. */
export function placedObjects(view: EditorView, pageAt: (pos: number) => number): PlacedObject[] {
  const { doc } = view.state
  const objects: PlacedObject[] = []
  for (const { node, pos } of placesOf(doc, 'image')) {
    const { attrs } = node
    if (!isPositioned(attrs) || attrs.hidden) continue
    const $pos = doc.resolve(pos)
    if ($pos.depth !== 1) continue
    const side = (name: 'width' | 'height') => {
      const given = numberOf(attrs[name])
      if (given) return given
      const element = view.nodeDOM(pos)
      const shown = element instanceof HTMLElement ? element : null
      return (name === 'width' ? shown?.offsetWidth : shown?.offsetHeight) || UNKNOWN_SIDE
    }
    objects.push({
      pos,
      page: pageAt($pos.before()),
      x: numberOf(attrs.posX),
      y: numberOf(attrs.posY),
      w: side('width'),
      h: side('height'),
      z: numberOf(attrs.z) || 1,
      wrap: attrs.wrapType || 'square',
    })
  }
  return objects
}

const takesRoom = ({ wrap }: PlacedObject) => wrap !== 'behind' && wrap !== 'front'

/** A float at the top of the page's text that keeps it clear of a picture; null where it need not. */
export function exclusion(object: PlacedObject, layout: DocLayout, share: number): HTMLElement | null {
  const { x, y, w, h, wrap } = object
  if (!takesRoom(object)) return null
  const box = pageBox(layout)
  const textTop = box.top + share
  const top = Math.max(0, y - CLEAR - CLEAR_ABOVE - textTop)
  const bottom = Math.min(y + h + CLEAR, box.h - box.bottom - ABOVE_BOTTOM) - textTop
  if (bottom <= top) return null
  const isAcross = wrap === 'topBottom' || (x < MIDDLE[0] * box.w && x + w > MIDDLE[1] * box.w)
  const isLeft = isAcross || x + w / 2 < box.w / 2
  const [width, from, to] = isAcross
    ? [box.w, 0, box.w]
    : isLeft
      ? [x + w + CLEAR, Math.max(0, x - CLEAR), x + w + CLEAR]
      : [box.w - x + CLEAR, 0, w + 2 * CLEAR]
  const float = document.createElement('div')
  float.className = 'pw-exclusion'
  float.style.cssFloat = isLeft ? 'left' : 'right'
  float.style.width = `${width}px`
  float.style.height = `${bottom}px`
  float.style.shapeOutside = `polygon(${from}px ${top}px, ${to}px ${top}px, ${to}px ${bottom}px, ${from}px ${bottom}px)`
  return float
}

/** The name by which the pictures of a page find its corner. */
const pageAnchor = (page: number): string => `--page-${page}`

/** From the page's own corner, wherever that came to stand on screen or on paper. */
function spotOf({ page, x, y, z, wrap }: PlacedObject): string {
  const above = `(${page} - 1) * var(--page-step)`
  const corner = `top: calc(${above} + ${y}px); left: ${x}px`
  const anchored = `top: calc(anchor(top, calc(${above})) + ${y}px); left: calc(anchor(left, 0px) + ${x}px)`
  const order = wrap === 'behind' ? Math.min(-1, z) : Math.max(1, z) + 1 // above what floats in the text
  // A browser that knows no anchors keeps the first spot.
  return `position: absolute; ${corner}; position-anchor: ${pageAnchor(page)}; ${anchored}; z-index: ${order}`
}

export const placedPictures: PageContributor = {
  name: 'placedPictures',
  onPage: ({ view, pageAt }) => {
    const pages = new Set(placedObjects(view, pageAt).map(({ page }) => page))
    if (!pages.size) return null
    return page => {
      if (!pages.has(page)) return null
      const draw = () => {
        const corner = div('pw-corner')
        corner.style.setProperty('anchor-name', pageAnchor(page))
        return [corner]
      }
      return { key: 'corner', draw }
    }
  },
  aboveText: ({ view, pageAt, layout }) => {
    const objects = placedObjects(view, pageAt).filter(takesRoom)
    if (!objects.length) return null
    return (page, share) => {
      const own = objects.filter(object => object.page === page)
      const floats = () => own.map(object => exclusion(object, layout, share)).filter(float => float !== null)
      if (!own.length) return null
      const key = own.map(({ x, y, w, h, wrap }) => [x, y, w, h, wrap].join()).join(';')
      return { key: `${key}@${share}`, draw: floats }
    }
  },
  decorations: ({ view, pageAt }) =>
    placedObjects(view, pageAt).map(object =>
      nodeLook(object.pos, object.pos + 1, { 'data-object-placed': 'true', style: spotOf(object) }),
    ),
}
