// The new document that comparing two others makes.

import { type Comparable, pairing } from '../../../../../common/pairing'
import type { Carried } from '../../../office'
import type { DocLayout } from '../../pageLayout'
import { type CitationSource, makeTag, withTags, worksOf } from '../../references'
import { NO_PROTECTION } from '../../review'
import type { CommentReply, CommentThread } from '../../review/comments'
import { combineDocuments, compareDocuments } from '../../review/compare'
import { type DocumentJson, type MarkJson, type NodeJson, withComments } from '../../schema'
import { withClausesOf, withListsOf } from './comparedLists'
import { inOwnLetters, wordsOf } from './comparedLooks'
import { withBoldOfTables } from './comparedTables'

const COMPARISONS = { compare: compareDocuments, combine: combineDocuments }

export interface Side {
  name: string
  content: DocumentJson
  /** With the side's sources. */
  layout: Partial<DocLayout>
  comments?: readonly CommentThread[]
  /** What its file had besides, such as headers of its own. */
  carried?: Carried
  /** It is a text or a web page, and so without headers and footers. */
  hasNoPages?: boolean
}

/** Who changed a document, as its tracked changes tell; undefined without any, or when several did. */
export function reviserOf({ content }: DocumentJson): string | undefined {
  const authors = new Set<string>()
  const visit = ({ marks = [], content = [] }: NodeJson) => {
    for (const { type, attrs } of marks)
      if (type === 'insertion' || type === 'deletion') authors.add(attrs?.author)
    content.forEach(visit)
  }
  content.forEach(visit)
  return authors.size === 1 ? [...authors][0] : undefined
}

const isLetters = ({ type }: MarkJson) => type === 'textStyle'

const sizedKey = ({ src, width, height }: Record<string, any>) =>
  JSON.stringify([src, Math.round(width), Math.round(height)])

/**
 * A text that may have been saved as a Word file and come back, where drawings are pictures and all have a size: each that
 * is still as the original's was `returned` is the original's.
 */
export function withPicturesOf(original: NodeJson, returned: NodeJson, text: DocumentJson): DocumentJson {
  const drawings = new Map<string, NodeJson>()
  const fitted = new Map<string, NodeJson['attrs']>()
  const note = (node: NodeJson, inFile: NodeJson) => {
    const { attrs, content = [] } = node
    if (attrs?.drawing && inFile.attrs?.src !== attrs.src) drawings.set(inFile.attrs?.src, node)
    else if (inFile.attrs?.width && inFile.attrs.width !== attrs?.width)
      fitted.set(sizedKey(inFile.attrs), attrs)
    content.forEach((child, i) => {
      note(child, inFile.content![i])
    })
  }
  note(original, returned)
  const drawn = (node: NodeJson): NodeJson => {
    const { type, attrs, marks = [], content } = node
    const own = type === 'image' ? drawings.get(attrs?.src) : undefined
    if (own) {
      // The letters of a formula have those of the line that it stands in.
      const [others, letters] = [marks.filter(mark => !isLetters(mark)), (own.marks ?? []).filter(isLetters)]
      const { width, height } = attrs!
      return { ...node, attrs: { ...own.attrs, width, height }, marks: [...others, ...letters] }
    }
    const free = type === 'image' ? fitted.get(sizedKey(attrs!)) : undefined
    if (free) return { ...node, attrs: { ...attrs, width: free.width, height: free.height } }
    return content ? { ...node, content: content.map(drawn) } : node
  }
  return drawings.size || fitted.size ? (drawn(text) as DocumentJson) : text
}

/** Some programs write a break of their own in front of a line that begins a page by itself. */
function withBreaksOf(original: DocumentJson, text: DocumentJson): DocumentJson {
  const begun = new Set(original.content.filter(({ attrs }) => attrs?.pageBreakBefore).map(wordsOf))
  const isOwn = (node?: NodeJson) => !!node && !node.attrs?.pageBreakBefore && begun.has(wordsOf(node))
  const content = text.content.flatMap((node, i) => {
    if (node.type === 'pageBreak' && isOwn(text.content[i + 1])) return []
    const follows = text.content[i - 1]?.type === 'pageBreak' && isOwn(node)
    return [follows ? { ...node, attrs: { ...node.attrs, pageBreakBefore: true } } : node]
  })
  return { ...text, content }
}

