// Another program's file, opened, changed in one place, and saved: all else is to be as it was.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { DEFAULT_LAYOUT, ONE_COLUMN } from '../../../pageLayout/model'
import type { DocumentJson, NodeJson } from '../../../schema'
import { textOf } from '../../looks'
import {
  ABOUT,
  CLAUSE,
  CONTROL,
  cell,
  changed,
  NAMES,
  OFFICE,
  PICTURE,
  PLAN,
  p,
  replace,
  TABLE,
  wordFile,
  words,
} from '../../testing/wordFile'
import { readDocx } from '../read'
import { LIMITS } from '../read/limits'
import { savedDocx } from '.'

/**
 * Given to `changed` where the document itself gets no edit, so that what differs in the saved
 * file comes from another argument, such as the layout or the comments, or from saving as such.
 */
const asItIs = (doc: DocumentJson) => doc

test('a changed sentence leaves its neighbours as they were', async () => {
  // The date is a run of its own with two properties, bold and an emphasis mark. Changing half of
  // that run shows whether both halves keep them.
  const intro = p(
    words('This lease begins on ') + words('1 May', '<w:b/><w:em w:val="dot"/>') + words(' for a year.'),
  )
  const { xml } = await changed(wordFile(CLAUSE, intro, CONTROL, TABLE), doc => replace(doc, 'May', 'June'))
  for (const block of [CLAUSE, CONTROL, TABLE]) expect(xml).toContain(block)
  // Between the properties and the text these two patterns allow nothing but `w:` tags. "June"
  // must therefore begin a run that has the same `w:b` and `w:em`, and "1 " must still stand in
  // one too. A run holding "1 June" as a whole would fail the second pattern.
  expect(xml).toMatch(/<w:b\/><w:em w:val="dot"\/>(<\/?w:[^>]*>)*1 /)
  expect(xml).toMatch(/<w:b\/><w:em w:val="dot"\/>(<\/?w:[^>]*>)*June/)
})

test('what nobody touched goes back letter for letter, however it was written', async () => {
  const archive = openArchive(wordFile(CLAUSE, p(words('This lease begins in May.')), TABLE, PLAN))
  // Writes the parts as another program might: a CRLF and an XML comment with a quoted `>` behind
  // the declaration, and in three kinds of tag a line break, blanks around `=` and single quotes.
  // A save that parsed these tags and printed them again would lose such spellings, so they tell
  // copying from rewriting. `$&` puts the matched tag back before the added header reference.
  const foreign = (name: string) => {
    const text = archive.text(name)!.replace('?>\n', '?>\r\n<!-- "a > b" -->')
    const withHeader = text.replace('<w:sectPr>', '$&<w:headerReference r:id="rIdHeader"/>')
    return withHeader.replace(/(<w:(?:gridCol|pStyle|pgSz)) w:(\w+)="(\w+)"/g, "$1\n  w:$2 = '$3'")
  }
  // The picture is binary and would not survive being read as text and written again, so its bytes
  // are given directly.
  const file = writeArchive(
    archive.names.map(name => ({ name, content: /png$/.test(name) ? PICTURE : foreign(name) })),
  )
  const { bytes, xml } = await changed(file, doc => replace(doc, 'May', 'June'))
  const [was, now] = [file, bytes].map(data => openArchive(data))
  // These two parts may differ, since one holds the changed sentence and the other the counts of
  // the text. The pattern is tied to the end of the name, so `document.xml.rels` is still compared
  // byte by byte.
  const others = archive.names.filter(name => !/document.xml$|app.xml$/.test(name))
  for (const name of others) expect(now.bytes(name), name).toEqual(was.bytes(name))
  // Cuts the document at the run that changes. What stands before and after it must come back
  // exactly, down to blanks inside tags. The cut works because `foreign` rewrites no tag that
  // occurs within this run.
  const [before, after] = foreign('word/document.xml').split(words('This lease begins in May.'))
  expect(xml.startsWith(before)).toBe(true)
  expect(xml.endsWith(after)).toBe(true)
})

test('a text under another name, as Word on the web gives it, is changed and nothing else', async () => {
  const archive = openArchive(wordFile(CLAUSE, p(words('Signed')), PLAN))
  // Applied to the names as well as to the contents, because the relationships and content types
  // mention the part by name. Renaming the part alone would leave them pointing at nothing.
  const other = (text: string) => text.replaceAll('document.xml', 'document2.xml')
  const file = writeArchive(
    archive.names.map(name => ({
      name: other(name),
      content: /png$/.test(name) ? PICTURE : other(archive.text(name)!),
    })),
  )
  const { bytes, xml } = await changed(file, doc => replace(doc, 'Signed', 'Seen'))
  expect(xml).toContain(CLAUSE)
  // No part may keep the other name, its `.rels` included, or the archive would hold the old text
  // beside the new one. The picture must come through this renaming unharmed.
  expect(openArchive(bytes).names.filter(name => name.includes('document2'))).toEqual([])
  expect(openArchive(bytes).bytes('word/plan.png')).toEqual(PICTURE)
})

test('a document from before its lines were as high as those of its file is still written into it', async () => {
  const file = wordFile(CLAUSE, p(words('Signed')))
  // `fontLines: undefined` takes the place of the value that reading gives, as in a document
  // stored without that setting. The decimal tab stop is the sign that the file's own markup was
  // still used for the save.
  const { xml } = await changed(file, doc => replace(doc, 'Signed', 'Seen'), { fontLines: undefined })
  expect(xml).toContain('<w:tab w:val="decimal" w:pos="6400"/>')
})

test('what the file says of its length follows the text', async () => {
  // Saves a file of one short paragraph after the given change and returns its `docProps/app.xml`,
  // so that both cases begin from the same text.
  const aboutAfter = async (change: (doc: DocumentJson) => unknown) =>
    openArchive((await changed(wordFile(p(words('Rent is due'))), change)).bytes).text('docProps/app.xml')
  expect(await aboutAfter(asItIs)).toContain(ABOUT)
  const about = await aboutAfter(doc => replace(doc, 'due', 'due at once'))
  // The closing tag has to follow `ap:Words` directly, so no other element may stand behind the
  // count, while the template before it stays. Without a change of text the part keeps `ABOUT` as
  // it was.
  expect(about).toContain('<ap:Template>Lease</ap:Template><ap:Words>8</ap:Words></ap:Properties>')
})

test('words and lines that the file hides are in it again, also beside changed ones', async () => {
  const hidden = words('inner price', '<w:vanish/>')
  // Both the run and the paragraph mark are hidden here, so the whole line vanishes. In the first
  // paragraph a hidden run stands between two visible ones instead.
  const line = p(words('Not for the tenant', '<w:vanish/>'), '<w:rPr><w:vanish/></w:rPr>')
  const file = wordFile(p(words('Price ') + hidden + words(' 1,200')), line, p(words('Signed')))
  const { xml } = await changed(file, doc => {
    // Hidden text does not reach the editor: the first line reads "Price " and " 1,200" with two
    // blanks together, and the hidden line is no block at all. The save has to find the place of
    // both again from what is around them.
    expect(doc.content.map(textOf)).toEqual(['Price  1,200', 'Signed'])
    replace(doc, '1,200', '1,300')
  })
  expect(xml).toContain(hidden)
  expect(xml).toContain(line)
  // Asks for "300" and not "1,300", as the amount may be split into runs where it changed. The
  // order matters most: the hidden word before the amount, and the hidden line between the two
  // visible ones.
  expect(xml).toMatch(/inner price.*300.*Not for the tenant.*Signed/)
})

