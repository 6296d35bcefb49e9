// Copying, cutting and pasting the selection.

export {
  CLIPBOARD,
  clipboardMenu,
  DUPLICATE_KEY,
  onCopyEvent,
  onPasteEvent,
  PASTE_VALUES_KEY,
} from './commands'
export { endCopy } from './otherWindow'
