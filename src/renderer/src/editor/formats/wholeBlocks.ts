// Lists, quotations and paragraphs with footnotes that fit a page stand on one, unless a document has full pages. Other word
// processors know no such rule, so files say it of each line. With facing margins all paragraphs do: Word files say that in
// the style of all text. In columns they go on in the next one, which no file can say: there it is nearest to leave them free.
import type { DocLayout } from '../pageLayout/model'
import type { NodeJson } from '../schema/json'
import { sectionsOf } from './sections'

const WHOLE = ['bulletList', 'orderedList', 'taskList', 'blockquote']

const hasFootnotes = ({ type, attrs, content = [] }: NodeJson): boolean =>
  (type === 'noteRef' && attrs?.kind !== 'endnote') || content.some(hasFootnotes)

const linesOf = (node: NodeJson): NodeJson[] =>
  node.type === 'paragraph' ? [node] : (node.content ?? []).flatMap(linesOf)

/** The lines of such blocks, each with whether it stays with the next one. */
function wholeLines({ content = [] }: NodeJson): Map<NodeJson, boolean> {
  const lines = new Map<NodeJson, boolean>()
  for (const block of content) {
    const isWhole =
      (WHOLE.includes(block.type) && !block.seen?.isCut) ||
      (block.type === 'paragraph' && hasFootnotes(block))
    const own = isWhole ? linesOf(block) : []
    for (const line of own) lines.set(line, line !== own.at(-1))
  }
  return lines
}

function linesInColumns({ content = [] }: NodeJson, layout: DocLayout): Set<NodeJson> {
  const sections = sectionsOf(content, layout).filter(({ columns }) => columns.count > 1)
  return new Set(sections.flatMap(({ nodes }) => nodes.flatMap(linesOf)))
}

/** For a file. */
export function withWholeBlocks<Doc extends NodeJson>(doc: Doc, layout: DocLayout): Doc {
  const lines = wholeLines(doc)
  const free = linesInColumns(doc, layout)
  const told = <Node extends NodeJson>(node: Node): Node => {
    if (free.has(node)) {
      const keepLines = Boolean(node.attrs?.keepLines)
      return layout.mirrorMargins ? { ...node, attrs: { ...node.attrs, keepLines } } : node
    }
    const staysWithNext = lines.get(node)
    if (staysWithNext !== undefined)
      return { ...node, attrs: { ...node.attrs, keepLines: true, ...(staysWithNext && { keepNext: true }) } }
    return node.content ? { ...node, content: node.content.map(told) } : node
  }
  return lines.size || free.size ? told(doc) : doc
}

const LINES = ['paragraph', 'heading', 'codeBlock']

/** For a file whose style of all text says nothing of that. */
export function withWholeLines<Doc extends NodeJson>(doc: Doc, layout: DocLayout): Doc {
  if (layout.fullPages) return doc
  const told = <Node extends NodeJson>(node: Node): Node => {
    if (LINES.includes(node.type))
      return { ...node, attrs: { ...node.attrs, keepLines: node.attrs?.keepLines ?? true } }
    return node.content ? { ...node, content: node.content.map(told) } : node
  }
  const whole = withWholeBlocks(doc, layout)
  return layout.mirrorMargins ? told(whole) : whole
}

/** Of a document that is being read from such a file: its blocks may change. */
export function freeWholeBlocks(doc: NodeJson): void {
  for (const [line, staysWithNext] of wholeLines(doc)) {
    const { keepLines, keepNext, ...attrs } = line.attrs ?? {}
    if (!keepLines) continue
    if (keepNext && !staysWithNext) attrs.keepNext = keepNext
    if (Object.keys(attrs).length) line.attrs = attrs
    else delete line.attrs
  }
}
