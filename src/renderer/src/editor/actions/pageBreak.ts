// A new page at the caret, or word of why there can be none.
import { tr } from '../../i18n'
import { isInTextBox } from '../paragraph'
import type { EditorContext } from './types'

/** Two breaks leave an empty page between them. */
export function breakPage({ editor, actions }: EditorContext, count: number): void {
  if (isInTextBox(editor.state.selection))
    actions.toast(tr('يبقى مربع النص في صفحة واحدة: ضع المؤشر خارجه لبدء صفحة جديدة'))
  else editor.chain().focus().insertPageBreak(count).run()
}
