// The view of a picture: the framework's resizable picture with its look, and Word's frame around it.
import type { ResizableNodeView } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { showLook } from '../../pictures'
import { pagesOf } from '../positions/pages'
import { RichImage } from '../schema'
import { formulaPlace } from './formulas'
import { resizedSpot, wordHandles } from './pictureFrame'
import { setImageAttrsAt } from './pictures'

/** A change of any of these makes a new view. */
const BUILT_FROM = ['width', 'height', 'src', 'fx', 'crop']

/** A theme draws every drawing anew, each as large as before. */
const isRedrawn = ({ type, attrs: before }: PmNode, { type: next, attrs: now }: PmNode): boolean =>
  next === type &&
  !!now.src &&
  before.src !== now.src &&
  Object.keys(now).every(name => name === 'src' || now[name] === before[name])

/** A picture that was never resized is as wide as its file says: the text beside it and the frame ask for that. */
function tellOwnWidth(picture: HTMLImageElement, frame: HTMLElement): void {
  const tell = () => {
    const { naturalWidth, naturalHeight } = picture
    if (!naturalWidth) return
    frame.style.setProperty('--width', `${naturalWidth}px`)
    frame.style.setProperty('--ratio', String(naturalWidth / naturalHeight))
  }
  tell()
  picture.addEventListener('load', tell)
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
        const ratio = String(width / height)
        picture.style.setProperty('--ratio', ratio)
        const frame = view.dom as HTMLElement
        frame.style.setProperty('--ratio', ratio)
      }
      if (!width) tellOwnWidth(picture as HTMLImageElement, view.dom as HTMLElement)
      if (fx || crop) showLook(picture, node.attrs)
      const formula = formulaPlace(node.attrs)
      if (formula?.isHigh) view.dom.dataset.highFormula = ''
      if (formula?.width) picture.style.width = `${formula.width}em`
      if (formula?.depth && height > 0) {
        const depth = -formula.depth * height
        view.dom.style.verticalAlign = formula.width ? `${(depth * formula.width) / width}em` : `${depth}px`
      }

      const update = view.update.bind(view)
      let shown = node
      view.update = (next, ...decorations) => {
        if (isRedrawn(shown, next)) {
          picture.setAttribute('src', next.attrs.src)
          view.node = next
        } else if (BUILT_FROM.some(key => next.attrs[key] !== shown.attrs[key])) return false
        else if (!update(next, ...decorations)) return false
        shown = next
        return true
      }
      view.onCommit = (newWidth, newHeight) => {
        const pos = getPos()
        // A mere press on a handle: the page may show the picture smaller than it is.
        const isSame =
          newWidth === Reflect.get(view, 'startWidth') && newHeight === Reflect.get(view, 'startHeight')
        if (pos === undefined || isSame) return
        const spot = resizedSpot(view, editor.state.doc.nodeAt(pos)?.attrs ?? {})
        setImageAttrsAt(editor, pos, { width: newWidth, height: newHeight, ...spot })
        // Smaller, it may find room on the page before: the view goes with it.
        pagesOf(editor)?.measure()
        editor.commands.scrollIntoView()
      }
      wordHandles(view, editor, getPos)
      return view as unknown as ReturnType<typeof build>
    }
  },
})
