// Pictures on pages that are lower than the others: the document shows all its sections on one paper.
import type { DocumentJson, NodeJson } from '../../../schema/json'
import { type DecodedPictures, fittedSize, loadImage, type PageHeights, pageHeights } from '../../pictures'
import type { SaveInput } from '../../records'
import { sectionsOf } from '../../sections'
import { carriedSections, heightsOn, openCarriedPages } from '../write/carriedPages'

/** Each picture that gets smaller also says what it was: so those of the file are known again. */
export function withLowPages(input: SaveInput): DocumentJson {
  const { doc, layout } = input
  const usual = pageHeights(input)
  const sections = sectionsOf(doc.content, layout)
  const fromFile = carriedSections({ carried: openCarriedPages(input), input }, sections)
  const heights = fromFile.map(one => heightsOn(one, layout, usual))
  if (heights.every(own => own.text >= usual.text)) return doc
  const known: DecodedPictures = new Map()
  let section = 0
  const content = doc.content.map(node => {
    const own = heights[node.type === 'sectionBreak' ? section++ : section]
    return own.text < usual.text ? fitted(node, own, known) : node
  })
  return { ...doc, content }
}

function fitted<Node extends NodeJson>(node: Node, heights: PageHeights, known: DecodedPictures): Node {
  const { type, attrs = {}, content } = node
  if (type !== 'image')
    return content ? { ...node, content: content.map(child => fitted(child, heights, known)) } : node
  const picture = loadImage(attrs, known)
  if (!picture) return node
  const { width, height } = fittedSize(picture, attrs, Number.POSITIVE_INFINITY, heights)
  return height < picture.height
    ? { ...node, attrs: { ...attrs, width, height, was: attrs.was ?? attrs } }
    : node
}
