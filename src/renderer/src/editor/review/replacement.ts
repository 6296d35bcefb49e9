// What one step of an edit does, in tracking's terms: a replacement of text, a change of type, or neither.
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceAroundStep, ReplaceStep, type Step } from '@tiptap/pm/transform'

/** Whether a range holds only the brackets of lists and quotations: no text, no rules, no paragraph marks. */
function isStructure(doc: PmNode, from: number, to: number): boolean {
  let structure = true
  doc.nodesBetween(from, to, (node, pos) => {
    const end = pos + node.nodeSize
    if (node.isInline || node.isLeaf || (node.isTextblock && end > from && end <= to)) structure = false
    return structure
  })
  return structure
}

/** Changing an attribute of a picture, a control or a note puts a node of the same type in its place. */
export function isSameAtom({ from, to, slice }: ReplaceStep, doc: PmNode): boolean {
  const next = slice.content.firstChild
  return (
    slice.size === 1 &&
    to === from + 1 &&
    next!.isAtom &&
    !next!.isText &&
    doc.nodeAt(from)?.type === next!.type
  )
}

export const isPasted = (tr: Transaction) => ['paste', 'drop'].includes(tr.getMeta('uiEvent'))

/** How many nodes of a fragment are open at an offset. */
function depthAt(content: Fragment, offset: number): number {
  let start = 0
  for (const node of content.content) {
    if (offset <= start) return 0
    if (offset < start + node.nodeSize) return node.isText ? 0 : 1 + depthAt(node.content, offset - start - 1)
    start += node.nodeSize
  }
  return 0
}

/** What a step puts before the content that it keeps. */
function beforeGap({ slice, insert }: ReplaceAroundStep): Slice {
  const offset = insert + slice.openStart
  const open = depthAt(slice.content, offset)
  return new Slice(slice.content.cut(0, offset), Math.min(slice.openStart, open), open)
}

const hasInline = (slice: Slice) => {
  let found = false
  slice.content.descendants(node => {
    found ||= node.isInline
    return !found
  })
  return found
}

/** Whether there is a table, a break or the like in it, and not only lines that it leaves open or needs around others. */
function hasBlock(content: Fragment, openStart: number, openEnd: number): boolean {
  return content.content.some((node, index) => {
    const start = index === 0 ? openStart : 0
    const end = index === content.childCount - 1 ? openEnd : 0
    if (start > 0 || end > 0) return hasBlock(node.content, start - 1, end - 1)
    return node.type.spec.tableRole === 'table' || (node.isBlock && node.isLeaf)
  })
}

/** The edit's text changes as one replacement, or null when it only restructures or formats. */
export function asReplacement(step: Step, doc: PmNode): Replacement | null {
  if (step instanceof ReplaceStep) {
    const replacement = trimmed(step, doc)
    const { from, to, slice } = replacement
    if (from === to || hasInline(slice)) return replacement
    if (isStructure(doc, from, to)) return null
    // Open blocks without text only close what the deletion cut open, and nothing is cut open here.
    const isOpen = slice.openStart > 0 || slice.openEnd > 0
    const isBare = isOpen && !hasBlock(slice.content, slice.openStart, slice.openEnd)
    return isBare ? { from, to, slice: Slice.empty } : replacement
  }
  // Deleting across lists moves the rest of the last line: the framework writes that as one step around it.
  if (step instanceof ReplaceAroundStep) {
    const slice = beforeGap(step)
    if (!hasInline(slice) && isStructure(doc, step.from, step.gapFrom)) return null
    return { from: step.from, to: step.gapFrom, slice: hasInline(slice) ? slice : Slice.empty }
  }
  return null
}

export interface Replacement {
  from: number
  to: number
  slice: Slice
}

/** The innermost node that a slice leaves open at its end or start, when it holds nothing; the slice without it. */
function withoutOpenEdge({ content, openStart, openEnd }: Slice, atEnd: boolean): [PmNode, Slice] | null {
  const open = atEnd ? openEnd : openStart
  const cut = (fragment: Fragment, depth: number): [PmNode, Fragment] | null => {
    const index = atEnd ? fragment.childCount - 1 : 0
    const node = fragment.maybeChild(index)
    if (!node) return null
    if (depth === 1) {
      const rest = fragment.content.filter((_child, i) => i !== index)
      return node.childCount ? null : [node, Fragment.fromArray(rest)]
    }
    const inner = cut(node.content, depth - 1)
    return inner && [inner[0], fragment.replaceChild(index, node.copy(inner[1]))]
  }
  const found = open > 0 ? cut(content, open) : null
  if (!found) return null
  return [found[0], new Slice(found[1], atEnd ? openStart : openStart - 1, atEnd ? openEnd - 1 : openEnd)]
}

/** Leaves out brackets that a replacement takes away only to put them back. */
function trimmed({ from, to, slice }: Replacement, doc: PmNode): Replacement {
  while (to > from) {
    const $to = doc.resolve(to)
    const edge = $to.parentOffset === 0 ? withoutOpenEdge(slice, true) : null
    if (!edge?.[0].sameMarkup($to.parent)) break
    to--
    slice = edge[1]
  }
  while (to > from) {
    const $from = doc.resolve(from)
    const edge = $from.pos === $from.end() ? withoutOpenEdge(slice, false) : null
    if (!edge?.[0].sameMarkup($from.parent)) break
    from++
    slice = edge[1]
  }
  return { from, to, slice }
}

/** Where a step changes only the type or attributes of a text block; null for every other step. */
export function markupChange(step: Step, doc: PmNode): number | null {
  const isMarkup =
    step instanceof ReplaceAroundStep && step.gapFrom === step.from + 1 && step.gapTo === step.to - 1
  return isMarkup && step.insert === 1 && doc.nodeAt(step.from)?.isTextblock ? step.from : null
}
