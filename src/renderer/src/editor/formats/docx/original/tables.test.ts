// Another program's file, in which one of its tables is changed: all else is to be as it was.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { DEFAULT_LAYOUT, ONE_COLUMN } from '../../../pageLayout/model'
import type { DocumentJson, NodeJson } from '../../../schema'
import { textOf } from '../../cssTerms'
import { CLAUSE, cell, changed, PLAN, p, replace, TABLE, wordFile, words } from '../../testing/wordFile'
import { readDocx } from '../read'
import { savedDocx } from '.'

// The words are edited in the editor's document, but the checks are made on the XML that comes
// out. Caption, cell distances and kerning must all survive an edit of one amount.
test('one amount of a table is changed, and nothing else of it', async () => {
  const { xml } = await changed(wordFile(TABLE, p(words('Signed'))), doc => replace(doc, '2,400', '2,500'))
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
  // Both of the table's cells carry distances of their own, so a count of 1 would mean that the
  // edited cell was written without them.
  expect(xml.match(/<w:tcMar>/g)).toHaveLength(2)
  expect(xml.match(/<w:kern w:val="28"\/>/g)!.length).toBeGreaterThan(1)
})

test('a cell whose text becomes a list gets no space below that', async () => {
  const { xml } = await changed(wordFile(TABLE, p(words('Signed'))), ({ content: [table] }) => {
    const [cell] = table.content![0].content!
    // The paragraph that was there moves into the list item as it is, so its words stay while the
    // block around them becomes another.
    cell.content = [{ type: 'bulletList', content: [{ type: 'listItem', content: cell.content }] }]
  })
  // The part `(?:(?!<w:p>).)*` can't run past the start of another paragraph. So the numbering,
  // the space of 0 and the word must all stand in one and the same paragraph; a plain `.*` would
  // also accept a space that belongs to a later one.
  expect(xml).toMatch(/<w:numPr>(?:(?!<w:p>).)*<w:spacing w:after="0"\/>(?:(?!<w:p>).)*Deposit/)
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
})

test('a field with its bookmark in front of its paragraph is filled in, and nothing else of the table', async () => {
  // The bookmark starts as a child of the cell, beside the paragraph and not within it, while its
  // end is put inside the paragraph below.
  const mark = '<w:bookmarkStart w:id="1" w:name="Amount"/>'
  const edge = (type: string, data = '') =>
    `<w:r><w:fldChar w:fldCharType="${type}">${data}</w:fldChar></w:r>`
  // With a string to look for, `replace` takes the first match alone, and `$&` puts the matched
  // text back behind what is added. So the mark, the three edges of the field and the end of the
  // bookmark all land at the first paragraph of the first cell.
  const table = TABLE.replace('<w:p>', `${mark}$&`)
    .replace('Deposit', 'Deposit here')
    .replace('<w:r>', `${edge('begin', '<w:ffData/>')}${edge('separate')}$&`)
    .replace('</w:p>', `${edge('end')}<w:bookmarkEnd w:id="1"/>$&`)
  const change = (from: string, to: string) =>
    changed(wordFile(table, p(words('Signed'))), doc => replace(doc, from, to))
  const { xml } = await change('Deposit', 'Deposit paid')
  // The start of the bookmark must still be directly in front of the paragraph, not pulled into
  // it, although the words of that paragraph have changed.
  expect(xml).toContain(`${mark}<w:p>`)
  // The new word has to stand between the field's `separate` and its `end`, which is where a field
  // keeps its result. Outside of them it would be plain text beside the field.
  expect(xml).toMatch(/"separate".*Deposit.*paid.*here.*"end"/)
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
  // One match means that the bookmark isn't written twice, once from the kept XML and once from
  // the document's own node.
  expect(xml.match(/w:name="Amount"/g)).toHaveLength(1)

  // The path goes through the first row, its first cell and that cell's paragraph to the first
  // inline node. Taking that node away must take the bookmark out of the file, though there it
  // stands outside the paragraph, and must leave both cells' distances alone.
  const without = await changed(wordFile(table, p(words('Signed'))), ({ content: [{ content }] }) => {
    content![0].content![0].content![0].content!.shift()
  })
  expect(without.xml).not.toContain('w:name="Amount"')
  expect(without.xml.match(/<w:tcMar>/g)).toHaveLength(2)
})

test('a hair between merged cells makes no column, and goes back as it came, also between new margins', async () => {
  // The third column is 1 twip wide, the hair. "Use" spans 2400 + 2400, "Time" 1 + 4200, "Water"
  // 2400 and "Power" 2400 + 1, so the edges of the two rows miss each other by that twip.
  const columns = [2400, 2400, 1, 4200].map(width => `<w:gridCol w:w="${width}"/>`).join('')
  const one = (text: string, span: number, merge = '') =>
    `<w:tc><w:tcPr><w:gridSpan w:val="${span}"/>${merge}</w:tcPr>${p(words(text))}</w:tc>`
  const merged = (state: string) => `<w:vMerge w:val="${state}"/>`
  const rows = [
    one('Use', 2) + one('Time', 2, merged('restart')),
    one('Water', 1) + one('Power', 2) + one('', 1, merged('continue')),
  ]
  const grid = `<w:tblGrid>${columns}</w:tblGrid>${rows.map(row => `<w:tr>${row}</w:tr>`).join('')}`
  const file = wordFile(
    `<w:tbl><w:tblPr><w:tblStyle w:val="Costs"/></w:tblPr>${grid}</w:tbl>`,
    p(words('Signed')),
  )
  const { xml } = await changed(file, doc => {
    const cells = doc.content[0].content!.map(row => row.content!.map(({ attrs }) => attrs))
    // The second row has two cells here, as the continued one is part of the rowspan of 2 above
    // it. "Water" and "Power" must come out equally wide even though one of them spans the hair,
    // and 4200 twips at 15 to the pixel give the 280.
    const [width] = cells[1][0]!.colwidth
    expect(cells).toMatchObject([
      [{ colspan: 2 }, { rowspan: 2, colwidth: [280] }],
      [{ colwidth: [width] }, { colwidth: [width] }],
    ])
    replace(doc, 'Power', 'Current')
  })
  // The hair and the spans of 2 are back in the file although the document had no column for them;
  // the changed word is the sole difference in the grid and the rows.
  expect(xml).toContain(grid.replace('Power', 'Current'))

  const narrow = await changed(
    file,
    ({ content: [table] }) => Object.assign(table, { seen: { narrowed: [93, 93, 164] } }),
    { marginLeft: 196, marginRight: 196 },
  )
  expect(narrow.xml).toContain('<w:tblStyle w:val="Costs"/>')
  // The line is now 11906 - 2 × 196 × 15 = 6026 twips and the file's columns add up to 9001. 2400
  // × 6026 / 9001 gives 1607 and 4200 gives 2812; these three already fill 6026, which leaves 0
  // for the hair.
  expect(gridsIn(narrow.xml)).toEqual([[1607, 1607, 0, 2812]])
})

