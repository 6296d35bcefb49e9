// What an edit has copied, told to all others.
import type { NodeType, Node as PmNode, ResolvedPos, Schema } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { AT_ONCE, addLetter, holderOf, lineageOf, logSpans, RANKS, type Span } from '../../undo/copies'
import { nodeOf } from '../../undo/othersWords'
import { changedBlocks, fits, type Letter, LINE } from './letters'
import type { Edit } from './typed'

/** The event of an edit that moves lines once more which this user had cut and pasted: that is still his paste. */
export const MOVED_ON = 'movedOn'

/** That of one that puts lines of a list where they belong by what several people did, and of one that takes back what was done there. */
export const SETTLED_ROWS = 'settledRows'
export const ROWS_TAKEN_BACK = 'rowsTakenBack'

/** That of one that parts lines which others have joined, several of them perhaps, and each has copied the words: this copy stays. */
export const PARTED_AGAIN = 'partedAgain'

interface Line {
  start: Letter
  words: string
  letters: Letter[]
}

function linesOf(letters: readonly Letter[], when: 'before' | 'after'): Line[] {
  const lines: Line[] = []
  for (const letter of letters) {
    if (letter[when] < 0) continue
    if (letter.char === LINE) lines.push({ start: letter, words: '', letters: [] })
    const line = lines.at(-1)
    if (!line) continue
    line.letters.push(letter)
    line.words += letter.char
  }
  return lines
}

/** The nodes of these lines, which are in the order of the document. */
function nodesOf(lines: readonly Line[], doc: PmNode, when: 'before' | 'after'): Map<number, PmNode> {
  const nodes = new Map<number, PmNode>()
  const places = [lines[0], lines.at(-1)].map(line => line?.start[when] ?? 0)
  doc.nodesBetween(places[0], places[1] + 1, (node, pos) => {
    nodes.set(pos, node)
    return !node.isTextblock
  })
  return nodes
}

/** The kinds of blocks around a line, whatever its level in a list; null in a table. */
function kindsAround($line: ResolvedPos): NodeType[] | null {
  const kinds: NodeType[] = []
  for (let depth = 1; depth <= $line.depth; depth++) {
    const { type } = $line.node(depth)
    if (type.spec.tableRole) return null
    kinds.push(type)
    const [list, item, ...last] = kinds.slice(-4)
    if (last.length === 2 && list === last[0] && item === last[1]) kinds.splice(-2)
  }
  return kinds
}

/**
 * Whether a line is what it was, and only stands elsewhere, or on another level of its list. Tables are known by their parts, and are
 * moved as a whole.
 */
function isSameBlock(before: PmNode, pos: number, doc: PmNode, now: number): boolean {
  const [$old, $now] = [before.resolve(pos), doc.resolve(now)]
  if ($old.nodeAfter !== $now.nodeAfter) return false
  const [was, is] = [kindsAround($old), kindsAround($now)]
  return !!was && !!is && was.length === is.length && was.every((type, i) => type === is[i])
}

/** A place in it is the number of a letter, whatever stands for lines and objects. */
const textOf = (letters: readonly Letter[]) =>
  letters.map(({ char }) => (char.length > 1 ? '\n' : char)).join('')

/** The next of these lines that together have all words of one, with where each begins in that; none if they have not. */
function cellsOf(old: Line, lines: readonly Line[]): { at: number; letters: Letter[] }[] {
  const text = textOf(old.letters.slice(1))
  const skip = (at: number) => at + /^[\t \u00a0,،]*/.exec(text.slice(at))![0].length
  const cells: { at: number; letters: Letter[] }[] = []
  let at = skip(0)
  for (const { letters } of lines) {
    const words = textOf(letters.slice(1))
    if (at === text.length || !text.startsWith(words, at)) break
    if (words) cells.push({ at, letters })
    at = skip(at + words.length)
  }
  return at === text.length ? cells : []
}

