// Questions about one object of the text, which others may move, change or delete before they are answered.

import type { Editor } from '@tiptap/core'
import { IS_GONE } from '../../ui'
import { askFollowing } from '../positions'
import type { EditorActions } from './types'

/** The answer, and where the node that stood at `pos` is by then. Null when cancelled, and when it is gone: its user is told. */
export async function askAbout<Answer>(
  { editor, actions }: { editor: Editor; actions: Pick<EditorActions, 'toast'> },
  pos: number,
  ask: () => Promise<Answer | null>,
): Promise<{ answer: Answer; pos: number } | null> {
  const { answer, find } = await askFollowing(editor, ask)
  if (!answer || editor.isDestroyed) return null
  const now = find(pos)
  if (now === null) actions.toast(IS_GONE)
  return now === null ? null : { answer, pos: now }
}
