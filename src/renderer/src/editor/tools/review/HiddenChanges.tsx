// In the status bar while the document has changes that the chosen markup hides; a press shows them.

import { tr, trWith } from '../../../i18n'
import { stop } from '../../../ui'
import { type EditorContext, type StatusItem, useFollow } from '../../actions'
import { collectRevisions } from '../../review'
import { MARKED } from './markupChoices'
import { isShown } from './resolving'

/**
 * Counts the tracked changes that show no marks in the page under the present review options, and
 * gives the status bar a button that applies the MARKED options through setReview. useFollow
 * counts anew as the document moves on or the options change.
 */
function HiddenChanges({ editor, actions: { review, setReview } }: EditorContext) {
  // Any display but 'all' hides every revision; in 'all' only those that isShown turns down count.
  // Of 5 revisions with 3 shown, 'all' gives 2 and another display gives 5.
  const hidden = useFollow(
    editor,
    ({ state }) =>
      collectRevisions(state.doc).filter(change => review.display !== 'all' || !isShown(review, change))
        .length,
    [review],
  )
  if (!hidden) return null
  return (
    <button
      type="button"
      className="status-hidden-changes"
      title={tr('إظهار التغييرات')}
      onMouseDown={stop}
      onClick={() => setReview(MARKED)}
    >
      {trWith('تغييرات مخفية: {0}', hidden)}
    </button>
  )
}

export const hiddenChangesItem: StatusItem = { name: 'hiddenChanges', Item: HiddenChanges }