test('rows get the height of words that are turned upright beside them, and keep the one that they have for others', async () => {
  const side = (text: string, merge: string, look = '') =>
    `<w:tc><w:tcPr><w:vMerge${merge}/>${look}</w:tcPr>${p(words(text))}</w:tc>`
  const height = '<w:trPr><w:trHeight w:val="1000" w:hRule="atLeast"/></w:trPr>'
  // The leading space belongs to the attribute, as the string is put right behind the element's
  // name. The third row passes an empty one and gets a bare `<w:vMerge/>`, which continues the
  // merged cell above.
  const first = ' w:val="restart"'
  const turned = '<w:textDirection w:val="btLr"/>'
  const rows = [
    `<w:tr>${height}${side('Old', first, turned)}${cell('a')}</w:tr>`,
    `<w:tr>${side('New', first)}${cell('b')}</w:tr>`,
    `<w:tr>${side('', '')}${cell('c')}</w:tr>`,
  ]
  const file = wordFile(`<w:tbl><w:tblPr/>${rows.join('')}</w:tbl>`, p(words('Signed')))
  const { xml } = await changed(file, ({ content: [{ content = [] }] }) => {
    // The cell that is turned here spans the second and the third row. The first row's side cell
    // was upright already when the file came.
    Object.assign(content[1].content![0].attrs!, { textDir: 'up' })
    // Each row claims to be seen 80 pixels high, which is 1200 twips. The first must not take that
    // over, even though one of its words changes as well.
    for (const row of content) row.seen = { height: 80 }
    replace(content[0], 'a', 'd')
  })
  // The first row keeps the 1000 of the file, and the two rows beside the newly turned words get
  // 80 × 15 = 1200. Without a height, another program could make these rows too low for words that
  // stand upright.
  expect(xml.match(/<w:trHeight[^>]*>/g)).toEqual(
    [1000, 1200, 1200].map(val => `<w:trHeight w:val="${val}" w:hRule="atLeast"/>`),
  )
})

test('a table that is written anew tells what it had beside its words', async () => {
  // A drawn line is something that the table has beside its words, so a table that is built again
  // from the document can't bring it along.
  const shape = '<w:r><w:pict><v:line xmlns:v="urn:schemas-microsoft-com:vml"/></w:pict></w:r>'
  const table = TABLE.replace('</w:p>', `${shape}$&`)
  const change = (attrs = {}) =>
    changed(wordFile(table, p(words('Signed'))), doc => {
      replace(doc, 'Deposit', 'Paid')
      doc.content[0].attrs = { ...doc.content[0].attrs, ...attrs }
    })
  // Changed words alone leave the rest of the table's XML in use, so nothing is reported. Another
  // table style has the table written anew, and then the one lost drawing is named with its count,
  // in the Arabic label for shapes, charts and text boxes.
  expect((await change()).gone).toEqual([])
  expect((await change({ tableStyle: 'blue' })).gone).toEqual(['أشكال أو مخططات أو مربعات نص (1)'])
})

test('a look that a received table was given here is one again once the file is opened anew', async () => {
  const { bytes } = await changed(wordFile(TABLE, p(words('Signed'))), doc => {
    doc.content[0].attrs = { ...doc.content[0].attrs, tableStyle: 'blue', headerRow: true }
  })
  const [table] = (await readDocx(bytes)).content.content
  expect(table.attrs).toMatchObject({ tableStyle: 'blue', headerRow: true })
  // The style's colours must come back as the style and not as a shade of each cell. Were they
  // read as the cells' own, a later change of style would leave the old colours behind.
  expect(table.content![0].content![0].attrs!.backgroundColor).toBeUndefined()
})

test('figures run with their table when it is turned, and with Arabic text that is written around them', async () => {
  // For each figure this takes the piece that starts at a paragraph and holds it, and looks for a
  // bare `<w:bidi/>`. A paragraph with `w:val="0"` counts as left to right too.
  const sidesOf = (xml: string) =>
    ['1,200', '2,400', '2026'].map(figures => {
      const line = xml.split('<w:p>').find(one => one.includes(figures))!
      return /<w:bidi\/>/.test(line) ? 'rtl' : 'ltr'
    })
  const table = TABLE.replace('Deposit', '1,200')
  const file = wordFile(p(words('Signed')), p(words('2026')), table)
  // A Latin word in place of another is the counterpart: it must turn none of the three figures.
  const same = await changed(file, doc => replace(doc, 'Signed', 'Paid'))
  expect(sidesOf(same.xml)).toEqual(['ltr', 'ltr', 'ltr'])
  // Two causes are tried at once: Arabic in the first paragraph, which "2026" has to follow, and
  // the turned table, which takes along the two amounts in it. The paragraph of "2026" itself
  // isn't touched.
  const turned = await changed(file, doc => {
    replace(doc, 'Signed', 'وقّع')
    doc.content[2].attrs = { ...doc.content[2].attrs, dir: 'rtl' }
  })
  expect(sidesOf(turned.xml)).toEqual(['rtl', 'rtl', 'rtl'])
})

