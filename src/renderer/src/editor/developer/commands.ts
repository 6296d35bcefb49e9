// Content controls put into the text, and the control that a command acts on.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection } from '@tiptap/pm/state'
import { english, tr } from '../../i18n'
import { highlighted } from '../../lib/selectedParagraphs'
import { ownSide } from '../paragraph'
import { inTextLook } from '../schema'
import { CONTROL_PLACEHOLDER, type ControlBlockKind, type ControlKind } from './model/controls'
import { touchControl, touchedControl } from './touched'

/** What is typed next is the answer: the cursor goes into a control that takes words, and behind the others. */
export function insertControl(editor: Editor, kind: ControlKind): boolean {
  const isList = kind === 'combo' || kind === 'dropdown'
  const items = [1, 2, 3].map(n => tr(`العنصر ${n}`))
  const placeholder = english ? tr(CONTROL_PLACEHOLDER[kind]) : '' // the Arabic prompt needs no writing down
  const { parent } = editor.state.selection.$from
  const side = ownSide(parent.attrs.dir, parent.textContent)
  const attrs = {
    kind,
    ...(kind === 'date' && side && { language: side === 'rtl' ? 'ar' : 'en' }), // that of its line
    ...(placeholder && { placeholder }),
    ...(isList && { options: JSON.stringify(items) }),
  }
  editor.view.focus()
  const isIn = editor.commands.insertContent(inTextLook(editor.state, { type: 'contentControl', attrs }))
  const { nodeBefore, pos } = editor.state.selection.$from
  if (!isIn || nodeBefore?.type.name !== 'contentControl') return isIn
  touchControl(editor, pos - 1)
  const control = editor.view.nodeDOM(pos - 1)
  if (control instanceof HTMLElement) control.querySelector<HTMLElement>('input[type="text"]')?.focus()
  return true
}

/** Puts the selected words into a new block; a selection that holds more than text goes in as whole blocks. */
export function insertControlBlock(editor: Editor, kind: ControlBlockKind): boolean {
  const { doc } = editor.state
  const selection = highlighted(editor.state.selection)
  const { from, to, ranges } = selection
  // Of several selected cells only the first range is read here, and all would be emptied.
  if (ranges.length > 1 || holdsMoreThanText(doc, from, to)) return wrapInControl(editor, kind)
  const text = doc.textBetween(from, to, '\n')
  const paragraph = { type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }
  const block = { type: 'controlBlock', attrs: { kind }, content: [paragraph] }
  const chain = editor.chain().focus().setTextSelection({ from, to })
  return (selection.empty ? chain : chain.deleteSelection()).insertContent(block).run()
}

/** Whether plain text would lose something: a picture, a field, a list, a table. */
function holdsMoreThanText(doc: PmNode, from: number, to: number): boolean {
  if (from === to) return false
  let more = false
  doc.nodesBetween(from, to, node => {
    more ||= !node.isText && node.type.name !== 'paragraph'
    return !more
  })
  return more
}

function wrapInControl(editor: Editor, kind: ControlBlockKind): boolean {
  const { selection, schema, tr } = editor.state
  const { $from, $to } = highlighted(selection)
  const type = schema.nodes.controlBlock
  const takesControls = (parent: PmNode) => parent.type.contentMatch.findWrapping(type)?.length === 0
  const range = $from.blockRange($to, takesControls)
  if (!range) return false
  editor.view.dispatch(tr.wrap(range, [{ type, attrs: { kind } }]).scrollIntoView())
  editor.view.focus()
  return true
}

const CONTROLS = ['contentControl', 'controlBlock']

/**
 * The selected control, else the one just inserted or filled in, until the cursor goes elsewhere; then the block around
 * the cursor, else the control last filled in.
 */
export function currentControl(editor: Editor): { pos: number; node: PmNode } | null {
  const { doc, selection } = editor.state
  if (selection instanceof NodeSelection && CONTROLS.includes(selection.node.type.name))
    return { pos: selection.from, node: selection.node }
  const touched = touchedControl(editor)
  const node = touched && doc.nodeAt(touched.pos)
  const inline = touched && node?.type.name === 'contentControl' ? { pos: touched.pos, node } : null
  if (inline && touched?.isLast) return inline
  const { $from } = selection
  for (let depth = $from.depth; depth > 0; depth--) {
    const node = $from.node(depth)
    if (node.type.name === 'controlBlock') return { pos: $from.before(depth), node }
  }
  return inline
}
