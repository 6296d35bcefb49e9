// Envelopes: a landscape page with the sender in its corner and the address about the middle.
import type { DocLayout } from '../../pageLayout/model/settings'
import type { DocumentJson, NodeJson } from '../../schema/json'
import type { FieldMatch, RecipientRecord } from './addressBlock'
import { BARE_PAGE, linesOf, PX_PER_MM, paragraphOf, recordLines, type Stationery } from './stationery'

export interface EnvelopeSize {
  id: string
  label: string
  w: number // the short side, mm
  h: number
}

export const ENVELOPE_SIZES: readonly EnvelopeSize[] = [
  { id: 'DL', label: 'DL (110 × 220 مم)', w: 110, h: 220 },
  { id: 'C6', label: 'C6 (114 × 162 مم)', w: 114, h: 162 },
  { id: 'C65', label: 'C6/C5 (114 × 229 مم)', w: 114, h: 229 },
  { id: 'C5', label: 'C5 (162 × 229 مم)', w: 162, h: 229 },
  { id: 'C4', label: 'C4 (229 × 324 مم)', w: 229, h: 324 },
  { id: 'B5', label: 'B5 (176 × 250 مم)', w: 176, h: 250 },
  { id: '10', label: 'مقاس 10 (105 × 241 مم)', w: 104.8, h: 241.3 },
  { id: '9', label: 'مقاس 9 (98 × 225 مم)', w: 98.4, h: 225.4 },
  { id: 'Monarch', label: 'Monarch (98 × 191 مم)', w: 98.4, h: 190.5 },
]

/**
 * An id that is not in the list gets the first entry, DL, so the order of the list matters and it
 * must not be empty.
 */
export const sizeOf = (id: string) => ENVELOPE_SIZES.find(size => size.id === id) ?? ENVELOPE_SIZES[0]

const px = (mm: number) => Math.round(mm * PX_PER_MM)

export function envelopeLayout(size: string): Partial<DocLayout> {
  const { id, w, h } = sizeOf(size)
  // BARE_PAGE comes first so that the size, orientation and margins below win over its own. DL
  // goes by its name; the others are custom sizes whose customW is the short side, although the
  // page is landscape.
  return {
    ...BARE_PAGE,
    ...(id === 'DL' ? { size: 'DL' } : { size: 'Custom', customW: px(w), customH: px(h) }),
    orientation: 'landscape',
    marginTop: 40,
    marginBottom: 30,
    marginLeft: 48,
    marginRight: 48,
  }
}

/**
 * Both distances grow with the envelope: on DL, 0.17 of 110 mm leaves 18.7 mm below the sender,
 * and 0.31 of 220 mm sets the address in by 68.2 mm. The indent is taken from h because the long
 * side runs across a landscape page.
 */
function envelopePage(sender: string, address: NodeJson[], size: string): NodeJson[] {
  const { w, h } = sizeOf(size)
  return [
    paragraphOf(linesOf(sender), { spaceAfter: px(0.17 * w) }),
    paragraphOf(address, { indent: px(0.31 * h), spaceAfter: 0 }),
  ]
}

export const singleEnvelope = (sender: string, address: string, size: string): DocumentJson => ({
  type: 'doc',
  content: envelopePage(sender, linesOf(address), size),
})

export const envelopeTemplate = (sender: string, size: string) => singleEnvelope(sender, '', size)

export function envelopesDocument(
  records: readonly RecipientRecord[],
  columns: readonly string[],
  sender: string,
  size = 'DL',
  match?: FieldMatch,
): Stationery {
  // The break stands before an envelope, except at the first, so no empty page follows the last
  // one: three addresses get two breaks.
  const content = recordLines(records, columns, match).flatMap((address, at) => [
    ...(at ? [{ type: 'pageBreak' }] : []),
    ...envelopePage(sender, address, size),
  ])
  return { content: { type: 'doc', content }, layout: envelopeLayout(size) }
}
