// An edit made again as a tracked one: what it deletes stays and is marked, what it inserts is marked as new.
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, RemoveMarkStep, ReplaceAroundStep, ReplaceStep, type Step } from '@tiptap/pm/transform'
import { FORMAT_MARKS } from '../schema'
import { cellCommand, cellPairs, removesCells } from './cells'
import { Course, type Inserted } from './course'
import { markDeleted, markInserted, noteFormat, revisionDate, type Stamp } from './record'

export interface TrackingOptions {
  author: string
  /** Changes of look are recorded too. */
  trackFormatting: boolean
}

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
function isSameAtom({ from, to, slice }: ReplaceStep, doc: PmNode): boolean {
  const next = slice.content.firstChild
  return slice.size === 1 && to === from + 1 && next!.isLeaf && doc.nodeAt(from)?.type === next!.type
}

const isPasted = (tr: Transaction) => ['paste', 'drop'].includes(tr.getMeta('uiEvent'))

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

/** The edit's text changes as one replacement, or null when it only restructures or formats. */
function asReplacement(step: Step, doc: PmNode): Replacement | null {
  if (step instanceof ReplaceStep) {
    const replacement = trimmed(step, doc)
    const { from, to, slice } = replacement
    if (from === to || hasInline(slice)) return replacement
    if (isStructure(doc, from, to)) return null
    // Open blocks without text only close what the deletion cut open, and nothing is cut open here.
    return slice.openStart || slice.openEnd ? { from, to, slice: Slice.empty } : replacement
  }
  // Deleting across lists moves the rest of the last line: the framework writes that as one step around it.
  if (step instanceof ReplaceAroundStep && !isStructure(doc, step.from, step.gapFrom)) {
    const slice = beforeGap(step)
    return { from: step.from, to: step.gapFrom, slice: hasInline(slice) ? slice : Slice.empty }
  }
  return null
}

