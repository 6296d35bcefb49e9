// The view of a picture: the framework's resizable picture with its look, and Word's frame around it.
import type { ResizableNodeView } from '@tiptap/core'
import type { DrawingSpec } from '../../drawing'
import { showLook } from '../../pictures'
import { RichImage } from '../schema'
import { wordHandles } from './pictureFrame'
import { drawingOf, setImageAttrsAt } from './pictures'

/** A change of any of these makes a new view. */
const BUILT_FROM = ['width', 'height', 'src', 'fx', 'crop']

/** The size of the text, in px, beside which a formula's picture has its own size. */
const FORMULA_TEXT = 18.55

/** How much of a formula's height hangs below the line of text that it stands in: its picture's origin is on the line. */
function depthOf(drawing: DrawingSpec | null): number {
  if (drawing?.kind !== 'equation') return 0
  const [, top, , height] = (/ viewBox="([^"]+)"/.exec(drawing.svg)?.[1] ?? '').split(' ').map(Number)
  return height > 0 ? Math.max(0, (top + height) / height) : 0
}

export const PictureView = RichImage.extend({
  addNodeView() {
    const build = this.parent?.()
    if (!build) return null
    return props => {
      const { node, editor } = props
      const getPos = props.getPos as () => number | undefined
      const view = build(props) as unknown as ResizableNodeView
      const picture = view.element
      const { width, height, fx, crop } = node.attrs
      if (width > 0 && height > 0) {
        picture.style.aspectRatio = `${width} / ${height}`
        picture.style.height = 'auto'
        // A picture made wider or narrower fills its frame; where the page limits its height, its width follows.
        picture.style.setProperty('--ratio', String(width / height))
      }
      if (fx || crop) showLook(picture, node.attrs)
      const drawing = drawingOf(node.attrs)
      // Until somebody gives it a size of its own, a formula is as large as the text around it.
      const inText = drawing?.kind === 'equation' && drawing.w === width && drawing.h === height
      const length = (px: number) => (inText ? `${px / FORMULA_TEXT}em` : `${px}px`)
      if (inText) picture.style.width = length(width)
      const depth = depthOf(drawing)
      if (depth && height > 0) view.dom.style.verticalAlign = length(-depth * height)

      const update = view.update.bind(view)
      view.update = (next, ...decorations) =>
        BUILT_FROM.every(key => next.attrs[key] === node.attrs[key]) && update(next, ...decorations)
      view.onCommit = (newWidth, newHeight) => {
        const pos = getPos()
        const same = newWidth === width && newHeight === height
        if (pos !== undefined && !same) setImageAttrsAt(editor, pos, { width: newWidth, height: newHeight })
      }
      wordHandles(view, editor, getPos)
      return view as unknown as ReturnType<typeof build>
    }
  },
})
