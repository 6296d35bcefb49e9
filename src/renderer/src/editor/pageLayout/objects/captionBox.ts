// A picture beside the text and its caption: both go into a text box without lines, so that they stay together. Several
// pictures in one line with one caption are one figure.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, type Transaction } from '@tiptap/pm/state'
import { pageAt } from '../../positions'
import { isPositioned } from '../../schema/spots'

const BOX_EDGES = 26 // px: the padding and the lines of a text box
const IN_LINE = { wrap: 'inline', wrapType: null, posX: null, posY: null, z: null }

interface Captioned {
  /** What stands in the line: one picture, or several with blanks between them. */
  line: readonly PmNode[]
  width: number // px
  caption: PmNode
  isAbove: boolean
  float: 'left' | 'right'
}

export function captionBox({ line, width, caption, isAbove, float }: Captioned): PmNode {
  const look = { fill: 'transparent', border: 'transparent', width: width + BOX_EDGES }
  return caption.type.schema.nodes.textBox.create({ ...look, float }, linesOf(line, caption, isAbove))
}

function linesOf(content: readonly PmNode[], caption: PmNode, isAbove: boolean): PmNode[] {
  const pictures = content.map(node =>
    isPicture(node) ? node.type.create({ ...node.attrs, ...IN_LINE }, null, node.marks) : node,
  )
  const line = caption.type.schema.nodes.paragraph.create({ keepNext: isAbove ? null : true }, pictures)
  return isAbove ? [caption, line] : [line, caption]
}

const isPicture = ({ type }: PmNode): boolean => type.name === 'image'

/** Several pictures, none of which has left the line, and nothing else. */
function isFigure({ children }: PmNode): boolean {
  const pictures = children.filter(isPicture)
  return (
    pictures.length > 1 &&
    pictures.every(
      ({ attrs }) => !attrs.wrapType && !/left|right/.test(attrs.wrap) && !isPositioned(attrs),
    ) &&
    children.every(node => isPicture(node) || (node.isText && !node.text!.trim()))
  )
}

/** A picture with its caption in the text: two lines, or the box that holds both. */
interface Found {
  from: number
  to: number
  line: readonly PmNode[]
  caption: PmNode
  isAbove: boolean
  isBoxed: boolean
  /** Text stands in its line, and stays there. */
  isInText: boolean
}

export const captionedPicture = ({ selection, doc }: EditorState): Found | null =>
  selection instanceof NodeSelection ? captionedAt(doc, selection.from) : null

/** A picture with a caption above or below its line; one among text has it below. */
export function captionedAt(doc: PmNode, pos: number): Found | null {
  const $from = doc.resolve(pos)
  const picture = $from.nodeAfter
  if (picture?.type.name !== 'image') return null
  const isBoxed = $from.depth === 2 && $from.node(1).type.name === 'textBox' && $from.node(1).childCount === 2
  const isSeveral = isFigure($from.parent)
  const isInText = !isSeveral && $from.parent.childCount > 1
  if ($from.depth !== 1 && (isInText || !isBoxed)) return null
  if (!isSeveral && $from.parent.children.filter(isPicture).length > 1) return null
  const holder = $from.node(isBoxed ? 1 : 0)
  const index = $from.index(isBoxed ? 1 : 0)
  const captionAt = (at: number) => {
    const line = holder.maybeChild(at)
    return line?.attrs.caption ? line : null
  }
  const below = captionAt(index + 1)
  const caption = below ?? (isInText ? null : captionAt(index - 1))
  if (!caption || (isInText && holder.maybeChild(index + 2)?.type.name === 'table')) return null
  const line = isInText ? [picture] : $from.parent.children
  const found = { line, caption, isAbove: !below, isBoxed, isInText }
  if (isBoxed) return { ...found, from: $from.before(1), to: $from.after(1) }
  const from = $from.before() - (below ? 0 : caption.nodeSize)
  return { ...found, from, to: from + $from.parent.nodeSize + caption.nodeSize }
}

