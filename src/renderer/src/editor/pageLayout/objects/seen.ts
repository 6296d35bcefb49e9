// Where pictures are seen, when that is not where their attributes alone put them: other programs don't find it.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { SeenSpot } from '../../schema/json'
import { roomsBeside } from '../measure/beside'
import { px, zoomOf } from '../measure/elements'
import { onPage, paperUnder } from './place'

/** Undefined for a picture that stands where it says. */
export function seenSpot(editor: Editor, { attrs }: PmNode, pos: number): SeenSpot | undefined {
  const { view } = editor
  const { posY, wrap, wrapType } = attrs
  const isBeside = wrap === 'left' || wrap === 'right'
  if (posY === null && !isBeside) return undefined
  const frame = view.nodeDOM(pos)
  if (!(frame instanceof HTMLElement)) return undefined
  const inParagraph = onPage(editor, pos, attrs)
  if (inParagraph) return { posY: inParagraph.posY }
  const [, y] = frame.dataset.objectPlaced?.split(',') ?? []
  if (y)
    return unlessEmpty({
      ...(Math.round(Number(y)) !== posY && { posY: Math.round(Number(y)) }),
      ...(!/^(behind|front)$/.test(wrapType) && movesTable(view, frame) && { isOverTable: true as const }),
    })
  return frame.matches('.img-wrap-left, .img-wrap-right') ? besideOthers(view, frame, wrap) : undefined
}

const unlessEmpty = (spot: SeenSpot) => (Object.keys(spot).length ? spot : undefined)

const ROUNDING = 2 // px

/** Whether a placed picture takes a table, or its last rows, from their place to one under it. */
function movesTable(view: EditorView, frame: HTMLElement): boolean {
  const picture = frame.getBoundingClientRect()
  return [...view.dom.querySelectorAll(':scope > .tableWrapper')].some(block => {
    const table = block.querySelector('table')?.getBoundingClientRect()
    if (!table || table.left >= picture.right || table.right <= picture.left) return false
    const { top } = block.getBoundingClientRect()
    const most = picture.bottom - ROUNDING * zoomOf(view)
    const isAround = table.top < picture.top && table.bottom > picture.bottom
    return isAround || (top < most && table.top >= most && top + table.height > picture.top)
  })
}

function besideOthers(view: EditorView, frame: HTMLElement, side: 'left' | 'right'): SeenSpot | undefined {
  const block = [...view.dom.children].find(child => child.contains(frame))
  const paragraph = frame.closest('p, h1, h2, h3, h4, h5, h6')
  if (!block || !paragraph || frame.closest('td, th, .text-box')) return undefined
  const zoom = zoomOf(view)
  const room = roomsBeside(block, zoom).find(({ picture }) => picture === frame)
  if (!room) return undefined
  const name = side === 'left' ? 'Left' : 'Right'
  /** From the edge of an element to the picture, both with their margins or without. */
  const distance = (element: Element) =>
    (Math.abs(frame.getBoundingClientRect()[side] - element.getBoundingClientRect()[side]) || 0) / zoom
  const [own, lines, outer] = [frame, paragraph, block].map(element => getComputedStyle(element))
  const usual = px(lines[`padding${name}`]) + px(lines[`border${name}Width`]) + px(own[`margin${name}`])
  const aside = distance(paragraph) - usual
  const isLower = (room.top - room.ownTop) / zoom > ROUNDING
  const { top } = paragraph.getBoundingClientRect()
  const { left, width } = frame.getBoundingClientRect()
  const [seen, anchor] = [room.top, top].map(y => paperUnder(view, new DOMRect(left, y, width)))
  return unlessEmpty({
    ...(aside > ROUNDING && { aside: Math.round(distance(block) + px(outer[`margin${name}`])) }),
    ...(isLower && seen.page === anchor.page && { below: Math.round((room.top - top) / zoom) }),
  })
}
