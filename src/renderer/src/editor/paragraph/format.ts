// Commands and keys of paragraph formatting: indents, list styles, alignment and breaks.
import {
  type Command,
  type CommandProps,
  type Editor,
  Extension,
  commands as frameworkCommands,
  getSplittedAttributes,
  isActive,
} from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection, Selection, SelectionRange, TextSelection, type Transaction } from '@tiptap/pm/state'
import { CellSelection, TableMap } from '@tiptap/pm/tables'
import { noteBegun } from '../../lib/listItems'
import {
  highlighted,
  onHighlighted,
  type PlacedParagraph,
  paragraphsBeside,
  selectedParagraphs,
  wholeParagraphs,
} from '../../lib/selectedParagraphs'
import { deleteSelected } from '../input/deletion'
import { insertTyped } from '../input/insertTyped'
import { isFurtherLine } from '../input/listSeams'
import { clearOwn, shareOwn } from '../input/parted'
import { layoutOf } from '../references/context'
import type { NodeJson } from '../schema'
import { type EmptyLook, typedLookOf } from '../schema/emptyLook'
import { NEVER_BARE } from '../schema/numberForm'
import { isRunningText } from '../schema/paragraphs'
import { holdsLetters, isSide, ownSide, type Side } from '../schema/sides'
import {
  beginClause,
  isBeforeText,
  isClause,
  joinClauses,
  kindOfLevel,
  leaveNumbers,
  lookOf,
  turnedInto,
  withoutNumber,
  withoutRoom,
} from '../styles'
import { countDown, listsOfColumns } from './columnNumbers'
import { sideOfLine } from './direction'
import { becomeItems, belongsToItems, countPastGap, isEmptyLine } from './itemRows'
import { breakInside } from './pageBreak'
import { lettersOf } from './paragraphView'
import { turnTable } from './tableSide'

/** Five inches, in px. */
export const MAX_INDENT = 480
/** Half an inch, in px. */
export const INDENT_STEP = 48

export type ListName = 'bulletList' | 'orderedList'

type AlignOf = (paragraph: PmNode) => string | undefined

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    paragraphFormat: {
      /**
       * Sets attributes of every paragraph and heading that the selection touches; null clears one. The lists around them
       * and tables that are selected whole run the same way. Lines that turn are aligned as in a mirror; `styleAlign` is
       * how those without an alignment have it from their style.
       */
      setBlockAttr: (attributes: Record<string, unknown>, styleAlign?: AlignOf) => ReturnType
      /** Of the innermost list, or for all levels together. */
      setListStyle: (list: ListName, listStyle: string | null, allLevels?: boolean) => ReturnType
      /** By so many px, from 0 to `MAX_INDENT`; items of lists have their levels instead. Paragraphs without an indent start from that of their style. */
      changeIndent: (delta: number, styleIndent?: (paragraph: PmNode) => number) => ReturnType
      /** Two leave an empty page between them. False in a text box, which stands on one page. */
      insertPageBreak: (count?: number) => ReturnType
      insertTableOfContents: () => ReturnType
    }
  }
}

const isParagraph = (node: PmNode) => node.type.name === 'paragraph' || node.type.name === 'heading'

const MIRRORED: Record<string, string> = { left: 'right', right: 'left' }
const STARTS: Record<Side, string> = { rtl: 'right', ltr: 'left' }

/** From the empty last item of a list, Enter leads on: to the empty line that every list at the text's end has under it. */
function leadsToLastLine({ empty, $from }: Selection): boolean {
  if (!empty || $from.depth !== 3) return false
  const text = $from.doc
  const isLastItem = $from.indexAfter(1) === $from.node(1).childCount
  const isEmptyItem = !$from.parent.childCount && $from.node(2).childCount === 1
  const isLastList = $from.index(0) === text.childCount - 2
  return isLastItem && isEmptyItem && isLastList && text.lastChild!.eq($from.parent.type.create())
}

function goToLastLine({ tr, commands }: CommandProps): boolean {
  const isLifted = commands.liftEmptyBlock()
  const { size } = tr.doc.content
  if (isLifted) tr.delete(size - tr.doc.lastChild!.nodeSize, size)
  return isLifted
}

