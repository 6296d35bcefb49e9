// The document of today on today's reading of its file. Between the two stands what was read when the file was opened:
// where today's reader makes something else of the file, nobody changed that, and the document gets it too.
import { matches } from '../../../../../../common/matches'
import { type Comparable, pairing } from '../../../../../../common/pairing'
import { KEPT_IN } from '../../../schema'
import { marksOf } from '../../../schema/inlineFormat'
import type { MarkJson, NodeJson } from '../../../schema/json'
import { NUMBER_ATTRIBUTES } from '../../../schema/lineNumbers'
import { noteRevisions, withNoteRevisions } from '../../../schema/noteRevisions'
import { textOf } from '../../cssTerms'
import { noteContent } from '../../pictures'
import { type Comparison, haveSameKeys, isHolder, type Line } from './compare'

/** A part of the document as it is today, as it was read at opening, and as the file is read today. */
type Three<T> = readonly [now: T, was: T, file: T]
type Attrs = Record<string, any>

const each = <T, U>([now, was, file]: Three<T>, of: (one: T) => U): Three<U> => [of(now), of(was), of(file)]

/**
 * One rule holds from whole blocks down to marks: where the file reads as it did at opening, the
 * document stands; where it reads otherwise and the document is unchanged, the file's reading goes
 * in; where both changed, the document wins or the merge goes a level deeper. blocks() pairs
 * lines, node() merges one pair, and inner() leads back to blocks() for what table cells hold.
 */
export class ThreeWay {
  constructor(private readonly comparison: Comparison) {}

  /**
   * Lines are paired flat, whatever lists hold them. Lines found in all three readings are merged
   * into `settled`, placesToday() tells which blocks of the file replace or follow today's, and a
   * walk over today's nodes puts both in.
   */
  blocks(three: Three<readonly NodeJson[]>): readonly NodeJson[] {
    const [now, was, file] = each(three, nodes => this.comparison.linesOf(nodes))
    if (haveSameKeys(was, file)) return three[0]
    const [toNow, toFile] = [now, file].map(lines => pairing(was.map(comparable), lines.map(comparable)))
    const settled = new Map<NodeJson, NodeJson>()
    const holders = each(three, holdersIn)
    for (const [place, read] of toFile) {
      const own = toNow.get(place)
      if (own === undefined) continue
      const lines = [now[own].node, was[place].node, file[read].node] as const
      const hasLeft = now[own].around !== was[place].around && lines[2].attrs?.numbered
      // An item that has left its list since does not get the number that its line has as a clause.
      const node = this.node(hasLeft ? [lines[0], lines[1], withNumberOf(lines[2], lines[1])] : lines)
      // The file's node leads to the same result, because blocks of the file that replace today's
      // go through visit() too and must come out with the document's changes.
      settled.set(lines[0], node).set(lines[2], node)
      // The lists around it, from outside, as far as they are the same.
      const around = holders.map((all, i) => all.get(lines[i])!) as unknown as Three<NodeJson[]>
      around[0].forEach((holder, depth) => {
        const [, then, there] = each(around, all => all[depth])
        // A holder is merged once, by the first of its lines whose holders have the same type at
        // this depth in all three readings.
        if (settled.has(holder) || holder.type !== then?.type || holder.type !== there?.type) return
        settled.set(holder, { ...holder, attrs: this.attrs([holder, then, there]) })
      })
    }
    const places = placesToday({ now, was, file, toNow, toFile })
    // The lookup is by identity, so a node must get here uncopied to be found. The new clauses of
    // clausesOf() are copies and pass as they are.
    const visit = (node: NodeJson): NodeJson => {
      const own = settled.get(node) ?? node
      return isHolder(node) ? { ...own, content: visitAll(node.content ?? []) } : own
    }
    // An empty list in `instead` removes the node. Blocks in `behind` need no visit: none of their
    // lines was paired, so `settled` holds nothing for them.
    const visitAll = (nodes: readonly NodeJson[]): NodeJson[] =>
      nodes.flatMap(node => [
        ...(places.instead.get(node) ?? [node]).map(visit),
        ...(places.behind.get(node) ?? []),
      ])
    return [...places.first, ...visitAll(three[0])]
  }

