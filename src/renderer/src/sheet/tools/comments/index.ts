// Comment threads and notes: their commands, the pane, and what shows of them over the grid.

import './comments.css'

export { CommentsButton, ThreadCount } from './buttons'
export { COMMENTS_PANE } from './CommentsPane'
export { COMMENTS } from './commands'
export { followDrafts } from './drafts'
export { NotesOverlay } from './NotesOverlay'
export { followPins, NOTES } from './notes'
