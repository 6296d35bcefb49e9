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
  private shown: { element: HTMLElement; key: string; left: number }[] = []

  constructor(private readonly view: EditorView) {}

  /** A node may be drawn by another element than before, so this is looked at in every pass. */
  place(turns: readonly DrawnTurn[]): void {
    const next = [...turns]
      .sort((a, b) => a.pos - b.pos || a.line - b.line)
      .map(turn => ({ ...turn, key: [turn.line, turn.left, turn.key].join('|') }))
    const isPlaced =
      next.length === this.shown.length &&
      next.every(({ key }, i) => this.shown[i].key === key && this.shown[i].element.isConnected)
    if (!isPlaced) this.replace(next)
    // Also where all ends are placed: the node may have drawn more lines since.
    for (const [i, { element, left }] of this.shown.entries())
      moveLines(element, this.shown[i + 1]?.element, left)
  }

  private replace(turns: readonly (DrawnTurn & { key: string })[]): void {
    for (const { element } of this.shown) {
      moveLines(element, undefined, 0)
      element.remove()
    }
    const lines = turns.map(({ pos, line }) => {
      const dom = this.view.nodeDOM(pos)
      return dom instanceof HTMLElement ? (dom.children[line] ?? null) : null
    })
    this.shown = turns.map(({ key, draw, left = 0 }, i) => {
      const element = draw()
      lines[i]?.before(element)
      return { element, key, left }
    })
  }
}

/** All lines between two ends of pages stand so far to the side. */
function moveLines(end: Element, next: Element | undefined, left: number): void {
  const translate = left ? `${left}px` : ''
  for (let line = end.nextElementSibling; line && line !== next; line = line.nextElementSibling)
    if (line instanceof HTMLElement && line.style.translate !== translate) line.style.translate = translate
}