test('a picture beside a paragraph stays where the file has it in the text, and goes when it is deleted', async () => {
  // The drawing stands in the middle of the sentence, between "The plan " and "of the house", yet
  // it is anchored at the left of the column with text flowing around it.
  const drawing =
    '<w:drawing><anchor><positionH relativeFrom="column"><align>left</align></positionH><positionV relativeFrom="paragraph">' +
    '<posOffset>0</posOffset></positionV><extent cx="900000" cy="900000"/><wrapSquare/><blip r:embed="rIdPlan"/></anchor></w:drawing>'
  const file = wordFile(p(`${words('The plan ')}<w:r>${drawing}</w:r>${words('of the house')}`))
  const { xml } = await changed(file, ({ content: [{ content }] }) => {
    // The editor has the picture first and the sentence whole behind it, so the place within the
    // sentence is not visible in the document. The save must put the drawing back after "The plan
    // " although the words behind it changed.
    expect(content?.map(({ type }) => type)).toEqual(['image', 'text'])
    content![1].text = 'The plan of the garden'
  })
  expect(xml).toMatch(/The plan .*<w:drawing>.*of the .*garden/)
  // Taking the image node out must remove the drawing but not the words on either side, which the
  // file has in separate runs.
  const without = await changed(file, ({ content: [{ content }] }) => content!.shift())
  expect(without.xml).not.toContain('<w:drawing>')
  expect(without.xml).toContain('of the house')
})

test('one amount of a table is changed, and nothing else of it', async () => {
  const { xml } = await changed(wordFile(TABLE, p(words('Signed'))), doc => replace(doc, '2,400', '2,500'))
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
  expect(xml.match(/<w:tcMar>/g)).toHaveLength(2)
  expect(xml.match(/<w:kern w:val="28"\/>/g)!.length).toBeGreaterThan(1)
})

test('a shaded cell, a new row and a new column change the table alone', async () => {
  const file = wordFile(CLAUSE, TABLE, p(words('Signed')))
  // Index 1 is the table, as `CLAUSE` stands before it. The callers write into the array that is
  // returned, so the edits reach the document itself.
  const cellsOf = (doc: DocumentJson, row = 0) => doc.content[1].content![row].content!
  const shaded = await changed(file, doc => {
    cellsOf(doc)[0].attrs = { ...cellsOf(doc)[0].attrs, backgroundColor: '#fde68a' }
  })
  expect(shaded.xml).toContain('<w:tblCaption w:val="Costs"/>')
  // The colour is given in small letters and may be written in either case, hence the `i` flag.
  // The fill has to come straight before `w:tcMar`, which is the order that the schema asks for in
  // cell properties, and in one cell alone.
  expect(shaded.xml.match(/w:fill="FDE68A"\/><w:tcMar>/gi)).toHaveLength(1)

  const longer = await changed(shaded.bytes, doc => {
    // The new row is a copy of the first, whose first cell was just shaded. Setting the colour to
    // null keeps the copy plain, and reading it back must give no colour, not the one of the row
    // it was copied from.
    const plain = cellsOf(doc).map(one => ({ ...one, attrs: { ...one.attrs, backgroundColor: null } }))
    doc.content[1].content!.push({ type: 'tableRow', content: plain })
  })
  const { content } = await readDocx(longer.bytes)
  expect([0, 1].map(row => cellsOf(content, row)[0].attrs?.backgroundColor)).toEqual(['#FDE68A', undefined])

  // A cell more in the first row means a column more in the grid: two of the file and one new make
  // three `w:gridCol`. The block types are then read back to see that the table is still one table
  // between its two paragraphs.
  const wider = await changed(file, doc => cellsOf(doc).push({ ...cellsOf(doc)[0] }))
  expect(wider.xml).toContain('<w:tblCaption w:val="Costs"/>')
  expect(wider.xml.match(/<w:gridCol /g)).toHaveLength(3)
  expect((await readDocx(wider.bytes)).content.content.map(({ type }) => type)).toEqual([
    'paragraph',
    'table',
    'paragraph',
  ])
})

test('a table is as narrow as it stands in columns that are new, and as the file has it in its own', async () => {
  const { content, ...parsed } = await readDocx(wordFile(CLAUSE, TABLE, CLAUSE))
  // Stands for the widths that the columns had on the page, in pixels of 15 twips each: 100
  // becomes 1500 and 90 becomes 1350. The file itself gives both columns 3000.
  content.content[1].seen = { narrowed: [100, 90] }
  const grids = [1, 2].map(async count => {
    // With a count of 1 the text runs as in the file, so the table must keep 3000 and 3000, though
    // narrowed widths are there. With 2 the columns are new to the file and the narrowed widths
    // are to be written.
    const layout = { ...DEFAULT_LAYOUT, ...parsed.layout, columns: { ...ONE_COLUMN, count } }
    const input = { ...parsed, doc: content, layout, title: '', toc: [] }
    const { bytes, isOriginal } = await savedDocx(input)
    const xml = openArchive(bytes).text('word/document.xml')!
    // `isOriginal` comes first in the result, so that a right grid in a document written wholly
    // anew would not pass.
    return [isOriginal, ...[...xml.matchAll(/<w:gridCol w:w="(\d+)"/g)].map(([, width]) => Number(width))]
  })
  expect(await Promise.all(grids)).toEqual([
    [true, 3000, 3000],
    [true, 1500, 1350],
  ])
})

test('a turned table has its first column at the other side, and all else as it was', async () => {
  const line = '<w:tcBorders><w:left w:val="single" w:sz="24" w:color="7F0000"/></w:tcBorders>'
  // A string pattern replaces the first match alone, so one cell gets the thick line. It goes
  // before `w:tcMar`, where the schema has the borders.
  const table = TABLE.replace('<w:tcMar>', `${line}$&`)
  const { bytes, xml } = await changed(wordFile(table, p(words('Signed'))), ({ content: [table] }) => {
    table.attrs = { ...table.attrs, dir: 'rtl' }
  })
  // The direction is written as `w:bidiVisual`, in its place before the caption, which must not be
  // lost by the change of table properties.
  expect(xml).toContain('<w:bidiVisual/><w:tblCaption w:val="Costs"/>')
  const [again] = (await readDocx(bytes)).content.content
  expect(again.attrs?.dir).toBe('rtl')
  // `w:sz` counts eighths of a point, so 24 is read as 3. The line must still be the left one when
  // the turned table is read again, neither swapped nor dropped.
  expect(again.content![0].content![0].attrs!.borders.left).toMatchObject({ w: 3, c: '#7F0000' })
})

test('a table that lost a column is as wide as the others', async () => {
  // The grid and the table width agree at first: 3000 and 2000 make 5000. After the last cell of
  // each row is taken away, a width of 5000 would stretch the one column left.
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
  // Accepts 3000 to 3009 twips, so a few twips more than the remaining column do not matter.
  expect(xml).toMatch(/<w:tblW w:w="300\d" w:type="dxa"\/>/)
})

test('the row after a deleted header gets none of the look that the style has for headers', async () => {
  // The look is stated twice, as a hexadecimal sum in `w:val` and as separate attributes, and the
  // two have to agree. Taking off the first row lowers the sum by 20, from 04E0 to 04C0, and
  // taking off the last row lowers it by 40, to 04A0.
  const look = '<w:tblLook w:val="04E0" w:firstRow="1" w:lastRow="1" w:firstColumn="1"/>'
  const rows = ['Item', 'Rent', 'Water'].map(text => `<w:tr>${cell(text)}</w:tr>`).join('')
  const file = wordFile(`<w:tbl><w:tblPr>${look}</w:tblPr>${rows}</w:tbl>`, p(words('Signed')))
  const without = async (from: number) =>
    (await changed(file, ({ content: [table] }) => table.content!.splice(from, 1))).xml
  // Once the header is deleted, the row that moves up would get the header look from the style, so
  // `firstRow` is turned off. Deleting the last row does the same to `lastRow`. Deleting the
  // middle one moves nobody into either place, and the look stays as it is.
  expect(await without(0)).toContain('w:val="04C0" w:firstRow="0" w:lastRow="1" w:firstColumn="1"')
  expect(await without(1)).toContain(look)
  expect(await without(2)).toContain('w:val="04A0" w:firstRow="1" w:lastRow="0" w:firstColumn="1"')
})

