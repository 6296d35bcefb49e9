// Shared letters: the text of a box, or of a table, kept once more beside its record so that what several people write in
// it merges letter by letter. A line ends with "\n", which bears what belongs to the paragraph; marks are attributes. So
// Enter, joining and bullets change one letter and copy nothing. In a table a line is a row, and each cell has an end too.
//
// The record keeps its `text` or the rows of its `table`, which earlier versions of the program read and write. Two fields beside it say to which
// letters it belongs: `letters`, their name, and `sum`, the hash of the text. Where the sum is wrong, an earlier version
// has changed the text, and new letters begin with it.

import * as Y from 'yjs'
import { sameValue } from '../../../../common/bothChanges'
import { isRecord } from '../../../../common/cleaning'
import { matches } from '../../../../common/matches'
import { columnNames } from '../../lib/columns'
import { hashOf, writeCommonAnew } from '../../lib/yjs'
import { cleanRows } from './clean'
import { cleanText } from './cleanText'
import { numberLines, withNumbers } from './lineNumbers'
import { applyHandingOn, applyMoving } from './movedLetters'
import { type KeptLines, type RichText, type SlideTable, type TextMark, textKind } from './records'
import { type LostLine, returnLine } from './returnedLines'
import { emptyText } from './richText'
import { APART, type Attributes, CELL_END, cutRuns, type Run } from './runs'
import { inPlace, noteGrid, withGrid } from './tableGrid'

type Stored = Record<string, unknown>
type SlideMap = Y.Map<unknown>
/** Changes when the same text would give other letters: two versions must not plant them under one number. */
const FORM = 1
/** Earlier versions leave them out. */
const FORM_WITH_BULLETS = 2
const FORM_WITH_ROOM = 3
const BREAK = '\u2028'

// Between a text and its letters

/**
 * The lists that a paragraph stands in, from the outermost: "b" or "o" with its numbering; "+" where an item begins, "*"
 * where a list begins behind another of its kind.
 */
function levelOf(list: RichText, isNewItem: boolean, isNewList: boolean): string {
  const { start = 1, type = null } = list.attrs ?? {}
  const kind = list.type === 'bulletList' ? 'b' : `o${start},${type ?? ''}`
  return `${kind}${isNewList ? '*' : ''}${isNewItem ? '+' : ''}`
}

export function runsOf(text: RichText): Run[] {
  const runs: Run[] = []
  const addBlocks = (blocks: readonly RichText[], levels: readonly string[]) => {
    let outer = levels
    let previous: RichText | undefined
    for (const block of blocks) {
      if (block.type === 'paragraph') {
        for (const { type, text = '', marks = [] } of block.content ?? [])
          runs.push({
            insert: type === 'hardBreak' ? BREAK : text.replaceAll('\n', BREAK),
            attributes: Object.fromEntries(marks.map(mark => [mark.type, mark.attrs ?? true])),
          })
        const { textAlign, dir, bullet, room } = block.attrs ?? {}
        runs.push({
          insert: '\n',
          attributes: {
            lists: outer.join('/'),
            ...(textAlign && { textAlign }),
            ...(dir && { dir }),
            ...(bullet && { bullet }),
            ...(room && { room }),
          },
        })
      } else {
        const follows = previous && levelOf(previous, false, false) === levelOf(block, false, false)
        for (const [i, item] of (block.content ?? []).entries()) {
          addBlocks(item.content ?? [], [...outer, levelOf(block, true, !!follows && i === 0)])
          outer = continued(outer)
        }
      }
      outer = continued(outer)
      previous = block.type === 'paragraph' ? undefined : block
    }
  }
  addBlocks(text.content ?? [], [])
  return runs
}

/** A deleted line comes back where it stood, and `write` brings the text to what it is to be. */
export const bringLine = (letters: Y.Text, gone: LostLine, write: () => void): void =>
  returnLine(letters.doc!, gone, () => {
    bodies.delete(letters)
    write()
  })

export const withBreaks = (letters: string) => letters.replaceAll(BREAK, '\n')

type Rows = readonly (readonly string[])[]

const cellLetters = (cell: string) => cell.replaceAll(CELL_END, ' ').replaceAll('\n', BREAK) + CELL_END
export const tableLetters = (rows: Rows) => rows.map(row => `${row.map(cellLetters).join('')}\n`).join('')

