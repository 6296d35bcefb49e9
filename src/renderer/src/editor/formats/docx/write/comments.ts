// Comments of a Word file: their part, the replies tied to them, and where each begins and ends in the text.
import { escapeXml, type PackageWriter } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { hasRtlLetters } from '../../looks'
import type { CommentReply, CommentThread } from '../../records'
import { NO_AUTHOR, PARAGRAPH_STYLES } from '../names'
import { MAIN_PART, ROOT_ATTRIBUTES, wordType } from './context'

const EXTENDED_PART = 'word/commentsExtended.xml'
const EXTENDED_RELATIONSHIP = 'http://schemas.microsoft.com/office/2011/relationships/commentsExtended'

/** One comment as Word counts them: a thread's own text, or a reply, which is a comment too. */
interface WordComment extends CommentReply {
  id: number
  /** The thread's number, for a reply. */
  parent?: number
  resolved: boolean
}

/** Threads keep their places as numbers; replies are numbered after them. */
function wordComments(threads: readonly CommentThread[]): WordComment[] {
  let last = threads.length - 1
  return threads.flatMap((thread, id) => [
    { ...thread, id },
    ...thread.replies.map(reply => ({ ...reply, id: ++last, parent: id, resolved: thread.resolved })),
  ])
}

/** Those that mark something. Nobody sees the others, and they would reach whoever gets the file. */
export function threadsIn(doc: NodeJson, threads: readonly CommentThread[]): CommentThread[] {
  const marked = new Set<string>()
  const visit = (node: NodeJson) => {
    for (const { type, attrs } of node.marks ?? []) if (type === 'comment') marked.add(attrs?.id)
    node.content?.forEach(visit)
  }
  if (threads.length) visit(doc)
  return threads.filter(({ id }) => marked.has(id))
}

/** Where comments stand: one range each, from the first commented piece of text to the last. */
export class CommentRanges {
  private readonly first = new Map<NodeJson, number[]>()
  private readonly last = new Map<NodeJson, number[]>()

  constructor(doc: NodeJson, threads: readonly CommentThread[]) {
    const numbers = new Map(threads.map(({ id }, i) => [id, i]))
    const members = threads.map((): number[] => [])
    for (const { id, parent } of wordComments(threads)) members[parent ?? id].push(id)
    const ends = new Map<number, NodeJson>()
    const visit = (node: NodeJson) => {
      for (const { type, attrs } of node.marks ?? []) {
        const thread = type === 'comment' ? numbers.get(attrs?.id) : undefined
        if (thread === undefined) continue
        if (!ends.has(thread)) this.first.set(node, [...(this.first.get(node) ?? []), ...members[thread]])
        ends.set(thread, node)
      }
      node.content?.forEach(visit)
    }
    visit(doc)
    for (const [thread, node] of ends)
      this.last.set(node, [...(this.last.get(node) ?? []), ...members[thread]])
  }

  /** The marks that open the comments beginning with this node; '' for none. */
  opening(node: NodeJson): string {
    return (this.first.get(node) ?? []).map(id => `<w:commentRangeStart w:id="${id}"/>`).join('')
  }

  closing(node: NodeJson): string {
    return (this.last.get(node) ?? [])
      .map(id => `<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`)
      .join('')
  }
}

export function addComments(pack: PackageWriter, threads: readonly CommentThread[]): void {
  if (!threads.length) return
  const comments = wordComments(threads)
  const wrapped = (name: string, list: string[]) => `<${name} ${ROOT_ATTRIBUTES}>${list.join('')}</${name}>`
  pack.addXml('word/comments.xml', wrapped('w:comments', comments.map(commentXml)), wordType('comments'))
  pack.relate(MAIN_PART, 'comments', 'comments.xml')
  const ties = comments.map(({ id, parent, resolved }) => {
    const tie = parent === undefined ? '' : ` w15:paraIdParent="${paragraphId(parent)}"`
    return `<w15:commentEx w15:paraId="${paragraphId(id)}"${tie} w15:done="${Number(resolved)}"/>`
  })
  pack.addXml(EXTENDED_PART, wrapped('w15:commentsEx', ties), wordType('commentsExtended'))
  pack.relate(MAIN_PART, EXTENDED_RELATIONSHIP, 'commentsExtended.xml')
}

/** By its only paragraph a comment is tied to others. */
const paragraphId = (id: number) => (0x10000000 + id).toString(16).toUpperCase()

function commentXml({ id, author, text, createdAt }: WordComment): string {
  const rtl = hasRtlLetters(text)
  const lines = text.split('\n').map(line =>
    line
      .split('\t')
      .map(piece => piece && `<w:t xml:space="preserve">${escapeXml(piece)}</w:t>`)
      .join('<w:tab/>'),
  )
  const date = new Date(createdAt)
  const when =
    createdAt && !Number.isNaN(date.getTime()) ? ` w:date="${date.toISOString().slice(0, 19)}Z"` : ''
  const name = escapeXml(author || NO_AUTHOR)
  return [
    `<w:comment w:id="${id}" w:author="${name}"${when} w:initials="${escapeXml([...author][0] ?? 'Q')}">`,
    `<w:p w14:paraId="${paragraphId(id)}"><w:pPr><w:pStyle w:val="${PARAGRAPH_STYLES.comment.id}"/>`,
    `${rtl ? '<w:bidi/>' : ''}</w:pPr><w:r>${rtl ? '<w:rPr><w:rtl/></w:rPr>' : ''}${lines.join('<w:br/>')}</w:r></w:p>`,
    '</w:comment>',
  ].join('')
}
