// Comments on slides: their commands, pane, buttons and marker.
export { CommentsButton, CommentsGroup, CommentsItem, CommentsMarker, InsertCommentGroup } from './buttons'
export { CommentsPane } from './CommentsPane'
export { commentCommands } from './commands'
