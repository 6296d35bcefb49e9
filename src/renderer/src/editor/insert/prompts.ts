// A click on a prompt selects it, and the next letter takes its place.
import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import { promptIn } from '../schema'

export const Prompts = Extension.create({
  name: 'prompts',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClick(view, pos, event) {
          const { doc, tr } = view.state
          const $pos = doc.resolve(pos)
          // The clicked position is not passed on, so a click anywhere in the block selects its
          // prompt.
          const prompt = promptIn($pos.parent)
          if (event.shiftKey || !prompt) return false
          // The prompt's places count from the start of the block's content: 3 to 8 in a block
          // whose content starts at 20 selects 23 to 28.
          const [from, to] = [prompt.from, prompt.to].map(place => $pos.start() + place)
          view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)))
          return true
        },
      },
    }),
  ],
})
