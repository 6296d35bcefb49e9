// Rich Text Format files: plain ASCII, with every other letter as an escape.
import { designOf } from '../../design'
import { type ColumnSettings, ONE_COLUMN } from '../../pageLayout/model/columns'
import type { NodeJson } from '../../schema/json'
import { withDirections } from '../../schema/sides'
import { mostlyRtl } from '../cssTerms'
import { pageHeights } from '../pictures'
import { expandToc } from '../plain'
import type { SaveInput } from '../records'
import { countKey, ownCounts, sectionsOf, textColumns, withDocumentSections } from '../sections'
import { bandsRtf, documentRtf, pageBordersRtf, sectionRtf } from './pages'
import { RtfWriter } from './writer'

export { escapeRtf } from './text'

/** For a document in its plain form, whose pictures are embedded as PNG or JPEG. */
export function rtfBytes(input: SaveInput): Uint8Array {
  const { doc, layout, title, toc, home, comments, carried } = input
  const ready = withDocumentSections(expandToc(withDirections(doc, home), toc, true), layout)
  const writer = new RtfWriter(designOf(layout), ready, comments ?? [], pageHeights(input))
  // Made once but written into every section, since the \sectd that opens each one sets section
  // properties back to their defaults.
  const borders = pageBordersRtf(layout, writer.tables)
  const parts = sectionsOf(ready.content, layout)
  const counts = ownCounts(parts, input.documentPages)
  const writeIn = (columns: ColumnSettings, blocks: readonly NodeJson[]) => {
    // The writer keeps these two between calls. Bands set them to one column, so a section's own
    // blocks must come after its bands and set them again, or its tables and pictures would be
    // measured against the wrong width.
    writer.columns = textColumns(columns, layout)
    writer.width = writer.columns.width
    return writer.blocks(blocks, 0)
  }
  const sections = parts.map((section, i) => {
    const rtl = mostlyRtl(section.nodes)
    const settings = sectionRtf(section, layout, { rtl, hasSeveral: counts.length > 0 })
    // A section without bands takes those of the one before. Without counts only the first section
    // writes any; with them, so does one that opens a document whose key differs from the previous
    // section's.
    const hasBands = i === 0 || (counts[i]?.isOpening && countKey(counts[i]) !== countKey(counts[i - 1]))
    const bands = hasBands
      ? bandsRtf({ layout, title, carried }, writer.tables, blocks => writeIn(ONE_COLUMN, blocks), counts[i])
      : ''
    return `${settings}${borders}\n${bands}${writeIn(section.columns, section.nodes)}`
  })
  // Built after the sections, although the tables stand before them in the file: fonts and colours
  // get their numbers while the text is written.
  const text = [
    '{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0',
    writer.tables.toRtf(mostlyRtl(ready.content)),
    // Between two paragraphs stands the larger of their distances.
    `\n\\htmautsp${documentRtf(layout, counts.length > 0)}\n`,
    sections.join('\\sect\n'),
    '}',
  ]
  return new TextEncoder().encode(text.join(''))
}
