// Chords that the framework brings and no button names, as Ctrl+Shift+E, which centres: whoever presses one means what it does in
// another program, and his text would change unseen.
import { type AnyExtension, getExtensionField, type Mark } from '@tiptap/core'

const HIDDEN = /^Mod-(Shift-\w|Alt-c)$/
const ITEMS = /Item$/
const LEVELS = /^(Shift-)?Tab$/ // of items, which `ItemLevels` changes

export function withoutHiddenKeys(extension: AnyExtension): AnyExtension {
  if (!getExtensionField(extension, 'addKeyboardShortcuts')) return extension
  return (extension as Mark).extend({
    addKeyboardShortcuts() {
      return Object.fromEntries(
        Object.entries(this.parent?.() ?? {}).filter(
          ([chord]) => !HIDDEN.test(chord) && !(ITEMS.test(extension.name) && LEVELS.test(chord)),
        ),
      )
    },
  })
}
