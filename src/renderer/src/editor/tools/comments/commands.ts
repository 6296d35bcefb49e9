// Starting a comment, going from one to the next, and deleting them.

import type { Command, EditorContext } from '../../actions'
import { followRange } from '../../positions'
import { goToStop } from '../../review'
import {
  commentsMap,
  placedThreads,
  readThreads,
  removeThreads,
  startThread,
  threadAt,
} from '../../review/threads'
import { LETTER_OR_DIGIT, wordAtCursor } from '../../review/words'
import { asOneStep } from '../../undo/steps'

const placed = ({ editor, actions }: EditorContext) =>
  placedThreads(editor.state.doc, readThreads(actions.ydoc))

export async function addComment({ editor, actions }: EditorContext): Promise<void> {
  const { dialogs, ydoc, session } = actions
  const { selection } = editor.state
  const range = selection.empty ? wordAtCursor(editor, LETTER_OR_DIGIT) : selection
  if (!range) return dialogs.info('حدّد نصًا أولًا', 'ظلّل النص الذي تريد التعليق عليه، ثم اكبس تعليق جديد.')
  const target = followRange(editor, range)
  const answer = await dialogs.form('تعليق جديد', [{ name: 'text', label: 'التعليق' }], 'إضافة')
  target.stop()
  const text = answer?.text.trim()
  if (!text || editor.isDestroyed) return
  const now = target.now()
  if (now.from === now.to) return actions.toast('حُذف النص المحدد، فلم يُضف التعليق')
  if (asOneStep(editor, () => startThread(editor, ydoc, now, { author: session.user.name, text })))
    editor.commands.setTextSelection(now)
}

export const NEW_COMMENT: Command = {
  id: 'newComment',
  label: 'تعليق جديد',
  icon: 'comment-add',
  allowed: ({ editor }) => editor.isEditable,
  run: context => {
    context.actions.openPanel('comments')
    return addComment(context)
  },
}

/** The same under the Insert tab's name. */
export const INSERT_COMMENT: Command = { ...NEW_COMMENT, id: 'comment', label: 'تعليق' }

export function goToComment(context: EditorContext, forward: boolean): void {
  goToStop(context.editor, placed(context), forward)
  if (context.actions.commentsView === 'off') context.actions.setCommentsView('list')
}

export function deleteComments(
  { editor, actions }: EditorContext,
  ids: readonly string[],
  notice: string,
): void {
  if (ids.length && asOneStep(editor, () => removeThreads(editor, actions.ydoc, ids))) actions.toast(notice)
}

export function deleteCommentHere(context: EditorContext): void {
  const thread = threadAt(placed(context), context.editor.state.selection)
  if (thread) deleteComments(context, [thread.id], 'تم حذف التعليق')
  else void context.actions.dialogs.info('لا يوجد تعليق هنا', 'ضع المؤشر داخل نص عليه تعليق.')
}

export function deleteShownComments(context: EditorContext): void {
  const ids = placed(context).map(({ thread }) => thread.id)
  deleteComments(context, ids, 'تم حذف التعليقات')
}

/** Also those whose text is gone: nobody sees them, but a file would hold them. */
export function deleteAllComments(context: EditorContext): void {
  deleteComments(context, [...commentsMap(context.actions.ydoc).keys()], 'تم حذف التعليقات')
}
