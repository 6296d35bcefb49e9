// A cover's prompts: a click on one that nobody has written over selects it, and the next letter takes its place.
import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import { tr } from '../../i18n'
import { coverEnd } from './cover'
import { COVER_PAGES } from './designs'

const PROMPTS = COVER_PAGES.flatMap(({ lines }) => lines.map(({ text }) => text)).filter(text => text.trim())

/** A document may have been begun in the other language. */
const isPrompt = (text: string) => PROMPTS.some(prompt => text === prompt || text === tr(prompt))

export const CoverPrompts = Extension.create({
  name: 'coverPrompts',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClick(view, pos, event) {
          const { doc, tr } = view.state
          const $pos = doc.resolve(pos)
          const { textContent } = $pos.parent
          if (event.shiftKey || !isPrompt(textContent) || pos >= coverEnd(doc)) return false
          const start = $pos.start()
          view.dispatch(tr.setSelection(TextSelection.create(doc, start, start + textContent.length)))
          return true
        },
      },
    }),
  ],
})
