// The panes and dialogs that reviewing brings to the screen.

import type { PaneProps } from '../../actions'
import { CommentsPanel } from '../comments/CommentsPanel'
import { EditorPane } from '../proofing/EditorPane'
import { LanguageDialog } from '../proofing/LanguageDialog'
import { SpellingDialog } from '../proofing/SpellingDialog'
import { WordCountDialog } from '../proofing/WordCountDialog'
import { ThesaurusPane, TranslatePane } from '../proofing/wordPanes'
import { AccessibilityPane } from './AccessibilityPane'
import { CompareDialog } from './CompareDialog'
import { RestrictPane } from './RestrictPane'
import { ReviewingPane } from './ReviewingPane'
import { TrackOptionsDialog } from './TrackOptionsDialog'
import './review.css'

/**
 * The values are components, not elements: nothing is rendered until one of them is used.
 */
export const REVIEW_PANES = {
  comments: CommentsPanel,
  reviewing: ReviewingPane,
  editor: EditorPane,
  thesaurus: ThesaurusPane,
  translate: TranslatePane,
  accessibility: AccessibilityPane,
  restrict: RestrictPane,
}

export const REVIEW_DIALOGS = {
  spelling: SpellingDialog,
  wordCount: WordCountDialog,
  language: LanguageDialog,
  trackOptions: TrackOptionsDialog,
  // Both entries share one dialog, and the kind is the word by which comparing.ts picks
  // compareDocuments or combineDocuments. The wrappers are made once, at module level; made anew
  // on each render, they would be new component types to React, and the dialog would lose its
  // state.
  compare: (props: PaneProps) => <CompareDialog kind="compare" {...props} />,
  combine: (props: PaneProps) => <CompareDialog kind="combine" {...props} />,
}