  /**
   * Paragraphs and headings may turn into each other; other nodes are merged only if all three
   * have one type. A paragraph that the file now gives as a heading becomes one, unless its type
   * was changed in the document.
   */
  private node(three: Three<NodeJson>): NodeJson {
    const [now, was, file] = three
    if (this.comparison.keyOf(was) === this.comparison.keyOf(file)) return now
    const isText = three.every(({ type }) => type === 'paragraph' || type === 'heading')
    if (!isText && (now.type !== was.type || was.type !== file.type)) return now
    const contents = each(three, ({ content = [] }) => content)
    const content = isText ? this.inline(contents) : this.inner(contents)
    return {
      ...now,
      type: now.type === was.type ? file.type : now.type,
      attrs: this.attrs(three),
      content: [...content],
    }
  }

  /** Rows and cells are told apart by their texts; what they hold are blocks. */
  private inner(three: Three<readonly NodeJson[]>): readonly NodeJson[] {
    const [now, was, file] = three
    if (!was.every(({ type }) => /^table(Row|Cell|Header)$/.test(type))) return this.blocks(three)
    // The place of a row or cell in `was` is also used for `file`, which means something only
    // while both have equally many.
    if (was.length !== file.length) return now
    const lineOf = (node: NodeJson) => comparable({ node, key: this.comparison.keyOf(node) })
    // This pairing runs from `now` to `was`, the other way round than in blocks(). A row added
    // since has no entry and is returned untouched.
    const places = new Map([...pairing(now.map(lineOf), was.map(lineOf))])
    return now.map((node, i) => {
      const place = places.get(i)
      return place === undefined ? node : this.node([node, was[place], file[place]])
    })
  }

  private attrs(three: Three<NodeJson>): Attrs {
    const [{ type, attrs: own }] = three
    // For a picture with `was`, these older attributes are compared and the result goes back
    // there, so its present ones stay.
    const [now, was, file] = each(three, ({ attrs }) => attrs?.was ?? attrs ?? {})
    const attrs = this.settled(type, [now, was, file])
    // A picture that was drawn anew for the file was another one in the document.
    return own?.was ? { ...own, was: attrs } : attrs
  }

  /**
   * With 0 at opening and 1 in the file, a document at 0 gets 1, and a document at 2 keeps 2.
   * Attributes that neither reading has stay as they are.
   */
  private settled(type: string, [now, was, file]: Three<Attrs>): Attrs {
    const result = { ...now }
    for (const name of new Set([...Object.keys(was), ...Object.keys(file)])) {
      if (type === 'table' && name === 'fit') continue // the pages show how long it is
      const [is, then, read] = [now, was, file].map(attrs =>
        this.comparison.attrKey(type, name, attrs[name], attrs),
      )
      if (then === read) continue
      // The result starts with today's value, so an attribute that the file no longer gives must
      // be overwritten with null.
      if (is === then) result[name] = file[name] ?? null
      else if (type === 'noteRef' && name === 'content')
        result[name] = this.note([now[name], was[name], file[name]])
    }
    return result
  }

  /**
   * The content of a note is text in an attribute: it is unpacked, merged like other blocks and
   * packed again. Revisions are not merged; the file's are taken only if today's text gives none.
   */
  private note(texts: Three<unknown>): string {
    const [now, , file] = texts
    const content = this.blocks(each(texts, text => noteContent(text)?.content ?? []))
    return withNoteRevisions(
      JSON.stringify({ type: 'doc', content }),
      noteRevisions(now) ?? noteRevisions(file),
    )
  }

