// Sections of a Word file: page size, margins, columns and numbering of each stretch of the document.

import { cleanDesign } from '../../../design'
import {
  type ColumnSettings,
  cleanLineNumbers,
  columnGeometry,
  type DocLayout,
  pageDimensions,
} from '../../../pageLayout/model'
import { mostlyRtl } from '../../cssTerms'
import { SECTION_KINDS, type Section, textWidth, usualDistance } from '../../sections'
import { pageBordersXml } from '../design/pageBorders'
import { isUsualDistance } from '../names'
import { twips } from './blocks'
import type { CarriedSetup } from './carriedPages'
import { noteSettingsXml } from './notes'

const RESTARTS = { page: 'newPage', section: 'newSection', continuous: 'continuous' }

/** In the order that Word's schema demands. */
const ORDER =
  `type pgSz pgMar paperSrc pgBorders lnNumType pgNumType cols formProt vAlign noEndnote titlePg textDirection bidi
  rtlGutter docGrid`.split(/\s+/)

/** `bands` are its references to headers and footers; `carried` is what the file had that the document came from. */
export function sectionXml(
  section: Section,
  layout: DocLayout,
  bands: string,
  carried?: CarriedSetup,
): string {
  const elements = { ...ownElements(section, layout, carried?.unmoved), ...carried?.elements }
  if (carried?.hasFirst !== undefined) elements.titlePg = carried.hasFirst ? '<w:titlePg/>' : ''
  const inOrder = ORDER.map(name => elements[name] ?? '').join('')
  return `<w:sectPr>${bands}${noteSettingsXml(layout.notes, section.beginsDocument)}${inOrder}</w:sectPr>`
}

/** `header` and `footer` tell how far these stand from the edge, where a file has told it. */
export function ownElements(
  section: Section,
  layout: DocLayout,
  { header, footer }: CarriedSetup['unmoved'] = {},
): Record<string, string> {
  const { nodes, columns, kind, beginsDocument = false, goesOn } = section
  const isFirst = kind === undefined || beginsDocument
  const { w, h } = pageDimensions(layout)
  const { marginTop, marginBottom, marginLeft, marginRight, gutter, vAlign } = layout
  const { pageBorder } = cleanDesign(layout)
  const hasNumbers = cleanLineNumbers(layout.lineNumbers).mode !== 'none'
  const format = layout.pageNumberFormat === 'roman' ? 'lowerRoman' : 'decimal'
  return {
    type:
      kind === undefined ? '' : `<w:type w:val="${SECTION_KINDS.includes(kind) ? kind : SECTION_KINDS[0]}"/>`,
    pgSz: `<w:pgSz w:w="${twips(w)}" w:h="${twips(h)}" w:orient="${layout.orientation}"/>`,
    pgMar: [
      `<w:pgMar w:top="${twips(marginTop)}" w:right="${twips(marginRight)}" w:bottom="${twips(marginBottom)}"`,
      ` w:left="${twips(marginLeft)}" w:header="${header ?? edgeDistance(layout.headerDistance, marginTop)}"`,
      ` w:footer="${footer ?? edgeDistance(layout.footerDistance, marginBottom)}" w:gutter="${twips(gutter)}"/>`,
    ].join(''),
    pgBorders: pageBorder ? pageBordersXml(pageBorder) : '',
    lnNumType: lineNumbersXml(layout, isFirst, beginsDocument),
    pgNumType: `<w:pgNumType w:fmt="${format}"${isFirst ? ` w:start="${layout.pageNumberStart}"` : ''}/>`,
    cols: columns.count > 1 ? wordColumns(columns, textWidth(layout)) : '',
    // Its endnotes stand with those of the next one.
    noEndnote: goesOn ? '<w:noEndnote/>' : '',
    vAlign: vAlign === 'center' || vAlign === 'bottom' ? `<w:vAlign w:val="${vAlign}"/>` : '',
    titlePg: isFirst && layout.firstPageDifferent ? '<w:titlePg/>' : '',
    // Without it the first column of an Arabic text stands at the left, and so do its line numbers.
    bidi: (columns.count > 1 || hasNumbers) && mostlyRtl(nodes) ? '<w:bidi/>' : '',
  }
}

/** Of a header or footer. One that was chosen misses the usual ones by a hair, or it would read back as "not set". */
export function edgeDistance(px: number, margin: number): number {
  const chosen = twips(px)
  return px ? chosen + Number(isUsualDistance(chosen, twips(margin))) : usualDistance(twips(margin))
}

/** Word counts from 0, and takes the number of a later section for a new beginning. */
function lineNumbersXml(layout: DocLayout, isFirst: boolean, isAnew: boolean): string {
  const { mode, start, countBy, distance } = cleanLineNumbers(layout.lineNumbers)
  if (mode === 'none') return ''
  const hasStart = start !== 1 && (isFirst || mode !== 'continuous')
  const from = hasStart ? ` w:start="${start - 1}"` : ''
  const gap = distance ? ` w:distance="${twips(distance)}"` : ''
  const restart = RESTARTS[isAnew && mode === 'continuous' ? 'section' : mode]
  return `<w:lnNumType w:countBy="${countBy}"${from}${gap} w:restart="${restart}"/>`
}

function wordColumns(columns: ColumnSettings, width: number): string {
  const { count, equal, spacing, spacings, line } = columns
  const gap = (i: number) => twips(spacings[i] ?? spacing)
  const own = equal
    ? ''
    : columnGeometry(columns, width, false)
        .map(({ w }, i) => `<w:col w:w="${twips(w)}"${i < count - 1 ? ` w:space="${gap(i)}"` : ''}/>`)
        .join('')
  const space = equal ? twips(spacing) : gap(0)
  return `<w:cols w:num="${count}" w:sep="${Number(line)}" w:space="${space}" w:equalWidth="${Number(equal)}">${own}</w:cols>`
}
