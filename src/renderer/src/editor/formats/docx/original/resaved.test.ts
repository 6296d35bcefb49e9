// A document that was begun here and saved by another program since, which keeps the theme and puts in its own name.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { resolvedDoc } from '../../../review'
import type { DocumentJson, NodeJson } from '../../../schema'
import { asPrompt } from '../../../schema/prompts'
import { EVERYTHING, mark, node, p, text } from '../../testing/everything'
import { changed, replace } from '../../testing/wordFile'
import { readDocx } from '../read'
import { docxBytes } from '../write'

/**
 * A field in its long form: a run that begins it, one with the instruction, one that separates,
 * the number as it was last shown, and one that ends it. Tests look for this text letter for
 * letter, so any run that is split, joined or given settings on the way makes them fail.
 */
const NUMBER =
  '<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> REF _Ref7 \\r \\h </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>2.1</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>'
/**
 * A drawing without words. Tests search for it right behind the field, so both must come back in
 * the same paragraph and in this order.
 */
const SHAPE = '<w:r><w:pict><v:oval style="width:9pt;height:9pt"/></w:pict></w:r>'

/** With a reference to a clause's number, and a shape. */
function resaved(file: Uint8Array, change = (xml: string) => xml): Uint8Array {
  // Parts are copied one by one: the name of the program is changed in one, the body in another,
  // and the others pass as bytes. The name matters, as the first test expects a file of here to
  // carry no original and this one to carry it.
  const archive = openArchive(file)
  const content = (name: string) => {
    if (name === 'docProps/app.xml') return archive.text(name)!.replace('Quorvel<', 'LibreOffice/25.2<')
    if (name !== 'word/document.xml') return archive.bytes(name)!
    // The lookahead finds the last section settings, those that no others follow, and the s flag
    // lets it see past line breaks. The new paragraph so stands at the very end of the body, and
    // "$&" puts the matched start back behind it. The caller's change runs first and never sees
    // that paragraph.
    return change(archive.text(name)!).replace(/<w:sectPr(?!.*<w:sectPr)/s, `<w:p>${NUMBER}${SHAPE}</w:p>$&`)
  }
  return writeArchive(archive.names.map(name => ({ name, content: content(name) })))
}

/**
 * The node's own entry comes first and then those of its children, in reading order. A node with
 * neither style nor title leaves a space behind its type, which is why the expected entries below
 * end in one.
 */
const typesIn = ({ type, attrs, content = [] }: NodeJson): string[] => [
  `${type} ${attrs?.tableStyle ?? attrs?.title ?? ''}`,
  ...content.flatMap(typesIn),
]

// Both files are read, and their lists of types have to agree but for the end: the added field and
// shape come to one paragraph with one text in it, and the shape makes no entry of its own.
test('it keeps what the other program put in, and its code, controls, fields and looks of tables are those of here', async () => {
  const file = docxBytes(EVERYTHING)
  const [own, other] = await Promise.all([file, resaved(file)].map(one => readDocx(one)))
  expect([own, other].map(({ carried }) => Boolean(carried?.original))).toEqual([false, true])
  expect(typesIn(other.content)).toEqual([...typesIn(own.content), 'paragraph ', 'text '])
})

