// The Review tab with its commands, panes and dialogs.
export { AccessItem, AccessPane } from './accessibility'
export { ChangesPane } from './ChangesPane'
export { REVIEW_KEYS, reviewCommands } from './commands'
export { REVIEW_TAB } from './ReviewTab'
export { warmSpelling } from './warmSpelling'
export { ThesaurusPane, TranslatePane } from './wordPanes'