test('rows that moved look in the file as they do here, whatever their new place would give them', async () => {
  const line = (side: string) => `<w:${side} w:val="single" w:sz="8" w:color="000000"/>`
  // A top line of the table is drawn above its first row alone. "Rent" has none while it is
  // second, but would get it from the table when "Item" goes and it becomes first.
  const lines = `<w:tblBorders>${line('top')}${line('bottom')}</w:tblBorders>`
  const rows = ['Item', 'Rent', 'Water'].map(text => `<w:tr>${cell(text)}</w:tr>`).join('')
  const file = wordFile(`<w:tbl><w:tblPr>${lines}</w:tblPr>${rows}</w:tbl>`, p(words('Signed')))
  const { bytes, xml } = await changed(file, ({ content: [table] }) => table.content!.shift())
  const [{ content = [] }] = (await readDocx(bytes)).content.content
  expect(xml).toContain(lines)
  // The lines of the table are left unchanged, so the cells that moved must say for themselves
  // that they have no top line. Both remaining rows read back as "none".
  expect(content.map(row => row.content![0].attrs!.borders.top.s)).toEqual(['none', 'none'])
})

test('a large picture is in the file each time, also after it was deleted and brought back', async () => {
  const { names, text, bytes } = openArchive(wordFile(PLAN, CLAUSE))
  const ties = 'word/_rels/document.xml.rels'
  // The header uses the same picture. Without its relationship the paragraph `PLAN` is what still
  // needs the image, so deleting that paragraph can really take the image out of the archive.
  const withoutHeader = text(ties)!.replace(/<Relationship [^>]*header.xml[^>]*>/, '')
  const file = writeArchive(
    names.map(name => ({ name, content: name === ties ? withoutHeader : bytes(name)! })),
  )
  const saved = async (change: (doc: DocumentJson) => unknown) =>
    openArchive((await changed(file, change)).bytes).bytes('word/plan.png')
  // The save without the picture comes first on purpose. The two after it show that a save which
  // left the image out does not cost later saves of the same file their copy.
  expect(await saved(doc => doc.content.shift())).toBeUndefined()
  for (const change of [asItIs, asItIs]) expect(await saved(change)).toEqual(PICTURE)
})

test('Latin words behind the digits of an Arabic line are as large in the file as here', async () => {
  // Sizes are in half points: 10 points for Latin text and 16 for complex scripts. Digits in a
  // line from right to left can follow the second size, so this run looks like 16 points.
  const year = words('2024', '<w:sz w:val="20"/><w:szCs w:val="32"/>')
  const { xml } = await changed(wordFile(p(year, '<w:bidi/>')), doc => replace(doc, '2024', '2024 Total'))
  expect(xml).toContain(year)
  // The added Latin word would take its size from `w:sz` and shrink to 10 points if it copied the
  // run before it. It gets 32 in both sizes instead, while the run with the year stays letter for
  // letter. The blank may be in this run or before it.
  expect(xml).toMatch(/<w:sz w:val="32"\/><w:szCs w:val="32"\/><\/w:rPr><w:t[^>]*> ?Total/)
})

test('settings that a style gives are taken away, and a deleted end of a paragraph stays tracked', async () => {
  const deleted = JSON.stringify({ kind: 'del', author: 'Layla', date: '2026-03-01T10:00:00Z' })
  const { bytes } = await changed(wordFile(CLAUSE, p(words('Signed'))), ({ content }) => {
    // The value comes from the style of the paragraph and not from the paragraph itself. Leaving
    // the setting out on save would therefore bring the 5 back, so removing it has to be written
    // down.
    expect(content[0].attrs?.spaceAfter).toBe(5)
    content[0].attrs = { ...content[0].attrs, spaceAfter: null, trackBlock: deleted }
  })
  const [clause] = (await readDocx(bytes)).content.content
  // Either no value or a zero is right after reading, since both mean no space. The mark of the
  // deleted paragraph end must come back as exactly the same JSON text.
  expect(clause.attrs?.spaceAfter ?? 0).toBe(0)
  expect(clause.attrs?.trackBlock).toBe(deleted)
})

test('a section ends where it did when its last paragraph is deleted, and a new one is there', async () => {
  // In the file a section break is no block of its own but a property of the last paragraph of the
  // section. The editor shows it as a separate `sectionBreak` after that paragraph.
  const section = '<w:sectPr><w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/></w:sectPr>'
  const file = wordFile(CLAUSE, p(words('Across'), section), p(words('Upright')))
  const typesOf = async (change: (doc: DocumentJson) => unknown) =>
    (await readDocx((await changed(file, change)).bytes)).content.content.map(({ type }) => type)
  // Deletes "Across", which carries the section in the file, but not the break behind it. The
  // section properties must move to another paragraph, or the landscape page would merge with the
  // next section.
  expect(await typesOf(({ content }) => content.splice(1, 1))).toEqual([
    'paragraph',
    'sectionBreak',
    'paragraph',
  ])
  // Index 2 is the section break, after the clause and "Across". A copy of it further up must
  // become a second section and not replace the first.
  const another = await typesOf(({ content }) => content.splice(1, 0, { ...content[2] }))
  expect(another.filter(type => type === 'sectionBreak')).toHaveLength(2)
})

test('pages keep their header when the first section goes, which alone names it', async () => {
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  // A section without a header reference takes the header of the one before it. "Chapter" has
  // empty section properties and so depends on what "Cover" names.
  const file = wordFile(p(words('Cover'), section), p(words('Chapter'), '<w:sectPr/>'), CLAUSE)
  // Removes "Cover" together with its break, and so the one place that named the header. The
  // reference has to move to the section of "Chapter". It stands before that word, since paragraph
  // properties come before the runs, and once is enough, as the last section inherits it again.
  const { bytes, xml } = await changed(file, ({ content }) => content.splice(0, 2))
  expect(xml.match(/<w:headerReference /g)).toHaveLength(1)
  expect(xml).toMatch(/r:id="rIdHeader".*Chapter/)
  expect(openArchive(bytes).has('word/header.xml')).toBe(true)
})

test('words of a text box are changed, and nothing around it', async () => {
  // The words are a whole paragraph nested inside a run of another paragraph. The change must
  // reach into the box without rewriting the paragraph that holds it.
  const box = `<w:r><w:drawing><g><w:txbxContent>${p(words('In the box'))}</w:txbxContent></g></w:drawing></w:r>`
  const { xml } = await changed(wordFile(CLAUSE, p(words('Beside') + box)), doc =>
    replace(doc, 'box', 'frame'),
  )
  expect(xml).toContain('frame')
  expect(xml).toContain('w:pos="6400"')
})

