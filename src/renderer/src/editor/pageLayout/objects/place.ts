// Pictures as objects on a page: where they stand, and how text runs around them.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { setImageAttrs } from '../../insert'
import { seenSize } from '../../pictures'
import { pageAt, pagesOf } from '../../positions'
import { isPositioned } from '../../schema/spots'
import { zoomOf } from '../measure/elements'
import { isSideBySide } from '../measure/upright'
import { type DocLayout, effectiveLayout, type PageBox, pageBox } from '../model'
import { captionedPicture, moveCaptioned, placeBetween, unboxCaptioned } from './captionBox'
import { nextZ } from './order'

const WRAP_KINDS = [
  { id: 'inline', label: 'مع النص' },
  { id: 'square', label: 'مربع', en: 'Square' },
  { id: 'tight', label: 'محكم' },
  { id: 'through', label: 'عبر' },
  { id: 'topBottom', label: 'أعلى وأسفل' },
  { id: 'behind', label: 'خلف النص' },
  { id: 'front', label: 'أمام النص' },
] as const
export type WrapKind = (typeof WRAP_KINDS)[number]['id']

export type Attrs = Record<string, any>

/** Page px from the corner of the picture's page. */
export interface PageRect {
  x: number
  y: number
  w: number
  h: number
  page: number
}

const UNKNOWN_SPOT = 96 // px
const UNKNOWN_SIDE = 100 // px

/** Null for a picture that is not on screen, or whose page is not. */
export function pageRect(editor: Editor, pos: number): PageRect | null {
  const frame = editor.view.nodeDOM(pos)
  if (!(frame instanceof HTMLElement)) return null
  const picture = frame.querySelector('img') ?? frame
  const page = pageAt(editor, pos)
  const band = editor.view.dom.querySelectorAll('.pw-header')[page - 1]
  if (!band) return null
  const zoom = zoomOf(editor.view)
  const corner = band.getBoundingClientRect()
  const { left, top, width, height } = picture.getBoundingClientRect()
  return {
    x: (left - corner.left) / zoom,
    y: (top - corner.top) / zoom,
    w: width / zoom,
    h: height / zoom,
    page,
  }
}

/** The page on which most of something stands on the screen, and the top of its paper. */
export function paperUnder(view: EditorView, { left, top, width, height }: DOMRect) {
  const papers = [...view.dom.querySelectorAll('.pw-header')].map(header => header.getBoundingClientRect())
  if (!papers.length) return { page: 1, paper: view.dom.getBoundingClientRect() }
  if (!isSideBySide(view)) {
    const middle = top + height / 2
    const page = Math.max(1, papers.findLastIndex(paper => paper.top <= middle) + 1)
    return { page, paper: papers[page - 1] }
  }
  const middle = left + width / 2
  const distances = papers.map(paper => Math.max(0, paper.left - middle, middle - paper.right))
  const nearest = distances.indexOf(Math.min(...distances))
  return { page: nearest + 1, paper: papers[nearest] }
}

/** The spot at which a picture covers `rect`: a turned one has its centre, but another corner. */
export function spotOf(attrs: Attrs, { x, y, w, h }: Omit<PageRect, 'page'>) {
  const inset = (covered: number, own: unknown) =>
    attrs.rotate && Number(own) ? (covered - Number(own)) / 2 : 0
  return {
    posX: Math.round(x + inset(w, attrs.width)),
    posY: Math.round(y + inset(h, attrs.height)),
    fromParagraph: false,
  }
}

/** The spot on its page of a picture that has one in its paragraph; nothing for all others. */
export function onPage(editor: Editor, pos: number, attrs: Attrs) {
  const rect = attrs.fromParagraph ? pageRect(editor, pos) : null
  return rect && spotOf(attrs, rect)
}

export function wrapOf({ wrapType, wrap }: Attrs): WrapKind {
  return wrapType ?? (wrap === 'left' || wrap === 'right' ? 'square' : 'inline')
}

