// Ends of pages and columns inside what a node draws by itself, such as a table of contents.
import type { EditorView } from '@tiptap/pm/view'

/** A page's end inside a node that draws its own lines: put there by hand once the node is on screen. */
export interface DrawnTurn {
  pos: number
  line: number
  key: string
  draw: () => HTMLElement
  /** How far the lines after it stand to the side, where margins face each other. */
  left: number
}

export class DrawnTurns {
  private shown: { element: HTMLElement; key: string }[] = []

  constructor(private readonly view: EditorView) {}

  /** Such a node wipes what stands in it whenever it draws itself anew, so this is looked at in every pass. */
  place(turns: readonly DrawnTurn[]): void {
    const isPlaced =
      turns.length === this.shown.length &&
      turns.every(({ key }, i) => this.shown[i].key === key && this.shown[i].element.isConnected)
    if (isPlaced) return
    for (const { element } of this.shown) {
      for (let line = element.nextElementSibling; line instanceof HTMLElement; line = line.nextElementSibling)
        line.style.translate = ''
      element.remove()
    }
    const lines = turns.map(({ pos, line }) => {
      const dom = this.view.nodeDOM(pos)
      return dom instanceof HTMLElement ? (dom.children[line] ?? null) : null
    })
    this.shown = turns.map(({ key, draw, left }, i) => {
      const element = draw()
      for (let line = lines[i]; line instanceof HTMLElement; line = line.nextElementSibling)
        line.style.translate = left ? `${left}px` : ''
      lines[i]?.before(element)
      return { element, key }
    })
  }
}
