// Accepting and rejecting from the ribbon.

import type { EditorContext, ReviewOptions } from '../../actions'
import { edit } from '../../actions/edit'
import {
  decideInNotes,
  goToStop,
  hasOpenNotes,
  hasRevisions,
  type Revision,
  resolveAll,
  resolveRevisions,
  reviewStops,
  revisionsAtSelection,
} from '../../review'

export type ResolveScope = 'next' | 'this' | 'shown' | 'all' | 'stop'

/**
 * Formatting changes follow their own switch, and insertions and deletions share the other. A
 * hidden author's changes count as not shown whatever the switches say.
 */
export const isShown = (
  review: ReviewOptions,
  { kind, author }: Pick<Revision, 'kind' | 'author'>,
): boolean =>
  !review.hiddenAuthors.includes(author) && (kind === 'format' ? review.formatting : review.insDel)

export const goToChange = ({ editor }: EditorContext, forward: boolean): boolean =>
  goToStop(editor, reviewStops(editor.state.doc), forward)

/** Notes show no changes, so these are decided with all others alone, never one by one. */
const IN_NOTES = 'بقيت تغييرات في الحواشي وحدها. لحسمها اختر «قبول كل التغييرات» أو «رفض كل التغييرات».'

export function resolve(context: EditorContext, accept: boolean, scope: ResolveScope): void {
  const { editor, actions } = context
  const isAll = scope === 'all' || scope === 'stop'
  // Under a protection mode nothing is decided and no message appears, though the scope "stop"
  // still turns tracking off at the end.
  if (!actions.layout.protection.mode && (hasRevisions(editor.state.doc) || hasOpenNotes(editor.state.doc))) {
    edit(editor, () => {
      // The scopes "next" and "this" decide the same changes, those at the selection; "next" moves
      // on afterwards.
      if (scope === 'next' || scope === 'this') resolveRevisions(editor, revisionsAtSelection(editor), accept)
      else resolveAll(editor, accept, piece => scope !== 'shown' || isShown(actions.review, piece))
      // The scope "shown" does not count as all, so it leaves changes in notes open.
      if (isAll) decideInNotes(editor, accept)
    })
    if (scope === 'next') goToChange(context, true)
    // Read only after the edit, because editor.state is replaced by each change and an earlier doc
    // would still hold the decided revisions. After "shown", hidden changes that remain keep the
    // closing message from appearing.
    const { doc } = editor.state
    const isInNotes = hasOpenNotes(doc)
    if (isAll && isInNotes) actions.toast('تعذّر رفض بعض التغييرات المتعقَّبة في الحواشي، فبقيت كما هي.')
    else if (!hasRevisions(doc)) actions.toast(isInNotes ? IN_NOTES : 'لا توجد تغييرات أخرى')
  }
  if (scope === 'stop') actions.setTracking('off')
}
