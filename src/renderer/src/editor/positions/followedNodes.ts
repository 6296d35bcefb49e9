// Nodes followed while a form is open or something is dragged: other devices may change the document meanwhile.
import type { Editor, EditorEvents } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Mapping } from '@tiptap/pm/transform'
import { mappingOf } from './difference'

/** Tells `listener` how positions move with every change; the answer stops it. */
export function onMoves(editor: Editor, listener: (mapping: Mapping) => void): () => void {
  const hear = ({ transaction, appendedTransactions }: EditorEvents['transaction']) => {
    for (const tr of [transaction, ...appendedTransactions]) if (tr.docChanged) listener(mappingOf(tr))
  }
  editor.on('transaction', hear)
  return () => void editor.off('transaction', hear)
}

export interface FollowedNodes {
  /** Where the node that stood at `pos` when the following began stands now; null when it is gone. */
  find: (pos: number) => number | null
  stop: () => void
}

export function followNodes(editor: Editor): FollowedNodes {
  const before = editor.state.doc
  const mappings: Mapping[] = []
  const stop = onMoves(editor, mapping => mappings.push(mapping))
  const find = (pos: number) => {
    const node = before.nodeAt(pos)
    if (!node || editor.isDestroyed) return null
    const { doc } = editor.state
    const place = mappings.reduce<number | null>((at, mapping) => {
      const moved = at === null ? null : mapping.mapResult(at, 1)
      return moved && !moved.deletedAfter ? moved.pos : null
    }, pos)
    const there = place === null ? null : doc.nodeAt(place)
    if (there?.eq(node)) return place
    // A move arrives as a rewriting of all that lies between, and two objects side by side look alike to a mapping.
    const copies = copiesOf(node, doc)
    if (copies.length === 1 && copiesOf(node, before).length === 1) return copies[0]
    return there?.type === node.type && !copiesOf(there, before).length ? place : null
  }
  return { find, stop }
}

function copiesOf(node: PmNode, doc: PmNode): number[] {
  const places: number[] = []
  doc.descendants((other, pos) => {
    if (other.type === node.type && other.eq(node)) places.push(pos)
  })
  return places
}

/** The answer to a question, and where the nodes of the moment of asking stand when it comes. */
export async function askFollowing<T>(
  editor: Editor,
  ask: () => Promise<T>,
): Promise<{ answer: T; find: FollowedNodes['find'] }> {
  const { find, stop } = followNodes(editor)
  try {
    return { answer: await ask(), find }
  } finally {
    stop()
  }
}
