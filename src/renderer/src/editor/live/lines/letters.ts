// The letters of the lines that a delivery changed, those that stood here and those that stand now, in one order.
import type { Node as PmNode, Schema } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { holderOf } from '../../undo/copies'
import type { Unseen } from './seen'

/** A letter, an object, or the start of a line. */
export interface Letter {
  /** `LINE` for the start of a line, `BLOCK` for an object between lines. */
  char: string
  id: Y.ID
  /** Its place in the editor's document before and after the delivery; -1 where it is in neither. */
  before: number
  after: number
  /** It belongs beside the letters that it stood beside: whoever made the change did not know it, or left it alone. */
  follows: boolean
  /** A copy of it counts, and it goes. */
  givesWay?: boolean
  /** It had only strayed into its line, and its writer has put it where it belongs. */
  strayed?: boolean
}

// Longer than any letter: code has line breaks among its own.
export const LINE = 'line'
export const BLOCK = 'block'
export const OBJECT = '\ufffc'
/** Of a change of more than this, only the lines are read in which somebody else was at work meanwhile. */
const MOST = 100_000

/** The top-level block that holds an item. */
export function blockOf(item: Y.Item, fragment: Y.XmlFragment): Y.Item | null {
  let block: Y.Item | null = item
  while (block && (block.parent as unknown) !== fragment) block = holderOf(block)
  return block
}

export function changedBlocks(change: Y.Transaction, fragment: Y.XmlFragment): Set<Y.Item> {
  const blocks = new Set<Y.Item>()
  const note = (item: Y.Item | null) => {
    const block = item && blockOf(item, fragment)
    if (block) blocks.add(block)
  }
  // Alignment and the like, which may change everywhere at once, leave the letters of a block alone.
  for (const [type, keys] of change.changed)
    if ((type as unknown) !== fragment && keys.has(null)) note(type._item)
  const { store } = change.doc
  for (const [client, end] of change.afterState) {
    const start = change.beforeState.get(client) ?? 0
    if (end === start) continue
    const structs = store.clients.get(client)!
    for (let i = structs.length - 1; i >= 0 && structs[i].id.clock >= start; i--) {
      const item = structs[i]
      if (item instanceof Y.Item && item.parent === fragment) blocks.add(item)
    }
  }
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    if (item instanceof Y.Item && item.parent === fragment) blocks.add(item)
  })
  return blocks
}

/**
 * Of a row of blocks the changed ones, and those that stand beside one, up to a line that was known: nothing that is looked
 * for beside a changed letter is farther away. `alsoBetween` is asked only where blocks would be passed over.
 */
function blocksToRead(
  row: readonly Y.Item[],
  changed: ReadonlySet<Y.Item>,
  isKnownLine: (item: Y.Item) => boolean,
  alsoBetween: () => Iterable<Y.Item | null>,
): ReadonlySet<Y.Item> {
  const withNeighbours = (blocks: ReadonlySet<Y.Item | null>) => {
    const found = new Set<Y.Item>()
    for (const items of [row, row.toReversed()]) {
      let isBeside = false
      for (const item of items) {
        const isAsked = blocks.has(item)
        if (isAsked || isBeside) found.add(item)
        isBeside = isAsked || (isBeside && !isKnownLine(item))
      }
    }
    return found
  }
  const found = withNeighbours(changed)
  return found.size < row.length ? withNeighbours(new Set([...changed, ...alsoBetween()])) : found
}

/** What else is to be read. */
interface Also {
  /** Letters whose blocks are read wherever they stand. */
  near?: readonly Y.ID[]
  /** Such as are read only between the changed blocks: where letters live on that were deleted, all or those that are asked for. */
  heirs?: (isAsked?: (item: Y.Item) => boolean) => readonly Y.ID[]
  carets?: readonly number[]
}

/**
 * The changed blocks and their neighbours between the first and the last of them, in the order of the shared document. Places,
 * as of the carets, are counted in `editorDoc`.
 */