test('a shaded cell, a new row and a new column change the table alone', async () => {
  const file = wordFile(CLAUSE, TABLE, p(words('Signed')))
  // The clause comes first in this file, so the table is the second block.
  const cellsOf = (doc: DocumentJson, row = 0) => doc.content[1].content![row].content!
  const shaded = await changed(file, doc => {
    cellsOf(doc)[0].attrs = { ...cellsOf(doc)[0].attrs, backgroundColor: '#fde68a' }
  })
  expect(shaded.xml).toContain('<w:tblCaption w:val="Costs"/>')
  // The fill must stand directly in front of the cell's distances, which shows that the shade was
  // added to the properties that the cell had. Colours are compared without regard to case, as hex
  // digits may be written either way.
  expect(shaded.xml.match(/w:fill="FDE68A"\/><w:tcMar>/gi)).toHaveLength(1)

  // This goes on from the saved bytes, where the first cell is shaded. The new row is a copy of
  // that row without its shade, so a writer that takes the old row as its pattern has to leave the
  // colour out again.
  const longer = await changed(shaded.bytes, doc => {
    const plain = cellsOf(doc).map(one => ({ ...one, attrs: { ...one.attrs, backgroundColor: null } }))
    doc.content[1].content!.push({ type: 'tableRow', content: plain })
  })
  const { content } = await readDocx(longer.bytes)
  expect([0, 1].map(row => cellsOf(content, row)[0].attrs?.backgroundColor)).toEqual(['#FDE68A', undefined])

  // The first row gets one cell more than the grid has columns, so the grid must grow to three.
  // The blocks read back show that the table wasn't split and no paragraph was slipped in beside
  // it.
  const wider = await changed(file, doc => cellsOf(doc).push({ ...cellsOf(doc)[0] }))
  expect(wider.xml).toContain('<w:tblCaption w:val="Costs"/>')
  expect(wider.xml.match(/<w:gridCol /g)).toHaveLength(3)
  expect((await readDocx(wider.bytes)).content.content.map(({ type }) => type)).toEqual([
    'paragraph',
    'table',
    'paragraph',
  ])
})

test('a new row is written like the one that it looks like, also where its letters are others', async () => {
  const line = (look: string, ...texts: string[]) =>
    `<w:tr>${texts.map(text => `<w:tc>${p(words(text, look))}</w:tc>`).join('')}</w:tr>`
  // The two rows differ in each of their run properties, so the output tells which one served as
  // the pattern for the new row.
  const [head, plain] = ['<w:b/><w:bCs/><w:kern w:val="28"/>', '<w:i/><w:iCs/><w:spacing w:val="20"/>']
  const table = `<w:tbl><w:tblPr/><w:tblGrid/>${line(head, 'Item', 'Name')}${line(plain, 'Pens', 'Blue')}</w:tbl>`
  const { xml } = await changed(
    wordFile(table, p(words('Signed'))),
    ({ content: [{ content: rows = [] }] }) => {
      // The copy is put between the two rows, so its neighbours alone don't decide. It has the
      // header's look and must be written with that, kerning included, while its first word is
      // Arabic and its second Latin.
      const added = structuredClone(rows[0])
      for (const [i, text] of ['أقلام', 'Rulers'].entries())
        added.content![i].content![0].content![0].text = text
      rows.splice(1, 0, added)
    },
  )
  const [, row] = xml.match(/<w:tr>.*?<\/w:tr>/g)!
  // The Arabic word has the same properties as the header and `<w:rtl/>` besides, which marks its
  // letters as right to left; the Latin word has none of that.
  expect([...row.matchAll(/<w:r><w:rPr>(.*?)<\/w:rPr>/g)].map(([, look]) => look)).toEqual([
    `${head}<w:rtl/>`,
    head,
  ])
})

test('a tracked row leaves all others as they were, and so does the turn of colours in a striped table', async () => {
  const style = `<w:style w:type="table" w:styleId="Striped"><w:name w:val="Striped"/>
    <w:tblStylePr w:type="band1Horz"><w:tcPr><w:shd w:val="clear" w:fill="DDEEFF"/></w:tcPr></w:tblStylePr></w:style>`
  const row = (text: string) => `<w:tr><w:tc><w:tcPr/>${p(words(text, '<w:kern w:val="28"/>'))}</w:tc></w:tr>`
  const rows = ['One', 'Two', 'Three', 'Four'].map(row)
  // `noHBand="0"` leaves the stripes across the rows switched on, so the colours follow from the
  // place of a row and don't stand in the cells.
  const table = `<w:tbl><w:tblPr><w:tblStyle w:val="Striped"/><w:tblLook w:noHBand="0" w:noVBand="1"/></w:tblPr><w:tblGrid/>${rows.join('')}</w:tbl>`
  const archive = openArchive(wordFile(table, p(words('Signed'))))
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: name.endsWith('styles.xml')
        ? archive.text(name)!.replace('</w:styles>', `${style}$&`)
        : (archive.bytes(name) as Uint8Array<ArrayBuffer>),
    })),
  )
  const trackBlock = JSON.stringify({ kind: 'ins', author: 'Mona', date: '2026-01-02T03:04:05Z' })
  const { xml } = await changed(file, ({ content: [{ content = [] }] }) => {
    // The copy is changed through `replace(added, …)` and not through the document, so the row
    // "Two" that it was made from keeps its word.
    const added = { ...structuredClone(content[1]), attrs: { ...content[1].attrs, trackBlock } }
    replace(added, 'Two', 'New')
    content.splice(1, 0, added)
    // This gives every cell the colour that its new place has in the stripes. "Two" moves from
    // index 1 to 2 and gains the shade, "Three" moves from 2 to 3 and loses it.
    content.forEach(({ content: [cell] = [] }, i) => {
      cell.attrs = { ...cell.attrs, backgroundColor: i % 2 ? null : '#DDEEFF' }
    })
  })
  // Each of the four rows must be in the file letter by letter. The new colours are just what the
  // style gives at the new places, so writing them into the cells would be a change that nobody
  // made.
  for (const one of rows) expect(xml).toContain(one)
  expect(xml).toMatch(/<w:tr><w:trPr><w:ins [^>]*w:author="Mona"/)
})

/**
 * Builds the archive again with a style put in front of the closing tag of the style sheet; every
 * other entry is handed on as bytes. Without that tag in the sheet `replace` would change nothing,
 * and the style would be missing with no error.
 */
function withStyle(file: Uint8Array, style: string): Uint8Array {
  const archive = openArchive(file)
  return writeArchive(
    archive.names.map(name => ({
      name,
      content: name.endsWith('styles.xml')
        ? archive.text(name)!.replace('</w:styles>', `${style}$&`)
        : (archive.bytes(name) as Uint8Array<ArrayBuffer>),
    })),
  )
}

