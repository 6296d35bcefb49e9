// Wholes: what someone else deleted around a line, be it a list item or its list, a quote, a text box, a table, or a row or
// column of one. A whole is the outermost of these that went, and is put back as it stood.
// The document says which letters have returned, so it stands once, also when whoever deleted it undoes that.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { columnNames } from '../../../lib/columns'
import { RETURNED, TRACK_SKIP } from '../../schema/trackSkip'
import { wholeGrid } from '../../table/commands/grid'
import { keepLooks } from '../../table/commands/placeLooks'
import { nameAsBefore } from '../../undo/columns'
import { holderOf, type logReturned } from '../../undo/copies'
import { historyOf } from '../../undo/history'
import { typeOf } from '../../undo/othersWords'
import { columnsNow } from '../evenRows'
import { partsAround } from './copied'
import { type Gap, gapOf, placeOfGap } from './gaps'
import { followInHistory } from './history'
import { type Letter, LINE, lettersIn } from './letters'
import type { OrphanedLine } from './orphaned'
import { writeWhereItStood } from './stood'
import { cellsOf, lostColumn, lostRow } from './tableParts'

export interface Whole {
  /** Where it stood: a column in each row. */
  gaps: readonly Gap[]
  /** Of a table that still stands. */
  part?: 'rows' | 'columns'
  /** Answers which letters stand in what it has made, which is the whole, or the cells of a part. */
  insert: (tr: Transaction, at: number, state: EditorState) => (readonly Letter[])[]
  /** The cells, rows and tables that were around its lines. */
  parts: ReadonlyMap<Pick<Letter, 'id'>, readonly Y.ID[]>
}

const isCell = ({ type }: PmNode) => !!type.spec.tableRole?.includes('cell')

/**
 * Notes what was deleted around the lines. `stands` tells whether a letter does, here or elsewhere, and `heirOf` where a part of
 * a table does. Ask in `afterTransaction`: later nobody knows where it stood.
 */
export function findWholes(
  lines: readonly OrphanedLine[],
  letters: readonly Letter[],
  stands: (letter: Letter) => boolean,
  heirOf: (part: Y.Item) => Y.Item | undefined,
  doc: PmNode,
  ydoc: Y.Doc,
): void {
  const { store } = ydoc
  const names = columnNames(ydoc)
  const found = new Map<string, Whole | null>()
  const livesOn = (letters: readonly Letter[]) => letters.some(letter => !letter.follows && stands(letter))
  const between = (start: number, end: number) =>
    letters.filter(({ before }) => before >= start && before < end)
  /** What holds a line, at a depth of the earlier document. */
  const holderAt = (line: Letter, depth: number): Y.Item | null => {
    let holder = holderOf(Y.getItem(store, line.id) as Y.Item)
    for (let at = doc.resolve(line.before).depth; at > depth && holder; at--) holder = holderOf(holder)
    return holder
  }
  let parts: Whole['parts'] | undefined
  const once = (key: string, find: () => Omit<Whole, 'parts'> | null): Whole | null => {
    if (!found.has(key)) {
      const whole = find()
      parts ??= new Map(
        letters
          .filter(({ char, before }) => char === LINE && before >= 0)
          .map(line => [line, partsAround(line.id, store).map(({ id }) => id)]),
      )
      found.set(key, whole && { ...whole, parts })
    }
    return found.get(key)!
  }
  const wholeAt = (line: Letter, depth: number): Whole | null => {
    const $line = doc.resolve(line.before)
    const node = $line.node(depth)
    const pos = $line.before(depth)
    const item = holderAt(line, depth)!
    if (!isCell(node) && node.type.spec.tableRole !== 'row') {
      const own = between(pos, pos + node.nodeSize)
      const insert: Whole['insert'] = (tr, at) => {
        tr.insert(at, node)
        return [own]
      }
      return once(`${pos}`, () => ({ gaps: [gapOf(item, heirOf)], insert }))
    }
    const tableDepth = isCell(node) ? depth - 2 : depth - 1
    const grid = wholeGrid($line.node(tableDepth), $line.start(tableDepth))
    const { top, left } = grid.map.findCell($line.before(tableDepth + 2) - grid.tableStart)
    const columnsOf = (own: readonly Letter[]) => {
      const line = own.find(({ char }) => char === LINE)
      const cell = line && partsAround(line.id, store)[0]
      return cell ? names.of(cell.id) : []
    }
    const cells = cellsOf(grid, letters, livesOn, columnsOf)
    if (!isCell(node)) return once(`${pos}`, () => lostRow(grid, node, top, cells, gapOf(item, heirOf)))
    const gapAt = (line: Letter) => {
      const cell = holderAt(line, depth)
      return cell?.deleted ? gapOf(cell, heirOf) : null
    }
    const table = typeOf(holderAt(line, tableDepth)!)
    const standing = () => (table instanceof Y.XmlElement ? columnsNow(table) : [])
    return once(`${grid.tableStart} ${left}`, () => lostColumn(grid, left, cells, gapAt, standing()))
  }

  for (const line of lines) {
    const { start } = line
    const $line = doc.resolve(start.before)
    const depths = Array.from({ length: $line.depth }, (_, i) => i + 1)
    // Of a table that stands elsewhere, only the row may be gone.
    const depth = depths.find(at => {
      const holder = holderAt(start, at)
      const isTable = $line.node(at).type.spec.tableRole === 'table'
      return holder?.deleted && !(isTable && heirOf(holder))
    })
    if (!depth) continue
    // What lives on elsewhere was moved or remade, not deleted. A table may have been moved without this cell.
    const cellDepth = depths.find(at => at >= depth && isCell($line.node(at)))
    const judged = cellDepth ?? depth
    const linesIn = (start: number, end: number) => between(start, end).filter(({ char }) => char === LINE)
    const isMoved = livesOn(between($line.start(judged), $line.end(judged)))
    if (isMoved && !cellDepth) continue
    line.above = linesIn($line.start(cellDepth), start.before).reverse()
    line.below = linesIn(start.before + 1, $line.end(cellDepth))
    if (isMoved) continue
    line.whole = wholeAt(start, depth) ?? undefined
    if (!cellDepth) line.around = linesIn($line.start(depth), $line.end(depth))
  }
}

