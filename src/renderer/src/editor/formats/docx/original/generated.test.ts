// Lists made from the text, in another program's file.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { DEFAULT_LAYOUT } from '../../../pageLayout/model'
import { type GeneratedTableSpec, row, tableSpecOf, titleRow } from '../../../references/model/tables'
import type { NodeJson } from '../../../schema/json'
import { textOf } from '../../cssTerms'
import { asItIs, CLAUSE, changed, PICTURE, p, TABLE, withPart, wordFile, words } from '../../testing/wordFile'
import { readDocx } from '../read'

const SPEC: GeneratedTableSpec = { id: 'abcd1234', kind: 'bibliography', title: '' }
/**
 * `gen` can be passed in because entries added to a list that was read back must carry the spec
 * found there, not SPEC.
 */
const entry = (text: string, gen = JSON.stringify(SPEC)) => row(gen, [{ text }])
/**
 * A node without a spec gives an empty kind, so the title reads `: Sources`: it stands before the
 * field and is not one of its entries.
 */
const kinds = (nodes: readonly NodeJson[]) =>
  nodes.map(node => `${tableSpecOf(node.attrs ?? {})?.kind ?? ''}: ${textOf(node)}`)
/**
 * Lists field marks and entry numbers in the order of the file. One field per entry would show as
 * a second `begin` between the numbers.
 */
const fieldsIn = (xml: string) =>
  [...xml.matchAll(/fldCharType="(\w+)"|<w:t [^>]*>(\[\d\])/g)].map(([, mark, number]) => mark ?? number)

test('a new bibliography is one field around all its entries, and so it is with others in it', async () => {
  const text = p(words('Palms tolerate salt.'))
  const file = wordFile(CLAUSE, text, p(words('References')), TABLE, p(words('Signed')))
  // Index 3 is right after the line References and before the table, so the title lands at 3 and
  // the entries at 4 and 5.
  const first = await changed(file, ({ content }) =>
    content.splice(3, 0, titleRow(JSON.stringify(SPEC), 'Sources'), entry('[1] Hart'), entry('[2] Weber')),
  )
  expect(fieldsIn(first.xml)).toEqual(['begin', 'separate', '[1]', '[2]', 'end'])
  const { content } = await readDocx(first.bytes)
  expect(kinds(content.content).slice(3, 6)).toEqual([
    ': Sources',
    'bibliography: [1] Hart',
    'bibliography: [2] Weber',
  ])

  // Starts from the saved bytes, not from the first document, so the field that this program wrote
  // is itself the thing to be replaced. Three entries take the place of two, and there must still
  // be a single field around them.
  const second = await changed(first.bytes, ({ content }) => {
    const { gen } = content[4].attrs!
    content.splice(4, 2, entry('[1] Khalil', gen), entry('[2] Hart', gen), entry('[3] Weber', gen))
  })
  expect(fieldsIn(second.xml)).toEqual(['begin', 'separate', '[1]', '[2]', '[3]', 'end'])
  for (const block of [CLAUSE, text, TABLE]) expect(second.xml).toContain(block)

  const last = await changed(second.bytes, ({ content }) => content.splice(4, 3))
  // With its entries gone, no mark of the field may remain; a `begin` without its `end` would draw
  // the text after it into the field.
  expect(fieldsIn(last.xml)).toEqual([])
  expect(last.xml).toContain(TABLE)
})

test('an index in two columns keeps its lines, the last of which ends its section, when another line is changed', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = `${mark('begin')}<w:r><w:instrText> INDEX \\c "2" </w:instrText></w:r>${mark('separate')}`
  const section = (columns: number) =>
    `<w:sectPr><w:type w:val="continuous"/><w:cols w:num="${columns}" w:space="708"/></w:sectPr>`
  // The field opens in the first line and closes in the second, and the second also carries the
  // section with two columns. A w:sectPr inside a paragraph ends the section with that paragraph,
  // so losing or rewriting this line would undo both.
  const index = [p(code + words('Palms, 1')), p(words('Salt, 2') + mark('end'), section(2))]
  const file = wordFile(p(words('Text'), section(1)), ...index, CLAUSE)
  const { xml } = await changed(file, ({ content }) => {
    content[0] = { ...content[0], content: [{ type: 'text', text: 'Texts' }] }
  })
  expect(xml).toContain('Texts')
  // Joined into one string, the lines must also still follow each other directly.
  expect(xml).toContain(index.join(''))
})

