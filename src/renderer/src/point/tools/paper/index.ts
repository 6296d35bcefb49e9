// Notes pages and handouts: the pages, their views, and the tabs that set them up.
export { paperCommands } from './commands'
export { HandoutPage } from './HandoutPage'
export { NotesPage, notesFontSize } from './NotesPage'
export { PaperPage, placed } from './PaperPage'
export { HANDOUT_TAB, NOTES_MASTER_TAB } from './tabs'
export { HandoutMasterView, NotesMasterView, NotesPageView } from './views'
