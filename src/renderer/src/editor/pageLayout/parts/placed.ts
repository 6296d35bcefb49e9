// Pictures that stand at a spot of their own on a page, and the room that the text leaves around them.
import type { Node as PmNode } from '@tiptap/pm/model'
import { Decoration, type EditorView } from '@tiptap/pm/view'
import { turnedRoom } from '../../insert'
import { letteredSide, type Side } from '../../paragraph'
import { placesOf } from '../../positions/objectPositions'
import { isFree, isPositioned } from '../../schema/spots'
import type { PageContributor, Pass } from '../contributor'
import { div, widgetRoot } from '../draw/bands'
import { nodeLook } from '../draw/looks'
import { floatsOf } from '../measure/floats'
import type { PageBox } from '../model'
import { isList } from '../model/flow'
import type { PageFlow } from '../model/pageFlow'
import {
  type Box,
  CLEAR,
  CLEAR_ABOVE,
  liftsOf,
  loweredUnder,
  type Stretch,
  stretchesAbove,
  stretchesUnder,
} from '../model/rooms'

/** Page px from the corner of the page that holds the picture's paragraph. */
export interface PlacedObject {
  pos: number
  page: number
  x: number
  y: number
  w: number
  h: number
  /** What it covers more on each side, because it is turned. */
  turned: { x: number; y: number }
  z: number
  wrap: string
  /** The directions of the lists that may stand beside it. */
  lists: ReadonlySet<Side>
  /** The paragraph from whose top `y` counts, instead of the page's corner. */
  paragraph?: Paragraph
  /** Of one without a size of its own, which documents made earlier have. */
  widest?: number
}

interface Paragraph {
  from: number
  to: number
  name: string // by which the picture finds it
  lowest: number // page px: further down the picture would hang over to the next sheet
}

const UNKNOWN_SIDE = 100 // px
const NO_LISTS: ReadonlySet<Side> = new Set()
const BULLETS = 24 // px more for the numbers and bullets of lists, which stand before their lines

const numberOf = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

/** A picture that fits its sheet never hangs over to the next, where paper would cut it off. */
function onSheet(y: number, height: number, box: PageBox, wrap: unknown): number {
  const most = box.h - Math.min(height, isFree(wrap) ? box.h : box.contentH)
  return Math.min(Math.max(0, most), Math.max(Math.min(0, most), y))
}

const NEAR = 3000 // letters, about a page

/** The directions of the lists up to a page before and after a block. */
function listsNear(doc: PmNode, index: number): Set<Side> {
  const sides = new Set<Side>()
  for (const step of [-1, 1]) {
    let letters = 0
    for (let i = index + step; i >= 0 && i < doc.childCount && letters < NEAR; i += step) {
      const node = doc.child(i)
      if (node.type.name === 'pageBreak') break
      letters += node.nodeSize
      if (!isList(node)) continue
      const beginning = node.textBetween(0, Math.min(node.content.size, 200), ' ')
      sides.add(letteredSide(node.attrs.dir, beginning) ?? 'rtl')
    }
  }
  return sides
}

/** In document order; only pictures that stand directly in a paragraph of the text itself. */
function placedObjects(view: EditorView, box: PageBox, pageAt = (_pos: number) => 1): PlacedObject[] {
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
    const [w, h] = [side('width'), side('height')]
    const turned = turnedRoom({ ...attrs, width: w, height: h })
    const [from, to] = [$pos.before(), $pos.after()]
    const lowest = Math.max(0, box.h - h - turned.y)
    const name = `--paragraph-${$pos.index(0)}`
    const paragraph = attrs.fromParagraph ? { from, to, name, lowest } : undefined
    const y = numberOf(attrs.posY)
    objects.push({
      pos,
      page: pageAt(from),
      x: numberOf(attrs.posX),
      y: paragraph ? y : onSheet(y - turned.y, h + 2 * turned.y, box, attrs.wrapType) + turned.y,
      ...(paragraph && { paragraph }),
      w,
      h,
      turned,
      z: numberOf(attrs.z) || 1,
      wrap: attrs.wrapType || 'square',
      lists: isFree(attrs.wrapType) ? NO_LISTS : listsNear(doc, $pos.index(0)),
      ...(!numberOf(attrs.width) && { widest: box.textW }),
    })
  }
  return objects
}