test.each(['the lines', 'their style'])(
  'lists lead to the end of their lines also between other margins, with the stop in %s',
  async place => {
    const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
    const code = (text: string) =>
      `${mark('begin')}<w:r><w:instrText> ${text} </w:instrText></w:r>${mark('separate')}`
    const row = (text: string) => `${words(text)}<w:r><w:tab/></w:r>${words('4')}`
    const { layout } = await readDocx(wordFile(CLAUSE))
    const settings = { ...DEFAULT_LAYOUT, ...layout }
    // The text width in twentieths of a point: page width less the margins, which are in px at 15
    // each. Margins of 96 px would give 11906 − 2880 = 9026.
    const width = 11906 - 15 * (settings.marginLeft + settings.marginRight)
    const tabs = `<w:tabs><w:tab w:val="right" w:leader="dot" w:pos="${width}"/></w:tabs>`
    const own = `<w:pStyle w:val="Clause"/>${place === 'the lines' ? tabs : ''}`
    // The table of contents is whole within one line, while the list of figures begins in one
    // paragraph and ends in the next, so its second line has no field code of its own.
    const file = wordFile(
      p(code('TOC \\o "1-3"') + row('Terms') + mark('end'), own.replace('Clause', 'TOC1')),
      p(code('TOC \\c "Figure"') + row('Figure 1'), own),
      p(row('Figure 2') + mark('end'), own),
      p(words('Terms'), '<w:pStyle w:val="Heading1"/>'),
      CLAUSE,
    )
    // Moves the stop from the lines to the styles: into `toc 1`, which gets properties for it, and
    // into the first style whose properties begin with spacing.
    const styled = (name: string, xml: string) =>
      name === 'word/styles.xml' && place === 'their style'
        ? xml
            .replace('"toc 1"/>', `"toc 1"/><w:pPr>${tabs}</w:pPr>`)
            .replace('<w:pPr><w:spacing', `<w:pPr>${tabs}<w:spacing`)
        : xml
    const archive = openArchive(file)
    const given = writeArchive(
      archive.names.map(name => ({
        name,
        content: /png$/.test(name) ? PICTURE : styled(name, archive.text(name)!),
      })),
    )
    const toc = [{ level: 1, text: 'Terms', page: 4 }]
    // 40 px more margin take 40 × 15 = 600 off the width, which is the distance that each stop has
    // to move.
    const narrow = { marginLeft: settings.marginLeft + 40 }
    const { xml } = await changed(given, asItIs, narrow, [], toc)
    const ends = [...xml.matchAll(/<w:tab w:val="right" w:leader="dot" w:pos="(\d+)"/g)]
    // Three stops are expected in both cases, one a line, so where only the style had the stop,
    // the lines now state their own.
    expect(ends.map(([, at]) => width - Number(at))).toEqual([600, 600, 600])
    expect(xml).toContain(CLAUSE)
  },
)

test('a list of figures in a landscape annex leads to the end of its own lines between new margins', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const list = (end: number) => {
    const begin = `${mark('begin')}<w:r><w:instrText> TOC \\c "Figure" </w:instrText></w:r>${mark('separate')}`
    const tabs = `<w:tabs><w:tab w:val="right" w:leader="dot" w:pos="${end}"/></w:tabs>`
    return p(`${begin}${words('Figure 1')}<w:r><w:tab/></w:r>${words('4')}${mark('end')}`, tabs)
  }
  // Placed in the paragraph Plan, this ends the landscape section, which holds the first list. The
  // second list is in the last section, which is upright.
  const across = `<w:sectPr><w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/>
    <w:pgMar w:top="1440" w:left="1440" w:right="1440" w:bottom="1440"/></w:sectPr>`
  // Both stops stand 10 short of the text width: 16838 − 2880 = 13958 and 11906 − 2880 = 9026.
  const file = wordFile(list(13948), p(words('Plan'), across), list(9016), p(words('Most words by far')))
  const ends = async (margin: number) => {
    const { xml } = await changed(file, asItIs, { marginLeft: margin, marginRight: margin })
    return [...xml.matchAll(/<w:tab w:val="right" w:leader="dot" w:pos="(\d+)"/g)].map(([, at]) => Number(at))
  }
  // 96 px are the margins the file already has, so the stops stay as written, including the
  // missing 10.
  expect(await ends(96)).toEqual([13948, 9016])
  // Margins of 192 px are 2880 a side: 16838 − 5760 = 11078 and 11906 − 5760 = 6146. Using one
  // width for the whole document would put one of the lists wrong.
  expect(await ends(192)).toEqual([11078, 6146])
  expect(await ends(48)).toEqual([15398, 10466])
})

