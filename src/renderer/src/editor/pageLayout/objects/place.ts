// Pictures as objects on a page: where they stand, how text runs around them, and which lies in front.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { tr as translate } from '../../../i18n'
import { drawingOf, setImageAttrs } from '../../insert'
import { seenSize } from '../../pictures'
import { pageAt, pagesOf } from '../../positions'
import { placesOf } from '../../positions/places'
import { zoomOf } from '../measure/elements'
import { isSideBySide } from '../measure/upright'
import { type DocLayout, effectiveLayout, type PageBox, pageBox } from '../model'
import { isPositioned } from '../model/spots'
import { captionedPicture, moveCaptioned, placeBetween, unboxCaptioned } from './captionBox'
import { pickedPositions } from './picks'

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

type Attrs = Record<string, any>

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

const placedPictures = (editor: Editor) =>
  placesOf(editor.state.doc, 'image').filter(({ node }) => isPositioned(node.attrs))

export function nextZ(editor: Editor, top: boolean): number {
  const order = placedPictures(editor).map(({ node }) => Number(node.attrs.z) || 0)
  return top ? Math.max(0, ...order) + 1 : Math.min(0, ...order) - 1
}

/** Changes the selected picture and keeps it in view, wherever that takes it. */
function arrange(editor: Editor, attrs: Attrs): boolean {
  if (!setImageAttrs(editor, attrs)) return false
  pagesOf(editor)?.measure()
  const frame = editor.view.nodeDOM(editor.state.selection.from)
  if (frame instanceof HTMLElement) frame.scrollIntoView({ block: 'nearest' })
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
    const spot = isPositioned(attrs) ? null : pageRect(editor, editor.state.selection.from)
    return arrange(editor, {
      ...seenSize(editor, editor.state.selection.from),
      wrapType: kind,
      wrap: 'inline',
      posX: isPositioned(attrs) ? attrs.posX : Math.round(spot?.x ?? UNKNOWN_SPOT),
      posY: isPositioned(attrs) ? attrs.posY : Math.round(spot?.y ?? UNKNOWN_SPOT),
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
    wrapType: kind,
    wrap: kind === 'topBottom' || isPositioned(attrs) ? 'inline' : side,
  })
}

