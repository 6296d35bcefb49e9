// Keeps the marks of inline atoms across sync: recorded after an edit here, put back after one from elsewhere.
import { Extension } from '@tiptap/core'
import { Mark, type Node as PmNode, type Schema } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { isFromSync } from '../positions'
import { formatOf, KEPT_IN, storedFormat } from '../schema/inlineFormat'
import type { MarkJson } from '../schema/json'

export function fieldFormatPlugin(): Plugin {
  /** Top-level blocks whose atoms have the marks that they keep. Few others are left at a key. */
  const settled = new WeakSet<PmNode>()
  return new Plugin({
    appendTransaction(transactions, _before, state) {
      if (!transactions.some(tr => tr.docChanged)) return null
      const synced = transactions.some(isFromSync)
      const { tr, schema } = state
      const compare = (node: PmNode, pos: number): boolean => {
        const key = KEPT_IN[node.type.name]
        if (!key) return true
        const marks = node.marks.map(mark => mark.toJSON() as MarkJson)
        const stored = storedFormat(node.attrs[key])
        if (JSON.stringify(marks) === JSON.stringify(stored)) return true
        if (!synced) {
          const value = formatOf(node)
          if (value !== node.attrs[key]) tr.setNodeAttribute(pos, key, value)
        } else if (!node.marks.length) {
          for (const mark of readMarks(stored, schema)) tr.addMark(pos, pos + node.nodeSize, mark)
        }
        return false
      }
      state.doc.forEach((block, start) => {
        if (settled.has(block)) return
        let isSettled = compare(block, start)
        block.descendants((node, pos) => {
          if (!compare(node, start + 1 + pos)) isSettled = false
        })
        if (isSettled) settled.add(block)
      })
      if (!tr.docChanged) return null
      // The last change of a batch decides whether the whole batch can be undone.
      return synced ? tr.setMeta('addToHistory', false) : tr
    },
  })
}

function readMarks(stored: readonly MarkJson[], schema: Schema): Mark[] {
  return stored.flatMap(json => {
    try {
      return [Mark.fromJSON(schema, json)]
    } catch {
      return [] // a mark of a later version
    }
  })
}

export const KeptMarks = Extension.create({
  name: 'keptMarks',
  addProseMirrorPlugins: () => [fieldFormatPlugin()],
})
