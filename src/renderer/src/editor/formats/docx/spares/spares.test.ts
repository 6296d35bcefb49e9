// Files as LibreOffice hands them back. What it makes of each thing itself, `tests/files/returned.test.ts` asks it.
import { describe, expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import type { DocLayout } from '../../../pageLayout/model'
import type { NodeJson } from '../../../schema'
import { EVERYTHING, node, p } from '../../testing/everything'
import { savedDocx } from '../original'
import { readDocx } from '../read'

const rule = (value: string) =>
  // biome-ignore lint/suspicious/noThenProperty: the attribute's name in stored documents
  node('mergeIf', { field: 'Total', op: 'greater', value, then: 'y', otherwise: 'n' })
const control = (attrs: object) => node('contentControl', { title: 'Box', tag: 'b', ...attrs })

type Change = (xml: string) => string

/** As another program hands the file back, with changed parts. */
function changed(file: Uint8Array, changes: Record<string, Change>): Uint8Array {
  const archive = openArchive(file)
  // Goes by the names in the archive, so a change for a part that it lacks does nothing. Parts
  // without a change are passed on as bytes.
  const now = (name: string) => changes[name]?.(archive.text(name)!) ?? archive.bytes(name)!
  return writeArchive(archive.names.map(name => ({ name, content: now(name) })))
}
const by = (program: string) => ({
  'docProps/app.xml': (xml: string) => xml.replace('Quorvel<', `${program}<`),
})
const LIST = '<w:latentStyles w:count="376"><w:lsdException w:name="Normal"/></w:latentStyles>'
/**
 * The trace by which a file counts as saved by Word even where `app.xml` names LibreOffice, as in
 * the case "changed in Word before". `$&` keeps the closing tag that was matched.
 */
const OF_WORD = (xml: string) => xml.replace('</w:docDefaults>', `$&${LIST}`)

/**
 * The paragraph behind the content keeps it from being the last block, so tests take their own
 * blocks from the front.
 */
const sent = async (...content: NodeJson[]) =>
  (await savedDocx({ ...EVERYTHING, doc: { type: 'doc', content: [...content, p('end')] } })).bytes
const blocksOf = async (file: Uint8Array) => (await readDocx(file)).content.content

/**
 * Goes down through paragraphs, tables, rows and cells, and gives back everything else as it is,
 * with its marks.
 */
const inlineIn = (one: NodeJson): NodeJson[] =>
  /^(paragraph|table\w*)$/.test(one.type) ? (one.content ?? []).flatMap(inlineIn) : [one]

const run = (inside: string) => `<w:r><w:rPr></w:rPr>${inside}</w:r>`
/**
 * A field as separate runs: beginning, code, separator, result, end. Empty `words` leave out the
 * run of the result, as in the rule that was saved twice.
 */
const field = (code: string, words: string) =>
  [
    '<w:fldChar w:fldCharType="begin"></w:fldChar>',
    `<w:instrText xml:space="preserve">${code}</w:instrText>`,
    '<w:fldChar w:fldCharType="separate"/>',
    ...(words ? [`<w:t>${words}</w:t>`] : []),
    '<w:fldChar w:fldCharType="end"/>',
  ]
    .map(run)
    .join('')
const typed = (words: string) => run(`<w:t xml:space="preserve">${words}</w:t>`)
const filled = (properties: string, words: string) =>
  `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${typed(words)}</w:sdtContent></w:sdt>`
const mergeRule = (attrs: object) => node('mergeRule', { ...attrs })
/**
 * Parts of a formula are split by `|`: the code, an empty one, then the number that is shown.
 * `=SUM(ABOVE)||12` thus shows 12.
 */
const total = (result: string) =>
  node('table', {}, node('tableRow', {}, node('tableCell', { formula: `=SUM(ABOVE)||${result}` }, p(result))))

/** Things with what LibreOffice 7.4 makes of them when nobody touches them. */
const KINDS: [string, NodeJson, string][] = [
  ['a rule', p(rule('5')), field(' IF  "" ""', '«إذا Total»')],
  ['a rule, saved twice', p(rule('5')), field(' IF  "" ""', '')],
  [
    'a format',
    p(node('mergeField', { name: 'Total', switches: '\\# "0.00"' })),
    field(' MERGEFIELD Total ', '«Total»'),
  ],
  [
    'a question',
    p(mergeRule({ kind: 'fillin', prompt: 'How many', value: '5' })),
    field(' FILLIN "How many"', '«تعبئة: How many»'),
  ],
  ['the next recipient', p(mergeRule({ kind: 'next' })), run('')],
  [
    'the next recipient, by a rule',
    p(mergeRule({ kind: 'nextif', field: 'Town', op: 'equals', value: 'Homs' })),
    field(' MERGEFIELD Town ', '«Town»') + run(''),
  ],
  [
    'a text field',
    p(control({ kind: 'text', value: 'old' })),
    filled('<w:alias w:val="Box"/><w:text/>', 'old'),
  ],
  [
    'a list of choices',
    p(control({ kind: 'combo', options: '["1","2"]', value: '2' })),
    filled(
      '<w:dropDownList><w:listItem w:displayText="1" w:value="1"/><w:listItem w:displayText="2" w:value="2"/></w:dropDownList>',
      '2',
    ),
  ],
  ['a total', total('1,250.00'), typed('1,250.00')],
]

/**
 * The beginning of a spare's bookmark, what it holds, and the next bookmark's end. Without the `g`
 * flag it takes the first place in the text, which is that of the content under test.
 */
const PLACE = /(<w:bookmarkStart[^>]*"_Qv[^>]*>)(.*?)(<w:bookmarkEnd[^>]*>)/s
const TRACKED = 'w:id="9" w:author="Mona" w:date="2027-01-01T00:00:00Z"'
/**
 * Deleted text has element names of its own in Word's format. The lookahead limits the second
 * change to `w:t` itself, so that `<w:text/>` in a control stays as it is.
 */
const struck = (xml: string) =>
  `<w:del ${TRACKED}>${xml.replaceAll('instrText', 'delInstrText').replace(/(<\/?w:)t(?=[ >])/g, '$1delText')}</w:del>`

describe.each(KINDS)('%s', (_name, content, left) => {
  // Puts `now` between the edges of the bookmark. `others` are spread last, so a change of
  // `word/document.xml` among them replaces this one altogether. The replacement is a function
  // because its result is taken literally, whatever `$` it has.
  const back = async (now: string, others: Record<string, Change> = {}) =>
    changed(await sent(content), {
      'word/document.xml': xml => xml.replace(PLACE, (_all, start, _was, end) => start + now + end),
      ...by('LibreOffice/7.4'),
      ...others,
    })

  test('comes back whole where nobody touched it', async () => {
    // Compared with the file whose text was left as written and which merely names LibreOffice, so
    // both sides go through the same reading.
    const whole = changed(await sent(content), by('LibreOffice/7.4'))
    expect(await blocksOf(await back(left))).toEqual(await blocksOf(whole))
  })

  test.each([
    ['deletion', struck(left)],
    ['insertion', `<w:ins ${TRACKED}>${left}</w:ins>`],
  ])('stays a tracked %s', async (change, now) => {
    const [block] = await blocksOf(await back(now))
    // The kinds of marks of each piece, joined. The set has one entry only if every piece carries
    // this one mark, so a spare that came back untracked beside the change would show as a second.
    const changes = inlineIn(block).map(({ marks = [] }) => marks.map(({ type }) => type).join())
    expect(new Set(changes)).toEqual(new Set([change]))
  })

  test.each<[string, string, Record<string, Change>?]>([
    ['typed over', typed('5000')],
    ['deleted', ''],
    ['exchanged for another field', field(' MERGEFIELD Sum ', '«Sum»')],
    ['changed in Word before', left, { 'word/styles.xml': OF_WORD }],
    [
      'copied from another letter',
      left,
      {
        'word/document.xml': xml =>
          xml.replace(PLACE, (_all, start, _was, end) => start.replace('_Qv', '_Qv7') + left + end),
      },
    ],
  ])('stays as it is where it was %s', async (_what, now, others) => {
    // For the copied letter, `_Qv7` changes the sign in the name: it still looks like a spare's
    // bookmark, but this file has no spare by that name.
    const file = await back(now, others)
    // The yardstick is the same file with its spares emptied: if both read alike, no spare was
    // used. Both items are named because the spares may be in either.
    const withoutSpares = changed(file, {
      'customXml/item1.xml': xml => xml.replace(/(<spares[^>]*>).*(?=<\/spares>)/s, '$1'),
      'customXml/item2.xml': xml => xml.replace(/(<spares[^>]*>).*(?=<\/spares>)/s, '$1'),
    })
    expect(await blocksOf(file)).toEqual(await blocksOf(withoutSpares))
  })
})

test.each([
  ['with its thousands', ['3,000.00', '360.00'], '=SUM(ABOVE)||3,360.00', null],
  ['written over', ['Paid', '60', '56'], '=SUM(ABOVE)||120|116', '=SUM(ABOVE)||120|116'],
])('a total %s is not worked out anew after Word has saved it', async (_name, amounts, formula, now) => {
  // `=SUM(ABOVE)||120|116` gives 120 here: what the cell shows, though 60 and 56 above it make
  // 116, the part behind it. In the other case 3,000.00 and 360.00 do make the 3,360.00 that is
  // shown.
  const shown = formula.split('|')[2]
  const rows = [...amounts, shown].map(words =>
    node('tableRow', {}, node('tableCell', words === shown ? { formula } : {}, p(words))),
  )
  const file = changed(await sent(node('table', {}, ...rows)), {
    ...by('Microsoft Office Word'),
    'word/styles.xml': OF_WORD,
  })
  const { content } = await readDocx(file)
  const cell = content.content[0].content!.at(-1)!.content![0]
  expect(cell.attrs?.formula ?? null).toBe(now)
})

test('after Word and this program, LibreOffice has the result of a total, and counts whole numbers itself', async () => {
  // Two totals, one with thousands and decimals and one whole number. Word's save is imitated by
  // keeping what stood in `mc:Choice` and dropping the fallback with its wrapper.
  const file = changed(await sent(total('1,250.00'), total('12')), {
    ...by('Microsoft Office Word'),
    'word/styles.xml': OF_WORD,
    'word/document.xml': xml =>
      xml.replace(
        /<mc:AlternateContent>.*?<mc:Choice [^>]*>(.*?)<\/mc:Choice>.*?<\/mc:AlternateContent>/gs,
        '$1',
      ),
  })
  const { content, layout, carried } = await readDocx(file)
  content.content.push(p('more'))
  const saved = await savedDocx({
    ...EVERYTHING,
    doc: content,
    layout: { ...EVERYTHING.layout, ...layout },
    carried,
  })
  const [xml, styles] = ['document', 'styles'].map(name => openArchive(saved.bytes).text(`word/${name}.xml`)!)
  expect(saved.isOriginal).toBe(true)
  // Exactly one fallback, with the result that has thousands; the 12 gets none. Both formulas must
  // still be there all the same.
  expect(xml.match(/<mc:Fallback>.*?<\/mc:Fallback>/gs)).toEqual([expect.stringContaining('1,250.00')])
  expect(xml.match(/=SUM\(ABOVE\)/g)).toHaveLength(2)
  expect(styles).toMatch(/<\/w:docDefaults><w:style /) // Word's list would say that it came last
})

test.each([
  ['right behind a thread is its answer', '', [['ليلى', 'Omar', 'Sami']]],
  ['on the next line stands alone', '</w:p><w:p>', [['ليلى', 'Omar'], ['Sami']]],
  ['behind a tab stands alone', '<w:r><w:tab/></w:r>', [['ليلى', 'Omar'], ['Sami']]],
])('answers are such again, and a comment that was made there %s', async (_name, between, expected) => {
  // A thread that has one answer already, so the expected lists begin with two authors, and the
  // new comment is either a third in that list or a list of its own.
  const [thread] = EVERYTHING.comments!
  const content = [p({ type: 'text', text: 'word', marks: [{ type: 'comment', attrs: { id: thread.id } }] })]
  const { bytes } = await savedDocx({ ...EVERYTHING, comments: [thread], doc: { type: 'doc', content } })
  const added = '<w:comment w:id="7" w:author="Sami"><w:p><w:r><w:t>Done</w:t></w:r></w:p></w:comment>'
  // Without these elements nothing in the comments' own parts says which one answers which, so the
  // reading has to find it elsewhere.
  const file = changed(bytes, {
    ...by('LibreOffice/7.4'),
    'word/commentsExtended.xml': xml => xml.replaceAll(/<w15:commentEx [^>]*>/g, ''),
    'word/comments.xml': xml => xml.replace('</w:comments>', `${added}$&`),
    'word/document.xml': xml =>
      xml.replace(
        /(.*)<w:commentReference[^>]*><\/w:r>/s,
        `$&${between}<w:r><w:commentReference w:id="7"/></w:r>`,
      ),
  })
  const { comments } = await readDocx(file)
  expect(comments!.map(({ author, replies }) => [author, ...replies.map(reply => reply.author)])).toEqual(
    expected,
  )
})

test('a password, and what letters are for, come back once, and later ones hold', async () => {
  const password = (hash: string) =>
    ({ mode: 'readOnly', formatting: false, hash, salt: 'c2FsdA==' }) as const
  // Saves the sample document, or reads `file` and saves that again with what it carried. `layout`
  // is spread last and wins, even with an explicit `undefined`, which is how the last case takes
  // the merge type away.
  const save = async (layout: Partial<DocLayout>, file?: Uint8Array) => {
    const { content, carried, ...known } = file
      ? await readDocx(file)
      : { ...EVERYTHING, content: EVERYTHING.doc }
    const all = { ...EVERYTHING.layout, ...known.layout, ...layout }
    return (await savedDocx({ ...EVERYTHING, doc: content, comments: known.comments, layout: all, carried }))
      .bytes
  }
  // The protection keeps its mode and has an empty hash, and the merge is gone. These are the
  // conditions under which `putSettingBack` acts.
  const returned = changed(await save({ protection: password('b25l'), mergeType: 'letters' }), {
    ...by('LibreOffice/7.4'),
    'word/settings.xml': xml =>
      xml
        .replace(/ w:algorithmName.*?(?=\/>)/, ' w:hash="" w:salt=""')
        .replace(/<w:mailMerge>.*<\/w:mailMerge>/s, ''),
  })
  const settings = async (file: Uint8Array) => {
    const { protection, mergeType } = (await readDocx(file)).layout
    return [protection?.hash, mergeType]
  }
  expect(await settings(returned)).toEqual(['b25l', 'letters'])
  // A newer password must not give way to the older one. In the case after it, a password and a
  // merge type that were taken away must not return from spares of the earlier save.
  expect(await settings(await save({ protection: password('dHdv') }, returned))).toEqual(['dHdv', 'letters'])
  expect(await settings(await save({ protection: password(''), mergeType: undefined }, returned))).toEqual([
    '',
    undefined,
  ])
})

/**
 * The lazy match ends at the section's own closing tag, so the mark for a first page goes into the
 * section whose type was changed.
 */
const asThere = (xml: string) =>
  xml.replace(
    /<w:type w:val="oddPage"\/>(.*?)<\/w:sectPr>/gs,
    '<w:type w:val="nextPage"/>$1<w:titlePg/></w:sectPr>',
  )
/**
 * Searches backwards from the words to the beginning of the paragraph around them.
 */
const chapterOf = (xml: string, name: string) => xml.lastIndexOf('<w:p>', xml.indexOf(name))

test.each<[string, Change, string[]]>([
  ['as it did', asThere, ['nextPage', 'oddPage']],
  [
    'as it did below a new line',
    xml => {
      // Measured in the text before `asThere` changes its length. The new line makes the chapter's
      // bookmark the second element of its section, so the type comes back by the number: the
      // spare says 2, and this is still section 2, counted from 0.
      const at = chapterOf(xml, 'three')
      return asThere(`${xml.slice(0, at)}<w:p><w:r><w:t>Motto</w:t></w:r></w:p>${xml.slice(at)}`)
    },
    ['nextPage', 'oddPage'],
  ],
  [
    'nowhere once it was joined to the one before it, which goes on beginning on any page',
    xml =>
      asThere(xml)
        .replace(/(.*)<w:sectPr>.*?<\/w:sectPr>(?=<\/w:pPr>)/s, '$1')
        .replace(/<\/w:sectPr>(?=<\/w:body>)/, '<w:titlePg/>$&'),
    ['nextPage'],
  ],
])('a chapter on an odd page begins %s', async (_name, change, expected) => {
  // A section's type says how that section itself begins, so these two breaks make three sections
  // and the odd page belongs to the last. Once the last two are joined, its paragraph is in
  // section 1 and not at the start of it, while the spare says 2, so the type stays away.
  const section = (kind: string) => node('sectionBreak', { kind, columns: '' })
  const book = await sent(p('one'), section('nextPage'), p('two'), section('oddPage'), p('three'))
  const file = changed(book, { ...by('LibreOffice/7.4'), 'word/document.xml': change })
  const breaks = (await blocksOf(file)).filter(({ type }) => type === 'sectionBreak')
  expect(breaks.map(({ attrs }) => attrs!.kind)).toEqual(expected)
})
