// The levels of list items: each selected one moves with all that stands under it, and no other. Numbered lines outside lists
// move by the same keys.
import { type CommandProps, type Editor, Extension } from '@tiptap/core'
import { Fragment, type NodeType, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { liftListItem, sinkListItem } from '@tiptap/pm/schema-list'
import { EditorState, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { canJoin, ReplaceAroundStep, Transform } from '@tiptap/pm/transform'
import {
  isAlike,
  isItem,
  isList,
  noteRaised,
  RaisedItems,
  sinkEmptyItem,
  sinkRaised,
} from '../../lib/listItems'
import { highlighted, highlightedRanges, selectedParagraphs } from '../../lib/selectedParagraphs'
import { leaveToItemAbove } from '../input/listSeams'
import { isUndo, mappingOf } from '../positions'
import { readFormerNumber } from '../schema/formerNumber'
import { BY_DEPTH, LIST_STEP, levelApart } from '../schema/numberForm'
import { numberLookText } from '../schema/numberLook'
import { isCell } from '../schema/sides'
import { changeNumberLevels, hasNumberLevel, isClause, leaveListsFor } from '../styles'
import { formerNumberOf } from './itemRows'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    itemLevels: {
      /**
       * One level deeper or up; from the topmost, items and clauses become paragraphs. False outside lists, and where none
       * can move.
       */
      changeItemLevel: (by: 1 | -1) => ReturnType
      /** The selected items become lines of the text, and points under them that are not selected keep their level. */
      leaveItems: () => ReturnType
    }
  }
}

/** Neighbours in one list. */
interface Items {
  list: PmNode | null
  type: NodeType
  first: number
  last: number
}

/** Those whose own line is selected: a further one has no level. */
function selectedItems(doc: PmNode, selection: Selection): Items[] {
  const found: Items[] = []
  for (const { $from, $to } of highlightedRanges(selection)) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos, list, index) => {
      if (!isItem(node)) return !node.isTextblock
      const isSelected = pos + 1 < $to.pos && pos + 1 + node.firstChild!.nodeSize > $from.pos
      if (!isSelected) return true
      const before = found.at(-1)
      if (before?.list === list && index) before.last = pos
      else found.push({ list, type: node.type, first: pos, last: pos })
      return false
    })
  }
  return found
}

/** What follows an item within the one above it, in its list and below that, comes under it: the framework lifts no other. */
function takeAlong(doc: PmNode, item: number): Transform {
  const tr = new Transform(doc)
  const $item = doc.resolve(item)
  const { depth, parent: list } = $item
  const above = $item.node(depth - 1)
  if (!isItem(above) || $item.indexAfter(depth - 1) === above.childCount) return tr
  const { nodeAfter } = $item
  const shell = nodeAfter!.type.create(nodeAfter!.attrs)
  const end = item + nodeAfter!.nodeSize
  const listEnd = $item.end()
  if (end < listEnd) {
    const under = new Slice(Fragment.from(shell.copy(Fragment.from(list.copy()))), 1, 0)
    tr.step(new ReplaceAroundStep(end - 1, listEnd, end, listEnd, under, 1, true))
  }
  const $in = tr.doc.resolve(item + 1)
  const [from, to] = [$in.end(), $in.end(depth - 1)]
  const below = new Slice(Fragment.from(list.copy(Fragment.from(shell))), 2, 0)
  tr.step(new ReplaceAroundStep(from, to, from + 2, to, below, 0, true))
  const $seam = tr.doc.resolve(from)
  const isOneList = isList($seam.nodeBefore!) && $seam.nodeBefore!.type === $seam.nodeAfter!.type
  if (isOneList && canJoin(tr.doc, from)) tr.join(from)
  return tr
}

/** Places at the beginning of their lines. */
function linesOf(doc: PmNode, { first, last }: Items): number[] {
  const lines: number[] = []
  for (let pos = first; pos <= last; pos += doc.nodeAt(pos)!.nodeSize) lines.push(pos + 2)
  return lines
}

/** Whether points under the last of them are not selected: they would go up a level as well. */
function hasOtherPoints({ doc, selection }: Transaction, { last }: Items): boolean {
  const end = doc.resolve(last + doc.nodeAt(last)!.nodeSize - 1)
  return highlighted(selection).to < Selection.near(end, -1).$from.start()
}