/** The room that the text leaves around a picture, from the corner of the text; null where it leaves none. */
function roomOf({ x, y, w, h, turned, wrap, lists }: PlacedObject, { left, top }: PageBox): Box | null {
  if (isFree(wrap)) return null
  const isAcross = wrap === 'topBottom'
  return {
    left: isAcross
      ? Number.NEGATIVE_INFINITY
      : x - turned.x - CLEAR - (lists.has('rtl') ? BULLETS : 0) - left,
    right: isAcross
      ? Number.POSITIVE_INFINITY
      : x + w + turned.x + CLEAR + (lists.has('ltr') ? BULLETS : 0) - left,
    top: y - turned.y - CLEAR - CLEAR_ABOVE - top,
    bottom: y + h + turned.y + CLEAR - top,
  }
}

/** By the block that holds the pictures. */
export function placedBoxes(view: EditorView, box: PageBox): Map<number, Box[]> {
  const boxes = new Map<number, Box[]>()
  const { doc } = view.state
  for (const object of placedObjects(view, box)) {
    const room = roomOf(object, box)
    if (!room) continue
    const holder = doc.resolve(object.pos).before()
    boxes.set(holder, [...(boxes.get(holder) ?? []), room])
  }
  return boxes
}

/** Where the pictures are drawn: above the notes of their pages, and under what began on the page before. */
function shownObjects({ view, box, flow, pageAt }: Pass): PlacedObject[] {
  const objects = placedObjects(view, box, pageAt)
  const moves = new Map<PlacedObject, number>()
  for (const page of new Set([...flow.liftedOver.keys(), ...flow.coveredTo.keys()])) {
    const held = objects.filter(object => object.page === page && roomOf(object, box))
    const rooms = held.map(object => roomOf(object, box)!)
    const lowered = loweredUnder(rooms, box, flow.coveredTo.get(page) ?? 0)
    liftsOf(lowered, box.contentH, flow.liftedOver.get(page) ?? 0).forEach((lift, i) => {
      moves.set(held[i], lowered[i].top - rooms[i].top - lift)
    })
  }
  return objects.map(object => ({ ...object, y: object.y + (moves.get(object) ?? 0) }))
}

/** The name by which the pictures of a page find its corner. */
const pageAnchor = (page: number): string => `--page-${page}`

/** From the page's own corner, wherever that came to stand on screen or on paper. */
function spotOf({ page, x, y, z, wrap, widest, paragraph }: PlacedObject): string {
  const above = `(${page} - 1) * var(--page-step)`
  const corner = `top: calc(${above} + ${y}px); left: ${x}px`
  // A paragraph that moves its pictures itself, as in a column, has its own corner.
  const onPage = (down: number) => `anchor(${pageAnchor(page)} top, calc(${above})) + ${down}px`
  const top = paragraph
    ? `min(anchor(${paragraph.name} top, 0px) + ${y}px, ${onPage(paragraph.lowest)})`
    : onPage(y)
  const anchored = `top: calc(${top}); left: calc(anchor(left, 0px) + ${x}px)`
  const order = wrap === 'behind' ? Math.min(-1, z) : Math.max(1, z) + 1 // above what floats in the text
  // A browser that knows no anchors keeps the first spot.
  // As wide as it is, also where it hangs over the paper's edge.
  const width = `width: max-content${widest ? `; max-width: ${widest}px` : ''}`
  return `position: absolute; ${width}; ${corner}; position-anchor: ${pageAnchor(page)}; ${anchored}; z-index: ${order}`
}

/** Notes at the page's foot would run around a float that reaches down to them. */
function aboveNotes({ rooms, noteHeights }: PageFlow, { contentH }: PageBox, page: number): Stretch[] {
  const { stretches, after } = rooms.get(page)!
  return stretchesAbove(stretches, contentH - (noteHeights.get(page) ?? 0) - (after?.height ?? 0))
}

/** Left and right, where the floats of a page stand. */
const floatMargins =
  ({ box, flow, marginsOf }: Pass) =>
  (page: number): [number, number] =>
    flow.moved.has(page) ? [box.left, box.right] : marginsOf(page)

/** A page that begins inside a block has its floats after the page's end in a paragraph, and else after the block. */
function floatsInText(pass: Pass): Decoration[] {
  const { flow, box } = pass
  const marginsOf = floatMargins(pass)
  return [...flow.rooms].flatMap(([page, { inset, after, start = 0 }]) => {
    if (!inset && !after) return []
    const stretches = aboveNotes(flow, box, page)
    const place = inset ? 'inText' : after?.underFloats ? 'underFloats' : 'between'
    const [left, right] = inset ? [-inset[0], -inset[1]] : marginsOf(page)
    const draw = () => {
      const floats = document.createElement(inset ? 'span' : 'div')
      floats.className = inset ? 'pw-floats' : 'pw-floats page-widget'
      floats.contentEditable = 'false'
      if (after) floats.style.margin = `0 ${-box.right}px 0 ${-box.left}px`
      floats.append(...floatsOf(stretches, box.textW, left, right, place))
      return floats
    }
    const key = JSON.stringify(['floats', place, stretches, left, right])
    const options = { side: inset ? -0.9 : -1.1, key, ignoreSelection: true, stopEvent: () => true }
    return Decoration.widget(after?.pos ?? start, draw, inset ? { ...options, marks: [] } : options)
  })
}

