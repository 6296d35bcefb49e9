// Bullets and numbers, put on and off line by line: each line keeps its level, and what the lines beside it look like holds
// for it too.

import { Extension, commands as frameworkCommands } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import {
  isAlike,
  isItem,
  noteBegun,
  noteRaised,
  RaisedItems,
  sinkEmptyItem,
  sinkRaised,
} from '../../lib/listItems'
import { highlighted, onHighlighted, selectedParagraphs, wholeParagraphs } from '../../lib/selectedParagraphs'
import { LEVEL_ROOM, type RichText, roomOf, roomText } from '../model'
import { BULLET_ROOM, type LevelStorage, lookOfLevel, resizeWords } from './levels'
import { type Line, linesIn, putLines, textblocksOf } from './lines'

/** Lines that begin so far from each other, in hundredths of their letters, are of one level. */
const NEAR = 30

/** Where its bullet stands, or its first word where it has none. */
function beginOf({ node, lists }: Line): number {
  const { start, hang = 0 } = roomOf(node.attrs?.room) ?? {}
  return start === undefined ? Math.max(0, lists.length - 1) * LEVEL_ROOM : start - hang
}

/** The level of an outermost item by its own place: 0 for a main point. */
function placedLevel(line: Line, { own, levels }: LevelStorage): number {
  const looks = own.length ? own : levels
  const begins = Array.from({ length: looks.length || DEEPEST }, (_, level) => {
    const { start = (level + 1) * LEVEL_ROOM, hang = BULLET_ROOM } = roomOf(looks[level]?.room) ?? {}
    return start - hang
  })
  const reached = begins.filter(begin => begin < beginOf(line) + NEAR)
  return Math.max(0, begins.indexOf(Math.max(...reached)))
}
const DEEPEST = 9

const withRoom = (node: RichText, room: string | null, bullet = node.attrs?.bullet): RichText => ({
  ...node,
  attrs: { ...node.attrs, room, bullet },
})

/** It begins where its bullet was. */
function unlisted(line: Line): Line {
  const { before = 0, after = 0 } = roomOf(line.node.attrs?.room) ?? {}
  const start = beginOf(line) || undefined
  const room = before || after || start ? roomText({ before, after, start }) : null
  return { node: withRoom(line.node, room), lists: [], goesOn: false }
}

/** Of the letters beside it, in hundredths: what a number of one digit needs. */
const NUMBER_ROOM = 120

/** Where only a bullet had room before the words, a number gets it too. */
function roomForNumber(text: unknown): string | null {
  const room = roomOf(text)
  if (!room) return null
  const { start, hang } = room
  const missing = start !== undefined && hang ? Math.max(0, NUMBER_ROOM - hang) : 0
  return missing ? roomText({ ...room, start: start! + missing, hang: hang! + missing }) : roomText(room)
}

/** With the bullet and the place of an item that begins where it does, else the usual ones. */
function listed(line: Line, lists: readonly RichText[], items: readonly Line[]): Line {
  if (line.lists.length) {
    const becomesNumber = lists.at(-1)?.type === 'orderedList' && !isOfKind(line, 'orderedList')
    const node = becomesNumber ? withRoom(line.node, roomForNumber(line.node.attrs?.room)) : line.node
    return { node, lists, goesOn: false }
  }
  const { room, bullet } = line.node.attrs ?? {}
  const like = items.find(item => Math.abs(beginOf(item) - beginOf(line)) < NEAR)?.node.attrs
  const { before = 0, after = 0, hang } = roomOf(room) ?? {}
  const own = hang ? room : before || after ? roomText({ before, after }) : null
  return { node: withRoom(line.node, like ? like.room : own, bullet ?? like?.bullet), lists, goesOn: false }
}

const isOfKind = (line: Line, type: string) => line.lists.at(-1)?.type === type

/** Whether every line has a bullet, or a number. */
export const isAllListed = (text: RichText, type: string): boolean =>
  linesIn(text).every(line => isOfKind(line, type))