  /**
   * Goes through today's letters and puts the file's new ones between them. With "a b" at opening,
   * "a x b" in the file and "a b c" today, the result is "a x b c". A letter from the opening that
   * the file no longer has is dropped.
   */
  private inline(three: Three<readonly NodeJson[]>): readonly NodeJson[] {
    const [now, was, file] = each(three, lettersOf)
    const [toWas, toFile] = [commonLetters(now, was), commonLetters(was, file)]
    // Letters of the file that were there at opening. If today's text lacks one, it was deleted
    // since, so addUnread() passes over it; otherwise deleted words would come back.
    const read = new Set(toFile.values())
    const pieces = new Map<string, NodeJson>()
    const out: Letter[] = []
    let next = 0 // of the file's letters
    const addUnread = (end: number) => {
      for (; next < end; next++) if (!read.has(next)) out.push(file[next])
    }
    now.forEach((letter, i) => {
      const place = toWas.get(i)
      const other = place === undefined ? undefined : toFile.get(place)
      if (place === undefined) out.push(letter)
      if (place === undefined || other === undefined) return // the file has it as something else
      addUnread(other)
      next = Math.max(next, other + 1)
      const [a, b, c] = [letter, was[place], file[other]]
      // Letters from the same three nodes share one merged node, so the merge is not repeated for
      // each letter.
      const key = [a, b, c].map(({ at }) => at).join()
      const node = pieces.get(key) ?? this.piece([a.node, b.node, c.node])
      pieces.set(key, node)
      out.push({ ...letter, node })
    })
    addUnread(file.length)
    return this.joined(out)
  }

  private piece(three: Three<NodeJson>): NodeJson {
    const [now, was, file] = three
    if (this.comparison.shellOf(was) === this.comparison.shellOf(file)) return now
    const marks = this.marks(each(three, marksOf))
    const keptIn = KEPT_IN[now.type]
    // False for text, which then gets new marks but no attributes.
    const attrs = now.text === undefined && { ...this.attrs(three), ...(keptIn && { [keptIn]: null }) }
    return { ...now, ...(attrs && { attrs }), marks }
  }

  private marks(three: Three<readonly MarkJson[]>): MarkJson[] {
    // Several comments can lie on one text, so the id is part of their name. Of two other marks of
    // one type, the later would replace the first in the map.
    const nameOf = ({ type, attrs }: MarkJson) => (type === 'comment' ? `${type}${attrs?.id}` : type)
    const named = each(three, marks => new Map(marks.map(mark => [nameOf(mark), mark])))
    return [...new Set([...named[0].keys(), ...named[2].keys()])].flatMap((name): MarkJson[] => {
      const [now, was, file] = each(named, marks => marks.get(name))
      // A missing mark has an empty key, so adding and removing follow the same rule as changing:
      // a mark gone from the file goes here too if the document has it unchanged, and one set
      // since opening stays.
      const [is, then, read] = each([now, was, file], mark => (mark ? this.comparison.marksKey([mark]) : ''))
      const own = then === read || is !== then ? now : file
      if (!own) return []
      // Where both sides changed a mark that all three have, its attributes are merged one by one,
      // so a change to one attribute here and to another in the file both come through.
      const isOther = then !== read && is !== then && now && was && file
      return [
        isOther
          ? { ...own, attrs: this.settled(own.type, [now.attrs ?? {}, was.attrs ?? {}, file.attrs ?? {}]) }
          : own,
      ]
    })
  }

  /** Letters as nodes again. */
  private joined(letters: readonly Letter[]): NodeJson[] {
    const nodes: NodeJson[] = []
    let before: string | null = null
    for (const { text, node } of letters) {
      const marks = node.text === undefined ? null : this.comparison.marksKey(node.marks)
      // Text may be appended because the last node is then a copy made here, not a node of the
      // document. An object sets the key to null, so text behind it starts a new node.
      if (marks !== null && marks === before) nodes.at(-1)!.text += text
      else nodes.push(marks === null ? node : { ...node, text })
      before = marks
    }
    return nodes
  }
}

/**
 * A heading has the form of a paragraph, so that a change between the two does not set the lines
 * apart.
 */
const comparable = ({ node, key }: Pick<Line, 'node' | 'key'>): Comparable => ({
  key,
  form: node.type === 'heading' ? 'paragraph' : node.type,
  text: textOf(node),
})

const OF_NUMBER = [...NUMBER_ATTRIBUTES, 'indent', 'textIndent']

/**
 * What `other` lacks becomes null, so nothing of the node's own numbering or indents is left.
 */
const withNumberOf = (node: NodeJson, other: NodeJson | undefined): NodeJson => {
  const own = OF_NUMBER.map(name => [name, other?.attrs?.[name] ?? null])
  return { ...node, attrs: { ...node.attrs, ...Object.fromEntries(own) } }
}