export function readLetters(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  editorDoc: PmNode,
  isUnseen: Unseen['isUnseen'],
  { near = [], heirs = () => [], carets = [] }: Also = {},
): Letter[] {
  const { nodes } = editorDoc.type.schema
  const isNew = ({ id }: Y.Item) => id.clock >= (change.beforeState.get(id.client) ?? 0)
  const stoodHere = (item: Y.Item) =>
    !isNew(item) && (!item.deleted || Y.isDeleted(change.deleteSet, item.id))
  const itemAt = (id: Y.ID) => Y.getItem(change.doc.store, id) as Y.Item
  const blockAt = (id: Y.ID) => blockOf(itemAt(id), fragment)
  const blocks = changedBlocks(change, fragment)
  for (const block of near.map(blockAt)) if (block) blocks.add(block)
  const letters: Letter[] = []
  let before = 0
  let after = 0
  /** Of what is passed over only the size counts. */
  let isPassedOver = false
  /** In place of whole blocks, each line is asked for. */
  let onLine: ((line: Y.Item) => boolean) | null = null

  const add = (item: Y.Item, chars: string | string[], stood: boolean, stands: boolean) => {
    if (isPassedOver) {
      before += stood ? chars.length : 0
      after += stands ? chars.length : 0
      return
    }
    for (let i = 0; i < chars.length; i++) {
      const id = Y.createID(item.id.client, item.id.clock + i)
      letters.push({
        char: chars[i],
        id,
        before: stood ? before++ : -1,
        after: stands ? after++ : -1,
        follows: stood && isUnseen(id, item),
      })
    }
  }
  const readAll = (type: Y.AbstractType<any>) => {
    for (let item = type._start; item; item = item.right) read(item)
  }
  const read = (item: Y.Item): void => {
    const stands = !item.deleted
    const stood = stoodHere(item)
    if (!stands && !stood) return
    const type = item.content instanceof Y.ContentType ? item.content.type : null
    const node = type instanceof Y.XmlElement ? nodes[type.nodeName] : null
    if (item.content instanceof Y.ContentString) add(item, item.content.str, stood, stands)
    else if (type instanceof Y.XmlText) readAll(type)
    else if (node?.isLeaf) add(item, [node.isBlock ? BLOCK : OBJECT], stood, stands)
    if (!type || !node || node.isLeaf) return
    if (node.isTextblock && onLine) isPassedOver = !onLine(item)
    if (node.isTextblock) add(item, [LINE], stood, stands)
    else {
      before += Number(stood)
      after += Number(stands)
    }
    readAll(type)
    before += Number(stood)
    after += Number(stands)
  }

  const isKnownLine = (item: Y.Item) => {
    const type = !item.deleted && item.content instanceof Y.ContentType ? item.content.type : null
    return type instanceof Y.XmlElement && !!nodes[type.nodeName]?.isTextblock && !isUnseen(item.id, item)
  }
  const row: Y.Item[] = []
  let index = 0
  let left = blocks.size
  /** Behind the last of them there may be lines that the sender did not know. */
  const isBegun = (item: Y.Item) => item.deleted || isUnseen(item.id, item)
  for (let item = fragment._start; item && (left || isBegun(item)); item = item.right) {
    const isChanged = blocks.has(item)
    if (isChanged) left--
    // One that came and went meanwhile stood here at no time.
    if (row.length || (isChanged && (!item.deleted || stoodHere(item)))) row.push(item)
    else if (!item.deleted && !isChanged) before += editorDoc.child(index++).nodeSize
  }
  const start = before
  after = start
  const toRead = blocksToRead(row, blocks, isKnownLine, () => heirs().map(blockAt))
  for (const item of row) {
    isPassedOver = !toRead.has(item)
    read(item)
    if (letters.length > MOST) break
  }
  if (letters.length <= MOST) return letters

  const readLines = (isRead: (line: Y.Item) => boolean) => {
    letters.length = 0
    before = after = start
    onLine = isRead
    for (const item of row) read(item)
  }
  const lineOf = (item: Y.Item): Y.Item => {
    let line: Y.Item | null = item
    while (line && !isLine(line)) line = holderOf(line)
    return line ?? item
  }
  const isLine = ({ content }: Y.Item) =>
    content instanceof Y.ContentType &&
    content.type instanceof Y.XmlElement &&
    !!nodes[content.type.nodeName]?.isTextblock
  const lines: Y.Item[] = []
  let place = start
  const inWork = new Set(near.map(id => lineOf(itemAt(id))))
  const noteCarets = () => {
    if (carets.some(caret => caret >= place && caret < before)) inWork.add(lines.at(-1)!)
  }
  const isMet = (item: Y.Item) => stoodHere(item) && (isUnseen(item.id, item) || isUnseen(item.lastId, item))
  readLines(line => {
    if (lines.length) noteCarets()
    place = before
    lines.push(line)
    if (holds(line, isMet)) inWork.add(line)
    return false
  })
  if (lines.length) noteCarets()
  if (!inWork.size) return []
  for (const id of heirs(item => inWork.has(lineOf(item)))) inWork.add(lineOf(itemAt(id)))
  const wanted = new Set(lines.filter((_, i) => [-1, 0, 1].some(step => inWork.has(lines[i + step]))))
  readLines(line => wanted.has(line))
  return letters
}

