// Blocks that an edit has put into another order: rows that were sorted, a paragraph that was moved. Nothing in a shared
// document can move, so each is written anew at its place, whole. The binding would write the letters of one into another
// and keep those that both have: then nobody could tell which letters are copies of which.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type ProsemirrorBinding, updateYFragment } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { risingRow, sameEnds } from '../../../../../common/matches'

/** Commands make cells and rows anew, but never the lines in them: by these a block is known again. */
function linesOf(block: PmNode): PmNode[] {
  return block.isTextblock || block.isLeaf ? [block] : block.children.flatMap(linesOf)
}

/** Which of the old blocks each of the present ones was, by their numbers. */
function sourcesOf(old: readonly PmNode[], now: readonly PmNode[]): (number | undefined)[] {
  const homes = new Map(old.flatMap((block, i) => linesOf(block).map(line => [line, i] as const)))
  const taken = new Set<number>()
  return now.map(block => {
    const line = linesOf(block).find(line => homes.has(line))
    const source = line && homes.get(line)!
    if (source === undefined || taken.has(source) || old[source].type !== block.type) return undefined
    taken.add(source)
    return source
  })
}

function writeMoved(binding: ProsemirrorBinding, type: unknown, before: PmNode, after: PmNode): boolean {
  if (before.content === after.content || before.isTextblock || after.isTextblock) return false
  if (!(type instanceof Y.XmlFragment) || type.length !== before.childCount) return false
  const [old, now] = [before.children, after.children]
  const { head: start, tail: end } = sameEnds(old, now)
  const changed = now.slice(start, now.length - end)
  const sources = sourcesOf(old.slice(start, old.length - end), changed)
  const known = sources.filter(source => source !== undefined)
  const staying = new Set(risingRow(known.map((source, i) => [i, source])).map(([, source]) => source))
  if (staying.size === known.length) {
    const children = type.toArray()
    return sources
      .map(
        (source, i) =>
          source !== undefined &&
          writeMoved(binding, children[start + source], old[start + source], changed[i]),
      )
      .includes(true)
  }
  for (let i = old.length - end - 1; i >= start; i--) if (!staying.has(i - start)) type.delete(i, 1)
  for (const [i, block] of changed.entries()) {
    const source = sources[i]
    if (source !== undefined && staying.has(source)) continue
    const element = new Y.XmlElement(block.type.name)
    type.insert(start + i, [element])
    updateYFragment(binding.doc, element, block, binding)
  }
  return true
}

/** Before the binding writes the edit, within the same transaction. False where nothing has moved. */
export const writeMovedBlocks = (
  binding: ProsemirrorBinding,
  before: PmNode | undefined,
  doc: PmNode,
): boolean => !!before && writeMoved(binding, binding.type, before, doc)