const LEAST_END = 60 // px: no page's end finds room in less

/** In columns that go on from the page before: from behind the block with which the page begins up to the page's top. */
function raisedFloats(pass: Pass): Decoration[] {
  const { flow, box } = pass
  const marginsOf = floatMargins(pass)
  return [...flow.rooms].flatMap(([page, { begun, stretches: taken }]) => {
    if (!begun || !taken.length) return []
    const { pos, y, margin, under } = begun
    const stretches = stretchesUnder(aboveNotes(flow, box, page), under)
    const [left, right] = marginsOf(page)
    const draw = () => {
      const root = widgetRoot(margin + y - under + 1, -margin, box)
      root.classList.add('pw-floats')
      root.append(
        div('pw-open', 1),
        ...floatsOf(stretches, box.textW, left, right, under ? 'between' : 'above'),
        div('pw-open', y - under),
      )
      return root
    }
    const key = JSON.stringify(['raised', stretches, left, right, y, margin, under])
    // Right after the block, above what stands between it and the next one.
    return Decoration.widget(pos, draw, { side: -1.3, key, ignoreSelection: true, stopEvent: () => true })
  })
}

/** A page's end inside text would stand between the last line and a picture further down, if it found room there. */
function closedRests({ flow }: Pass): Decoration[] {
  return [...flow.rooms.values()].flatMap(({ rest }) => {
    if (!rest || rest.height < LEAST_END) return []
    const height = rest.height - 1
    const draw = () => {
      const closed = document.createElement('span')
      closed.className = 'pw-joint pw-closed'
      closed.contentEditable = 'false'
      closed.style.height = `${height}px`
      return closed
    }
    const options = { side: -1.7, marks: [], ignoreSelection: true, stopEvent: () => true }
    return Decoration.widget(rest.pos, draw, { ...options, key: `closed|${height}` })
  })
}

export const placedPictures: PageContributor = {
  name: 'placedPictures',
  onPage: ({ view, box, pageAt }) => {
    const pages = new Set(placedObjects(view, box, pageAt).map(({ page }) => page))
    if (!pages.size) return null
    return page => {
      if (!pages.has(page)) return null
      const draw = () => {
        const corner = div('pw-corner')
        corner.style.setProperty('anchor-name', pageAnchor(page))
        return [corner]
      }
      return { key: pageAnchor(page), draw }
    }
  },
  aboveText: pass => {
    const { flow, box } = pass
    if (!flow.rooms.size) return null
    const marginsOf = floatMargins(pass)
    return page => {
      const room = flow.rooms.get(page)
      const under = room?.begun?.under
      if (!room || room.inset || under === 0 || (room.after && !room.after.underFloats)) return null
      // Those that come among other floats further down have only their barrier here.
      const end = room.after ? 0 : (under ?? Number.POSITIVE_INFINITY)
      const stretches = stretchesAbove(aboveNotes(flow, box, page), end)
      if (!stretches.length && !room.after) return null
      const [left, right] = marginsOf(page)
      return {
        key: JSON.stringify([stretches, left]),
        draw: () => floatsOf(stretches, box.textW, left, right, 'above'),
      }
    }
  },
  decorations: pass => {
    const objects = shownObjects(pass)
    const paragraphs = new Map(
      objects.flatMap(({ paragraph }) => (paragraph ? [[paragraph.from, paragraph]] : [])),
    )
    return objects
      .map(object =>
        nodeLook(object.pos, object.pos + 1, {
          'data-object-placed': `${object.x},${object.y}`,
          ...(isFree(object.wrap) && { 'data-object-free': String(object.wrap) }),
          style: spotOf(object),
        }),
      )
      .concat(
        [...paragraphs.values()].map(({ from, to, name }) =>
          nodeLook(from, to, { style: `anchor-name: ${name}` }),
        ),
        floatsInText(pass),
        raisedFloats(pass),
        closedRests(pass),
      )
  },
}