const isSectionBreak = ({ type }: NodeJson) => type === 'sectionBreak'

/** The line before a break, and how many others stand between them. */
function endBefore({ content }: DocumentJson, at: number): string {
  const line = content.slice(0, at).findLastIndex(node => !isSectionBreak(node))
  return `${at - 1 - line} ${line < 0 ? '' : wordsOf(content[line])}`
}

/** Some programs part a section in front of a table, where the pieces look as the whole did, or put an empty one beside an index. */
function withWholeSections(original: DocumentJson, text: DocumentJson): DocumentJson {
  const ends = new Set(
    original.content.flatMap((node, i) => (isSectionBreak(node) ? [endBefore(original, i)] : [])),
  )
  const content = text.content.filter((node, i) => {
    if (!isSectionBreak(node) || node.attrs?.kind !== 'continuous' || ends.has(endBefore(text, i)))
      return true
    if (i && isSectionBreak(text.content[i - 1])) return false
    const next = text.content.slice(i + 1).find(isSectionBreak)
    return next?.attrs?.columns !== node.attrs.columns
  })
  return { ...text, content }
}

/** The breaks of a document, each known by so many of the lines before it that no other has the same: several may end with signatures. */
function sectionsIn({ content }: DocumentJson): (Comparable & { end: NodeJson })[] {
  const ends = content.flatMap((node, i) => (isSectionBreak(node) ? [i] : []))
  const sections = ends.map((end, i) => content.slice(i ? ends[i - 1] + 1 : 0, end).map(wordsOf))
  const written = sections.map(lines => lines.filter(Boolean))
  const lastOf = (lines: string[], count: number) => lines.slice(-count).join('\n')
  return ends.map((end, i) => {
    const own = written[i]
    const isAlone = (count: number) =>
      written.every(lines => lines === own || lastOf(lines, count) !== lastOf(own, count))
    let count = 1
    while (count < own.length && !isAlone(count)) count++
    return { end: content[end], key: lastOf(own, count), form: '', text: sections[i].join('\n') }
  })
}

/**
 * Each section that the original has too, whatever was changed in it, keeps the name by which its headers and page numbers are known.
 * Where one was divided, its last part has the name, and those before it look as what is behind them.
 */
function withSectionsOf(original: DocumentJson, text: DocumentJson): DocumentJson {
  const [sections, own] = [text, original].map(sectionsIn)
  const pairs = pairing(sections, own)
  const names = new Map(
    sections.map(({ end }, i) => [end, own[pairs.get(i) ?? -1]?.end.attrs?.setup ?? null]),
  )
  const content = text.content.map(node =>
    isSectionBreak(node) ? { ...node, attrs: { ...node.attrs, setup: names.get(node) } } : node,
  )
  return { ...text, content }
}

/**
 * It has the original's page layout and what its file had besides, the sources that it cites and the comments of both sides; of a work that both sides
 * have, the revised record. It is one's own: no protection keeps its changes from being accepted.
 */
export function comparedDocument(
  kind: keyof typeof COMPARISONS,
  first: Side,
  other: Side,
  author: string,
): Omit<Side, 'name'> {
  const tagged = withOwnTags(first, other.layout.importedSources ?? [])
  const original = { ...tagged, content: withClausesOf(other, tagged) }
  const { revised, comments } = joinedComments(original, { ...other, content: withClausesOf(first, other) })
  const lettered = { ...revised, content: inOwnLetters(revised, original) }
  const { content: listed, numberLevels } = withListsOf(original, lettered)
  const text = [withBreaksOf, withWholeSections, withSectionsOf].reduce(
    (text, adapted) => adapted(original.content, text),
    listed,
  )
  const content = COMPARISONS[kind](withBoldOfTables(original.content), withBoldOfTables(text), author)
  const cited = citedIn(content, new Set())
  const sources = new Map<string, CitationSource>()
  for (const { layout } of [original, revised])
    for (const source of layout.importedSources ?? [])
      if (cited.has(source.tag)) sources.set(source.tag, source)
  const importedSources = [...sources.values()]
  const layout = {
    ...original.layout,
    ...(numberLevels && { numberLevels }),
    mergeType: '' as const,
    protection: NO_PROTECTION,
    importedSources,
  }
  return { content, layout, comments, carried: original.carried }
}