/** The lists and quotations around each line, from outside. */
function holdersIn(nodes: readonly NodeJson[]): Map<NodeJson, NodeJson[]> {
  // Keys are the line nodes themselves, which blocks() looks up again by identity. A line outside
  // any list has an empty array.
  const found = new Map<NodeJson, NodeJson[]>()
  const visit = (all: readonly NodeJson[], around: NodeJson[]) => {
    for (const node of all) {
      if (isHolder(node)) visit(node.content ?? [], [...around, node])
      else found.set(node, around)
    }
  }
  visit(nodes, [])
  return found
}

const haveSamePlaces = (some: readonly Line[], others: readonly Line[]) =>
  some.length === others.length && some.every(({ around }, i) => around === others[i].around)

interface Readings {
  now: readonly Line[]
  was: readonly Line[]
  file: readonly Line[]
  /** From the lines read at opening. */
  toNow: ReadonlyMap<number, number>
  toFile: ReadonlyMap<number, number>
}

/** What today's reader groups otherwise, such as items that it takes for numbered paragraphs, and what it finds first. */
function placesToday({ now, was, file, toNow, toFile }: Readings) {
  const instead = new Map<NodeJson, NodeJson[]>()
  const behind = new Map<NodeJson, NodeJson[]>()
  const first: NodeJson[] = []
  // Lines of the file that come in through `instead`. The last pass skips them, or they would
  // stand in the document twice.
  const replaced = new Set<Line>()
  for (const { from, to, start, end } of stretches(was, file, toFile)) {
    const [then, read] = [was.slice(from, to), file.slice(start, end)]
    // A first line that is gone gives -1, and the slice below then means nothing; isWhole
    // therefore tests `at` before it looks at `is`.
    const at = toNow.get(from) ?? -1
    const is = now.slice(at, at + then.length)
    // The lines themselves may have been changed.
    const isWhole =
      at >= 0 &&
      then.every(({ around }, i) => toNow.get(from + i) === at + i && is[i].around === around) &&
      now[at - 1]?.top !== is[0].top &&
      now[at + is.length]?.top !== is.at(-1)!.top
    // Whole blocks can be exchanged only while their lines are all there, in a row, in the same
    // lists and with no others beside them. Failing that, the lists may still become clauses.
    const clauses = isWhole ? null : clausesOf({ now, was, file, toNow, toFile }, { from, to, start, end })
    for (const [top, nodes] of clauses ?? []) instead.set(top, nodes)
    if (clauses) for (const line of read) replaced.add(line)
    if (!isWhole || haveSamePlaces(then, read)) continue
    const [own, others] = [is, read].map(lines => [...new Set(lines.map(({ top }) => top))])
    // If one list became three paragraphs, all three replace the list. If two blocks became one,
    // the first is replaced and the second gets an empty array.
    for (const top of own) instead.set(top, top === own[0] ? others : [])
    for (const line of read) replaced.add(line)
  }
  const fromFile = new Map([...toFile].map(([before, after]) => [after, before]))
  // Blocks of the file with at least one line known from the opening. If such a block was deleted
  // since, a new line in it does not bring the block back.
  const known = new Set([...toFile.values()].map(place => file[place].top))
  const add = (place: NodeJson | undefined, node: NodeJson) => {
    const there = place ? (behind.get(place) ?? []) : first
    // A new list gets here once for each of its lines but is to be added once.
    if (!there.includes(node)) there.push(node)
    if (place) behind.set(place, there)
  }
  let last: { now: Line; file: Line } | undefined
  file.forEach((line, i) => {
    const own = toNow.get(fromFile.get(i) ?? -1)
    if (own !== undefined) last = { now: now[own], file: line }
    if (fromFile.has(i) || replaced.has(line)) return
    // A wholly new block goes behind the last top block that today's document shares with the
    // file, or to the front if there is none. A new line in a known block goes right behind its
    // neighbour, if that lies in the same block of the file.
    if (!known.has(line.top)) add(last?.now.top, line.top)
    else if (last?.file.top === line.top) add(last.now.node, line.node)
  })
  return { instead, behind, first }
}

/**
 * Lists whose items today's reader numbers one by one, and to which items were added since or of which some are gone: each list of
 * today with its lines as clauses. Null for others.
 */