/** Where the framework would make one more item, and put what follows in this one under it. Null elsewhere. */
function enterInItem({ tr: { doc, selection }, commands }: CommandProps): boolean | null {
  const { $from } = selection
  if ($from.depth < 2 || !isAnyItem($from.node(-1))) return null
  const isEmpty = !$from.parent.content.size
  const isLast = $from.indexAfter(-1) === $from.node(-1).childCount
  if (isFurtherLine(doc.resolve($from.before()))) return isEmpty && isLast ? null : commands.splitBlock()
  const isBetween =
    $from.depth > 3 && isAnyItem($from.node(-3)) && $from.indexAfter(-2) < $from.node(-2).childCount
  return isEmpty && (!isLast || isBetween) ? commands.changeItemLevel(-1) : null
}

/** The innermost list around each selected paragraph, as an outer one keeps its own numbers; or the outermost. */
function listsAround({ doc, selection }: Transaction, list: ListName, outermost: boolean): Set<number> {
  const lists = new Set<number>()
  for (const { pos } of selectedParagraphs(selection)) {
    const $pos = doc.resolve(pos)
    const depths = Array.from({ length: $pos.depth }, (_, i) => $pos.depth - i)
    const around = depths.filter(depth => $pos.node(depth).type.name === list)
    const depth = outermost ? around.at(-1) : around[0]
    if (depth) lists.add($pos.before(depth))
  }
  return lists
}

/** The lists whose items the selection touches. */
function listsOfItems({ doc, selection }: Transaction): Set<number> {
  const lists = new Set<number>()
  for (const { pos } of selectedParagraphs(selection)) {
    const $pos = doc.resolve(pos)
    if (/Item$/.test($pos.parent.type.name)) lists.add($pos.before($pos.depth - 1))
  }
  return lists
}

/** The same with all their levels: those around them too. */
function wholeListsOf(tr: Transaction): Set<number> {
  const outermost = (pos: number): number => {
    const $pos = tr.doc.resolve(pos)
    return isAnyItem($pos.parent) ? outermost($pos.before(-1)) : pos
  }
  return new Set([...listsOfItems(tr)].map(outermost))
}

/**
 * The items beside the turned ones: words in two scripts stand in the order of the side too. Those in one script are read the same
 * way on either side, and go by their letters, so that their signs stay where they belong.
 */
function sideInList(line: PmNode, dir: string): string {
  const letters = lettersOf(line)
  return isSide(dir) && holdsLetters(letters, dir) && ownSide(null, letters) !== dir ? dir : 'auto'
}

function turnList(tr: Transaction, pos: number, dir: string): void {
  tr.setNodeAttribute(pos, 'dir', dir)
  const turned = new Set(selectedParagraphs(tr.selection).map(({ pos }) => pos))
  tr.doc.nodeAt(pos)!.forEach((item, start) => {
    item.forEach((line, offset) => {
      const at = pos + start + offset + 2
      if (isAnyList(line)) turnList(tr, at, dir)
      if (!isParagraph(line) || turned.has(at) || line.attrs.dir === dir) return
      const side = sideInList(line, dir)
      if (side !== line.attrs.dir) tr.setNodeAttribute(at, 'dir', side)
    })
  })
}

function wholeTables({ doc, selection }: Transaction): number[] {
  if (selection instanceof CellSelection) {
    const isWhole = selection.isRowSelection() && selection.isColSelection()
    return isWhole ? [selection.$anchorCell.before(-1)] : []
  }
  const { from, to } = selection
  const tables: number[] = []
  doc.nodesBetween(from, to, ({ type, nodeSize }, pos) => {
    if (type.spec.tableRole === 'table' && from <= pos && pos + nodeSize <= to) tables.push(pos)
  })
  return tables
}

/** Lists made of paragraphs that were given a side have it too. */
export function followItems({ tr }: { tr: Transaction }): boolean {
  for (const pos of listsOfItems(tr)) {
    const list = tr.doc.nodeAt(pos)!
    const sides = new Set(list.children.map(item => item.firstChild?.attrs.dir))
    const [side] = sides
    if (sides.size === 1 && list.attrs.dir === 'auto' && isSide(side)) tr.setNodeAttribute(pos, 'dir', side)
  }
  return true
}

/** Lists within one whose levels are numbered together have no numbers of their own. */
function numberTogether(tr: Transaction, pos: number, list: ListName): void {
  tr.doc.nodeAt(pos)?.descendants((node, offset) => {
    if (node.type.name === list && node.attrs.listStyle)
      tr.setNodeAttribute(pos + 1 + offset, 'listStyle', null)
    if (node.attrs.bareFrom != null) tr.setNodeAttribute(pos + 1 + offset, 'bareFrom', null)
    return !node.isTextblock
  })
}

