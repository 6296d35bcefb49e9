// Typing in footnotes and endnotes.
export { NoteEditor } from './NoteEditor'
