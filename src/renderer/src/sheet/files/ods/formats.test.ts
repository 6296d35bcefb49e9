// Number formats of OpenDocument files: what a code says comes back, in the same words where there are some.

import { expect, test } from 'vitest'
import { attribute, elementsIn, parseXml } from '../../../office'
import { formattedText } from '../../model/text/formats'
import { formatCode, formatXml } from './formats'

/**
 * Writes a code as styles and reads it back. The wrapping element declares the three prefixes,
 * without which the fragment would not parse. The map takes in the helper styles too, as N1 may
 * lead to them.
 */
function throughStyles(code: string): string {
  const root = parseXml(`<x xmlns:number="n" xmlns:style="s" xmlns:fo="f">${formatXml(code, 'N1')}</x>`)
  const styles = new Map(elementsIn(root).map(style => [attribute(style, 'name'), style]))
  return formatCode(styles.get('N1')!, styles)
}

test.each([
  'dd/mm/yyyy',
  'd-mmm-yy',
  'yyyy-mm-dd hh:mm:ss',
  '[h]:mm',
  'h:mm:ss.00',
  'h:mm AM/PM',
  '[$-C01]d mmmm yyyy',
  '[$-2C01]dddd, d mmmm yyyy',
  '0%',
  '0.0%',
  '0000',
  '#,##0',
  '#,##0.00 "د.أ"',
  '[$€-407]#,##0.00',
  '0.00E+00',
  '# ??/??',
  '@',
  '#,##0.00;[Red]-#,##0.00',
  '[>=100]0;[<0]"low";0.0',
  '0.0##',
  '#,##0,"K"',
  'General "kg"',
])('%s stays as it is', code => expect(throughStyles(code)).toBe(code))

// The padding and fill in these codes do not survive the round trip letter by letter, so what
// counts is the text that values get, compared without any blanks.
test.each([
  ['_-* #,##0.00_-;-* #,##0.00_-;_-* "-"??_-;_-@_-', [1234.5, -2]],
  ['#,##0.00_);(#,##0.00)', [3, -3]],
  ['000-0000', [5551234]],
])('%s shows the same', (code, values) => {
  const shown = (format: string) => values.map(value => formattedText(value, format).replace(/\s+/g, ''))
  expect(shown(throughStyles(code))).toEqual(shown(code))
})