/** The number that the next item on that level has, by the lists before a place. */
function nextNumber(doc: PmNode, list: number, level: number): number {
  const $list = doc.resolve(list)
  const before = $list.parent.children.slice(0, $list.index())
  const last = before.findLast(node => node.type.name === 'orderedList' && levelApart(node) <= level)
  return last && levelApart(last) === level ? (Number(last.attrs.start) || 1) + last.childCount : 1
}

/** Items of a list that stands by itself on a deeper level, with none of the levels above around it. */
function raiseApart(tr: Transaction, { first, last }: Items): void {
  const $first = tr.doc.resolve(first)
  const { parent: list, depth } = $first
  const end = last + tr.doc.nodeAt(last)!.nodeSize
  if (end < $first.end()) {
    tr.split(end)
    if (list.type.name === 'orderedList') tr.setNodeAttribute(end + 1, 'start', 1)
  }
  const isFirst = $first.index() === 0
  if (!isFirst) tr.split(first)
  const pos = isFirst ? $first.before(depth) : first + 1
  const level = levelApart(list) - 1
  const { listStyle, under } = list.attrs
  const isNumbered = list.type.name === 'orderedList'
  const styles = isNumbered ? BY_DEPTH.numbers : BY_DEPTH.bullets
  const at = styles.indexOf(listStyle)
  const above = String(under ?? '').split('.')
  tr.setNodeMarkup(pos, null, {
    ...list.attrs,
    indent: level ? level * LIST_STEP : null,
    ...(at >= 0 && { listStyle: styles[Math.max(0, at - 1)] }),
    ...(isNumbered && {
      start: under ? Number(above.at(-1)) + 1 : nextNumber(tr.doc, pos, level),
      under: above.slice(0, -1).join('.') || null,
    }),
  })
}

/** Whether its number looks so because its words do. */
function looksLikeText({ firstChild, attrs }: PmNode): boolean {
  const [run] = firstChild?.children.filter(({ isText }) => isText) ?? []
  const marks = run?.marks.map(({ type, attrs }) => ({ type: type.name, attrs })) ?? []
  return Boolean(attrs.numberLook) && attrs.numberLook === numberLookText(marks)
}

/**
 * Another list on the level of the one around a place, within the same outermost one: the last above it, or else the first below.
 * Numbers become bullets, or the other way round, where the level has no others.
 */
const listLike = ($in: ResolvedPos): PmNode | undefined => {
  const { name } = $in.node(-2).type
  return listOf($in, [name]) ?? (MARKED.includes(name) ? listOf($in, MARKED) : undefined)
}

const MARKED = ['orderedList', 'bulletList']

function listOf($in: ResolvedPos, kinds: readonly string[]): PmNode | undefined {
  const own = $in.node(-2)
  const depths = Array.from({ length: $in.depth }, (_, depth) => depth)
  const outermost = depths.findLast(depth => isList($in.node(depth)) && !isItem($in.node(depth - 1)))!
  let found: PmNode | undefined
  let isBelow = false
  const look = (list: PmNode, depth: number) => {
    if (list === own) isBelow = true
    else if (depth === $in.depth - 2 && kinds.includes(list.type.name) && (!isBelow || !found)) found = list
    for (const item of list.children)
      for (const under of item.children) if (isList(under)) look(under, depth + 2)
  }
  look($in.node(outermost), outermost)
  return found
}

/**
 * In received lists each level has numbers of its own kind and look: an item that comes there gets them. `lines` are places in
 * the moved items.
 */