// Each file has two rows of two cells, and another cell is then put at the end of each row.
// Whether that one counts as a column depends on what it holds and on its colour beside that of
// its row: read as filling, the rows have 2 cells, otherwise 3.
test('cells that LibreOffice puts where the rows of an Arabic table end make no column, and go back as they came', async () => {
  const none = Object.fromEntries(['top', 'left', 'bottom', 'right'].map(side => [side, { s: 'none' }]))
  const cell = (words: string, attrs: object) => node('tableCell', { colwidth: [90], ...attrs }, p(words))
  const fileOf = (attrs: object, last: string) => {
    const rows = ['ورق', 'حبر'].map(name => node('tableRow', {}, cell(name, attrs), cell(last, attrs)))
    const content = [node('table', { dir: 'rtl' }, ...rows), p('نص')]
    return docxBytes({ ...EVERYTHING, doc: { type: 'doc', content } })
  }
  // Cells in each row of the first block, which is the table.
  const columns = (doc: DocumentJson) => doc.content[0].content!.map(row => row.content!.length)
  const read = async (file: Uint8Array) => columns((await readDocx(file)).content)
  const lines = ['top', 'left', 'bottom', 'right'].map(side => `<w:${side} w:val="nil"/>`).join('')
  // What said that the grid goes on behind the last cell is taken out first, since the new cell
  // takes that place. It goes in before the end of each row, with four "nil" lines, and by default
  // with an empty paragraph and no colour.
  const filled = (file: Uint8Array, text = '<w:p/>', fill = 'auto') =>
    resaved(file, xml =>
      xml
        .replaceAll(/<w:gridAfter.*?<w:wAfter[^>]*>/g, '')
        .replaceAll(
          '</w:tr>',
          `<w:tc><w:tcPr><w:tcBorders>${lines}</w:tcBorders><w:shd w:val="clear" w:fill="${fill}"/></w:tcPr>${text}</w:tc>$&`,
        ),
    )

  const { xml } = await changed(filled(fileOf({}, '12')), doc => {
    expect(columns(doc)).toEqual([2, 2])
    replace(doc, 'حبر', 'حبر أسود')
  })
  // Two rows with one such cell each, and four lines to a cell, make 8: the cells that the reading
  // passed over are still written, although a word of their table was changed.
  expect(xml.match(/"nil"/g)).toHaveLength(8)
  // A symbol is content even though it is no text, so this cell is a real third column.
  expect(await read(filled(fileOf({}, '12'), '<w:p><w:r><w:sym w:char="F0FE"/></w:r></w:p>'))).toEqual([3, 3])
  // A table's style paints them, too.
  const painted = fileOf({ backgroundColor: '#ccccff' }, '12')
  // In the colour of the cells beside it an empty cell is still filling; in another colour, as in
  // the next line, it counts.
  expect(await read(filled(painted, '<w:p/>', 'CCCCFF'))).toEqual([2, 2])
  expect(await read(filled(painted, '<w:p/>', 'FFCC00'))).toEqual([3, 3])
  // An empty column of a table without lines is one.
  const free = fileOf({ borders: none }, '')
  // Here the last column has neither words nor lines but belongs to the table itself, so it must
  // not be taken for filling, whichever program saved the file.
  for (const file of [free, resaved(free)]) expect(await read(file)).toEqual([2, 2])
})

/**
 * Tells the looks of a table row by row from its XML, so that two files can be compared without
 * their other differences. The first piece is what stands before the first row. A row is found
 * only where its tag has no attributes.
 */
const cellsOf = (xml: string) =>
  xml.split('<w:tr>').map(row => {
    // Six digits are asked for, so a fill of "auto" counts as none. Without a match the empty list
    // leaves the value undefined.
    const { 1: fill } = /<w:shd [^>]*w:fill="([\dA-F]{6})/.exec(row) ?? []
    // From the first run up to where its text begins, which is its settings: colour and weight are
    // those of the first words in the row.
    const run = /<w:r>.*?<w:t[ >]/.exec(row)?.[0] ?? ''
    const { 1: color } = /<w:color w:val="([\dA-F]{6})/.exec(run) ?? []
    // Each colour of a line once, in the order in which it is met, so the number of lines does not
    // matter but that order does.
    const lines = new Set([...row.matchAll(/w:space="0" w:color="(\w+)"/g)].map(([, color]) => color))
    const words = [...row.matchAll(/<w:t(?: [^>]*)?>([^<]*)/g)].map(([, word]) => word)
    return { words, fill, color, isBold: /<w:b\/>/.test(run), lines: [...lines] }
  })

