/*
 * Compares footers of Word files that are built in memory, read by `readDocx` and given to
 * `differingBands`. The two versions have other file names and dates in their fields, and only the
 * contract number is varied between the calls. What the fields show is gathered from both sides,
 * since one pattern made of it is taken out of the texts of both.
 */
import { expect, test } from 'vitest'
import { textsOfBandFields } from '../../formats/docx/bandFields'
import { readDocx } from '../../formats/docx/read'
import { p, withPart, wordFile, words } from '../../formats/testing/wordFile'
import { differingBands } from './comparedBands'
import type { Side } from './comparing'

const SECTION = '<w:sectPr><w:footerReference w:type="default" r:id="footer"/></w:sectPr>'

const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
const field = (code: string, shown: string) =>
  `${mark('begin')}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark('separate')}${words(shown)}${mark('end')}`

/** A version of a contract written in Word, with its own name and the date in the footer. */
async function version(name: string, date: string, number: string): Promise<Side> {
  const footer = p(
    `${words(`Contract ${number} (`)}${field('FILENAME', name)}${words('), ')}${field('DATE \\@ "d/M/yyyy"', date)}${words(', page ')}${field('PAGE', '2')}`,
  )
  const file = withPart(wordFile(p(words('Text'), SECTION), p(words('End'))), 'footer', footer)
  return { name, ...(await readDocx(file)) }
}

test('neither fields in footers of Word files are a difference, nor that a text has none', async () => {
  const first = await version('Contract v1.docx', '1/1/2027', '2')
  const differing = async (number: string) => {
    const revised = await version('Contract v2.docx', '2/1/2027', number)
    return differingBands(
      first,
      revised,
      [first, revised].flatMap(({ carried }) => textsOfBandFields(carried)),
    )
  }
  expect(await differing('2')).toBeNull()
  // The file name, the date and the brackets around them are gone from these texts. The page field
  // shows 2 as well, yet the typed 2 in "Contract 2" must stay.
  expect(await differing('3')).toEqual({ was: ['Contract 2 page'], now: ['Contract 3 page'] })
  expect(differingBands(first, { ...first, layout: {}, carried: undefined, hasNoPages: true })).toBeNull()
})
