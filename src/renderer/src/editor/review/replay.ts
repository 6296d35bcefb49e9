// An edit made again as a tracked one: what it deletes stays and is marked, what it inserts is marked as new.
import { type Node as PmNode, Slice } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, RemoveMarkStep, ReplaceStep, type Step } from '@tiptap/pm/transform'
import { FORMAT_MARKS, isHiddenBookmark, isRevisedWhole, REVISION_MARKS } from '../schema'
import { setAttrs } from '../schema/attrsStep'
import { cellCommand, cellPairs, changesGrid, removesCells } from './cells'
import { insertSlice, withoutDeleted } from './insertion'
import { markDeleted, markInserted, noteFormat, revisionDate, type Stamp, type Stretch } from './record'
import { asReplacement, isPasted, isSameAtom, markupChange, type Replacement } from './replacement'
import { type Inserted, insertedAlike, TrackedMapping } from './trackedMapping'

export interface TrackingOptions {
  author: string
  /** Changes of look are recorded too. */
  trackFormatting: boolean
  /**
   * What devices that are open now have written between two places, if it is known. An account may be at work on several: nobody
   * deletes for good what he is just writing elsewhere.
   */
  writtenElsewhere?: (from: number, to: number) => Stretch[]
}

/** Where a step left off: in the edit's document after it, and in the tracked one. */
interface Caret {
  pos: number
  tracked: number
  index: number
  steps: number
}

/**
 * Typing where nothing goes away is marked in the very transaction that typed it: rules that turn "- " into a list
 * compare the document with that one, and only go on when it became what they typed.
 */
export function markTyping(source: Transaction, { author }: TrackingOptions): boolean {
  const [step] = source.steps
  if (source.steps.length !== 1 || !(step instanceof ReplaceStep) || step.from !== step.to) return false
  const { content, openStart } = step.slice
  if (openStart || !content.firstChild?.isInline) return false
  // A reference makes it where nobody sees it: that is no change, and it comes and goes with the words behind it.
  if (content.content.every(isHiddenBookmark)) {
    const words = source.doc.nodeAt(step.from + content.size)?.marks ?? []
    for (const mark of words.filter(({ type: { name } }) => name === 'insertion' || name === 'deletion'))
      source.addMark(step.from, step.from + content.size, mark)
    return true
  }
  const { storedMarks, storedMarksSet } = source
  markInserted(source, step.from, step.from + content.size, { author, date: revisionDate() })
  if (storedMarksSet) source.setStoredMarks(storedMarks)
  return true
}

