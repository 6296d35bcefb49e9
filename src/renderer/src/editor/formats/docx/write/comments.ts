// Comments of a Word file: their part, the replies tied to them, and where each begins and ends in the text.
import { escapeXml, type PackageWriter } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { startsRtl } from '../../cssTerms'
import type { CommentReply, CommentThread } from '../../records'
import { type ThreadEdges, threadEdges } from '../../threads'
import { NO_AUTHOR, PARAGRAPH_STYLES } from '../names'
import { MAIN_PART, ROOT_ATTRIBUTES, wordType } from './context'
import { runXml, textRun } from './fields'

const EXTENDED_PART = 'word/commentsExtended.xml'
const EXTENDED_RELATIONSHIP = 'http://schemas.microsoft.com/office/2011/relationships/commentsExtended'

/** Beyond the numbers of notes: LibreOffice takes a comment for the note of its number, and loses what the notes say. */
export const FIRST_COMMENT = 100_000

/** One comment as Word counts them: a thread's own text, or a reply, which is a comment too. */
interface WordComment extends CommentReply {
  id: number
  /** The thread's number, for a reply. */
  parent?: number
  resolved: boolean
}

/** Threads keep their places as numbers; replies are numbered after them. */
function wordComments(threads: readonly CommentThread[], first: number): WordComment[] {
  let last = first + threads.length - 1
  return threads.flatMap((thread, i) => [
    { ...thread, id: first + i },
    ...thread.replies.map(reply => ({ ...reply, id: ++last, parent: first + i, resolved: thread.resolved })),
  ])
}

/** Where comments stand: one range each, from the first commented piece of text to the last. */
export class CommentRanges {
  private readonly members: number[][]
  private readonly edges: ThreadEdges

  constructor(doc: NodeJson, threads: readonly CommentThread[], start = FIRST_COMMENT) {
    this.members = threads.map(() => [])
    for (const { id, parent } of wordComments(threads, start)) this.members[(parent ?? id) - start].push(id)
    this.edges = threadEdges(doc, threads)
  }

  private idsAt(edge: keyof ThreadEdges, node: NodeJson): number[] {
    return (this.edges[edge].get(node) ?? []).flatMap(thread => this.members[thread])
  }

  /** The marks that open the comments beginning with this node; '' for none. */
  opening(node: NodeJson): string {
    return this.idsAt('first', node)
      .map(id => `<w:commentRangeStart w:id="${id}"/>`)
      .join('')
  }

  closing(node: NodeJson): string {
    return this.idsAt('last', node)
      .map(id => `<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`)
      .join('')
  }
}

/** `start` is the first one's number. */
export function addComments(
  pack: PackageWriter,
  threads: readonly CommentThread[],
  start = FIRST_COMMENT,
): void {
  if (!threads.length) return
  const { comments, ties } = commentParts(threads, start)
  pack.addXml('word/comments.xml', wrapped('w:comments', comments), wordType('comments'))
  pack.relate(MAIN_PART, 'comments', 'comments.xml')
  addTies(pack, ties)
}

const wrapped = (name: string, xml: string) => `<${name} ${ROOT_ATTRIBUTES}>${xml}</${name}>`

/** The part that tells answers from comments of their own, and what is resolved. */
export function addTies(pack: PackageWriter, ties: string): void {
  pack.addXml(EXTENDED_PART, wrapped('w15:commentsEx', ties), wordType('commentsExtended'))
  pack.relate(MAIN_PART, EXTENDED_RELATIONSHIP, 'commentsExtended.xml')
}

/** The content of both parts. */
export function commentParts(threads: readonly CommentThread[], start: number) {
  const comments = wordComments(threads, start)
  const ties = comments.map(({ id, parent, resolved }) => {
    const tie = parent === undefined ? '' : ` w15:paraIdParent="${paragraphId(parent)}"`
    return `<w15:commentEx w15:paraId="${paragraphId(id)}"${tie} w15:done="${Number(resolved)}"/>`
  })
  return { comments: comments.map(commentXml).join(''), ties: ties.join('') }
}

/** By its only paragraph a comment is tied to others. */
const paragraphId = (id: number) => (FIRST_PARAGRAPH + id).toString(16).toUpperCase()
const FIRST_PARAGRAPH = 0x10000000

/** The comment's number that a paragraph was called by. Other programs number comments anew, but keep these. */
export const numberIn = (paragraph: string): number => Number.parseInt(paragraph, 16) - FIRST_PARAGRAPH

function commentXml({ id, author, text, createdAt }: WordComment): string {
  const lines = text.split('\n').map(line => textRun(line))
  const date = new Date(createdAt)
  const when =
    createdAt && !Number.isNaN(date.getTime()) ? ` w:date="${date.toISOString().slice(0, 19)}Z"` : ''
  const name = escapeXml(author || NO_AUTHOR)
  return [
    `<w:comment w:id="${id}" w:author="${name}"${when} w:initials="${escapeXml([...author][0] ?? 'Q')}">`,
    `<w:p w14:paraId="${paragraphId(id)}"><w:pPr><w:pStyle w:val="${PARAGRAPH_STYLES.comment.id}"/>`,
    `${startsRtl(text) ? '<w:bidi/>' : ''}</w:pPr>${lines.join(runXml('<w:br/>'))}</w:p>`,
    '</w:comment>',
  ].join('')
}
