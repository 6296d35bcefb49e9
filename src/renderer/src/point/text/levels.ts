// What lines take on when they are moved to another level of their list.

import { type Editor, Extension } from '@tiptap/core'
import type { Attrs, Mark, Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import {
  bulletOf,
  bulletText,
  LEVEL_ROOM,
  levelSize,
  type NewElement,
  PLAIN_SIZE,
  roomOf,
  roomText,
  usualSign,
} from '../model'
import { LINES_LISTED, type LoneItems } from './lines'

/** Of a level, in the measures of the box that is written in. */
export interface LineLook {
  bullet: string | null
  room: string | null
  size: number // in points
}

export interface LevelStorage {
  levels: readonly LineLook[]
  /** What the box itself says of its levels: there a line need not say it. */
  own: readonly LineLook[]
  boxSize: number
}

declare module '@tiptap/core' {
  interface Storage {
    looksOfLevels: LevelStorage
  }
}

/** How many lists hold a place. */
const depthOf = (place: ResolvedPos) =>
  Array.from({ length: place.depth }, (_, i) => place.node(i + 1)).filter(
    ({ type }) => type.name === 'listItem',
  ).length

/** Of an item that stands so many levels deeper than before. */
function movedRoom(text: unknown, levels: number): string | null {
  const room = roomOf(text)
  if (!room) return null
  const { start } = room
  return roomText({ ...room, start: start === undefined ? undefined : start + levels * LEVEL_ROOM })
}

/** Of an item that has become a line like any other: it begins at the margin. */
function unlistedRoom(text: unknown): string | null {
  const { before = 0, after = 0 } = roomOf(text) ?? {}
  return before || after ? roomText({ before, after }) : null
}

/**
 * Lines of a box that came with a file say themselves what they look like. In `layout`, the box behind it, stands what
 * those look like that are still to come.
 */
export function setLevels(editor: Editor, el: Partial<NewElement>, layout?: Partial<NewElement>): void {
  const { size: boxSize = PLAIN_SIZE } = el
  const looksIn = (box: Partial<NewElement> = {}) =>
    (box.levels ?? []).map((level): LineLook => {
      const size = levelSize(box.size ?? boxSize, level)
      const room = roomOf(level.room)
      const scaled = (hundredths = 0) => (hundredths * size) / boxSize
      return {
        size,
        bullet: level.bullet ?? null,
        room: room
          ? roomText({
              before: scaled(room.before),
              after: scaled(room.after),
              start: room.start === undefined ? undefined : scaled(room.start),
              hang: scaled(room.hang),
            })
          : null,
      }
    })
  const own = looksIn(el)
  Object.assign(editor.storage.looksOfLevels, { levels: el.levels ? [] : looksIn(layout), own, boxSize })
}

/** In hundredths of the letters, as the style sheet has the bullets and gaps of items that say nothing of their own. */
export const BULLET_ROOM = 75
const ITEM_GAP = 35

/** What an item of a level looks like, as one says it that stands on its own. */
export function lookOfLevel(level: number, { own }: LevelStorage) {
  const usual = { before: 0, after: ITEM_GAP, start: (level + 1) * LEVEL_ROOM, hang: BULLET_ROOM }
  const { sign = usualSign(level), ...mark } = bulletOf(own[level]?.bullet) ?? {}
  return { room: own[level]?.room ?? roomText(usual), sign, bullet: bulletText({ ...mark, sign }) }
}

/** They say themselves what they look like, which is as their level does. */
function placeAlone(tr: Transaction, items: LoneItems, storage: LevelStorage): Transaction | null {
  const lines = linesIn(tr.doc)
  for (const [i, level] of items) {
    const { at, end, attrs } = lines[i]
    const look = lookOfLevel(level, storage)
    const room = roomOf(attrs.room)
    const gaps = room && { before: room.before, after: room.after }
    if (room?.start === undefined)
      tr.setNodeAttribute(at, 'room', roomText({ ...roomOf(look.room)!, ...gaps }))
    const { sign = look.sign, ...mark } = bulletOf(attrs.bullet) ?? {}
    const isBullet = tr.doc.resolve(at).node(-1).type.name === 'bulletList'
    if (isBullet)
      tr.setNodeAttribute(at, 'bullet', attrs.bullet ? bulletText({ ...mark, sign }) : look.bullet)
    const size = storage.own[level]?.size
    tr.doc.nodesBetween(at, end, (node, place) => {
      const style = node.marks.find(({ type }) => type.name === 'textStyle')?.attrs
      if (!node.isText || !size || style?.fontSize) return
      const sized = node.type.schema.marks.textStyle.create({ ...style, fontSize: `${size}pt` })
      tr.addMark(place, place + node.nodeSize, sized)
    })
  }
  return tr.docChanged ? tr : null
}

const ROUNDING = 0.15 // of points

/** Letters that have the size of the one level get that of the other. */
function resized(marks: readonly Mark[], boxSize: number, from?: LineLook, to?: LineLook): Attrs | undefined {
  const own = marks.find(({ type }) => type.name === 'textStyle')?.attrs
  const size = Number.parseFloat(own?.fontSize) || boxSize
  const isOfLevel = !!from && !!to && Math.abs(size - from.size) < ROUNDING
  return isOfLevel && from.size !== to.size ? { ...own, fontSize: `${to.size}pt` } : undefined
}

/** Words that have the size of the one level get that of the other. */
export function resizeWords(
  tr: Transaction,
  [at, end]: readonly [number, number],
  boxSize: number,
  from?: LineLook,
  to?: LineLook,
): void {
  tr.doc.nodesBetween(at, end, (node, place) => {
    const style = node.isText && resized(node.marks, boxSize, from, to)
    if (style) tr.addMark(place, place + node.nodeSize, node.type.schema.marks.textStyle.create(style))
  })
}

interface Line {
  at: number
  end: number
  depth: number
  attrs: Attrs
}

function linesIn(doc: Node): Line[] {
  const lines: Line[] = []
  doc.descendants((node, at) => {
    if (node.isTextblock)
      lines.push({ at, end: at + node.nodeSize, depth: depthOf(doc.resolve(at)), attrs: node.attrs })
    return !node.isTextblock
  })
  return lines
}

/** An item that is moved takes after the nearest one on its new level, else after the layout's, else it looks as usual. */
export const LooksOfLevels = Extension.create<object, LevelStorage>({
  name: 'looksOfLevels',
  addStorage: () => ({ levels: [], own: [], boxSize: PLAIN_SIZE }),
  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin({
        appendTransaction(transactions, before, { doc, schema, selection, tr }) {
          const [was, is] = [before.selection.$from, selection.$from].map(depthOf)
          // A caret that only goes to another level moves nothing.
          const isWritten = transactions.some(({ docChanged }) => docChanged)
          const isTakenOver = transactions.some(transaction => transaction.getMeta('preventUpdate'))
          const alone = transactions.map(transaction => transaction.getMeta(LINES_LISTED)).find(Boolean)
          if (alone) return placeAlone(tr, alone, storage)
          if (was === is || !isWritten || isTakenOver) return null
          if (doc.textContent !== before.doc.textContent) return null
          const { levels, boxSize } = storage
          const [old, lines] = [before.doc, doc].map(linesIn)
          if (old.length !== lines.length) return null
          // With an item go those inside it.
          const isMoved = ({ depth }: Line, i: number) => depth !== old[i].depth
          const rest = lines.filter((line, i) => !isMoved(line, i))
          for (const [i, { at, end, depth, attrs }] of lines.entries()) {
            if (!isMoved(lines[i], i)) continue
            const from = old[i].depth
            const alike = rest.filter(line => line.depth === depth)
            const [nearest] = alike.toSorted((a, b) => Math.abs(a.at - at) - Math.abs(b.at - at))
            // One that goes up stands beside the item that it was under.
            const near = (depth < from && alike.findLast(line => line.at < at)) || nearest
            const look = levels[depth - 1]
            const { sign, ...own } = bulletOf(attrs.bullet) ?? {}
            const usual = sign && own.percent ? usualSign(depth - 1) : undefined
            const moved = {
              bullet: look ? look.bullet : (bulletText({ ...own, sign: usual }) ?? null),
              room: look?.room ?? movedRoom(attrs.room, depth - from),
            }
            const next = depth
              ? (near?.attrs ?? (from ? moved : attrs))
              : { ...attrs, room: unlistedRoom(attrs.room) }
            for (const name of ['bullet', 'room'])
              if (next[name] !== attrs[name]) tr.setNodeAttribute(at, name, next[name])
            resizeWords(tr, [at, end], boxSize, levels[from - 1], look)
          }
          if (selection.empty && !selection.$from.parent.content.size) {
            const marks = before.storedMarks ?? []
            const style = resized(marks, boxSize, levels[was - 1], levels[is - 1])
            if (style) tr.setStoredMarks(schema.marks.textStyle.create(style).addToSet(marks))
            else if (marks.length) tr.setStoredMarks(marks)
          }
          return tr.docChanged || tr.storedMarksSet ? tr : null
        },
      }),
    ]
  },
})