const SECOND = 1000 // ms: all that a Word file keeps of a time

const remarkKey = ({ author, text, createdAt }: CommentReply) =>
  JSON.stringify([author, text, Math.floor(createdAt / SECOND)])

/** A comment that went out with the original and came back has another id there, and perhaps new replies. */
function joinedComments({ comments: own = [] }: Side, revised: Side) {
  const comments = new Map(own.map(thread => [thread.id, thread]))
  const known = new Map(own.map(thread => [remarkKey(thread), thread]))
  const ids = new Map<string, string>()
  for (const thread of revised.comments ?? []) {
    const same = known.get(remarkKey(thread))
    const id = same?.id ?? (comments.has(thread.id) ? crypto.randomUUID() : thread.id)
    ids.set(thread.id, id)
    const replies = new Map(
      [...(same?.replies ?? []), ...thread.replies].map(reply => [remarkKey(reply), reply]),
    )
    comments.set(id, { ...thread, id, replies: [...replies.values()] })
  }
  const content = ids.size ? (recommented(revised.content, ids) as DocumentJson) : revised.content
  return { revised: { ...revised, content }, comments: [...comments.values()] }
}

function recommented(node: NodeJson, ids: ReadonlyMap<string, string>): NodeJson {
  const marks = node.marks?.map(mark =>
    mark.type === 'comment' ? { ...mark, attrs: { id: ids.get(mark.attrs?.id) ?? mark.attrs?.id } } : mark,
  )
  return {
    ...node,
    ...(node.attrs?.comments && { attrs: withComments(node.attrs, id => ids.get(id) ?? id) }),
    ...(marks && { marks }),
    ...(node.content && { content: node.content.map(child => recommented(child, ids)) }),
  }
}

/** Where a tag names another work on the other side, this side's work gets a new tag, so that both can be cited. */
function withOwnTags(side: Side, others: readonly CitationSource[]): Side {
  const own = side.layout.importedSources ?? []
  const titles = new Map(others.map(({ tag, title }) => [tag, title]))
  const taken = [...own, ...others].map(({ tag }) => tag)
  const tags = new Map<string, string>()
  const importedSources = own.map(source => {
    if ((titles.get(source.tag) ?? source.title) === source.title) return source
    const tag = makeTag(source, [...taken, ...tags.values()])
    tags.set(source.tag, tag)
    return { ...source, tag }
  })
  if (!tags.size) return side
  const content = retagged(side.content, tags) as DocumentJson
  return { ...side, content, layout: { ...side.layout, importedSources } }
}

function retagged(node: NodeJson, tags: ReadonlyMap<string, string>): NodeJson {
  const { type, attrs, content } = node
  const inside = (nodes: NodeJson[]) => nodes.map(child => retagged(child, tags))
  if (type === 'citation') return { ...node, attrs: withTags(attrs ?? {}, tag => tags.get(tag) ?? tag) }
  if (type === 'noteRef' && [...citedIn(node, new Set())].some(tag => tags.has(tag))) {
    const note = JSON.stringify({ type: 'doc', content: inside(noteOf(attrs?.content)) })
    return { ...node, attrs: { ...attrs, content: note } }
  }
  return content ? { ...node, content: inside(content) } : node
}

function citedIn({ type, attrs, content = [] }: NodeJson, tags: Set<string>): Set<string> {
  if (type === 'citation') for (const { tag } of worksOf(attrs ?? {})) tags.add(tag)
  for (const child of type === 'noteRef' ? noteOf(attrs?.content) : content) citedIn(child, tags)
  return tags
}

function noteOf(stored: string): NodeJson[] {
  try {
    return JSON.parse(stored).content ?? []
  } catch {
    return [] // an empty note holds no JSON
  }
}
