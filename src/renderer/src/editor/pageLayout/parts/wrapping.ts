// Pictures that text keeps clear of, and the paragraphs that hold them.
//
// Such a picture stands on the page of its paragraph. The room that it takes there may push the paragraph to the next
// page; the picture goes along, the room is free again, and the paragraph comes back. Whoever goes round like this
// stays on the later page.
import type { Node as PmNode } from '@tiptap/pm/model'
import { placesOf } from '../../positions/places'

/** Whether the text keeps clear of a picture placed on its page. One page that starts in a paragraph has no room for it. */
function takesRoom({ posX, posY, wrapType, hidden }: Record<string, unknown>): boolean {
  const isPlaced = posX !== null && posX !== undefined && posY !== null && posY !== undefined
  return isPlaced && !hidden && wrapType !== 'front' && wrapType !== 'behind'
}

interface Holder {
  node: PmNode
  pos: number
}

/** The top-level blocks with such pictures, in order. */
export function wrappedHolders(doc: PmNode): Holder[] {
  const holders = new Map<PmNode, Holder>()
  for (const { node, pos } of placesOf(doc, 'image')) {
    if (!takesRoom(node.attrs)) continue
    const $pos = doc.resolve(pos)
    if ($pos.depth === 1) holders.set($pos.parent, { node: $pos.parent, pos: $pos.before() })
  }
  return [...holders.values()]
}

/** The passes over one state of a document, until nobody goes round any more. */
export class Rounds {
  private passes: { breaks: string; pages: Map<PmNode, number> }[] = []
  private readonly kept = new Map<PmNode, number>()

  firstPageOf = (node: PmNode): number => this.kept.get(node) ?? 0

  /** Tells of a pass; one that has come before means a round, and its first traveller is kept back. */
  add(breaks: string, holders: readonly Holder[], pageAt: (pos: number) => number): void {
    const pages = new Map(holders.map(({ node, pos }) => [node, pageAt(pos)]))
    const before = this.passes.findIndex(pass => pass.breaks === breaks)
    const round = before < 0 ? [] : this.passes.slice(before)
    this.passes.push({ breaks, pages })
    for (const { node } of holders) {
      const seen = round.map(pass => pass.pages.get(node) ?? 0)
      if (!seen.length || Math.min(...seen) === Math.max(...seen)) continue
      this.kept.set(node, Math.max(...seen))
      this.passes = []
      return
    }
  }
}
