// Texts as the scanner reads them, by the quick way for numbered letters and by the long one.
import { expect, test } from 'vitest'
import { readRuns, readText, XmlScanner } from './xmlScanner'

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

const run = (text: string, ...looks: string[]) => `<r><rPr>${looks.join('')}</rPr><t>${text}</t></r>`
const [BOLD, ARIAL, AMIRI] = ['<b/>', '<rFont val="Arial"/>', '<rFont val="Amiri"/>']

test.each([
  ['a bold word', run('old ') + run('new', BOLD), 1],
  ['a word after one that looks as its cell', `<r><t>old </t></r>${run('new', BOLD)}`, 1],
  [
    'a font for each script',
    run('حساب ', BOLD, AMIRI) + run('2025', BOLD, ARIAL) + run(' عمارة', BOLD, AMIRI),
    0,
  ],
  ['a word in another font', run('حساب ', AMIRI) + run('عمارة', ARIAL), 1],
])('parts of a text look different: %s', (_name, runs, heard) => {
  const scanner = new XmlScanner(new TextEncoder().encode(`<si>${runs}<phoneticPr fontId="1"/></si>`))
  scanner.next()
  let count = 0
  readRuns(scanner, () => count++)
  expect(count).toBe(heard)
})
