// A received form that is filled in here: the file gets the answers, and nothing else of its fields is another.
import { expect, test } from 'vitest'
import type { DocumentJson, NodeJson } from '../../../schema'
import { CONTROL, changed, p, replace, withPart, wordFile, words } from '../../testing/wordFile'
import { readDocx } from '../read'

/**
 * Both sides of a case are built with the same id, so before and after differ only in the
 * properties and runs that the case passes in.
 */
const control = (properties: string, shown: string) =>
  p(`<w:sdt><w:sdtPr><w:id w:val="7"/>${properties}</w:sdtPr><w:sdtContent>${shown}</w:sdtContent></w:sdt>`)
const prompt = words('Choose', '<w:rStyle w:val="PlaceholderText"/>')
/**
 * Shown text and code differ on purpose: the case below answers with `Jeddah`, the shown text, and
 * expects that in the run, not `JED`.
 */
const COURTS = `<w:dropDownList><w:listItem w:displayText="Riyadh" w:value="RUH"/><w:listItem w:displayText="Jeddah" w:value="JED"/></w:dropDownList>`
/**
 * Form data sits inside the `begin` mark; without any, the element is empty but still has a
 * closing tag, which `plain` evens out.
 */
const mark = (type: string, data = '') => `<w:r><w:fldChar w:fldCharType="${type}">${data}</w:fldChar></w:r>`
const field = (data: string, shown = '') =>
  p(
    `${mark('begin', `<w:ffData><w:name w:val="F"/>${data}</w:ffData>`)}${mark('separate')}${shown}${mark('end')}`,
  )
const formOf = (...blocks: string[]) =>
  withPart(wordFile(...blocks), 'settings', '<w:documentProtection w:edit="forms" w:enforcement="1"/>')

/**
 * In the order of the text. It does not look inside a control that it has found, so one nested in
 * another is not listed.
 */
function controlsIn(node: NodeJson | DocumentJson): NodeJson[] {
  return (node.content ?? []).flatMap(one => (one.type === 'contentControl' ? [one] : controlsIn(one)))
}

// Each case gives a name, the paragraph before, the answer and the paragraph after. An empty
// answer unticks the box: `w:checked` 0 is added and the default of 1 stays. In the old list `b`
// is the second entry, so `w:result` is 1, counted from 0, and stands before the entries.
test.each([
  [
    'of a list, with its codes',
    control(`<w:showingPlcHdr/>${COURTS}`, prompt),
    'Jeddah',
    control(COURTS, '<w:r><w:t xml:space="preserve">Jeddah</w:t></w:r>'),
  ],
  [
    'in the look of the old one',
    control('<w:text/>', words('Amira', '<w:b/>')),
    'ليلى',
    control('<w:text/>', '<w:r><w:rPr><w:b/><w:rtl/></w:rPr><w:t xml:space="preserve">ليلى</w:t></w:r>'),
  ],
  [
    'in figures that run as the old ones',
    control('<w:text/>', words('27/12/2026', '<w:rtl/>')),
    '03/01/2027',
    control('<w:text/>', '<w:r><w:rPr><w:rtl/></w:rPr><w:t xml:space="preserve">03/01/2027</w:t></w:r>'),
  ],
  [
    'of an old check box',
    field('<w:checkBox><w:default w:val="1"/></w:checkBox>'),
    '',
    field('<w:checkBox><w:default w:val="1"/><w:checked w:val="0"/></w:checkBox>'),
  ],
  [
    'of an old list',
    field('<w:ddList><w:listEntry w:val="a"/><w:listEntry w:val="b"/></w:ddList>'),
    'b',
    field('<w:ddList><w:result w:val="1"/><w:listEntry w:val="a"/><w:listEntry w:val="b"/></w:ddList>'),
  ],
  [
    'of an old text field',
    field('<w:textInput/>', words('\u2002\u2002', '<w:b/>')),
    'Nora',
    field('<w:textInput/>', '<w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">Nora</w:t></w:r>'),
  ],
])('a file gets another answer %s', async (_name, before, value, after) => {
  // Empty paragraph settings and the two ways to write an empty `w:fldChar` mean the same, so both
  // sides lose that difference before they are compared.
  const plain = (xml: string) =>
    xml.replace(/<w:pPr(\/|><\/w:pPr)>/g, '').replace(/<w:fldChar ([^>]*)><\/w:fldChar>/g, '<w:fldChar $1/>')
  const { xml } = await changed(formOf(before), doc => {
    controlsIn(doc)[0].attrs!.value = value
  })
  expect(plain(xml)).toContain(plain(after))
})