test.each([
  ['above', 0],
  ['below', 1],
])(
  'a row %s a header whose words have their look from the table style leaves all others as they were',
  async (_side, at) => {
    // White words on a dark fill come from the style's first row alone, so a header that moves to
    // second place would lose both if its look weren't written out.
    const look = '<w:rPr><w:b/><w:bCs/><w:color w:val="FFFFFF"/></w:rPr>'
    const style = `<w:style w:type="table" w:styleId="Grid"><w:name w:val="Grid"/>
    <w:tblStylePr w:type="firstRow">${look}<w:tcPr><w:shd w:val="clear" w:fill="003366"/></w:tcPr></w:tblStylePr></w:style>`
    const row = (text: string) =>
      `<w:tr><w:tc><w:tcPr/>${p(words(text, '<w:kern w:val="28"/>'))}</w:tc></w:tr>`
    const rows = ['Branch', 'Leeds', 'York'].map(row)
    const table = `<w:tbl><w:tblPr><w:tblStyle w:val="Grid"/><w:tblLook w:firstRow="1"/></w:tblPr><w:tblGrid/>${rows.join('')}</w:tbl>`
    const file = withStyle(wordFile(table, p(words('Signed'))), style)
    const { bytes, xml } = await changed(file, ({ content: [{ content = [] }] }) => {
      // The copy has the look of the header as it was read. In both cases one of the two rows is
      // first and gets its look from the style, and the other has to have it in its own XML.
      const added = structuredClone(content[0])
      replace(added, 'Branch', 'Region')
      content.splice(at, 0, added)
    })
    // The old header is left out of this check, as it must be rewritten where the new row goes
    // above it.
    for (const one of rows.slice(1)) expect(xml).toContain(one)
    const looks = xml.match(/<w:tr>.*?<\/w:tr>/g)!.map(one => one.includes('w:color w:val="FFFFFF"'))
    // The same result holds for both places: the first row needs no colour of its own, the second
    // has it written out, and the two plain rows get none.
    expect(looks).toEqual([false, true, false, false])
    const [{ content = [] }] = (await readDocx(bytes)).content.content
    expect(content.slice(0, 2).map(textOf)).toEqual(at ? ['Branch', 'Region'] : ['Region', 'Branch'])
    const shown = content.map(({ content: [cell] = [] }) => [cell.attrs, cell.content![0].content![0].marks])
    // Read back, both header rows have the same cell attributes and marks, whether these come from
    // the style or from the row itself; the third row still differs from them.
    expect(shown[0]).toEqual(shown[1])
    expect(shown[0]).not.toEqual(shown[2])
  },
)

test('Arabic words are bold in a header whose style says so of Latin ones alone, as they are shown', async () => {
  // `<w:b/>` makes Latin letters bold; Arabic ones follow `<w:bCs/>`, which this style doesn't
  // have.
  const style = `<w:style w:type="table" w:styleId="Grid"><w:name w:val="Grid"/>
    <w:tblStylePr w:type="firstRow"><w:rPr><w:b/></w:rPr></w:tblStylePr></w:style>`
  const rows = ['Branch', 'Leeds'].map(text => `<w:tr><w:tc><w:tcPr/>${p(words(text))}</w:tc></w:tr>`)
  const table = `<w:tbl><w:tblPr><w:tblStyle w:val="Grid"/><w:tblLook w:firstRow="1"/></w:tblPr><w:tblGrid/>${rows.join('')}</w:tbl>`
  const { xml } = await changed(withStyle(wordFile(table, p(words('Signed'))), style), doc => {
    replace(doc, 'Branch', 'الفرع')
    replace(doc, 'Leeds', 'ليدز')
  })
  // Each match runs from the start of one run to its Arabic word without crossing into another
  // run. So the header's word must have `<w:bCs/>` in its own run, and the word in the row below
  // must not.
  const looks = [...xml.matchAll(/<w:r>(?:(?!<w:r>).)*(?:الفرع|ليدز)/g)].map(([run]) =>
    run.includes('<w:bCs/>'),
  )
  expect(looks).toEqual([true, false])
})

test('words in an empty cell look as the mark of its line says, and else as its table', async () => {
  // Both cells are empty; the second has a look on its paragraph mark, with a kerning that the
  // words typed below don't mention.
  const [plain, marked] = ['', '<w:rPr><w:b/><w:bCs/><w:kern w:val="28"/></w:rPr>'].map(
    mark => `<w:tc><w:tcPr/>${p('', mark)}</w:tc>`,
  )
  const table = `<w:tbl><w:tblPr/><w:tblGrid/><w:tr>${plain}${marked}</w:tr></w:tbl>`
  const { xml } = await changed(wordFile(table, p(words('Signed'))), ({ content: [{ content = [] }] }) => {
    content[0].content!.forEach(({ content: [line] = [] }, i) => {
      line.attrs = { ...line.attrs, emptyLook: null }
      // For the first cell `i` is 0, and spreading 0 adds nothing, so its text has no marks. The
      // second gets bold alone, and `emptyLook` is cleared for both, so the kerning can't come
      // from there.
      line.content = [{ type: 'text', text: 'Yes', ...(i && { marks: [{ type: 'bold' }] }) }]
    })
  })
  expect(xml.match(/<w:r>(?:(?!<w:r>).)*Yes/g)).toEqual([
    '<w:r><w:t xml:space="preserve">Yes',
    '<w:r><w:rPr><w:b/><w:bCs/><w:kern w:val="28"/></w:rPr><w:t xml:space="preserve">Yes',
  ])
})

test('a table is as narrow as it stands in new columns or between new margins, and else as the file has it', async () => {
  const { content, ...parsed } = await readDocx(wordFile(CLAUSE, TABLE, CLAUSE))
  // The narrower widths are set for all three saves. It depends on the layout of each whether they
  // may be used.
  content.content[1].seen = { narrowed: [100, 90] }
  const changes = [{}, { columns: { ...ONE_COLUMN, count: 2 } }, { marginRight: 500 }]
  const grids = changes.map(async change => {
    const layout = { ...DEFAULT_LAYOUT, ...parsed.layout, ...change }
    const input = { ...parsed, doc: content, layout, title: '', toc: [] }
    const { bytes, isOriginal } = await savedDocx(input)
    const xml = openArchive(bytes).text('word/document.xml')!
    return [isOriginal, ...[...xml.matchAll(/<w:gridCol w:w="(\d+)"/g)].map(([, width]) => Number(width))]
  })
  // The first save has neither new columns nor a new margin and keeps 3000 twips despite the
  // narrowing. The other two use it: 100 × 15 = 1500 and 90 × 15 = 1350. The first item says that
  // each is still based on the received file.
  expect(await Promise.all(grids)).toEqual([
    [true, 3000, 3000],
    [true, 1500, 1350],
    [true, 1500, 1350],
  ])
})

