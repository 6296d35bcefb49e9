// Keys beside pictures that have left their line: in the text, where such a picture hangs between two letters, the caret
// passes it unseen. And no letter replaces one that is still selected after a drag; in its line, a picture is replaced as
// selected letters are. Enter begins a line behind either.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isPositioned } from '../model/spots'

export const objectKeys = () =>
  new Plugin({
    key: new PluginKey('objectKeys'),
    props: {
      handleKeyDown(view, event) {
        const { selection } = view.state
        const { $from, to } = selection
        const picture =
          selection instanceof NodeSelection && selection.node.type.name === 'image' && selection.node
        const isKept = picture && (isPlainEnter(event) || (isWriting(event) && isOutOfLine($from, picture)))
        const at = isKept ? to : passedPictures(view, event)
        if (at !== null && (isKept || at !== selection.head)) {
          const { doc, tr } = view.state
          view.dispatch(tr.setSelection(TextSelection.create(doc, at)))
        }
        return false // the key still does its work, from there
      },
    },
  })

const isPlainEnter = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key === 'Enter' && !ctrlKey && !altKey && !metaKey

/** A letter, or a key that an input method takes. */
const isWriting = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  !ctrlKey && !altKey && !metaKey && (key.length === 1 || key === 'Process' || key === 'Dead')

/** The other side of the pictures that a key would meet first; null for other keys. */
function passedPictures(view: EditorView, event: KeyboardEvent): number | null {
  const { selection, doc } = view.state
  if (!(selection instanceof TextSelection) || !selection.empty) return null
  const isBack = goesBack(view, event)
  if (isBack === null) return null
  for (let $pos = selection.$head; ; ) {
    const next = isBack ? $pos.nodeBefore : $pos.nodeAfter
    if (!next || !isOutOfLine($pos, next)) return $pos.pos
    $pos = doc.resolve($pos.pos + (isBack ? -next.nodeSize : next.nodeSize))
  }
}

function goesBack(view: EditorView, { key, shiftKey }: KeyboardEvent): boolean | null {
  if (key === 'Backspace' || key === 'Delete') return key === 'Backspace'
  if (shiftKey || (key !== 'ArrowLeft' && key !== 'ArrowRight')) return null
  const { node } = view.domAtPos(view.state.selection.head)
  const block = node instanceof Element ? node : node.parentElement
  const isRtl = block !== null && getComputedStyle(block).direction === 'rtl'
  return (key === 'ArrowLeft') !== isRtl
}

/** Only directly in a paragraph of the text itself does a picture stand at its spot. */
function isOutOfLine({ depth }: ResolvedPos, { type, attrs }: PmNode): boolean {
  if (type.name !== 'image') return false
  return attrs.wrap === 'left' || attrs.wrap === 'right' || (depth === 1 && isPositioned(attrs))
}
