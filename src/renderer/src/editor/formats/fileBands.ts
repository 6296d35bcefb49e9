// The header or footer of an opened Word file as blocks of a text, for files of other kinds: with what was set anew in it, and its
// pictures in themselves.
import { type Carried, dataUrl, openParts, pictureType } from '../../office'
import { reworded } from '../pageLayout/draw/rewordedBand'
import { type BandKind, type DocLayout, pageDimensions, todayInBands } from '../pageLayout/model'
import { cleanCarriedPages, heldBands } from '../pageLayout/model/carried'
import type { NodeJson } from '../schema/json'
import { isParagraph } from '../schema/sides'
import { tabStopsText } from '../schema/tabStops'
import type { BandSource } from './bandLines'
import { textWidth } from './sections'

/** Pictures that all kinds of files can hold. */
const KEPT = ['image/png', 'image/jpeg']
const USUAL_DISTANCE = 48 // px from the paper's edge

/** About where the line stands on the page that a picture belongs to. */
function lineTop(layout: DocLayout, kind: BandKind, { height }: Record<string, any>): number {
  const distance = layout[`${kind}Distance`] || USUAL_DISTANCE
  return kind === 'header' ? distance : pageDimensions(layout).h - distance - (Number(height) || 0)
}

/** By the name of their part, unless they stand in the header itself. */
export function addressesIn(carried: Carried | undefined): (src: unknown) => string | null {
  const parts = openParts(carried)
  return src => {
    const name = String(src ?? '')
    if (name.startsWith('data:')) return name
    const bytes = parts?.bytes(name)
    const type = bytes && pictureType(bytes)
    return type && KEPT.includes(type) ? dataUrl(type, bytes) : null
  }
}

/** As in the text, deletions are accepted, and hidden objects left out. */
const isShown = ({ attrs, marks }: NodeJson) =>
  !attrs?.hidden && !marks?.some(({ type }) => type === 'deletion')

/** That of the usual pages, or of the first one alone; null where the document has one of its own settings, or none. */
export function fileBand(
  { layout, title, carried }: BandSource,
  kind: BandKind,
  of: 'default' | 'first' = 'default',
): NodeJson[] | null {
  const pages = cleanCarriedPages(carried)
  const held = pages && heldBands(pages, layout, kind)
  const section = pages && (of === 'first' ? Object.values(pages.sections)[0] : pages.sections[pages.last])
  const part = section?.[kind][of]
  const shown = part && pages?.shown[part]
  if (!shown || !held?.pages.includes(of)) return null
  const addressOf = addressesIn(carried)
  const written = (node: NodeJson): NodeJson => {
    const { type, attrs = {}, content } = node
    if (type === 'image') {
      const place = attrs.fromParagraph && { posY: lineTop(layout, kind, attrs) + (Number(attrs.posY) || 0) }
      return { ...node, attrs: { ...attrs, ...place, src: addressOf(attrs.src) } }
    }
    if (type === 'docField') {
      const shown: Record<string, string> = { title, date: todayInBands() }
      return { ...node, attrs: { ...attrs, cached: shown[attrs.kind] ?? attrs.cached } }
    }
    const tabStops = attrs.stops?.length ? tabStopsText(attrs.stops) : null
    const line = isParagraph(type) ? { attrs: { ...attrs, tabStops, suppressLineNumbers: true } } : {}
    return { ...node, ...line, ...(content && { content: content.filter(isShown).map(written) }) }
  }
  const width = textWidth(layout)
  return reworded(shown, held.changesOf(part!), { kind, width, looks: layout.fileLooks }).map(written)
}
