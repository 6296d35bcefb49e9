// A list with levels down the rows of a table. An item in a cell has none above it there to come under: these lines are clauses,
// which count wherever they stand.
import type { Attrs, Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { CellSelection, cellAround, TableMap } from '@tiptap/pm/tables'
import { isItem } from '../../../lib/listItems'
import { selectedParagraphs } from '../../../lib/selectedParagraphs'
import type { EditorContext } from '../../actions'
import { edit } from '../../actions/edit'
import { firstOf, listsOfColumns } from '../../paragraph/columnNumbers'
import { listOfLine, NUMBER_LEVELS } from '../../schema/lineNumbers'
import { formOfLevel, fullStyle, LIST_STEP } from '../../schema/numberForm'
import { isClause, leaveListsFor } from '../../styles'

const FIGURE = 10 // px, with its full stop

/** What lines on each level of a list have in their attributes. */
const levelsOf = (numberList: string, style: string | null) =>
  Array.from({ length: NUMBER_LEVELS }, (_, level) => {
    const above = Array.from({ length: level + 1 }, (_, at) => at)
    const formats = above.map(at => formOfLevel(style, at).format)
    const { before, after } = formOfLevel(style, level)
    const figures = style?.startsWith('multilevel') ? above : [level]
    const shown = before + figures.map(at => `%${at + 1}`).join('.') + after
    const room = LIST_STEP + (figures.length - 1) * FIGURE
    const numbered = `${level}|${formats}|${shown}`
    return { numbered, numberList, indent: level * LIST_STEP + room, textIndent: -room }
  })

/** A line of a table: its place there, the outermost list that it has in its cell, and how many items are around its own. */
interface Line {
  node: PmNode
  top: number
  left: number
  list: number | null
  /** What that list counts from. */
  start: number
  isFirst: boolean
  level: number
  /** With a bullet, or below the number of its item. */
  isOther: boolean
}

function lineAt($line: ResolvedPos, table: PmNode): Line | undefined {
  const $cell = cellAround($line)
  if ($cell?.node(-1) !== table) return undefined
  const depth = $cell.depth + 2
  const around = Array.from({ length: $line.depth - depth + 1 }, (_, i) => $line.node(depth + i))
  const level = around.filter(isItem).length - 1
  const { top, left } = TableMap.get(table).findCell($cell.pos - $cell.start(-1))
  return {
    node: $line.nodeAfter!,
    top,
    left,
    list: level < 0 ? null : $line.before(depth),
    start: level < 0 ? 1 : firstOf($line.node(depth)),
    isFirst: level === 0 && $line.index(depth) === 0 && $line.index() === 0,
    level: Math.max(0, level),
    isOther:
      level >= 0 && ($line.index() > 0 || around.some(({ type }) => /^(bullet|task)List$/.test(type.name))),
  }
}

/** Each column has a list of its own, which begins where it began before. `levelOf` tells where a line comes; nowhere if it is not meant. */
function number(
  { editor, actions }: EditorContext,
  cells: CellSelection,
  style: string | null,
  levelOf: (line: Line) => number | undefined,
): boolean {
  const { tr } = editor.state
  const own = tr.selection
  const table = cells.$anchorCell.node(-1)
  const lines = selectedParagraphs(cells).map(({ pos }) => lineAt(tr.doc.resolve(pos), table))
  const { numberLevels = [] } = actions.layout
  const taken = new Set(numberLevels.map(listOfLine))
  const lists = new Map<number, Attrs[]>()
  for (const line of lines) {
    if (!line || lists.has(line.left) || levelOf(line) === undefined) continue
    let i = 1
    while (taken.has(`list_${i}`)) i++
    taken.add(`list_${i}`)
    lists.set(line.left, levelsOf(`list_${i}`, style))
  }
  const begun = new Set<number>()
  return edit(editor, () => {
    leaveListsFor({ tr: tr.setSelection(cells) })
    selectedParagraphs(tr.selection).forEach(({ node, pos }, i) => {
      const line = lines[i]
      const level = line && levelOf(line)
      if (!line || level === undefined) return
      const numberFrom = !begun.has(line.left) && line.start > 1 ? String(line.start) : null
      begun.add(line.left)
      const attrs = { ...node.attrs, ...lists.get(line.left)![level], numberFrom, formerNumber: null }
      tr.setNodeMarkup(pos, null, attrs, node.marks)
    })
    editor.view.dispatch(tr.setSelection(own.map(tr.doc, tr.mapping)))
    actions.setLayout({
      numberLevels: [...numberLevels, ...([...lists.values()].flat() as typeof numberLevels)],
    })
  })
}

const isText = ({ type, content }: PmNode) => type.name === 'paragraph' && content.size > 0

/** False where no rows are selected, or clauses, which have their list already. */
export function numberRows(context: EditorContext, style: string): boolean {
  const { doc, selection } = context.editor.state
  if (!(selection instanceof CellSelection)) return false
  const table = selection.$anchorCell.node(-1)
  const lines = selectedParagraphs(selection).flatMap(({ pos }) => lineAt(doc.resolve(pos), table) ?? [])
  const written = lines.filter(({ node }) => isText(node))
  if (new Set(written.map(({ top }) => top)).size < 2 || written.some(({ node }) => isClause(node)))
    return false
  return number(context, selection, style, ({ node, level }) => (isText(node) ? level : undefined))
}

/**
 * The selected items come a level deeper where the first of them have none above in their cells, but their numbers count on down the
 * column. False elsewhere: items move by themselves, or have none above to come under.
 */
export function deepenRows(context: EditorContext): boolean {
  const { doc, selection } = context.editor.state
  const $cell = cellAround(selection.$from)
  if (!$cell) return false
  const table = $cell.node(-1)
  const start = $cell.start(-1)
  const selected = selectedParagraphs(selection)
  const stuck = selected.flatMap(({ pos }) => {
    const line = lineAt(doc.resolve(pos), table)
    return line?.isFirst && doc.nodeAt(line.list!)!.type.name === 'orderedList' ? [line.list!] : []
  })
  const counted = new Set<number>()
  for (const list of stuck) {
    if (counted.has(list)) continue
    const column = [...listsOfColumns(doc, [list])]
    if (Math.min(...column) === list) return false
    for (const one of column) counted.add(one)
  }
  if (!counted.size) return false

  const map = TableMap.get(table)
  const places = [...counted].map(list => map.findCell(doc.resolve(list).before() - start))
  const [top, left] = [Math.min(...places.map(one => one.top)), Math.min(...places.map(one => one.left))]
  const [bottom, right] = [
    Math.max(...places.map(one => one.bottom)),
    Math.max(...places.map(one => one.right)),
  ]
  const cellAt = (row: number, column: number) => start + map.map[row * map.width + column]
  const cells = CellSelection.create(doc, cellAt(top, left), cellAt(bottom - 1, right - 1))
  const all = selectedParagraphs(cells).map(({ pos }) => lineAt(doc.resolve(pos), table))
  const isForeign = ({ node, list, isOther }: Line) =>
    isClause(node) || isOther || (list !== null && !counted.has(list))
  if (all.some(line => !line || isForeign(line))) return false

  const moved = new Set(selected.map(({ node }) => node))
  const style = fullStyle({ type: 'orderedList', attrs: doc.nodeAt(stuck[0])!.attrs })
  return number(context, cells, style, ({ node, list, level }) =>
    list === null ? undefined : Math.min(NUMBER_LEVELS - 1, level + (moved.has(node) ? 1 : 0)),
  )
}