test('a new box in a list stands in its item, and the file stays what it was', async () => {
  const item = (text: string, level: number) =>
    p(words(text), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="7"/></w:numPr>`)
  const file = wordFile(CLAUSE, item('Pay', 0), item('in cash', 1), item('at the door', 1))
  // The second block is the list, as `CLAUSE` is the first. Items on level 1 are a list inside the
  // item "Pay", behind its own paragraph, so this returns "in cash" and "at the door".
  const itemsOf = ({ content }: DocumentJson) => content[1].content![0].content![1].content!
  const { bytes, xml } = await changed(file, doc => {
    const box = {
      type: 'textBox',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Fee' }] }],
    }
    // In the file a box cannot stand beside paragraphs as it does here but hangs in a run of one.
    // Reading it back must still give it to "in cash", with no extra item and nothing moved to "at
    // the door".
    itemsOf(doc)[0].content!.push(box)
  })
  expect(xml).toContain(CLAUSE)
  const items = itemsOf((await readDocx(bytes)).content)
  expect(items.map(({ content }) => content?.map(({ type }) => type))).toEqual([
    ['paragraph', 'textBox'],
    ['paragraph'],
  ])
})

test('a large picture of a letterhead is kept once', async () => {
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const file = wordFile(p(words('Dear Layla'), section), CLAUSE)
  const { parts, original } = (await readDocx(file)).carried!
  // `original` has to be the shorter of the two, as a large picture that `parts` already holds is
  // not to be in it a second time. The save must then still bring the picture back byte for byte.
  expect(parts.length).toBeGreaterThan(original!.length)
  const { bytes } = await changed(file, doc => replace(doc, 'Layla', 'Amira'))
  expect(openArchive(bytes).bytes('word/plan.png')).toEqual(PICTURE)
})

test('a new paragraph is like the one before it, a deleted one is gone', async () => {
  const { bytes, xml } = await changed(wordFile(p(words('Terms')), CLAUSE, CONTROL), doc => {
    // Copies the clause with its attributes but with other text, and puts it right behind. The
    // insertion comes before the deletion of "Terms" because the indexes are those of the
    // unchanged document.
    doc.content.splice(2, 0, { ...doc.content[1], content: [{ type: 'text', text: 'Water is included.' }] })
    doc.content.splice(0, 1)
  })
  // The style must be there twice, once for the clause and once for the paragraph copied from it.
  expect(xml.match(/w:val="Clause"/g)).toHaveLength(2)
  expect((await readDocx(bytes)).content.content.map(textOf)).toEqual([
    'Rent\t1,200',
    'Water is included.',
    'Amira Hassan',
  ])
})

test('other margins and another header are written into the file, beside all else of it', async () => {
  const layout = { marginTop: 200, header: 'Harwell Ltd' }
  const { bytes, xml } = await changed(wordFile(CLAUSE, TABLE, p(words('Signed'))), asItIs, layout)
  expect(xml).toContain('w:pos="6400"')
  expect((await readDocx(bytes)).layout).toMatchObject(layout)
})

test('a watermark, a page colour and a new section are written into the file, and go again', async () => {
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const watermark = { kind: 'text', text: 'DRAFT', font: 'Arial', size: 0, color: '#C0C0C0' }
  // Puts a break behind the clause, so what was one section up to "Signed" becomes two. Both then
  // name the header, which is why `rIdHeader` is expected twice.
  const divide = ({ content }: DocumentJson) => content.splice(1, 0, { type: 'sectionBreak' })
  const file = wordFile(CLAUSE, TABLE, p(words('Signed'), section), p(words('Annex')))
  const marked = await changed(file, divide, { watermark, pageColor: '#FFF8E1' })
  expect(marked.xml).toContain('w:val="Clause"')
  expect(marked.xml.match(/r:id="rIdHeader"/g)).toHaveLength(2)
  const { content, layout } = await readDocx(marked.bytes)
  expect(content.content.filter(({ type }) => type === 'sectionBreak')).toHaveLength(2)
  expect(layout).toMatchObject({ watermark: { text: 'DRAFT' }, pageColor: '#FFF8E1' })
  // Opens the file that was just saved, so the watermark has to be recognised on reading before it
  // can be taken out again. No value and null both count as gone.
  const plain = await changed(marked.bytes, asItIs, { watermark: null, pageColor: '' })
  expect((await readDocx(plain.bytes)).layout.watermark ?? null).toBeNull()
})

test('what is added after each opening gets names and numbers of its own', async () => {
  let file = wordFile(CLAUSE)
  // Each round opens the file that the round before saved. The second link and comment therefore
  // meet those of the first, and numbering that began afresh at each opening would give the same
  // ids twice.
  for (const word of ['one', 'two']) {
    const { content, comments = [], ...parsed } = await readDocx(file)
    const thread = { id: word, author: 'Layla', text: word, createdAt: 1, resolved: false, replies: [] }
    const marks = [
      { type: 'link', attrs: { href: `https://${word}.example` } },
      { type: 'comment', attrs: { id: word } },
    ]
    content.content.push({ type: 'paragraph', content: [{ type: 'text', text: word, marks }] })
    const layout = { ...DEFAULT_LAYOUT, ...parsed.layout }
    // Threads read from the file go in along with the new one. Passing the new one alone would
    // mean that the earlier comment was deleted, and no clash could show.
    const input = { ...parsed, doc: content, layout, comments: [...comments, thread], title: '', toc: [] }
    file = (await savedDocx(input)).bytes
  }
  const archive = openArchive(file)
  const idsIn = (part: string, name: RegExp) => [...archive.text(part)!.matchAll(name)].map(([, id]) => id)
  const links = idsIn('word/_rels/document.xml.rels', / Id="([^"]*)"/g)
  // A set drops equal ids, so the sizes match only if no relationship id occurs twice. The two
  // comments must likewise have two different numbers.
  expect(new Set(links).size).toBe(links.length)
  expect(new Set(idsIn('word/comments.xml', /<w:comment w:id="(\d+)"/g)).size).toBe(2)
})

test('lines typed at a text box leave it in its place, and it outlives its paragraph', async () => {
  const box = `<w:r><w:drawing><g><w:txbxContent>${p(words('In the box'))}</w:txbxContent></g></w:drawing></w:r>`
  const file = wordFile(CLAUSE, p(words('Beside') + box))
  const line: NodeJson = { type: 'paragraph', content: [{ type: 'text', text: 'Below' }] }
  // The box is a block of its own behind "Beside", at index 2. The first case puts a line between
  // the paragraph and its box. The second deletes the paragraph, so the box needs another one in
  // the file to hang in.
  for (const [removed, added] of [
    [0, [line]],
    [1, []],
  ] as const) {
    const { xml } = await changed(file, doc => doc.content.splice(removed ? 1 : 2, removed, ...added))
    expect(xml).toContain('w:val="Clause"')
    expect(xml).toContain('In the box')
    expect(xml.includes('Beside')).toBe(!removed)
  }
})

test('another size of text goes into the styles; what had one of its own keeps it', async () => {
  const large = p(words('Large', '<w:sz w:val="40"/>'))
  const file = wordFile(CLAUSE, p(words('Plain')), large)
  // Only the size of the body text changes. "Plain" follows the styles, while "Large" has 40 half
  // points of its own and must still read as 20pt.
  const { bytes, xml } = await changed(file, asItIs, { bodySize: 15 })
  expect(xml).toContain('w:val="Clause"')
  const { content, layout } = await readDocx(bytes)
  expect(layout.bodySize).toBe(15)
  expect(JSON.stringify(content)).toContain('"fontSize":"20pt"')
})

test('what cannot be written into the file soundly is written anew, with every word', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = '<w:r><w:instrText> QUOTE </w:instrText></w:r>'
  // The field opens here, and its end stands in the next paragraph. Deleting this paragraph alone
  // leaves an end without a beginning, which no file may contain.
  const field = p(mark('begin') + code + mark('separate') + words('From'))
  const file = wordFile(CLAUSE, field, p(words('Signed') + mark('end')))
  const { bytes, xml } = await changed(file, doc => doc.content.splice(1, 1))
  // The style name of the file is missing, which shows that the whole document was written anew
  // and not into the file. The words that remain must all be there nevertheless.
  expect(xml).not.toContain('w:val="Clause"')
  const { content, layout } = await readDocx(bytes)
  expect(content.content.map(textOf)).toEqual(['Rent\t1,200', 'Signed'])
  expect(layout.fullPages).toBe(true) // its pages end where they did
})

test('a comment on a word of it is added, and goes again', async () => {
  const thread = { id: 'c', author: 'Layla', text: 'Monthly?', createdAt: 1e12, resolved: false, replies: [] }
  const comment = (doc: DocumentJson) => {
    doc.content[0].content = [
      { type: 'text', text: 'Rent', marks: [{ type: 'comment', attrs: { id: 'c' } }] },
      { type: 'text', text: '\t1,200' },
    ]
  }
  const { bytes, xml } = await changed(wordFile(CLAUSE, TABLE), comment, {}, [thread])
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
  expect((await readDocx(bytes)).comments).toMatchObject([{ author: 'Layla', text: 'Monthly?' }])
  // An empty list of threads means that the comment was deleted, though the document is passed on
  // unchanged. The ranges must go from the text and the words from the comments part. That part
  // itself still has to be there, as its text is read.
  const again = await changed(bytes, asItIs, {}, [])
  expect(again.xml).not.toContain('comment')
  expect(openArchive(again.bytes).text('word/comments.xml')).not.toContain('Monthly')
})