/** Under an item again, whose levels say what it had to say itself. */
function asBelow(line: Line, lists: readonly RichText[], looks: LevelStorage): Line {
  const { room, bullet } = line.node.attrs ?? {}
  const usual = lookOfLevel(lists.length - 1, looks)
  const node = withRoom(line.node, room === usual.room ? null : room, bullet === usual.bullet ? null : bullet)
  return { ...line, node, lists }
}

function toggled(
  lines: readonly Line[],
  chosen: ReadonlySet<number>,
  type: string,
  looks: LevelStorage,
): Line[] {
  const picked = lines.filter((_line, i) => chosen.has(i))
  if (picked.every(line => isOfKind(line, type)))
    return lines.map((line, i) => (chosen.has(i) ? unlisted(line) : line))
  const isMixed = picked.some(({ lists }) => !lists.length)
  const items = lines.filter(line => isOfKind(line, type))
  const numbers = items[0]?.lists.at(-1)?.attrs?.type
  const list: RichText = { type, ...(numbers && { attrs: { type: numbers } }) }
  let open: { list: RichText; begin: number; isNew: boolean }[] = []
  return lines.map((line, i) => {
    const begin = beginOf(line)
    const outer = open.findIndex(level => level.begin > begin - NEAR)
    const placed = outer < 0 ? open.length : outer
    const own = line.lists.length - 1
    const isNew = chosen.has(i)
    // Those that had no item above them come under the new one.
    const isUnder = !isNew && !own && !!open[0]?.isNew && placedLevel(line, looks) > 0
    const depth = isUnder || (isNew && (isMixed || own < 0)) ? Math.max(own, placed) : own
    if (depth < 0) {
      open = []
      return line
    }
    const around = open.slice(0, depth)
    const holder = isNew ? list : line.lists.at(-1)!
    open = [...around, { list: holder, begin: open[depth]?.begin ?? begin, isNew }]
    const lists = [...around.map(level => level.list), holder]
    if (isNew) return listed(line, lists, items)
    return isUnder ? asBelow(line, lists, looks) : line
  })
}

/** The first and the last of the neighbours that the framework moves to another level. */
function movedItems(selection: Selection): [first: number, last: number] | null {
  const { $from, $to } = highlighted(selection)
  const range = $from.blockRange($to, ({ firstChild }) => !!firstChild && isItem(firstChild))
  return range && [range.start, range.end - range.parent.child(range.endIndex - 1).nodeSize]
}

/** All that stands behind the list of an item comes under that item, on the same level: it could not go up otherwise. */
function takeUnder(tr: Transaction, last: number): void {
  const $last = tr.doc.resolve(last)
  const list = $last.parent
  const behind = $last.node(-1).content.cut($last.after() - $last.start(-1))
  if (!behind.size) return
  const end = last + $last.nodeAfter!.nodeSize
  const items = list.content.cut(end - $last.start())
  tr.delete($last.after(), $last.end(-1)).delete(end, $last.end())
  tr.insert(end - 1, items.size ? behind.addToStart(list.copy(items)) : behind)
}

/** Where lists meet that are one in a file too, the last place first. Numbers may begin anew among the outermost ones. */
function seamsIn(doc: PmNode): number[] {
  const seams: number[] = []
  doc.descendants((node, pos, parent, index) => {
    const isOne = node.type.name === 'bulletList' || parent !== doc
    if (index && isOne && isAlike(parent!.child(index - 1), node)) seams.unshift(pos)
    return !node.isTextblock
  })
  return seams
}

/** Items that only their own place makes deeper, as below a line without a bullet. False where there are none. */
function raiseAlone(tr: Transaction, looks: LevelStorage): boolean {
  const { own, levels, boxSize } = looks
  const [sizes, layout] = own.length ? [own, []] : [levels, levels]
  const outermost = linesIn(tr.doc.toJSON()).filter(({ lists }) => lists.length === 1)
  const main = outermost.find(line => !placedLevel(line, looks))?.node.attrs ?? layout[0]
  const raised = selectedParagraphs(tr.selection).flatMap(({ node, pos }) => {
    const level = placedLevel({ node: { attrs: node.attrs }, lists: [{}], goesOn: false }, looks)
    return level && tr.doc.resolve(pos).depth === 2 ? [{ node, pos, level }] : []
  })
  for (const { node, pos, level } of raised) {
    const { start = 0, ...room } = roomOf(node.attrs.room)!
    const above = sizes[level - 1]?.room ?? roomText({ ...room, start: start - LEVEL_ROOM })
    const look = level > 1 ? { room: above } : { room: main?.room ?? null, bullet: main?.bullet ?? null }
    tr.setNodeMarkup(pos, null, { ...node.attrs, ...look })
    resizeWords(tr, [pos, pos + node.nodeSize], boxSize, sizes[level], sizes[level - 1])
  }
  return raised.length > 0
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    listLines: {
      /** One level up. False on the first one: there only Backspace and the list's button take a bullet off. */
      raiseItems: () => ReturnType
    }
  }
}