interface Replacement {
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
      const rest = fragment.content.filter(child => child !== node)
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

/**
 * A slice whose ends are open to different depths joins two lists, cells or boxes. While both still stand, only the
 * lines in it have a place.
 */
function linesOf({ content, openStart, openEnd }: Slice): Slice {
  const lines: PmNode[] = []
  const collect = (fragment: Fragment, start: number, end: number) => {
    fragment.forEach((node, _offset, index) => {
      const atStart = index === 0 ? start : 0
      const atEnd = index === fragment.childCount - 1 ? end : 0
      const isWhole = !atStart && !atEnd && node.type.isInGroup('block')
      if (node.isTextblock || node.isLeaf || isWhole) lines.push(node)
      else collect(node.content, atStart - 1, atEnd - 1)
    })
  }
  collect(content, openStart, openEnd)
  const isOpen = (line: PmNode | undefined, open: number) => (line?.isTextblock && open > 0 ? 1 : 0)
  return new Slice(Fragment.fromArray(lines), isOpen(lines[0], openStart), isOpen(lines.at(-1), openEnd))
}

/** Puts a slice in, as it is or fitted to the place, and gives where it ends. */
function insertSlice(tr: Transaction, pos: number, slice: Slice): number {
  const steps = tr.steps.length
  const $pos = tr.doc.resolve(pos)
  const fits = [slice, linesOf(slice)].some(each => !tr.maybeStep(new ReplaceStep(pos, pos, each)).failed)
  if (!fits) tr.replaceRange(pos, pos, slice)
  const end = tr.mapping.slice(steps).map(pos, 1)
  // Text pushed down from its paragraph's start keeps the look it had there.
  const pushed = tr.doc.resolve(end)
  const wasAtStart = $pos.parent.isTextblock && $pos.parentOffset === 0 && $pos.parent.childCount > 0
  if (wasAtStart && pushed.parent.isTextblock && pushed.pos < pushed.end() && pushed.start() !== $pos.pos) {
    tr.setNodeMarkup(pushed.before(), $pos.parent.type, $pos.parent.attrs)
  }
  return end
}

/** Where a step changes only the type or attributes of a text block; null for every other step. */
export function markupChange(step: Step, doc: PmNode): number | null {
  const isMarkup =
    step instanceof ReplaceAroundStep && step.gapFrom === step.from + 1 && step.gapTo === step.to - 1
  return isMarkup && step.insert === 1 && doc.nodeAt(step.from)?.isTextblock ? step.from : null
}

/** One transaction that does what `source` does, as tracked changes; null when it has to pass as it is. */
export function trackedTransaction(
  source: Transaction,
  state: EditorState,
  { author, trackFormatting }: TrackingOptions,
): Transaction | null {
  const command = cellCommand(source)
  if (command === 'merge') return null
  const { tr } = state
  const stamp: Stamp = { author, date: revisionDate() }
  const course = new Course(source, tr)
  let caret: number | null = null

  const replace = (from: number, to: number, slice: Slice, index: number): Inserted | null => {
    const start = course.map(from, -1, index)
    const end = course.map(to, 1, index)
    const first = tr.steps.length
    if (end > start) markDeleted(tr, start, end, stamp)
    const deleted = tr.mapping.slice(first)
    const place = deleted.map(end, 1)
    if (!slice.size) {
      const { selection } = state
      const forward = selection.empty && selection.from === from
      caret = forward ? place : deleted.map(start, -1)
      return null
    }
    caret = insertSlice(tr, place, slice)
    const steps = tr.steps.length
    markInserted(tr, place, caret, stamp)
    return caret - place === slice.size ? { start: from, size: slice.size, trackedStart: place, steps } : null
  }

  const replay = (step: Step, doc: PmNode, index: number): Inserted | null => {
    if (command === 'delete' && !removesCells(step, doc)) return null // spans change once the cells go
    if (command === 'fill' && removesCells(step, doc)) {
      for (const [pos, cell] of cellPairs(step, doc)!.reverse()) {
        replace(pos + 1, pos + doc.nodeAt(pos)!.nodeSize - 1, new Slice(cell.content, 0, 0), index)
      }
      return null
    }
    const inPlace = step instanceof ReplaceStep && !isPasted(source) && isSameAtom(step, doc)
    const replacement = inPlace ? null : asReplacement(step, doc)
    if (replacement) return replace(replacement.from, replacement.to, replacement.slice, index)
    const map = course.mappable(index)
    const mapped = step.map(map)
    const block = markupChange(step, doc)
    const place = block === null ? null : map.map(block, 1)
    const revision = place === null ? null : tr.doc.nodeAt(place)?.attrs.trackBlock
    if (mapped) tr.maybeStep(mapped)
    // A paragraph that becomes a heading keeps the revision of its mark.
    if (revision) tr.setNodeAttribute(place!, 'trackBlock', revision)
    if (trackFormatting && (step instanceof AddMarkStep || step instanceof RemoveMarkStep)) {
      if (FORMAT_MARKS.includes(step.mark.type.name)) {
        noteFormat(tr, doc, step.from, step.to, course.mappable(index), stamp)
      }
    }
    return null
  }

  source.steps.forEach((step, index) => {
    const first = tr.steps.length
    const inserted = replay(step, source.docs[index], index)
    course.passed(index, first, inserted)
  })

  for (const [key, value] of Object.entries((source as unknown as { meta: object }).meta))
    tr.setMeta(key, value)
  if (caret !== null && source.selection.empty) {
    tr.setSelection(Selection.near(tr.doc.resolve(caret), -1))
  } else if (source.selectionSet || caret !== null) {
    try {
      tr.setSelection(source.selection.map(tr.doc, course.mappable(source.steps.length)))
    } catch {
      // What was selected has no place here; the selection that moved along stays.
    }
  }
  if (source.storedMarksSet) tr.setStoredMarks(source.storedMarks)
  return source.scrolledIntoView ? tr.scrollIntoView() : tr
}
