// Typing in footnotes and endnotes.
export { NoteEditor } from './NoteEditor'
export { writeOpenNote } from './openNote'
