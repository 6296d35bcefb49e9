// Copying, cutting and pasting the selection.

export { CLIPBOARD, clipboardMenu, onCopyEvent, onPasteEvent, PASTE_VALUES_KEY } from './commands'