/** A heading stays one, in the contents too; a table or a picture is no item either. */
const isNoItem = ({ type }: PmNode) =>
  type.name === 'heading' || type.spec.tableRole === 'table' || (type.isBlock && type.isAtom)

const isAnyList = ({ type }: PmNode) => type.name.endsWith('List')
const isAnyItem = ({ type }: PmNode) => type.name.endsWith('Item')

/**
 * What becomes a list each: every selected cell, or the blocks between empty lines and those that are no items. Lists among them stay
 * apart, as all together would go a level deeper in one. Null: all is one list.
 */
function listRanges({ $from, $to, ranges }: Selection): readonly SelectionRange[] | null {
  if (ranges.length > 1) return ranges
  const blocks = $from.blockRange($to)
  const children = blocks?.parent.children.slice(blocks.startIndex, blocks.endIndex) ?? []
  const isParted = children.some(isAnyList) || (children.some(isEmptyLine) && !children.every(isEmptyLine))
  const isMixed = children.length > 1 && isParted && !isAnyItem(blocks!.parent)
  if (!blocks || !(isMixed || children.some(isNoItem))) return null
  const runs: { start: number; end: number }[] = []
  let isOpen = false
  let pos = blocks.start
  for (const node of children) {
    const start = pos
    pos += node.nodeSize
    if (isNoItem(node) || isEmptyLine(node)) isOpen = false
    else if (isAnyList(node)) {
      runs.push({ start, end: pos })
      isOpen = false
    } else {
      if (!isOpen) runs.push({ start, end: pos })
      isOpen = true
      runs[runs.length - 1].end = pos
    }
  }
  return runs.map(({ start, end }) => new SelectionRange($from.doc.resolve(start), $from.doc.resolve(end)))
}

const isList = (list: string) => (range: SelectionRange) => {
  const { $from, $to } = range
  return $from.parent.children.slice($from.index(), $to.index()).every(({ type }) => type.name === list)
}

/** Each of them that has none gets its own list. Numbers go on below empty lines. */
function listEach(tr: Transaction, all: readonly SelectionRange[], list: string, toggle: () => boolean) {
  const { selection, mapping } = tr
  const earlier = mapping.maps.length
  const ranges = all.filter(range => !isList(list)(range))
  // From the last to the first, so that the places of those before stay right.
  for (const { $from, $to } of ranges.toSorted((a, b) => b.$from.pos - a.$from.pos)) {
    tr.setSelection(wholeParagraphs(tr.doc.resolve($from.pos), tr.doc.resolve($to.pos)))
    toggle()
  }
  tr.setSelection(selection.getBookmark().map(mapping.slice(earlier)).resolve(tr.doc))
  if (list === 'orderedList')
    for (const { $from } of all) countPastGap(tr, mapping.slice(earlier).map($from.pos, -1))
  return true
}

/** Whether the selected lines are items of such lists, with further lines of theirs and empty ones beside them. */
function areItems({ doc, selection }: Transaction, list: string): boolean {
  const all = selectedParagraphs(selection)
  const written = all.filter(({ pos, node }) => node.content.size || isAnyItem(doc.resolve(pos).parent))
  const lines = (written.length ? written : all).map(({ pos }) => doc.resolve(pos))
  const areInItems = lines.every($line => isAnyItem($line.parent) && $line.node(-1).type.name === list)
  return areInItems && !lines.every(isFurtherLine)
}

const areClauses = ({ selection }: Transaction) =>
  paragraphsBeside(selection).every(({ node }) => isClause(node))

function leaveClauses({ tr }: CommandProps): true {
  for (const line of paragraphsBeside(tr.selection)) leaveNumbers(tr, line)
  return true
}

/** Whether the selected bullets are a whole list right beside a clause, as one that was made of it is. */
function areBulletsBesideClause(tr: Transaction): boolean {
  const [pos, ...others] = wholeListsOf(tr)
  if (pos === undefined || others.length || !areItems(tr, 'bulletList')) return false
  const { nodeBefore, nodeAfter: list } = tr.doc.resolve(pos)
  const end = pos + list!.nodeSize
  const { nodeAfter } = tr.doc.resolve(end)
  const lines = selectedParagraphs(tr.selection)
  const last = lines.at(-1)!
  const isWhole = lines[0].pos === pos + 2 && last.pos + last.node.nodeSize === end - 2
  return isWhole && [nodeBefore, nodeAfter].some(node => node && isClause(node))
}

