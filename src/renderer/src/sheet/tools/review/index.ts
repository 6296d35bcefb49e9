// The Review tab.

export { CommentsGroup, InkGroup, NotesGroup, ProtectGroup } from './groups'
export { ALL_INK } from './ink'
