// The view of a picture: the framework's resizable picture with its look, and Word's frame around it.
import type { ResizableNodeView } from '@tiptap/core'
import { showLook } from '../../pictures'
import { RichImage } from '../schema'
import { wordHandles } from './pictureFrame'
import { drawingOf, setImageAttrsAt } from './pictures'

/** A change of any of these makes a new view. */
const BUILT_FROM = ['width', 'height', 'src', 'fx', 'crop']

/** How much of a formula's height hangs below the line of text that it stands in: its picture's origin is on the line. */
function depthOf(attrs: Record<string, any>): number {
  const drawing = drawingOf(attrs)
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
      const depth = depthOf(node.attrs)
      if (depth && height > 0) view.dom.style.verticalAlign = `${-depth * height}px`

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