export function rowsFrom(letters: string): string[][] {
  const rows = letters.split('\n')
  if (!rows.at(-1)) rows.pop()
  return rows.map(row => {
    const cells = withBreaks(row).split(CELL_END)
    return cells.at(-1) ? cells : cells.slice(0, -1)
  })
}

/** How many letters stand before a cell. */
export const lettersBeforeCell = (rows: Rows, row: number, col: number): number =>
  tableLetters(rows.slice(0, row)).length + (rows[row] ?? []).slice(0, col).map(cellLetters).join('').length

/** The cell that a letter stands in, and how many of its own stand before it. */
export function cellAtLetter(rows: Rows, index: number): { row: number; col: number; at: number } {
  const before = tableLetters(rows).slice(0, index).split('\n')
  const cells = before.at(-1)!.split(CELL_END)
  return { row: before.length - 1, col: cells.length - 1, at: cells.at(-1)!.length }
}

/** The notes of a slide are plain. */
function runsFor(body: unknown): Run[] {
  if (!Array.isArray(body) && typeof body !== 'string') return runsOf(cleanText(body ?? {})!)
  const insert = typeof body === 'string' ? body : tableLetters(cleanRows(body) ?? [])
  return insert ? [{ insert }] : []
}

/** The next paragraph stands in the same items. */
const continued = (levels: readonly string[]) => levels.map(level => level.replace(/[+*]/g, ''))

function listOf(kind: string): RichText {
  if (kind === 'b') return { type: 'bulletList', content: [] }
  const [start, type] = kind.slice(1).split(',')
  return {
    type: 'orderedList',
    attrs: { ...(start !== '1' && { start: Number(start) }), ...(type && { type }) },
    content: [],
  }
}

const markOf = ([type, attrs]: [string, unknown]): TextMark => (isRecord(attrs) ? { type, attrs } : { type })

export function textFrom(runs: readonly Run[]): RichText {
  const root: RichText = { type: 'doc', content: [] }
  let open: { kind: string; list: RichText }[] = []
  let line: RichText[] = []
  const endLine = ({ lists, textAlign, dir, bullet, room }: Attributes) => {
    let parent = root
    const levels = typeof lists === 'string' && lists ? lists.split('/') : []
    for (const [i, level] of levels.entries()) {
      const kind = level.replace(/[+*]/g, '')
      if (open[i]?.kind !== kind || level.includes('*')) {
        open = [...open.slice(0, i), { kind, list: listOf(kind) }]
        parent.content!.push(open[i].list)
      }
      const items = open[i].list.content!
      if (level.includes('+') || !items.length) {
        items.push({ type: 'listItem', content: [] })
        open = open.slice(0, i + 1)
      }
      parent = items.at(-1)!
    }
    open = open.slice(0, levels.length)
    parent.content!.push({ type: 'paragraph', attrs: { textAlign, dir, bullet, room }, content: line })
    line = []
  }
  for (const { insert, attributes = {} } of runs) {
    if (typeof insert !== 'string') continue
    for (const part of insert.split(/([\n\u2028])/)) {
      const marks = Object.entries(attributes).map(markOf)
      if (part === '\n') endLine(attributes)
      else if (part === BREAK) line.push({ type: 'hardBreak', marks })
      else if (part) {
        const last = line.at(-1)
        // Looks that were taken away part letters that are alike by now.
        if (last?.type === 'text' && JSON.stringify(last.marks) === JSON.stringify(marks)) last.text += part
        else line.push({ type: 'text', text: part, marks })
      }
    }
  }
  if (line.length) endLine({})
  return cleanText(root)!
}

// Where they are kept

const names = new WeakMap<object, string>()
const bodies = new WeakMap<Y.Text, unknown>()
const watched = new WeakSet<Y.Text>()
/** `named`: by so many names of rows and columns. */
const joined = new WeakMap<object, { whole: Stored; named: number }>()

function formOf(text: unknown): number {
  const written = JSON.stringify(text ?? null)
  if (written.includes('"room":')) return FORM_WITH_ROOM
  return written.includes('"bullet":') ? FORM_WITH_BULLETS : FORM
}
const sumOf = (text: unknown) => hashOf(JSON.stringify(text ?? null)).toString(36)
const holdsText = (stored: unknown): stored is Stored =>
  isRecord(stored) && (textKind(stored as never) || (stored.kind === 'table' && isRecord(stored.table)))

/** What the letters hold: the text of a box, or the rows of a table. */
export const bodyOf = ({ kind, text, table }: Stored): unknown =>
  kind === 'table' ? (table as Stored | undefined)?.rows : text

