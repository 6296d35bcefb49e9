// References in an editor: the live views of notes, citations and numbers, and the keys that insert notes.
import type { Editor } from '@tiptap/core'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { liveView } from '../insert/liveView'
import { Citation, NoteRef, objectMarks, SeqField } from '../schema'
import { asOneStep } from '../undo/steps'
import { citationNumber, citationStyleOf, citationText, noteLabels, sourcesOf } from './context'
import { followNumbers } from './generate'
import { worksOf } from './model/citedTogether'
import { numberFields, seqNumber } from './model/sequences'
import { openNoteEvent } from './noteRow'

type NoteKind = 'footnote' | 'endnote'

/** A press on a note's mark sets the caret at the nearer side of it. */
function caretBeside(view: EditorView, at: number, event: MouseEvent): boolean {
  const mark = view.nodeDOM(at) as HTMLElement
  const { left, width } = mark.getBoundingClientRect()
  const isAtLeft = event.clientX < left + width / 2
  const isBefore = isAtLeft === (getComputedStyle(mark).direction === 'ltr')
  const { doc, tr } = view.state
  view.dispatch(tr.setSelection(TextSelection.create(doc, isBefore ? at : at + 1)))
  return true
}

/** Puts a new note after the selection and opens it for typing. */
export function insertNote(editor: Editor, kind: NoteKind): boolean {
  const id = crypto.randomUUID()
  const { doc, schema, selection, tr } = editor.state
  const { $to } = selection
  const place = (Selection.findFrom($to, -1, true) ?? Selection.near($to)).to
  const $place = doc.resolve(place)
  if (!$place.parent.inlineContent || $place.parent.type.spec.code) return false
  tr.insert(place, schema.nodes.noteRef.create({ id, kind, content: '' }, null, objectMarks($place)))
  editor.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, place + 1)))
  if (editor.state.doc === doc) return false
  openNoteEvent(editor.view.dom, id)
  return true
}

export const LiveNoteRef = NoteRef.extend({
  addKeyboardShortcuts() {
    return {
      'Mod-Alt-f': () => asOneStep(this.editor, () => insertNote(this.editor, 'footnote')),
      'Mod-Alt-d': () => asOneStep(this.editor, () => insertNote(this.editor, 'endnote')),
    }
  },
  addNodeView:
    () =>
    ({ editor, node }) => {
      const { id, kind } = node.attrs
      const view = liveView(editor, 'note-ref', () => noteLabels(editor).get(id) ?? '')
      view.dom.dataset.noteRef = id
      view.dom.dataset.kind = kind
      view.dom.addEventListener('dblclick', () => openNoteEvent(editor.view.dom, id))
      return view
    },
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClickOn: (view, _pos, node, at, event) =>
          node.type.name === 'noteRef' && !event.shiftKey && caretBeside(view, at, event),
      },
    }),
  ],
})

export const LiveCitation = Citation.extend({
  addProseMirrorPlugins() {
    return [followNumbers(this.editor)]
  },
  addNodeView:
    () =>
    ({ editor, node }) => {
      let text = ''
      let madeFor: unknown[] = []
      const view = liveView(editor, '', () => {
        // Asked after every key, and a thesis has hundreds.
        const numbers = worksOf(node.attrs).map(({ tag }) => citationNumber(editor, tag))
        const inputs = [citationStyleOf(editor), sourcesOf(editor), numbers.join()]
        if (inputs.some((input, i) => input !== madeFor[i]))
          text = citationText(editor, { ...node.attrs, lead: '' })
        madeFor = inputs
        return text
      })
      view.dom.dir = 'auto' // so that a Latin name does not turn an Arabic line that begins with it
      const dom = document.createElement('span')
      dom.className = 'citation'
      dom.contentEditable = 'false'
      dom.dataset.citation = node.attrs.tag
      dom.append(node.attrs.lead, view.dom) // a blank before it has the side of its line
      return { ...view, dom }
    },
})

export const LiveSeqField = SeqField.extend({
  addNodeView:
    () =>
    ({ editor, node, getPos }) => {
      const { label, format } = node.attrs
      let number = ''
      let madeFor: unknown
      const view = liveView(editor, 'seq-field', () => {
        // Finding its own place is slow in a long document, and most changes leave the numbers alone.
        const fields = numberFields(editor.state.doc)
        if (fields !== madeFor) number = seqNumber(editor.state.doc, getPos() ?? -1, label, format)
        madeFor = fields
        return number
      })
      view.dom.dataset.seq = label
      return view
    },
})
