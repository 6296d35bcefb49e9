// What an edit has done to the looks of letters and lines, read from its steps.
import type { Attrs, Mark, MarkType, Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import {
  AddMarkStep,
  AttrStep,
  type Mappable,
  Mapping,
  RemoveMarkStep,
  ReplaceAroundStep,
  ReplaceStep,
  type Step,
} from '@tiptap/pm/transform'
import { sameValue } from '../../../../../common/bothChanges'
import { mappingBetween, mappingOf } from '../../positions'
import type { Look } from '../../undo/looks'

export interface LookChange extends Look {
  from: number
  to: number
}

type MarkStep = AddMarkStep | RemoveMarkStep
const isMarkStep = (step: Step): step is MarkStep =>
  step instanceof AddMarkStep || step instanceof RemoveMarkStep

/** The present letters between two places that stood there before the edit, in runs of one look each. */
function* knownRuns(tr: Transaction, from: number, to: number, back = tr.mapping.invert()) {
  for (let pos = from; pos < to; ) {
    const $now = tr.doc.resolve(pos)
    const { pos: old, deletedAfter } = back.mapResult(pos, 1)
    const [was, is] = [tr.before.resolve(old).nodeAfter, $now.nodeAfter]
    const isKnown = !deletedAfter && !!was?.isText && !!is?.isText
    const length = isKnown ? Math.min(was.nodeSize, is.nodeSize, to - pos) : 1
    if (isKnown) yield { from: pos, to: pos + length, was: was.marks, is: is.marks }
    pos += length
  }
}

/** Comments may lie on each other: each is a look of its own. */
const attrsOf = (mark: Mark, marks: readonly Mark[]): Attrs | null =>
  (mark.type.excludes(mark.type) ? mark.type.isInSet(marks) : marks.find(other => other.eq(mark)))?.attrs ??
  null

/** A mark that takes the place of another goes in several steps. */
function markChanges(tr: Transaction): LookChange[] {
  const changes = new Map<string, LookChange>()
  for (const [i, step] of tr.steps.entries()) {
    if (!isMarkStep(step)) continue
    const { mark } = step
    const later = tr.mapping.slice(i + 1)
    for (const { from, to, was, is } of knownRuns(tr, later.map(step.from, 1), later.map(step.to, -1))) {
      const change = { from, to, mark: mark.type.name, was: attrsOf(mark, was), is: attrsOf(mark, is) }
      const name = mark.type.excludes(mark.type) ? '' : JSON.stringify(mark.attrs)
      if (!sameValue(change.was, change.is)) changes.set(`${from} ${to} ${change.mark} ${name}`, change)
    }
  }
  return [...changes.values()]
}

/** Where a step puts whole lines in place of others. */
const isStretch = (step: Step): step is ReplaceStep =>
  step instanceof ReplaceStep && step.from < step.to && !!step.slice.content.firstChild?.isBlock

/**
 * Of letters that stay where whole lines are replaced: a line is pasted over itself without its looks, or all tracked changes of
 * a long text are accepted.
 */
function changesInStretches(tr: Transaction): LookChange[] {
  if (!tr.steps.some(isStretch)) return []
  const mapping = mappingOf(tr)
  const { maps } = mapping === tr.mapping ? mappingBetween(tr.before, tr.doc) : mapping
  const back = new Mapping(maps).invert()
  const kept: { from: number; to: number }[] = []
  let start = 0
  maps[0]?.forEach((_from, _to, from, to) => {
    kept.push({ from: start, to: from })
    start = to
  })
  kept.push({ from: start, to: tr.doc.content.size })
  return tr.steps.flatMap((step, i) => {
    if (!isStretch(step)) return []
    const later = tr.mapping.slice(i + 1)
    const [first, last] = [later.map(step.from, 1), later.map(step.from + step.slice.size, -1)]
    const runs = kept.flatMap(({ from, to }) => [
      ...knownRuns(tr, Math.max(from, first), Math.min(to, last), back),
    ])
    return runs.flatMap(({ from, to, was, is }) => {
      const seen = new Set<MarkType>()
      return [...was, ...is].flatMap(mark => {
        if (seen.has(mark.type) && mark.type.excludes(mark.type)) return []
        seen.add(mark.type)
        const change = { from, to, mark: mark.type.name, was: attrsOf(mark, was), is: attrsOf(mark, is) }
        return sameValue(change.was, change.is) ? [] : [change]
      })
    })
  })
}

function lineChange(doc: PmNode, pos: number, attrs: Attrs): LookChange[] {
  const line = doc.nodeAt(pos)
  const names = Object.keys(attrs).filter(name => line?.attrs[name] !== attrs[name])
  if (!line?.isTextblock || !line.content.size || !names.length) return []
  const [start, end] = [pos + 1, pos + 1 + line.content.size]
  const change = (from: number, names: readonly string[]): LookChange[] => {
    const pick = (attrs: Attrs) => Object.fromEntries(names.map(name => [name, attrs[name]]))
    return names.length ? [{ from, to: end, was: pick(line.attrs), is: pick(attrs) }] : []
  }
  // A tracked line break belongs to the last letter before it.
  return [
    ...change(
      start,
      names.filter(name => name !== 'trackBlock'),
    ),
    ...change(
      end - 1,
      names.filter(name => name === 'trackBlock'),
    ),
  ]
}

function lineChangesOf(step: Step, doc: PmNode): LookChange[] {
  if (step instanceof AttrStep) return lineChange(doc, step.pos, { [step.attr]: step.value })
  if (!(step instanceof ReplaceAroundStep) || step.insert !== 1) return []
  // A line that stays what it is, with other attributes.
  const made = step.slice.content.childCount === 1 ? step.slice.content.firstChild : null
  const isSame = !!made && doc.nodeAt(step.from)?.type === made.type && step.gapFrom === step.from + 1
  return isSame ? lineChange(doc, step.from, made.attrs) : []
}

export const mapped = (changes: readonly LookChange[], mapping: Mappable): LookChange[] =>
  changes
    .map(change => ({ ...change, from: mapping.map(change.from, 1), to: mapping.map(change.to, -1) }))
    .filter(({ from, to }) => from < to)

export const looksChangedIn = (tr: Transaction): LookChange[] => [
  ...markChanges(tr),
  ...changesInStretches(tr),
  ...tr.steps.flatMap((step, i) => mapped(lineChangesOf(step, tr.docs[i]), tr.mapping.slice(i + 1))),
]