const withBody = (stored: Stored, body: unknown): Stored =>
  stored.kind === 'table'
    ? { ...stored, table: { ...(stored.table as Stored), rows: body } }
    : { ...stored, text: body }

/** The name of the letters that belong to a record, whether there are any yet or not. */
function nameFor(stored: Stored): string {
  let name = names.get(stored)
  if (!name) {
    const { letters, sum } = stored
    const text = bodyOf(stored)
    const own = sumOf(text)
    name =
      sum === own && typeof letters === 'string' ? letters : sumOf([formOf(text), text ?? null, sum ?? null])
    names.set(stored, name)
  }
  return name
}

const lettersKey = (id: string, stored: Stored) => `letters:${id}:${nameFor(stored)}`

export function lettersOf(map: SlideMap | null, id: string, stored: unknown): Y.Text | null {
  const letters = holdsText(stored) ? map?.get(lettersKey(id, stored)) : null
  return letters instanceof Y.Text ? letters : null
}

function readLetters(letters: Y.Text, isTable: boolean): unknown {
  if (!watched.has(letters)) {
    watched.add(letters)
    letters.observe(() => bodies.delete(letters))
  }
  let body = bodies.get(letters)
  if (!body) {
    body = isTable ? rowsFrom(letters.toString()) : textFrom(letters.toDelta())
    bodies.set(letters, body)
  }
  return body
}

const isBlank = (body: unknown) => JSON.stringify(body) === JSON.stringify(emptyText())

/** The record with the text that its letters give: the same object until one of the two changes. */
export function withLetters(map: SlideMap | null, id: string, stored: unknown): unknown {
  const letters = lettersOf(map, id, stored)
  if (!letters || !holdsText(stored)) return stored
  const body = readLetters(letters, stored.kind === 'table')
  // Undo leaves the letters of a box that had no text, as empty as they were begun.
  if (!bodyOf(stored) && letters.length === 1 && isBlank(body)) return stored
  const isTable = stored.kind === 'table'
  const named = isTable ? columnNames(letters.doc!).size : 0
  const known = joined.get(stored)
  const isCurrent = known && bodyOf(known.whole) === body
  if (isCurrent && known.named === named) return known.whole
  let whole = withBody(stored, body)
  if (isTable) whole.table = inPlace(whole.table as SlideTable, letters)
  if (isCurrent && sameValue(known.whole, whole)) whole = known.whole
  joined.set(stored, { whole, named })
  return whole
}

/** The record as it is stored: it says to which letters its text belongs. */
export function sealed(map: SlideMap, id: string, before: unknown, el: Stored): Stored {
  const letters = lettersOf(map, id, before)
  if (!letters) return el
  const table = el.kind === 'table' && {
    table: withGrid(el.table as SlideTable, letters, (before as Stored).table as SlideTable),
  }
  return { ...el, ...table, letters: nameFor(before as Stored), sum: sumOf(bodyOf(el)) }
}

export function dropLetters(map: SlideMap, id: string): void {
  for (const key of [...map.keys()]) if (key.startsWith(`letters:${id}:`)) map.delete(key)
}

// Writing

function plant(map: SlideMap, id: string, stored: Stored): Y.Text {
  const key = lettersKey(id, stored)
  const write = () => {
    const letters = new Y.Text()
    map.set(key, letters)
    letters.applyDelta(runsFor(bodyOf(stored)))
  }
  // Two slides can hold the same element under one id: a duplicate has the texts of the other.
  const slide = map._item?.parentSub
  // One that was cut and pasted begins its letters anew.
  const before = map._item?.left ? `${map._item.id.client} ${map._item.id.clock} ` : ''
  writeCommonAnew(map.doc!, `${before}${slide} ${key}`, write)
  return map.get(key) as Y.Text
}

const splitsPair = (text: string, at: number) =>
  /^[\ud800-\udbff][\udc00-\udfff]/.test(text.slice(Math.max(0, at - 1), at + 1))
const splitsWord = (text: string, at: number) =>
  splitsPair(text, at) || (at > 0 && /^[\p{L}\p{M}\p{N}]{2}/u.test(text.slice(at - 1, at + 1)))

/** Who changed a text: a key, with the letters and line ends that stand before its caret; or a command. */
export type TextChange = { caret?: number } | 'command'