// Each change works on the list of rows in place. What is put in is worked out before splice takes
// anything away: sorting turns Water, Chairs, Bread into Bread, Water, Chairs, and the total moves
// from the end to right below the header.
test.each<[string, (rows: NodeJson[]) => unknown]>([
  ['sorted', rows => rows.splice(1, 3, rows[3], rows[1], rows[2])],
  ['with a new row', rows => rows.splice(2, 0, structuredClone(rows[1]))],
  ['with a new last row', rows => rows.push(structuredClone(rows[2]))],
  ['without its first row', rows => rows.shift()],
  ['without its last row', rows => rows.pop()],
  ['with its total among the others', rows => rows.splice(1, 0, rows.pop()!)],
  ['with one column less', rows => rows.map(({ content }) => content!.pop())],
])('a table %s has the colours of its style there as here', async (_name, change) => {
  // Five rows of two cells. The first is the header and the last the total, so a change of the
  // order also changes which row wears which look.
  const rows = ['Task', 'Water', 'Chairs', 'Bread', 'Total'].map(name =>
    node('tableRow', {}, ...[name, `${name} cost`].map(words => node('tableCell', {}, p(words)))),
  )
  const options = { tableStyle: 'green', headerRow: true, totalRow: true, bandedRows: true }
  const doc = { type: 'doc', content: [node('table', options, ...rows), p('end')] } as DocumentJson
  let wanted = doc
  const { bytes, xml } = await changed(resaved(docxBytes({ ...EVERYTHING, doc })), now => {
    change(now.content[0].content!)
    // Only the table and the line behind it: the paragraph that was added on saving is left out,
    // as the document written anew for comparison has none. It is a copy, taken after the change.
    wanted = structuredClone({ ...now, content: now.content.slice(0, 2) })
  })
  expect(xml).toContain(NUMBER + SHAPE)
  // The expected colours are not spelled out but come from writing the changed document from
  // nothing, so the patched table has to match what the writer itself makes.
  const anew = openArchive(docxBytes({ ...EVERYTHING, doc: wanted })).text('word/document.xml')!
  const table = (text: string) => cellsOf(text.slice(0, text.indexOf('</w:tbl>')))
  expect(table(xml)).toEqual(table(anew))
  // Columns are shares of the line, in whatever unit.
  const said = (doc: DocumentJson) =>
    JSON.stringify(doc.content[0], (name, value) => (name === 'colwidth' ? undefined : value))
  // Read back, the table must also be the same as a document, and not only look so. The comparison
  // is of text, so the order of the keys counts too.
  expect(said((await readDocx(bytes)).content)).toBe(said(wanted))
})