test('a picture is as narrow as its column where one of the two or a margin is new, and else as the file has it', async () => {
  // A pixel is 9525 of the units in which drawings are measured, so the picture is 500 pixels
  // wide.
  const wide = PLAN.replaceAll('900000', String(500 * 9525))
  const DOT = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='
  const drawn = async (before: number, after: number, isAdded = false, margins = {}) => {
    // The section's properties stand in its last paragraph, so `before` is the number of columns
    // for what precedes it, the picture included.
    const end = p(words('Site'), `<w:sectPr><w:cols w:num="${before}"/></w:sectPr>`)
    const { content, ...parsed } = await readDocx(wordFile(isAdded ? CLAUSE : wide, end, CLAUSE))
    const image = { type: 'image', attrs: { src: DOT, width: 500, height: 500 } }
    if (isAdded) content.content.splice(1, 0, { type: 'paragraph', content: [image] })
    const columns = JSON.stringify({ ...ONE_COLUMN, count: after })
    const section = content.content.find(({ type }) => type === 'sectionBreak')!
    // The section is touched only where the number differs, so that equal numbers really leave it
    // as the file has it.
    if (after !== before) section.attrs = { ...section.attrs, columns }
    const layout = { ...DEFAULT_LAYOUT, ...parsed.layout, ...margins }
    const { bytes, isOriginal } = await savedDocx({ ...parsed, doc: content, layout, title: '', toc: [] })
    const xml = openArchive(bytes).text('word/document.xml')!
    return [isOriginal, Math.round(Number(/extent cx="(\d+)"/.exec(xml)?.[1]) / 9525)]
  }
  const [, inColumn] = await drawn(1, 2)
  // The width isn't given exactly, as it depends on the gap between the columns. The line is about
  // 602 pixels, so one of two columns has less than 301.
  expect(inColumn).toBeGreaterThan(200)
  expect(inColumn).toBeLessThan(310)
  const widths = await Promise.all([
    drawn(1, 1),
    drawn(1, 2),
    drawn(2, 2),
    drawn(2, 2, true),
    drawn(1, 1, true),
    drawn(1, 1, false, { marginLeft: 200, marginRight: 194 }),
  ])
  // A received picture keeps its 500 in two columns that came with the file, but one added there
  // must fit its column. The last case has new margins: 11906 / 15 - 200 - 194 is about 400.
  expect(widths).toEqual([500, inColumn, 500, inColumn, 500, 400].map(width => [true, width]))
})

test('between new margins, what fits on the paper of a landscape annex is as wide as it was', async () => {
  const plan = (width: number) => PLAN.replace('cx="900000"', `cx="${width * 9525}"`)
  const across = `<w:sectPr><w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/>
    <w:pgMar w:top="1440" w:left="1440" w:right="1440" w:bottom="1440"/></w:sectPr>`
  const wide = TABLE.replaceAll('"3000"', '"6000"')
  const { content, ...parsed } = await readDocx(
    wordFile(
      plan(850),
      wide,
      plan(930),
      p(words('Plan'), across),
      p(words('Chapter and verse, most words by far')),
    ),
  )
  const layout = { ...DEFAULT_LAYOUT, ...parsed.layout }
  // The left margin grows by 40 pixels for the whole document, also for the annex, which has its
  // own paper and margins.
  const moved = { ...layout, marginLeft: layout.marginLeft + 40 }
  const drawn = async (carried: typeof parsed.carried) => {
    const { bytes } = await savedDocx({ ...parsed, carried, doc: content, layout: moved, title: '', toc: [] })
    const xml = openArchive(bytes).text('word/document.xml')!
    const widths = [...xml.matchAll(/extent cx="(\d+)"/g)].map(([, cx]) => Math.round(Number(cx) / 9525))
    return [...widths, ...[...xml.matchAll(/gridCol w:w="(\d+)"/g)].map(([, w]) => Number(w))]
  }
  // The paper of the annex is 16838 / 15, about 1123 pixels. With margins of 96 that leaves 930,
  // and with the new one of 136 about 891.
  const room = Math.round(16838 / 15 - moved.marginLeft - moved.marginRight)
  // The picture of 850 still fits and stays, and the one of 930 shrinks to the room that is left.
  // The table has 12000 twips, 800 pixels, and keeps its columns. Measured by the upright page
  // instead, all three would be narrowed.
  expect(await drawn(parsed.carried)).toEqual([850, room, 6000, 6000])
  // Without the received file to build on, the pictures must come out the same; the table's
  // columns aren't compared here.
  expect((await drawn({ ...parsed.carried!, original: undefined })).slice(0, 2)).toEqual([850, room])
})

/**
 * Gives the column widths of each table in the order in which the grids open, so a nested table
 * follows the one around it. An empty `<w:tblGrid/>` isn't counted.
 */
const gridsIn = (xml: string) =>
  xml
    .split('<w:tblGrid>')
    .slice(1)
    .map(grid =>
      [...grid.split('</w:tblGrid>')[0].matchAll(/w:w="(\d+)"/g)].map(([, width]) => Number(width)),
    )

/**
 * `inner` goes in front of the paragraph of the first cell alone, which is how one table is nested
 * in another. Each cell's own width is set to that of its column.
 */
const wideTable = (tblW: string, widths: readonly number[], indent = 0, inner = '') => {
  const cells = widths.map((width, i) =>
    cell('a')
      .replace('"3000"', `"${width}"`)
      .replace('<w:p>', `${i ? '' : inner}$&`),
  )
  const grid = widths.map(width => `<w:gridCol w:w="${width}"/>`).join('')
  return `<w:tbl><w:tblPr><w:tblW ${tblW}/><w:tblInd w:w="${indent}" w:type="dxa"/></w:tblPr><w:tblGrid>${grid}</w:tblGrid><w:tr>${cells.join('')}</w:tr></w:tbl>`
}

