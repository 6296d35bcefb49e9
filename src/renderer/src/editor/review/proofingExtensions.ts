// Proofing: what editors, panes and menus use of it.
import type { Extensions } from '@tiptap/core'
import { Proofing } from './proofing'
import { ReadAloudMark } from './proofingReading'

export { decorate, type ProofingStorage, proofStorage, replaceIssue, selectIssue } from './proofing'
export { showReading } from './proofingReading'
export { findIssues, ignoreKey, type ProofIssue } from './proofingRules'
export { countText, paragraphsOf, type TextCounts } from './proofingText'

export const proofingExtensions: Extensions = [Proofing, ReadAloudMark]
