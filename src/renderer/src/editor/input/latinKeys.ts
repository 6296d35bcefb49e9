// Shortcuts that the framework knows by their letter, under a layout whose keys write another or two at once, such as an Arabic
// one: they go by the place of the key, as all others do.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { chordsOf } from '../../lib/chords'

export const LatinKeys = Extension.create({
  name: 'latinKeys',
  priority: 1, // after all who know the key as it is
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, event) {
          const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event
          if (!(ctrlKey || metaKey) || /^[a-z]$/i.test(key)) return false
          const [letter] = chordsOf(event).flatMap(chord => /\+([A-Z])$/.exec(chord)?.[1].toLowerCase() ?? [])
          if (!letter) return false
          const latin = new KeyboardEvent('keydown', {
            key: shiftKey ? letter.toUpperCase() : letter,
            code,
            ctrlKey,
            metaKey,
            altKey,
            shiftKey,
          })
          return !!view.someProp('handleKeyDown', handle => handle(view, latin))
        },
      },
    }),
  ],
})