// An old list that has no `w:result` stands at entry 0, here `a`, so it cannot say that nothing is
// chosen. Reading the written file again shows that the empty value survives.
test('an old list without an answer is one of today: there it would have its first item', async () => {
  const list = '<w:ddList><w:listEntry w:val="a"/><w:listEntry w:val="b"/></w:ddList>'
  const { bytes } = await changed(formOf(field(list)), doc => {
    controlsIn(doc)[0].attrs!.value = ''
  })
  expect(controlsIn((await readDocx(bytes)).content)[0].attrs).toMatchObject({ kind: 'dropdown', value: '' })
})

test('a form is closed but for its fields, unless it leaves a section open', async () => {
  const text = field('<w:textInput/>', words('x'))
  // Section settings in a paragraph belong to the section that ends there, so the field before it
  // is in the open one.
  const open = p('', '<w:sectPr><w:formProt w:val="0"/></w:sectPr>')
  const [closed, partly] = await Promise.all([formOf(text), formOf(text, open)].map(file => readDocx(file)))
  expect([closed, partly].map(({ layout }) => layout.protection?.mode)).toEqual(['forms', ''])
  // With one section open the document has no forms mode, and its field is not read as a control
  // either.
  expect([closed, partly].map(({ content }) => controlsIn(content).length)).toEqual([1, 0])
})

test('controls over whole lines and cells of a closed form are open, and what is written there is plain text', async () => {
  const cell = (text: string) => `<w:tc>${p(words(text))}</w:tc>`
  const inControl = (content: string, properties = '') =>
    `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const prompt = inControl(
    `<w:tc>${p(words('Write here', '<w:rStyle w:val="PlaceholderText"/>'))}</w:tc>`,
    '<w:showingPlcHdr/>',
  )
  // Here the controls wrap whole cells inside a row. The one around `20` has locked content, so
  // its text must not turn up among the exceptions.
  const rows = `<w:tr>${cell('City')}${prompt}</w:tr><w:tr>${cell('Fee')}${inControl(cell('20'), '<w:lock w:val="contentLocked"/>')}</w:tr>`
  const file = formOf(p(words('Tenant')), CONTROL, `<w:tbl>${rows}</w:tbl>`, p(words('Signature')))
  // Gives the texts that carry an `editException` mark, in order; a text without one has no
  // content and adds nothing.
  const exceptions = ({ text, marks = [], content = [] }: NodeJson): string[] =>
    marks.some(({ type }) => type === 'editException') ? [text!] : content.flatMap(exceptions)
  const { content } = await readDocx(file)
  expect(content.content.flatMap(exceptions)).toEqual(['Amira Hassan', 'Write here'])
  const { xml } = await changed(file, doc => {
    replace(doc, 'Amira Hassan', 'Amira Nour Hassan')
    replace(doc, 'Write here', 'Jeddah')
  })
  // The exceptions come from the controls, so they must not be written as permission ranges, and
  // an answered prompt loses both its flag and its placeholder style.
  expect(xml).not.toMatch(/permStart|showingPlcHdr|PlaceholderText/)
  // Without tags the texts run together, which shows that the labels and the locked `20` are still
  // there, in their old order.
  expect(xml.replace(/<[^>]*>/g, '')).toContain('TenantAmira Nour HassanCityJeddahFee20Signature')
})
