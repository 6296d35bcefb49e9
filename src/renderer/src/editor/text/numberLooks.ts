// The number or bullet of an item looks as its text does, once all of that gets another size, colour or weight, or the first
// letter brings one. In files from elsewhere numbers keep the look that they came with.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, RemoveMarkStep, StepMap } from '@tiptap/pm/transform'
import { drawingOf } from '../../drawing'
import { isFromSync } from '../positions'
import type { MarkJson } from '../schema/json'
import { numberLookBeside } from '../schema/numberLook'

/** Formulas are as large as the text would be in their place. */
const isWritten = ({ isText, attrs }: PmNode) => isText || drawingOf(attrs)?.kind === 'equation'

/** Of an item, or of a paragraph with a number of its own. */
const runsOf = (item: PmNode | null): MarkJson[][] =>
  (item?.isTextblock ? item : item?.firstChild)?.children
    .filter(isWritten)
    .map(({ marks }) => marks.map(({ type, attrs }) => ({ type: type.name, attrs }))) ?? []

/** The items and numbered paragraphs in which only marks were set, by their places. */
function restyled(steps: Transaction['steps'], doc: PmNode): Set<number> {
  const items = new Set<number>()
  for (const step of steps) {
    if (!(step instanceof AddMarkStep || step instanceof RemoveMarkStep)) continue
    doc.nodesBetween(step.from, step.to, ({ type, attrs }, pos) => {
      if (type.name === 'listItem' || attrs.numbered) items.add(pos)
    })
  }
  return items
}

/** The item whose line was empty before this step. */
function begun(before: EditorState, { selection: { $from } }: EditorState): Set<number> {
  const was = before.selection.$from
  const isFirst = $from.depth > 1 && $from.node(-1).type.name === 'listItem' && $from.index(-1) === 0
  const isBegun = isFirst && was.parent.isTextblock && !was.parent.childCount && was.start() === $from.start()
  return new Set(isBegun && $from.parent.childCount ? [$from.before(-1)] : [])
}

export const NumberLooks = Extension.create({
  name: 'numberLooks',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, state) {
        const own = transactions.filter(tr => tr.docChanged)
        if (!own.length || own.some(isFromSync)) return null
        const steps = own.flatMap(tr => tr.steps)
        const isOnlyLook = steps.every(step => step.getMap() === StepMap.empty)
        const { doc, tr } = state
        for (const pos of isOnlyLook ? restyled(steps, doc) : begun(before, state)) {
          const item = doc.nodeAt(pos)!
          const { numberLook } = item.attrs
          const old = isOnlyLook ? runsOf(before.doc.nodeAt(pos)) : []
          const look = numberLookBeside(numberLook, old, runsOf(item))
          if (look !== (numberLook ?? null)) tr.setNodeAttribute(pos, 'numberLook', look)
        }
        return tr.docChanged ? tr.setStoredMarks(state.storedMarks) : null
      },
    }),
  ],
})
