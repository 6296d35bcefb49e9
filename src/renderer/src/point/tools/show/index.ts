// Giving the talk from the editor: the Slide Show and Record tabs, their dialogs and keys.
export { SHOW_KEYS, showCommands } from './commands'
export { ReadingViewButton, ShowItem, ShowOverlay } from './parts'
export { showSlice } from './presenting'
export { RECORD_TAB } from './RecordTab'
export { SLIDE_SHOW_TAB } from './SlideShowTab'