test('a table as long as its line is so between new margins, in the file as on the page, and again between the former', async () => {
  const px = (twips: number) => `w:w="${twips}" w:type="dxa"`
  const inner = wideTable('w:w="5000" w:type="pct"', [2049, 2049])
  // The line has 11906 - 2 × 1440 = 9026 twips, and 5000 stands for the full width, as `pct`
  // counts fiftieths of a percent. The third table stands out by 108 at both sides, 9242 = 9026 +
  // 216, and the fourth ends with the line, 600 + 8426 = 9026. The last two are shorter than it.
  const tables = [
    wideTable('w:w="5000" w:type="pct"', [6000, 3026]),
    wideTable(px(9026), [4513, 4513], 0, inner),
    wideTable(px(9242), [4621, 4621], -108), // it stands out, as those of older programs
    wideTable(px(8426), [4213, 4213], 600),
    wideTable('w:w="2500" w:type="pct"', [2256, 2257]),
    wideTable(px(6000), [3000, 3000]),
  ]
  const blocks = tables.flatMap(table => [table, p(words('below'))])
  const annex = [wideTable(px(13958), [3490, 10468]), p(words('Plan'), ANNEX)]
  // The long upright paragraph has to outweigh the annex, so that the document's layout is taken
  // from the upright pages.
  const file = wordFile(...annex, ...blocks, p(words('Most words by far stand upright'.repeat(9))))
  const { content } = await readDocx(file)
  const fits = content.content.filter(({ type }) => type === 'table').map(({ attrs }) => attrs?.fit)
  // The annex's table and the first four others fill their lines; the one of half the width and
  // the one of 6000 don't. The nested table isn't among these blocks.
  expect(fits).toEqual([...Array(5).fill('window'), undefined, undefined])

  const same = await changed(file, doc => replace(doc, 'below', 'under'))
  expect(gridsIn(same.xml)).toEqual(gridsIn(openArchive(file).text('word/document.xml')!))
  const wide = await changed(file, () => undefined, { marginLeft: 196 }) // 100 px more, as the right one
  // The new line is 11906 - 1440 - 2940 = 7526 twips.
  const line = 11906 - 1440 - 196 * 15
  // In the received file just two tables give their width as 5000, the first upright one and the
  // nested one.
  expect(wide.xml.match(/w:w="5000" w:type="pct"/g)).toHaveLength(5)
  const totals = (xml: string) => gridsIn(xml).map(grid => grid.reduce((sum, width) => sum + width, 0))
  const [across, first, second, within, third, pushed, ...others] = totals(wide.xml)
  expect([first, second, third]).toEqual([line, line, line])
  // The annex's table follows its own paper, 16838 - 1440 - 2940 = 12458. The one that is pushed
  // in keeps its 600 and gives up width instead, 6926. The two that didn't fill the line stay at
  // 4513 and 6000.
  expect([across, pushed, ...others]).toEqual([16838 - 1440 - 196 * 15, line - 600, 4513, 6000])
  // The nested table had 4098 in a cell of 4513, which is 415 less. Its cell is now 3763 wide, so
  // about 3348 is expected, with some room for rounding.
  expect(Math.abs(within - (line / 2 - 415))).toBeLessThan(15) // its cell has 300 twips at one side
  expect(gridsIn(wide.xml)[1][0] / line).toBeCloseTo(6000 / 9026, 2)

  const back = await changed(wide.bytes, () => undefined, { marginLeft: 96 })
  // Going back to 96 pixels starts from the narrowed file, so the fit has to survive being saved
  // and read; otherwise the tables would stay at 7526.
  expect(totals(back.xml).slice(1, 3)).toEqual([9026, 9026])
})

test('a turned table has its first column at the other side, and all else as it was', async () => {
  const side = '<w:jc w:val="left"/><w:tblInd w:w="-5" w:type="dxa"/>'
  const line = '<w:tcBorders><w:left w:val="single" w:sz="24" w:color="7F0000"/></w:tcBorders>'
  const table = TABLE.replace('<w:tcMar>', `${line}$&`).replace('<w:tblCaption', `${side}$&`)
  const { bytes, xml } = await changed(wordFile(table, p(words('Signed'))), ({ content: [table] }) => {
    table.attrs = { ...table.attrs, dir: 'rtl' }
  })
  // The alignment goes over from left to right together with the turn, while the indent and the
  // caption are kept. The order of the elements is checked too, as the format prescribes it.
  expect(xml).toContain(
    '<w:bidiVisual/><w:jc w:val="right"/><w:tblInd w:w="-5" w:type="dxa"/><w:tblCaption w:val="Costs"/>',
  )
  const [again] = (await readDocx(bytes)).content.content
  expect(again.attrs?.dir).toBe('rtl')
  // The line was 24 eighths of a point thick, which is 3 points. It must still be the left one
  // after the turn, not swapped to the other side.
  expect(again.content![0].content![0].attrs!.borders.left).toMatchObject({ w: 3, c: '#7F0000' })
})

test('a table from left to right says so where its first cell holds Arabic', async () => {
  const { xml } = await changed(wordFile(TABLE, p(words('Signed'))), ({ content }) => {
    const [table] = content
    table.attrs = { ...table.attrs, dir: 'ltr' }
    const [line] = table.content![0].content![0].content!
    line.content = [{ type: 'text', text: 'التأمين' }]
    // The copy becomes a new table, so the received one and one that has no XML in the file are
    // both covered.
    content.push(structuredClone(table))
  })
  // The direction has to be said outright with a 0, in both tables. Each match stays within the
  // properties of one table.
  expect(xml.match(/<w:tblPr>(?:(?!<\/w:tblPr>).)*<w:bidiVisual w:val="0"\/>/g)).toHaveLength(2)
})

test('English in a new table from right to left runs from the left in every program', async () => {
  const { xml } = await changed(wordFile(p(words('Signed'))), ({ content }) => {
    const cell = {
      type: 'tableCell',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: 'New.' }] }],
    }
    content.unshift({
      type: 'table',
      attrs: { dir: 'rtl' },
      content: [{ type: 'tableRow', content: [cell, cell] }],
    })
  })
  // The paragraph switches its direction off itself, in front of its words. If it said nothing,
  // programs could differ on whether the English follows the turned table.
  expect(xml).toMatch(/<w:bidiVisual\/>.*<w:bidi w:val="0"\/>(?:(?!<w:p>).)*New\./)
})

/**
 * This must stand above the `test.each` below, whose cases read it while the file is loaded. Tests
 * further up can use it as well, since their bodies run later.
 */