test('its headers look on the pages as they do in the file', async () => {
  const layout = { ...EVERYTHING.layout, header: 'Agreement' }
  const { carried } = await readDocx(resaved(docxBytes({ ...EVERYTHING, layout })))
  // No brace may stand between the word and its marks, which holds the match to the marks of that
  // same text and not of a later one.
  expect(JSON.stringify(carried!.anchors)).toMatch(/Agreement[^{]*"marks":[^\]]*#5E6B78/)
})

test('paragraphs that facing margins kept whole are free in it, here and in what is written', async () => {
  const layout = { ...EVERYTHING.layout, mirrorMargins: true }
  const file = resaved(docxBytes({ ...EVERYTHING, layout }))
  const { bytes, xml } = await changed(file, doc => replace(doc, 'Value', 'Price'))
  const isWhole = (archive: Uint8Array) => openArchive(archive).text('word/styles.xml')!.includes('keepLines')
  // The saved file has to contain the setting first, or its absence afterwards would prove
  // nothing. Only a word of the body was changed, yet the styles are written without it.
  expect([file, bytes].map(isWhole)).toEqual([true, false])
  expect(xml).toContain(NUMBER + SHAPE)
  const { content } = await readDocx(file)
  expect(content.content.find(({ type }) => type === 'paragraph')!.attrs?.keepLines ?? null).toBe(null)
})

// Lines in both directions and from different places of the document. The field and the shape must
// stay letter for letter, whichever of them is changed.
test.each(['نص عربي', 'الفصل', 'Second page', 'Value', 'داخل القسم'])(
  'changing "%s" in it leaves the rest',
  async words => {
    const { xml } = await changed(resaved(docxBytes(EVERYTHING)), (doc: DocumentJson) =>
      replace(doc, words, 'جديد'),
    )
    expect(xml).toContain('جديد')
    expect(xml).toContain(NUMBER + SHAPE)
  },
)

test('its headings have space above them there where they have it here: not where they begin a page', async () => {
  const heading = (words: string, attrs = {}): NodeJson => ({
    type: 'heading',
    attrs: { level: 1, ...attrs },
    content: [text(words)],
  })
  const doc = {
    type: 'doc',
    content: [p('one'), heading('Salt', { pageBreakBefore: true }), p('two'), heading('Ink'), p('three')],
  } as DocumentJson
  // The two headings change places: Salt no longer begins a page and Ink now does. So the space
  // above Ink must become 0 and the 0 above Salt must go, though neither has new words.
  const { xml } = await changed(resaved(docxBytes({ ...EVERYTHING, doc })), ({ content }) => {
    Object.assign(content[1].attrs!, { pageBreakBefore: null })
    Object.assign(content[3].attrs!, { pageBreakBefore: true })
  })
  expect(xml).toContain(NUMBER + SHAPE)
  const isClosed = (words: string) =>
    /w:before="0"/.test(xml.split('<w:p>').find(line => line.includes(words))!)
  expect(['Salt', 'Ink'].map(isClosed)).toEqual([false, true])
})

test('contents that begin a page keep the looks that their lines got there', async () => {
  const { content } = EVERYTHING.doc
  const contents = content.filter(({ type }) => type === 'tableOfContents')
  // Contents are moved to the front, where they begin the first page, and the other blocks keep
  // their order.
  const doc = { ...EVERYTHING.doc, content: [...contents, ...content.filter(one => !contents.includes(one))] }
  const italic = '"separate"/></w:r><w:r><w:rPr><w:i/>'
  // Only the first match is replaced: the first field result whose run has settings becomes
  // italic. That look exists in the file alone, so finding it later shows that it was kept and not
  // made anew.
  const file = resaved(docxBytes({ ...EVERYTHING, doc }), xml =>
    xml.replace('"separate"/></w:r><w:r><w:rPr>', italic),
  )
  const { xml } = await changed(file, now => replace(now, 'Alpha', 'Gamma'))
  expect(xml).toContain(italic)
})

/**
 * A short text for comparing documents: type, a finished task and the large letter, then the words
 * or the children. Other attributes are left out, so a difference in them does not fail the test.
 */
const shown = ({ type, text, attrs, content = [] }: NodeJson): string => {
  const { checked, dropCap } = attrs ?? {}
  return `<${[type, checked && 'done', dropCap].filter(Boolean)}>${text ?? content.map(shown).join('')}`
}

test.each<[string, string, (node: NodeJson) => unknown]>([
  ['a word of a task', 'taskList', node => replace(node, 'باقية', 'أخرى')],
  ['a task that is done', 'taskList', ({ content }) => (content![1].attrs = { checked: true })],
  ['a new task', 'taskList', ({ content }) => content!.push(structuredClone(content![1]))],
  ['a line of code', 'codeBlock', node => replace(node, 'return', 'skip\n  return')],
  ['a word behind a large letter', 'paragraph', node => replace(node, 'قديم', 'سالف')],
  ['the large letter', 'paragraph', node => replace(node, 'كان', 'صار')],
  ['no large letter any more', 'paragraph', node => (node.attrs = { ...node.attrs, dropCap: null })],
])('%s goes into it, and leaves the rest', async (_name, type, change) => {
  let wanted = ''
  const { bytes, xml } = await changed(resaved(docxBytes(EVERYTHING)), ({ content }) => {
    // The first block of the type is taken, but a paragraph only if it has a large letter, since
    // plain ones may stand before it.
    change(content.find(node => node.type === type && (type !== 'paragraph' || node.attrs?.dropCap))!)
    // Taken from the document as it was read and then changed, so the paragraph added on saving is
    // in it, as it will be in the one read back.
    wanted = content.map(shown).join('\n')
  })
  expect(xml).toContain(NUMBER + SHAPE)
  expect((await readDocx(bytes)).content.content.map(shown).join('\n')).toBe(wanted)
})

// Before a section that starts on a new page, the page break is not read as one of its own, while
// before a continuous one it stays a node.
test.each([
  ['nextPage', 'paragraph sectionBreak paragraph'],
  ['continuous', 'paragraph pageBreak sectionBreak paragraph'],
])('a page break in the paragraph that ends a section, and then %s', async (kind, types) => {
  const line = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const content = [line('a'), { type: 'pageBreak' }, { type: 'sectionBreak', attrs: { kind } }, line('b')]
  const archive = openArchive(docxBytes({ ...EVERYTHING, doc: { type: 'doc', content } }))
  const ofLibreOffice = (name: string) => {
    if (name === 'docProps/app.xml') return archive.text(name)!.replace('Quorvel<', 'LibreOffice/25.2<')
    if (name !== 'word/document.xml') return archive.bytes(name)!
    // The writer puts the page break in one paragraph and the section settings in the next.
    // Swapping the two groups moves those settings into the first paragraph and drops the second.
    const apart =
      /(<\/w:pPr><w:r><w:br w:type="page"\/><\/w:r><\/w:p>)<w:p>.*?(<w:sectPr.*?<\/w:sectPr>)<\/w:pPr><\/w:p>/
    // A replacement without a match would change nothing and say nothing, so the form is checked
    // first.
    expect(archive.text(name)).toMatch(apart)
    return archive.text(name)!.replace(apart, '$2$1')
  }
  const file = writeArchive(archive.names.map(name => ({ name, content: ofLibreOffice(name) })))
  const { bytes } = await changed(file, doc => replace(doc, 'b', 'new'))
  // The second round shows that the changed file is still read the same way as the one it came
  // from.
  for (const each of [file, bytes])
    expect((await readDocx(each)).content.content.map(({ type }) => type).join(' ')).toBe(types)
})

test('prompts of a cover still wait for words, and one that was written over waits no more', async () => {
  const lines = ['Title', 'Prepared by: name'].map(words => asPrompt(p(text(words, mark('bold')))))
  const own = docxBytes({ ...EVERYTHING, doc: { type: 'doc', content: [...lines, p('text')] } })
  // The first text of each control that is marked as showing a placeholder. For the second line
  // that is "name" alone, while the prompt read back holds the whole line, with "Prepared by: ".
  const waiting = (xml: string) =>
    xml.match(/<w:showingPlcHdr\/>.*?<\/w:sdt>/g)?.map(one => /<w:t[^>]*>([^<]*)/.exec(one)![1])
  expect(waiting(openArchive(own).text('word/document.xml')!)).toEqual(['Title', 'name'])
  for (const file of [own, resaved(own)]) {
    const { content } = await readDocx(file)
    expect(content.content.flatMap(({ attrs }) => attrs?.prompt ?? [])).toEqual([
      'Title',
      'Prepared by: name',
    ])
    const { xml } = await changed(file, doc => replace(doc, 'Title', 'Memoirs'))
    expect(waiting(xml)).toEqual(['name'])
  }
})

test('a field that LibreOffice has repeated is there once in the file when its answer, or a word beside it, is changed', async () => {
  const run = (words: string) => `<w:r><w:t xml:space="preserve">${words}</w:t></w:r>`
  const field = (words: string) =>
    `<w:sdt><w:sdtPr><w:text/></w:sdtPr><w:sdtContent>${run(words)}</w:sdtContent></w:sdt>`
  // Three controls in a row, the middle one with the answer twice: its words close one text
  // element and open another. The answer so stands there four times.
  const fields = field('هبة') + field('هبة</w:t><w:t>هبة') + field('هبة')
  const file = resaved(docxBytes({ ...EVERYTHING, doc: { type: 'doc', content: [p('نص')] } }), xml =>
    xml.replace('<w:body>', `$&<w:p>${run('الاسم: ')}${fields}</w:p>`),
  )
  const answered = await changed(file, doc => {
    // The words before the field are the first node of the line, and the field is the second.
    const [, control] = doc.content[0].content!
    control.attrs = { ...control.attrs, value: 'ليلى' }
  })
  const reworded = await changed(file, doc => replace(doc, 'الاسم', 'اسمك'))
  for (const [{ xml }, answer] of [
    [answered, 'ليلى'],
    [reworded, 'هبة'],
  ] as const) {
    // The repeats must go both when the field itself is changed and when only the words beside it
    // are, where the old answer has to stay.
    expect(xml.match(/<w:sdt>/g)).toHaveLength(1)
    expect(xml).toContain(answer)
    expect(xml).toContain('<v:oval')
  }
})

test('a refused translation leaves its line from the left, and in the file as it was', async () => {
  const change = (type: string) => mark(type, { author: 'A', date: '2027-01-01T00:00:00Z' })
  const line = node('paragraph', {}, text('Units', change('deletion')), text('الوحدات', change('insertion')))
  const file = resaved(docxBytes({ ...EVERYTHING, doc: { type: 'doc', content: [line, p('end')] } }))
  const { content } = await readDocx(file)
  // Accepted, the line has only the Arabic words, and refused only "Units"; neither may be left
  // with a fixed direction.
  const dirs = [true, false].map(accept => resolvedDoc(content, accept).content[0].attrs?.dir)
  expect(dirs).toEqual(['auto', 'auto'])
  const { xml } = await changed(file, doc => replace(doc, 'end', 'The end'))
  // With a change elsewhere, the line still has its setting for right to left in the file.
  expect(xml).toMatch(/<w:bidi\/>.*Units.*v:oval/)
  const refused = await changed(file, doc => Object.assign(doc, resolvedDoc(doc, false)))
  expect(refused.xml).toMatch(/Units.*v:oval/)
  // The line is the first of the body, so no such setting from another line can stand before its
  // words. The check above makes sure that the words are there at all.
  expect(refused.xml).not.toMatch(/<w:bidi\/>.*Units/)
})

/** LibreOffice makes its own ids out of the names. */
const renamed = (file: Uint8Array) => {
  const archive = openArchive(resaved(file))
  // The keys are the ids that the writer gives to the two styles of the test below, so they have
  // to change together with the ids there.
  const ids = { NSu1a: 'Abstracttext', NSu2b: 'Style8' }
  // Each id is replaced in all XML parts alike, so that paragraphs still point to the styles they
  // wear.
  const content = (name: string) =>
    Object.entries(ids).reduce((xml, [own, id]) => xml.replaceAll(own, id), archive.text(name)!)
  return writeArchive(
    archive.names.map(name => ({
      name,
      content: name.endsWith('.xml') ? content(name) : archive.bytes(name)!,
    })),
  )
}

test.each([resaved, renamed])(
  "the user's own styles are still styles, and what is changed in one goes into the file: %#",
  async save => {
    const namedStyles = [
      { id: 'u1a', name: 'Abstract text', size: 10, italic: true },
      { id: 'u2b', name: 'المؤلفون', color: '#555555' },
    ]
    const styled = (words: string, namedStyle: string) => node('paragraph', { namedStyle }, text(words))
    const quoted = node('blockquote', {}, styled('quoted', 'u1a'))
    const content = [styled('one', 'u1a'), styled('two', 'u2b'), quoted, p('end')]
    const layout = { ...EVERYTHING.layout, namedStyles }
    const file = save(docxBytes({ ...EVERYTHING, layout, doc: { type: 'doc', content } }))
    const looks = async (bytes: Uint8Array) => {
      const { layout, content } = await readDocx(bytes)
      const lines = content.content.flatMap(one => (one.type === 'blockquote' ? one.content! : one))
      // Looked up by id but compared by name, as the ids may be others after saving.
      const styleOf = ({ attrs }: NodeJson) => layout.namedStyles?.find(({ id }) => id === attrs?.namedStyle)
      return { styles: layout.namedStyles!, worn: lines.slice(0, 3).map(line => styleOf(line)?.name), lines }
    }
    const { styles, worn, lines } = await looks(file)
    // Ids are left out for the same reason; all else about the styles must be as it was given.
    expect(styles.map(({ id: _id, ...look }) => look)).toEqual(
      namedStyles.map(({ id: _id, ...look }) => look),
    )
    expect(worn).toEqual(['Abstract text', 'المؤلفون', 'Abstract text'])
    // The italics and the size come from the style alone and must not be read as marks of the
    // words too.
    expect(lines[0].content![0].marks).toBeUndefined()

    // Only the first style has a size, which goes from 10 to 12; the other stays as it is.
    const larger = styles.map(style => (style.size ? { ...style, size: 12 } : style))
    const { bytes, xml } = await changed(file, doc => replace(doc, 'end', 'The end'), { namedStyles: larger })
    expect(xml).toContain(SHAPE)
    // Here the ids are compared as well: those that were read from the saved file must outlast the
    // writing.
    expect((await looks(bytes)).styles).toEqual(larger)
  },
)
