// Numbers of headings, clauses and captions on their way into files.
import { beginsDocument } from '../schema'
import type { MarkJson, NodeJson } from '../schema/json'
import { FIRST, LineNumbers, listOfLine, numberParts } from '../schema/lineNumbers'

/** In files a list begins anew with a line, and not with a document in the text: with the first that stands there. */
export function withBegunNumbers<T extends NodeJson>(doc: T): T {
  if (!doc.content?.some(beginsDocument)) return doc
  let begun: Set<string> | undefined
  const isFirst = (name: string) => begun !== undefined && !begun.has(name) && begun.add(name)
  const visit = <Node extends NodeJson>(node: Node): Node => {
    const { type, attrs = {}, marks } = node
    if (beginsDocument(node)) begun = new Set()
    const content = node.content && { content: node.content.map(visit) }
    if (type === 'seqField' && !marks?.some(one => one.type === 'deletion') && isFirst(`SEQ ${attrs.label}`))
      return { ...node, attrs: { ...attrs, from: FIRST } }
    if (!attrs.numbered || !isFirst(listOfLine(attrs))) return content ? { ...node, ...content } : node
    const above = '.'.repeat(numberParts(attrs.numbered).level)
    return { ...node, ...content, attrs: { ...attrs, numberFrom: attrs.numberFrom ?? `${above}${FIRST}` } }
  }
  return visit(doc)
}

const LETTERS = ['bold', 'italic', 'textStyle']

/** For those that don't count these: each number stands before the words of its line. */
export function lineNumbersAsText<T extends NodeJson>(doc: T): T {
  const numbers = new LineNumbers()
  const visit = <Node extends NodeJson>(node: Node): Node => {
    const { attrs, content } = node
    if (!attrs?.numbered) return content ? { ...node, content: content.map(visit) } : node
    const text = numbers.next(attrs) + (attrs.textIndent < 0 ? '\t' : ' ')
    const marks = (content?.find(one => one.text)?.marks ?? []).filter(({ type }: MarkJson) =>
      LETTERS.includes(type),
    )
    const number = { type: 'text', text, ...(marks.length && { marks }) }
    return { ...node, attrs: { ...attrs, numbered: null }, content: [number, ...(content ?? [])] }
  }
  return visit(doc)
}