test('a table with merged cells and a comment loses a column; the rest of the file stays', async () => {
  const thread = { id: 'c', author: 'Layla', text: 'Monthly?', createdAt: 1e12, resolved: false, replies: [] }
  // Adds the vertical merge to the properties of a cell: "restart" opens the merged cell, and
  // "continue" marks the one below as part of it.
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
      // Goes to the table, its first row, the second cell, its paragraph and its text, which is
      // "one". This cell stays when the last column goes.
      doc.content[1].content![0].content![1].content![0].content![0].marks = marks
    },
    {},
    [thread],
  )
  const { bytes, xml } = await changed(commented.bytes, doc => {
    // The second row has one cell less here than in the file, since "Both" reaches down into it.
    // Taking the last of each row still removes "two" and "four", one column, and leaves
    // "Bothonethree".
    for (const { content } of doc.content[1].content!) content!.pop()
  })
  expect(xml).toContain('w:val="Clause"')
  const again = await readDocx(bytes)
  expect(again.comments).toMatchObject([{ text: 'Monthly?' }])
  expect(JSON.stringify(again.content.content[1])).toContain('"comment"')
  expect(textOf(again.content.content[1])).toBe('Bothonethree')
})

test('a comment on two paragraphs outlives the first, and a box that was moved its old place', async () => {
  const box = `<w:r><w:drawing><g><w:txbxContent>${p(words('In the box'))}</w:txbxContent></g></w:drawing></w:r>`
  const thread = { id: 'c', author: 'Layla', text: 'Both?', createdAt: 1e12, resolved: false, replies: [] }
  // Both paragraphs get a mark with the same id, so one comment covers both. In the file this is
  // one range that begins in the first and ends in the second.
  const mark = (text: string) => [{ type: 'text', text, marks: [{ type: 'comment', attrs: { id: 'c' } }] }]
  const file = wordFile(CLAUSE, p(words('One')), p(words('Two')), p(words('Beside') + box))
  const both = await changed(
    file,
    ({ content }) => {
      content[1].content = mark('One')
      content[2].content = mark('Two')
    },
    {},
    [thread],
  )
  const { bytes, xml } = await changed(both.bytes, ({ content }) => {
    // Removes "One", where the range begins, so its start has to move to "Two". After that the box
    // is at index 3, behind "Beside", and gets another width. It must be in the file once, not
    // also in its old form.
    content.splice(1, 1)
    content[3].attrs = { ...content[3].attrs, width: 321 }
  })
  expect(xml).toContain('w:val="Clause"')
  expect(xml.match(/In the box/g)).toHaveLength(1)
  const again = await readDocx(bytes)
  expect(again.comments).toMatchObject([{ text: 'Both?' }])
  expect(JSON.stringify(again.content.content[1])).toContain('"comment"')
})

test('blocks that the file has none like come with the styles, lists and notes that they need', async () => {
  // The content of a note is a whole document of its own, kept as JSON text in an attribute. That
  // is why it is put into a string here.
  const text = (words: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })
  const item = { type: 'listItem', content: [text('Keys')] }
  const note = { kind: 'footnote', content: JSON.stringify({ type: 'doc', content: [text('By post')] }) }
  const { bytes, xml } = await changed(wordFile(CLAUSE, TABLE, p(words('Signed'))), doc => {
    doc.content.push({ type: 'heading', attrs: { level: 2 }, content: [{ type: 'text', text: 'Annex' }] })
    doc.content.push({ type: 'orderedList', content: [item] }, text('Signed twice'))
    // A note, unlike the heading and the list, goes into a paragraph that the file already has.
    // That line is changed while the new blocks are added behind it.
    doc.content[2].content!.push({ type: 'noteRef', attrs: note })
  })
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
  const { content } = (await readDocx(bytes)).content
  const types = ['paragraph', 'table', 'paragraph', 'heading', 'orderedList', 'paragraph']
  expect(content.map(({ type }) => type)).toEqual(types)
  expect(JSON.stringify(content[2])).toContain('By post')
})

/**
 * The mark in the text. Its id has to be that of a `w:footnote` in the footnotes part, and the
 * tests that use it add that part themselves.
 */
const reference = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`

/**
 * Returns a new archive with one more part. `kind` serves as file name, root element, relationship
 * id and end of the relationship type at once, so it must be a word that fits all four, such as
 * "footnotes" or "comments". The relationship is added in whatever part has a closing
 * `</Relationships>`. A second call with the same kind would give that id and that name twice.
 */
function withPart(file: Uint8Array, kind: string, content: string): Uint8Array {
  const archive = openArchive(file)
  const relationship = `<Relationship Id="${kind}" Type="${OFFICE}/officeDocument/2006/relationships/${kind}" Target="${kind}.xml"/>`
  return writeArchive([
    ...archive.names.map(name => ({
      name,
      content: /png$/.test(name)
        ? PICTURE
        : archive.text(name)!.replace('</Relationships>', `${relationship}$&`),
    })),
    { name: `word/${kind}.xml`, content: `<w:${kind} ${NAMES}>${content}</w:${kind}>` },
  ])
}

/**
 * The keys of `texts` are the note ids that `reference` uses. Each note begins with a run for its
 * number, and the text follows directly, so a blank between them has to be part of the text given.
 */
function withNotes(file: Uint8Array, texts: Record<number, string>): Uint8Array {
  const notes = Object.entries(texts).map(
    ([id, text]) => `<w:footnote w:id="${id}">${p(`<w:r><w:footnoteRef/></w:r>${words(text)}`)}</w:footnote>`,
  )
  return withPart(file, 'footnotes', notes.join(''))
}

test.each([
  ['right behind it', 'By post', '#By mail#By hand'],
  ['after a blank', ' By post', '# By mail# By hand'],
])(
  'the text of changed and new notes begins %s, as in the rest of the file',
  async (_name, text, expected) => {
    const file = withNotes(wordFile(p(reference(5)), p(words('Signed'))), { 5: text })
    const { bytes } = await changed(file, ({ content: [first, second] }) => {
      // The note is edited inside its JSON text. The copy for the second note gets its own id, and
      // a leading blank is cut off, if there is one. In the second case the save therefore has to
      // add the blank itself, as the notes of the file have it.
      const { attrs } = first.content![0]
      attrs!.content = attrs!.content.replace('post', 'mail')
      const added = attrs!.content.replace(/ ?By mail/, 'By hand')
      second.content!.push({ type: 'noteRef', attrs: { ...attrs, id: 'b', content: added } })
    })
    const notes = openArchive(bytes).text('word/footnotes.xml')!
    // Turns the number of each note into `#` and drops the other tags, so that the blank, or its
    // absence, right after the number can be seen.
    const shown = notes.replaceAll('<w:footnoteRef/>', '#').replace(/<[^>]*>/g, '')
    expect(shown.trim()).toBe(expected)
  },
)

