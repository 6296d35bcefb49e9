// The commands for comment threads.

import { commandGroup, type SheetController } from '../../commands'
import { deleteThread, threadAt, threadCells } from '../../model/threads'
import { COMMENTS_PANE } from './CommentsPane'
import { activeKey, writing } from './state'
import { stepTo } from './stepping'

/**
 * Makes the comment threads reachable as commands and readable as state. The interfaces are merged
 * into the shared command contract, and `COMMENTS` supplies the reader or runner behind each
 * member. Reading and deleting go by the active cell of the current sheet. Starting a comment
 * writes nothing to the sheet: it opens the pane and leaves a request in the shared `writing`
 * state.
 */
interface CommentCommands {
  readonly hasComment: boolean
  readonly anyComments: boolean
  newComment(): void
  deleteComment(): void
  stepComment(forward: boolean): void
}
interface InsertCommentCommands {
  comment(): void
}
interface CommentsPaneCommands {
  readonly commentsOpen: boolean
}
declare module '../../commands/contract' {
  interface ReviewCommands extends CommentCommands {}
  interface InsertCommands extends InsertCommentCommands {}
  interface SheetCommands extends CommentsPaneCommands {}
}

/** A pane that is open stays as it is, with what was typed in it. */
export function openComments(ctl: SheetController): void {
  if (!ctl.isShown(COMMENTS_PANE)) ctl.show(COMMENTS_PANE)
}

/**
 * One definition serves both `newComment` in the review group and `comment` in the insert group,
 * so the two cannot drift apart.
 */
const startWriting = {
  needs: 'objects',
  commits: true,
  run(ctl: SheetController) {
    openComments(ctl)
    writing.set(ctl, { wanted: true })
  },
} as const

export const COMMENTS = [
  commandGroup<CommentCommands>(
    {
      hasComment: { read: ctl => !!threadAt(ctl.sheet, activeKey(ctl)) },
      anyComments: { read: ({ sheet }) => !!sheet.peek('comments')?.size },
      newComment: startWriting,
      deleteComment: { needs: 'objects', run: ctl => deleteThread(ctl.sheet, activeKey(ctl)) },
      stepComment: {
        needs: 'cells',
        commits: true,
        // `stepTo` relies on the order of the list, which goes to it just as `threadCells` gives
        // it.
        run: (ctl, forward) => stepTo(ctl, threadCells(ctl.sheet), forward),
      },
    },
    'review',
  ),
  commandGroup<InsertCommentCommands>({ comment: startWriting }, 'ins'),
  commandGroup<CommentsPaneCommands>({ commentsOpen: { read: ctl => ctl.isShown(COMMENTS_PANE) } }),
]
