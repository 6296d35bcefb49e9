// Lines that one has moved elsewhere while another made something else of them: a heading, an item, two lines. What he has made
// stands in the old place, and counts more than the moved copy. So it is moved once more, to where that stands.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import { keyOf } from '../../undo/copies'
import type { Arrival } from './arrival'
import { MOVED_ON } from './copied'
import { placesOf, send } from './givingLooks'
import { followMove } from './history'
import { type Letter, LINE } from './letters'
import type { Unseen } from './seen'

export interface LeftBehind {
  line: Y.ID
  /** The moved copies of what stands in it. */
  copies: readonly Y.ID[]
  /** What had been taken away for these. */
  taken: readonly Y.ID[]
  /** The moved line, or what is left of it, with all that stands in it: it goes when the others have come. */
  beside: Y.ID
  place: readonly Y.ID[]
  isBehind: boolean
  /** Nothing is left of the moved copy: it goes. */
  isAlone: boolean
}

interface Line {
  start: Letter
  letters: Letter[]
}

function presentLines(letters: readonly Letter[]): Line[] {
  const lines: Line[] = []
  for (const letter of letters)
    if (letter.after < 0) continue
    else if (letter.char === LINE) lines.push({ start: letter, letters: [] })
    else lines.at(-1)?.letters.push(letter)
  return lines
}

/** `isFor` tells which moved copies are for this device to put right. Ask when it is known what gives way, and what follows. */
export function linesLeftBehind(
  letters: readonly Letter[],
  { givingWay, lineage }: Arrival,
  isFor: (id: Y.ID) => boolean,
  isNew: Unseen['isNew'],
): LeftBehind[] {
  /** The moved copies, by what counts more. */
  const moved = new Map<string, Y.ID>()
  for (const { id, heir } of givingWay)
    if (heir && isFor(id) && lineage.isCarried(id) && !lineage.isCarried(heir)) moved.set(keyOf(heir), id)
  if (!moved.size) return []
  const lines = presentLines(letters)
  const lineOf = new Map(
    lines.flatMap(line => [line.start, ...line.letters].map(letter => [keyOf(letter.id), { line, letter }])),
  )
  const isMoved = ({ id }: Letter) => moved.has(keyOf(id))
  const isBegun = ({ id, before }: Letter) => before < 0 || isNew(id)
  return lines.flatMap(({ start, letters }) => {
    const all = [start, ...letters]
    const first = all.find(isMoved)
    const copies = all.flatMap(({ id }) => moved.get(keyOf(id)) ?? [])
    const copy = first && lineOf.get(keyOf(copies[0]))
    if (!copy || !all.every(letter => isMoved(letter) || letter.givesWay || isBegun(letter))) return []
    const rest = copy.line.letters.filter(({ givesWay, follows }) => !givesWay && !follows)
    const isBehind = rest.some(({ after }) => after < copy.letter.after)
    // It stands among other words there.
    if (isBehind && rest.some(({ after }) => after > copy.letter.after)) return []
    const taken = copies.flatMap(id => lineage.carriedFrom(id) ?? [])
    const place = [copy.line.start, ...copy.line.letters].map(({ id }) => id)
    return [{ line: start.id, copies, taken, beside: place[0], place, isBehind, isAlone: !rest.length }]
  })
}

const isCell = ({ type }: PmNode) => !!type.spec.tableRole?.includes('cell')

/** The lines in a block. */
function linesIn(block: PmNode, pos: number): number[] {
  if (block.isTextblock) return [pos]
  const lines: number[] = []
  block.descendants((node, at) => {
    if (node.isTextblock) lines.push(pos + 1 + at)
    return !node.isTextblock
  })
  return lines
}

/** How deep the outermost block is around a line that holds nothing but lines which go, such as a list. */
function depthOf($line: ResolvedPos, goes: ReadonlySet<number>): number {
  let depth = $line.depth + 1
  for (let at = $line.depth; at > 0; at--) {
    const block = $line.node(at)
    if (isCell(block) || !linesIn(block, $line.before(at)).every(pos => goes.has(pos))) break
    depth = at
  }
  return depth
}

/** Where a block can stand beside a line, or around what that stands in. */
function placeBeside($line: ResolvedPos, block: PmNode, isBehind: boolean): number | null {
  for (let depth = $line.depth; depth >= 0; depth--) {
    const index = $line.index(depth) + Number(isBehind)
    if (!$line.node(depth).canReplaceWith(index, index, block.type)) continue
    const pos = depth === $line.depth ? $line.pos : $line.before(depth + 1)
    return isBehind ? pos + $line.node(depth).child($line.index(depth)).nodeSize : pos
  }
  return null
}

/** The steps of this user that had moved them then take back this as well. */
export function moveOn(
  left: readonly LeftBehind[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  if (!left.length) return
  const { doc, tr, selection } = view.state
  const places = placesOf(
    left.flatMap(({ line, beside }) => [keyOf(line), keyOf(beside)]),
    binding,
    doc,
  )
  const goes = new Set(left.flatMap(({ line }) => places.get(keyOf(line)) ?? []))
  let caret: number | null = null
  let end = -1
  /** By the moved copy: where it ends, with what stands behind it already. */
  const ends = new Map<number, number>()
  const moved: LeftBehind[] = []
  for (const each of left) {
    const { line, beside, isBehind, isAlone } = each
    const [pos, place] = [line, beside].map(id => places.get(keyOf(id)))
    if (pos === undefined || place === undefined || pos < end) continue
    const $line = doc.resolve(pos)
    const depth = depthOf($line, goes)
    const from = depth > $line.depth ? pos : $line.before(depth)
    const $from = doc.resolve(from)
    const block = $from.nodeAfter!
    const index = $from.index()
    const at = placeBeside(doc.resolve(place), block, isBehind)
    if (at === null || !$from.parent.canReplace(index, index + 1)) continue
    end = from + block.nodeSize
    const isThere =
      isBehind || isAlone ? from === (ends.get(place) ?? place + doc.nodeAt(place)!.nodeSize) : end === place
    if (isThere) {
      ends.set(place, end)
      continue
    }
    moved.push(each)
    tr.delete(tr.mapping.map(from), tr.mapping.map(from) + block.nodeSize)
    const start = tr.mapping.map(at, isBehind ? 1 : -1)
    tr.insert(start, block)
    if (selection.head > from && selection.head < end) caret = start + selection.head - from
    else if (caret !== null) caret = tr.mapping.maps.at(-1)!.map(caret)
  }
  // Where they stood beside their place already, nothing has moved, and no step has taken anything else away.
  if (tr.doc.eq(doc)) return
  if (caret !== null) tr.setSelection(TextSelection.near(tr.doc.resolve(caret)))
  const write = () => send(view, tr.setMeta('uiEvent', MOVED_ON), false)
  followMove(manager, binding.doc, moved, write)
}