function clausesOf(
  { now, was, file, toNow, toFile }: Readings,
  { from, to, start, end }: Stretch,
): Map<NodeJson, NodeJson[]> | null {
  const isClause = ({ node, around }: Line) => !around && node.type === 'paragraph' && node.attrs?.numbered
  if (!was.slice(from, to).every(({ around }) => around) || !file.slice(start, end).every(isClause))
    return null
  const tops = new Map<NodeJson, NodeJson[]>()
  const unmoved = new Map<Line, NodeJson>()
  const models = new Map<string, NodeJson>()
  for (let i = from; i < to; i++) {
    const { around } = was[i]
    const node = file[toFile.get(i) ?? -1]?.node
    const line = now[toNow.get(i) ?? -1]
    // The last paired item of each list is the model for the numbers of items added to it.
    if (node) models.set(around, node)
    if (line) tops.set(line.top, [])
    if (node && line?.around === around) unmoved.set(line, node)
  }
  // Goes over all of today's lines, since added items have no place in the stretch. One item that
  // cannot become a clause makes the result null, so that no list is converted by half.
  for (const line of now) {
    const clauses = tops.get(line.top)
    if (!clauses) continue
    const { node, around } = line
    const model = models.get(around)
    if (around && (!model || node.type !== 'paragraph')) return null
    const clause = model ? withNumberOf(node, model) : node
    // An unmoved line is given as the file's node, which visit() exchanges for the merged one.
    // Others are copies with the model's numbering, but without its `numberFrom`.
    clauses.push(unmoved.get(line) ?? { ...clause, attrs: { ...clause.attrs, numberFrom: null } })
  }
  return tops
}

interface Stretch {
  from: number
  to: number
  start: number
  end: number
}

/** Lines of both readings that make the same whole blocks. */
function stretches(
  was: readonly Line[],
  file: readonly Line[],
  pairs: ReadonlyMap<number, number>,
): Stretch[] {
  const isStart = (lines: readonly Line[], at: number) => lines[at - 1]?.top !== lines[at]?.top
  const cuts = [...pairs]
    .sort(([a], [b]) => a - b)
    .filter(([before, after]) => isStart(was, before) && isStart(file, after))
  return cuts.map(([from, start], i) => {
    const [to, end] = cuts[i + 1] ?? [was.length, file.length]
    return { from, to, start, end }
  })
}

interface Letter {
  text: string
  node: NodeJson
  at: number // of the node among its neighbours
}

/**
 * An object counts as one letter, whose text holds its type, so that it matches only objects of
 * the same type.
 */
const lettersOf = (nodes: readonly NodeJson[]): Letter[] =>
  nodes.flatMap((node, at) =>
    (node.text?.split('') ?? [`\ufffc${node.type}`]).map(text => ({ text, node, at })),
  )

/** By their places, word by word. */
function commonLetters(some: readonly Letter[], others: readonly Letter[]): Map<number, number> {
  const [words, otherWords] = [some, others].map(wordsOf)
  const keys = (all: readonly Word[]) => all.map(({ text }) => text)
  // Matched words have equal texts and so equally many letters, which lets their letters be paired
  // by offset.
  return new Map(
    matches(keys(words), keys(otherWords)).flatMap(([a, b]) =>
      Array.from({ length: words[a].length }, (_, i): [number, number] => [
        words[a].start + i,
        otherWords[b].start + i,
      ]),
    ),
  )
}

interface Word {
  text: string
  start: number
  length: number // in letters; an object is one
}

function wordsOf(letters: readonly Letter[]): Word[] {
  const words: Word[] = []
  letters.forEach(({ text }, start) => {
    const last = words.at(-1)
    // "ab, c" gives "ab", ",", " " and "c". The text of an object ends in the letters of its type,
    // so without the last test the word behind it would be joined to it.
    if (
      last &&
      /^[\p{L}\p{M}\p{N}]$/u.test(text) &&
      /[\p{L}\p{M}\p{N}]$/u.test(last.text) &&
      !last.text.startsWith('\ufffc')
    ) {
      last.text += text
      last.length++
    } else words.push({ text, start, length: 1 })
  })
  return words
}
