/*
 * Checks how controls pass between their records and Word's XML, and how they turn into plain
 * content. Most cases build a `w:sdt` element, partly with controlPropsXml, and read it back with
 * controlFromWord, so a change in either direction shows up. The rest cover damaged item lists and
 * documents whose controls are replaced by what they say.
 */
import { expect, test } from 'vitest'
import { parseXml } from '../../../office/xml'
import { type DocumentJson, displayValue } from '../../schema'
import { controlFromWord, controlPropsXml, controlsAsText, optionsOf } from '..'

/**
 * The text goes into the XML unescaped, so a case has to escape it itself, as 'b&amp;c' does.
 */
const written = (attrs: object, text: string) =>
  parseXml(
    `<w:sdt>${controlPropsXml(attrs, 7)}<w:sdtContent><w:r><w:t>${text}</w:t></w:r></w:sdtContent></w:sdt>`,
  )

// Each record must come back whole. The text is only what the control shows: the date shows
// 2024/03 but regains its day from `w:fullDate`, and "Type" returns as the prompt because an empty
// value writes `w:showingPlcHdr`.
test.each([
  [
    'text',
    {
      kind: 'text',
      title: 'a "b" <c>',
      tag: 't',
      value: 'hi',
      placeholder: '',
      lockDelete: true,
      lockContent: true,
    },
    'hi',
  ],
  [
    'an empty text',
    {
      kind: 'text',
      title: '',
      tag: '',
      value: '',
      placeholder: 'Type',
      lockDelete: false,
      lockContent: true,
    },
    'Type',
  ],
  [
    'a list',
    {
      kind: 'dropdown',
      title: '',
      tag: '',
      value: 'b&c',
      placeholder: '',
      options: '["a","b&c"]',
      lockDelete: true,
      lockContent: false,
    },
    'b&amp;c',
  ],
  [
    'a date',
    {
      kind: 'date',
      title: '',
      tag: '',
      value: '2024-03-07',
      placeholder: '',
      dateFormat: 'yyyy/MM',
      lockDelete: false,
      lockContent: false,
    },
    '2024/03',
  ],
  [
    'a check box',
    { kind: 'checkbox', title: '', tag: '', value: 'true', lockDelete: false, lockContent: false },
    '☒',
  ],
])('Word keeps %s', (_name, attrs, text) => {
  expect(controlFromWord(written(attrs, text))).toEqual({ type: 'contentControl', attrs })
})

// The stored day is the same in each row; the written text and the language tag only decide the
// language of the month. Latin letters under ar-SA give English, for example.
test.each([
  ['8 January 2027', 'en-GB', '8 January 2027'],
  ['8 janvier 2027', 'fr-FR', '8 janvier 2027'],
  ['8 يناير 2027', 'ar-SA', '8 يناير 2027'],
  ['8 January 2027', 'ar-SA', '8 January 2027'], // as earlier versions wrote it
  ['', 'no language', '8 يناير 2027'],
  ['8 January 2027', '', '8 January 2027'],
  ['8/1', '', '8 January 2027'], // as its line
])('the date %s of a control in %s is shown as %s', (written, language, shown) => {
  const date = `<w:date w:fullDate="2027-01-08T00:00:00Z"><w:dateFormat w:val="d MMMM yyyy"/><w:lid w:val="${language}"/></w:date>`
  // The side of the line is asked for only if no language is given and the text has no letters to
  // tell it, as with 8/1.
  const control = controlFromWord(
    parseXml(
      `<w:sdt><w:sdtPr>${date}</w:sdtPr><w:sdtContent><w:r><w:t>${written}</w:t></w:r></w:sdtContent></w:sdt>`,
    ),
    () => 'ltr',
  )
  expect(displayValue(control!.attrs!)).toBe(shown)
})

// Their properties are written, but reading knows none of these kinds and returns null.
test.each(['picture', 'rich', 'repeat'])('a %s control of Word stays ordinary content', kind => {
  expect(controlFromWord(written({ kind }, 'x'))).toBeNull()
})

test('lines of a text control do not run together', () => {
  const lines =
    '<w:p><w:r><w:t>one</w:t><w:br/><w:t>two</w:t></w:r></w:p><w:p><w:r><w:t>three</w:t></w:r></w:p>'
  // The value 'x' keeps the prompt mark out of the properties; with it, the lines would be read as
  // a prompt and the value would be empty.
  const sdt = parseXml(
    `<w:sdt>${controlPropsXml({ kind: 'text', value: 'x' }, 1)}<w:sdtContent>${lines}</w:sdtContent></w:sdt>`,
  )
  expect(controlFromWord(sdt)?.attrs?.value).toBe('one two three')
})

test('unreadable items are none', () => {
  expect(optionsOf({ options: 'oops' })).toEqual([])
  // Items that are not strings are turned into strings, not dropped.
  expect(optionsOf({ options: '[1,"a"]' })).toEqual(['1', 'a'])
})

test('controls become what they say', () => {
  const control = (kind: string, value: string) => ({ type: 'contentControl', attrs: { kind, value } })
  // Of these three only the date says something; the empty text and the empty picture vanish.
  const paragraph = {
    type: 'paragraph',
    content: [control('date', '2024-03-07'), control('text', ''), control('picture', '')],
  }
  const filled = {
    type: 'paragraph',
    content: [control('picture', 'data:image/png,x'), control('checkbox', '')],
  }
  const doc: DocumentJson = {
    type: 'doc',
    content: [{ type: 'controlBlock', content: [paragraph, { type: 'controlBlock', content: [filled] }] }],
  }
  // Both levels of sections dissolve, so their paragraphs end up side by side in the document. An
  // unticked box still leaves its sign.
  expect(controlsAsText(doc).content).toEqual([
    { type: 'paragraph', content: [{ type: 'text', text: '07/03/2024' }] },
    {
      type: 'paragraph',
      content: [
        { type: 'image', attrs: { src: 'data:image/png,x' } },
        { type: 'text', text: '☐' },
      ],
    },
  ])
})
