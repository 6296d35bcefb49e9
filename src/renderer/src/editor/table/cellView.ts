// Cells on screen take new attributes in place. Drawn anew, each of a long table would be laid out from nothing.
import { Extension } from '@tiptap/core'
import type { NodeType, Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { cached } from '../../../../common/cached'

type Drawn = [tag: string, attributes: Record<string, unknown>]

const MOST_LOOKS = 1000
const looksOf = cached((_type: NodeType) => new Map<string, Drawn>())

/** The thousands of cells of a table have few looks, and the framework takes long over each. */
function drawn(cell: PmNode): Drawn {
  const looks = looksOf(cell.type)
  const key = JSON.stringify(cell.attrs)
  const known = looks.get(key)
  if (known) return known
  const look = cell.type.spec.toDOM!(cell) as unknown as Drawn
  if (looks.size >= MOST_LOOKS) looks.clear()
  looks.set(key, look)
  return look
}

function dress(dom: HTMLElement, before: Drawn[1], now: Drawn[1]): void {
  for (const name in { ...before, ...now }) {
    const value = now[name]
    if (value === before[name]) continue
    if (value == null) dom.removeAttribute(name)
    else dom.setAttribute(name, String(value))
  }
}

/** The height that a cell's content is cut to; 0 for a cell that grows with it. */
const exactHeight = ({ attrs }: PmNode): number =>
  attrs.heightRule === 'exact' && attrs.rowspan === 1 ? (attrs.cellHeight ?? 0) : 0

/** A cell itself is never lower than what it holds. */
function clipIn(cell: HTMLElement, height: number): HTMLElement {
  const clip = cell.appendChild(document.createElement('div'))
  clip.className = 'cell-clip'
  clip.style.setProperty('--cell-height', `${height}px`)
  return clip
}

function cellView(first: PmNode): NodeView {
  let shown = first
  let [tag, attributes] = drawn(first)
  const dom = document.createElement(tag)
  dress(dom, {}, attributes)
  const height = exactHeight(first)
  return {
    dom,
    contentDOM: height ? clipIn(dom, height) : dom,
    update(node) {
      if (node.type !== shown.type || exactHeight(node) !== height) return false
      if (!node.sameMarkup(shown)) {
        const [, now] = drawn(node)
        dress(dom, attributes, now)
        attributes = now
      }
      shown = node
      return true
    },
  }
}

export const CellViews = Extension.create({
  name: 'cellViews',
  addProseMirrorPlugins: () => [
    new Plugin({ props: { nodeViews: { tableCell: cellView, tableHeader: cellView } } }),
  ],
})