/**
 * What differs, as little as possible: the letters that both texts begin and end with stay. Among equal letters the caret
 * decides, for behind it nothing has changed. A command leaves no parts of words, or undoing an earlier one would tear them.
 */
export function difference(before: string, after: string, by: TextChange): { head: number; tail: number } {
  const most = Math.min(before.length, after.length)
  const behindCaret = by === 'command' || by.caret === undefined ? -1 : after.length - by.caret
  const isTyped =
    behindCaret >= 0 && behindCaret <= most && before.endsWith(after.slice(-behindCaret || Infinity))
  let tail = isTyped ? behindCaret : 0
  let head = 0
  while (head < most - tail && before[head] === after[head]) head++
  if (!isTyped) while (tail < most - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  const isTorn = by === 'command' ? splitsWord : splitsPair
  while (isTorn(before, head) || isTorn(after, head)) head--
  while (isTorn(before, before.length - tail) || isTorn(after, after.length - tail)) tail--
  return { head, tail }
}

/** Behind the letters that came or went, where a caret belongs after undo. */
export const endOfChange = (before: string, after: string): number =>
  after.length - difference(before, after, {}).tail

/** What all the lists have alike at their start and at their end stays; whole items go and come between. */
function aligned(lists: string[][][]): [string, string][] {
  const shortest = Math.min(...lists.flat().map(({ length }) => length))
  const isSame = (at: number) => lists.every(([old, now]) => old.at(at) === now.at(at))
  let head = 0
  while (head < shortest && isSame(head)) head++
  let tail = 0
  while (tail < shortest - head && isSame(-1 - tail)) tail++
  const parts = (list: string[]) => {
    const end = list.length - tail
    return [list.slice(0, head), list.slice(head, end), list.slice(end)].map(part => part.join(''))
  }
  return lists.flatMap(([old, now]) => {
    const after = parts(now)
    return parts(old).map((part, i): [string, string] => [part, after[i]])
  })
}

const cellsOf = (row: string) =>
  row.split(CELL_END).map((cell, i, all) => (i < all.length - 1 ? cell + CELL_END : cell))

/** Lines that change their order, or others of the same text, are not written anew. */
function linesOf(before: string, after: string): [string, string][] {
  const { head, tail } = difference(before, after, {})
  const isInLine = [before, after].some(text => !text.slice(head, text.length - tail).includes('\n'))
  if (isInLine) return [[before, after]]
  const [old, now] = [before, after].map(text => text.split(/(?<=\n)/))
  const parts: [string, string][] = []
  let [a, b] = [0, 0]
  for (const [i, j] of [...matches(old, now), [old.length, now.length]]) {
    parts.push([old.slice(a, i).join(''), now.slice(b, j).join('')])
    if (i < old.length) parts.push([old[i], now[j]])
    ;[a, b] = [i + 1, j + 1]
  }
  return parts
}

/** What stays, beside what it was; all else by itself. */
function paired(old: readonly string[], now: readonly string[], places: readonly number[]) {
  const pairs: [string, string][] = []
  let next = 0
  const goOnTo = (place: number) => {
    for (; next < place; next++) pairs.push([old[next] ?? '', ''])
  }
  for (const [i, place] of places.entries()) {
    if (place >= 0) goOnTo(place)
    pairs.push([(place >= 0 && old[next++]) || '', now[i]])
  }
  goOnTo(old.length)
  return pairs
}

/** A command changes single cells of a table, or whole rows or columns: the others' letters in all else stay. */
function partsOf(before: string, after: string, isTable: boolean, lines?: KeptLines): [string, string][] {
  if (!isTable) return linesOf(before, after)
  const [old, now] = [before, after].map(letters => letters.split(/(?<=\n)/))
  if (lines)
    return paired(old, now, lines.rows).flatMap(([one, other]) => {
      if (!one || !other) return [[one, other]]
      const [cells, others] = [one, other].map(row => cellsOf(row).slice(0, -1))
      return [...paired(cells, others, lines.cols), ['\n', '\n']]
    })
  if (old.length !== now.length) return aligned([[old, now]])
  const rows = old.map((row, i) => [cellsOf(row), cellsOf(now[i])])
  if (rows.some(([one, other]) => one.length !== other.length)) return aligned(rows)
  return rows.flatMap(([one, other]) => one.map((cell, i): [string, string] => [cell, other[i]]))
}

/**
 * The attributes to set so that `before` becomes `after`. At a line's end, what is gone becomes an empty text: Yjs lets the
 * next letter pass over the end of an attribute, and two who write there would get between each other's.
 */
function changedAttributes(
  before: Attributes = {},
  after: Attributes = {},
  isEnd: boolean,
): Attributes | null {
  const changes: Attributes = {}
  for (const key of new Set([...Object.keys(before), ...Object.keys(after)]))
    if (key !== APART && JSON.stringify(before[key] || null) !== JSON.stringify(after[key] || null))
      changes[key] = after[key] ?? (isEnd ? '' : null)
  return Object.keys(changes).length ? changes : null
}

function reformat(letters: Y.Text, runs: readonly Run[]): void {
  const steps: { retain: number; attributes?: Attributes }[] = []
  let at = 0
  for (const { insert, attributes } of letters.toDelta() as Run[]) {
    for (const wanted of cutRuns(runs, at, at + insert.length)) {
      const changes = changedAttributes(attributes, wanted.attributes, wanted.insert === '\n')
      steps.push({ retain: wanted.insert.length, ...(changes && { attributes: changes }) })
    }
    at += insert.length
  }
  if (steps.some(({ attributes }) => attributes)) letters.applyDelta(steps)
}

/** From now on its lines are known by their numbers. */
export function writeNumbers(map: SlideMap, id: string, stored: unknown): void {
  if (holdsText(stored) && stored.kind !== 'table')
    numberLines(lettersOf(map, id, stored) ?? plant(map, id, stored))
}

/** Brings the letters of an element to `body`. */
export function writeLetters(
  map: SlideMap,
  id: string,
  stored: unknown,
  body: unknown,
  by: TextChange,
  lines?: KeptLines,
): void {
  if (!holdsText(stored)) return
  const letters = lettersOf(map, id, stored) ?? plant(map, id, stored)
  noteGrid(stored.table, letters)
  const runs = withNumbers(runsFor(body), letters)
  const before = letters.toString()
  const after = runs.map(({ insert }) => insert).join('')
  if (before !== after) {
    let at = 0
    const parts = partsOf(before, after, Array.isArray(body) && by === 'command', lines)
    const steps = parts.flatMap(([old, now]) => {
      const { head, tail } = difference(old, now, parts.length > 1 ? 'command' : by)
      const removed = old.length - tail - head
      const added = cutRuns(runs, at + head, at + now.length - tail)
      at += now.length
      return [
        ...(head ? [{ retain: head }] : []),
        ...(removed ? [{ delete: removed }] : []),
        ...added,
        ...(tail ? [{ retain: tail }] : []),
      ]
    })
    if (Array.isArray(body)) {
      const old = rowsFrom(before)
      const handedOn = lines?.handedOn?.map(({ row, col }) => ({
        from: lettersBeforeCell(old, row, col),
        to: lettersBeforeCell(body, row, col),
        length: cellLetters(old[row]?.[col] ?? '').length,
      }))
      applyHandingOn(letters, steps, handedOn)
    } else applyMoving(letters, steps)
  }
  reformat(letters, runs)
  bodies.delete(letters)
}

// The notes of a slide, which are no element: what says to which letters they belong stands in a record of its own. Undo
// takes back the letters alone, so both records are written outside it.

/** In place of an element's id. */
export const NOTES = ''
const NOTES_FIELD = 'notes'
const NOTES_RECORD = 'notesOf'

const noted = new WeakMap<SlideMap, Stored>()

function notesIn(map: SlideMap): Stored {
  const [text = '', of] = [map.get(NOTES_FIELD), map.get(NOTES_RECORD)]
  const known = noted.get(map)
  if (known && known.text === text && known.of === of) return known
  const record = { ...(of as object), kind: 'text', text, of }
  noted.set(map, record)
  return record
}

export const notesLetters = (map: SlideMap | null): Y.Text | null =>
  map && lettersOf(map, NOTES, notesIn(map))

export const readNotes = (map: SlideMap): unknown => notesLetters(map)?.toString() ?? map.get(NOTES_FIELD)

export const writeNotes = (map: SlideMap, text: string, by: TextChange): void =>
  writeLetters(map, NOTES, notesIn(map), text, by)

export function storeNotes(map: SlideMap): void {
  const before = notesIn(map)
  const text = notesLetters(map)?.toString()
  if (text === undefined) return
  map.set(NOTES_FIELD, text) // also an empty one: a deletion gives way to what another writes at once, its sum may not
  map.set(NOTES_RECORD, { letters: nameFor(before), sum: sumOf(text) })
}
