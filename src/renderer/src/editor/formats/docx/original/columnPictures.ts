// Pictures in columns, or between new margins: other programs don't make them as narrow as they stand there.
import type { DocLayout } from '../../../pageLayout/model'
import type { DocumentJson, NodeJson } from '../../../schema'
import { columnWidth, sectionsOf } from '../../sections'

/** A copy whose pictures say how much room their column has. Where the file has the same, its own stay as they are there. */
export function withRoomInColumns(doc: DocumentJson, layout: DocLayout, areOfFile: boolean): DocumentJson {
  const rooms = sectionsOf(doc.content, layout).map(({ columns }) =>
    columns.count > 1 || !areOfFile ? columnWidth(columns, layout) : Number.POSITIVE_INFINITY,
  )
  let section = 0
  const content = doc.content.map(node => {
    if (node.type === 'sectionBreak') section++
    return Number.isFinite(rooms[section]) ? withRoom(node, rooms[section], areOfFile) : node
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
