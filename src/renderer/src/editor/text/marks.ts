// Formatting marks: paragraph ends, spaces and tabs made visible on screen, never on paper or in a file.
import { type Editor, Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { makeDecorations, remakeDecorations, type TextBlock } from '../positions'

interface MarksState {
  on: boolean
  decorations: DecorationSet
}

/**
 * Finds the plugin's state and also names the meta by which a transaction switches the signs.
 */
const key = new PluginKey<MarksState>('formattingMarks')
const SIGNS: Record<string, string> = { ' ': 'mark-space', '\t': 'mark-tab' }

function pilcrow(): HTMLElement {
  const sign = document.createElement('span')
  sign.className = 'mark-pilcrow'
  sign.textContent = '¶'
  sign.setAttribute('aria-hidden', 'true')
  return sign
}

/** The marks of one text block. */
export function buildMarks({ node, pos }: TextBlock): Decoration[] {
  // The place behind the last content, before the closing token: a paragraph "a b" at 0 has size
  // 5, so 4.
  const end = pos + node.nodeSize - 1
  const marks = [Decoration.widget(end, pilcrow, { side: 1, key: 'pilcrow', ignoreSelection: true })]
  node.forEach((child, offset) => {
    for (const { index, 0: sign } of child.text?.matchAll(/[ \t]/g) ?? []) {
      // Inside the block, hence the 1: in "a b" at 0 the space has index 1 and covers 2 to 3.
      // Children without text give no matches.
      const from = pos + 1 + offset + index
      marks.push(Decoration.inline(from, from + 1, { class: SIGNS[sign] }))
    }
  })
  return marks
}

export function formattingMarksOn(editor: Editor): boolean {
  return key.getState(editor.state)?.on ?? false
}

export function toggleFormattingMarks(editor: Editor): void {
  const { tr } = editor.state
  // The meta holds the wanted state itself, and undo is not to bring the signs back.
  editor.view.dispatch(tr.setMeta(key, !formattingMarksOn(editor)).setMeta('addToHistory', false))
}

export const FormattingMarks = Extension.create({
  name: 'formattingMarks',
  priority: 110, // the framework's bulleted list would take the same keys
  addKeyboardShortcuts() {
    return {
      'Mod-Shift-8': () => {
        toggleFormattingMarks(this.editor)
        return true
      },
    }
  },
  addProseMirrorPlugins: () => [
    new Plugin<MarksState>({
      key,
      state: {
        init: () => ({ on: false, decorations: DecorationSet.empty }),
        apply(tr, { on, decorations }) {
          // With `??` a meta of false still switches off; a transaction without the meta keeps
          // what was.
          const wanted: boolean = tr.getMeta(key) ?? on
          if (!wanted) return { on: false, decorations: DecorationSet.empty }
          // Signs already shown are carried through the transaction. Just switched on, there is
          // only the empty set to start from, so the whole document is gone through.
          return {
            on: true,
            decorations: on
              ? remakeDecorations(decorations, tr, buildMarks)
              : makeDecorations(tr.doc, buildMarks),
          }
        },
      },
      props: { decorations: state => key.getState(state)?.decorations },
    }),
  ],
})
