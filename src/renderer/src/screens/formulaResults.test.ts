/*
 * Builds a tiny workbook in memory, has its formulas worked out, and compares the rows shown with
 * and without those results.
 */
import { expect, test } from 'vitest'
import { writeArchive } from '../office'
import { xlsxTables } from '../office/workbookRows'
import { formulaResults } from './formulaResults'

const NUMBERS = '<numFmts><numFmt numFmtId="164" formatCode="0.00"/></numFmts>'
/**
 * A cell's `s` is an index into this list, counted from zero: `s="1"` picks the second entry,
 * whose format 164 gives two decimals.
 */
const FORMATS = '<cellXfs><xf numFmtId="0"/><xf numFmtId="164"/></cellXfs>'

/** The workbook of a script that writes formulas alone, with `cells` in its only row. */
const fileOf = (...cells: string[]) =>
  writeArchive([
    {
      name: 'xl/workbook.xml',
      content: '<workbook xmlns:r="r"><sheets><sheet name="Tags" r:id="a"/></sheets></workbook>',
    },
    {
      name: 'xl/_rels/workbook.xml.rels',
      content:
        '<Relationships><Relationship Id="a" Type="t/worksheet" Target="s.xml"/><Relationship Id="b" Type="t/styles" Target="styles.xml"/></Relationships>',
    },
    { name: 'xl/styles.xml', content: `<styleSheet>${NUMBERS}${FORMATS}</styleSheet>` },
    {
      name: 'xl/s.xml',
      content: `<worksheet><sheetData><row r="1">${cells.join('')}</row></sheetData></worksheet>`,
    },
  ])

test('rows of a file without results show what its formulas give, in their formats', async () => {
  // Covers a number, a text, a boolean, an error and an empty text as results. G1 differs: it
  // already stores 7, though its formula would give 2.5.
  const file = fileOf(
    '<c r="A1"><v>2.5</v></c>',
    '<c r="B1" s="1"><f>A1*2</f><v></v></c>',
    '<c r="C1"><f>"price "&amp;B1</f></c>',
    '<c r="D1"><f>A1=2.5</f><v/></c>',
    '<c r="E1"><f>A1/0</f><v/></c>',
    '<c r="F1" t="str"><f>IF(A1&gt;9,"dear","")</f><v></v></c>',
    '<c r="G1"><f>A1</f><v>7</v></c>',
  )
  const [shown] = xlsxTables(file, await formulaResults(file))
  // B1 is shown as 5.00 by its format, while C1 joins the bare value and reads "price 5". G1 keeps
  // its stored 7.
  expect(shown.rows).toEqual([['2.5', '5.00', 'price 5', 'TRUE', '#DIV/0!', '', '7']])
  // Without results, a formula cell falls back to the formula's own text.
  expect(xlsxTables(file)[0].rows[0].slice(0, 2)).toEqual(['2.5', '=A1*2'])
})