const childrenOf = (parent: Y.XmlFragment) =>
  parent.toArray().filter((child): child is Y.XmlElement => child instanceof Y.XmlElement)

/** The element that stands at a place of the document, or the outermost one around it. */
function elementAt(ydoc: Y.Doc, doc: PmNode, pos: number, isOutermost: boolean): Y.XmlElement | null {
  const $pos = doc.resolve(pos)
  let element: unknown = ydoc.getXmlFragment('default')
  for (let depth = 0; depth <= (isOutermost ? 0 : $pos.depth); depth++)
    element = element instanceof Y.XmlFragment ? element.get($pos.index(depth)) : null
  return element instanceof Y.XmlElement ? element : null
}

/**
 * Nothing happens where what held it is gone as well. Undo takes it away again only if its user has asked for it; else what he had
 * written in it belongs to the steps that did.
 */
export function bringBack(
  { gaps, part, parts, insert }: Whole,
  ydoc: Y.Doc,
  editor: Editor,
  isAsked: boolean,
  log: typeof logReturned,
): void {
  const { state, view } = editor
  const at = gaps.map(gap => placeOfGap(state, gap)).find(place => place !== null)
  if (at === undefined) return
  const { tr } = state
  const sources = insert(tr, at!, state)
  const $at = state.doc.resolve(at!)
  const pos = part ? $at.before(part === 'rows' ? $at.depth : -1) : at!
  if (part) keepLooks(editor, tr, pos, state.doc.nodeAt(pos)!, part)
  const start = Y.getState(ydoc.store, ydoc.clientID)
  const write = () => view.dispatch(tr.setMeta('addToHistory', isAsked).setMeta(TRACK_SKIP, RETURNED))
  writeWhereItStood(
    ydoc,
    gaps.map(({ id }) => id),
    write,
  )

  // A list may have joined another one beside it by now: its lines are the new ones in what is around it.
  const element = elementAt(ydoc, view.state.doc, pos, !part)
  if (!element) return
  const isMade = ({ client, clock }: Y.ID) => client === ydoc.clientID && clock >= start
  const isNew = ({ _item }: Y.XmlElement) => isMade(_item!.id)
  const within = (parts: readonly Y.XmlElement[]) => parts.flatMap(childrenOf)
  const rows = part ? childrenOf(element) : []
  const cells = part === 'rows' ? within(rows.filter(isNew)) : within(rows).filter(isNew)
  const known = new Set<Y.Item>()
  const partsOf = (line: Pick<Letter, 'id'>, copy: Y.ID) =>
    partsAround(copy, ydoc.store).flatMap((part, i): [Y.ID, Y.ID][] => {
      const old = parts.get(line)?.[i]
      if (!old || known.has(part) || !isMade(part.id)) return []
      known.add(part)
      return [[old, part.id]]
    })
  let next = 0
  const pairs = (part ? cells : [element]).flatMap(each => {
    const now = lettersIn(each, state.schema).filter(({ id }) => isMade(id))
    const isSame = (old: readonly Letter[]) =>
      old.length === now.length && old.every(({ char }, n) => char === now[n].char)
    // Rows of different lengths were filled up by the same edit.
    const at = sources.findIndex((old, i) => i >= next && isSame(old))
    if (at < 0) return []
    next = at + 1
    return sources[at].flatMap((letter, n): [Y.ID, Y.ID][] => [
      ...partsOf(letter, now[n].id),
      [letter.id, now[n].id],
    ])
  })
  log(ydoc, pairs)
  if (part === 'columns') nameAsBefore(element, pairs, historyOf(ydoc))
  if (!isAsked) followInHistory(historyOf(ydoc), pairs)
}