export const centred = (line: PmNode): PmNode =>
  line.type.create({ ...line.attrs, textAlign: 'center' }, line.content, line.marks)

/** The selected picture and its caption go to `at`, a place between blocks: beside the text, or between its lines. */
export function moveCaptioned(
  { view, state }: Editor,
  side: 'left' | 'center' | 'right',
  at?: number,
): Transaction | null {
  const found = captionedPicture(state)
  const frame = view.nodeDOM(state.selection.from)
  if (!found || !(frame instanceof HTMLElement)) return null
  const { from, to, line, caption, isAbove, isInText } = found
  const { tr, selection } = state
  const width = isInText ? frame.offsetWidth : widthOfLine(frame)
  const content =
    side === 'center'
      ? linesOf(line, caption, isAbove).map(centred)
      : [captionBox({ line, width, caption, isAbove, float: side })]
  const inLine = isInText ? 0 : selection.$from.parentOffset
  if (isInText) tr.delete(to - caption.nodeSize, to).delete(selection.from, selection.to)
  else tr.delete(from, to)
  const start = tr.mapping.map(at ?? from)
  tr.insert(start, content)
  const edges = side === 'center' ? 1 : 2
  const above = isAbove ? caption.nodeSize : 0
  return tr.setSelection(NodeSelection.create(tr.doc, start + edges + above + inLine))
}

/** From the first picture beside `frame` to the last, in page px. */
function widthOfLine(frame: HTMLElement): number {
  const frames = [...frame.parentElement!.querySelectorAll<HTMLElement>(':scope > [data-node="image"]')]
  if (frames.length < 2) return frame.offsetWidth
  const left = Math.min(...frames.map(({ offsetLeft }) => offsetLeft))
  const right = Math.max(...frames.map(({ offsetLeft, offsetWidth }) => offsetLeft + offsetWidth))
  return right - left + 1 // a hair too narrow, and the last one would stand below
}

/**
 * Where a captioned picture begins to stand at `y` screen px: text runs on pages, so this lies between the blocks that
 * are there. `x` tells the column.
 */
export function placeBetween(
  editor: Editor,
  { from, to, isBoxed }: Pick<Found, 'from' | 'to' | 'isBoxed'>,
  page: number,
  y: number,
  x?: number,
): number | undefined {
  const { view, state } = editor
  const frame = view.nodeDOM(isBoxed ? from : state.selection.from)
  const own = frame instanceof HTMLElement ? frame.getBoundingClientRect().height : 0
  const foot = view.dom.querySelectorAll('.pw-footer')[page - 1]?.getBoundingClientRect().top
  let nearest: number | undefined
  let least = Number.POSITIVE_INFINITY
  state.doc.forEach((_block, pos) => {
    if ((pos >= from && pos < to) || pageAt(editor, pos) !== page) return
    const element = view.nodeDOM(pos)
    if (!(element instanceof HTMLElement)) return
    // Side by side, a block that goes on on the next page has a box on each.
    const { top, left, right } = element.getClientRects()[0] ?? element.getBoundingClientRect()
    // What stood under its lines moves up when they go.
    const height = isBoxed || pos < from ? 0 : own
    if (top - height + own > foot) return // it would go on to the next page
    const aside = x === undefined ? 0 : Math.max(0, left - x, x - right)
    const distance = Math.abs(top - height - y) + aside
    if (distance >= least) return
    least = distance
    nearest = pos
  })
  return nearest
}

/** Out of their box, back between the lines. */
export function unboxCaptioned({ state }: Editor): Transaction | null {
  const found = captionedPicture(state)
  if (!found?.isBoxed) return null
  const { from, to } = found
  const tr = state.tr.replaceWith(from, to, state.doc.nodeAt(from)!.content)
  return tr.setSelection(NodeSelection.create(tr.doc, state.selection.from - 1))
}