/** The number or bullet of a list comes in the place of a clause's own. */
function clausesForList({ tr }: Pick<CommandProps, 'tr'>): true {
  for (const { pos, node } of selectedParagraphs(tr.selection)) {
    if (!isClause(node)) continue
    leaveNumbers(tr, { pos, node })
    tr.setNodeAttribute(pos, 'indent', null)
  }
  return true
}

/** New items stand where their list has them: an indent of their own would part them from their mark. */
const withoutIndents =
  (make: Command): Command =>
  props => {
    const { tr, dispatch } = props
    const { length } = tr.mapping.maps
    const lines = selectedParagraphs(tr.selection).filter(
      ({ pos, node }) => node.attrs.indent && !isAnyItem(tr.doc.resolve(pos).parent),
    )
    if (!make(props)) return false
    for (const { pos } of dispatch ? lines : []) {
      const $line = tr.doc.resolve(tr.mapping.slice(length).map(pos + 1))
      if ($line.parent.attrs.indent && isAnyItem($line.node(-1)))
        tr.setNodeAttribute($line.before(), 'indent', null)
    }
    return true
  }

const nameOf = (list: string | { name: string }): string => (typeof list === 'string' ? list : list.name)

/** Whether lines that belong to such items, and others beside them, are items now. Among several, empty ones stay as they are. */
function makeItems({ tr }: CommandProps, name: string): boolean {
  const { listItem, [name]: type } = tr.doc.type.schema.nodes
  const lines = selectedParagraphs(tr.selection)
  const isOther = ({ pos, node }: PlacedParagraph) => {
    const $line = tr.doc.resolve(pos)
    const isItem = isAnyItem($line.parent) && !isFurtherLine($line)
    return isNoItem(node) || (isItem && $line.node(-1).type !== type)
  }
  if (!lines.length || name === 'taskList' || lines.some(isOther)) return false
  const isNew = ({ pos }: PlacedParagraph) => {
    const $line = tr.doc.resolve(pos)
    return !isAnyItem($line.parent) || isFurtherLine($line)
  }
  const isLeftEmpty = ({ pos, node }: PlacedParagraph) =>
    lines.length > 1 && !node.content.size && isFurtherLine(tr.doc.resolve(pos))
  const belongs = ({ pos }: PlacedParagraph) => belongsToItems(tr.doc.resolve(pos))
  const added = lines.filter(line => isNew(line) && !isLeftEmpty(line))
  if (!added.some(belongs)) return false
  const places = added.filter(line => line.node.content.size || belongs(line)).map(({ pos }) => pos)
  return becomeItems(tr, places, type, listItem)
}

/** Numbers or bullets of the lines' own, or none where they have such. */
const makeList =
  (...[list, ...rest]: Parameters<typeof frameworkCommands.toggleList>): Command =>
  props => {
    const { tr, dispatch, commands, chain } = props
    const name = nameOf(list)
    if (dispatch) clausesForList(props)
    if (areItems(tr, name)) return commands.leaveItems()
    if (dispatch && makeItems(props, name)) return true
    const ranges = listRanges(tr.selection)
    if (!ranges) {
      const done = withoutIndents(frameworkCommands.toggleList(list, ...rest))(props)
      if (done && dispatch) followAbove(tr, name)
      return done
    }
    if (ranges.every(isList(name))) return commands.leaveItems()
    return listEach(tr, ranges, name, () =>
      chain()
        .command(onHighlighted(makeList(list, ...rest)))
        .run(),
    )
  }

/** New items with a style of their own leave the list beside them, which they joined, the one that it had. */
function standApart(tr: Transaction, before: PmNode, list: ListName, listStyle: string | null): void {
  for (const pos of [...listsAround(tr, list, false)].toSorted((a, b) => b - a)) {
    const node = tr.doc.nodeAt(pos)!
    if (node.attrs.listStyle === listStyle) continue
    const edges: number[] = []
    let wasNew: boolean | undefined
    node.forEach((item, offset) => {
      const start = pos + 1 + offset
      const isNew = highlighted(tr.selection).ranges.some(
        ({ $from, $to }) => $from.pos < start + item.nodeSize && $to.pos > start,
      )
      if (wasNew !== undefined && wasNew !== isNew) edges.push(start)
      wasNew = isNew
    })
    for (const edge of edges.toReversed()) {
      tr.split(edge)
      const first = tr.doc.nodeAt(edge + 1)!.firstChild!
      if (list === 'orderedList') tr.setNodeAttribute(edge + 1, 'start', numberIn(before, first))
    }
  }
}

