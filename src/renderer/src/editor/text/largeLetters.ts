// A large first letter stands apart from the rest of its word, where Arabic letters would lose their joined shapes.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, type DecorationSet } from '@tiptap/pm/view'
import { areJoined } from '../../lib/joinedLetters'
import { makeDecorations, remakeDecorations, type TextBlock } from '../positions'

const key = new PluginKey<DecorationSet>('largeLetters')

/** The large part, a letter with its marks and the signs before it, and the next letter. Objects may stand before them. */
const FIRST_TWO = /^(\ufffc*)(\p{P}*\p{L}\p{M}*)(\p{L}\p{M}*)/u

function joints({ node, pos }: TextBlock): Decoration[] {
  if (!node.attrs.dropCap) return []
  const [, before, letter, next] = FIRST_TWO.exec(node.textBetween(0, node.content.size, '', '\ufffc')) ?? []
  if (!letter || !areJoined(letter, next)) return []
  const start = pos + 1 + before.length
  const end = start + letter.length
  return [
    Decoration.inline(start, end, { class: 'large-joined' }),
    Decoration.inline(end, end + next.length, { class: 'after-large' }),
  ]
}

export const LargeLetters = Extension.create({
  name: 'largeLetters',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: (_config, { doc }) => makeDecorations(doc, joints),
        apply: (tr, shown) => remakeDecorations(shown, tr, joints),
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})
