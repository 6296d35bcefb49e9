// The true difference of an edit: how positions of the old document follow into the new one.
//
// The collaboration binding brings a change from elsewhere as one replacement from the first to the last changed
// block. Mapped through that, every decoration in between is lost. Here both trees are compared instead.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { Mapping, StepMap } from '@tiptap/pm/transform'
import type { DecorationSet } from '@tiptap/pm/view'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import { risingRow, sameEnds } from '../../../../common/matches'

/** Start in the old document, size there, size in the new one: one after the other, as `StepMap` takes them. */
type Ranges = number[]

const computed = new WeakMap<Transaction, Mapping>()
/** What edits have told themselves. */
const told = new WeakMap<Transaction, StepMap>()

/** Whether the binding brought this transaction: a change from another device, or an undo or redo. */
export function isFromSync(tr: Transaction): boolean {
  return Boolean(tr.getMeta(ySyncPluginKey)?.isChangeOrigin)
}

/** Whether it is an undo or redo of this device. */
export const isUndo = (tr: Transaction): boolean => tr.getMeta(ySyncPluginKey)?.isUndoRedoOperation === true

/** The mapping to take in place of `tr.mapping` for everything that holds positions. */
export function mappingOf(tr: Transaction): Mapping {
  let mapping = computed.get(tr)
  if (!mapping && (!tr.docChanged || (!isFromSync(tr) && tr.mapping.maps.length < MANY_STEPS)))
    return tr.mapping
  if (!mapping) {
    const joined = isFromSync(tr) ? null : joinBackwards(tr.mapping.maps)
    mapping = new Mapping([joined ?? differenceOf(tr.before, tr.doc)])
    computed.set(tr, mapping)
  }
  return mapping
}

/** Between two states of a document, however many edits lie between them. */
export const mappingBetween = (before: PmNode, after: PmNode): Mapping =>
  new Mapping(before === after ? [] : [differenceOf(before, after)])

/** For an edit whose steps replace whole stretches: what really changed in them, one after the other. */
export function setMapping(tr: Transaction, maps: readonly StepMap[]): void {
  const changes = joinBackwards(maps) ?? joinAll(maps)
  told.set(tr, changes)
  computed.set(tr, new Mapping([changes]))
}

/** That, where it has been told, and else what the steps say. */
export function toldMapping(tr: Transaction): Mapping {
  const changes = told.get(tr)
  return changes ? new Mapping([changes]) : tr.mapping
}

/**
 * What an edit has replaced in the document before it; null where its steps do not lie one before the other, unless it is asked for
 * `always`.
 */
export function joinedChanges(tr: Transaction, always = false): StepMap | null {
  // Of two equal letters, the difference of both documents may name the wrong one.
  const known = told.get(tr) ?? (always ? undefined : computed.get(tr)?.maps[0])
  return known ?? joinBackwards(tr.mapping.maps) ?? (always ? joinAll(tr.mapping.maps) : null)
}

/** From here on one map takes the place of many: each of thousands of positions would go through every step. */
const MANY_STEPS = 50

/** One map for steps that each lie before all earlier ones, as a replacement everywhere makes them. */
function joinBackwards(maps: readonly StepMap[]): StepMap | null {
  const ranges: Ranges[] = []
  let first = Number.POSITIVE_INFINITY
  for (const map of maps) {
    const own: Ranges = []
    map.forEach((from, to, newFrom, newTo) => {
      own.push(from, to - from, newTo - newFrom)
      if (to > first) first = Number.NEGATIVE_INFINITY
    })
    if (!own.length) continue
    if (first === Number.NEGATIVE_INFINITY) return null
    first = own[0]
    ranges.push(own)
  }
  return new StepMap(ranges.reverse().flat())
}

/** By halves: a command may take a step for each of thousands of lines. */
function joinAll(maps: readonly StepMap[]): StepMap {
  if (maps.length < 2) return maps[0] ?? StepMap.empty
  const half = maps.length >> 1
  return joinTwo(joinAll(maps.slice(0, half)), joinAll(maps.slice(half)))
}

/** One map for two steps. What the second one replaces in or beside what the first one has written is one stretch with that. */
function joinTwo(first: StepMap, second: StepMap): StepMap {
  /** Between the two steps; `by` is how much longer a stretch is there than before the first, and `since` than after the second. */
  const all: { from: number; to: number; by: number; since: number }[] = []
  first.forEach((from, to, newFrom, newTo) => {
    all.push({ from: newFrom, to: newTo, by: newTo - newFrom - (to - from), since: 0 })
  })
  second.forEach((from, to, newFrom, newTo) => {
    all.push({ from, to, by: 0, since: to - from - (newTo - newFrom) })
  })
  const joined: typeof all = []
  for (const each of all.sort((a, b) => a.from - b.from)) {
    const last = joined.at(-1)
    if (!last || each.from > last.to) joined.push({ ...each })
    else
      Object.assign(last, {
        to: Math.max(last.to, each.to),
        by: last.by + each.by,
        since: last.since + each.since,
      })
  }
  let shift = 0
  return new StepMap(
    joined.flatMap(({ from, to, by, since }) => {
      const start = from - shift
      shift += by
      return [start, to - from - by, to - from - since]
    }),
  )
}

/** Decorations after a transaction, whoever made it. */
export function moveDecorations(set: DecorationSet, tr: Transaction): DecorationSet {
  return tr.docChanged ? set.map(mappingOf(tr), tr.doc) : set
}

