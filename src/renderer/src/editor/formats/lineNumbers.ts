// Numbers of headings and clauses on their way into files.
import type { MarkJson, NodeJson } from '../schema/json'
import { FIRST, LineNumbers, listOfLine, numberParts } from '../schema/lineNumbers'

/** In files a list begins anew with a line, and not below a break: with the first that stands there. */
export function withBegunNumbers<T extends NodeJson>(doc: T): T {
  if (!doc.content?.some(({ attrs }) => attrs?.numbersAnew)) return doc
  let begun: Set<string> | undefined
  const visit = <Node extends NodeJson>(node: Node): Node => {
    const { attrs, content } = node
    if (attrs?.numbersAnew) begun = new Set()
    const list = attrs?.numbered ? listOfLine(attrs) : null
    if (!begun || list === null || begun.has(list))
      return content ? { ...node, content: content.map(visit) } : node
    begun.add(list)
    const above = '.'.repeat(numberParts(attrs!.numbered).level)
    return { ...node, attrs: { ...attrs, numberFrom: attrs!.numberFrom ?? `${above}${FIRST}` } }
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
