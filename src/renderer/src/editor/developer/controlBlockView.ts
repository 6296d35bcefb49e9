// Block controls on screen: a label above the content, and for a repeating section the way to add another.
import type { NodeViewRenderer } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { tr } from '../../i18n'
import { withFreshIds } from '../references/model/freshIds'
import { selectsOnPress } from './title'

const LABELS: Record<string, string> = { repeat: 'مقطع مكرر' }

export const controlBlockView: NodeViewRenderer = ({ editor, node: first, getPos }) => {
  let node = first
  const dom = document.createElement('div')
  dom.className = 'cc-block'
  dom.dataset.kind = node.attrs.kind
  dom.dataset.controlBlock = 'true'

  const label = document.createElement('div')
  label.className = 'cc-title'
  label.contentEditable = 'false'
  selectsOnPress(label, editor, getPos)
  const showTitle = () => {
    label.textContent = node.attrs.title || tr(LABELS[node.attrs.kind] ?? 'نص منسق')
  }
  showTitle()

  const body = document.createElement('div')
  body.className = 'cc-block-body'
  dom.append(label, body)
  if (node.attrs.kind === 'repeat') {
    const add = addButton()
    add.addEventListener('click', () => {
      const pos = getPos()
      if (pos === undefined || !editor.isEditable) return
      editor.view.dispatch(editor.state.tr.insert(pos + node.nodeSize, copyOf(node, editor.state.doc, pos)))
    })
    dom.append(add)
  }

  return {
    dom,
    contentDOM: body,
    ignoreMutation: mutation => mutation.type !== 'selection' && !body.contains(mutation.target),
    stopEvent: event => !!(event.target as HTMLElement).closest?.('.cc-repeat'),
    update(next) {
      if (next.type !== node.type || next.attrs.kind !== node.attrs.kind) return false
      node = next
      showTitle()
      return true
    },
  }
}

function addButton(): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'cc-repeat'
  button.contentEditable = 'false'
  button.textContent = '+'
  button.title = tr('إضافة نسخة')
  button.ariaLabel = tr('إضافة نسخة من المقطع')
  button.addEventListener('mousedown', event => event.preventDefault())
  return button
}

/** Notes and generated tables in a copy are others than those it was copied from. */
function copyOf(control: PmNode, doc: PmNode, pos: number): Fragment {
  return withFreshIds(new Slice(Fragment.from(control), 0, 0), doc, pos).content
}
