// The text box around the selection: its place, its width, and taking it away from its text.

import type { Editor } from '@tiptap/core'
import { NodeRange } from '@tiptap/pm/model'
import type { MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { edit } from '../insert/insertion'
import { BOX_WIDTH, lineWidth, WIDEST_BOX } from '../insert/text'
import { textBoxAround } from './selected'

const FLOATS = [
  { float: 'none', label: 'بعرض السطر' },
  { float: 'right', label: 'يمين، والنص حوله' },
  { float: 'left', label: 'يسار، والنص حوله' },
]
const NARROWEST = 40 // px

function setBox(editor: Editor, attrs: Record<string, unknown>): void {
  edit(editor, () => {
    const box = textBoxAround(editor.state.selection)
    const { tr } = editor.state
    if (box) for (const name in attrs) tr.setNodeAttribute(box.pos, name, attrs[name])
    editor.view.dispatch(tr)
    editor.view.focus()
  })
}

/** Beside text there is room for it again. */
function floatBox(context: EditorContext, float: string): void {
  const { editor } = context
  const line = lineWidth(context)
  const isWide = textBoxAround(editor.state.selection)?.node.attrs.width >= line
  setBox(editor, { float, ...(float === 'none' ? { width: line } : isWide && { width: BOX_WIDTH }) })
}

export const boxPositionMenu = (context: EditorContext): MenuRow[] =>
  FLOATS.map(({ float, label }) => ({
    label,
    checked: float === textBoxAround(context.editor.state.selection)?.node.attrs.float,
    run: () => floatBox(context, float),
  }))

export async function askBoxWidth({ editor, actions }: EditorContext): Promise<void> {
  const value = String(textBoxAround(editor.state.selection)?.node.attrs.width ?? '')
  const answer = await actions.dialogs.form(
    'عرض مربع النص (بكسل)',
    [{ name: 'width', label: 'العرض', en: 'Width', type: 'number', value }],
    'تطبيق',
  )
  const width = Number(answer?.width)
  if (width >= NARROWEST && width <= WIDEST_BOX) setBox(editor, { width })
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
