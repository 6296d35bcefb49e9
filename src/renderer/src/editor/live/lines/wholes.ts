// Wholes: what someone else deleted around a line, be it a list item or its list, a quote, a text box, a table, or a row or
// column of one. A whole is the outermost of these that went, and is put back as it stood.
// The document says which letters have returned, so it stands once, also when whoever deleted it undoes that.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { wholeGrid } from '../../table/commands/grid'
import { keepLooks } from '../../table/commands/placeLooks'
import { holderOf, logReturned } from '../../undo/copies'
import { type Gap, gapOf, placeOfGap } from './gaps'
import { type Letter, LINE, lettersIn } from './letters'
import type { OrphanedLine } from './orphaned'
import type { Successors } from './rebase'
import { writeWhereItStood } from './stood'
import { cellsOf, lostColumn, lostRow } from './tableParts'

export interface Whole {
  /** Where it stood: a column in each row. */
  gaps: readonly Gap[]
  /** Of a table that still stands. */
  part?: 'rows' | 'columns'
  /** Answers which letters stand in what it has made, which is the whole, or the cells of a part. */
  insert: (tr: Transaction, at: number, state: EditorState) => (readonly Letter[])[]
}

const isCell = ({ type }: PmNode) => !!type.spec.tableRole?.includes('cell')

/** Notes what was deleted around the lines. Ask in `afterTransaction`: later nobody knows where it stood. */
export function findWholes(
  lines: readonly OrphanedLine[],
  letters: readonly Letter[],
  successors: Successors,
  doc: PmNode,
  store: Y.Doc['store'],
): void {
  const found = new Map<string, Whole | null>()
  const livesOn = (letters: readonly Letter[]) =>
    letters.some(letter => !letter.follows && successors.get(letter))
  const between = (start: number, end: number) =>
    letters.filter(({ before }) => before >= start && before < end)
  /** What holds a line, at a depth of the earlier document. */
  const holderAt = (line: Letter, depth: number): Y.Item | null => {
    let holder = holderOf(Y.getItem(store, line.id) as Y.Item)
    for (let at = doc.resolve(line.before).depth; at > depth && holder; at--) holder = holderOf(holder)
    return holder
  }
  const once = (key: string, find: () => Whole | null): Whole | null => {
    if (!found.has(key)) found.set(key, find())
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
      return once(`${pos}`, () => ({ gaps: [gapOf(item)], insert }))
    }
    const tableDepth = isCell(node) ? depth - 2 : depth - 1
    const grid = wholeGrid($line.node(tableDepth), $line.start(tableDepth))
    const { top, left } = grid.map.findCell($line.before(tableDepth + 2) - grid.tableStart)
    const cells = cellsOf(grid, letters, livesOn)
    if (!isCell(node)) return once(`${pos}`, () => lostRow(grid, node, top, cells, gapOf(item)))
    return once(`${grid.tableStart} ${left}`, () =>
      lostColumn(grid, left, cells, line => holderAt(line, depth)),
    )
  }

  for (const line of lines) {
    const { start } = line
    const $line = doc.resolve(start.before)
    const depths = Array.from({ length: $line.depth }, (_, i) => i + 1)
    const depth = depths.find(at => holderAt(start, at)?.deleted)
    if (!depth) continue
    // What lives on elsewhere was moved or remade, not deleted. A table may have been moved without this cell.
    const cellDepth = depths.find(at => at >= depth && isCell($line.node(at)))
    const judged = cellDepth ?? depth
    if (livesOn(between($line.start(judged), $line.end(judged)))) continue
    line.whole = wholeAt(start, depth) ?? undefined
    line.above = between($line.start(cellDepth), start.before)
      .filter(({ char }) => char === LINE)
      .reverse()
  }
}

const childrenOf = (parent: Y.XmlFragment) =>
  parent.toArray().filter((child): child is Y.XmlElement => child instanceof Y.XmlElement)

/** The element that stands at a place of the document. */
function elementAt(ydoc: Y.Doc, doc: PmNode, pos: number): Y.XmlElement | null {
  const $pos = doc.resolve(pos)
  let element: unknown = ydoc.getXmlFragment('default')
  for (let depth = 0; depth <= $pos.depth; depth++)
    element = element instanceof Y.XmlFragment ? element.get($pos.index(depth)) : null
  return element instanceof Y.XmlElement ? element : null
}

/** Nothing happens where what held it is gone as well. */
export function bringBack({ gaps, part, insert }: Whole, ydoc: Y.Doc, editor: Editor): void {
  const { state, view } = editor
  const at = gaps.map(gap => placeOfGap(state, gap)).find(place => place !== null)
  if (at === undefined) return
  const { tr } = state
  const sources = insert(tr, at!, state)
  const $at = state.doc.resolve(at!)
  const pos = part ? $at.before(part === 'rows' ? $at.depth : -1) : at!
  if (part) keepLooks(editor, tr, pos, state.doc.nodeAt(pos)!, part)
  const start = Y.getState(ydoc.store, ydoc.clientID)
  // Undo never takes away the last copy of anyone's words, so there is nothing of this that it could take back.
  const write = () => view.dispatch(tr.setMeta('addToHistory', false))
  writeWhereItStood(
    ydoc,
    gaps.map(({ id }) => id),
    write,
  )

  const element = elementAt(ydoc, view.state.doc, pos)
  if (!element) return
  const isNew = ({ _item }: Y.XmlElement) => _item!.id.client === ydoc.clientID && _item!.id.clock >= start
  const made = (part ? childrenOf(element).flatMap(childrenOf) : [element]).filter(isNew)
  const pairs = made.flatMap((each, i) => {
    const old = sources[i] ?? []
    const now = lettersIn(each, state.schema)
    const isSame = old.length === now.length && old.every(({ char }, n) => char === now[n].char)
    return isSame ? old.map(({ id }, n): [Y.ID, Y.ID] => [id, now[n].id]) : []
  })
  logReturned(ydoc, pairs)
}
