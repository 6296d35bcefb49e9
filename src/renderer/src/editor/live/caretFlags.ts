// The names at other people's carets: shown while they write or move, then only the caret's line stays.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { Awareness } from 'y-protocols/awareness'

export interface Writer {
  name: string
  color: string
  id?: number
}

export function drawCaret({ name, color, id }: Partial<Writer>): HTMLElement {
  const caret = document.createElement('span')
  caret.className = 'collaboration-carets__caret'
  caret.style.borderColor = color ?? ''
  caret.dataset.writer = String(id)
  const label = caret.appendChild(document.createElement('div'))
  label.className = 'collaboration-carets__label'
  label.style.backgroundColor = color ?? ''
  // With a direction of its own: at the start of a line, the name would else turn that round.
  label.appendChild(document.createElement('bdi')).textContent = name ?? ''
  return caret
}

/** A name in the middle of a number would part it: in Arabic lines, 2027 would read 0272. */
function nameOutsideNumbers(view: EditorView) {
  for (const caret of view.dom.getElementsByClassName('collaboration-carets__caret')) {
    const { parent, parentOffset: at } = view.state.doc.resolve(view.posAtDOM(caret, 0))
    const around = at ? parent.textBetween(at - 1, Math.min(at + 1, parent.content.size), '', ' ') : ''
    caret.classList.toggle('in-number', /^\S\S$/.test(around) && /\p{Nd}/u.test(around))
  }
}

export const CaretFlags = Extension.create<{ awareness: Awareness | null }>({
  name: 'caretFlags',
  addOptions: () => ({ awareness: null }),
  addProseMirrorPlugins() {
    const { awareness } = this.options
    const view = ({ dom }: EditorView) => {
      const show = ({ updated }: { updated: number[] }) => {
        for (const id of updated) {
          const label = dom.querySelector(`[data-writer="${id}"] > .collaboration-carets__label`)
          for (const fading of label?.getAnimations?.() ?? []) {
            fading.currentTime = 0
            fading.play()
          }
        }
      }
      awareness?.on('change', show)
      return { update: nameOutsideNumbers, destroy: () => awareness?.off('change', show) }
    }
    return [new Plugin({ view })]
  },
})