export function pictureAt(editor: Editor, pos: number): PmNode | null {
  const node = editor.state.doc.nodeAt(pos)
  return node?.type.name === 'image' ? node : null
}

const selectedPicture = (editor: Editor) => pictureAt(editor, editor.state.selection.from)

/** Only a picture that stands directly in a paragraph of the text itself may leave its line. */
export const canFloat = (editor: Editor): boolean =>
  selectedPicture(editor) !== null && editor.state.selection.$from.depth === 1

/** Whether the selected picture stands beside the text in a box, together with its caption. */
export const isBoxed = (editor: Editor): boolean => captionedPicture(editor.state)?.isBoxed ?? false

/** What a menu offers for the selected picture. Text runs around one in a box with its caption, too. */
export function wrapChoices(editor: Editor) {
  const picture = selectedPicture(editor)
  const boxed = isBoxed(editor)
  const current = boxed ? 'square' : picture && wrapOf(picture.attrs)
  return WRAP_KINDS.filter(({ id }) => canFloat(editor) || id === 'inline' || (boxed && id === current)).map(
    kind => ({ ...kind, checked: kind.id === current }),
  )
}

/** Follows the selected picture, wherever its new place or size has taken it. */
export function showPicture(editor: Editor): void {
  pagesOf(editor)?.measure()
  const frame = editor.view.nodeDOM(editor.state.selection.from)
  if (frame instanceof HTMLElement) frame.scrollIntoView({ block: 'nearest' })
}

function arrange(editor: Editor, attrs: Attrs): boolean {
  if (!setImageAttrs(editor, attrs)) return false
  showPicture(editor)
  return true
}

export function setWrap(editor: Editor, kind: WrapKind): boolean {
  const picture = selectedPicture(editor)
  if (!picture) return false
  const { attrs } = picture
  if (kind === 'square' && isBoxed(editor)) return true
  const unboxed = kind === 'inline' && unboxCaptioned(editor)
  if (unboxed) {
    editor.view.dispatch(unboxed.scrollIntoView())
    return true
  }
  if (kind === 'inline')
    return arrange(editor, { wrap: 'inline', wrapType: null, posX: null, posY: null, z: null })
  if (kind === 'behind' || kind === 'front') {
    const spot = pageRect(editor, editor.state.selection.from)
    return arrange(editor, {
      ...seenSize(editor, editor.state.selection.from),
      wrapType: kind,
      wrap: 'inline',
      ...(!isPositioned(attrs) && {
        posX: Math.round(spot?.x ?? UNKNOWN_SPOT),
        posY: Math.round(spot?.y ?? UNKNOWN_SPOT),
      }),
      z: nextZ(editor, kind === 'front'),
    })
  }
  const side = attrs.wrap === 'left' || attrs.wrap === 'right' ? attrs.wrap : sideOfText(editor)
  const boxed = kind !== 'topBottom' && wrapOf(attrs) === 'inline' && moveCaptioned(editor, side)
  if (boxed) {
    editor.view.dispatch(boxed.scrollIntoView())
    return true
  }
  return arrange(editor, {
    ...onPage(editor, editor.state.selection.from, attrs),
    wrapType: kind,
    wrap: kind === 'topBottom' || isPositioned(attrs) ? 'inline' : side,
  })
}

function sideOfText(editor: Editor): 'left' | 'right' {
  const { view, state } = editor
  const frame = view.nodeDOM(state.selection.from)
  // Most lines run by their own letters, and bear no mark.
  const isRtl = [view.dom, frame].some(
    element => element instanceof Element && getComputedStyle(element).direction === 'rtl',
  )
  return isRtl ? 'right' : 'left'
}

export type Vertical = 'top' | 'middle' | 'bottom'
export type Horizontal = 'left' | 'center' | 'right'
export type SpotPreset = `${Vertical}-${Horizontal}`