/** Of an item that was there before; new ones begin with 1. */
function numberIn(doc: PmNode, item: PmNode): number {
  let number = 1
  doc.descendants(node => {
    const index = node.type.name === 'orderedList' ? node.children.indexOf(item) : -1
    if (index >= 0) number = (Number(node.attrs.start) || 1) + index
    return !node.isTextblock
  })
  return number
}

/** Selected items below others have the numbers or bullets that these were given. */
function followAbove(tr: Transaction, name: string): void {
  const { bulletList, orderedList } = tr.doc.type.schema.nodes
  const [type, other] = name === 'bulletList' ? [bulletList, orderedList] : [orderedList, bulletList]
  if (tr.selection.empty || type.name !== name) return
  for (const pos of listsOfItems(tr)) {
    const list = tr.doc.nodeAt(pos)!
    if (list.type === other) tr.setNodeMarkup(pos, type, { dir: list.attrs.dir })
  }
}

/** In lists and tables the key only ever moves between items and cells, also where there is no further one. */
function inItemOrCell(editor: Editor): boolean {
  const { $from } = editor.state.selection
  for (let depth = $from.depth; depth > 0; depth--) {
    const { name, spec } = $from.node(depth).type
    if (name === 'listItem' || name === 'taskItem' || spec.tableRole) return true
  }
  return false
}

/** After Enter: the framework copies every attribute when a paragraph is split before its end. */
function clearOwnAttributes(tr: Transaction, isAtStart: boolean): void {
  const { selection, storedMarks } = tr
  const { $from } = selection
  if (!$from.depth || !$from.parent.isTextblock) return
  const above = Selection.findFrom(tr.doc.resolve($from.before()), -1, true)?.$from.before() ?? $from.before()
  const { length } = tr.steps
  // Above the start of a paragraph, the empty line is the new one.
  if (isAtStart && $from.parent.childCount) clearOwn(tr, above)
  else shareOwn(tr, above, $from.before())
  if (tr.steps.length > length) tr.setStoredMarks(storedMarks)
}

/**
 * Enter at the start of a line with words puts an empty one above it. The framework splits it there, so that the words move into a
 * new line: whoever is writing among them would be led there, and this user's caret with him.
 */
function openAbove(tr: Transaction, editor: Editor, item?: string): boolean {
  const { selection, storedMarks } = tr
  const { $from, empty } = selection
  const { parent, depth, parentOffset } = $from
  if (!(selection instanceof TextSelection) || !empty || !depth || parentOffset || !parent.content.size)
    return false
  const around = $from.node(-1)
  const index = $from.index(-1)
  if (item && (around.type.name !== item || index)) return false
  const { defaultType } = around.contentMatchAt(index)
  const isOther = !item && defaultType?.isTextblock && defaultType !== parent.type
  // Whoever had added or deleted the line had nothing to do with the new one.
  const line = isOther ? defaultType.create() : parent.type.create({ ...parent.attrs, trackBlock: null })
  const { attributes } = editor.extensionManager
  const above = item ? around.type.create(getSplittedAttributes(attributes, item, around.attrs), line) : line
  const level = item ? depth - 1 : depth
  const place = $from.index(level - 1)
  if (!$from.node(level - 1).canReplaceWith(place, place, above.type)) return false
  tr.insert($from.before(level), above)
  tr.setStoredMarks(storedMarks).scrollIntoView()
  return true
}

/**
 * Alone in its cell, a paragraph has only the space that it is given. In Word files from other programs its lines keep to
 * that when they become two: the space of other text is none of theirs.
 */
function keepClose(tr: Transaction): void {
  const { selection, storedMarks } = tr
  const { $from } = selection
  const cell = $from.node(-1)
  if (!cell?.type.spec.tableRole || cell.childCount !== 2) return
  const start = $from.start(-1)
  cell.forEach(({ type, attrs }, offset) => {
    for (const name of ['spaceBefore', 'spaceAfter'])
      if (type.name === 'paragraph' && attrs[name] == null) tr.setNodeAttribute(start + offset, name, 0)
  })
  tr.setStoredMarks(storedMarks)
}

/** What stands below a break or a table of contents goes on like the text at the caret, or else as the file sets its text. */
export function lineBelow(editor: Editor): NodeJson {
  const { state, extensionManager } = editor
  const { type, attrs } = state.selection.$from.parent
  if (!isRunningText(state.selection.$from.parent))
    return { type: 'paragraph', attrs: lookOf(editor, 'text').line }
  const kept = getSplittedAttributes(extensionManager.attributes, type.name, attrs)
  return { type: 'paragraph', attrs: { ...kept, trackBlock: null } }
}