function takeNumberLooks(tr: Transaction, lines: readonly number[]): void {
  const moved = lines.map(pos => tr.doc.resolve(pos)).filter(({ depth }) => depth > 1)
  const items = moved.map($line => $line.node(-1))
  moved.forEach(($line, i) => {
    if (!isItem(items[i])) return
    const list = $line.node(-2)
    const isNew = list.children.every(one => items.includes(one))
    const like = isNew ? listLike($line) : list
    if (!like) return
    const { listStyle, bareFrom } = like.attrs
    const isOther =
      like.type !== list.type || listStyle !== list.attrs.listStyle || bareFrom !== list.attrs.bareFrom
    if (isNew && isOther && list.firstChild === items[i])
      tr.setNodeMarkup($line.before(-2), like.type, { ...list.attrs, listStyle, bareFrom })
    const model = like.children.find(one => !items.includes(one) && !looksLikeText(one))
    if (model && !looksLikeText(items[i]) && model.attrs.numberLook !== items[i].attrs.numberLook)
      tr.setNodeAttribute($line.before(-1), 'numberLook', model.attrs.numberLook)
  })
}

/** From the last to the first, so that the places of those before stay right. */
function moveItems({ state, tr, dispatch }: CommandProps, by: 1 | -1, isLeaving: boolean): boolean {
  const move = by > 0 ? sinkListItem : liftListItem
  if (by > 0 && dispatch && sinkEmptyItem(tr)) {
    takeNumberLooks(tr, [tr.selection.from])
    return true
  }
  let isMoved = false
  const done = tr.steps.length
  const selected = selectedItems(tr.doc, tr.selection)
  const lines = selected.flatMap(items => linesOf(tr.doc, items))
  for (const items of selected.reverse()) {
    const { type, first, last } = items
    const $first = tr.doc.resolve(first)
    const isOutermost = !isItem($first.node(-1))
    if (by < 0 && !isLeaving && isOutermost && levelApart($first.parent)) {
      if (dispatch) raiseApart(tr, items)
      isMoved = true
      continue
    }
    const leavesList = isLeaving || (by < 0 && isOutermost)
    if (leavesList && hasOtherPoints(tr, items)) {
      const steps = new Transform(tr.doc)
      if (leaveToItemAbove(steps, first, last)) {
        if (dispatch) for (const step of steps.steps) tr.step(step)
        isMoved = true
        continue
      }
    }
    if (by > 0 && dispatch && sinkRaised(state, tr, first, last)) {
      isMoved = true
      continue
    }
    const note = by < 0 && noteRaised(tr, last)
    const { doc, steps: before } = by > 0 ? new Transform(tr.doc) : takeAlong(tr.doc, last)
    const selection = TextSelection.create(doc, first + 2, last + 2)
    const moved = move(type)(EditorState.create({ doc, selection }), ({ steps }) => {
      for (const step of dispatch ? [...before, ...steps] : []) tr.step(step)
    })
    if (note && moved && dispatch) note()
    isMoved ||= moved
  }
  const moves = tr.mapping.slice(done)
  if (moves.maps.length) {
    const now = lines.map(pos => moves.map(pos))
    takeNumberLooks(tr, now)
  }
  return isMoved
}

/** Lines that lose their numbers get them again on the level where they had them. */
function noteNumbers(tr: Transaction): void {
  for (const { pos, node } of selectedParagraphs(tr.selection)) {
    const $line = tr.doc.resolve(pos)
    if (!isItem($line.parent)) continue
    // A clause that has a bullet for now stays one.
    const isClause =
      $line.node(-1).type.name === 'bulletList' && readFormerNumber(node.attrs.formerNumber)?.clause
    if (!isClause) tr.setNodeAttribute(pos, 'formerNumber', formerNumberOf($line))
  }
}

/** Points below lines that have left their lists together count on from those above all of them. */
function countFurther(tr: Transaction): void {
  const { pos, node } = selectedParagraphs(tr.selection).at(-1)!
  const $end = tr.doc.resolve(pos + node.nodeSize)
  const points = $end.nodeAfter
  if (!isItem($end.parent) || points?.type.name !== 'orderedList') return
  const above = $end.parent.children.slice(0, $end.index()).findLast(isList)
  const start = isAlike(above ?? null, points) ? (Number(above!.attrs.start) || 1) + above!.childCount : 1
  if (start !== points.attrs.start) tr.setNodeAttribute($end.pos, 'start', start)
}

const levelOf = ($line: ResolvedPos) =>
  Array.from({ length: $line.depth }, (_, i) => $line.node(i + 1)).filter(isItem).length

