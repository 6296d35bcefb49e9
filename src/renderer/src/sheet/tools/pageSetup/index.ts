// Page Setup: the dialog that edits all of a sheet's print settings, with its editor of headers and footers.

export { ORIENTATIONS } from './form'
export { PAGE_SETUP_DIALOG, type SetupTab } from './PageSetupDialog'