/**
 * The text under a heading is neither centred nor numbered with it, begins where a number in front of it did, and its
 * letters look like those of the text that stands there, or else as the file sets its text, or in the font of the heading's.
 * Its distances are those of other text.
 */
function beginText(tr: Transaction, editor: Editor, level: number): void {
  const { $from } = tr.selection
  const { parent } = $from
  if (parent.type.name !== 'paragraph') return
  const { textStyle } = parent.type.schema.marks
  const kind = kindOfLevel(level)
  const letters = tr.storedMarks?.find(({ type }) => type === textStyle)?.attrs.fontFamily
  // The styles of a file may have given it to the letters, and not to the heading.
  const font = letters === lookOf(editor, kind).others?.fontFamily ? null : letters
  const changes = {
    ...withoutNumber(parent.attrs),
    ...withoutRoom(parent.attrs),
    ...(parent.attrs.textAlign === 'center' && { textAlign: null }),
    ...turnedInto(editor, parent.attrs, kind, 'text'),
  }
  for (const [name, value] of Object.entries(changes)) tr.setNodeAttribute($from.before(), name, value)
  lookLikeText(tr, editor, font)
  if (!parent.content.size) beginClause(editor, tr, $from.before(), level)
}

/** In files, a style may say that text follows it. */
function beginTextBelowStyle(tr: Transaction, editor: Editor): void {
  const { $from } = tr.selection
  const { dir } = $from.parent.attrs
  tr.setNodeMarkup($from.before(), null, { ...lookOf(editor, 'text').line, dir })
  lookLikeText(tr, editor)
}

/** A line that is begun has the distances and letters of the text that stands there. */
function lookLikeText(tr: Transaction, editor: Editor, font: string | null = null): void {
  const { $from } = tr.selection
  const { textStyle } = tr.doc.type.schema.marks
  const index = $from.index(-1)
  const { children } = $from.node(-1)
  const below = [children[index + 1]].find(next => next && isRunningText(next))
  const text =
    below ?? children.slice(0, index).findLast(isRunningText) ?? children.slice(index + 1).find(isRunningText)
  for (const name of text ? ['spaceBefore', 'spaceAfter'] : [])
    tr.setNodeAttribute($from.before(), name, text!.attrs[name])
  const own = below ? lookOfText(below) : lookOf(editor, 'text').letters
  const look = { ...(font && { fontFamily: font }), ...own }
  tr.setStoredMarks(Object.keys(look).length ? [textStyle.create(look)] : null)
}

function lookOfText({ attrs, children }: PmNode): EmptyLook {
  const text = children.find(({ isText }) => isText)
  if (!text) return typedLookOf(attrs.emptyLook)
  const { fontSize, fontFamily } = text.marks.find(({ type }) => type.name === 'textStyle')?.attrs ?? {}
  return { ...(fontSize && { fontSize }), ...(fontFamily && { fontFamily }) }
}

/** What `setBlockAttr` does, also for the editor of a note, which has no commands of lists and breaks. */
export function setBlockAttributes(
  tr: Transaction,
  attributes: Record<string, unknown>,
  styleAlign: AlignOf = () => undefined,
): true {
  const { doc } = tr
  for (const { pos, node } of selectedParagraphs(tr.selection)) {
    for (const [name, value] of Object.entries(attributes)) {
      if (node.attrs[name] !== value) tr.setNodeAttribute(pos, name, value)
    }
  }
  if ('dir' in attributes) {
    const { dir } = attributes
    for (const pos of wholeListsOf(tr)) turnList(tr, pos, String(dir))
    for (const pos of wholeTables(tr)) turnTable(tr, pos, isSide(dir) ? dir : null)
    if (!('textAlign' in attributes)) mirrorTurned(tr, doc, styleAlign)
  }
  return true
}

