// Starting a comment, going from one to the next, and deleting them.

import type { Editor } from '@tiptap/core'
import { trWith } from '../../../i18n'
import { offerOrphan } from '../../../lib/orphans'
import type { Command, EditorContext } from '../../actions'
import { followRange, type TextRange } from '../../positions'
import { goToStop } from '../../review'
import { commentsMap } from '../../review/comments'
import { placedThreads, readThreads, removeThreads, startThread, threadAt } from '../../review/threads'
import { LETTER_OR_DIGIT, selectedRanges, wordAtCursor } from '../../review/words'
import { onReturn } from '../../undo/copies'
import { asOneStep } from '../../undo/steps'

/**
 * Starts comments, steps between them and deletes them, working out the threads' places afresh
 * from the present text at each call. A new comment waits for a form, so its ranges are followed
 * through edits made meanwhile; if their text is gone by then, the words are offered back instead
 * of being lost. Deletions meet in deleteComments, which removes the threads as one step and then
 * shows a notice.
 */
const placed = ({ editor, actions }: EditorContext) =>
  placedThreads(editor.state.doc, readThreads(actions.ydoc))

export async function addComment({ editor, actions }: EditorContext): Promise<void> {
  const { dialogs, ydoc, reviewAuthor } = actions
  // The form below is awaited, and the text may change while it is open. Plain positions would
  // then point at other words, so each range is followed.
  const targets = commentable(editor).map(range => followRange(editor, range))
  if (!targets.length)
    return dialogs.info('حدّد نصًا أولًا', 'ظلّل النص الذي تريد التعليق عليه، ثم اضغط تعليق جديد.')
  const answer = await dialogs.form(
    'تعليق جديد',
    [{ name: 'text', label: 'التعليق', type: 'lines' }],
    'إضافة',
  )
  // Stands before the early return so that a cancelled form stops the following too.
  for (const target of targets) target.stop()
  const text = answer?.text.trim()
  if (!text || editor.isDestroyed) return
  // Worked out again at each call. A range whose text was deleted has from equal to to and is
  // dropped: with two cells chosen and one emptied meanwhile, the comment goes on the other alone.
  const ranges = () => targets.map(target => target.now()).filter(({ from, to }) => from < to)
  const start = (text: string) =>
    asOneStep(editor, () => startThread(editor, ydoc, ranges(), { author: reviewAuthor, text }))
  if (ranges().length) {
    // Behind the words: what is typed next must not replace them.
    if (start(text)) editor.commands.setTextSelection(ranges().at(-1)!.to)
    return
  }
  // Holds the latest wording, since the person may go on editing the offered text before the
  // deleted words return.
  let words = text
  // Nothing is started in a closed editor, with blank words, or while all the ranges are still
  // empty.
  const isBack = () => !editor.isDestroyed && !!words.trim() && ranges().length > 0
  offerOrphan(ydoc, {
    message: 'حُذف النص المحدد، فلم يُضف التعليق',
    text,
    caret: text.length,
    onType: typed => {
      words = typed
    },
    // The order of the tests matters: onBack is called only after start has reported success, so a
    // failed attempt does not count as the comment being back.
    whenBack: onBack => onReturn(ydoc, () => isBack() && start(words.trim()) && onBack()),
  })
}

/** The selected text, cell by cell in a table, or the word at the caret. */
function commentable(editor: Editor): TextRange[] {
  const { doc, selection } = editor.state
  if (selection.empty) {
    const word = wordAtCursor(editor, LETTER_OR_DIGIT)
    return word ? [word] : []
  }
  // Ranges with nothing inline in them, such as an empty table cell, are left out because there is
  // no text to comment on.
  return selectedRanges(selection).filter(({ from, to }) => {
    let holdsText = false
    doc.nodesBetween(from, to, node => {
      // Keep the braces around this statement. A callback that returned false would stop
      // nodesBetween from entering the node, and a paragraph is not inline itself, so its text
      // would never be reached.
      holdsText ||= node.isInline
    })
    return holdsText
  })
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
  // Only a view that is off is changed; any other view the person has chosen stays.
  if (context.actions.commentsView === 'off') context.actions.setCommentsView('list')
}

export function deleteComments(
  { editor, actions }: EditorContext,
  ids: readonly string[],
  notice: string,
): void {
  // With no ids, or when the step reports that nothing was removed, no notice appears.
  if (ids.length && asOneStep(editor, () => removeThreads(editor, actions.ydoc, ids))) actions.toast(notice)
}

export function deleteCommentHere(context: EditorContext): void {
  const thread = threadAt(placed(context), context.editor.state.selection)
  if (thread) deleteComments(context, [thread.id], 'تم حذف التعليق')
  else void context.actions.dialogs.info('لا يوجد تعليق هنا', 'ضع المؤشر داخل نص عليه تعليق.')
}

export function deleteShownComments(context: EditorContext): Promise<void> {
  return deleteMany(context, () => placed(context).map(({ thread }) => thread.id))
}

/** Also those whose text is gone: nobody sees them, but a file would hold them. */
export function deleteAllComments(context: EditorContext): Promise<void> {
  return deleteMany(context, () => [...commentsMap(context.actions.ydoc).keys()])
}

/**
 * Takes a function because the ids are read twice: once for the number in the question and again
 * after the answer. If there were three and one went away while the question was open, the
 * remaining two are deleted.
 */
async function deleteMany(context: EditorContext, ids: () => string[]): Promise<void> {
  const message = trWith('عدد التعليقات التي ستُحذف مع ردودها: {0}. يمكنك التراجع عن ذلك.', ids().length)
  const isSure = await context.actions.dialogs.confirm('حذف التعليقات', message, {
    submit: 'حذف',
    danger: true,
  })
  if (isSure) deleteComments(context, ids(), 'تم حذف التعليقات')
}