/** What an edit has copied: letters that the editor kept in its own document, and lines that stand elsewhere now. */
export function logCopies(
  change: Y.Transaction,
  letters: readonly Letter[],
  { before, mapping, event, isMending }: Edit,
  doc: PmNode,
): void {
  const isOld = ({ before, after }: Letter) => before >= 0 && after < 0
  const isNew = ({ before, after }: Letter) => before < 0 && after >= 0
  const copies = new Map<Letter, Letter>()
  const made = new Map(letters.filter(isNew).map(letter => [letter.after, letter]))
  if (!made.size) return
  const pair = (old: Letter, copy: Letter | undefined) => {
    if (!copy || copy.char !== old.char || !made.delete(copy.after)) return
    copies.set(old, copy)
  }
  const isKnown = fits(letters, before)
  const mayCarry = isKnown && (!isMending || [MOVED_ON, SETTLED_ROWS, ROWS_TAKEN_BACK].includes(event ?? ''))
  if (isKnown)
    for (const letter of letters.filter(isOld)) {
      const { pos, deletedAfter } = mapping.mapResult(letter.before)
      if (!deletedAfter) pair(letter, made.get(pos))
      else if (letter.char === LINE) {
        // A line of another type has another start, around the same words.
        const inside = mapping.mapResult(letter.before + 1)
        if (!inside.deletedAcross) pair(letter, made.get(inside.pos - 1))
      }
    }
  const pairLines = (old: Line, line: Line) => {
    for (const [i, letter] of old.letters.entries()) pair(letter, line.letters[i])
  }
  const areLeft = (letters: readonly Letter[]) => letters.every(each => isOld(each) && !copies.has(each))
  const isLeft = ({ letters }: Line) => areLeft(letters)
  const isMade = ({ letters }: Line) => letters.every(({ after }) => made.has(after))
  let olds = linesOf(letters, 'before').filter(isLeft)
  let news = linesOf(letters, 'after').filter(isMade)
  // What a command has moved is the same node still.
  if (isKnown) {
    const [was, is] = [nodesOf(olds, before, 'before'), nodesOf(news, doc, 'after')]
    const homes = new Map(olds.map(line => [was.get(line.start.before), line]))
    for (const line of news) {
      const old = homes.get(is.get(line.start.after))
      if (old && isLeft(old)) pairLines(old, line)
    }
  }
  olds = olds.filter(isLeft)
  news = news.filter(isMade)
  for (const line of news) {
    const at = line.letters.length < 2 ? -1 : olds.findIndex(({ words }) => words === line.words)
    if (at >= 0) pairLines(olds.splice(at, 1)[0], line)
  }
  // Below a list, Backspace cuts a line and puts its words behind those of another. The last line stays there, without words.
  // One letter alone may be a new one, unless nothing new is written with the edit.
  const least = event === SETTLED_ROWS || event === ROWS_TAKEN_BACK ? 1 : 2
  const left = [...made.values()]
  const text = textOf(left)
  let end = 0
  for (const { letters: own } of linesOf(letters, 'before')) {
    const words = own.slice(1)
    const at = words.length < least || !areLeft(words) ? -1 : text.indexOf(textOf(words), end)
    if (at < 0 || left[at + words.length - 1].after - left[at].after >= words.length) continue
    end = at + words.length
    for (const [i, letter] of words.entries()) pair(letter, left[at + i])
  }
  // A line with tabs becomes a row of a table. The first of its cells has its start.
  news = news.filter(isMade)
  for (const old of olds.filter(isLeft)) {
    const cells = cellsOf(old, news)
    if (cells.length) pair(old.letters[0], cells[0].letters[0])
    for (const { at, letters } of cells)
      for (const [i, letter] of letters.entries()) if (i) pair(old.letters[at + i], letter)
    news = news.slice(news.findLastIndex(({ letters }) => letters === cells.at(-1)?.letters) + 1)
  }
  const spans: Span[] = []
  const moved: Span[] = []
  const partsOf = tableParts(change)
  const startOf = new Map<Letter, Letter>()
  for (const { start, letters: own } of linesOf(letters, 'after'))
    for (const each of own) startOf.set(each, start)
  let start: Letter | undefined
  let isCarried = false
  let rank = RANKS.carried
  const lineage = event === PARTED_AGAIN ? lineageOf(change.doc) : null
  for (const letter of letters) {
    if (letter.before < 0) continue
    const copy = copies.get(letter)
    if (lineage) {
      if (copy) addLetter(spans, lineage.rootOf(letter.id), copy.id, RANKS.returned)
      continue
    }
    if (letter.char === LINE) {
      start = letter
      isCarried = mayCarry && !!copy && isSameBlock(before, letter.before, doc, copy.after)
      const isLevelled = isCarried && before.resolve(letter.before).depth !== doc.resolve(copy!.after).depth
      rank = isLevelled ? RANKS.levelled : RANKS.carried
      if (event === SETTLED_ROWS) rank = RANKS.settled
    }
    if (!copy) continue
    if (letter.char === LINE)
      for (const [part, made] of partsOf(letter, copy)) addLetter(spans, part, made, RANKS.remade)
    const isSameLine = !!start && copies.get(start) === startOf.get(copy)
    if (isSameLine && isCarried) addLetter(moved, letter.id, copy.id, rank)
    else addLetter(spans, letter.id, copy.id, isSameLine ? RANKS.remade : RANKS.moved)
  }
  logSpans(change.doc, spans)
  const { clientID } = change.doc
  logSpans(change.doc, moved, event === MOVED_ON ? (change.beforeState.get(clientID) ?? 0) : AT_ONCE)
}

const roleOf = (part: Y.Item) => nodeOf(part)?.spec.tableRole