function sideOfText(editor: Editor): 'left' | 'right' {
  const { view, state } = editor
  const frame = view.nodeDOM(state.selection.from)
  const isRtl =
    getComputedStyle(view.dom).direction === 'rtl' ||
    (frame instanceof Element && frame.closest('[dir="rtl"]') !== null)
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

const floatingWrap = (attrs: Attrs): WrapKind => {
  const wrap = wrapOf(attrs)
  return wrap === 'inline' ? 'square' : wrap
}

function selectPicture(tr: Transaction, pos: number): Transaction {
  return tr.setSelection(NodeSelection.create(tr.doc, pos))
}

/** Moves a placed picture by so many places towards the front; infinity takes it all the way. */
export function stack(editor: Editor, pos: number, by: number): void {
  const order = placedPictures(editor)
    .map(({ node, pos }) => ({ pos, attrs: node.attrs }))
    .sort((a, b) => (Number(a.attrs.z) || 0) - (Number(b.attrs.z) || 0))
  const from = order.findIndex(picture => picture.pos === pos)
  const to = Math.min(order.length - 1, Math.max(0, from + by))
  if (from < 0 || to === from) return
  order.splice(to, 0, ...order.splice(from, 1))
  const { tr } = editor.state
  order.forEach(({ pos: at, attrs }, i) => {
    const z = attrs.wrapType === 'behind' ? i - order.length : i + 1
    if (attrs.z !== z) tr.setNodeAttribute(at, 'z', z)
  })
  editor.view.dispatch(selectPicture(tr, pos))
}

export function bringForward(editor: Editor, all = false): void {
  stack(editor, editor.state.selection.from, all ? Number.POSITIVE_INFINITY : 1)
}

export function sendBackward(editor: Editor, all = false): void {
  stack(editor, editor.state.selection.from, all ? Number.NEGATIVE_INFINITY : -1)
}

/** The spot at which a picture covers `rect`: a turned one has its centre, but another corner. */
export function spotOf(attrs: Attrs, { x, y, w, h }: Omit<PageRect, 'page'>): { posX: number; posY: number } {
  const inset = (covered: number, own: unknown) =>
    attrs.rotate && Number(own) ? (covered - Number(own)) / 2 : 0
  return { posX: Math.round(x + inset(w, attrs.width)), posY: Math.round(y + inset(h, attrs.height)) }
}

export type Alignment = Horizontal | Vertical | 'distributeH' | 'distributeV'

/** The picked pictures, or the selected one, with their places on the page and as large as they are seen. */
export function chosenPictures(editor: Editor): { pos: number; attrs: Attrs; rect: PageRect }[] {
  const picks = pickedPositions(editor)
  const positions = picks.length ? picks : [editor.state.selection.from]
  return positions.flatMap(pos => {
    const picture = pictureAt(editor, pos)
    const rect = picture && pageRect(editor, pos)
    return rect ? [{ pos, attrs: { ...picture.attrs, ...seenSize(editor, pos) }, rect }] : []
  })
}

export function alignObjects(
  editor: Editor,
  layout: DocLayout,
  how: Alignment,
  to: 'page' | 'margin' | 'selected',
): void {
  const isSideways = how === 'left' || how === 'center' || how === 'right'
  const moved = isSideways && !pickedPositions(editor).length && moveCaptioned(editor, how)
  if (moved) {
    editor.view.dispatch(moved.scrollIntoView())
    return
  }
  const pictures = chosenPictures(editor)
  if (!pictures.length) return
  const rects = pictures.map(({ rect }) => ({ ...rect }))
  const page = pageBox(effectiveLayout(layout))
  const box =
    to === 'selected' && rects.length > 1
      ? boundsOf(rects)
      : to === 'page'
        ? { left: 0, top: 0, right: page.w, bottom: page.h }
        : { left: page.left, top: page.top, right: page.w - page.right, bottom: page.h - page.bottom }
  if (how === 'distributeH') distribute(rects, 'x', 'w', box.left, box.right)
  else if (how === 'distributeV') distribute(rects, 'y', 'h', box.top, box.bottom)
  else {
    for (const rect of rects) {
      if (how === 'left') rect.x = box.left
      else if (how === 'center') rect.x = (box.left + box.right - rect.w) / 2
      else if (how === 'right') rect.x = box.right - rect.w
      else if (how === 'top') rect.y = box.top
      else if (how === 'middle') rect.y = (box.top + box.bottom - rect.h) / 2
      else rect.y = box.bottom - rect.h
    }
  }
  const { tr } = editor.state
  pictures.forEach(({ pos, attrs }, i) => {
    const next = {
      ...attrs,
      ...spotOf(attrs, rects[i]),
      wrapType: floatingWrap(attrs),
      wrap: 'inline',
      z: attrs.z ?? 1,
    }
    tr.setNodeMarkup(pos, undefined, next, editor.state.doc.nodeAt(pos)?.marks)
  })
  if (!pickedPositions(editor).length) selectPicture(tr, pictures[0].pos)
  editor.view.dispatch(tr)
}

export function boundsOf(rects: readonly PageRect[]) {
  return {
    left: Math.min(...rects.map(({ x }) => x)),
    top: Math.min(...rects.map(({ y }) => y)),
    right: Math.max(...rects.map(({ x, w }) => x + w)),
    bottom: Math.max(...rects.map(({ y, h }) => y + h)),
  }
}

function distribute(rects: PageRect[], at: 'x' | 'y', side: 'w' | 'h', from: number, to: number): void {
  const sorted = [...rects].sort((a, b) => a[at] - b[at])
  const taken = sorted.reduce((sum, rect) => sum + rect[side], 0)
  const gap = sorted.length > 1 ? (to - from - taken) / (sorted.length - 1) : 0
  let next = from
  for (const rect of sorted) {
    rect[at] = next
    next += rect[side] + gap
  }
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

const KIND_NAMES: Record<string, string> = {
  shape: 'شكل',
  wordart: 'WordArt',
  smartart: 'SmartArt',
  chart: 'مخطط',
  signature: 'توقيع',
  esign: 'حقل توقيع',
  icon: 'أيقونة',
  equation: 'معادلة',
  group: 'مجموعة',
}
const PICTURE = 'صورة'
const TEXT_BOX = 'مربع نص'

export interface ObjectEntry {
  pos: number
  kind: string
  name: string
  hidden: boolean
  z: number
  positioned: boolean
}

/** Every picture and text box, the one in front first. */
export function listObjects(editor: Editor): ObjectEntry[] {
  const entries: ObjectEntry[] = []
  const counts = new Map<string, number>()
  const { doc } = editor.state
  for (const { node, pos } of [...placesOf(doc, 'image'), ...placesOf(doc, 'textBox')]) {
    const isPicture = node.type.name === 'image'
    const { attrs } = node
    const drawn = isPicture ? drawingOf(attrs)?.kind : undefined
    const kind = !isPicture
      ? TEXT_BOX
      : drawn && Object.hasOwn(KIND_NAMES, drawn)
        ? KIND_NAMES[drawn]
        : PICTURE
    const count = (counts.get(kind) ?? 0) + 1
    counts.set(kind, count)
    entries.push({
      pos,
      kind,
      name: attrs.name || `${translate(kind)} ${count}`,
      hidden: Boolean(attrs.hidden),
      z: isPicture ? Number(attrs.z) || 0 : 0,
      positioned: isPicture && isPositioned(attrs),
    })
  }
  return entries.sort((a, b) => b.z - a.z || a.pos - b.pos)
}

export function setObjectAttrs(editor: Editor, pos: number, attrs: Attrs): void {
  const { doc, tr } = editor.state
  const node = doc.nodeAt(pos)
  if (node) editor.view.dispatch(tr.setNodeMarkup(pos, undefined, { ...node.attrs, ...attrs }, node.marks))
}

export function selectObject(editor: Editor, pos: number): void {
  if (!editor.state.doc.nodeAt(pos)) return
  editor.view.dispatch(selectPicture(editor.state.tr, pos).scrollIntoView())
  editor.view.focus()
}

export function setAllHidden(editor: Editor, hidden: boolean): void {
  const { doc, tr } = editor.state
  doc.descendants((node, pos) => {
    const isObject = node.type.name === 'image' || node.type.name === 'textBox'
    if (isObject && Boolean(node.attrs.hidden) !== hidden) tr.setNodeAttribute(pos, 'hidden', hidden)
  })
  if (tr.docChanged) editor.view.dispatch(tr)
}
