// Comments of the file: those that are as they were stay with their numbers, the others are written by this program.
import { attribute, childrenNamed, elementsIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import type { CommentThread } from '../../records'
import { threadsIn } from '../../threads'
import { elementsFrom } from '../elementOrder'
import type { FileWithSources } from '../read'
import { allNamed } from '../read/elements'
import { addComments, addTies, CommentRanges, commentParts, FIRST_COMMENT } from '../write/comments'
import type { DocxWriteContext } from '../write/context'
import type { OwnBlocks } from './newBlocks'
import { NOTE_KINDS, withId } from './noteIds'
import { changedPart } from './parts'
import { withReplaced } from './replacedElements'

export const COMMENT_MARKS = ['commentRangeStart', 'commentRangeEnd', 'commentReference']

/** A run that held a mark alone, and the tracked insertion of that run: it would be a change without words. */
const isHollow = ({ local, children }: XmlElement): boolean =>
  ['r', 'ins', 'del'].includes(local) &&
  children.every(one => (typeof one === 'string' ? !one.trim() : one.local === 'rPr'))

const TRACKED = ['ins', 'del', 'moveFrom', 'moveTo']
const PROPERTIES = /Pr$/

const hasOnlyMarks = (holder: XmlElement): boolean =>
  elementsIn(holder).every(
    one =>
      COMMENT_MARKS.includes(one.local) ||
      PROPERTIES.test(one.local) ||
      (['r', ...TRACKED].includes(one.local) && hasOnlyMarks(one)),
  )

/**
 * Whoever comments while changes are tracked inserts the comment's mark as one, and an accepted insertion may leave it
 * alone in there: nobody could accept such a change here, and other programs would go on to show it.
 */
export function withoutHollowChanges(element: XmlElement): XmlElement {
  if (PROPERTIES.test(element.local)) return element
  const settled = (one: XmlElement): XmlElement[] =>
    TRACKED.includes(one.local) && hasOnlyMarks(one)
      ? elementsIn(one).flatMap(settled)
      : [withoutHollowChanges(one)]
  const children = element.children.flatMap((one): (XmlElement | string)[] =>
    typeof one === 'string' ? [one] : settled(one),
  )
  const isSame =
    children.length === element.children.length && children.every((one, i) => one === element.children[i])
  return isSame ? element : { ...element, children }
}

const wordsOf = ({ author, text, resolved, replies }: CommentThread) =>
  JSON.stringify([author, text, resolved, replies.map(reply => [reply.author, reply.text])])

/** How many paragraphs each comment marks something in. */
function paragraphsWith(doc: NodeJson): Map<string, number> {
  const counts = new Map<string, number>()
  const visit = ({ content = [] }: NodeJson) => {
    const marks = content.flatMap(node => node.marks ?? []).filter(({ type }) => type === 'comment')
    for (const id of new Set(marks.map(({ attrs }) => String(attrs?.id))))
      counts.set(id, (counts.get(id) ?? 0) + 1)
    content.forEach(visit)
  }
  visit(doc)
  return counts
}

export class CommentPatch {
  /** The places of comments that stay, by their threads here and in this reading of the file. */
  readonly kept = new Map<string, number>()
  readonly ranges: CommentRanges
  private readonly added: readonly CommentThread[]
  /** Word's numbers of those that go. */
  readonly gone = new Set<string>()
  /** New ones of those that stay, by Word's old ones. */
  private readonly numbers = new Map<string, string>()
  /** What the file has of those written anew whose words are as they were. */
  private readonly asTheyCame: readonly (XmlElement | undefined)[]

  /**
   * `ids` are those that the threads of the file got when it was opened, in their order; `first` is a free number, and
   * `anew` has Word's numbers of comments that cannot stay as they are.
   */
  constructor(
    private readonly file: FileWithSources,
    private readonly context: DocxWriteContext,
    ids: readonly string[],
    private readonly first: number,
    anew: ReadonlySet<string>,
  ) {
    const rewritten = new Set([...anew].map(number => file.reading.comments.get(number)))
    const now = new Map(context.threads.map(thread => [thread.id, thread]))
    const marked = new Set(threadsIn(file.content, file.comments))
    const [before, after] = [file.content, context.input.doc].map(paragraphsWith)
    file.comments.forEach((thread, i) => {
      if (rewritten.has(thread)) return
      const same = now.get(ids[i])
      if (marked.has(thread) && (!same || wordsOf(same) !== wordsOf(thread))) return
      // One that lost a paragraph may have lost an end: it is written anew, around what is left.
      const isShorter = (after.get(ids[i]) ?? 0) < (before.get(thread.id) ?? 0)
      if (marked.has(thread) && isShorter) return
      this.kept.set(thread.id, i).set(ids[i], i)
    })
    this.added = context.threads.filter(({ id }) => !this.kept.has(id))
    this.asTheyCame = this.added.flatMap(thread =>
      this.elementsOf(thread, file.comments[ids.indexOf(thread.id)]),
    )
    this.ranges = new CommentRanges(context.input.doc, this.added, first)
    for (const [number, thread] of file.reading.comments) {
      if (this.kept.has(thread.id)) continue
      this.gone.add(number)
      for (const reply of this.repliesTo(number)) this.gone.add(reply)
    }
  }

  /** Of a thread and its replies: whoever answers a comment changes nothing in it, also not what only the file shows. */
  private elementsOf(now: CommentThread, was: CommentThread | undefined): (XmlElement | undefined)[] {
    const [number] = [...this.file.reading.comments].find(([, { id }]) => id === was?.id) ?? []
    const numbers = number ? [number, ...this.repliesTo(number)] : []
    const before = (was ? [was, ...was.replies] : []).map((one, i) => ({ ...one, number: numbers[i] }))
    const all = childrenNamed(this.file.part('comments'), 'comment')
    return [now, ...now.replies].map(({ author, text }) => {
      const place = before.findIndex(one => one.author === author && one.text === text)
      const [same] = place < 0 ? [] : before.splice(place, 1)
      return same?.number ? all.find(one => attribute(one, 'id') === same.number) : undefined
    })
  }

  private repliesTo(number: string): string[] {
    const comments = childrenNamed(this.file.part('comments'), 'comment')
    const ties = childrenNamed(this.file.part('commentsExtended'), 'commentEx')
    const own = paragraphOf(comments.find(one => attribute(one, 'id') === number))
    if (!own) return [] // such paragraphs are tied to none, and all alike
    const found = new Set([own])
    for (const tie of ties) if (found.has(attribute(tie, 'paraIdParent'))) found.add(attribute(tie, 'paraId'))
    const replies = comments.filter(one => found.has(paragraphOf(one))).map(one => attribute(one, 'id'))
    return replies.filter(id => id !== number)
  }

  /** Those of the kept ones that would mark other words in this text than here: theirs came into another paragraph. */
  astray(written: NodeJson): string[] {
    if (!this.kept.size) return []
    const [there, here] = [written, this.context.input.doc].map(doc => this.wordsUnder(doc))
    return [...this.file.reading.comments].flatMap(([number, { id }]) => {
      const place = this.kept.get(id)
      const [is, wanted] = [there, here].map(words => (place === undefined ? undefined : words.get(place)))
      if (!wanted || is?.text === wanted.text) return []
      // One that was copied with its words marks them once: its range would hold all that is between.
      const isCopied = wanted.end - wanted.start > wanted.text.length
      return is && isCopied && wanted.text.includes(is.text) ? [] : number
    })
  }

  private wordsUnder(doc: NodeJson): Map<number, { text: string; start: number; end: number }> {
    const words = new Map<number, { text: string; start: number; end: number }>()
    let end = 0
    const visit = ({ text = '', marks = [], content = [] }: NodeJson) => {
      const letters = text.replace(/\s+/g, '')
      const start = end
      end += letters.length
      for (const { type, attrs } of letters ? marks : []) {
        const place = type === 'comment' ? this.kept.get(attrs?.id) : undefined
        if (place === undefined) continue
        const before = words.get(place)
        words.set(place, { text: (before?.text ?? '') + letters, start: before?.start ?? start, end })
      }
      content.forEach(visit)
    }
    visit(doc)
    return words
  }

  /** Without the marks of comments that are gone. */
  text(element: XmlElement): XmlElement {
    if (!this.gone.size) return element
    const children = element.children.flatMap((one): (XmlElement | string)[] => {
      if (typeof one === 'string') return [one]
      if (COMMENT_MARKS.includes(one.local) && this.gone.has(attribute(one, 'id'))) return []
      const rest = this.text(one)
      return rest !== one && isHollow(rest) ? [] : [rest]
    })
    const isSame =
      children.length === element.children.length && children.every((one, i) => one === element.children[i])
    return isSame ? element : { ...element, children }
  }

  /**
   * The saved text, in which no comment has the number of a note (see `FIRST_COMMENT`). That does harm only where one
   * stands between notes.
   */
  beyondNotes(document: XmlElement): XmlElement {
    const marks = allNamed(document, ...COMMENT_MARKS)
    const notes = NOTE_KINDS.map(kind => `${kind}Reference`)
    const inOrder = allNamed(document, ...COMMENT_MARKS, ...notes).map(({ local }) => notes.includes(local))
    if (!inOrder.slice(inOrder.indexOf(true), inOrder.lastIndexOf(true) + 1).includes(false)) return document
    const low = new Set(marks.map(mark => attribute(mark, 'id')).filter(id => Number(id) < FIRST_COMMENT))
    let next = this.added.reduce((number, { replies }) => number + 1 + replies.length, this.first)
    for (const id of low) this.numbers.set(id, String(next++))
    if (!low.size) return document
    return withReplaced(document, new Map(marks.map(mark => [mark, this.withNumber(mark)])))
  }

  private withNumber(element: XmlElement): XmlElement {
    return withId(element, this.numbers.get(attribute(element, 'id')))
  }

  /** The parts that are no longer as they were. */
  parts(own: OwnBlocks): [part: string, xml: string][] {
    if (!this.gone.size && !this.added.length && !this.numbers.size) return []
    const { file } = this
    const { nameOf, part } = file
    const [comments, extended] = [part('comments'), part('commentsExtended')]
    if (!comments) {
      addComments(this.context.pack, this.added, this.first)
      return []
    }
    const added = this.underKnownNumbers(commentParts(this.added, this.first))
    const kept = elementsIn(comments)
      .filter(one => !this.gone.has(attribute(one, 'id')))
      .map(one => this.withNumber(one))
    const withMore = (kind: string, root: XmlElement, children: readonly XmlElement[], more: string) => {
      const all = elementsFrom(more).map((one, i) => {
        const former = kind === 'comments' ? this.asTheyCame[i] : undefined
        return former ? withNumbersOf(one, former) : own.styled(one)
      })
      return changedPart(file, nameOf(kind), { ...root, children: [...children, ...all] })
    }
    const needsTies = this.added.some(({ replies, resolved }) => replies.length || resolved)
    if (!extended && needsTies) addTies(this.context.pack, added.ties)
    const tied = new Set(elementsFrom(added.ties).map(tie => attribute(tie, 'paraId')))
    const others = childrenNamed(extended, 'commentEx').filter(tie => !tied.has(attribute(tie, 'paraId')))
    return [
      withMore('comments', comments, kept, added.comments),
      ...(extended ? [withMore('commentsExtended', extended, others, added.ties)] : []),
    ]
  }

  /** Other parts of the file know its comments by the numbers of their last paragraphs. */
  private underKnownNumbers({ comments, ties }: Record<'comments' | 'ties', string>) {
    const all = childrenNamed(this.file.part('comments'), 'comment').map(paragraphOf)
    const known = new Map(
      elementsFrom(comments).flatMap((own, i): [string, string][] => {
        const former = paragraphOf(this.asTheyCame[i])
        const isOnlyOne = all.indexOf(former) === all.lastIndexOf(former)
        return former && isOnlyOne ? [[paragraphOf(own), former]] : []
      }),
    )
    const renumbered = (xml: string) =>
      xml.replace(/(:paraId(?:Parent)?=")(\w+)/g, (_all, name, id) => name + (known.get(id) ?? id))
    return { comments: renumbered(comments), ties: renumbered(ties) }
  }
}

/** The number by which its last paragraph is known. */
const paragraphOf = (comment: XmlElement | undefined) =>
  attribute(childrenNamed(comment, 'p').at(-1), 'paraId')

/** A comment of the file under the numbers that this program gave it: its own, and its last paragraph's. */
function withNumbersOf(own: XmlElement, former: XmlElement): XmlElement {
  const numbered = (one: XmlElement, name: string, from: XmlElement | undefined): XmlElement => {
    const others = Object.entries(one.attributes).filter(([key]) => !key.endsWith(`:${name}`))
    const [key, value] =
      Object.entries(from?.attributes ?? {}).find(([key]) => key.endsWith(`:${name}`)) ?? []
    return { ...one, attributes: Object.fromEntries(key ? [...others, [key, value!]] : others) }
  }
  const last = childrenNamed(former, 'p').at(-1)
  const paragraph = childrenNamed(own, 'p').at(-1)
  const children = former.children.map(one => (one === last ? numbered(last!, 'paraId', paragraph) : one))
  return numbered({ ...former, children }, 'id', own)
}
