// What Backspace, Delete and their kin take away when the browser does not edit the page itself.
import { Extension } from '@tiptap/core'
import { Mark, type Node } from '@tiptap/pm/model'
import { AllSelection, type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { joinLists } from '../../lib/listItems'
import { FORMAT_MARKS } from '../schema'
import { deleteAcrossTables, deleteForWords, deleteLines } from './acrossTables'
import { insertTyped, marksOver, TYPED_OVER } from './insertTyped'
import { deleteShown, passLeftOut } from './leftOut'
import { deletePicked } from './picks'
import { keptBetween, wordEdge } from './wordKeys'

const UNITS: Record<string, string> = {
  Content: 'character',
  Word: 'word',
  SoftLine: 'lineboundary',
  HardLine: 'paragraphboundary',
}

/** Handles a `beforeinput` of a kind such as "deleteWordBackward"; false for one that deletes nothing here. */
export function deleteAtCaret(view: EditorView, inputType: string): boolean {
  const [, unit, direction] =
    /^delete(Content|Word|SoftLine|HardLine)(Backward|Forward)$/.exec(inputType) ?? []
  if (!unit) return false
  const back = direction === 'Backward'
  passLeftOut(view, back)
  const { state } = view
  const tr = state.selection.empty
    ? (unit === 'Content' && deleteNeighbour(state, back)) || deleteExtended(view, UNITS[unit], back)
    : deleteWhole(state.tr)
  if (!tr) return true
  if (back && state.selection.empty) keepLook(tr, state)
  view.dispatch(tr.scrollIntoView())
  return true
}

/**
 * Of whole lines the first one stays, empty, and the caret in it. The framework would take away a list that is selected
 * whole, and set the caret into what follows: the next cell, or somebody else's paragraph.
 */
export function deleteSelected(tr: Transaction): Transaction {
  if (deleteAcrossTables(tr)) return tr
  const { selection } = tr
  const { $from, $to } = selection
  const isOfLines = $from.parentOffset === 0 && $to.parentOffset === $to.parent.content.size
  if (selection instanceof AllSelection) {
    const look = firstLook(tr.doc)
    return tr.deleteSelection().ensureMarks(look)
  }
  if (!(selection instanceof TextSelection)) return tr.deleteSelection()
  if ($from.sameParent($to) || !isOfLines) return joinLists(tr.deleteSelection(), tr.selection.from)
  const marks = marksOver($from, $to)
  joinLists(tr.delete($from.pos, $to.pos), $from.pos)
  return marks ? tr.ensureMarks(marks) : tr
}

/** Of the first letter, in whatever line it stands. */
function firstLook(doc: Node): Mark[] {
  let first: Node | undefined
  doc.descendants(node => {
    if (node.isText) first ??= node
    return !first
  })
  return first?.marks.filter(({ type }) => FORMAT_MARKS.includes(type.name)) ?? []
}

/** The same where nothing comes in its place. */
export const deleteWhole = (tr: Transaction): Transaction => (deleteLines(tr) ? tr : deleteSelected(tr))

export const Deletion = Extension.create({
  name: 'deletingKeys',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput(view, _from, _to, text) {
          const { tr } = view.state
          const isAcross = deleteAcrossTables(tr) || deleteForWords(tr)
          if (isAcross) view.dispatch(insertTyped(tr, text).setMeta(TYPED_OVER, true).scrollIntoView())
          return isAcross
        },
      },
    }),
  ],
  addCommands: () => ({
    deleteSelection:
      () =>
      ({ tr, state, dispatch }) => {
        if (!tr.docChanged && dispatch && deletePicked(tr, state)) return true
        if (tr.selection.empty) return false
        if (dispatch) deleteWhole(tr).scrollIntoView()
        return true
      },
  }),
})

/** What is typed next looks like the letter that Backspace took, also where no other letter has that look. */
function keepLook(tr: Transaction, { selection }: EditorState): void {
  const taken = selection.$from.nodeBefore
  if (taken?.isText) tr.ensureMarks(withLook(tr.selection.$from.marks(), taken.marks))
}

const LOOKS = ['bold', 'italic', 'underline', 'strike', 'subscript', 'superscript', 'textStyle', 'highlight']
const isLook = ({ type }: Mark) => LOOKS.includes(type.name)

const withLook = (marks: readonly Mark[], model: readonly Mark[]) =>
  Mark.setFrom([...marks.filter(mark => !isLook(mark)), ...model.filter(isLook)])

/** A picture or field beside the caret, or the mark on a letter: Backspace takes an Arabic vowel sign off first. */
function deleteNeighbour({ selection, tr }: EditorState, back: boolean): Transaction | null {
  const { $from, from } = selection
  const node = back ? $from.nodeBefore : $from.nodeAfter
  if (!node) return null
  if (!node.isText)
    return back ? tr.delete(from - node.nodeSize, from) : tr.delete(from, from + node.nodeSize)
  const sign = back ? /(?<=\p{L}\p{M}*)\p{M}$/u.exec(node.text!)?.[0] : undefined
  return sign ? tr.delete(from - sign.length, from) : null
}

/** The browser knows where words, lines and joined characters end. */
function deleteExtended(view: EditorView, unit: string, back: boolean): Transaction | null {
  const shown = view.dom.ownerDocument.getSelection()
  if (!shown?.anchorNode || !view.dom.contains(shown.anchorNode)) return null
  const { anchorNode, anchorOffset } = shown
  shown.modify('extend', back ? 'backward' : 'forward', unit)
  const end = shown.focusNode && view.dom.contains(shown.focusNode) ? shown : null
  const reached = end ? view.posAtDOM(end.focusNode!, end.focusOffset) : -1
  shown.collapse(anchorNode, anchorOffset)
  const { selection, doc } = view.state
  if (reached < 0 || reached === selection.from) return null
  const isWord = unit === UNITS.Word
  const pos = isWord ? wordEdge(doc, selection.from, reached) : reached
  const { empty, from, to } = TextSelection.between(doc.resolve(selection.from), doc.resolve(pos))
  return empty ? null : deleteShown(view, from, to, isWord ? keptBetween(doc, from, to) : undefined)
}
