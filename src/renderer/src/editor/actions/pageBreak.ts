// A new page, column or section at the caret, or word of why there can be none.
import { tr } from '../../i18n'
import { isInTextBox } from '../paragraph'
import type { EditorContext } from './types'

/** Two breaks leave an empty page between them. */
export function breakPage(context: EditorContext, count: number): void {
  const stays = tr('يبقى مربع النص في صفحة واحدة: ضع المؤشر خارجه لبدء صفحة جديدة')
  breakOutsideBoxes(context, stays, () => context.editor.chain().focus().insertPageBreak(count).run())
}

export function breakOutsideBoxes(
  { editor, actions }: EditorContext,
  stays: string,
  insert: () => void,
): void {
  if (isInTextBox(editor.state.selection)) actions.toast(stays)
  else insert()
}