test('new notes have the paragraph style of most notes of the file', async () => {
  // The ids are the index plus 2, so the notes have 2, 3 and 4, and the last one alone has the
  // other style.
  const notes = ['Small', 'Small', 'FootnoteText'].map(
    (style, id) =>
      `<w:footnote w:id="${id + 2}">${p(words(`Note ${id}`), `<w:pStyle w:val="${style}"/>`)}</w:footnote>`,
  )
  const file = withPart(wordFile(p([2, 3, 4].map(reference).join(''))), 'footnotes', notes.join(''))
  const { bytes } = await changed(file, ({ content: [{ content }] }) => {
    // The new note is made from the last one, which has the rarer style. Copying the neighbour
    // would give "FootnoteText", while two of the three notes speak for "Small".
    const { attrs } = content!.at(-1)!
    const text = attrs!.content.replace('Note 2', 'New')
    content!.push({ type: 'noteRef', attrs: { ...attrs, id: 'new', content: text } })
  })
  const styles = openArchive(bytes)
    .text('word/footnotes.xml')!
    .match(/(?<=<w:pStyle w:val=")\w+/g)
  expect(styles).toEqual(['Small', 'Small', 'FootnoteText', 'Small'])
})

test('a changed note keeps its pictures and deleted words, which the note on opening names', async () => {
  const deleted = '<w:del w:id="9" w:author="A"><w:r><w:delText>never sent</w:delText></w:r></w:del>'
  const drawing =
    '<w:r><w:drawing><inline><extent cx="900000" cy="900000"/><blip r:embed="rIdPlan"/></inline></w:drawing></w:r>'
  const note = (id: number, ...parts: string[]) =>
    `<w:footnote w:id="${id}">${p(`<w:r><w:footnoteRef/></w:r>${parts.join('')}`)}</w:footnote>`
  const notes = (by: string, with_: string) =>
    note(5, words(` ${by}, see `), drawing, words('there')) + note(6, words('Sent '), deleted, words(with_))
  const lines = [5, 6].map(id => p(words('Notice') + reference(id)))
  const archive = openArchive(withPart(wordFile(...lines), 'footnotes', notes('By post', 'with care')))
  // The relationships of the header already tie `rIdPlan` to the picture. The footnotes part gets
  // a copy, as relationship ids count only within their own part.
  const rels = archive.text('word/_rels/header.xml.rels')!
  const file = writeArchive([
    ...archive.names.map(name => ({ name, content: archive.bytes(name)! })),
    { name: 'word/_rels/footnotes.xml.rels', content: rels },
  ])
  expect((await readDocx(file)).warnings).toEqual([LIMITS.notePictures, LIMITS.noteDeletions])
  const { bytes, gone } = await changed(file, ({ content }) => {
    // Both replacements run on both notes, but each finds its words in one: "post" in the first,
    // "with care" in the second. The picture and the deleted words beside them must survive, so
    // nothing is reported as gone.
    for (const { content: line } of content) {
      const { attrs } = line!.at(-1)!
      attrs!.content = attrs!.content.replace('post', 'mail').replace('with care', 'today')
    }
  })
  expect(gone).toEqual([])
  const anew = await changed(file, ({ content }) => {
    const { attrs } = content[0].content!.at(-1)!
    // Here hardly a word of the first note is left, so the picture has nothing to show its place.
    // It is then given up and named in `gone`. The second note is not touched and adds nothing to
    // that list.
    attrs!.content = attrs!.content
      .replace(/By post, see/, 'Nothing of what stood in this note before is left')
      .replace('there', '')
  })
  expect(anew.gone).toEqual([LIMITS.notePictures])
  const now = openArchive(bytes)
  const shown = now.text('word/footnotes.xml')!.replaceAll(' xml:space="preserve"', '')
  const expected = notes('By mail', 'today').replaceAll(' xml:space="preserve"', '')
  // Ids and the attribute for blanks may differ after saving, so both sides are compared without
  // them. The rest of the two notes must be exact markup, with the picture and the deletion in
  // their old places.
  expect(shown.replace(/ w:id="\d+"/g, '')).toContain(expected.replace(/ w:id="\d+"/g, ''))
  expect(now.text('word/_rels/footnotes.xml.rels')).toContain('plan.png')
})

test('links in notes stay when their words change, and go when they are taken away', async () => {
  const link = `<w:hyperlink r:id="rIdAnnex">${words('the annex')}</w:hyperlink>`
  const notes = `<w:footnote w:id="5">${p(`<w:r><w:footnoteRef/></w:r>${words(' See ')}${link}`)}</w:footnote>`
  const archive = openArchive(withPart(wordFile(p(words('Notice') + reference(5))), 'footnotes', notes))
  const address = 'https://example.org/annex'
  const fileTo = (target: string) =>
    writeArchive([
      ...archive.names.map(name => ({ name, content: archive.bytes(name)! })),
      {
        name: 'word/_rels/footnotes.xml.rels',
        content: `<Relationships><Relationship Id="rIdAnnex" Type="${OFFICE}/officeDocument/2006/relationships/hyperlink" Target="${target}" TargetMode="External"/></Relationships>`,
      },
    ])
  // Changes the note and also the line that refers to it, so that both parts have to be written.
  // It returns the markup of the notes and the content as it reads when the file is opened again.
  const saved = async (change: (content: string) => string, target = address) => {
    const { bytes } = await changed(fileTo(target), ({ content: [line] }) => {
      const { attrs } = line.content!.at(-1)!
      attrs!.content = change(attrs!.content)
      line.content![0].text = 'Notices'
    })
    const note = (await readDocx(bytes)).content.content[0].content!.at(-1)!
    return { notes: openArchive(bytes).text('word/footnotes.xml')!, content: note.attrs!.content as string }
  }
  const edited = await saved(content => content.replace('See', 'Compare'))
  expect(edited.content).toMatch(new RegExp(`Compare.*the annex.*${address}`))
  // Cuts the first list of marks out of the JSON text, which leaves the words without their link.
  // The link must then go from the file as well.
  const unlinked = await saved(content => content.replace(/,"marks":\[.*?\]/, ''))
  expect(unlinked.notes).not.toContain('hyperlink')

  // A link to a file instead of a web address is not taken into the editor, and a warning says so.
  // Its absence there must not be mistaken for a deletion: the file keeps it when other words of
  // the note change.
  expect((await readDocx(fileTo('annex.pdf'))).warnings).toEqual([LIMITS.noteLinks])
  const toFile = await saved(content => content.replace('See', 'Compare'), 'annex.pdf')
  expect(toFile.notes).toMatch(/Compare.*<w:hyperlink r:id="rIdAnnex">/)
})

/**
 * The second argument makes a note with the given text, so that the cases below need not know how
 * its content is stored.
 */
type Change = (content: NodeJson[], note: (text: string) => NodeJson) => unknown
test.each<[string, Change, string]>([
  [
    'changed one',
    ([, second], note) => second.content!.splice(-1, 1, note('By car')),
    'By post;By car;By sea',
  ],
  ['new one', ([first], note) => first.content!.push(note('By car')), 'By post;By car;By air;By sea'],
  ['moved paragraph', content => content.splice(0, 2, content[1], content[0]), 'By air;By post;By sea'],
  ['deleted one', ([, second]) => second.content!.pop(), 'By post;By sea'],
])('the ids of notes rise through the text with a %s', async (_name, change, expected) => {
  const texts = { 2: 'By post', 3: 'By air', 4: 'By sea' }
  const lines = [2, 3, 4].map(id => p(words(`Notice ${id}`) + reference(id)))
  const { bytes, xml } = await changed(withNotes(wordFile(...lines), texts), ({ content }) => {
    const { attrs } = content[0].content!.at(-1)!
    // New notes are copies of the first one with "By post" replaced. The text also serves as the
    // id, which makes it differ from the others in the document.
    const note = (text: string) => attrs!.content.replace('By post', text)
    change(content, text => ({ type: 'noteRef', attrs: { ...attrs, id: text, content: note(text) } }))
  })
  const notes = openArchive(bytes).text('word/footnotes.xml')!
  const ids = [...xml.matchAll(/<w:footnoteReference w:id="(\d+)"/g)].map(([, id]) => Number(id))
  // `toSorted` returns a copy, so `ids` keeps the order of the text and is compared with its own
  // sorted form. Moving the second paragraph to the front gives 3, 2, 4 if nothing is renumbered,
  // which fails.
  expect(ids).toEqual(ids.toSorted((a, b) => a - b))
  // Follows each reference to its note and takes the words. Rising ids alone would also pass if
  // the notes were mixed up, so the texts must come in the expected order too.
  const shown = ids.map(id => {
    const [, note] = notes.split(`<w:footnote w:id="${id}">`)
    return note.split('</w:footnote>')[0].replace(/<[^>]*>/g, '')
  })
  expect(shown.join(';')).toBe(expected)
})

test.each([
  ['the numbers of its list', 'lowerLetter', '%2.', '7'],
  ['numbers of its own where the page shows others', 'upperRoman', '(%2)', '\\d{2,}'],
])('an item on a level that nothing in the file stood on has %s', async (_name, format, text, numId) => {
  const level = (at: number, form: string, label: string) =>
    `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${form}"/><w:lvlText w:val="${label}"/></w:lvl>`
  // Both lists have the same levels, and the format of the second one varies with the case.
  // Letters are what the page shows on that level by default, so the list of the file fits in the
  // first case. Roman numbers in brackets do not fit.
  const levels = level(0, 'decimal', '%1.') + level(1, format, text)
  const lists = [3, 4].map(id => `<w:abstractNum w:abstractNumId="${id}">${levels}</w:abstractNum>`)
  const item = (text: string, numId: number, at = 0) =>
    p(
      words(text),
      `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="${numId}"/></w:numPr><w:ind w:left="99"/>`,
    )
  // The list with definition 3 gets number 7, and 4 gets 8. These follow the definitions, since
  // the schema wants them after every `w:abstractNum`.
  for (const id of [3, 4]) lists.push(`<w:num w:numId="${id + 4}"><w:abstractNumId w:val="${id}"/></w:num>`)
  const items = ['Rent', 'Deposit', 'Repairs'].map(text => item(text, 7))
  // "Tenant" stands on level 1 of list 8, but nothing stands on that level of list 7, which is the
  // one that gets a nested item below.
  const before = [item('Parties', 8), item('Tenant', 8, 1), p(words('Terms'))]
  const file = withPart(wordFile(...before, ...items), 'numbering', lists.join(''))
  const { bytes, xml } = await changed(file, ({ content }) => {
    // Takes "Rent" and "Deposit" out, nests "Deposit" and a copy called "Keys" under "Rent", and
    // puts "Rent" back in front of "Repairs". The copy must be a deep one, or renaming it would
    // rename "Deposit" too.
    const [first, second] = content[2].content!.splice(0, 2)
    const added = structuredClone(second)
    replace(added, 'Deposit', 'Keys')
    first.content!.push({ type: 'orderedList', content: [second, added] })
    content[2].content!.unshift(first)
  })
  for (const one of [...before, items[0], items[2]]) expect(xml).toContain(one)
  // The lookahead forbids an indent right behind the numbering, as the 99 of the old level does
  // not fit the new one. `\\1` then asks that "Keys" has the same list number as "Deposit". Two
  // digits or more rule out 7 and 8, so that list is a new one.
  const place = `<w:ilvl w:val="1"/><w:numId w:val="(${numId})"/></w:numPr>(?!<w:ind)`
  expect(xml).toMatch(new RegExp(`${place}.*Deposit.*<w:ilvl w:val="1"/><w:numId w:val="\\1"/>.*Keys`))
  const { content } = (await readDocx(bytes)).content
  const shown = content[2].content!.map(({ content }) => content!.map(textOf))
  expect(shown).toEqual([['Rent', 'DepositKeys'], ['Repairs']])
  expect(content[2].content![0].content![1].attrs?.listStyle ?? 'alpha').toBe('alpha')
})

test('a renamed heading is renamed in the contents too, whose lines keep their look', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = `${mark('begin')}<w:r><w:instrText> TOC \\o "1-3" </w:instrText></w:r>${mark('separate')}`
  // The line of the contents has its number, title and page as three texts with tabs between them,
  // all within the result of the field.
  const shown = ['1', 'Terms', '4'].map(text => words(text)).join('<w:r><w:tab/></w:r>')
  const line = p(`${code}${shown}${mark('end')}`, '<w:pStyle w:val="TOC1"/><w:ind w:left="99"/>')
  const file = wordFile(line, p(words('Terms'), '<w:pStyle w:val="Heading1"/>'), TABLE)
  // The entry has number and title in one string, "1 Conditions", while the file has them apart.
  // The save must put "Conditions" in the place of the title and leave the "1" and the tab behind
  // it.
  const toc = [{ level: 1, text: '1 Conditions', page: 4 }]
  const { xml } = await changed(file, doc => replace(doc, 'Terms', 'Conditions'), {}, [], toc)
  expect(xml).not.toContain('Terms')
  expect(xml.match(/Conditions/g)).toHaveLength(2)
  expect(xml).toMatch(/<w:pStyle w:val="TOC1"\/><w:ind w:left="99"\/>.*>1<\/w:t><w:tab\/><w:t/)
  expect((await changed(file, asItIs)).xml.match(/Terms/g)).toHaveLength(2)
})

/**
 * Without an id the spread adds nothing, so the node has no `marks` at all rather than an empty
 * list.
 */
const marked = (text: string, id?: string): NodeJson => ({
  type: 'text',
  text,
  ...(id && { marks: [{ type: 'comment', attrs: { id } }] }),
})

test.each([
  ['', 'ten days', ' from today'],
  ['with', 'in seven', ' days'],
  ['within ', 'se', 'ven'],
  ['after ', 'one week', ' here'],
])('a comment keeps to its words when those at its edges are written anew: %s[%s]%s', async (...parts) => {
  const [before, inside, after] = parts
  const thread = { id: 'c', author: 'Me', text: 'Look', createdAt: 1, resolved: false, replies: [] }
  const content = [marked('within '), marked('seven days', 'c'), marked(' from today')]
  const setText = (doc: DocumentJson, nodes: NodeJson[]) => {
    // Drops nodes with empty text, which the first case has before its comment, since the editor
    // allows no empty text nodes.
    doc.content[0].content = nodes.filter(({ text }) => text)
  }
  const first = await changed(wordFile(p(words('within'))), doc => setText(doc, content), {}, [thread])
  const second = await changed(first.bytes, doc => {
    // The id is taken from the file as read again, since it need not be "c" any more. This has to
    // happen before `setText` replaces the content that holds it.
    const id = doc.content[0].content![1].marks![0].attrs!.id
    setText(doc, [marked(before), marked(inside, id), marked(after)])
  })
  // Splitting at the two ends of the range gives the text before, within and after it. The middle
  // piece, without its tags, must be exactly the words marked, as with "se" and "ven", where the
  // end falls inside a word.
  const [, text] = second.xml.split(/<w:commentRange(?:Start|End)[^>]*>/)
  expect(text.replace(/<[^>]*>/g, '')).toBe(inside)
})

test('a deleted comment takes no other along, also where the file ties none together', async () => {
  const threads = ['one', 'two'].map(text => ({
    ...{ id: text, author: 'Me', text, createdAt: 1, resolved: false, replies: [] },
  }))
  const both = await changed(
    wordFile(p(words('Rent'))),
    ({ content: [line] }) => {
      line.content = [marked('Rent', 'one'), marked(' is '), marked('due', 'two')]
    },
    {},
    threads,
  )
  const archive = openArchive(both.bytes)
  const untied = writeArchive(
    archive.names
      .filter(name => !name.includes('commentsExtended'))
      .map(name => ({ name, content: archive.text(name)!.replace(/ w14:paraId="\w*"/g, '') })),
  )
  const { comments = [] } = await readDocx(untied)
  expect(comments.map(({ text }) => text)).toEqual(['one', 'two'])
  const { bytes } = await changed(untied, doc => {
    // Removes the mark of the first comment alone. Its deletion must not take "two" for an answer
    // to it and remove that as well.
    doc.content[0].content![0].marks = []
  })
  expect((await readDocx(bytes)).comments).toMatchObject([{ text: 'two' }])
  expect(openArchive(bytes).text('word/comments.xml')).toMatch(/<w:comment w:id="500001"/)
})

test('an answer to a comment of a file that ties none is an answer there too', async () => {
  const comment = `<w:comment w:id="0" w:author="Agency">${p(words('With tax?'))}</w:comment>`
  const marked = `<w:commentRangeStart w:id="0"/>${words('48,750')}<w:commentRangeEnd w:id="0"/><w:r><w:commentReference w:id="0"/></w:r>`
  const file = withPart(wordFile(p(marked)), 'comments', comment)
  const { comments = [], content, layout, ...parsed } = await readDocx(file)
  const answer = { author: 'Layla', text: 'Yes', createdAt: 1 }
  // The file has no ties at all, so the save has to give the old comment something that the answer
  // can refer to. The same goes for the resolved state. Otherwise "Yes" would come back as a
  // thread of its own.
  const answered = [{ ...comments[0], resolved: true, replies: [answer] }]
  const { bytes } = await savedDocx({
    ...parsed,
    ...{ doc: content, comments: answered, title: '', toc: [] },
    layout: { ...DEFAULT_LAYOUT, ...layout },
  })
  expect((await readDocx(bytes)).comments).toMatchObject([
    { text: 'With tax?', resolved: true, replies: [{ text: 'Yes' }] },
  ])
})

test('a comment stays on its words when these come into another paragraph', async () => {
  const START = 'The rent of the flat, its garage and both of the gardens comes to 1,200'
  const thread = { id: 'c', author: 'Me', text: 'Look', createdAt: 1, resolved: false, replies: [] }
  const first = await changed(
    wordFile(p(words('Rent')), p(words('Keys')), CLAUSE),
    ({ content }) => {
      content[0].content = [
        marked(`${START} and is due within `),
        marked('seven days', 'c'),
        marked(' from today'),
      ]
    },
    {},
    [thread],
  )
  const commented = async (change: (lines: NodeJson[], parts: NodeJson[]) => unknown) => {
    const { bytes, xml } = await changed(first.bytes, ({ content }) => change(content, content[0].content!))
    expect(xml).toContain('w:val="Clause"')
    const { content, comments } = await readDocx(bytes)
    expect(comments).toMatchObject([{ text: 'Look' }])
    // Collects the texts that bear a mark, over all paragraphs. Joined with a bar, a comment that
    // sits on two places would give "seven days|seven days" and fail.
    const found = content.content.flatMap(line => line.content ?? []).filter(({ marks }) => marks?.length)
    return found.map(({ text }) => text).join('|')
  }
  const line = (...content: NodeJson[]) => ({ type: 'paragraph', content })
  // Three ways to move the words: the line is cut in two before them, it is joined with the next
  // line, or it is copied to the end. In the last case the words are there twice, and the comment
  // stays on one of them.
  const divided = await commented((lines, [before, ...rest]) =>
    lines.splice(0, 1, line(marked(START)), line({ ...before, text: ' and is due within ' }, ...rest)),
  )
  const joined = await commented((lines, parts) => lines.splice(0, 2, line(marked('Keys '), ...parts)))
  const copied = await commented((lines, parts) => lines.push(line(...parts)))
  expect([divided, joined, copied]).toEqual(['seven days', 'seven days', 'seven days'])
})

test('a line that is divided before its page break leaves the rest of the file as it was', async () => {
  const ending = p(`${words('Last line')}<w:r><w:br w:type="page"/></w:r>`)
  const { xml } = await changed(wordFile(CONTROL, ending, p(words('New page'))), doc => {
    const line = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
    // Neither of the new lines has a break, so the save has to keep the one of the file: once, not
    // lost with the old line and not given to both halves.
    doc.content.splice(1, 1, line('Last'), line(' line'))
  })
  expect(xml).toContain('w:val="tenant"')
  expect(xml.match(/w:type="page"/g)).toHaveLength(1)
})

test('a last line that becomes a heading has no empty one after it, which only the editor needs', async () => {
  const { xml } = await changed(wordFile(p(words('Rent')), p(words('Signed'))), ({ content }) => {
    content[1] = { ...content[1], type: 'heading', attrs: { level: 1 } }
    // The editor keeps an empty paragraph behind a heading at the end. The file had two paragraphs
    // and must have two again, so this one is not written.
    content.push({ type: 'paragraph' })
  })
  expect(xml.match(/<w:p>/g)).toHaveLength(2)
})

test('a heading of a level that the file has no style for looks like one, here and in the file', async () => {
  const file = wordFile(p(words('Rent')), p(words('Signed')))
  const { layout } = await readDocx(file)
  // Index 1 is level 2, as the list begins with level 1. The size is in points here and in half
  // points in the file, so 12 becomes the 24 that is looked for below.
  expect(layout.customStyleSet?.headings[1]).toMatchObject({ size: 12, bold: true })
  const { bytes } = await changed(file, ({ content }) => {
    content[0] = { ...content[0], type: 'heading', attrs: { level: 2 } }
  })
  const styles = openArchive(bytes).text('word/styles.xml')!
  expect(styles).toMatch(/<w:name w:val="heading 2"\/>.*<w:b\/>.*<w:sz w:val="24"\/>/)
})

test('items run from the right where they are translated or their list is turned, and English ones as it does', async () => {
  const item = (text: string, side = '') =>
    p(words(text), `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="7"/></w:numPr>${side}`)
  const lists = `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="1"/></w:num>`
  const file = (...items: string[]) => withPart(wordFile(...items, p(words('End'))), 'numbering', lists)
  // Tells for the first two paragraphs whether they run from the right. The blank or bracket after
  // `w:p` keeps the pattern from starting at `w:pPr`.
  const sides = (xml: string) =>
    [...xml.matchAll(/<w:p[ >].*?<\/w:p>/g)].slice(0, 2).map(([line]) => line.includes('<w:bidi'))
  const arabic = await changed(file(item('Press START'), item('Wait')), doc => {
    // The translated item still has a Latin word in it, which must not turn its direction back.
    replace(doc, 'Press START', 'اضغط على START')
    replace(doc, 'Wait', 'انتظر')
  })
  expect(sides(arabic.xml)).toEqual([true, true])
  // Here the texts stay English, and the direction of the list alone has to reach both items. In
  // the case after this one, the file already has them from the right, and changed English words
  // must not undo that.
  const turned = await changed(file(item('AquaPure P300'), item('UV-55W')), ({ content: [list] }) => {
    list.attrs = { ...list.attrs, dir: 'rtl' }
  })
  expect(sides(turned.xml)).toEqual([true, true])
  const mixed = await changed(file(item('اضغط', '<w:bidi/>'), item('READY', '<w:bidi/>')), doc =>
    replace(doc, 'READY', 'READY now'),
  )
  expect(sides(mixed.xml)).toEqual([true, true])
})

test('references to a bookmark that is gone are their words, also in lines that nobody touched', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const reference = (code: string, result: string) =>
    `${mark('begin')}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark('separate')}${words(result)}${mark('end')}`
  const named = (name: string, id: number, text: string) =>
    p(`<w:bookmarkStart w:id="${id}" w:name="${name}"/>${words(text)}<w:bookmarkEnd w:id="${id}"/>`)
  // Two kinds of reference to the same bookmark: with `\\r` it shows the number of the clause,
  // without it the words. A change of the words may therefore reach the second result but not the
  // first.
  const line = p(
    words('Under ') +
      reference('REF _Ref1 \\r \\h', 'clause 2') +
      words(', as in ') +
      reference('REF _Ref1 \\h', 'Payment'),
  )
  const other = p(words('See ') + reference('REF _Ref2 \\h', 'Scope'))
  const file = wordFile(line, other, named('_Ref1', 1, 'Payment'), named('_Ref2', 2, 'Scope'))
  const isBookmark = ({ type }: NodeJson) => type === 'bookmark'
  const kept = await changed(file, doc => {
    replace(doc.content[2], 'Payment', 'الدفع')
    doc.content[0].content!.at(-1)!.attrs!.cached = 'الدفع' // as the page shows it
  })
  expect(kept.xml).toMatch(/REF _Ref1 \\r.*clause 2.*, as in .*REF _Ref1 \\h.*الدفع/)
  expect(kept.xml).toContain(other)
  const { xml } = await changed(file, ({ content }) => {
    // Takes away the ends of the bookmark and leaves its words. The references in the first line
    // then point to nothing and must become plain text, though that line was not edited. The line
    // about `_Ref2` has to stay as it was.
    content[2].content = content[2].content!.filter(node => !isBookmark(node))
  })
  expect(xml).toMatch(/Under .*clause 2.*, as in .*Payment/)
  expect(xml).not.toContain('REF _Ref1')
  expect(xml).toContain(other)
})

test('a place to fill in stays a field until it is filled', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  // This field has no separate result: the words to show stand in its instruction, after the name
  // of the macro. The reader must take them from there, and the field must go back unchanged when
  // another word of the line is edited.
  const prompt = `${mark('begin')}<w:r><w:instrText>MACROBUTTON NoMacro [Your address]</w:instrText></w:r>${mark('end')}`
  const file = wordFile(p(`${words('To ')}${prompt}${words(' in May')}`))
  const textIn = async (bytes: Uint8Array) => textOf((await readDocx(bytes)).content)
  const later = await changed(file, doc => replace(doc, 'May', 'June'))
  expect(later.xml).toContain(prompt)
  expect(await textIn(later.bytes)).toBe('To [Your address] in June')
  // Replacing the whole prompt and changing one word of it both count as filling in. The field
  // then becomes plain text, since a field would still show the old prompt.
  for (const [from, to] of [
    ['[Your address]', '1 Main Street'],
    ['Your', 'Our'],
  ]) {
    const filled = await changed(file, doc => replace(doc, from, to))
    expect(filled.xml).not.toContain('fldChar')
    expect(await textIn(filled.bytes)).toBe('To [Your address] in May'.replace(from, to))
  }
})
