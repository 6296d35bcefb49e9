// Keys beside pictures that have left their line: in the text, where such a picture hangs between two letters, the caret
// passes it unseen. Enter begins a line behind a selected picture.
import { NodeSelection, Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { leadsBack } from '../../input'
import { isOutOfLine } from '../../schema/spots'

export const objectKeys = () =>
  new Plugin({
    key: new PluginKey('objectKeys'),
    props: {
      handleKeyDown(view, event) {
        const { selection } = view.state
        const isPicture = selection instanceof NodeSelection && selection.node.type.name === 'image'
        const isKept = isPicture && isPlainEnter(event)
        const at = isKept ? selection.to : passedPictures(view, event)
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
