// The names at other people's carets: shown while they write or move, then only the caret's line stays.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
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

export const CaretFlags = Extension.create<{ awareness: Awareness | null }>({
  name: 'caretFlags',
  addOptions: () => ({ awareness: null }),
  addProseMirrorPlugins() {
    const { awareness } = this.options
    const view = ({ dom }: { dom: HTMLElement }) => {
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
      return { destroy: () => awareness?.off('change', show) }
    }
    return [new Plugin({ view })]
  },
})
