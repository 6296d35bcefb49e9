// A finished stroke becomes a picture on the page under the pen.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { tr } from '../../i18n'
import { inkOf, inkSvg, type PenSpec } from '../../ink'
import { pagesOf } from '../positions'
import { asOneStep } from '../undo/steps'

const INK_LAYER = 500

interface PageOnScreen {
  page: number
  corner: DOMRect
  zoom: number
}

/** Of the pages in the column nearest to the point, the last that begins above it, else the first. */
function pageUnder({ view }: Editor, x: number, y: number): PageOnScreen | null {
  const bands = [...view.dom.querySelectorAll<HTMLElement>('.pw-header[data-page]')]
    .map(band => ({ band, corner: band.getBoundingClientRect() }))
    .map(found => ({ ...found, away: Math.max(found.corner.left - x, x - found.corner.right, 0) }))
  const nearest = Math.min(...bands.map(({ away }) => away))
  const column = bands.filter(({ away }) => away < nearest + 1)
  const found = column.findLast(({ corner }) => corner.top <= y) ?? column.at(0)
  if (!found) return null
  const { band, corner } = found
  return { page: Number(band.dataset.page), corner, zoom: corner.width / band.offsetWidth || 1 }
}

/** An update of a generated table replaces its rows, with whatever hangs from them. */
const canHoldInk = ({ type, attrs }: PmNode) =>
  (type.name === 'paragraph' || type.name === 'heading') && !attrs.gen

/** The end of the paragraph nearest to `near` that begins on the page: a picture stands on its paragraph's page. */
export function anchorOn(editor: Editor, page: number, near: number): number | null {
  const oracle = pagesOf(editor)
  const isOnPage = (pos: number) => !oracle || oracle.pages < 2 || oracle.pageAt(pos) === page
  let anchor: number | null = null
  let least = Number.POSITIVE_INFINITY
  editor.state.doc.forEach((block, pos) => {
    if (Math.abs(pos - near) >= least || !canHoldInk(block) || !isOnPage(pos)) return
    least = Math.abs(pos - near)
    anchor = pos + block.nodeSize - 1
  })
  return anchor
}

/** `points`: x and y in turn, in the window. False when there is no page, or no paragraph on it to hang from. */
export function placeStroke(
  editor: Editor,
  points: readonly number[],
  pen: PenSpec,
  ms: number,
  toShape: boolean,
): boolean {
  const { view, state } = editor
  const [left, top] = points
  const under = points.length ? pageUnder(editor, left, top) : null
  if (!under) return false
  const { page, corner, zoom } = under
  const at = anchorOn(editor, page, view.posAtCoords({ left, top })?.pos ?? state.selection.from)
  if (at === null) return false

  const onPage = points.map((value, i) => (value - (i % 2 ? corner.top : corner.left)) / zoom)
  const { spec, x, y } = inkOf({ pen, points: onPage, ms, toShape, pad: Math.ceil(pen.width / 2) + 2 })
  const [width, height] = [Math.ceil(spec.w0), Math.ceil(spec.h0)]
  const picture = state.schema.nodes.image.create({
    src: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(inkSvg(spec, width, height))}`,
    width,
    height,
    alt: tr('حبر'),
    ink: true,
    inkSpec: JSON.stringify(spec),
    wrapType: 'front',
    posX: Math.round(x),
    posY: Math.round(y),
    z: INK_LAYER,
  })
  asOneStep(editor, () => view.dispatch(state.tr.insert(at, picture)))
  pagesOf(editor)?.measure() // only a pass over the pages puts the picture at its spot
  return true
}