export const ListLines = Extension.create({
  name: 'listLines',
  addExtensions: () => [RaisedItems],
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { doc, tr }) {
        const isWritten = transactions.some(({ docChanged }) => docChanged)
        const isTakenOver = transactions.some(transaction => transaction.getMeta('preventUpdate'))
        if (!isWritten || isTakenOver) return null
        for (const seam of seamsIn(doc)) tr.join(seam)
        return tr.docChanged ? tr : null
      },
    }),
  ],
  addCommands: () => ({
    splitListItem: (type, attributes) => props => {
      const isAtStart = props.tr.selection.$from.parentOffset === 0
      const isDone = frameworkCommands.splitListItem(type, attributes)(props)
      if (isDone && props.dispatch && !isAtStart) noteBegun(props.tr)
      return isDone
    },
    sinkListItem: type => props => {
      const { state, tr, dispatch } = props
      const items = movedItems(tr.selection)
      const isMoved = !!dispatch && (sinkEmptyItem(tr) || (!!items && sinkRaised(state, tr, ...items)))
      return isMoved || onHighlighted(frameworkCommands.sinkListItem(type))(props)
    },
    raiseItems:
      () =>
      ({ tr, commands, editor }) => {
        const items = movedItems(tr.selection)
        if (!items) return false
        const isInner = isItem(tr.doc.resolve(items[0]).node(-1))
        return isInner ? commands.liftListItem('listItem') : raiseAlone(tr, editor.storage.looksOfLevels)
      },
    liftListItem: type => props => {
      const { doc, selection } = props.tr
      const items = movedItems(selection)
      const $item = items && doc.resolve(items[0])
      // Out of its list, with all others on their levels.
      if (selection.empty && $item && !isItem($item.node(-1)))
        return props.commands.toggleList($item.parent.type.name, type)
      if ($item && isItem($item.node(-1)) && props.dispatch) takeUnder(props.tr, items[1])
      const note = items && noteRaised(props.tr, items[1])
      const lift = onHighlighted(frameworkCommands.liftListItem(type))
      const isMoved = props.chain().command(lift).run() // which sees the list as it is now
      if (isMoved && props.dispatch) note?.()
      return isMoved
    },
    toggleList:
      listType =>
      ({ tr, dispatch, editor }) => {
        const { doc, selection } = tr
        const blocks = textblocksOf(doc)
        const chosen = new Set(selectedParagraphs(selection).map(({ pos }) => blocks.indexOf(pos)))
        if (!chosen.size || !dispatch) return chosen.size > 0
        const lines = linesIn(doc.toJSON())
        const type = typeof listType === 'string' ? listType : listType.name
        const [anchor, head] = [selection.$anchor, selection.$head].map(({ pos, parent, parentOffset }) => ({
          line: Math.max(
            0,
            blocks.findLastIndex(block => block < pos),
          ),
          at: parent.isTextblock ? parentOffset : 0,
        }))
        putLines(tr, lines, toggled(lines, chosen, type, editor.storage.looksOfLevels))
        const now = textblocksOf(tr.doc)
        const [$anchor, $head] = [anchor, head].map(({ line, at }) => tr.doc.resolve(now[line] + 1 + at))
        const selected = TextSelection.between($anchor, $head)
        const isWhole = selectedParagraphs(selected).length !== chosen.size
        tr.setSelection(isWhole ? wholeParagraphs($anchor, $head) : selected)
        return true
      },
  }),
})
