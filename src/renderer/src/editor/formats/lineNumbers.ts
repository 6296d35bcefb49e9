// Numbers of headings and clauses, for files that don't count these: each stands before the words of its line.
import type { MarkJson, NodeJson } from '../schema/json'
import { LineNumbers } from '../schema/lineNumbers'

const LETTERS = ['bold', 'italic', 'textStyle']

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
