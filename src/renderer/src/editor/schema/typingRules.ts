// Marks that typing makes from signs, such as *this*. They never take a character from what is pasted or calculated.
import { type AnyExtension, InputRule, type Mark } from '@tiptap/core'

const BLANK_INSIDE = /^\s|\s$/

/** The same mark without rules for pasting, and without those for signs that have a blank just inside: `2 * 3 * 4`. */
export function withCarefulRules(extension: AnyExtension): AnyExtension {
  if (extension.type !== 'mark') return extension
  return (extension as Mark).extend({
    addPasteRules: () => [],
    addInputRules() {
      return (this.parent?.() ?? []).map(
        ({ find, handler, undoable }) =>
          new InputRule({
            find,
            undoable,
            handler: props => (BLANK_INSIDE.test(props.match.at(-1) ?? '') ? null : handler(props)),
          }),
      )
    },
  })
}
