// Web pages: a document as one file that any browser shows and prints on its own paper.

import { escapeXml, withoutForbidden } from '../../../office'
import { designOf } from '../../design'
import { withDirections } from '../../schema/sides'
import { startsRtl, textOf } from '../cssTerms'
import { pageHeights } from '../pictures'
import { expandToc } from '../plain'
import type { SaveInput } from '../records'
import { textWidth } from '../sections'
import { bodyOf } from './body'
import { written } from './elements'
import { withPictureWidths, withPlainAttributes } from './sizes'
import { styleSheet } from './styleSheet'

/** Tells a page of this program, whose blanks and tabs all count. */
export const OWN_PAGE = '<meta name="generator" content="Quorvel">'

/** What such a page holds of a document's plain form as it is. */
export const HTML_KEEPS = ['bookmark', 'leaderTab', 'textBox'] as const

/** For a document in its plain form. */
export function writeHtml(input: SaveInput): Uint8Array {
  const { doc, layout, title, toc, home } = input
  const plain = withPlainAttributes(withDirections(expandToc(doc, toc, true), home))
  const sized = withPictureWidths(plain, textWidth(layout), pageHeights(input))
  const page = [
    '<!doctype html>',
    `<html lang="${home === 'ltr' && !startsRtl(textOf(doc)) ? 'en' : 'ar'}">`,
    '<head>',
    '<meta charset="utf-8">',
    OWN_PAGE,
    `<title>${escapeXml(title)}</title>`,
    '<style>',
    ...styleSheet(doc, layout),
    '</style>',
    '</head>',
    `<body${layout.pageColor ? ` bgcolor="${escapeXml(layout.pageColor)}"` : ''}>`, // for word processors
    withoutForbidden(bodyOf(sized, designOf(layout)).map(written).join('')),
    '</body>',
    '</html>',
    '',
  ]
  return new TextEncoder().encode(page.join('\n'))
}
