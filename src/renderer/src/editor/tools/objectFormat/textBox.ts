// The text box around the selection: its place, its width, and taking it away from its text.

import type { Editor } from '@tiptap/core'
import { NodeRange } from '@tiptap/pm/model'
import type { MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { edit } from '../insert/insertion'
import { textBoxAround } from './selected'

const FLOATS = [
  { float: 'none', label: 'بعرض السطر' },
  { float: 'right', label: 'يمين، والنص حوله' },
  { float: 'left', label: 'يسار، والنص حوله' },
]
const NARROWEST = 40 // px
const WIDEST = 800

function setBox(editor: Editor, name: string, value: unknown): void {
  edit(editor, () => {
    const box = textBoxAround(editor.state.selection)
    if (box) editor.view.dispatch(editor.state.tr.setNodeAttribute(box.pos, name, value))
    editor.view.focus()
  })
}

export const boxPositionMenu = ({ editor }: EditorContext): MenuRow[] =>
  FLOATS.map(({ float, label }) => ({
    label,
    checked: float === textBoxAround(editor.state.selection)?.node.attrs.float,
    run: () => setBox(editor, 'float', float),
  }))

export async function askBoxWidth({ editor, actions }: EditorContext): Promise<void> {
  const value = String(textBoxAround(editor.state.selection)?.node.attrs.width ?? '')
  const answer = await actions.dialogs.form(
    'عرض مربع النص (بكسل)',
    [{ name: 'width', label: 'العرض', en: 'Width', type: 'number', value }],
    'تطبيق',
  )
  const width = Number(answer?.width)
  if (width >= NARROWEST && width <= WIDEST) setBox(editor, 'width', width)
}

/** Lifts the selected blocks out; the rest of the box stays one. The framework's own lifting stops at a box's edge. */
export function removeBox(editor: Editor): void {
  const { doc, selection, tr } = editor.state
  const box = textBoxAround(selection)
  if (!box) return
  const $from = doc.resolve(Math.max(selection.from, box.pos + 1))
  const $to = doc.resolve(Math.min(selection.to, box.pos + box.node.nodeSize - 1))
  const outside = doc.resolve(box.pos).depth
  edit(editor, () => editor.view.dispatch(tr.lift(new NodeRange($from, $to, outside + 1), outside)))
  editor.view.focus()
}