/** One transaction that does what `source` does, as tracked changes; null when it has to pass as it is. */
export function trackedTransaction(
  source: Transaction,
  state: EditorState,
  { author, trackFormatting, writtenElsewhere }: TrackingOptions,
): Transaction | null {
  const command = cellCommand(source)
  if (command === 'merge') return null
  const { tr } = state
  const stamp: Stamp = { author, date: revisionDate() }
  const toTracked = new TrackedMapping(source, tr)
  const carets: Caret[] = []

  const note = (pos: number, tracked: number, index: number) => {
    carets.push({ pos, tracked, index, steps: tr.steps.length })
  }

  const trackedRange = ({ from, to }: Replacement, index: number): Stretch => [
    toTracked.map(from, -1, index),
    toTracked.map(to, 1, index),
  ]

  const replace = (replacement: Replacement, index: number, range?: Stretch): Inserted[] => {
    const { from, slice } = replacement
    const [start, stop] = range ?? trackedRange(replacement, index)
    const first = tr.steps.length
    const back = tr.mapping.invert()
    const elsewhere = (writtenElsewhere?.(back.map(start, -1), back.map(stop, 1)) ?? []).map(
      ([from, to]): Stretch => [tr.mapping.map(from, 1), tr.mapping.map(to, -1)],
    )
    if (stop > start) markDeleted(tr, start, stop, stamp, elsewhere)
    const deleted = tr.mapping.slice(first)
    const place = deleted.map(stop, 1)
    if (!slice.size) {
      const { selection } = state
      const forward = selection.empty && selection.from === from
      note(from, forward ? place : deleted.map(start, -1), index)
      return []
    }
    const added = insertSlice(tr, place, withoutDeleted(slice))
    const steps = tr.steps.length
    for (const [addedFrom, addedTo] of added) markInserted(tr, addedFrom, addedTo, stamp)
    const end = added.at(-1)?.[1] ?? place
    note(from + slice.size, end, index)
    const isWhole = added.length === 1 && end - place === slice.size
    return isWhole ? [{ start: from, size: slice.size, trackedStart: place, steps }] : []
  }

  /** Cells stay, and what stands in them is replaced. Those that the edit has added for that become the new ones. */
  const fill = (step: ReplaceStep, doc: PmNode, index: number): Inserted[] => {
    const before = source.mapping.slice(0, index).invert()
    let start = step.from
    const cells = cellPairs(step, doc)!.map(([pos, { content, nodeSize, attrs }]) => {
      const to = pos + doc.nodeAt(pos)!.nodeSize - 1
      const replacement = { from: pos + 1, to, slice: new Slice(content, 0, 0) }
      const own = before.mapResult(pos, 1).deletedAfter ? attrs : null
      const cell = { replacement, range: trackedRange(replacement, index), start, own }
      start += nodeSize
      return cell
    })
    // From the end: the places are those before the step.
    return cells.reverse().map(({ replacement, range, start, own }) => {
      const pos = range[0] - 1
      if (own) setAttrs(tr, [{ node: tr.doc.nodeAt(pos)!, pos }], () => own)
      replace(replacement, index, range)
      dropLeftLine(tr, range[0], author)
      return { start, size: 1, trackedStart: range[0] - 1, steps: tr.steps.length }
    })
  }

  const replay = (step: Step, doc: PmNode, index: number): Inserted[] => {
    if (command === 'delete' && changesGrid(step, doc)) return [] // spans change once the cells go
    if (command === 'fill' && removesCells(step, doc)) return fill(step, doc, index)
    const mark = step instanceof AddMarkStep || step instanceof RemoveMarkStep ? step.mark.type.name : ''
    // Native input reads the page while letters are composed, and takes their missing frame for a removed mark.
    if ((REVISION_MARKS as readonly string[]).includes(mark)) return []
    const inPlace = step instanceof ReplaceStep && !isPasted(source) && isSameAtom(step, doc)
    const replacement = inPlace ? null : asReplacement(step, doc)
    if (replacement) return replace(replacement, index)
    const map = toTracked.mappable(index)
    const mapped = step.map(map)
    const block = markupChange(step, doc)
    const place = block === null ? null : map.map(block, 1)
    const revision = place === null ? null : tr.doc.nodeAt(place)?.attrs.trackBlock
    // The framework makes an empty heading a paragraph; here it still holds its deleted text.
    const isFuller = place !== null && !doc.nodeAt(block!)!.childCount && tr.doc.nodeAt(place)?.childCount
    const isMade = mapped && !(isFuller && index > 0) && !tr.maybeStep(mapped).failed
    const inserted = isMade ? insertedAlike(step, mapped, tr.steps.length) : []
    // A paragraph that becomes a heading keeps the revision of its mark.
    if (revision) tr.setNodeAttribute(place!, 'trackBlock', revision)
    if (trackFormatting && FORMAT_MARKS.includes(mark)) {
      const { from, to } = step as AddMarkStep
      noteFormat(tr, doc, from, to, toTracked.mappable(index), stamp)
    }
    return inserted
  }

  source.steps.forEach((step, index) => {
    const first = tr.steps.length
    const inserted = replay(step, source.docs[index], index)
    toTracked.passed(index, first, inserted)
  })

  copyMeta(source, tr)
  placeCaret(source, tr, carets, toTracked)
  if (source.storedMarksSet) tr.setStoredMarks(source.storedMarks)
  return source.scrolledIntoView ? tr.scrollIntoView() : tr
}

/** A cell always has a line: where all in it was the author's own, the last one is left above the new content. */
function dropLeftLine(tr: Transaction, pos: number, author: string): void {
  const { nodeAfter: line, parent } = tr.doc.resolve(pos)
  const isLeft = line?.isTextblock && !line.childCount && parent.childCount > 1
  if (isLeft && isRevisedWhole(line, { kind: 'ins', author })) tr.delete(pos, pos + line.nodeSize)
}

function copyMeta(source: Transaction, tr: Transaction): void {
  const { meta } = source as unknown as { meta: Record<string, any> }
  for (const [key, value] of Object.entries(meta)) {
    // A rule can be taken back with Backspace: what was really done, not what it meant to do.
    tr.setMeta(key, value?.transform === source ? { ...value, transform: tr } : value)
  }
}

/** Where an edit leaves the caret beside what it deleted, the deletion knows on which side. */
function placeCaret(
  source: Transaction,
  tr: Transaction,
  carets: readonly Caret[],
  toTracked: TrackedMapping,
): void {
  const { selection } = source
  const caret = carets.findLast(
    ({ pos, index }) => selection.empty && source.mapping.slice(index + 1).map(pos, 1) === selection.head,
  )
  if (caret) {
    const place = tr.mapping.slice(caret.steps).map(caret.tracked, 1)
    tr.setSelection(Selection.near(tr.doc.resolve(place), -1))
  } else if (source.selectionSet || carets.length) {
    try {
      tr.setSelection(selection.map(tr.doc, toTracked.mappable(source.steps.length)))
    } catch {
      // What was selected has no place here; the selection that moved along stays.
    }
  }
}