/** The place of a captioned picture in the text that comes nearest to a height of its page. */
function placeAt(editor: Editor, { contentH, top }: PageBox, share: number): number | undefined {
  const found = captionedPicture(editor.state)
  const frame = editor.view.nodeDOM(editor.state.selection.from)
  if (!found || !(frame instanceof HTMLElement)) return
  const page = pageAt(editor, found.from)
  const corner = editor.view.dom.querySelectorAll('.pw-header')[page - 1]?.getBoundingClientRect().top ?? 0
  const wanted = top + (contentH - frame.offsetHeight) * share
  return placeBetween(editor, found, page, corner + wanted * zoomOf(editor.view))
}

/** Where the box of a picture belongs in the text to stand where the picture is seen now, at a spot of its page. */
export function placeOfSpot(editor: Editor, pos: number): number | undefined {
  const frame = editor.view.nodeDOM(pos)
  if (!(frame instanceof HTMLElement)) return
  const seen = frame.getBoundingClientRect()
  const { page } = paperUnder(editor.view, seen)
  const own = { from: pos, to: pos, isBoxed: true } // it takes no room between the lines
  return placeBetween(editor, own, page, seen.top, seen.left + seen.width / 2)
}

/** The selected picture was let go with its caption, their box at `left` and `top` on the screen. */
export function dropCaptioned(editor: Editor, dropped: DOMRect): void {
  const { view, state } = editor
  const found = captionedPicture(state)
  if (!found) return
  const { page, paper } = paperUnder(view, dropped)
  const middle = dropped.left + dropped.width / 2
  const side = middle < (paper.left + paper.right) / 2 ? 'left' : 'right'
  const at = placeBetween(editor, found, page, dropped.top, middle)
  if (at === undefined && page !== pageAt(editor, found.from)) return // no block begins there
  const moved = moveCaptioned(editor, side, at)
  if (moved) view.dispatch(moved)
}

/** Places the selected picture at one of nine spots between the margins. */
export function setPosition(editor: Editor, layout: DocLayout, preset: SpotPreset): boolean {
  const picture = selectedPicture(editor)
  if (!picture) return false
  const { attrs } = picture
  const size = seenSize(editor, editor.state.selection.from)
  const w = size.width || attrs.width || UNKNOWN_SIDE
  const h = size.height || attrs.height || UNKNOWN_SIDE
  const box = pageBox(effectiveLayout(layout))
  const { left, top, textW, contentH } = box
  const [vertical, horizontal] = preset.split('-') as [Vertical, Horizontal]
  const share = { left: 0, top: 0, center: 0.5, middle: 0.5, right: 1, bottom: 1 }
  const moved = moveCaptioned(editor, horizontal, placeAt(editor, box, share[vertical]))
  if (moved) {
    editor.view.dispatch(moved.scrollIntoView())
    return true
  }
  return arrange(editor, {
    ...size,
    posX: Math.round(left + (textW - w) * share[horizontal]),
    posY: Math.round(top + (contentH - h) * share[vertical]),
    wrapType: floatingWrap(attrs),
    wrap: 'inline',
    z: attrs.z ?? nextZ(editor, true),
  })
}

export const floatingWrap = (attrs: Attrs): WrapKind => {
  const wrap = wrapOf(attrs)
  return wrap === 'inline' ? 'square' : wrap
}

/** Turns or mirrors the selected picture; a number is the new angle in degrees. */
export function rotateObject(editor: Editor, how: 'right' | 'left' | 'flipH' | 'flipV' | number): boolean {
  const picture = selectedPicture(editor)
  if (!picture) return false
  const { attrs } = picture
  if (how === 'flipH' || how === 'flipV') return setImageAttrs(editor, { [how]: !attrs[how] })
  const turned = Number(attrs.rotate) || 0
  const angle = typeof how === 'number' ? how : turned + (how === 'right' ? 90 : -90)
  return setImageAttrs(editor, { rotate: ((angle % 360) + 360) % 360 })
}
