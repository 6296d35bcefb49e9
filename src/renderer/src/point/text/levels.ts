// What lines take on when they are moved to another level of their list.

import { type Editor, Extension } from '@tiptap/core'
import type { Attrs, Mark, Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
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
import { LINES_LISTED } from './lines'

/** Of a level, in the measures of the box that is written in. */
interface LineLook {
  bullet: string | null
  room: string | null
  size: number // in points
}

interface LevelStorage {
  levels: readonly LineLook[]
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
  const levels = (el.levels ? [] : (layout?.levels ?? [])).map((level): LineLook => {
    const size = levelSize(layout?.size ?? boxSize, level)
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
  Object.assign(editor.storage.looksOfLevels, { levels, boxSize })
}

const ROUNDING = 0.15 // of points

/** Letters that have the size of the one level get that of the other. */
function resized(marks: readonly Mark[], boxSize: number, from?: LineLook, to?: LineLook): Attrs | undefined {
  const own = marks.find(({ type }) => type.name === 'textStyle')?.attrs
  const size = Number.parseFloat(own?.fontSize) || boxSize
  const isOfLevel = !!from && !!to && Math.abs(size - from.size) < ROUNDING
  return isOfLevel && from.size !== to.size ? { ...own, fontSize: `${to.size}pt` } : undefined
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
  addStorage: () => ({ levels: [], boxSize: PLAIN_SIZE }),
  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin({
        appendTransaction(transactions, before, { doc, schema, selection, tr }) {
          const [was, is] = [before.selection.$from, selection.$from].map(depthOf)
          // A caret that only goes to another level moves nothing.
          const isWritten = transactions.some(({ docChanged }) => docChanged)
          const isTakenOver = transactions.some(transaction => transaction.getMeta('preventUpdate'))
          const isListed = transactions.some(transaction => transaction.getMeta(LINES_LISTED))
          if (was === is || !isWritten || isTakenOver || isListed) return null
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
            const [near] = rest
              .filter(line => line.depth === depth)
              .sort((a, b) => Math.abs(a.at - at) - Math.abs(b.at - at))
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
            doc.nodesBetween(at, end, (node, place) => {
              const style = node.isText && resized(node.marks, boxSize, levels[from - 1], look)
              if (style) tr.addMark(place, place + node.nodeSize, schema.marks.textStyle.create(style))
            })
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
