// Bullets and numbers, put on and off line by line: each line keeps its level, and what the lines beside it look like holds
// for it too.

import { Extension, commands as frameworkCommands } from '@tiptap/core'
import { type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { isItem, noteBegun, noteRaised, RaisedItems, sinkEmptyItem, sinkRaised } from '../../lib/listItems'
import { highlighted, onHighlighted, selectedParagraphs, wholeParagraphs } from '../../lib/selectedParagraphs'
import { LEVEL_ROOM, type RichText, roomOf, roomText } from '../model'
import { type Line, linesIn, putLines, textblocksOf } from './lines'

/** Lines that begin so far from each other, in hundredths of their letters, are of one level. */
const NEAR = 30

/** Where its bullet stands, or its first word where it has none. */
function beginOf({ node, lists }: Line): number {
  const { start, hang = 0 } = roomOf(node.attrs?.room) ?? {}
  return start === undefined ? Math.max(0, lists.length - 1) * LEVEL_ROOM : start - hang
}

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

function toggled(lines: readonly Line[], chosen: ReadonlySet<number>, type: string): Line[] {
  const picked = lines.filter((_line, i) => chosen.has(i))
  if (picked.every(line => isOfKind(line, type)))
    return lines.map((line, i) => (chosen.has(i) ? unlisted(line) : line))
  const isMixed = picked.some(({ lists }) => !lists.length)
  const items = lines.filter(line => isOfKind(line, type))
  const numbers = items[0]?.lists.at(-1)?.attrs?.type
  const list: RichText = { type, ...(numbers && { attrs: { type: numbers } }) }
  let open: { list: RichText; begin: number }[] = []
  return lines.map((line, i) => {
    const begin = beginOf(line)
    const outer = open.findIndex(level => level.begin > begin - NEAR)
    const placed = outer < 0 ? open.length : outer
    const own = line.lists.length - 1
    const depth = chosen.has(i) && (isMixed || own < 0) ? Math.max(own, placed) : own
    if (depth < 0) {
      open = []
      return line
    }
    const around = open.slice(0, depth)
    const holder = chosen.has(i) ? list : line.lists.at(-1)!
    open = [...around, { list: holder, begin: open[depth]?.begin ?? begin }]
    return chosen.has(i) ? listed(line, [...around.map(level => level.list), list], items) : line
  })
}

/** The first and the last of the neighbours that the framework moves to another level. */
function movedItems(selection: Selection): [first: number, last: number] | null {
  const { $from, $to } = highlighted(selection)
  const range = $from.blockRange($to, ({ firstChild }) => !!firstChild && isItem(firstChild))
  return range && [range.start, range.end - range.parent.child(range.endIndex - 1).nodeSize]
}

/** Items that only their own place makes deeper, as below a line without a bullet. False where there are none. */
function raiseAlone(tr: Transaction): boolean {
  const outermost = linesIn(tr.doc.toJSON()).filter(({ lists }) => lists.length === 1)
  const isMain = (line: Line) => beginOf(line) < LEVEL_ROOM / 2
  const { room = null, bullet = null } = outermost.find(isMain)?.node.attrs ?? {}
  const raised = selectedParagraphs(tr.selection).filter(({ node, pos }) => {
    const line = { node: { attrs: node.attrs }, lists: [{}], goesOn: false }
    return tr.doc.resolve(pos).depth === 2 && !isMain(line)
  })
  for (const { node, pos } of raised) {
    const own = roomOf(node.attrs.room)!
    const start = own.start! - LEVEL_ROOM
    const isMainNow = start - (own.hang ?? 0) < LEVEL_ROOM / 2
    const look = isMainNow ? { room, bullet } : { room: roomText({ ...own, start }) }
    tr.setNodeMarkup(pos, null, { ...node.attrs, ...look })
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
      ({ tr, commands }) => {
        const items = movedItems(tr.selection)
        if (!items) return false
        return isItem(tr.doc.resolve(items[0]).node(-1)) ? commands.liftListItem('listItem') : raiseAlone(tr)
      },
    liftListItem: type => props => {
      const { doc, selection } = props.tr
      const items = movedItems(selection)
      const $item = items && doc.resolve(items[0])
      // Out of its list, with all others on their levels.
      if (selection.empty && $item && !isItem($item.node(-1)))
        return props.commands.toggleList($item.parent.type.name, type)
      const note = items && noteRaised(props.tr, items[1])
      const isMoved = onHighlighted(frameworkCommands.liftListItem(type))(props)
      if (isMoved && props.dispatch) note?.()
      return isMoved
    },
    toggleList:
      listType =>
      ({ tr, dispatch }) => {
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
        putLines(tr, lines, toggled(lines, chosen, type))
        const now = textblocksOf(tr.doc)
        const [$anchor, $head] = [anchor, head].map(({ line, at }) => tr.doc.resolve(now[line] + 1 + at))
        const selected = TextSelection.between($anchor, $head)
        const isWhole = selectedParagraphs(selected).length !== chosen.size
        tr.setSelection(isWhole ? wholeParagraphs($anchor, $head) : selected)
        return true
      },
  }),
})
