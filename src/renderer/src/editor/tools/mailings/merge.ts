// The merge as the Mailings tab works with it: the document's list, its match and the previewed recipient.

import type { Editor } from '@tiptap/core'
import { useCallback, useLayoutEffect, useSyncExternalStore } from 'react'
import type * as Y from 'yjs'
import type { EditorActions, EditorContext } from '../../actions'
import { insert } from '../../actions/edit'
import { type FieldMatch, type RecipientRecord, setMergePreview } from '../../mailings'
import {
  activeRecords,
  observeList,
  type RecipientList,
  readList,
  readMatch,
} from '../../mailings/model/recipients'
import type { NodeJson } from '../../schema'

export interface Recipients {
  list: RecipientList | null
  columns: string[]
  /** Those that the merge goes to. */
  records: RecipientRecord[]
  match: FieldMatch
}

export interface Merge extends EditorContext, Recipients {}

export function useRecipients(ydoc: Y.Doc): Recipients {
  const subscribe = useCallback((listener: () => void) => observeList(ydoc, listener), [ydoc])
  const list = useSyncExternalStore(subscribe, () => readList(ydoc))
  const match = useSyncExternalStore(subscribe, () => readMatch(ydoc))
  return { list, columns: list?.columns ?? [], records: activeRecords(list), match }
}

/** Shows the previewed recipient in the editor's fields, and keeps to the recipients that there are. */
export function useMergePreview(
  editor: Editor | null,
  { ydoc, mergeIndex, setMergeIndex }: EditorActions,
): void {
  const { records, match } = useRecipients(ydoc)
  useLayoutEffect(() => {
    if (!editor || editor.isDestroyed) return
    if (mergeIndex === null) {
      if (editor.storage.mergeField.preview) setMergePreview(editor, null)
    } else if (mergeIndex < records.length) setMergePreview(editor, { records, index: mergeIndex, match })
    else setMergeIndex(records.length ? records.length - 1 : null)
  }, [editor, records, match, mergeIndex, setMergeIndex])
}

export const togglePreview = ({ actions }: Merge) =>
  actions.setMergeIndex(actions.mergeIndex === null ? 0 : null)

/** In place of the selection, and in its look. */
export const insertFields = (editor: Editor, ...nodes: NodeJson[]): boolean => insert(editor, nodes)

export const columnChoices = (columns: readonly string[]) =>
  [...new Set(columns)].map(name => ({ value: name, label: name, own: true }))

/** False, after saying so, when the merge would go to nobody. */
export function hasRecipients({ actions }: Merge, recipients: readonly unknown[]): boolean {
  if (!recipients.length)
    void actions.dialogs.info(
      'لا يوجد مستلمون',
      'كل المستلمين غير محددين أو تخطّتهم القاعدة. عدّل القائمة ثم حاول مجددًا.',
    )
  return recipients.length > 0
}
