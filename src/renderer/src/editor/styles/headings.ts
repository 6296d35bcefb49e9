// Headings by key, as the styles make them. A block that becomes a heading drops its named style, whichever command, key
// or paste made it one.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { changedRange, isFromSync } from '../positions'
import { asOneStep } from '../undo/steps'
import { applyNamedStyle } from './apply'

export const HeadingsWithoutStyle = Extension.create({
  name: 'headingsWithoutStyle',
  addProseMirrorPlugins() {
    return [
      new Plugin({
        key: new PluginKey('headingsWithoutStyle'),
        appendTransaction(transactions, _before, { tr, doc }) {
          const changed = transactions.some(isFromSync) ? null : changedRange(transactions)
          if (!changed) return null
          doc.nodesBetween(changed.from, changed.to, (node, pos) => {
            if (node.type.name === 'heading' && node.attrs.namedStyle)
              tr.setNodeAttribute(pos, 'namedStyle', null)
          })
          // It belongs to the person's own step, so it is not kept out of the undo history.
          return tr.docChanged ? tr : null
        },
      }),
    ]
  },
})

/** The framework's own keys would take the items around a new heading out of their list too, and take a heading back. */
export const HeadingKeys = Extension.create({
  name: 'headingKeys',
  priority: 110,
  addKeyboardShortcuts() {
    const keyOf = (level: number) => {
      const apply = () => {
        asOneStep(this.editor, () => applyNamedStyle(this.editor, `h${level}`))
        return true
      }
      return [`Mod-Alt-${level}`, apply] as const
    }
    return Object.fromEntries([1, 2, 3, 4, 5, 6].map(keyOf))
  },
})
