// Syllables: dots between the syllables of English words, for the immersive reader. They are no part of the text.
import { type Editor, Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { makeDecorations, remakeDecorations, type TextBlock } from '../positions'
import { syllablesOf } from './model/hyphenation'

declare module '@tiptap/core' {
  interface Storage {
    syllables: { on: boolean }
  }
}

const key = new PluginKey<DecorationSet>('syllables')

function dot(): HTMLElement {
  const element = document.createElement('span')
  element.className = 'syllable-dot'
  element.textContent = '·'
  element.setAttribute('aria-hidden', 'true')
  return element
}

function dotsOf({ node, pos }: TextBlock): Decoration[] {
  const dots: Decoration[] = []
  node.forEach((child, offset) => {
    for (const word of child.text?.matchAll(/[a-z]{4,}/gi) ?? []) {
      let at = pos + 1 + offset + word.index
      for (const syllable of syllablesOf(word[0]).slice(0, -1)) {
        at += syllable.length
        dots.push(Decoration.widget(at, dot, { side: -1, key: 'syllable', ignoreSelection: true }))
      }
    }
  })
  return dots
}

export const Syllables = Extension.create({
  name: 'syllables',
  addStorage: () => ({ on: false }),
  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin<DecorationSet>({
        key,
        state: {
          init: () => DecorationSet.empty,
          apply(tr, dots) {
            const switched: boolean | undefined = tr.getMeta(key)
            if (switched !== undefined)
              return switched ? makeDecorations(tr.doc, dotsOf) : DecorationSet.empty
            return storage.on ? remakeDecorations(dots, tr, dotsOf) : dots
          },
        },
        props: { decorations: state => key.getState(state) },
      }),
    ]
  },
})

export function showSyllables(editor: Editor, on: boolean): void {
  if (editor.isDestroyed) return
  editor.storage.syllables.on = on
  editor.view.dispatch(editor.state.tr.setMeta(key, on).setMeta('addToHistory', false))
}
