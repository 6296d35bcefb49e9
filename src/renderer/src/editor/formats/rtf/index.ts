// Rich Text Format files: plain ASCII, with every other letter as an escape.
import { designOf } from '../../design'
import { withDirections } from '../../schema/sides'
import { mostlyRtl } from '../cssTerms'
import { pageHeights } from '../pictures'
import { expandToc } from '../plain'
import type { SaveInput } from '../records'
import { sectionsOf, textColumns } from '../sections'
import { bandsRtf, documentRtf, pageBordersRtf, sectionRtf } from './pages'
import { RtfWriter } from './writer'

export { escapeRtf } from './text'

/** For a document in its plain form, whose pictures are embedded as PNG or JPEG. */
export function rtfBytes(input: SaveInput): Uint8Array {
  const { doc, layout, title, toc, home, comments, carried } = input
  const ready = expandToc(withDirections(doc, home), toc, true)
  const writer = new RtfWriter(designOf(layout), ready, comments ?? [], pageHeights(input))
  const bands = bandsRtf({ layout, title, carried }, writer.tables)
  const borders = pageBordersRtf(layout, writer.tables)
  const sections = sectionsOf(ready.content, layout).map((section, i) => {
    writer.columns = textColumns(section.columns, layout)
    writer.width = writer.columns.width
    const settings = sectionRtf(section, layout, mostlyRtl(section.nodes))
    return `${settings}${borders}\n${i ? '' : bands}${writer.blocks(section.nodes, 0)}`
  })
  const text = [
    '{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0',
    writer.tables.toRtf(mostlyRtl(ready.content)),
    // Between two paragraphs stands the larger of their distances.
    `\n\\htmautsp${documentRtf(layout)}\n`,
    sections.join('\\sect\n'),
    '}',
  ]
  return new TextEncoder().encode(text.join(''))
}