/** Changed attributes and marks move nothing, so they are no difference here. */
function differenceOf(before: PmNode, after: PmNode): StepMap {
  const ranges: Ranges = []
  compareChildren(before, after, 0, ranges)
  return ranges.length ? new StepMap(ranges) : StepMap.empty
}

/** `start` is the position in the old document where the parent's content begins. */
function compareChildren(a: PmNode, b: PmNode, start: number, ranges: Ranges): void {
  const { head: from, tail } = sameEnds(a.children, b.children)
  const [endA, endB] = [a.childCount - tail, b.childCount - tail]
  for (let i = 0; i < from; i++) start += a.children[i].nodeSize
  let nextB = from
  let pos = start
  let nextA = from
  for (const [keptA, keptB] of keptChildren(a, b, from, endA, endB)) {
    compareRun(a, b, nextA, keptA, nextB, keptB, pos, ranges)
    for (; nextA < keptA; nextA++) pos += a.child(nextA).nodeSize
    compareNodes(a.child(keptA), b.child(keptB), pos, ranges)
    pos += a.child(nextA++).nodeSize
    nextB = keptB + 1
  }
  compareRun(a, b, nextA, endA, nextB, endB, pos, ranges)
}

/**
 * A cell or row is known by its first line: with other looks or another width, that is still the same one. A list or table is not:
 * where somebody parts it, its upper half has that line as well.
 */
function signOf(node: PmNode): PmNode {
  const { tableRole } = node.type.spec
  return tableRole && tableRole !== 'table' && node.firstChild ? firstLine(node.firstChild) : node
}

const firstLine = (node: PmNode): PmNode =>
  node.isTextblock || !node.firstChild ? node : firstLine(node.firstChild)

/** Pairs of places that hold the very same node, in an order that both documents share: the longest such row. */
function keptChildren(a: PmNode, b: PmNode, from: number, endA: number, endB: number): [number, number][] {
  if (endA - from < 2 && endB - from < 2) return []
  const placeInA = new Map<PmNode, number>()
  for (let i = from; i < endA; i++) placeInA.set(signOf(a.child(i)), i)
  const pairs: [number, number][] = []
  for (let j = from; j < endB; j++) {
    const i = placeInA.get(signOf(b.child(j)))
    if (i !== undefined && a.child(i).type === b.child(j).type) pairs.push([j, i])
  }
  return risingRow(pairs).map(([j, i]) => [i, j])
}

/** Children that are no longer the same nodes: changed in place when there are as many as before. */
function compareRun(
  a: PmNode,
  b: PmNode,
  fromA: number,
  endA: number,
  fromB: number,
  endB: number,
  pos: number,
  ranges: Ranges,
): void {
  if (endA - fromA === endB - fromB) {
    for (let i = fromA, j = fromB; i < endA; i++, j++) {
      compareNodes(a.child(i), b.child(j), pos, ranges)
      pos += a.child(i).nodeSize
    }
    return
  }
  const runA = contentOf(a, fromA, endA)
  const runB = contentOf(b, fromB, endB)
  const first = runA.findDiffStart(runB)
  const last = runA.findDiffEnd(runB)
  if (first === null || !last) return
  const overlap = Math.max(0, first - Math.min(last.a, last.b))
  ranges.push(pos + first, last.a + overlap - first, last.b + overlap - first)
}

function contentOf(parent: PmNode, from: number, end: number) {
  let start = 0
  for (let i = 0; i < from; i++) start += parent.child(i).nodeSize
  let stop = start
  for (let i = from; i < end; i++) stop += parent.child(i).nodeSize
  return parent.content.cut(start, stop)
}

function compareNodes(a: PmNode, b: PmNode, pos: number, ranges: Ranges): void {
  if (a === b || (a.isLeaf && b.isLeaf && a.nodeSize === b.nodeSize)) return
  if (a.isTextblock && b.isTextblock) compareText(a, b, pos + 1, ranges)
  else if (a.type === b.type && !a.isLeaf) compareChildren(a, b, pos + 1, ranges)
  else ranges.push(pos, a.nodeSize, b.nodeSize)
}

function compareText(a: PmNode, b: PmNode, start: number, ranges: Ranges): void {
  const textA = a.textBetween(0, a.content.size, '', '\ufffc')
  const textB = b.textBetween(0, b.content.size, '', '\ufffc')
  if (textA === textB) return
  const shorter = Math.min(textA.length, textB.length)
  let head = 0
  while (head < shorter && textA[head] === textB[head]) head++
  if (splitsPair(textA, head) || splitsPair(textB, head)) head--
  let tail = 0
  while (tail < shorter - head && textA[textA.length - 1 - tail] === textB[textB.length - 1 - tail]) tail++
  if (splitsPair(textA, textA.length - tail) || splitsPair(textB, textB.length - tail)) tail--
  ranges.push(start + head, textA.length - tail - head, textB.length - tail - head)
}

function splitsPair(text: string, at: number): boolean {
  const unit = text.charCodeAt(at)
  return at > 0 && unit >= 0xdc00 && unit <= 0xdfff
}

/** The one stretch of the newest document that holds all that a batch inserted, deleted or replaced; null for none. */
export function changedRange(transactions: readonly Transaction[]): { from: number; to: number } | null {
  const maps = transactions.flatMap(tr => mappingOf(tr).maps)
  let range: { from: number; to: number } | null = null
  for (const map of maps) {
    if (range) range = { from: map.map(range.from, -1), to: map.map(range.to, 1) }
    map.forEach((_from, _to, from, to) => {
      range = { from: Math.min(from, range?.from ?? from), to: Math.max(to, range?.to ?? to) }
    })
  }
  return range
}
