// An edit made again as a tracked one: what it deletes stays and is marked, what it inserts is marked as new.
import { type Node as PmNode, Slice } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, RemoveMarkStep, ReplaceStep, type Step } from '@tiptap/pm/transform'
import { FORMAT_MARKS, REVISION_MARKS } from '../schema'
import { cellCommand, cellPairs, removesCells } from './cells'
import { Course, type Inserted } from './course'
import { insertSlice } from './insertion'
import { markDeleted, markInserted, noteFormat, revisionDate, type Stamp } from './record'
import { asReplacement, isPasted, isSameAtom, markupChange, type Replacement } from './replacement'

export interface TrackingOptions {
  author: string
  /** Changes of look are recorded too. */
  trackFormatting: boolean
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

  const replace = ({ from, to, slice }: Replacement, index: number): Inserted | null => {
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
    const added = insertSlice(tr, place, slice)
    const steps = tr.steps.length
    for (const [addedFrom, addedTo] of added) markInserted(tr, addedFrom, addedTo, stamp)
    caret = added.at(-1)?.[1] ?? place
    const isWhole = added.length === 1 && caret - place === slice.size
    return isWhole ? { start: from, size: slice.size, trackedStart: place, steps } : null
  }

  const replay = (step: Step, doc: PmNode, index: number): Inserted | null => {
    if (command === 'delete' && !removesCells(step, doc)) return null // spans change once the cells go
    if (command === 'fill' && removesCells(step, doc)) {
      for (const [pos, cell] of cellPairs(step, doc)!.reverse()) {
        const to = pos + doc.nodeAt(pos)!.nodeSize - 1
        replace({ from: pos + 1, to, slice: new Slice(cell.content, 0, 0) }, index)
      }
      return null
    }
    const mark = step instanceof AddMarkStep || step instanceof RemoveMarkStep ? step.mark.type.name : ''
    // Native input reads the page while letters are composed, and takes their missing frame for a removed mark.
    if ((REVISION_MARKS as readonly string[]).includes(mark)) return null
    const inPlace = step instanceof ReplaceStep && !isPasted(source) && isSameAtom(step, doc)
    const replacement = inPlace ? null : asReplacement(step, doc)
    if (replacement) return replace(replacement, index)
    const map = course.mappable(index)
    const mapped = step.map(map)
    const block = markupChange(step, doc)
    const place = block === null ? null : map.map(block, 1)
    const revision = place === null ? null : tr.doc.nodeAt(place)?.attrs.trackBlock
    // The framework makes an empty heading a paragraph; here it still holds its deleted text.
    const isFuller = place !== null && !doc.nodeAt(block!)!.childCount && tr.doc.nodeAt(place)?.childCount
    if (mapped && !(isFuller && index > 0)) tr.maybeStep(mapped)
    // A paragraph that becomes a heading keeps the revision of its mark.
    if (revision) tr.setNodeAttribute(place!, 'trackBlock', revision)
    if (trackFormatting && FORMAT_MARKS.includes(mark)) {
      const { from, to } = step as AddMarkStep
      noteFormat(tr, doc, from, to, course.mappable(index), stamp)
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
