// A document for files that know no fields, notes or text boxes: each shows in the text what the editor shows.
import { isMergeNode } from '../mailings/model/mergeNodes'
import { beginsDocument } from '../schema'
import type { DocumentJson, MarkJson, NodeJson } from '../schema/json'
import { mergeFieldLabel } from '../schema/plainText'
import { ownSide, textOf } from '../schema/sides'
import { noteContent } from './pictures'

/** What files of other word processors hold of a document's plain form as it is. */
export const RICH_KEEPS = [
  'bookmark',
  'columnBreak',
  'comment',
  'leaderTab',
  'noteRef',
  'sectionBreak',
  'textBox',
] as const

/** A copy whose merge nodes are text; `textFor` gives the words of each. Comments leave the text. */
function replaceFields<T extends NodeJson>(
  node: T,
  textFor: (mergeNode: NodeJson) => string,
  keepsComments = false,
): T {
  if (!node.content) return node
  const content = node.content.flatMap((child): NodeJson[] => {
    const own = keepsComments ? child : withoutComments(child)
    if (!isMergeNode(child.type)) return [replaceFields(own, textFor, keepsComments)]
    return textNode(textFor(child).replace(/\s*[\r\n]+\s*/g, ' '), own.marks)
  })
  return { ...node, content }
}

/** A copy without the objects that the selection pane hides: such files could only show them. */
export function withoutHidden<T extends NodeJson>(node: T): T {
  if (!node.content) return node
  const content = node.content.filter(({ attrs }) => !attrs?.hidden).map(withoutHidden)
  return { ...node, content }
}

function withoutComments(node: NodeJson): NodeJson {
  if (!node.marks?.some(({ type }) => type === 'comment')) return node
  return { ...node, marks: node.marks.filter(({ type }) => type !== 'comment') }
}

function textNode(text: string, marks?: MarkJson[]): NodeJson[] {
  return text ? [{ type: 'text', text, ...(marks?.length && { marks }) }] : []
}

const isReference = ({ type }: NodeJson) => type === 'citation' || type === 'crossRef'

interface Notes {
  footnotes: NodeJson[]
  endnotes: NodeJson[]
}

type PlainForm = (node: NodeJson, walk: (node: NodeJson) => NodeJson, notes: Notes) => NodeJson[]

const nothing: PlainForm = () => []
const shown: PlainForm = ({ attrs, marks }) => textNode(String(attrs?.cached ?? ''), marks)

const [LEFT_TO_RIGHT, RIGHT_TO_LEFT] = ['\u200e', '\u200f']

/** A date begins with its own side, which keeps its figures in order in a line of the other one. */
const dated: PlainForm = ({ attrs, marks }) => {
  const side = String(attrs?.format ?? 'ar').startsWith('ar') ? RIGHT_TO_LEFT : LEFT_TO_RIGHT
  return attrs?.cached ? textNode(side + attrs.cached, marks) : []
}

const PLAIN_FORMS: Record<string, PlainForm> = {
  bookmark: nothing,
  columnBreak: nothing,
  indexEntry: nothing,
  authorityEntry: nothing,
  leaderTab: () => textNode('\t'),
  citation: shown,
  seqField: shown,
  docField: (node, walk, notes) => (node.attrs?.kind === 'date' ? dated : shown)(node, walk, notes),
  crossRef: shown,
  attachment: ({ attrs, marks }) => textNode(`[مرفق: ${attrs?.name ?? ''}]`, marks),
  sectionBreak: ({ attrs }) =>
    attrs?.kind === 'continuous' ? [] : [{ type: 'pageBreak', attrs: { numbersAnew: attrs?.numbersAnew } }],
  textBox: (node, walk) => walk(node).content ?? [],
  noteRef: ({ attrs }, walk, notes) => {
    const label = `[${attrs?.cached ?? ''}]`
    const note = noteContent(attrs?.content)
    const blocks = (note && walk(replaceFields(note, mergeFieldLabel)).content) ?? []
    const opening = blocks[0]?.type === 'paragraph' ? blocks[0] : { type: 'paragraph' }
    const words = [...textNode(`${label} `), ...(opening.content ?? [])]
    // By its own words: the letters of a number have a side too.
    const dir = ownSide(opening.attrs?.dir, textOf(opening)) ?? 'auto'
    const list = attrs?.kind === 'endnote' ? notes.endnotes : notes.footnotes
    list.push(
      { ...opening, attrs: { ...opening.attrs, dir }, content: words },
      ...blocks.filter(block => block !== opening),
    )
    return textNode(label)
  },
}

/**
 * Notes follow the text of their document, each under its number. `kept` names the nodes that the file knows, and "comment" when it knows
 * those.
 */
export function fieldsAsText(doc: DocumentJson, kept: readonly string[] = []): DocumentJson {
  let notes: Notes
  const walk = <T extends NodeJson>(node: T): T => {
    if (!node.content) return node
    const content = node.content.flatMap(child => {
      if (child.type === 'noteRef' && kept.includes(child.type)) return withPlainNote(child)
      const isText = Object.hasOwn(PLAIN_FORMS, child.type) && !kept.includes(child.type)
      return isText ? PLAIN_FORMS[child.type](child, walk, notes) : [walk(child)]
    })
    // By its own words, not by those that a reference at its start shows.
    const dir = node.content.some(isReference) && ownSide(node.attrs?.dir, textOf(node))
    return { ...node, ...(dir && { attrs: { ...node.attrs, dir } }), content }
  }
  const withPlainNote = (node: NodeJson): NodeJson => {
    const note = noteContent(node.attrs?.content)
    const plain = note && walk(replaceFields(note, mergeFieldLabel))
    return { ...node, attrs: { ...node.attrs, content: plain ? JSON.stringify(plain) : '' } }
  }
  const documents: NodeJson[][] = [[]]
  for (const node of replaceFields(doc, mergeFieldLabel, kept.includes('comment')).content) {
    if (beginsDocument(node)) documents.push([])
    documents.at(-1)!.push(node)
  }
  const content = documents.flatMap(nodes => {
    notes = { footnotes: [], endnotes: [] }
    const plain = walk({ ...doc, content: nodes })
    const after = [...notes.footnotes, ...notes.endnotes]
    return after.length ? [...plain.content, { type: 'horizontalRule' }, ...after] : plain.content
  })
  return { ...doc, content }
}