/** Lines that run the other way than in `before` stand at the other side; all others stay where they are. */
function mirrorTurned(tr: Transaction, before: PmNode, styleAlign: AlignOf): void {
  const lines = new Set(selectedParagraphs(tr.selection).map(({ pos }) => pos))
  for (const list of wholeListsOf(tr))
    tr.doc.nodeAt(list)!.descendants((node, offset) => {
      if (isParagraph(node)) lines.add(list + 1 + offset)
    })
  const { doc } = tr
  const isTurned = (pos: number) => sideOfLine(doc, pos) !== sideOfLine(before, pos)
  /** Headings that ran this way already, as translated ones do, stay above the numbers of their column. */
  const numbers = new Set<string>()
  for (const pos of lines) {
    const line = doc.nodeAt(pos)!
    const cell = ownSide(null, lettersOf(line)) ? null : cellAt(doc, pos)
    const align = line.attrs.textAlign ?? styleAlign(line)
    if (cell && isTurned(pos)) for (const column of cell.columns) numbers.add(`${column} ${align}`)
  }
  const isAboveNumbers = (pos: number, align: unknown) => {
    const cell = numbers.size ? cellAt(doc, pos) : null
    return !!cell?.isHeading && cell.columns.some(column => numbers.has(`${column} ${align}`))
  }
  for (const pos of lines) {
    const line = doc.nodeAt(pos)!
    const ofStyle = styleAlign(line)
    const set = line.attrs.textAlign ?? ofStyle
    const shown = set ?? STARTS[sideOfLine(before, pos)]
    const align = MIRRORED[isTurned(pos) ? set : isAboveNumbers(pos, shown) ? shown : '']
    if (!align) continue
    const isUsual = ofStyle ? align === ofStyle : align === STARTS[sideOfLine(doc, pos)]
    tr.setNodeAttribute(pos, 'textAlign', isUsual ? null : align)
  }
}

/** The cell around a line: names of the columns that it reaches over, and whether it heads them. */
function cellAt(doc: PmNode, pos: number): { columns: string[]; isHeading: boolean } | null {
  const $pos = doc.resolve(pos)
  for (let depth = $pos.depth; depth > 0; depth--) {
    if ($pos.node(depth).type.spec.tableRole !== 'row') continue
    const [table, start] = [$pos.node(depth - 1), $pos.start(depth - 1)]
    const map = TableMap.get(table)
    const { left, right, top } = map.findCell($pos.before(depth + 1) - start)
    const columns = Array.from({ length: right - left }, (_, i) => `${start} ${left + i}`)
    // Under the heading of several columns each of them has its own.
    const first = map.findCell(map.map[left])
    const isUnder = top === first.bottom && right - left < first.right - first.left
    return { columns, isHeading: top === 0 || isUnder }
  }
  return null
}

