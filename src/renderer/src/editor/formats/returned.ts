// A text's pictures as they are when its Word file is opened again: drawings have become pictures, formulas are set anew,
// and each has the size of its place. By this a comparison knows what nobody has changed.
import type { DocLayout } from '../pageLayout/model'
import type { DocumentJson, NodeJson } from '../schema/json'
import { withReadEquations } from './docx/equations'
import { type DecodedPictures, fittedSize, loadImage, pageHeights } from './pictures'
import { columnWidth, sectionsOf } from './sections'
import { withWordPictures } from './writers'

export const asReturned = async (doc: DocumentJson, layout: DocLayout): Promise<DocumentJson> =>
  withSizes(await withReadEquations(await withWordPictures(doc)), layout)

/** A picture without a size of its own is written as wide as its column lets it be. Cells and boxes are left as they are. */
function withSizes(doc: DocumentJson, layout: DocLayout): DocumentJson {
  const known: DecodedPictures = new Map()
  const heights = pageHeights({ layout })
  const rooms = new Map<NodeJson, number>()
  for (const { nodes, columns } of sectionsOf(doc.content, layout))
    for (const node of nodes) rooms.set(node, columnWidth(columns, layout))
  const sized = <T extends NodeJson>(node: T, room: number): T => {
    const { type, attrs, content } = node
    if (type === 'table' || type === 'textBox') return node
    if (content) return { ...node, content: content.map(child => sized(child, room)) }
    if (type !== 'image' || !attrs || (attrs.width && attrs.width <= room)) return node
    const picture = loadImage(attrs, known, room)
    if (!picture) return node
    const { width, height } = fittedSize(picture, attrs, room, heights)
    return { ...node, attrs: { ...attrs, width: Math.round(width), height: Math.round(height) } }
  }
  return {
    ...doc,
    content: doc.content.map(node => (rooms.has(node) ? sized(node, rooms.get(node)!) : node)),
  }
}
