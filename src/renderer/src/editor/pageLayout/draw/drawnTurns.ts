// Ends of pages and columns inside what a node draws by itself, such as a table of contents.
import type { EditorView } from '@tiptap/pm/view'

/** A page's or column's end inside a node that draws its own lines: put there by hand once the node is on screen. */
export interface DrawnTurn {
  pos: number
  line: number
  key: string
  draw: () => HTMLElement
  /** How far the lines after it stand to the side: in another column, or where margins face each other. */
  left?: number
}

export class DrawnTurns {
  private shown: { element: HTMLElement; key: string }[] = []

  constructor(private readonly view: EditorView) {}

  /** A node may be drawn by another element than before, so this is looked at in every pass. */
  place(turns: readonly DrawnTurn[]): void {
    const next = [...turns]
      .sort((a, b) => a.pos - b.pos || a.line - b.line)
      .map(turn => ({ ...turn, key: [turn.line, turn.left, turn.key].join('|') }))
    const isPlaced =
      next.length === this.shown.length &&
      next.every(({ key }, i) => this.shown[i].key === key && this.shown[i].element.isConnected)
    if (isPlaced) return
    for (const { element } of this.shown) {
      moveFrom(element, 0)
      element.remove()
    }
    const lines = next.map(({ pos, line }) => {
      const dom = this.view.nodeDOM(pos)
      return dom instanceof HTMLElement ? (dom.children[line] ?? null) : null
    })
    this.shown = next.map(({ key, draw, left = 0 }, i) => {
      const element = draw()
      lines[i]?.before(element)
      moveFrom(element, left)
      return { element, key }
    })
  }
}

/** All lines after a page's end stand so far to the side, up to those that the next one moves. */
function moveFrom(end: Element, left: number): void {
  for (let line = end.nextElementSibling; line instanceof HTMLElement; line = line.nextElementSibling)
    line.style.translate = left ? `${left}px` : ''
}