/** The cell, row and table around a line, and what these stand in. */
export function partsAround(line: Y.ID, store: Y.Doc['store']): Y.Item[] {
  const parts: Y.Item[] = []
  let part = holderOf(Y.getItem(store, line) as Y.Item)
  for (; part; part = holderOf(part)) if (roleOf(part)) parts.push(part)
  return parts
}

/** Gives the parts of a table around a line that were written anew with it, from the table on, each with its copy. */
function tableParts({ doc: { clientID, store }, beforeState }: Y.Transaction) {
  const start = beforeState.get(clientID) ?? 0
  const isMade = ({ id }: Y.Item) => id.client === clientID && id.clock >= start
  const known = new Set<Y.Item>()
  return (line: Letter, copy: Letter): [Y.ID, Y.ID][] => {
    const copies = partsAround(copy.id, store)
    const pairs: [Y.ID, Y.ID][] = []
    for (const [i, part] of partsAround(line.id, store).entries()) {
      const made = copies[i]
      if (!part.deleted || !made || !isMade(made) || roleOf(part) !== roleOf(made)) continue
      if (known.has(part) || known.has(made)) continue
      known.add(part).add(made)
      pairs.unshift([part.id, made.id])
    }
    return pairs
  }
}

export interface SharedLine {
  words: string
  /** Its element, its letters and the objects in it. */
  items: readonly Pick<Y.Item, 'id' | 'length'>[]
}

/** The whole lines that a change has taken away, and those that it has made. */
export function linesIn(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  { nodes }: Schema,
): Record<'olds' | 'news', SharedLine[]> {
  const isNew = ({ id }: Y.Item) => id.clock >= (change.beforeState.get(id.client) ?? 0)
  const olds: SharedLine[] = []
  const news: SharedLine[] = []
  const read = (item: Y.Item, line: { words: string; items: Y.Item[] } | null, isMade: boolean) => {
    if (isMade ? item.deleted : isNew(item) || (item.deleted && !Y.isDeleted(change.deleteSet, item.id)))
      return
    const type = item.content instanceof Y.ContentType ? item.content.type : null
    const node = type instanceof Y.XmlElement ? nodes[type.nodeName] : null
    if (item.content instanceof Y.ContentString && line) {
      line.items.push(item)
      line.words += item.content.str
    } else if (node?.isLeaf && line) {
      line.items.push(item)
      line.words += '\ufffc'
    }
    if (!type || node?.isLeaf) return
    const own = node?.isTextblock ? { words: '', items: [item] } : line
    for (let child = type._start; child; child = child.right) read(child, own, isMade || isNew(child))
    if (!own || own === line) return
    if (isMade) news.push(own)
    else if (item.deleted) olds.push(own)
  }
  for (const block of changedBlocks(change, fragment)) read(block, null, isNew(block))
  return { olds, news }
}

const sizeOf = ({ items }: Pick<SharedLine, 'items'>) => items.reduce((size, { length }) => size + length, 0)

/** Which letters stand in the new lines again, with each of the old ones in the next that has the same words. */
export function sameLines(
  olds: readonly SharedLine[],
  news: readonly SharedLine[],
  rank = RANKS.remade,
): Span[] {
  const byWords = new Map<string, SharedLine[]>()
  for (const line of olds.toReversed()) {
    if (!byWords.has(line.words)) byWords.set(line.words, [])
    byWords.get(line.words)!.push(line)
  }
  const spans: Span[] = []
  for (const { words, items } of news) {
    const old = byWords.get(words)?.pop()
    if (!old) continue
    // Where the words of a line stand in another one now, or the reverse, only one of the two has its start with it.
    const starts = [old.items, items].map(items => sizeOf({ items }) - words.length)
    const [from, to] = [old.items, items].map((items, i) => items.slice(starts[i] - Math.min(...starts)))
    addRun(spans, from, to, Math.min(...starts) ? rank : RANKS.moved)
  }
  return spans
}

/** Of a change too large to be read letter by letter: the lines that were remade as a whole. */
export function logLines(change: Y.Transaction, fragment: Y.XmlFragment, schema: Schema): void {
  const { olds, news } = linesIn(change, fragment, schema)
  logSpans(change.doc, sameLines(olds, news))
}

/** The same letters, however each side has them in pieces. */
function addRun(spans: Span[], from: SharedLine['items'], to: SharedLine['items'], rank: number): void {
  let [i, j, fromStart, toStart] = [0, 0, 0, 0]
  while (i < from.length && j < to.length) {
    const length = Math.min(from[i].length - fromStart, to[j].length - toStart)
    const idIn = ({ id }: Pick<Y.Item, 'id'>, start: number) => Y.createID(id.client, id.clock + start)
    spans.push({ from: idIn(from[i], fromStart), length, to: idIn(to[j], toStart), rank })
    fromStart += length
    toStart += length
    if (fromStart === from[i].length) [i, fromStart] = [i + 1, 0]
    if (toStart === to[j].length) [j, toStart] = [j + 1, 0]
  }
}
