// Keys beside pictures that have left their line: in the text, where such a picture hangs between two letters, the caret
// passes it unseen. And no letter replaces one that is still selected after a drag; in its line, a picture is replaced as
// selected letters are. Enter begins a line behind either.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isWriting, leadsBack } from '../../input'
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

function goesBack(view: EditorView, event: KeyboardEvent): boolean | null {
  const { key, shiftKey } = event
  if (key === 'Backspace' || key === 'Delete') return key === 'Backspace'
  return shiftKey ? null : leadsBack(view, event)
}

/** Only directly in a paragraph of the text itself does a picture stand at its spot. */
export function isOutOfLine({ depth }: ResolvedPos, { type, attrs }: PmNode): boolean {
  if (type.name !== 'image') return false
  return attrs.wrap === 'left' || attrs.wrap === 'right' || (depth === 1 && isPositioned(attrs))
}