export const ParagraphFormat = Extension.create({
  name: 'paragraphFormat',
  addCommands() {
    return {
      splitBlock: options => props => {
        const { tr, dispatch } = props
        // The framework's own fails on selections that reach across lists or tables, unless they are gone.
        if (dispatch && tr.selection instanceof TextSelection && !tr.selection.empty) deleteSelected(tr)
        const { parentOffset, parent } = tr.selection.$from
        const isEnd = parentOffset > 0 && parentOffset === parent.content.size
        const done = (dispatch && openAbove(tr, props.editor)) || frameworkCommands.splitBlock(options)(props)
        if (!done || !dispatch) return done
        clearOwnAttributes(tr, parentOffset === 0)
        if (layoutOf(props.editor)?.fullPages) keepClose(tr)
        if (parent.type.name === 'heading') beginText(tr, props.editor, parent.attrs.level)
        else if (isEnd && isBeforeText(props.editor, parent)) beginTextBelowStyle(tr, props.editor)
        return done
      },
      splitListItem: (item, attributes) => props => {
        if (leadsToLastLine(props.tr.selection)) return !props.dispatch || goToLastLine(props)
        const inItem = enterInItem(props)
        if (inItem !== null) return inItem
        const isAtStart = props.tr.selection.$from.parentOffset === 0
        const name = typeof item === 'string' ? item : item.name
        const isOpened = !attributes && props.dispatch && openAbove(props.tr, props.editor, name)
        const done = isOpened || frameworkCommands.splitListItem(item, attributes)(props)
        if (done && props.dispatch) clearOwnAttributes(props.tr, isAtStart)
        if (done && props.dispatch && !isAtStart) noteBegun(props.tr)
        return done
      },
      toggleList: (...list) =>
        onHighlighted(props => {
          const { tr, editor, dispatch } = props
          const name = nameOf(list[0])
          if (name === 'orderedList') {
            if (areClauses(tr)) return !dispatch || leaveClauses(props)
            if (dispatch && areBulletsBesideClause(tr)) props.commands.leaveItems()
            if (dispatch && joinClauses(editor, tr, paragraphsBeside(tr.selection))) return true
          }
          const isDone = makeList(...list)(props)
          if (isDone && dispatch && name === 'orderedList') countDown(tr, true)
          return isDone
        }),
      setBlockAttr:
        (attributes, styleAlign) =>
        ({ tr }) =>
          setBlockAttributes(tr, attributes, styleAlign),
      changeIndent:
        (delta, styleIndent = () => 0) =>
        ({ tr }) => {
          for (const { pos, node } of selectedParagraphs(tr.selection)) {
            // It would leave its number behind.
            if (isAnyItem(tr.doc.resolve(pos).parent) || isClause(node)) continue
            const fromStyle = styleIndent(node)
            const moved = Math.min(MAX_INDENT, Math.max(0, Number(node.attrs.indent ?? fromStyle) + delta))
            const indent = moved === fromStyle ? null : moved
            if (node.attrs.indent !== indent) tr.setNodeAttribute(pos, 'indent', indent)
          }
          return true
        },
      setListStyle: (list, listStyle, allLevels = false) =>
        onHighlighted(({ tr: { doc, selection }, tr, state, chain, editor }) => {
          // Clauses that have these numbers already stay in their list.
          const isOfClauses = list === 'orderedList' && (!allLevels || listStyle === 'multilevel')
          if (isOfClauses && joinClauses(editor, tr, paragraphsBeside(selection), listStyle)) return true
          const steps = chain().command(clausesForList)
          const isThere = listRanges(selection)?.every(isList(list)) ?? isActive(state, list)
          const wereItems = listsOfItems(tr).size > 0
          if (!isThere) steps.command(onHighlighted(makeList(list, 'listItem')))
          return steps
            .command(({ tr }) => {
              if (!wereItems) standApart(tr, doc, list, listStyle)
              const lists = [...listsAround(tr, list, allLevels)]
              for (const pos of wereItems ? listsOfColumns(tr.doc, lists) : lists) {
                tr.setNodeAttribute(pos, 'listStyle', listStyle)
                if (tr.doc.nodeAt(pos)?.attrs.bareFrom != null)
                  tr.setNodeAttribute(pos, 'bareFrom', NEVER_BARE)
                if (allLevels) numberTogether(tr, pos, list)
              }
              if (list === 'orderedList' && (!wereItems || selection instanceof CellSelection))
                countDown(tr, false)
              return true
            })
            .run()
        }),
      insertPageBreak:
        (count = 1) =>
        ({ commands, state, editor }) => {
          const divides = !editor.storage.trackChanges?.enabled
          const breaks = Array.from({ length: count }, () => state.schema.nodes.pageBreak.create())
          const { $from, $to } = state.selection
          const isBeforeText = state.selection instanceof TextSelection && $to.pos < $to.end()
          if ($from.depth > 1 || (isBeforeText && divides))
            return commands.command(({ tr, dispatch }) => !dispatch || breakInside(tr, breaks, divides))
          const content = [...breaks.map(node => node.toJSON()), lineBelow(editor)]
          return commands.insertContent(content) && commands.scrollIntoView()
        },
      insertTableOfContents:
        () =>
        ({ commands, editor }) =>
          commands.insertContent([{ type: 'tableOfContents' }, lineBelow(editor)]),
    }
  },
  addKeyboardShortcuts() {
    const align = (side: string) => () => this.editor.commands.setTextAlign(side)
    return {
      'Mod-l': align('left'),
      'Mod-e': align('center'),
      'Mod-r': align('right'),
      'Mod-j': align('justify'),
      'Mod-Enter': () => this.editor.commands.insertPageBreak(),
    }
  },
})

export const TabKeys = Extension.create({
  name: 'tabKeys',
  priority: 50, // lists and tables have the key first
  addKeyboardShortcuts() {
    return {
      Tab: () =>
        inItemOrCell(this.editor) ||
        this.editor.commands.command(({ tr, dispatch, commands }) => {
          const { selection, doc } = tr
          // From a picture one goes on to what follows; letters alone take its place.
          if (selection instanceof NodeSelection) tr.setSelection(Selection.near(doc.resolve(selection.to)))
          // Of several lines no tab takes the place: they move, as Shift+Tab moves them back.
          else if (!selection.$from.parent.isTextblock || !selection.$from.sameParent(selection.$to))
            return commands.changeIndent(INDENT_STEP)
          else insertTyped(tr, '\t')
          dispatch?.(tr.scrollIntoView())
          return true
        }),
      'Shift-Tab': () => inItemOrCell(this.editor) || this.editor.commands.changeIndent(-INDENT_STEP),
    }
  },
})
