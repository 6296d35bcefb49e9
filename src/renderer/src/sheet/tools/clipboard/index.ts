// Copying, cutting and pasting the selection.

export { CLIPBOARD, clipboardMenu, onCopyEvent, onPasteEvent } from './commands'
