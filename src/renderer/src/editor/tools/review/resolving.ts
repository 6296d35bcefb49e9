// Accepting and rejecting from the ribbon.

import type { EditorContext, ReviewOptions } from '../../actions'
import { edit } from '../../actions/edit'
import {
  acceptInNotes,
  goToStop,
  hasRevisions,
  type Revision,
  resolveAll,
  resolveRevisions,
  reviewStops,
  revisionsAtSelection,
} from '../../review'

export type ResolveScope = 'next' | 'this' | 'shown' | 'all' | 'stop'

export const isShown = (
  review: ReviewOptions,
  { kind, author }: Pick<Revision, 'kind' | 'author'>,
): boolean =>
  !review.hiddenAuthors.includes(author) && (kind === 'format' ? review.formatting : review.insDel)

export const goToChange = ({ editor }: EditorContext, forward: boolean): boolean =>
  goToStop(editor, reviewStops(editor.state.doc), forward)

export function resolve(context: EditorContext, accept: boolean, scope: ResolveScope): void {
  const { editor, actions } = context
  if (!actions.layout.protection.mode && hasRevisions(editor.state.doc)) {
    edit(editor, () => {
      if (scope === 'next' || scope === 'this') resolveRevisions(editor, revisionsAtSelection(editor), accept)
      else resolveAll(editor, accept, piece => scope !== 'shown' || isShown(actions.review, piece))
      if (accept && (scope === 'all' || scope === 'stop')) acceptInNotes(editor)
    })
    if (scope === 'next') goToChange(context, true)
    if (!hasRevisions(editor.state.doc)) actions.toast('لا توجد تغييرات أخرى')
  }
  if (scope === 'stop') actions.setTracking('off')
}
