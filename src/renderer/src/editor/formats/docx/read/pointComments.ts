// Comments that mark a point and no text. Without a place nobody would see them, so they go on the nearest word; those on
// what is made anew here, such as lines of contents or what a field shows, on the node that stands for it.
import { commentsAttribute, commentsOn } from '../../../schema/commented'
import type { NodeJson } from '../../../schema/json'

/** A place in a text that has been read. */
export interface CommentPoint {
  node: NodeJson
  offset: number
}

export class PointComments {
  private readonly points = new Map<string, CommentPoint>()
  private readonly waiting = new Set<string>()
  private readonly onNodes = new Map<string, NodeJson>()

  /** Where a thread is named: after this text of its paragraph, or before all of it. */
  note(id: string, after: NodeJson | undefined): void {
    if (after?.text) this.points.set(id, { node: after, offset: after.text.length })
    else this.waiting.add(id)
  }

  /** A thread on text for which this node stands. */
  noteOn(id: string, node: NodeJson): void {
    this.onNodes.set(id, node)
  }

  /** A new text has been read. */
  follow(node: NodeJson): void {
    for (const id of this.waiting) this.points.set(id, { node, offset: 0 })
    this.waiting.clear()
  }

  anchor(doc: NodeJson): void {
    if (!this.points.size && !this.waiting.size && !this.onNodes.size) return
    const texts: { node: NodeJson; siblings: NodeJson[] }[] = []
    const placed = new Set<string>()
    const visit = ({ content = [] }: NodeJson) => {
      for (const node of content) {
        for (const id of commentsOn(node)) placed.add(id)
        if (node.text) texts.push({ node, siblings: content })
        else visit(node)
      }
    }
    visit(doc)
    for (const [id, node] of this.onNodes) {
      if (placed.has(id)) continue
      if (node.type === 'tableOfContents')
        node.attrs = { ...node.attrs, comments: commentsAttribute([...commentsOn(node), id]) }
      else node.marks = [...(node.marks ?? []), { type: 'comment', attrs: { id } }]
      placed.add(id)
    }
    const indexes = new Map(texts.map(({ node }, i) => [node, i]))
    const words = new Map<number, Word[]>()
    for (const id of new Set([...this.points.keys(), ...this.waiting])) {
      if (placed.has(id)) continue
      const point = this.points.get(id)
      const at = (point && indexes.get(point.node)) ?? texts.length - 1
      const next = texts.findIndex(({ node }, i) => i >= at && node.text!.trim())
      const index = next >= 0 ? next : texts.findLastIndex(({ node }) => node.text!.trim())
      if (index < 0) return
      const offset = index > at ? 0 : index === at && point ? point.offset : Number.MAX_SAFE_INTEGER
      words.set(index, [...(words.get(index) ?? []), { id, ...nearestWord(texts[index].node.text!, offset) }])
    }
    for (const [index, marked] of words) {
      const { node, siblings } = texts[index]
      siblings.splice(siblings.indexOf(node), 1, ...withComments(node, marked))
    }
  }
}

interface Word {
  id: string
  from: number
  to: number
}

function nearestWord(text: string, offset: number): Omit<Word, 'id'> {
  const words = [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => ({
    from: index,
    to: index + word.length,
  }))
  return words.find(({ to }) => to >= offset) ?? words.at(-1)!
}

function withComments(node: NodeJson, words: readonly Word[]): NodeJson[] {
  const text = node.text!
  const cuts = [...new Set([0, text.length, ...words.flatMap(({ from, to }) => [from, to])])].sort(
    (a, b) => a - b,
  )
  return cuts.slice(1).map((to, i) => {
    const comments = words
      .filter(word => word.to === to)
      .map(({ id }) => ({ type: 'comment', attrs: { id } }))
    const marks = [...(node.marks ?? []), ...comments]
    return { type: 'text', text: text.slice(cuts[i], to), ...(marks.length && { marks }) }
  })
}
