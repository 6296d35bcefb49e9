// How tables look that go on on another page or in another column, gathered while their ends are drawn.
import type { Decoration } from '@tiptap/pm/view'
import type { Pass } from '../contributor'
import type { ColumnRows, HeldRows, SplitInfo } from '../model/cut'
import { HELD_ROW, LEANING_ROWS } from '../model/rowsApart'
import { nodeLook } from './looks'
import { rowsApart } from './tables'

export class CutTables {
  private readonly cut = new Set<number>()
  private readonly held = new Map<number, { height: number; gaps: number }>()
  private readonly apart = new Map<number, ColumnRows>()

  constructor(private readonly pass: Pass) {}

  private get doc() {
    return this.pass.view.state.doc
  }

  /** A page ends between two rows. */
  endAt(pos: number): void {
    const $pos = this.doc.resolve(pos)
    this.cut.add($pos.before($pos.depth))
  }

  /** Its rows stand one by one, if the table goes on as in a column. */
  goOnAt(pos: number, split?: SplitInfo): void {
    if (split?.kind === 'block' && split.rows) this.apart.set(this.doc.resolve(pos).before(), split.rows)
  }

  /** Rows of the block at `start` keep their heights; the one that is cut also takes what stands between the pages. */
  hold(start: number, { heights, cut, longer }: HeldRows, between: { height: number; gap: number }): void {
    for (const [at, height] of heights) {
      const row = this.held.get(start + at) ?? { height, gaps: 0 }
      if (at === cut) {
        row.height += longer + between.height
        row.gaps += between.gap
      }
      this.held.set(start + at, row)
    }
  }

  /** Whether a node is a row of a table whose rows are drawn together. */
  drawsTogether(pos: number): boolean {
    return [...this.apart].some(
      ([from, { isTogether }]) => isTogether && from < pos && pos < from + this.doc.nodeAt(from)!.nodeSize,
    )
  }

  /** `rowLefts` tells how far to the side rows stand that are drawn together. */
  looks(rowLefts: ReadonlyMap<number, number>): Decoration[] {
    const { doc } = this
    const { layout, box } = this.pass
    const looks: Decoration[] = []
    const add = (pos: number, attributes: Record<string, string>) =>
      looks.push(nodeLook(pos, pos + doc.nodeAt(pos)!.nodeSize, attributes))
    // Also when its rows stay where they are: the other kind of lines would change their heights, and so the cuts.
    const hasShifts = layout.mirrorMargins && box.left !== box.right
    // Rows that stand one by one have lines of their own.
    for (const pos of this.cut)
      add(pos, { class: `pw-split-table${hasShifts && !this.apart.has(pos) ? ` ${LEANING_ROWS}` : ''}` })
    for (const [pos, { height, gaps }] of this.held)
      add(pos, { style: `--row-height: ${height}px; --row-gaps: ${gaps}px`, class: HELD_ROW })
    for (const [pos, rows] of this.apart) looks.push(...rowsApart(doc, pos, rows, rowLefts))
    return looks
  }
}
