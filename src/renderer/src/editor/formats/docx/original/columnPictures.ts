// Pictures and tables in columns, or between new margins: other programs don't make them as narrow as they stand there.
import type { DocumentJson, NodeJson } from '../../../schema'
import type { SaveInput } from '../../records'
import { columnWidth, sectionsOf } from '../../sections'
import { withNarrowTables } from '../../tableLooks'
import { carriedSections, lineRoom, openCarriedPages } from '../write/carriedPages'

/**
 * A copy whose pictures say how much room their column has, and whose tables are as wide as they stand in it. Where the
 * file has the same room, its own stay as they are there.
 */
export function withRoomInColumns(input: SaveInput, areOfFile: boolean): DocumentJson {
  const { doc, layout } = input
  const sections = sectionsOf(doc.content, layout)
  const fromFile = areOfFile ? [] : carriedSections({ carried: openCarriedPages(input), input }, sections)
  const rooms = sections.map((section, i) => {
    const shown = columnWidth(section.columns, layout)
    if (areOfFile) return { shown, room: section.columns.count > 1 ? shown : Number.POSITIVE_INFINITY }
    return { shown, room: lineRoom(section, fromFile[i], layout) / 15 }
  })
  let section = 0
  const content = doc.content.map(node => {
    if (node.type === 'sectionBreak') section++
    const { shown, room } = rooms[section]
    if (!Number.isFinite(room)) return node
    const fitted = withRoom(node, room, areOfFile)
    return areOfFile
      ? fitted
      : withNarrowTables(room > shown ? onWiderPaper(fitted, room / shown, room) : fitted)
  })
  return { ...doc, content }
}

function withRoom(node: NodeJson, room: number, isOfFile: boolean): NodeJson {
  if (node.type !== 'image') {
    return node.content
      ? { ...node, content: node.content.map(inner => withRoom(inner, room, isOfFile)) }
      : node
  }
  const was = node.attrs?.was ?? node.attrs
  // One that has a place on the page is as wide there as it is.
  const isChanged = !isOfFile && was?.width > room && typeof was.posX !== 'number'
  return { ...node, attrs: { ...node.attrs, room, was: isChanged ? { ...was, room } : was } }
}

const sumOf = (widths: readonly number[]) => widths.reduce((sum, width) => sum + width, 0)

/**
 * The document shows all sections on one paper: a table that is narrower there may have its own width in the file. The
 * room in its cells grows as it does itself, by `part`; that of a line is known.
 */
function onWiderPaper(node: NodeJson, part: number, room?: number): NodeJson {
  const shown = node.seen?.narrowed
  const own: number[] = node.content?.[0]?.content?.flatMap(({ attrs }) => attrs?.colwidth ?? []) ?? []
  const isWider = !!shown && sumOf(own) > (room ?? sumOf(shown) * part)
  const inside = shown && !isWider ? Number.POSITIVE_INFINITY : part
  const content = node.content?.map(inner => onWiderPaper(inner, inside, shown ? undefined : room))
  const inner = content ? { ...node, content } : node
  if (!shown) return inner
  return {
    ...inner,
    seen: { ...node.seen, narrowed: isWider ? shown.map(width => width * part) : undefined },
  }
}