const ANNEX = `<w:sectPr><w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/>
  <w:pgMar w:top="1440" w:left="1440" w:right="1440" w:bottom="1440"/></w:sectPr>`

// Pixels become twips at 15 to one: 300 and 100 give 4500 and 1500, and an indent of 40 gives 600.
// In the annex 451 and 150 are shares of its line: 13958 × 451 / 601 = 10474, and 3484 is left. An
// indent of 302 is 4530, which leaves 9026 - 4530 = 4496 of the line, 2248 for each column.
test.each([
  ['with other columns', { widths: [300, 100] }, { grid: [4500, 1500] }],
  ['with other columns in an annex', { widths: [451, 150], end: ANNEX }, { grid: [10474, 3484] }],
  ['moved to the middle', { attrs: { tableAlign: 'center' } }, { has: '<w:jc w:val="center"/>' }],
  ['pushed in', { attrs: { tableIndent: 40 } }, { has: '<w:tblInd w:w="600" w:type="dxa"/>' }],
  [
    'pushed in so far that its line ends before it',
    { attrs: { tableIndent: 302 } },
    { has: '<w:tblInd w:w="4530" w:type="dxa"/>', grid: [2248, 2248] },
  ],
  [
    'with other distances in its cells',
    { attrs: { cellPad: { t: 2, b: 2, l: 4, r: 4 } } },
    { has: '<w:left w:w="60" w:type="dxa"/><w:bottom w:w="30" w:type="dxa"/>', ownDistances: 0 },
  ],
] as [
  string,
  { widths?: number[]; attrs?: object; end?: string },
  { grid?: number[]; has?: string; ownDistances?: number },
][])('a table %s keeps its style, and all else of it stays', async (_name, change, expected) => {
  const { widths, attrs, end = '' } = change
  const columns = end ? [6979, 6979] : [3000, 3000]
  const beside = '<w:tblpPr w:tblpX="500"/>'
  const table = TABLE.replace('<w:tblPr>', `$&<w:tblStyle w:val="Grid"/>${beside}`).replace(
    /<w:tblGrid>.*<\/w:tblGrid>/,
    `<w:tblGrid>${columns.map(width => `<w:gridCol w:w="${width}"/>`).join('')}</w:tblGrid>`,
  )
  const file = wordFile(table, p(words('Signed'), end), p(words('Most words by far stand upright'.repeat(3))))
  const { xml } = await changed(file, ({ content: [node] }) => {
    node.attrs = { ...node.attrs, ...attrs }
    node.content![0].content!.forEach((cell, i) => {
      // Only the cells of the first row are given new widths.
      if (widths) cell.attrs = { ...cell.attrs, colwidth: [widths[i]] }
    })
  })
  const { grid = columns, has = '', ownDistances = 2 } = expected
  expect(xml).toMatch(/<w:tblStyle w:val="Grid"\/>.*<w:tblCaption w:val="Costs"\/>/)
  expect(xml).toContain(has)
  // A floating table has a place of its own, which would contradict a new alignment or indent, so
  // it goes in those cases. New widths and distances say nothing of the place and leave it.
  expect(xml.includes(beside)).toBe(!attrs || 'cellPad' in attrs)
  // Distances set for the whole table replace those of the single cells, which would otherwise win
  // over them; in the other cases both cells keep theirs.
  expect(xml.match(/<w:tcMar>/g) ?? []).toHaveLength(ownDistances)
  const widthsOf = (name: string) =>
    [...xml.matchAll(RegExp(`<w:${name} w:w="(\\d+)"`, 'g'))].map(([, width]) => Number(width))
  expect(widthsOf('gridCol')).toEqual(grid)
  if (expected.grid) expect(widthsOf('tcW')).toEqual(grid)
})

test('a table that lost a column is as wide as the others', async () => {
  const columns = '<w:tblGrid><w:gridCol w:w="3000"/><w:gridCol w:w="2000"/></w:tblGrid>'
  const width = (twips: number) => `<w:tblW w:w="${twips}" w:type="dxa"/>`
  const rows = ['Item', 'Rent'].map(text => `<w:tr>${cell(text)}${cell('900')}</w:tr>`).join('')
  const file = wordFile(
    `<w:tbl><w:tblPr>${width(5000)}</w:tblPr>${columns}${rows}</w:tbl>`,
    p(words('Signed')),
  )
  const { xml } = await changed(file, ({ content: [table] }) => {
    for (const row of table.content!) row.content!.pop()
  })
  // The stated width has to drop from 5000 to that of the remaining column. The last digit is left
  // open, as widths go through pixels and may be rounded.
  expect(xml).toMatch(/<w:tblW w:w="300\d" w:type="dxa"\/>/)
})

test('the row after a deleted header gets none of the look that the style has for headers', async () => {
  const look = '<w:tblLook w:val="04E0" w:firstRow="1" w:lastRow="1" w:firstColumn="1"/>'
  const rows = ['Item', 'Rent', 'Water'].map(text => `<w:tr>${cell(text)}</w:tr>`).join('')
  const file = wordFile(`<w:tbl><w:tblPr>${look}</w:tblPr>${rows}</w:tbl>`, p(words('Signed')))
  const without = async (from: number) =>
    (await changed(file, ({ content: [table] }) => table.content!.splice(from, 1))).xml
  // In the number, 0020 stands for the first row and 0040 for the last, so 04E0 becomes 04C0
  // without its header and 04A0 without its last row. The number and the spelled-out attributes
  // must agree, and losing a middle row changes neither.
  expect(await without(0)).toContain('w:val="04C0" w:firstRow="0" w:lastRow="1" w:firstColumn="1"')
  expect(await without(1)).toContain(look)
  expect(await without(2)).toContain('w:val="04A0" w:firstRow="1" w:lastRow="0" w:firstColumn="1"')
})