/** Whether an item is such as is looked for, or has one in it. */
function holds(item: Y.Item, isWanted: (item: Y.Item) => boolean): boolean {
  if (isWanted(item)) return true
  if (!(item.content instanceof Y.ContentType)) return false
  for (let child = item.content.type._start; child; child = child.right)
    if (holds(child, isWanted)) return true
  return false
}

/** The lines of an element as it stands, with their letters. */
export function lettersIn(type: Y.AbstractType<any>, { nodes }: Schema): Pick<Letter, 'char' | 'id'>[] {
  const letters: Pick<Letter, 'char' | 'id'>[] = []
  const read = ({ _start }: Y.AbstractType<any>) => {
    for (let item = _start; item; item = item.right) {
      if (item.deleted) continue
      const { id, content } = item
      if (content instanceof Y.ContentString)
        for (const [i, char] of content.str.split('').entries())
          letters.push({ char, id: Y.createID(id.client, id.clock + i) })
      if (!(content instanceof Y.ContentType)) continue
      const node = content.type instanceof Y.XmlElement ? nodes[content.type.nodeName] : null
      if (node?.isLeaf) {
        if (node.isInline) letters.push({ char: OBJECT, id })
      } else {
        if (node?.isTextblock) letters.push({ char: LINE, id })
        read(content.type)
      }
    }
  }
  read(type)
  return letters
}

/** The editor may hold what is not shared yet, such as cells that fill up a row of another device. */
export function fits(letters: readonly Letter[], doc: PmNode, when: 'before' | 'after' = 'before'): boolean {
  let left = 0 // letters that the line still has to have
  for (const letter of letters) {
    const place = letter[when]
    if (place < 0 || letter.char === BLOCK) continue
    const line = letter.char === LINE && place < doc.content.size ? doc.nodeAt(place) : null
    if (letter.char === LINE ? left || !line?.isTextblock : !left) return false
    left = line ? line.content.size : left - 1
  }
  return !left
}

/** Where a line with these letters begins, from a place on; empty ones before it are passed over. */
function lineFrom(doc: PmNode, from: number, words: string): number | null {
  let found: number | null = null
  let isOver = false
  doc.nodesBetween(Math.min(from, doc.content.size), doc.content.size, (node, pos) => {
    if (isOver || !node.isTextblock || pos < from) return !isOver
    isOver = node.content.size > 0 || !words
    if (node.textBetween(0, node.content.size, '', OBJECT) === words) found = pos
    return false
  })
  return found
}

/**
 * Counts the places of the letters in the editor's document, which may hold more than is shared: cells that fill up a row of
 * another device. False where the letters do not stand there.
 */
export function placeIn(doc: PmNode, letters: readonly Letter[], when: 'before' | 'after'): boolean {
  if (fits(letters, doc, when)) return true
  const lines: Letter[][] = []
  for (const letter of letters) {
    if (letter[when] < 0 || letter.char === BLOCK) continue
    if (letter.char === LINE) lines.push([letter])
    else if (lines.length) lines.at(-1)!.push(letter)
    else return false
  }
  const shifts: number[] = []
  for (const [start, ...own] of lines) {
    const from = start[when] + (shifts.at(-1) ?? 0)
    const pos = lineFrom(doc, from, own.map(({ char }) => char).join(''))
    if (pos === null) return false
    shifts.push(pos - start[when])
  }
  for (const [i, line] of lines.entries()) for (const letter of line) letter[when] += shifts[i]
  return true
}