test('a date at the end of a line is not led past it between wider margins', async () => {
  const stop = (at: number) => `<w:tabs><w:tab w:val="right" w:pos="${at}"/></w:tabs>`
  const line = (at: number) => p(`${words('Place')}<w:r><w:tab/></w:r>${words('Date')}`, stop(at))
  // Three stops to tell apart: one at the end of the text, one in mid-line that has nothing to do
  // with the margins, and one at the end in a line without a tab, where it moves nothing.
  const file = wordFile(line(9026), line(5000), p(words('Signed'), stop(9026)))
  const { xml } = await changed(file, asItIs, { marginLeft: 192, marginRight: 192 })
  expect(xml).toContain(line(6146) + line(5000) + p(words('Signed'), stop(9026)))
  // Narrower margins widen the text to 10466, but the stop stays: it is still within the text, and
  // unlike a list's it is not drawn out to the new end.
  expect((await changed(file, asItIs, { marginLeft: 48, marginRight: 48 })).xml).toContain(line(9026))
})

test('what a file holds as text, and the document otherwise, is written into a received file too', async () => {
  const day = { type: 'docField', attrs: { kind: 'date', format: 'en-long', cached: 'March 4, 2025' } }
  const added: NodeJson[] = [
    { type: 'tableOfContents', attrs: { title: 'Contents', levels: 3 } },
    { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Palms' }] },
    {
      type: 'taskList',
      content: [{ type: 'taskItem', attrs: { checked: true }, content: [row('', [day])] }],
    },
  ]
  const toc = [{ level: 1, text: 'Palms', page: 1 }]
  // The second round adds the table of contents alone, with no headings to list; its title must
  // still be written and read back.
  for (const blocks of [added, added.slice(0, 1)]) {
    const headings = blocks === added ? toc : []
    const { xml, bytes } = await changed(
      wordFile(CLAUSE, TABLE),
      ({ content }) => content.splice(1, 0, ...blocks),
      {},
      [],
      headings,
    )
    expect(xml).toContain(CLAUSE)
    const { content } = await readDocx(bytes)
    expect(content.content.map(textOf).join()).toContain('Contents')
  }
})

test('the first heading of a level counts with the others of the file, as its style says', async () => {
  // Level and style point at each other, the level by w:pStyle and the style by w:numId and
  // w:ilvl, so a paragraph gets its number from its style alone.
  const level = (at: number, text: string) =>
    `<w:lvl w:ilvl="${at}"><w:numFmt w:val="decimal"/><w:pStyle w:val="H${at + 1}"/><w:lvlText w:val="${text}"/></w:lvl>`
  const style = (at: number) =>
    `<w:style w:type="paragraph" w:styleId="H${at + 1}"><w:name w:val="heading ${at + 1}"/><w:pPr><w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="7"/></w:numPr></w:pPr></w:style>`
  const lists = `<w:abstractNum w:abstractNumId="7">${level(0, '%1')}${level(1, '%1.%2')}</w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="7"/></w:num>`
  // The file has a heading of the first level but none of the second, so there is no paragraph
  // whose numbering could be copied for the new one.
  const file = withPart(wordFile(p(words('One'), '<w:pStyle w:val="H1"/>'), CLAUSE), 'numbering', lists)
  const archive = openArchive(file)
  const withStyles = writeArchive(
    archive.names.map(name => ({
      name,
      content: /png$/.test(name)
        ? PICTURE
        : archive.text(name)!.replace('</w:styles>', `${style(0)}${style(1)}$&`),
    })),
  )
  // Counts the level from 0, then gives the formats of the levels up to it and the pattern of its
  // text; the first level is `0|decimal|%1` accordingly.
  const numbered = '1|decimal,decimal|%1.%2'
  const { bytes } = await changed(withStyles, ({ content }) =>
    content.push({
      type: 'heading',
      attrs: { level: 2, numbered },
      content: [{ type: 'text', text: 'Two' }],
    }),
  )
  const { content } = await readDocx(bytes)
  expect(content.content.flatMap(({ attrs }) => attrs?.numbered ?? [])).toEqual(['0|decimal|%1', numbered])
  // The numbering part has to stay identical: a list added for the new heading would count by
  // itself instead of going on from One.
  expect(openArchive(bytes).text('word/numbering.xml')).toBe(
    openArchive(withStyles).text('word/numbering.xml'),
  )
})
