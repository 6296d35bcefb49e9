// Work that needs true page numbers, also in a view that shows no pages.

import { flushSync } from 'react-dom'
import { pagesOf } from '../positions'
import { PRINT_LAYOUT } from './surface'
import type { EditorActions, EditorContext } from './types'

export interface PagesContext extends Pick<EditorContext, 'editor'> {
  actions: Pick<EditorActions, 'view' | 'setView'>
}

/** Pages are measured before `work` runs. The view that has them is never painted. */
export function withPages<T>({ editor, actions }: PagesContext, work: () => T): T {
  const measured = () => {
    pagesOf(editor)?.measure()
    return work()
  }
  if (!editor.storage.pagination?.paused) return measured()
  const { view, setView } = actions
  flushSync(() => setView(PRINT_LAYOUT))
  try {
    return measured()
  } finally {
    flushSync(() => setView(view))
  }
}