test('rows that moved look in the file as they do here, whatever their new place would give them', async () => {
  const line = (side: string) => `<w:${side} w:val="single" w:sz="8" w:color="000000"/>`
  const lines = `<w:tblBorders>${line('top')}${line('bottom')}</w:tblBorders>`
  const rows = ['Item', 'Rent', 'Water'].map(text => `<w:tr>${cell(text)}</w:tr>`).join('')
  const file = wordFile(`<w:tbl><w:tblPr>${lines}</w:tblPr>${rows}</w:tbl>`, p(words('Signed')))
  // The table has lines at its top and bottom alone, none between rows. With the header gone,
  // "Rent" comes first and would get the top line from its new place.
  const { bytes, xml } = await changed(file, ({ content: [table] }) => table.content!.shift())
  const [{ content = [] }] = (await readDocx(bytes)).content.content
  expect(xml).toContain(lines)
  // Neither row showed a line above it before, so the new first row must switch it off itself,
  // while the table's own lines stay in the file.
  expect(content.map(row => row.content![0].attrs!.borders.top.s)).toEqual(['none', 'none'])
})

test('a table with merged cells and a comment loses a column; the rest of the file stays', async () => {
  const thread = { id: 'c', author: 'Layla', text: 'Monthly?', createdAt: 1e12, resolved: false, replies: [] }
  const merged = (text: string, state: string) =>
    cell(text).replace('</w:tcPr>', `<w:vMerge w:val="${state}"/></w:tcPr>`)
  const row = (...cells: string[]) => `<w:tr>${cells.join('')}</w:tr>`
  const rows = [
    row(merged('Both', 'restart'), cell('one'), cell('two')),
    row(merged('', 'continue'), cell('three'), cell('four')),
  ]
  const table = `<w:tbl><w:tblPr/><w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(3)}</w:tblGrid>${rows.join('')}</w:tbl>`
  const marks = [{ type: 'comment', attrs: { id: 'c' } }]
  const commented = await changed(
    wordFile(CLAUSE, table),
    doc => {
      // The comment goes on "one", the second cell of the first row, and is saved first, so that
      // the second change starts from a file that already holds it.
      doc.content[1].content![0].content![1].content![0].content![0].marks = marks
    },
    {},
    [thread],
  )
  const { bytes, xml } = await changed(commented.bytes, doc => {
    // The last cell of each row goes. The second row has just "three" and "four" here, as its
    // first place is taken by the merged cell, so "Bothonethree" is what remains.
    for (const { content } of doc.content[1].content!) content!.pop()
  })
  expect(xml).toContain('w:val="Clause"')
  const again = await readDocx(bytes)
  expect(again.comments).toMatchObject([{ text: 'Monthly?' }])
  expect(JSON.stringify(again.content.content[1])).toContain('"comment"')
  expect(textOf(again.content.content[1])).toBe('Bothonethree')
})

test.each<[string, (rows: NodeJson[]) => unknown, string[]]>([
  [
    'gains a row inside a merged cell',
    rows => {
      // The copied row has one cell, since the merged one covers its first place. The rowspan must
      // grow from 3 to 4 with it, or the last row of the merged cell would fall out of it.
      rows.splice(1, 0, copyOf(rows[1], 'new'))
      rows[0].content![0].attrs!.rowspan = 4
    },
    ['restart one', 'continue new', 'continue two', 'continue three', 'four'],
  ],
  [
    'loses a row inside one',
    rows => {
      rows.splice(1, 1)
      rows[0].content![0].attrs!.rowspan = 2
    },
    ['restart one', 'continue three', 'four'],
  ],
  [
    'gains a row below one',
    rows => rows.splice(3, 0, copyOf(rows[3], 'new')),
    ['restart one', 'continue two', 'continue three', 'new', 'four'],
  ],
])('a table with its sender’s style %s and keeps that', async (_name, change, wanted) => {
  const merged = (state: string) =>
    cell(state === 'restart' ? 'Both' : '').replace('</w:tcPr>', `<w:vMerge w:val="${state}"/></w:tcPr>`)
  const rows = [
    merged('restart') + cell('one'),
    merged('continue') + cell('two'),
    merged('continue') + cell('three'),
    cell('Alone') + cell('four'),
  ].map(cells => `<w:tr>${cells}</w:tr>`)
  const grid = `<w:tblGrid>${'<w:gridCol w:w="3000"/>'.repeat(2)}</w:tblGrid>`
  const table = `<w:tbl><w:tblPr><w:tblStyle w:val="Costs"/></w:tblPr>${grid}${rows.join('')}</w:tbl>`
  const { xml } = await changed(wordFile(table, p(words('Signed'))), ({ content }) =>
    change(content[0].content!),
  )
  expect(xml).toContain('<w:tblStyle w:val="Costs"/>')
  const found = xml.match(/<w:tr>.*?<\/w:tr>/g)!.map(row => {
    const [, state = ''] = /<w:vMerge w:val="(\w+)"/.exec(row) ?? []
    // Describes a row by the state of its merged cell and the words of its second cell, without
    // tags. A row that isn't merged has no state, which is why the result is trimmed.
    return `${state} ${row.split('</w:tc>')[1].replace(/<[^>]*>/g, '')}`.trim()
  })
  expect(found).toEqual(wanted)
})

/** A row with other words in its last cell. */
function copyOf(row: NodeJson, text: string): NodeJson {
  const copy = structuredClone(row)
  copy.content!.at(-1)!.content![0].content![0].text = text
  return copy
}

test('a new table is as wide as it is seen, and its numbers run like its words', async () => {
  const file = wordFile(TABLE, p(words('نص', '<w:rtl/>'), '<w:bidi/>'))
  const { xml } = await changed(file, ({ content }) => {
    const cellOf = (text: string) => ({
      type: 'tableCell',
      content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
    })
    const rows = [{ type: 'tableRow', content: ['المدينة', '1901'].map(cellOf) }]
    // The widths that the table was seen with are given in `seen`, as the cells have none of their
    // own.
    content.push({ type: 'table', attrs: { fit: 'contents' }, seen: { fitted: [100, 40] }, content: rows })
    content.push({ type: 'paragraph', content: [{ type: 'text', text: 'end' }] })
  })
  // The file already has a table, so the new one is the last.
  const table = xml.slice(xml.lastIndexOf('<w:tbl>'))
  expect(table.match(/<w:gridCol[^>]*>/g)?.slice(0, 2)).toEqual([
    '<w:gridCol w:w="1500"/>',
    '<w:gridCol w:w="600"/>',
  ])
  // 100 and 40 pixels gave 1500 and 600 above; here the number has to be in a paragraph that runs
  // from the right, in a run marked as such, though it has no Arabic letter itself.
  expect(table).toMatch(/<w:bidi\/>.*المدينة.*<w:bidi\/>.*<w:rtl\/>.*1901/)
})
