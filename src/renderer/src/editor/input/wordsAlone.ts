// Pictures that stand beside the text, before or behind the words of the line that holds them. Selected words do not show that
// one goes along, so what is typed over the words, or deletes them, leaves it where it is. It goes with its whole line.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, type Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { replaced } from '../../lib/selectedParagraphs'
import { isHiddenBookmark } from '../schema'

const isBeside = ({ type, attrs }: PmNode): boolean =>
  type.name === 'image' && (attrs.wrapType ?? attrs.wrap ?? 'inline') !== 'inline'

/** How much of a line's content stands in front of its words. */
function sizeBefore(nodes: readonly PmNode[]): number {
  const first = nodes.findIndex(node => !isBeside(node) && !isHiddenBookmark(node))
  const before = nodes.slice(0, first < 0 ? nodes.length : first)
  return before.some(isBeside) ? before.reduce((size, { nodeSize }) => size + nodeSize, 0) : 0
}

/** The selected words of one line without the pictures around them; null where nothing is to be left out. */
export function wordsAlone(selection: Selection): Selection | null {
  const { $from, $to, anchor, from } = selection
  if (!(selection instanceof TextSelection) || !$from.parent.isTextblock || !$from.sameParent($to))
    return null
  const { content, size } = $from.parent.slice($from.parentOffset, $to.parentOffset)
  const nodes = content.content
  if (!content.textBetween(0, size).trim()) return null
  const [start, end] = [from + sizeBefore(nodes), $to.pos - sizeBefore(nodes.toReversed())]
  if (start === from && end === $to.pos) return null
  const [first, last] = anchor === from ? [start, end] : [end, start]
  return TextSelection.create($from.doc, first, last)
}

function leavePictures({ state, dispatch }: EditorView, isDeleting: boolean): false {
  const { selection, tr } = state
  const words = wordsAlone(isDeleting ? selection : replaced(selection))
  if (words) dispatch(tr.setSelection(words))
  return false
}

const DELETING = ['Backspace', 'Delete']

/** A letter of any keyboard, some of which write two at once, or one that an input method takes. */
const isWriting = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && (/^(.|\P{ASCII}+)$/u.test(key) || key === 'Process' || key === 'Dead')

export const WordsAlone = Extension.create({
  name: 'wordsAlone',
  priority: 1000, // before the keys that delete
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          keydown(view, event) {
            const isDeleting = DELETING.includes(event.key)
            return (isDeleting || isWriting(event)) && leavePictures(view, isDeleting)
          },
          beforeinput: (view, { inputType }) => leavePictures(view, inputType.startsWith('delete')),
          paste: view => leavePictures(view, false),
        },
      },
    }),
  ],
})
