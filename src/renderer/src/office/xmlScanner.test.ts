// Texts as the scanner reads them, by the quick way for numbered letters and by the long one.
import { expect, test } from 'vitest'
import { readText, XmlScanner } from './xmlScanner'

function textOf(written: string): string {
  const scanner = new XmlScanner(new TextEncoder().encode(`<t>${written}</t>`))
  scanner.next()
  return readText(scanner)
}

test.each([
  ['&#1593;&#1604;&#1610; 12', 'علي 12'],
  ['&#38;amp;', '&amp;'],
  ['&#1593;&amp;&#x644;ي', 'ع&لي'],
  ['&#128512;', '😀'],
  ['&#1593;\r\n&#13;', 'ع\n\r'],
  ['<![CDATA[&#1593;]]>', '&#1593;'],
])('%j', (written, read) => expect(textOf(written)).toBe(read))

test.each(['&#1593', '&#;'])('%s is refused', written => expect(() => textOf(written)).toThrow())
