// Pictures: changing the selected one, and how it is turned and mirrored.
import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { type DrawingSpec, drawingOf, renderDrawing } from '../../drawing'

type Attrs = Record<string, any>

/** Changes the selected picture and leaves it selected; false when none is. */
export function setImageAttrs(editor: Editor, attrs: Attrs): boolean {
  if (!setImageAttrsAt(editor, editor.state.selection.from, attrs)) return false
  editor.view.focus()
  return true
}

/** A plain change of attributes replaces the node, and the selection would go with the old one. */
export function setImageAttrsAt(editor: Editor, pos: number, attrs: Attrs): boolean {
  const { doc, tr } = editor.state
  const node = doc.nodeAt(pos)
  if (node?.type.name !== 'image') return false
  const size = attrs.rotate ? sizeOf(editor, pos, node.attrs) : {}
  // A new spot is one on the page.
  const spot = 'posY' in attrs ? { fromParagraph: false } : {}
  const next: Attrs = { ...node.attrs, ...size, ...spot, ...attrs }
  const drawing = 'width' in attrs && !next.original && !next.crop ? drawingOf(next) : undefined
  if (drawing?.kind === 'chart') next.src = drawnIn(next, drawing)
  tr.setNodeMarkup(pos, undefined, next, node.marks)
  editor.view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, pos)))
  return true
}

/** The drawing as a picture with these attributes shows it: a chart fills its frame. */
export function drawnIn({ width, height, crop }: Attrs, drawing: DrawingSpec): string {
  const frame = width && height && !crop ? { w: Number(width), h: Number(height) } : undefined
  return renderDrawing(drawing, undefined, frame).src
}

/** The text leaves room for a turned picture by its size, which one that was never resized does not have. */
function sizeOf({ view }: Editor, pos: number, { width, height }: Attrs): Attrs {
  const frame = width && height ? null : view.nodeDOM(pos)
  const picture = frame instanceof HTMLElement ? frame.querySelector('img') : null
  return picture?.offsetWidth ? { width: picture.offsetWidth, height: picture.offsetHeight } : {}
}

/** How much more a turned picture needs on each side than an upright one, in px; less than 0 where it needs less. */
export function turnedRoom({ rotate, width, height }: Attrs): { x: number; y: number } {
  const angle = ((Number(rotate) || 0) * Math.PI) / 180
  const [across, up] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const [w, h] = [Number(width) || 0, Number(height) || 0]
  if (!w || !h) return { x: 0, y: 0 }
  return { x: Math.round((w * across + h * up - w) / 2), y: Math.round((w * up + h * across - h) / 2) }
}

export function pictureTransform({ rotate, flipH, flipV }: Attrs): string {
  return [rotate ? `rotate(${Number(rotate)}deg)` : '', flipH ? 'scaleX(-1)' : '', flipV ? 'scaleY(-1)' : '']
    .filter(Boolean)
    .join(' ')
}
