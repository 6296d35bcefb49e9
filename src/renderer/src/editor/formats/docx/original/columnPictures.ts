// Pictures in columns, or between new margins: other programs don't make them as narrow as they stand there.
import type { DocumentJson, NodeJson } from '../../../schema'
import type { SaveInput } from '../../records'
import { sectionsOf } from '../../sections'
import { isMoved, type LineRoom } from './lineRooms'

/**
 * A copy whose pictures say how much room their line has. Where that is the file's, its own stay as they are there. `rooms`
 * are those of the sections.
 */
export function withRoomOfPictures(
  { doc, layout }: Pick<SaveInput, 'doc' | 'layout'>,
  rooms: readonly LineRoom[],
): DocumentJson {
  const sections = sectionsOf(doc.content, layout)
  let section = 0
  const content = doc.content.map(node => {
    if (node.type === 'sectionBreak') section++
    const room = rooms[section]
    const isNew = isMoved(room)
    return isNew || sections[section].columns.count > 1 ? withRoom(node, room.is, isNew) : node
  })
  return { ...doc, content }
}

function withRoom(node: NodeJson, room: number, isNew: boolean): NodeJson {
  if (node.type !== 'image') {
    return node.content ? { ...node, content: node.content.map(inner => withRoom(inner, room, isNew)) } : node
  }
  const was = node.attrs?.was ?? node.attrs
  // One that has a place on the page is as wide there as it is.
  const isChanged = isNew && was?.width > room && typeof was.posX !== 'number'
  return { ...node, attrs: { ...node.attrs, room, was: isChanged ? { ...was, room } : was } }
}
