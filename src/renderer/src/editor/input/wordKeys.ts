// Keys that go by words, and those that delete them. For the browser a note's mark, a picture or a field that touches a word
// belongs to it, though two clicks take the word alone: here the word ends there as well.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

const BLANKS = ['hardBreak', 'leaderTab']

const isNote = ({ type }: PmNode) => type.name === 'noteRef'
const isPlace = ({ type }: PmNode) => type.spec.isPlace === true

/** The text and the objects between two places, from the first to the second, whichever way that is. */
function partsBetween(doc: PmNode, from: number, to: number) {
  const [start, end] = [Math.min(from, to), Math.max(from, to)]
  const parts: { node: PmNode; text: string; near: number; far: number }[] = []
  doc.nodesBetween(start, end, (node, pos) => {
    if (!node.isInline || !node.isLeaf) return
    const text = node.text?.slice(Math.max(0, start - pos), end - pos) ?? ''
    const [near, far] = from < to ? [pos, pos + node.nodeSize] : [pos + node.nodeSize, pos]
    parts.push({ node, text, near, far })
  })
  return from < to ? parts : parts.reverse()
}

/** Where a step by one word ends that the browser would take from one place to the other. */
export function wordEdge(doc: PmNode, from: number, to: number): number {
  let passed: 'nothing' | 'blanks' | 'letters' = 'nothing'
  for (const { node, text, near, far } of partsBetween(doc, from, to)) {
    if (isPlace(node)) continue
    if (node.isText || BLANKS.includes(node.type.name)) {
      if (passed !== 'letters') passed = /\S/.test(text) ? 'letters' : 'blanks'
    } else if (passed === 'letters') return near
    // Behind blanks a note is the end of the word that it belongs to.
    else if (passed === 'nothing' || !isNote(node)) return far
  }
  return to
}

/** What stays when the words between two places are deleted: notes and marked places, unless there is nothing else. */
export function keptBetween(doc: PmNode, from: number, to: number): (node: PmNode) => boolean {
  const stays = (node: PmNode) => isNote(node) || isPlace(node)
  return partsBetween(doc, from, to).every(({ node }) => stays(node)) ? () => false : stays
}

/** Moves the caret, or what is selected, by a word, where the browser would go too far. False where it would not. */
export function goByWord(view: EditorView, key: string, isSelecting: boolean): boolean {
  const direction = { ArrowLeft: 'left', ArrowRight: 'right' }[key]
  const shown = view.dom.ownerDocument.getSelection()
  const { doc, selection, tr } = view.state
  if (!direction || !(selection instanceof TextSelection)) return false
  if (!shown?.anchorNode || !shown.focusNode || !view.dom.contains(shown.focusNode)) return false
  const { anchorNode, anchorOffset, focusNode, focusOffset } = shown
  shown.modify(isSelecting ? 'extend' : 'move', direction, 'word')
  const isInside = view.dom.contains(shown.focusNode)
  const to = isInside ? view.posAtDOM(shown.focusNode!, shown.focusOffset) : selection.head
  shown.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
  const head = wordEdge(doc, selection.head, to)
  if (head === to) return false
  view.dispatch(
    tr.setSelection(TextSelection.create(doc, isSelecting ? selection.anchor : head, head)).scrollIntoView(),
  )
  return true
}

export const WordKeys = Extension.create({
  name: 'wordKeys',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown: (view, { key, ctrlKey, altKey, shiftKey }) =>
          ctrlKey && !altKey && goByWord(view, key, shiftKey),
      },
    }),
  ],
})
