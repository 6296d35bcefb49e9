// Circular references: the formulas that lead back to themselves, found by Tarjan's strongly connected components.
//
// A cell leads to the index's lists of readers over it, and a list to its readers. Cells share those lists, so that a
// column of running totals has a few edges for each row, not one for each pair of rows.

import type { Calc } from '../calc'
import { finish, STEP, type Steps } from '../model/slices'
import { type Reader, readersOf, type SheetCell } from './readers'

type Node = Reader | readonly Reader[]

interface Visit {
  node: Node
  number: number
  /** The lowest number that it leads to among the visits that are still open. */
  low: number
  next: readonly Node[]
  followed: number
}

/** The number of a node whose component is complete. */
const CLOSED = Number.POSITIVE_INFINITY

const isReader = (node: Node): node is Reader => !Array.isArray(node)

/** Sheet by sheet, row by row; without those whose file was calculated by iteration and still holds. */
export const circularCells = (calc: Calc): SheetCell[] => finish(circleSteps(calc))

export function* circleSteps(calc: Calc): Steps<SheetCell[]> {
  const { all, over } = yield* readersOf(calc, true)
  const numbers = new Map<Node, number>()
  const path: Visit[] = []
  const open: Node[] = []
  const circular = new Set<Node>()
  let turns = 0

  const enter = (node: Node) => {
    const number = numbers.size
    const next = isReader(node) ? over.get(node.sheet.id)!.piecesAt(node.r, node.c) : node
    numbers.set(node, number)
    open.push(node)
    path.push({ node, number, low: number, next, followed: 0 })
  }

  const leave = ({ node, number, low, next }: Visit) => {
    path.pop()
    if (low < number) {
      const before = path.at(-1)!
      before.low = Math.min(before.low, low)
      return
    }
    const component = open.splice(open.lastIndexOf(node))
    const isCircle = component.length > 1 || next.includes(node)
    for (const member of component) {
      numbers.set(member, CLOSED)
      if (isCircle) circular.add(member)
    }
  }

  for (const start of all) {
    if (!numbers.has(start)) enter(start)
    for (let visit = path.at(-1); visit; visit = path.at(-1)) {
      const node = visit.next[visit.followed++]
      if (!node) leave(visit)
      else if (numbers.has(node)) visit.low = Math.min(visit.low, numbers.get(node)!)
      else enter(node)
      if (++turns % (4 * STEP) === 0) yield
    }
  }
  if (!circular.size) return []
  const found = all.filter(
    reader => circular.has(reader) && !calc.isSettled(reader.sheet, reader.r, reader.c),
  )
  return found.map(({ sheet, r, c }) => ({ sheet, r, c }))
}
