// Borders of cells. Left and right are those on screen, whichever way the table runs.
import type { Editor } from '@tiptap/core'
import type { TableRect } from '@tiptap/pm/tables'
import type { CellBorder, CellBorders } from '../../schema'
import { setAttrs } from '../../schema/attrsStep'
import { cellAt, cellsIn, run, tableIsRtl } from './grid'

type Side = keyof CellBorders

/** Whether a kind draws a side, by whether that lies on the selection's edge. */
const KINDS = {
  all: () => true,
  none: () => true,
  outside: (_side, onEdge) => onEdge,
  inside: (_side, onEdge) => !onEdge,
  insideH: (side, onEdge) => !onEdge && (side === 'top' || side === 'bottom'),
  insideV: (side, onEdge) => !onEdge && (side === 'left' || side === 'right'),
  top: (side, onEdge) => onEdge && side === 'top',
  bottom: (side, onEdge) => onEdge && side === 'bottom',
  left: (side, onEdge) => onEdge && side === 'left',
  right: (side, onEdge) => onEdge && side === 'right',
} satisfies Record<string, (side: Side, onEdge: boolean) => boolean>

export type BorderKind = keyof typeof KINDS

const OPPOSITE = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' } as const

/** The sides to draw by the position of their cell. A shared line is written on both cells, so that neither wins. */
function sidesOf(grid: TableRect, kind: BorderKind, isRtl: boolean): Map<number, Side[]> {
  const { top, bottom, left, right, map } = grid
  // Columns count from the right in a table that runs right to left, so there the cell on screen
  // to the left of column 1 is in column 2.
  const rightward = isRtl ? -1 : 1
  const steps: [Side, down: number, along: number][] = [
    ['top', -1, 0],
    ['bottom', 1, 0],
    ['left', 0, -rightward],
    ['right', 0, rightward],
  ]
  const sides = new Map<number, Side[]>()
  // A merged cell is met once for each grid square it covers, so a side can be listed twice;
  // applyBorders folds the repeats into one key.
  const add = (pos: number, side: Side) => sides.set(pos, [...(sides.get(pos) ?? []), side])
  for (let row = top; row < bottom; row++) {
    for (let col = left; col < right; col++) {
      const cell = cellAt(grid, row, col)
      for (const [side, down, along] of steps) {
        const [r, c] = [row + down, col + along]
        // Beyond the table there is no neighbour, and the line is written on the one cell alone.
        const neighbour = r >= 0 && r < map.height && c >= 0 && c < map.width ? cellAt(grid, r, c) : null
        const onEdge = r < top || r >= bottom || c < left || c >= right
        // Two squares of one merged cell have no line between them, so that step is skipped
        // whatever the kind.
        if (neighbour === cell || !KINDS[kind](side, onEdge)) continue
        add(cell, side)
        // The neighbour may lie outside the selection. Its side is the opposite one: a cell's
        // right is its neighbour's left.
        if (neighbour !== null) add(neighbour, OPPOSITE[side])
      }
    }
  }
  return sides
}

export function applyBorders(editor: Editor, kind: BorderKind, pen: CellBorder): boolean {
  // Removing writes an explicit 'none' on each side instead of deleting its key, and the pen is
  // ignored.
  const line = kind === 'none' ? { s: 'none' } : pen
  return run(editor, (tr, grid) => {
    const sides = sidesOf(grid, kind, tableIsRtl(tr.doc, grid))
    const touched = cellsIn(grid).filter(({ pos }) => sides.has(pos))
    // Old borders are spread first, so the drawn sides replace theirs and the others stay: 'top'
    // leaves a cell's bottom line as it was.
    setAttrs(tr, touched, ({ node, pos }) => ({
      borders: { ...node.attrs.borders, ...Object.fromEntries(sides.get(pos)!.map(side => [side, line])) },
    }))
  })
}