/** Whether what stands under the selected items is too deep to come under the one above these. */
function hasDeepPoints({ doc, selection }: Transaction): boolean {
  const lines = selectedParagraphs(selection).map(({ pos }) => doc.resolve(pos))
  const levels = lines.map(levelOf)
  const [$first, $last] = [lines[0], lines.at(-1)!]
  const $above = Selection.findFrom($first, -1, true)?.$from
  let next = 0
  doc.nodesBetween($last.pos + $last.nodeAfter!.nodeSize, doc.content.size, (node, pos) => {
    if (!next && pos > $last.pos && isItem(node)) next = levelOf(doc.resolve(pos + 1))
    return !next
  })
  return next > 1 + Math.min(...levels, $above ? levelOf($above) : 0)
}

/** A table in an item has the key for itself. */
export function isInItem(selection: Selection): boolean {
  const { $from } = highlighted(selection)
  for (let { depth } = $from; depth > 0; depth--) {
    if (isItem($from.node(depth))) return true
    if ($from.node(depth).type.spec.tableRole) return false
  }
  return false
}

/**
 * In a cell the key leads to the next one from within the words of an item, and from all that the cell holds, which it selects on
 * its way. Before the first letter, and with several items selected, it is the key of their levels.
 */
function leadsOn(selection: Selection): boolean {
  const { $from, $to, empty } = highlighted(selection)
  let { depth } = $from
  while (depth && !isCell($from.node(depth).type.name)) depth--
  if (!depth) return false
  if ($from.sameParent($to)) return !empty || $from.parentOffset > 0
  const [$start, $end] = [$from.start(depth), $from.end(depth)].map(pos => $from.doc.resolve(pos))
  const whole = TextSelection.between($start, $end)
  return whole.from === $from.pos && whole.to === $to.pos
}

/** In a clause as in an item; in a heading before its first letter alone. The key of cells leads to the next one. */
function isAtNumber(selection: Selection): boolean {
  const { $from, $to } = highlighted(selection)
  const around = Array.from({ length: $from.depth }, (_, depth) => $from.node(depth))
  if (around.some(({ type }) => type.spec.tableRole) || !hasNumberLevel($from.parent)) return false
  return isClause($from.parent) || $from.parentOffset === 0 || !$from.sameParent($to)
}

/** The key belongs to the numbers also where there is no further level. */
const changeLines = (editor: Editor, by: 1 | -1): true => {
  editor.commands.command(({ tr }) => {
    changeNumberLevels(editor, tr, selectedParagraphs(tr.selection), by)
    tr.scrollIntoView()
    return true
  })
  return true
}

export const ItemLevels = Extension.create({
  name: 'itemLevels',
  addExtensions: () => [RaisedItems.configure({ mappingOf, isTakenOver: isUndo })],
  priority: 110, // before the framework's own keys, which move what lies between as well
  addCommands() {
    return {
      changeItemLevel: by => props => {
        const { tr, dispatch, editor } = props
        const clauses = selectedParagraphs(tr.selection).filter(({ node }) => isClause(node))
        if (clauses.length && !dispatch) return true
        const isMoved = changeNumberLevels(editor, tr, clauses, by)
        return moveItems(props, by, false) || isMoved
      },
      leaveItems: () => props => {
        if (!props.dispatch) return true
        noteNumbers(props.tr)
        if (hasDeepPoints(props.tr)) return leaveListsFor(props)
        let isDone = false
        while (moveItems(props, -1, true)) isDone = true
        countFurther(props.tr)
        return isDone
      },
    }
  },
  addKeyboardShortcuts() {
    const key = (by: 1 | -1) => () => {
      const { selection } = this.editor.state
      if (isInItem(selection)) return !leadsOn(selection) && this.editor.commands.changeItemLevel(by)
      return isAtNumber(selection) && changeLines(this.editor, by)
    }
    return {
      Tab: key(1),
      'Shift-Tab': key(-1),
      // As an empty item does, an empty clause goes up a level, and leaves its list in the end.
      Enter: () => {
        const { empty, $from } = this.editor.state.selection
        const isEmpty = empty && isClause($from.parent) && !$from.parent.content.size
        return isEmpty && changeLines(this.editor, -1)
      },
    }
  },
})
