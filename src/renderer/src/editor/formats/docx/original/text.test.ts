// Another program's file, in which what is written in it is changed: all else is to be as it was.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import type { DocumentJson, NodeJson } from '../../../schema'
import { LineNumbers } from '../../../schema/lineNumbers'
import { asPrompt } from '../../../schema/prompts'
import { textOf } from '../../cssTerms'
import {
  asItIs,
  CLAUSE,
  CONTROL,
  changed,
  NAMES,
  OFFICE,
  PICTURE,
  PLAN,
  p,
  replace,
  TABLE,
  withPart,
  wordFile,
  words,
} from '../../testing/wordFile'
import { readDocx } from '../read'

test('a changed sentence leaves its neighbours as they were', async () => {
  // The date stands in a run of its own with two settings, bold and a dot over each letter,
  // between two plain runs. Replacing only "May" therefore changes the middle of a sentence whose
  // parts look different, so a save that spread one look over the whole line would be noticed.
  const intro = p(
    words('This lease begins on ') + words('1 May', '<w:b/><w:em w:val="dot"/>') + words(' for a year.'),
  )
  const { xml } = await changed(wordFile(CLAUSE, intro, CONTROL, TABLE), doc => replace(doc, 'May', 'June'))
  for (const block of [CLAUSE, CONTROL, TABLE]) expect(xml).toContain(block)
  // Between the look and the words only tags may stand, in both patterns. "1 June" as a single run
  // would meet the first but not the second, because "1 " would then stand in front of "June". The
  // new word must begin a run of its own that says the look again.
  expect(xml).toMatch(/<w:b\/><w:em w:val="dot"\/>(<\/?w:[^>]*>)*1 /)
  expect(xml).toMatch(/<w:b\/><w:em w:val="dot"\/>(<\/?w:[^>]*>)*June/)
})

test('a changed sentence keeps its looks in the file below a new empty line, whatever else changes', async () => {
  const intro = p(words('This lease begins on ') + words('1 May', '<w:b/><w:em w:val="dot"/>'))
  const file = wordFile(CLAUSE, intro, '<w:p/>', p(words('The rent is high')))
  const { xml } = await changed(file, doc => {
    replace(doc, 'May', 'June')
    replace(doc, 'high', 'low')
    // The place is looked up after the replacement, since it is found by the new ending "June".
    // The splice then moves that line and all below it down by one, so lines of the file and lines
    // of the document can no longer be matched by their index alone.
    const at = doc.content.findIndex(node => textOf(node).endsWith('June'))
    doc.content.splice(at, 0, { type: 'paragraph' })
  })
  expect(xml).toMatch(/<w:b\/><w:em w:val="dot"\/>(<\/?w:[^>]*>)*June/)
  // An empty paragraph may be written as <w:p/> or with an empty <w:pPr/> inside, and the pattern
  // counts both. Two are wanted: the one that the file had between its lines and the one that was
  // put in.
  expect(xml.match(/<w:p(?:\/>|><w:pPr\/><\/w:p>)/g)).toHaveLength(2)
})

test('a line typed over in another script leaves its look to the style, and says what the style does not', async () => {
  // The size is given in half points, so 30 is 15 pt. It is set for Latin letters alone, which
  // matters once the words become Arabic.
  const line = p(words('This lease begins in May', '<w:sz w:val="30"/>'))
  const { xml } = await changed(wordFile(CLAUSE, p(words('Tenant')), line), doc => {
    replace(doc, 'Tenant', 'المستأجر')
    replace(doc, 'This lease begins in May', 'يبدأ العقد')
  })
  // "Tenant" had no settings of its own, so its Arabic successor may say only that it runs from
  // the right. Any size or font written here would override what the style gives.
  expect(xml).toContain('<w:r><w:rPr><w:rtl/></w:rPr><w:t xml:space="preserve">المستأجر</w:t></w:r>')
  // Arabic letters take their size from w:szCs and not from w:sz. The 30 of the old words must
  // therefore be repeated there, or the new ones would fall back to the size of the style.
  expect(xml).toContain(
    '<w:rPr><w:sz w:val="30"/><w:szCs w:val="30"/><w:rtl/></w:rPr><w:t xml:space="preserve">يبدأ العقد',
  )
})

test('a numbered list of which every item is typed over in another script stays in its style and counts on', async () => {
  // The style has one look for each script: Cambria at 24 half points, 12 pt, for Latin letters,
  // and Amiri at 28, 14 pt, for Arabic ones. The items turn from Arabic to English below, so the
  // other half of the style comes to apply to them.
  const looks =
    '<w:rPr><w:rFonts w:ascii="Cambria" w:cs="Amiri"/><w:sz w:val="24"/><w:szCs w:val="28"/></w:rPr>'
  const steps = `<w:style w:type="paragraph" w:styleId="Steps"><w:name w:val="Steps"/><w:pPr><w:numPr><w:numId w:val="7"/></w:numPr></w:pPr>${looks}</w:style>`
  const level =
    '<w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl>'
  const lists = `<w:abstractNum w:abstractNumId="7">${level}</w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="7"/></w:num>`
  // The items name no list themselves. They belong to one only through the w:numPr of their style,
  // so an item that lost the style would lose its number with it.
  const items = ['افصل الورق', 'ضع الحاوية أمام المنزل'].map(text =>
    p(words(text, '<w:rtl/>'), '<w:pStyle w:val="Steps"/><w:bidi/>'),
  )
  const archive = openArchive(withPart(wordFile(CLAUSE, ...items, CLAUSE), 'numbering', lists))
  // The style is put in just before the closing tag of the styles: "$&" in the replacement stands
  // for the matched text, so </w:styles> itself is kept. All other parts are passed on as bytes.
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: /styles.xml$/.test(name)
        ? archive.text(name)!.replace('</w:styles>', `${steps}$&`)
        : archive.bytes(name)!,
    })),
  )
  const { xml } = await changed(file, ({ content }) => {
    const list = content.find(({ type }) => type === 'orderedList')!
    // Font and size are just what the style says for Latin letters, with 12pt for w:sz 24. There
    // is nothing left for the runs to say, which is why the pattern below accepts an empty w:rPr
    // or none.
    const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Cambria', fontSize: '12pt' } }]
    for (const [i, text] of ['Separate the paper', 'Put the bin outside'].entries())
      list.content![i].content![0].content = [{ type: 'text', text, marks }]
  })
  // The style and the direction have to be the last things in w:pPr. An item that was given a
  // w:numPr of its own would not match, nor would a run with a font, a size or a mark for Arabic
  // letters.
  for (const text of ['Separate the paper', 'Put the bin outside'])
    expect(xml).toMatch(
      new RegExp(`<w:pStyle w:val="Steps"/><w:bidi/></w:pPr><w:r>(<w:rPr/>)?<w:t[^>]*>${text}`),
    )
})

test('items that become clauses are numbered in the file too', async () => {
  const level = '<w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="%1."/></w:lvl>'
  const lists = `<w:abstractNum w:abstractNumId="1">${level}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`
  const item = (text: string) => p(words(text), '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>')
  const file = withPart(wordFile(CLAUSE, item('a'), item('b')), 'numbering', lists)
  const { bytes } = await changed(file, ({ content }) => {
    // The list is taken out at index 1, behind the clause, and only its items are kept. Both
    // defaults, here and in the map below, stand for nodes without content, which the type allows.
    const [{ content: items = [] }] = content.splice(1, 1)
    // The three fields are the level, the number formats of all levels down to it, and the text of
    // the label. The section sign occurs nowhere in the numbering of the file, so the file cannot
    // show these numbers unless a fitting level is written into it.
    const number = { numbered: '0|decimal|§%1' }
    content.push(
      ...items.map(({ content: [line] = [] }) => ({ ...line, attrs: { ...line.attrs, ...number } })),
    )
  })
  // LineNumbers counts on from call to call, so each document needs a new one and its lines must
  // be passed in their order. The numbers are worked out from what is read back from the saved
  // file, not from the attributes that were set above.
  const numbers = new LineNumbers()
  const lines = (await readDocx(bytes)).content.content.filter(({ attrs }) => attrs?.numbered)
  expect(lines.map(line => `${numbers.next(line.attrs!)} ${textOf(line)}`)).toEqual(['§1 a', '§2 b'])
})

// A row gives the fonts on the mark of the item, those of the list's own level, and what the new
// level must say. Both sets are joined, with the list's own later. In the last row w:asciiTheme
// has to go, because a theme font would win over the w:ascii beside it and Arial would never be
// seen.
test.each([
  ['Arial of the list', '', 'w:ascii="Arial"', 'w:ascii="Arial"'],
  [
    'no font of the list',
    'w:ascii="Arial" w:cs="Amiri"',
    'w:hint="default"',
    'w:ascii="Arial" w:cs="Amiri" w:hint="default"',
  ],
  [
    'one for some letters',
    'w:asciiTheme="minorHAnsi" w:cs="Amiri"',
    'w:ascii="Arial"',
    'w:cs="Amiri" w:ascii="Arial"',
  ],
])(
  'numbers of a level that the list of the file lacks look as those above them: %s',
  async (_name, own, given, wanted) => {
    const fonts = (attributes: string) => `<w:rFonts ${attributes}/>`
    const level = `<w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="%1."/><w:rPr>${fonts(given)}</w:rPr></w:lvl>`
    const lists = `<w:abstractNum w:abstractNumId="1">${level}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`
    // An empty own stays an empty string here, so the first row has no w:rPr at all on its mark
    // rather than an empty w:rFonts.
    const mark = own && `<w:rPr>${fonts(own)}</w:rPr>`
    const item = p(words('a'), `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>${mark}`)
    const { xml } = await changed(withPart(wordFile(CLAUSE, item), 'numbering', lists), ({ content }) => {
      const [{ content: lines = [] }] = content.find(({ type }) => type === 'orderedList')!.content!
      const [line] = lines
      // The numbering of the file defines level 0 only, and this list inside an item stands on
      // level 1, so a level has to be made for it. The line is cloned so that the two items do not
      // share one node.
      lines.push({ type: 'orderedList', content: [{ type: 'listItem', content: [structuredClone(line)] }] })
    })
    // The first w:rFonts behind the new level is compared as text, so the order of its attributes
    // counts: what the mark had comes first and what the list adds comes after it.
    expect(/<w:ilvl w:val="1"\/>.*?<w:rFonts (.*?)\/>/.exec(xml)?.[1]).toBe(wanted)
  },
)

test('clauses that come with levels of their own leave the rest of the file as it was', async () => {
  // Level 1 names a format for itself and one for the level above, because its label "%1.%2" shows
  // both numbers. Both levels carry the same numberList, which makes them count as one list.
  const numberLevels = ['0|decimal|%1.', '1|decimal,decimal|%1.%2'].map(numbered => ({
    numbered,
    numberList: 'other',
  }))
  const clauses = numberLevels.map((attrs, i) => ({
    type: 'paragraph',
    attrs,
    content: [{ type: 'text', text: `new ${i}` }],
  }))
  // The levels are passed twice, on the clauses as attributes and once more for the whole document
  // in the third argument. The clauses go in at index 1, so what the file had stands on both sides
  // of them.
  const { bytes, xml } = await changed(
    wordFile(CLAUSE, CONTROL, TABLE),
    ({ content }) => content.splice(1, 0, ...clauses),
    { numberLevels },
  )
  for (const block of [CLAUSE, CONTROL, TABLE]) expect(xml).toContain(block)
  const numbers = new LineNumbers()
  const lines = (await readDocx(bytes)).content.content.filter(({ attrs }) => attrs?.numbered)
  // The second label takes its first number from the clause above it: 1, then 1.1. Had the levels
  // been written as two separate lists, the inner one would have no such number to build on.
  expect(lines.map(line => `${numbers.next(line.attrs!)} ${textOf(line)}`)).toEqual(['1. new 0', '1.1 new 1'])
})

test('clauses that get other numbers stay as far in as the numbers of the file had them', async () => {
  // Each level stands 720 twentieths of a point further in than the one above: 720 × 1 for level 0
  // and 720 × 2 = 1440 for level 1. The clauses have no indent of their own, so these distances
  // are known from the numbering alone.
  const level = (at: number, text: string) =>
    `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/>` +
    `<w:pPr><w:ind w:left="${720 * (at + 1)}" w:hanging="500"/></w:pPr></w:lvl>`
  const lists = `<w:abstractNum w:abstractNumId="1">${level(0, '§%1')}${level(1, '%1-%2')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`
  const clause = (text: string, at: number) =>
    p(words(text), `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="1"/></w:numPr>`)
  const file = withPart(wordFile(clause('a', 0), clause('b', 1)), 'numbering', lists)
  const { xml } = await changed(file, ({ content }) => {
    for (const { attrs } of content) {
      if (!attrs?.numbered) continue
      // All occurrences have to be exchanged, since the clause on level 1 lists two formats,
      // "decimal,decimal". The new list name takes the clauses away from the list of the file, and
      // with it from the indents that its levels give.
      attrs.numbered = attrs.numbered.replaceAll('decimal', 'hindiNumbers')
      attrs.numberList = 'other'
    }
  })
  // The levels above spell the distance w:left, so an indent with w:start can only have been
  // written on saving. The two clauses must say for themselves what their old levels said for
  // them.
  const starts = [...xml.matchAll(/<w:ind [^>]*w:start="(\d+)"/g)].map(([, start]) => Number(start))
  expect(starts).toEqual([720, 1440])
})

test.each([
  ['the style of', '', '<w:numPr><w:numId w:val="7"/></w:numPr>'],
  ['', '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="7"/></w:numPr>', ''],
])(
  'headings that begin with another number leave it to the list that %s the first one names',
  async (_name, own, ofStyle) => {
    // The list starts at 2, so the headings show "2." and "3." before anything is changed. That
    // makes it possible to tell a start that was taken away from one that was left alone.
    const lists =
      '<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="2"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum>' +
      '<w:num w:numId="7"><w:abstractNumId w:val="1"/></w:num>'
    const heading = (text: string) => p(words(text), `<w:pStyle w:val="Heading1"/>${own}`)
    const archive = openArchive(
      withPart(wordFile(heading('Two'), CLAUSE, heading('Three')), 'numbering', lists),
    )
    // The list is named either by the style or by the headings themselves, as the row says. In the
    // second row ofStyle is empty and the style only gets an empty w:pPr, which changes nothing.
    const file = writeArchive(
      archive.names.map(name => ({
        name,
        content: /styles.xml$/.test(name)
          ? archive.text(name)!.replace('<w:name w:val="heading 1"/>', `$&<w:pPr>${ofStyle}</w:pPr>`)
          : archive.bytes(name)!,
      })),
    )
    // The file is read again and all its numbered lines are counted in order. Lines without a
    // number give an empty array, which flatMap drops, so the clause between the headings leaves
    // no gap in the result.
    const numbersOf = async (bytes: Uint8Array) => {
      const numbers = new LineNumbers()
      const { content } = (await readDocx(bytes)).content
      return content.flatMap(({ attrs }) => (attrs?.numbered ? numbers.next(attrs) : []))
    }
    expect(await numbersOf(file)).toEqual(['2.', '3.'])
    // A given start moves both headings, 5 and then 6, though only the first one is changed. Null
    // takes the start of the file away, and counting begins at 1. Each case begins with the same
    // file, so none builds on the one before.
    for (const [numberFrom, expected] of [
      ['5', ['5.', '6.']],
      [null, ['1.', '2.']],
    ] as const) {
      const { bytes, xml } = await changed(file, ({ content: [first] }) =>
        Object.assign(first.attrs!, { numberFrom }),
      )
      expect(await numbersOf(bytes)).toEqual(expected)
      // Both headings must come back letter for letter. The new start may therefore not be written
      // as a setting on the paragraph, but has to go into the list that it is numbered by.
      for (const text of ['Two', 'Three']) expect(xml).toContain(heading(text))
    }
  },
)

test.each(['SEQ Table \\* ARABIC \\s 1', 'SEQ Table \\s 2'])(
  'the number of a caption counts by chapters: %s',
  async code => {
    // The switch \s names the level of heading at which the count begins again. Both rows end with
    // that level, so the last character of the code is the number expected in perHeading: 1 for
    // the first row and 2 for the second.
    const field = `<w:fldSimple w:instr=" ${code} "><w:r><w:t>1</w:t></w:r></w:fldSimple>`
    const file = wordFile(p(words('Table 3-') + field + words(': Rent')))
    const { content } = (await readDocx(file)).content
    const { perHeading } = content[0].content!.find(({ type }) => type === 'seqField')!.attrs!
    expect(perHeading).toBe(Number(code.at(-1)))
    const { xml } = await changed(file, doc => {
      replace(doc, 'Rent', 'Costs')
      // The copy has no counterpart in the file, so its field is written from the attributes of
      // the document. The switch must be found twice below: in the caption that was there and in
      // the new one.
      doc.content.push(structuredClone(doc.content[0]))
    })
    expect(xml.match(/SEQ Table [^"<]*\\s \d/g)).toHaveLength(2)
  },
)

test('what nobody touched goes back letter for letter, however it was written', async () => {
  const archive = openArchive(wordFile(CLAUSE, p(words('This lease begins in May.')), TABLE, PLAN))
  // Each part is spelled in a way that a writer would hardly choose: a line end of two characters,
  // a comment that holds quotes and a ">", a reference to a header, and attributes on lines of
  // their own. Reading such a part and writing it out again would lose this, so it shows whether
  // text was passed on as it stood.
  const foreign = (name: string) => {
    const text = archive.text(name)!.replace('?>\n', '?>\r\n<!-- "a > b" -->')
    const withHeader = text.replace('<w:sectPr>', '$&<w:headerReference r:id="rIdHeader"/>')
    // Only the first attribute of these elements is respelled: <w:pStyle w:val="Clause"/> becomes
    // the same element with a line break before w:val, blanks around the equals sign and single
    // quotes.
    return withHeader.replace(/(<w:(?:gridCol|pStyle|pgSz)) w:(\w+)="(\w+)"/g, "$1\n  w:$2 = '$3'")
  }
  const file = writeArchive(
    archive.names.map(name => ({ name, content: /png$/.test(name) ? PICTURE : foreign(name) })),
  )
  const { bytes, xml } = await changed(file, doc => replace(doc, 'May', 'June'))
  const [was, now] = [file, bytes].map(data => openArchive(data))
  // The text and app.xml may differ. The pattern ends with "$", so word/_rels/document.xml.rels is
  // not left out: a change of words must not even renumber the relationships.
  const others = archive.names.filter(name => !/document.xml$|app.xml$/.test(name))
  for (const name of others) expect(now.bytes(name), name).toEqual(was.bytes(name))
  // The text is cut at the one run that changed. The respelling leaves that run alone, as it has
  // none of the elements that are respelled, so it can be found in its plain form. Everything
  // before and behind it must then frame the saved text exactly.
  const [before, after] = foreign('word/document.xml').split(words('This lease begins in May.'))
  expect(xml.startsWith(before)).toBe(true)
  expect(xml.endsWith(after)).toBe(true)
})

// Only a path on a drive of the computer itself may stay. A path to a server and an address on the
// web would both make the program that opens the file go and fetch something.
test.each([
  ['file:///C:\\Users\\Nadia\\Letter.dotx', true],
  ['file:///\\\\server\\Letter.dotm', false],
  ['https://example.org/Letter.dotm', false],
])('the template %s stays with its text only where nothing is fetched for it', async (target, stays) => {
  const link = '<w:attachedTemplate r:id="t"/>'
  const archive = openArchive(withPart(wordFile(CLAUSE, p(words('Signed'))), 'settings', link))
  // The settings name the template by the id "t", and this relationship says where it is. The two
  // belong together: a link without its relationship would point to nothing, so both are looked at
  // after saving.
  const related = `<Relationships><Relationship Id="t" Type="${OFFICE}/officeDocument/2006/relationships/attachedTemplate" Target="${target}" TargetMode="External"/></Relationships>`
  const file = writeArchive([
    ...archive.names.map(name => ({ name, content: archive.bytes(name)! })),
    { name: 'word/_rels/settings.xml.rels', content: related },
  ])
  const { bytes, gone } = await changed(file, doc => replace(doc, 'Signed', 'Seen'))
  const saved = openArchive(bytes)
  expect(saved.text('word/settings.xml')!.includes(link)).toBe(stays)
  expect(saved.text('word/_rels/settings.xml.rels') === related).toBe(stays)
  // What was left out is reported in gone, one entry for the template, so that it does not vanish
  // silently. Where the link stays there is nothing to report.
  expect(gone).toHaveLength(stays ? 0 : 1)
})

test('a text under another name, as Word on the web gives it, is changed and nothing else', async () => {
  const archive = openArchive(wordFile(CLAUSE, p(words('Signed')), PLAN))
  // The name is exchanged both in the names of the parts and inside their text. Relationships and
  // content types refer to a part by its name, so renaming only the part would leave them pointing
  // to one that does not exist.
  const other = (text: string) => text.replaceAll('document.xml', 'document2.xml')
  const file = writeArchive(
    archive.names.map(name => ({
      name: other(name),
      content: /png$/.test(name) ? PICTURE : other(archive.text(name)!),
    })),
  )
  const { bytes, xml } = await changed(file, doc => replace(doc, 'Signed', 'Seen'))
  expect(xml).toContain(CLAUSE)
  // The new text must take the place of the old one. If a part with the other name stayed, the
  // file would hold the words twice, once as they were.
  expect(openArchive(bytes).names.filter(name => name.includes('document2'))).toEqual([])
  expect(openArchive(bytes).bytes('word/plan.png')).toEqual(PICTURE)
})

test('a document from before its lines were as high as those of its file is still written into it', async () => {
  const file = wordFile(CLAUSE, p(words('Signed')))
  // An undefined fontLines stands for a document that was stored without this setting. The tab
  // stop looked for below belongs to the clause of the file, so it is there only if the file was
  // changed in place and not written anew.
  const { xml } = await changed(file, doc => replace(doc, 'Signed', 'Seen'), { fontLines: undefined })
  expect(xml).toContain('<w:tab w:val="decimal" w:pos="6400"/>')
})

test('words and lines that the file hides are in it again, also beside changed ones', async () => {
  // Two kinds of hidden text are covered: a run inside a line that can be seen, and a whole line
  // whose words and paragraph mark are both hidden.
  const hidden = words('inner price', '<w:vanish/>')
  const line = p(words('Not for the tenant', '<w:vanish/>'), '<w:rPr><w:vanish/></w:rPr>')
  const file = wordFile(p(words('Price ') + hidden + words(' 1,200')), line, p(words('Signed')))
  const { xml } = await changed(file, doc => {
    // The document knows nothing of either. The two blanks in "Price  1,200" are those before and
    // behind the hidden run, and the hidden line is missing altogether. Saving has to find the
    // places of both again from the file.
    expect(doc.content.map(textOf)).toEqual(['Price  1,200', 'Signed'])
    replace(doc, '1,200', '1,300')
  })
  expect(xml).toContain(hidden)
  expect(xml).toContain(line)
  // Only "300" is looked for, as the unchanged "1," may stay in a run of its own. The order
  // counts: the hidden words keep their place before the new price, and the hidden line stays
  // between its neighbours.
  expect(xml).toMatch(/inner price.*300.*Not for the tenant.*Signed/)
})

test('a line opened above a picture leaves the picture as it was', async () => {
  const { xml } = await changed(wordFile(CLAUSE, PLAN, p(words('Signed'))), doc => {
    const at = doc.content.findIndex(({ content = [] }) => content.some(({ type }) => type === 'image'))
    const { attrs, ...picture } = doc.content[at]
    // The line with the picture gets another distance below and a new empty line above it, so the
    // paragraph does change. The drawing inside it must nevertheless be the same text as before,
    // which is cut out of PLAN for the comparison.
    doc.content.splice(at, 1, { type: 'paragraph' }, { ...picture, attrs: { ...attrs, spaceAfter: 0 } })
  })
  expect(xml).toContain(/<w:drawing>.*<\/w:drawing>/.exec(PLAN)![0])
})

test('a picture beside a paragraph stays where the file has it in the text, and goes when it is deleted', async () => {
  const drawing =
    '<w:drawing><anchor><positionH relativeFrom="column"><align>left</align></positionH><positionV relativeFrom="paragraph">' +
    '<posOffset>0</posOffset></positionV><extent cx="900000" cy="900000"/><wrapSquare/><blip r:embed="rIdPlan"/></anchor></w:drawing>'
  // The anchor stands in the middle of the sentence, between "The plan " and "of the house". The
  // document shows the picture first and the sentence as one text behind it, so the place of the
  // anchor is known only to the file.
  const file = wordFile(p(`${words('The plan ')}<w:r>${drawing}</w:r>${words('of the house')}`))
  const { xml } = await changed(file, ({ content: [{ content }] }) => {
    expect(content?.map(({ type }) => type)).toEqual(['image', 'text'])
    content![1].text = 'The plan of the garden'
  })
  // After a change further on in the sentence the drawing must again stand between the same words.
  // "garden" may be in a run of its own, hence the gap before it.
  expect(xml).toMatch(/The plan .*<w:drawing>.*of the .*garden/)
  const without = await changed(file, ({ content: [{ content }] }) => content!.shift())
  expect(without.xml).not.toContain('<w:drawing>')
  expect(without.xml).toContain('of the house')
})

test('a seal behind the words goes along with its paragraph, here and in the file', async () => {
  const drawing =
    '<w:drawing><anchor behindDoc="1"><positionH relativeFrom="column"><posOffset>952500</posOffset></positionH>' +
    '<positionV relativeFrom="paragraph"><posOffset>-285750</posOffset></positionV>' +
    '<extent cx="900000" cy="900000"/><wrapNone/><blip r:embed="rIdPlan"/></anchor></w:drawing>'
  const file = wordFile(CLAUSE, p(`<w:r>${drawing}</w:r>${words('The Mayor')}`))
  const { xml } = await changed(file, ({ content }) => {
    const seal = content[1].content![0]
    // The file measures in units of which 9525 make a pixel: -285750 / 9525 = -30. The seal thus
    // begins 30 pixels above its paragraph, and fromParagraph says that the distance counts from
    // there and not from the page.
    expect(seal.attrs).toMatchObject({ wrapType: 'behind', posY: -30, fromParagraph: true })
    // The other width makes the drawing be written anew. What stands in seen is only where the
    // seal was found on the page, and the 700 must not reach the file: it still has to say -285750
    // from the paragraph, or the seal would no longer move with it.
    const seen = { spot: { posY: 700 } }
    Object.assign(seal, { attrs: { ...seal.attrs, width: 50 }, seen })
  })
  expect(xml).toContain('<wp:positionV relativeFrom="paragraph"><wp:posOffset>-285750<')
})

test('a large picture is in the file each time, also after it was deleted and brought back', async () => {
  const { names, text, bytes } = openArchive(wordFile(PLAN, CLAUSE))
  const ties = 'word/_rels/document.xml.rels'
  const withoutHeader = text(ties)!.replace(/<Relationship [^>]*header.xml[^>]*>/, '')
  const file = writeArchive(
    names.map(name => ({ name, content: name === ties ? withoutHeader : bytes(name)! })),
  )
  // The part of the picture is looked up in the saved archive. It is undefined when the picture
  // was left out, so the result can be compared with the picture itself or with nothing.
  const saved = async (change: (doc: DocumentJson) => unknown) =>
    openArchive((await changed(file, change)).bytes).bytes('word/plan.png')
  expect(await saved(doc => doc.content.shift())).toBeUndefined()
  // After the save without the picture, the same bytes are saved twice as they are. Neither the
  // first save nor one of these may leave behind, in the bytes or in memory, anything that would
  // make the next one drop the picture.
  for (const change of [asItIs, asItIs]) expect(await saved(change)).toEqual(PICTURE)
})

test('Latin words behind the digits of an Arabic line are as large in the file as here', async () => {
  // The digits carry two sizes: 20 half points, 10 pt, for Latin letters and 32, 16 pt, for Arabic
  // ones. The run itself has no mark for right-to-left text; only its paragraph runs from the
  // right.
  const year = words('2024', '<w:sz w:val="20"/><w:szCs w:val="32"/>')
  const { xml } = await changed(wordFile(p(year, '<w:bidi/>')), doc => replace(doc, '2024', '2024 Total'))
  expect(xml).toContain(year)
  // The added word gets 32 for both scripts, the size of the digits in an Arabic line, and not the
  // 20 that a copy of the old run would give to Latin letters. The blank before it may stand in
  // either run.
  expect(xml).toMatch(/<w:sz w:val="32"\/><w:szCs w:val="32"\/><\/w:rPr><w:t[^>]*> ?Total/)
})

test('new words are as large as the Arabic ones beside them, also where the file marks none as Arabic', async () => {
  // The size is given only as w:sz and the run is not marked as Arabic, although its letters are.
  // New words written with the mark would take their size from w:szCs instead, which this file
  // does not set.
  const file = wordFile(p(words('تم الإصلاح.', '<w:b/><w:sz w:val="28"/>')))
  const { bytes } = await changed(file, doc => replace(doc, 'الإصلاح.', 'الإصلاح. وشكرًا'))
  const [line] = (await readDocx(bytes)).content.content
  // Reading back must give a single text. Had the new word another size or weight than its
  // neighbours, the line would be split where the look changes.
  expect(line.content!.map(({ text }) => text)).toEqual(['تم الإصلاح. وشكرًا'])
})

test.each([
  ['of Latin letters', ''],
  ['of Arabic letters', '<w:rtl/>'],
])('a new number has the look %s that the old one had in the file', async (_name, mark) => {
  // The year stands between two Arabic runs and is either marked like them or not. Both spellings
  // occur in files, and the one found decides what the new year gets.
  const line = (year: string) => words('في مارس ', '<w:rtl/>') + words(year, mark) + words(' تم', '<w:rtl/>')
  const { xml } = await changed(wordFile(p(line('2026'), '<w:bidi/>')), doc => replace(doc, '2026', '2027'))
  // An empty w:rPr means the same as none, so it is removed on both sides. Otherwise a mere
  // difference in spelling would count as a different look.
  expect(xml.replaceAll('<w:rPr></w:rPr>', '')).toContain(line('2027').replaceAll('<w:rPr></w:rPr>', ''))
})

test.each([
  ['stays', '8:00'],
  ['is typed anew', '9:30'],
])('a number that %s where its line is turned has the font of Latin letters', async (_name, time) => {
  const file = wordFile(p(words('8:00', '<w:rtl/>'), '<w:bidi/>'), p(words('نص', '<w:rtl/>'), '<w:bidi/>'))
  const { xml } = await changed(file, ({ content: [line] }) => {
    line.attrs = { ...line.attrs, dir: 'ltr' }
    const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Calibri' } }]
    line.content = [{ type: 'text', text: time, marks }]
  })
  // The inner part of the pattern may not pass another <w:rPr>. The settings caught are thereby
  // those of the run with the time, and not a stretch that begins at some earlier run.
  const [, look] = new RegExp(`<w:rPr>((?:(?!<w:rPr>).)*)</w:rPr><w:t[^>]*>${time}`).exec(xml)!
  expect(look).toContain('w:ascii="Calibri"')
  // The mark has to go even where the number itself stays the same, since with it the font for
  // Arabic letters would be used and Calibri, set for Latin ones, would have no effect.
  expect(look).not.toContain('<w:rtl/>')
})

test('a total stays bold and as large for every program when its line is turned', async () => {
  const file = wordFile(p(words('88', '<w:b/><w:i/><w:sz w:val="30"/>')), p(words('Tenant', '<w:b/>')))
  const { xml } = await changed(file, ({ content }) => {
    for (const line of content) line.attrs = { ...line.attrs, dir: 'rtl' }
  })
  // Digits in a line from the right may be drawn with the settings for Arabic letters. Each
  // setting therefore needs its twin: bold, italic and size are all written for both scripts.
  expect(xml).toMatch(
    /<w:b\/><w:bCs\/><w:i\/><w:iCs\/><w:sz w:val="30"\/><w:szCs w:val="30"\/><\/w:rPr><w:t[^>]*>88</,
  )
  // "Tenant" holds only Latin letters, for which the plain setting is enough. Here w:b has to be
  // the last setting of its run, so a needless w:bCs would be noticed.
  expect(xml).toMatch(/<w:b\/><\/w:rPr><w:t[^>]*>Tenant</)
})

// Each run is shown as one letter for its direction, R where it is marked as running from the
// right, followed by its bare words. A line can then be compared as a short list.
test('signs and blanks of a translated line run like its new words', async () => {
  const runs = (xml: string) =>
    [...xml.matchAll(/<w:r>(.*?)<\/w:r>/g)].map(
      ([, run]) => (run.includes('<w:rtl/>') ? 'R' : 'L') + run.replace(/<[^>]*>/g, ''),
    )
  const file = wordFile(p(words('Call the travel desk (ext. 214). Thanks.')))
  const arabic = await changed(file, ({ content: [line] }) => {
    line.content![0].text = 'اتصل بمكتب Harwell (تحويلة 214). شكرًا.'
  })
  // Only the Latin name runs from the left. The blanks at its sides, the brackets, the digits and
  // the full stops go with the Arabic words; with the direction of the name they would jump to the
  // wrong side of it.
  expect(runs(arabic.xml)).toEqual(['Rاتصل بمكتب ', 'LHarwell', 'R (تحويلة 214). شكرًا.'])
  // The way back begins with the file saved in Arabic, so marks that this first save wrote must be
  // taken away again. The English sentence contains no capital R, and so any R in the joined runs
  // can only be the sign for a direction.
  const english = await changed(arabic.bytes, ({ content: [line] }) => {
    line.attrs = { ...line.attrs, dir: 'ltr' }
    line.content = [{ type: 'text', text: 'One: two. Three.' }]
  })
  expect(runs(english.xml).join('')).not.toContain('R')
})

test('in a file whose lines run from the right, English contents and new lines run from the left', async () => {
  const archive = openArchive(wordFile(p(words('الشروط'), '<w:pStyle w:val="Heading1"/>'), p(words('نص'))))
  // The direction is set in the styles and not on the lines. English lines then inherit it, and
  // leaving the setting out does not help them: they have to say w:bidi with the value 0.
  const styles = archive
    .text('word/styles.xml')!
    .replace(/(<w:name w:val="(Normal|heading 1|toc 1)"\/>)/g, '$1<w:pPr><w:bidi/></w:pPr>')
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: name.endsWith('styles.xml') ? styles : archive.bytes(name)!,
    })),
  )
  const { xml } = await changed(
    file,
    doc => {
      replace(doc, 'الشروط', 'Terms')
      // The contents have no line in the file. They are built from the entry passed as the last
      // argument, and its text, "Terms", is what makes them English.
      doc.content.unshift({ type: 'tableOfContents' })
    },
    {},
    [],
    [{ level: 1, text: 'Terms', page: 1 }],
  )
  // No <w:p> may stand between the setting and the field code, so both must belong to the same
  // paragraph. A setting on some line above the contents would not do.
  expect(xml).toMatch(/<w:bidi w:val="0"\/>(?:(?!<w:p>).)*TOC/)
})

test('in a file of justified text, new lines are aligned as they are seen', async () => {
  const archive = openArchive(wordFile(CLAUSE))
  const styles = archive
    .text('word/styles.xml')!
    .replace('<w:name w:val="Normal"/>', '$&<w:pPr><w:jc w:val="both"/></w:pPr>')
  const content = (name: string) => (name.endsWith('styles.xml') ? styles : archive.bytes(name)!)
  const file = writeArchive(archive.names.map(name => ({ name, content: content(name) })))
  const { xml, bytes } = await changed(file, doc => {
    // Without textAlign the attribute is there but undefined, which is how a line looks that
    // nobody aligned. It is shown from its start side, while the Normal style of this file would
    // justify it.
    const line = (text: string, textAlign?: string) => ({
      type: 'paragraph',
      attrs: { textAlign },
      content: [{ type: 'text', text }],
    })
    doc.content.push(line('Abstract'), line('Notes', 'justify'))
  })
  // The first line has to say w:jc "start" itself, or it would be justified by the style. Reading
  // back turns that into no alignment at all, so the document is as it was, and the second line is
  // still justified.
  expect(xml).toMatch(/<w:jc w:val="start"\/>(?:(?!<w:p>).)*Abstract/)
  const lines = (await readDocx(bytes)).content.content.slice(-2)
  expect(lines.map(({ attrs }) => attrs?.textAlign ?? null)).toEqual([null, 'justify'])
})

test('settings that a style gives are taken away, and a deleted end of a paragraph stays tracked', async () => {
  const deleted = JSON.stringify({ kind: 'del', author: 'Layla', date: '2026-03-01T10:00:00Z' })
  const { bytes } = await changed(wordFile(CLAUSE, p(words('Signed'))), ({ content }) => {
    expect(content[0].attrs?.spaceAfter).toBe(5)
    // Null means that the 5 which the clause was read with is taken away. As a style may give it,
    // dropping the setting from the paragraph would bring it back, so the file has to say 0. The
    // check below takes 0 and no value as the same.
    content[0].attrs = { ...content[0].attrs, spaceAfter: null, trackBlock: deleted }
  })
  const [clause] = (await readDocx(bytes)).content.content
  expect(clause.attrs?.spaceAfter ?? 0).toBe(0)
  // The tracked end is kept as a JSON string and compared as such. Author, date and kind must come
  // back in the same order and spelling, not only with the same meaning.
  expect(clause.attrs?.trackBlock).toBe(deleted)
})

test('words of a text box are changed, and nothing around it', async () => {
  const box = `<w:r><w:drawing><g><w:txbxContent>${p(words('In the box'))}</w:txbxContent></g></w:drawing></w:r>`
  const { xml } = await changed(wordFile(CLAUSE, p(words('Beside') + box)), doc =>
    replace(doc, 'box', 'frame'),
  )
  expect(xml).toContain('frame')
  // The tab stop belongs to the clause above the box. It shows that the words were changed in the
  // file itself and that its other lines were not rebuilt from the document.
  expect(xml).toContain('w:pos="6400"')
})

test.each([
  [14, 'other words that need several lines', true],
  [14, 'two', false],
  [140, 'other words that need several lines', false],
])(
  'a text box of %d pt into which "%s" were typed grows with its words: %s',
  async (height, typed, grows) => {
    const inside = `<w:txbxContent>${p(words('one'))}</w:txbxContent>`
    // A point is 12700 units, and the box is 1.5 times the given number high: for 14 that is 21 pt
    // or 266700 units, for 140 it is 210 pt. At a width of 72 pt "two" fits into the first, the
    // longer sentence only into the second.
    const size = `<a:xfrm><a:ext cx="${72 * 12700}" cy="${height * 1.5 * 12700}"/></a:xfrm>`
    const drawn = `<w:drawing><wps:wsp><wps:spPr>${size}</wps:spPr><wps:txbx>${inside}</wps:txbx><wps:bodyPr><a:noAutofit/></wps:bodyPr></wps:wsp></w:drawing>`
    const old = `<w:pict><v:shape style="width:72pt;height:${height * 1.5}pt"><v:textbox inset="0,0,0,0">${inside}</v:textbox></v:shape></w:pict>`
    // The same box is tried in both forms that files use, the drawing and the older shape. Each
    // has its own way to say that it grows with its text, so each comes with the words to look
    // for.
    for (const [box, fits] of [
      [drawn, '<wps:bodyPr><a:spAutoFit/></wps:bodyPr>'],
      [old, 'mso-fit-shape-to-text:t'],
    ]) {
      const { xml } = await changed(wordFile(CLAUSE, p(`${words('Beside')}<w:r>${box}</w:r>`)), doc =>
        replace(doc, 'one', typed),
      )
      expect(xml).toContain(typed)
      // The setting is wanted only where the words no longer fit. In the other rows the box must
      // keep its fixed height, as growing would change a page that needed no change.
      expect(xml.includes(fits)).toBe(grows)
    }
  },
)

test('a note in a text box, which no Word file can have, stands there in brackets', async () => {
  const box = `<w:r><w:pict><v:textbox xmlns:v="v"><w:txbxContent>${p(words('Fee', '<w:b/>'))}</w:txbxContent></v:textbox></w:pict></w:r>`
  // A note is stored as a whole document of its own, turned into a JSON string in the attributes
  // of its reference. Only the words in it, "Once a year", can be put into the box.
  const note = {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Once a year' }] }],
  }
  const { xml } = await changed(wordFile(CLAUSE, p(words('Beside') + box)), ({ content }) => {
    // The box is written inside the paragraph "Beside" but is read as a block of its own beside
    // the paragraphs, which is why it is looked for at the top level.
    const [line] = content.find(({ type }) => type === 'textBox')!.content!
    const attrs = { id: 'a', kind: 'footnote', content: JSON.stringify(note) }
    line.content!.push({ type: 'noteRef', attrs })
  })
  expect(xml).toMatch(/<w:txbxContent>.*Fee.* \(Once a year\).*<\/w:txbxContent>/)
  expect(xml).not.toContain('footnoteReference')
  expect(xml).toContain(CLAUSE)
})

// The direction belongs to the list as a whole. With the second item alone in Arabic neither gets
// w:bidi, and with both in Arabic both do, so the marks stand in one column either way.
test.each([
  ['the second item', ['Cash'], [false, false]],
  ['both items', ['Rent', 'Cash'], [true, true]],
])(
  'when %s of a list become Arabic, their marks stand in the file where they do here',
  async (_name, old, isRtl) => {
    const item = (text: string) =>
      p(words(text), '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="7"/></w:numPr>')
    const { xml } = await changed(wordFile(CLAUSE, item('Rent'), item('Cash')), doc => {
      for (const text of old) replace(doc, text, 'نقدًا')
    })
    // The inner part of the pattern may not pass the end of a paragraph, so only paragraphs that
    // themselves contain w:numPr are caught. The clause above the list is thereby left out.
    const items = xml.match(/<w:p>(?:(?!<\/w:p>).)*<w:numPr>.*?<\/w:p>/g)!
    expect(items.map(one => one.includes('<w:bidi/>'))).toEqual(isRtl)
  },
)

/**
 * 18 half points are 9 pt, set for both scripts. The tests below set "9pt" in the document and
 * expect exactly this text in the file.
 */
const CLAUSE_LOOK = '<w:sz w:val="18"/><w:szCs w:val="18"/>'

test.each<[string, string, (clause: NodeJson) => void]>([
  [
    'gets the size that all its text got, and keeps what else its mark says',
    '',
    ({ attrs, content }) => {
      attrs!.numberLook = '9pt'
      // The words are the last node of the clause and not the first, because a bookmark is put in
      // front of them below. The number gets its size from numberLook and the words from their own
      // mark, so both have to be set.
      content!.at(-1)!.marks = [{ type: 'textStyle', attrs: { fontSize: '9pt' } }]
    },
  ],
  [
    'keeps its size when its words are deleted',
    CLAUSE_LOOK,
    clause => {
      // With its words gone the clause has no run left that could carry a size. emptyLook says how
      // the empty line looks, and the mark of the paragraph is the only place in the file for it.
      clause.attrs!.emptyLook = '9pt|'
      clause.content = []
    },
  ],
])('the number of a clause %s', async (_name, look, change) => {
  const levels = ['%1.', '%1.%2'].map(
    (text, i) => `<w:lvl w:ilvl="${i}"><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/></w:lvl>`,
  )
  const lists = `<w:abstractNum w:abstractNumId="7">${levels.join('')}</w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="7"/></w:num>`
  const clause = (text: string) =>
    p(
      words(text, look),
      `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="7"/></w:numPr><w:rPr>${look}<w:lang w:val="en-GB"/></w:rPr>`,
    )
  // The bookmark goes before the first run only, as a string pattern replaces just its first
  // match. The field in the next paragraph refers to it and asks for the number of the clause, not
  // for its words.
  const named = clause('Price').replace(
    '<w:r>',
    '<w:bookmarkStart w:id="1" w:name="_Ref1"/><w:bookmarkEnd w:id="1"/>$&',
  )
  const reference = p('<w:fldSimple w:instr=" REF _Ref1 \\r \\h "><w:r><w:t>1</w:t></w:r></w:fldSimple>')
  const file = withPart(wordFile(named, reference, clause('Law')), 'numbering', lists)
  const { xml } = await changed(file, ({ content: [first] }) => {
    expect(first.attrs!.numbered).toBe('0|decimal|%1.')
    change(first)
  })
  // The text is cut at the first </w:pPr>, so only the settings of the first clause are searched.
  // The other clause could otherwise hold the wanted text and hide that it is missing here.
  expect(xml.slice(0, xml.indexOf('</w:pPr>'))).toContain(
    `<w:rPr>${CLAUSE_LOOK}<w:lang w:val="en-GB"/></w:rPr>`,
  )
  expect(xml).toContain(clause('Law'))
})

test.each(['bullet', 'decimal'])(
  'the marks of a %s list get the size that all its text got, in the file as here',
  async format => {
    const level = `<w:lvl w:ilvl="0"><w:numFmt w:val="${format}"/><w:lvlText w:val="${format === 'bullet' ? '•' : '%1.'}"/></w:lvl>`
    const lists = `<w:abstractNum w:abstractNumId="7">${level}</w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="7"/></w:num>`
    const item = (text: string, look = '') =>
      p(words(text, look), `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="7"/></w:numPr><w:rPr>${look}</w:rPr>`)
    const file = withPart(wordFile(item('Pens'), item('Ink'), item('Paper')), 'numbering', lists)
    const { xml, bytes } = await changed(file, ({ content: [{ content: items = [] }] }) => {
      // The three items differ on purpose. The first gets the size for its mark and its words, the
      // second only a colour for its mark, and the third nothing.
      items[0].attrs = { ...items[0].attrs, numberLook: '9pt' }
      items[0].content![0].content![0].marks = [{ type: 'textStyle', attrs: { fontSize: '9pt' } }]
      items[1].attrs = { ...items[1].attrs, numberLook: '#C00000' }
    })
    // The first item must look as if the file had always had the size in both places. The third
    // has to be the same text as before, so the size may not be written into the level, where it
    // would reach all marks of the list.
    expect(xml).toContain(item('Pens', CLAUSE_LOOK))
    expect(xml).toContain(item('Paper'))
    const [list] = (await readDocx(bytes)).content.content
    // Reading back shows that each mark kept its own look: the size did not spread to the second
    // item, nor the colour to the first.
    expect(list.content!.map(({ attrs }) => attrs?.numberLook)).toEqual(['9pt', '#C00000', undefined])
  },
)

test('a new box in a list stands in its item, and the file stays what it was', async () => {
  const item = (text: string, level: number) =>
    p(words(text), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="7"/></w:numPr>`)
  const file = wordFile(CLAUSE, item('Pay', 0), item('in cash', 1), item('at the door', 1))
  // The path leads from the list behind the clause to its first item, "Pay", then past that item's
  // paragraph to the list inside it, and on to its two items. It is used before and after saving,
  // so the structure has to be the same both times.
  const itemsOf = ({ content }: DocumentJson) => content[1].content![0].content![1].content!
  const { bytes, xml } = await changed(file, doc => {
    const box = {
      type: 'textBox',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Fee' }] }],
    }
    itemsOf(doc)[0].content!.push(box)
  })
  expect(xml).toContain(CLAUSE)
  const items = itemsOf((await readDocx(bytes)).content)
  // The box must be read back in the first of the two inner items and behind its paragraph. As a
  // block between the items it would split the list in two.
  expect(items.map(({ content }) => content?.map(({ type }) => type))).toEqual([
    ['paragraph', 'textBox'],
    ['paragraph'],
  ])
})

test.each([
  ['numbers, the first of the file', (list: NodeJson) => Object.assign(list, { type: 'orderedList' })],
  [
    'numbers of all levels',
    (list: NodeJson) => Object.assign(list, { type: 'orderedList', attrs: { listStyle: 'multilevel' } }),
  ],
  [
    'tasks below an item',
    (list: NodeJson) => {
      // The list and its items have to change together, since a task list holds task items. The
      // item "Pay" above them stays a plain one, so two kinds of list are nested in each other.
      const inner = list.content![0].content![1]
      inner.type = 'taskList'
      for (const item of inner.content!) item.type = 'taskItem'
    },
  ],
])('a list that gets %s leaves the rest of the file as it was', async (_name, change) => {
  const item = (text: string, level: number) =>
    p(words(text), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="7"/></w:numPr>`)
  const file = wordFile(CLAUSE, item('Pay', 0), item('in cash', 1), item('Sign', 0), TABLE)
  const { bytes, xml } = await changed(file, doc => change(doc.content[1]))
  for (const block of [CLAUSE, TABLE]) expect(xml).toContain(block)
  // The words are compared with those of the untouched file, block by block. The kind of list may
  // change, but no item may be lost, doubled or moved into another block.
  expect((await readDocx(bytes)).content.content.map(textOf)).toEqual(
    (await readDocx(file)).content.content.map(textOf),
  )
})

test('a new paragraph is like the one before it, a deleted one is gone', async () => {
  const { bytes, xml } = await changed(wordFile(p(words('Terms')), CLAUSE, CONTROL), doc => {
    // The new line is put in before the first one is deleted. The other way round the clause would
    // have moved to index 0 and the copy would be made of the wrong line. From Terms, clause,
    // control come Terms, clause, new line, control, and then the last three.
    doc.content.splice(2, 0, { ...doc.content[1], content: [{ type: 'text', text: 'Water is included.' }] })
    doc.content.splice(0, 1)
  })
  // The style is counted twice: in the clause and in the line made from a copy of it. A new line
  // without the settings of its model would leave only one.
  expect(xml.match(/w:val="Clause"/g)).toHaveLength(2)
  expect((await readDocx(bytes)).content.content.map(textOf)).toEqual([
    'Rent\t1,200',
    'Water is included.',
    'Amira Hassan',
  ])
})

test('lines pasted into a template look like its text and not like the caption that it ends with', async () => {
  // Both styles run from the right and are justified, as the caption is based on Normal. What sets
  // the caption apart is its bold type and its name, and neither may pass to the new lines.
  const styles = `<w:styles ${NAMES}><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/>
    <w:pPr><w:bidi/><w:spacing w:after="142"/><w:jc w:val="both"/></w:pPr></w:style>
    <w:style w:type="paragraph" w:styleId="Caption"><w:name w:val="caption"/><w:basedOn w:val="Normal"/><w:rPr><w:b/><w:bCs/></w:rPr></w:style></w:styles>`
  const archive = openArchive(
    wordFile(
      p(words('نص الفصل', '<w:rtl/>')),
      p(words('شكل: وصف', '<w:rtl/>'), '<w:pStyle w:val="Caption"/>'),
    ),
  )
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: name === 'word/styles.xml' ? styles : archive.bytes(name)!,
    })),
  )
  const { xml } = await changed(file, ({ content }) => {
    const line = (dir: string, text: string): NodeJson => ({
      type: 'paragraph',
      attrs: { ...content[0].attrs, dir },
      content: [{ type: 'text', text }],
    })
    // The arguments are worked out before anything is removed, so content[0] is still the first
    // line of the file for all three. Three lines take the place of two, and the last of the old
    // ones is the caption, which must not serve as a model for the extra line.
    content.splice(0, 2, line('auto', 'What do you drink?'), line('auto', 'ماذا تشرب؟'), line('ltr', 'Water'))
  })
  expect(xml).toContain('Water')
  expect(xml).not.toContain('Caption')
})

test('lines typed at a text box leave it in its place, and it outlives its paragraph', async () => {
  const box = `<w:r><w:drawing><g><w:txbxContent>${p(words('In the box'))}</w:txbxContent></g></w:drawing></w:r>`
  const file = wordFile(CLAUSE, p(words('Beside') + box))
  const line: NodeJson = { type: 'paragraph', content: [{ type: 'text', text: 'Below' }] }
  // In the first round a line goes in at index 2, right behind the paragraph that holds the box in
  // the file. In the second that paragraph is deleted, and the box, a block of its own in the
  // document, needs another paragraph to stand in.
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

test('what cannot be written into the file soundly is written anew, with every word', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = '<w:r><w:instrText> QUOTE </w:instrText></w:r>'
  // The field begins in this paragraph and ends in the next, behind "Signed". Deleting the first
  // paragraph takes its beginning away and leaves an end that belongs to nothing, which would make
  // the file unsound.
  const field = p(mark('begin') + code + mark('separate') + words('From'))
  const file = wordFile(CLAUSE, field, p(words('Signed') + mark('end')))
  const { bytes, xml } = await changed(file, doc => doc.content.splice(1, 1))
  // The style of the clause is gone, which shows that nothing of the old text was used. Other
  // tests rely on the reverse: where the clause is found unchanged, the file was changed in place.
  expect(xml).not.toContain('w:val="Clause"')
  const { content, layout } = await readDocx(bytes)
  expect(content.content.map(textOf)).toEqual(['Rent\t1,200', 'Signed'])
  expect(layout.fullPages).toBe(true) // its pages end where they did
})

test('blocks that the file has none like come with the styles, lists and notes that they need', async () => {
  const text = (words: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })
  const item = { type: 'listItem', content: [text('Keys')] }
  const note = { kind: 'footnote', content: JSON.stringify({ type: 'doc', content: [text('By post')] }) }
  const { bytes, xml } = await changed(wordFile(CLAUSE, TABLE, p(words('Signed'))), doc => {
    doc.content.push({ type: 'heading', attrs: { level: 2 }, content: [{ type: 'text', text: 'Annex' }] })
    doc.content.push({ type: 'orderedList', content: [item] }, text('Signed twice'))
    // The blocks above were added at the end, so index 2 is still the line "Signed" from the file.
    // A note thus comes to a line that exists, while the heading and the list are new as a whole.
    doc.content[2].content!.push({ type: 'noteRef', attrs: note })
  })
  // The caption of the table is looked for as a sign that the file was not written anew, in spite
  // of everything that had to be added to its styles, lists and notes.
  expect(xml).toContain('<w:tblCaption w:val="Costs"/>')
  const { content } = (await readDocx(bytes)).content
  const types = ['paragraph', 'table', 'paragraph', 'heading', 'orderedList', 'paragraph']
  expect(content.map(({ type }) => type)).toEqual(types)
  expect(JSON.stringify(content[2])).toContain('By post')
})

// In the first row the inner level of the file counts in letters with a full stop, as the page
// does for a new inner list, so list 7 can be used. In the second the file says capital Roman
// numbers in brackets, and a list of its own is needed. Its id has two digits or more, while the
// file has only 7 and 8.
test.each([
  ['the numbers of its list', 'lowerLetter', '%2.', '7'],
  ['numbers of its own where the page shows others', 'upperRoman', '(%2)', '\\d{2,}'],
])('an item on a level that nothing in the file stood on has %s', async (_name, format, text, numId) => {
  const level = (at: number, form: string, label: string) =>
    `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${form}"/><w:lvlText w:val="${label}"/></w:lvl>`
  const levels = level(0, 'decimal', '%1.') + level(1, format, text)
  const lists = [3, 4].map(id => `<w:abstractNum w:abstractNumId="${id}">${levels}</w:abstractNum>`)
  const item = (text: string, numId: number, at = 0) =>
    p(
      words(text),
      `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="${numId}"/></w:numPr><w:ind w:left="99"/>`,
    )
  // The lists 7 and 8 come from the definitions 3 and 4. They are added after both definitions,
  // since the numbering part wants each w:abstractNum before the first w:num.
  for (const id of [3, 4]) lists.push(`<w:num w:numId="${id + 4}"><w:abstractNumId w:val="${id}"/></w:num>`)
  const items = ['Rent', 'Deposit', 'Repairs'].map(text => item(text, 7))
  // The other list, 8, does have an item on level 1. That level is in use there but not in list 7,
  // so a search that did not tell the two lists apart would come to the wrong answer.
  const before = [item('Parties', 8), item('Tenant', 8, 1), p(words('Terms'))]
  const file = withPart(wordFile(...before, ...items), 'numbering', lists.join(''))
  const { bytes, xml } = await changed(file, ({ content }) => {
    // "Rent" and "Deposit" are taken out, "Deposit" and its copy are put into a list inside
    // "Rent", and "Rent" goes back to the front. Only the moved item and the copy are new to the
    // file; "Repairs" stays as it was.
    const [first, second] = content[2].content!.splice(0, 2)
    const added = structuredClone(second)
    replace(added, 'Deposit', 'Keys')
    first.content!.push({ type: 'orderedList', content: [second, added] })
    content[2].content!.unshift(first)
  })
  for (const one of [...before, items[0], items[2]]) expect(xml).toContain(one)
  // The items of the file are 99 in from the margin by their own setting. On the deeper level that
  // must not come along, or they would stand right below the outer ones, so no w:ind may follow
  // the number.
  const place = `<w:ilvl w:val="1"/><w:numId w:val="(${numId})"/></w:numPr>(?!<w:ind)`
  // The back reference asks for the same list id at "Keys" as at "Deposit". With two different ids
  // the second would begin to count anew.
  expect(xml).toMatch(new RegExp(`${place}.*Deposit.*<w:ilvl w:val="1"/><w:numId w:val="\\1"/>.*Keys`))
  const { content } = (await readDocx(bytes)).content
  const shown = content[2].content!.map(({ content }) => content!.map(textOf))
  expect(shown).toEqual([['Rent', 'DepositKeys'], ['Repairs']])
  expect(content[2].content![0].content![1].attrs?.listStyle ?? 'alpha').toBe('alpha')
})

test('a renamed heading is renamed in the contents too, whose lines keep their look', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = `${mark('begin')}<w:r><w:instrText> TOC \\o "1-3" </w:instrText></w:r>${mark('separate')}`
  // A line of contents is a number, a text and a page with tabs between them. The file has it as
  // three runs, while the entry passed for it joins number and text by a blank, "1 Conditions".
  const shown = ['1', 'Terms', '4'].map(text => words(text)).join('<w:r><w:tab/></w:r>')
  const line = p(`${code}${shown}${mark('end')}`, '<w:pStyle w:val="TOC1"/><w:ind w:left="99"/>')
  const file = wordFile(line, p(words('Terms'), '<w:pStyle w:val="Heading1"/>'), TABLE)
  const toc = [{ level: 1, text: '1 Conditions', page: 4 }]
  const { xml } = await changed(file, doc => replace(doc, 'Terms', 'Conditions'), {}, [], toc)
  expect(xml).not.toContain('Terms')
  expect(xml.match(/Conditions/g)).toHaveLength(2)
  expect(xml).toMatch(/<w:pStyle w:val="TOC1"\/><w:ind w:left="99"\/>.*>1<\/w:t><w:tab\/><w:t/)
  // Saved without a change the file still says "Terms" twice, in the heading and in the contents.
  // The new name thus comes from the renaming and not from saving as such.
  expect((await changed(file, asItIs)).xml.match(/Terms/g)).toHaveLength(2)
  const arabic = [{ level: 1, text: '1 الشروط', page: 4 }]
  const translated = await changed(file, doc => replace(doc, 'Terms', 'الشروط'), {}, [], arabic)
  // The direction stands between the style and the indent because w:pPr has a fixed order for its
  // children. The indent of 99 from the file is kept beside it.
  expect(translated.xml).toMatch(/<w:pStyle w:val="TOC1"\/><w:bidi\/><w:ind w:left="99"\/>/)
  // Here the field ends in a paragraph of its own below the last line. That paragraph must remain,
  // and the text before it must end with the complete line, its page 4 included.
  const below = p(mark('end'))
  const open = p(code + shown, '<w:pStyle w:val="TOC1"/>')
  const renamed = await changed(
    wordFile(open, below, p(words('Terms'), '<w:pStyle w:val="Heading1"/>')),
    doc => replace(doc, 'Terms', 'Conditions'),
    {},
    [],
    toc,
  )
  expect(renamed.xml.split(below)[0]).toMatch(/Conditions<.*>4<\/w:t><\/w:r><\/w:p>$/)
  const elsewhere = (doc: DocumentJson) => {
    for (const { type, attrs } of doc.content) if (type === 'heading') attrs!.dir = 'auto' // as the editor has it
    replace(doc, 'Deposit', 'Advance')
  }
  // The entry passed here says "Conditions" although the heading still says "Terms". As nothing
  // was done to the heading but to set the direction that the editor gives it, the line of the
  // file has to stay letter for letter.
  expect((await changed(file, elsewhere, {}, [], toc)).xml).toContain(line)
})

test('the last line of contents stands there once, also where its number is a field of its own', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const field = (code: string) =>
    `${mark('begin')}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark('separate')}`
  const link = (text: string) => {
    // The page number is a field inside the field of the contents. There are two ends in a row at
    // the last line, and only the second closes the contents; taking the first for it would leave
    // half a line behind.
    const page = `${words(text)}${field('PAGEREF _Toc1')}${words('1')}${mark('end')}`
    return `<w:hyperlink w:anchor="_Toc1">${page}</w:hyperlink>`
  }
  const heading = (text: string) => p(words(text), '<w:pStyle w:val="Heading1"/>')
  const line = (inner: string) => p(inner, '<w:pStyle w:val="TOC1"/>')
  const opening = field('TOC \\o "1-3" \\h')
  const entry = (text: string) => ({ level: 1, text, page: 1 })
  // In the first file a single line both opens and closes the contents, in the second the two are
  // on different lines. The renamed entry is the last one in both.
  const one = wordFile(line(opening + link('Terms') + mark('end')), heading('Terms'))
  const two = wordFile(
    line(opening + link('Rent')),
    line(link('Terms') + mark('end')),
    heading('Rent'),
    heading('Terms'),
  )
  for (const [file, toc] of [
    [one, [entry('Conditions')]],
    [two, [entry('Rent'), entry('Conditions')]],
  ] as const) {
    const { xml } = await changed(file, doc => replace(doc, 'Terms', 'Conditions'), {}, [], [...toc])
    // One match is the line of contents and one the heading. A last line that was written anew and
    // also kept would give three.
    expect(xml.match(/>Conditions</g)).toHaveLength(2)
    expect(xml).not.toContain('Terms')
  }
})

test('words that the field of an index entry encloses are text: they can be read, changed and deleted', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = '<w:r><w:instrText xml:space="preserve"> XE "children" </w:instrText></w:r>'
  // The words stand in the result of the field, between its separator and its end, so the reader
  // sees them, unlike the name in quotes in the code. They are read as text beside a node for the
  // entry.
  const entry = mark('begin') + code + mark('separate') + words('children') + mark('end')
  const file = wordFile(p(words('Keep ') + entry + words(' away.')), CLAUSE)
  // Each change is made to the same file and the result is read back, so that the words and the
  // entry can be judged apart: either may stay when the other goes.
  const saved = async (change: (doc: DocumentJson) => void) => {
    const { xml, bytes } = await changed(file, change)
    const [line] = (await readDocx(bytes)).content.content
    return { xml, text: textOf(line), hasEntry: line.content!.some(({ type }) => type === 'indexEntry') }
  }
  const beside = await saved(doc => replace(doc, 'away', 'off'))
  expect(beside).toMatchObject({ text: 'Keep children off.', hasEntry: true })
  expect(beside.xml).toContain(entry)
  const renamed = await saved(doc => replace(doc, 'children', 'الأطفال'))
  expect(renamed).toMatchObject({ text: 'Keep الأطفال away.', hasEntry: true })
  // The new content has neither the words nor the node of the entry, so the field has to go as a
  // whole. Below, only the node is taken out, and the words that it enclosed stay behind as plain
  // text.
  const deleted = await saved(({ content: [line] }) => {
    line.content = [{ type: 'text', text: 'Keep away.' }]
  })
  expect(deleted).toMatchObject({ text: 'Keep away.', hasEntry: false })
  const plain = await saved(({ content: [line] }) => {
    line.content = line.content!.filter(({ type }) => type !== 'indexEntry')
  })
  expect(plain).toMatchObject({ text: 'Keep children away.', hasEntry: false })
})

test('lines of contents go on leading to their headings, also to new ones', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = `${mark('begin')}<w:r><w:instrText> TOC \\o "1-3" \\h </w:instrText></w:r>${mark('separate')}`
  const link = (to: string, text: string) =>
    `<w:hyperlink w:anchor="_Toc${to}">${words(text)}<w:r><w:tab/></w:r>${words('1')}</w:hyperlink>`
  // The heading carries a bookmark with the name that the link in the contents leads to, such as
  // _Toc7. The pair must stay together when the heading gets another name.
  const heading = (id: string, text: string) =>
    p(
      `<w:bookmarkStart w:id="${id}" w:name="_Toc${id}"/>${words(text)}<w:bookmarkEnd w:id="${id}"/>`,
      '<w:pStyle w:val="Heading1"/>',
    )
  const file = wordFile(
    p(code + link('7', 'Terms'), '<w:pStyle w:val="TOC1"/>'),
    p(link('8', 'Rent') + mark('end'), '<w:pStyle w:val="TOC1"/>'),
    heading('7', 'Terms'),
    heading('8', 'Rent'),
  )
  const toc = ['1 Conditions', '2 Repairs', '3 Rent'].map(text => ({ level: 1, text, page: 1 }))
  const repairs = { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Repairs' }] }
  const { xml, bytes } = await changed(
    file,
    doc => {
      replace(doc, 'Terms', 'Conditions')
      // The contents are one block in the document though they take two lines in the file. Index 2
      // is therefore between the headings "Conditions" and "Rent", and the new heading has neither
      // a bookmark nor a line that leads to it.
      doc.content.splice(2, 0, repairs)
    },
    {},
    [],
    toc,
  )
  const links = [...xml.matchAll(/<w:hyperlink w:anchor="(\w+)"[^>]*>(.*?)<\/w:hyperlink>/g)]
  const paragraphs = xml.split('</w:p>')
  // The blank after "<w:t" keeps <w:tab/> from being taken for a text. Without a part the default
  // gives undefined, so a link whose target is missing shows up in the comparison instead of
  // stopping the test.
  const textIn = (part = '') => /<w:t [^>]*>(.*?)</.exec(part)?.[1]
  // For each link the name of its target is looked up in the paragraphs, and both texts are put
  // side by side. A link that led to the wrong heading would show as a pair that does not fit.
  const targets = links.map(([, anchor, inner]) => [
    textIn(inner),
    textIn(paragraphs.find(one => one.includes(`w:name="${anchor}"`))),
  ])
  expect(targets).toEqual([
    ['1 Conditions', 'Conditions'],
    ['2 Repairs', 'Repairs'],
    ['3 Rent', 'Rent'],
  ])
  expect((await readDocx(bytes)).content.content.map(({ type }) => type)).toEqual([
    'tableOfContents',
    ...Array(3).fill('heading'),
  ])
})

test('contents and references name other pages only where enough was written for headings to have moved', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const field = (code: string, shown: string) =>
    `${mark('begin')}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark('separate')}${shown}${mark('end')}`
  const line = field('TOC \\o "1-3"', ['Terms', '4'].map(text => words(text)).join('<w:r><w:tab/></w:r>'))
  const heading = `<w:bookmarkStart w:id="1" w:name="_Ref1"/>${words('Terms')}<w:bookmarkEnd w:id="1"/>`
  const file = wordFile(
    p(line, '<w:pStyle w:val="TOC1"/>'),
    p(words('Rent')),
    p(heading, '<w:pStyle w:val="Heading1"/>'),
    p(words('See page ') + field('PAGEREF _Ref1 \\h', words('4'))),
  )
  const toc = [{ level: 1, text: 'Terms', page: 5 }]
  // Page 5 is offered in both runs, in the entry for the contents and in the reference. What
  // differs is only how much was written above the heading: two short lines leave the 4 of the
  // file in place, twelve let the 5 through.
  const written = async (lines: number) => {
    const { bytes } = await changed(
      file,
      ({ content }) => {
        const reference = content.at(-1)!.content!.find(({ type }) => type === 'crossRef')!
        reference.attrs!.cached = '5'
        const added = { type: 'paragraph', content: [{ type: 'text', text: 'More' }] }
        content.splice(1, 0, ...Array.from({ length: lines }, () => added))
      },
      {},
      [],
      toc,
    )
    const xml = openArchive(bytes).text('word/document.xml')!
    // Texts of a single digit are the page numbers here, first the one in the contents and then
    // the one in the reference. Both have to change together, or the file would name two pages for
    // one heading.
    return [...xml.matchAll(/>(\d)<\/w:t>/g)].map(([, page]) => page)
  }
  expect(await written(2)).toEqual(['4', '4'])
  expect(await written(12)).toEqual(['5', '5'])
})

test('a line that is divided before its page break leaves the rest of the file as it was', async () => {
  const ending = p(`${words('Last line')}<w:r><w:br w:type="page"/></w:r>`)
  const { xml } = await changed(wordFile(CONTROL, ending, p(words('New page'))), doc => {
    const line = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
    // One line becomes two new ones that know nothing of a break. The file must still have it
    // exactly once: neither lost with the old line nor repeated in both halves.
    doc.content.splice(1, 1, line('Last'), line(' line'))
  })
  expect(xml).toContain('w:val="tenant"')
  expect(xml.match(/w:type="page"/g)).toHaveLength(1)
})

test('a last line that becomes a heading has no empty one after it, which only the editor needs', async () => {
  const { xml } = await changed(wordFile(p(words('Rent')), p(words('Signed'))), ({ content }) => {
    content[1] = { ...content[1], type: 'heading', attrs: { level: 1 } }
    content.push({ type: 'paragraph' })
  })
  expect(xml.match(/<w:p>/g)).toHaveLength(2)
})

test('items run from the right where they are translated or their list is turned, and English ones as it does', async () => {
  const item = (text: string, side = '') =>
    p(words(text), `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="7"/></w:numPr>${side}`)
  const lists = `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="1"/></w:num>`
  const file = (...items: string[]) => withPart(wordFile(...items, p(words('End'))), 'numbering', lists)
  // Only the first two paragraphs are looked at, as the third is the line "End" outside the list.
  // The blank or bracket after "<w:p" keeps <w:pPr> from being taken for a paragraph.
  const sides = (xml: string) =>
    [...xml.matchAll(/<w:p[ >].*?<\/w:p>/g)].slice(0, 2).map(([line]) => line.includes('<w:bidi'))
  const arabic = await changed(file(item('Press START'), item('Wait')), doc => {
    replace(doc, 'Press START', 'اضغط على START')
    replace(doc, 'Wait', 'انتظر')
  })
  expect(sides(arabic.xml)).toEqual([true, true])
  const turned = await changed(file(item('AquaPure P300'), item('UV-55W')), ({ content: [list] }) => {
    list.attrs = { ...list.attrs, dir: 'rtl' }
  })
  expect(sides(turned.xml)).toEqual([true, true])
  const mixed = await changed(file(item('اضغط', '<w:bidi/>'), item('READY', '<w:bidi/>')), doc =>
    replace(doc, 'READY', 'READY now'),
  )
  expect(sides(mixed.xml)).toEqual([true, true])
  // A sentence that nobody touched keeps its full stop at its end, and a new one its order.
  const half = await changed(file(item('Term'), item('It ends in May.')), doc =>
    replace(doc, 'Term', 'المدة'),
  )
  expect(half.xml.match(/<w:numId w:val="7"\/>/g)).toHaveLength(2)
  // U+200E is an invisible mark that runs from the left. Right behind the full stop it holds the
  // stop at the end of the English words, even where the line runs from the right.
  expect(half.xml).toMatch(/It ends in May\.<[^\u200e]*\u200e<\/w:t>/)
  const translated = await changed(file(item('Term'), item('May')), doc =>
    replace(doc, 'May', 'ينتهي (May) فيه.'),
  )
  expect(sides(translated.xml)).toEqual([false, false])
  // The list runs from the left here, so the Arabic sentence is enclosed: U+202B opens a stretch
  // from the right and U+202C closes it. The U+200F behind the full stop keeps it on the side
  // where the sentence ends.
  expect(translated.xml.replace(/<[^>]*>/g, '')).toContain('\u202bينتهي (May) فيه.\u200f\u202c')
})

test('references to a bookmark that is gone are their words, also in lines that nobody touched', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  // There are two references to the same bookmark in one line: with \r it shows the number of the
  // clause, without it the words. They must be told apart when the words change.
  const reference = (code: string, result: string) =>
    `${mark('begin')}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark('separate')}${words(result)}${mark('end')}`
  const named = (name: string, id: number, text: string) =>
    p(`<w:bookmarkStart w:id="${id}" w:name="${name}"/>${words(text)}<w:bookmarkEnd w:id="${id}"/>`)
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
    // Only the last reference gets new words, since it shows the text that was replaced. The one
    // with the number keeps "clause 2", and the line about the other bookmark is not touched at
    // all.
    doc.content[0].content!.at(-1)!.attrs!.cached = 'الدفع' // as the page shows it
  })
  expect(kept.xml).toMatch(/REF _Ref1 \\r.*clause 2.*, as in .*REF _Ref1 \\h.*الدفع/)
  expect(kept.xml).toContain(other)
  const { xml } = await changed(file, ({ content }) => {
    // The bookmark is taken out but its words stay. References to it would then show an error once
    // they are updated, so they become the words they showed last, although their own line was not
    // changed.
    content[2].content = content[2].content!.filter(node => !isBookmark(node))
  })
  expect(xml).toMatch(/Under .*clause 2.*, as in .*Payment/)
  expect(xml).not.toContain('REF _Ref1')
  expect(xml).toContain(other)
})

test.each(['moved', 'struck out'])('a line that is %s stays in the bookmark around it', async what => {
  const named = (id: number, text: string) =>
    p(`<w:bookmarkStart w:id="${id}" w:name="rule${id}"/>${text}<w:bookmarkEnd w:id="${id}"/>`)
  const simple = `<w:fldSimple w:instr="REF rule1 \\h">${words('Open')}</w:fldSimple>`
  const file = wordFile(
    named(1, words('Open')),
    named(2, words('Let as in ') + simple),
    named(3, words('90')),
  )
  const { xml } = await changed(file, ({ content }) => {
    // The two last lines change places. Both nodes are read before splice removes them, so each
    // still comes from its old place.
    if (what === 'moved') content.splice(1, 2, content[2], content[1])
    else
      content[1].content = content[1].content!.map(node => ({
        ...node,
        marks: [{ type: 'deletion', attrs: { author: 'A', date: '2026-05-01T10:00:00Z' } }],
      }))
  })
  // The id of a bookmark may be given anew, so its end is found by whatever id its beginning has.
  // If nothing matches, the empty array leaves id undefined and the next check fails plainly.
  const [, id, inside] = /w:id="(\d+)" w:name="rule2"\/>(.*?)<w:bookmarkEnd w:id="\1"/.exec(xml) ?? []
  expect(id).toBeTruthy()
  // The words of the field count too: "Open" comes from the reference inside the bookmark. If the
  // bookmark closed before that field, what refers to the rule would show only half of it.
  expect(inside).toMatch(/Let as in .*Open/)
})

test('a place to fill in stays a field until it is filled', async () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  // This field has no separator and so no result. The words to be shown, "[Your address]", stand
  // in its code behind the name of the macro, and the reader has to take them from there.
  const prompt = `${mark('begin')}<w:r><w:instrText>MACROBUTTON NoMacro [Your address]</w:instrText></w:r>${mark('end')}`
  const file = wordFile(p(`${words('To ')}${prompt}${words(' in May')}`))
  const textIn = async (bytes: Uint8Array) => textOf((await readDocx(bytes)).content)
  const later = await changed(file, doc => replace(doc, 'May', 'June'))
  expect(later.xml).toContain(prompt)
  expect(await textIn(later.bytes)).toBe('To [Your address] in June')
  // Writing over a part of the prompt fills it just as writing over all of it does. In both cases
  // no field may be left, since a click on one would select the whole prompt again.
  for (const [from, to] of [
    ['[Your address]', '1 Main Street'],
    ['Your', 'Our'],
  ]) {
    const filled = await changed(file, doc => replace(doc, from, to))
    expect(filled.xml).not.toContain('fldChar')
    expect(await textIn(filled.bytes)).toBe('To [Your address] in May'.replace(from, to))
  }
})

test.each(['See', 'list'])('a link to a file stays when "%s" beside or in it is changed', async word => {
  // The link names its target by an id only, and the path is in the relationships. Both have to
  // survive: the id around the words and the entry that it points to.
  const link = `<w:hyperlink r:id="rIdPrices">${words('the price list')}</w:hyperlink>`
  const archive = openArchive(wordFile(p(words('See ') + link + words(' for more.')), p(words('Signed'))))
  const target = 'file:///\\\\server\\sales\\Prices.pdf'
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/hyperlink'
  const entry = `<Relationship Id="rIdPrices" Type="${type}" Target="${target}" TargetMode="External"/>`
  const rels = 'word/_rels/document.xml.rels'
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content:
        name === rels ? archive.text(name)!.replace('</Relationships>', `${entry}$&`) : archive.bytes(name)!,
    })),
  )
  const { bytes, xml } = await changed(file, doc => replace(doc, word, 'Changed'))
  // "price" is the one word of the link that both rows leave alone. In the second row "list"
  // becomes "Changed", so the link must still hold together when part of its text is new.
  expect(xml).toMatch(/<w:hyperlink r:id="rIdPrices">.*price.*<\/w:hyperlink>/)
  expect(openArchive(bytes).text(rels)).toContain(target)
})

/**
 * A part with one source, which a field finds by its tag: "CITATION Hart20" means this one. Tests
 * below put more into it by replacing the closing tag of the source or of the list, so each of the
 * two must occur just once.
 */
const HART = {
  name: 'customXml/item1.xml',
  content:
    '<b:Sources xmlns:b="b"><b:Source><b:Tag>Hart20</b:Tag><b:Title>Palms</b:Title></b:Source></b:Sources>',
}

/**
 * Takes a file apart into the list that writeArchive accepts, so that a part can be added or
 * exchanged. The contents stay bytes, which keeps pictures and other binary parts as they are.
 */
function partsOf(file: Uint8Array) {
  const archive = openArchive(file)
  return archive.names.map(name => ({ name, content: archive.bytes(name)! }))
}

test('a citation whose source the file lost stays as the words it shows, and in the file a citation', async () => {
  const citation = `<w:fldSimple w:instr="CITATION Hart20">${words('[1]')}</w:fldSimple>`
  // The list of sources is not added to this file, so the tag leads nowhere. The field is then
  // read as plain words, and saving has to remember from the file that they were a citation.
  const { xml } = await changed(wordFile(p(words('Palms grow ') + citation + words(' here.'))), doc => {
    expect(textOf(doc.content[0])).toBe('Palms grow [1] here.')
    replace(doc, 'here', 'there')
  })
  expect(xml).toContain(citation)
})

test('a large first letter is put into the file, beside all else of its line', async () => {
  const line = p(words('Palms grow ') + words('slowly', '<w:kern w:val="28"/>'), '<w:spacing w:after="77"/>')
  const { bytes, xml } = await changed(wordFile(line, CLAUSE), ({ content: [first] }) => {
    first.attrs = { ...first.attrs, dropCap: 'drop', dropLines: 3 }
  })
  // The letter gets a frame in a paragraph of its own: "P" stands alone and the line goes on with
  // "alms". The distance below and the kerning of the last word belong to the rest of the line and
  // must still be there.
  expect(xml).toMatch(
    /<w:framePr w:dropCap="drop".*>P<.*<w:spacing w:after="77"\/>.*>alms.*<w:kern w:val="28"\/>/,
  )
  const [again] = (await readDocx(bytes)).content.content
  // Reading puts the two paragraphs together again. Without that, the line would come back as "P"
  // and "alms grow slowly", and each save would cut it further.
  expect(again.attrs).toMatchObject({ dropCap: 'drop', dropLines: 3 })
  expect(textOf(again)).toBe('Palms grow slowly')
})

test('a citation of several works names them all, here and in the file', async () => {
  const code = 'CITATION Hart20 \\l 1033 \\m Adam21 \\p 5 \\m Lee19'
  const citation = `<w:fldSimple w:instr="${code}">${words('(Hart, 2020; Adam, 2021, p. 5; Lee)')}</w:fldSimple>`
  const others = ['Adam21', 'Lee19'].map(tag => `<b:Source><b:Tag>${tag}</b:Tag></b:Source>`).join('')
  const sources = { ...HART, content: HART.content.replace('</b:Sources>', `${others}$&`) }
  const file = writeArchive([...partsOf(wordFile(p(words('Palms grow ') + citation))), sources])
  const [cited] = (await readDocx(file)).content.content[0].content!.slice(1)
  // All that follows the first \m goes into others as it stands. The page 5 belongs to the second
  // work, so pages of the first is empty, although the code does contain a \p.
  expect(cited.attrs).toMatchObject({ tag: 'Hart20', pages: '', others: 'Adam21 \\p 5 \\m Lee19' })
  const { xml } = await changed(file, ({ content }) => content.push(structuredClone(content[0])))
  expect(xml.match(/CITATION Hart20 [^"]*\\m Adam21 \\p 5 \\m Lee19/g)).toHaveLength(2)
})

test('a citation keeps the blank that stands in its field, and a source what is not known of it here', async () => {
  // The blank before the number is inside the field and not in the text before it. It is kept
  // apart as lead, so that it is neither lost nor written twice.
  const citation = `<w:sdt><w:sdtPr><w:citation/></w:sdtPr><w:sdtContent><w:fldSimple w:instr="CITATION Hart20">${words(' [1]')}</w:fldSimple></w:sdtContent></w:sdt>`
  const own = '<b:Guid>{12}</b:Guid><b:Month>May</b:Month>'
  const plain = withPart(wordFile(p(words('Palms grow') + citation + words('.'))), 'customXml', '')
  // The part made by withPart is moved to the place where sources are kept, and the relationship
  // gets the new path, with a slash as it counts from the root of the file. The part and its
  // relationship must change together, or the sources would not be found.
  const file = writeArchive(
    partsOf(plain).map(part =>
      part.name === 'word/customXml.xml'
        ? { name: HART.name, content: HART.content.replace('</b:Source>', `${own}$&`) }
        : part.name === 'word/_rels/document.xml.rels'
          ? {
              ...part,
              content: openArchive(plain).text(part.name)!.replace('customXml.xml', `/${HART.name}`),
            }
          : part,
    ),
  )
  const sourcesIn = (bytes: Uint8Array) => openArchive(bytes).text(HART.name)!
  const { content, layout } = await readDocx(file)
  const [cited] = content.content[0].content!.slice(1)
  // The words differ from those of the file in their blanks alone, and the format is null. Neither
  // is a real change, so the field and the sources must come back letter for letter.
  const asShown = (doc: DocumentJson) => {
    // As the editor gives it.
    doc.content[0].content![1].attrs = { ...cited.attrs, format: null, cached: ' [ 1 ]' }
  }
  expect(cited.attrs).toMatchObject({ lead: ' ' })
  const kept = await changed(file, asShown)
  expect(kept.xml).toContain(citation)
  expect(sourcesIn(kept.bytes)).toBe(sourcesIn(file))
  // Only the title is changed. The elements in own are not part of what is known of a source here,
  // so the new title has to be put into the source of the file instead of writing the source anew.
  const importedSources = layout.importedSources!.map(source => ({ ...source, title: 'Date palms' }))
  const retitled = sourcesIn((await changed(file, asShown, { importedSources })).bytes)
  expect(retitled).toContain(own)
  expect(retitled).toContain('<b:Title>Date palms</b:Title>')
})

test('a new citation is put into the file, and one that is moved stays a citation', async () => {
  const citation = `<w:fldSimple w:instr="CITATION Hart20">${words('[1]')}</w:fldSimple>`
  const lines = [p(words('Palms grow ') + citation), p(words('Dates ripen '), '<w:outlineLvl w:val="8"/>')]
  const file = writeArchive([...partsOf(wordFile(...lines)), HART])
  const { xml } = await changed(file, ({ content: [first, second] }) => {
    // The same node is now in both lines, so the citation is written twice. Below it is cut out of
    // the first line and put into the second, where it must arrive as a field and not as the words
    // "[1]".
    second.content!.push(first.content![1])
  })
  expect(xml.match(/CITATION Hart20/g)).toHaveLength(2)
  expect(xml).toContain('<w:outlineLvl w:val="8"/>') // that the document does not know
  const moved = await changed(file, ({ content: [first, second] }) => {
    second.content!.push(...first.content!.splice(1))
  })
  expect(moved.xml).toMatch(/Dates ripen .*CITATION Hart20/)
})

test('numbers of sources and captions that have moved on are written, and others stay as the file spells them', async () => {
  const cite = (tag: string, text: string) =>
    `<w:fldSimple w:instr="CITATION ${tag}">${words(text, '<w:i/>')}</w:fldSimple>`
  const number = (n: number) =>
    `<w:fldSimple w:instr="SEQ Figure">${words(String(n), '<w:i/>')}</w:fldSimple>`
  const lines = [p(words('Palms ') + cite('Hart20', '( 1 )')), p(words('Figure ') + number(1))]
  const file = writeArchive([...partsOf(wordFile(...lines)), HART])
  const kept = await changed(file, ({ content: [line, caption] }) => {
    line.content![0].text = 'Trees '
    // The page writes the number in square brackets and the file in round ones with blanks. The
    // number is the same, so the spelling of the file stays, even though the words beside it were
    // changed.
    line.content![1].attrs!.cached = '[1]' // as the page shows it
    caption.content![0].text = 'Picture '
  })
  expect(kept.xml).toContain(cite('Hart20', '( 1 )'))
  const paged = `<w:fldSimple w:instr="CITATION Hart20 \\p 5">${words('[1, p. 5]')}</w:fldSimple>`
  for (const number of [1, 2]) {
    const { xml } = await changed(writeArchive([...partsOf(wordFile(p(paged))), HART]), ({ content }) => {
      // The page has "[1, 5]" where the file says "[1, p. 5]". For 1 nothing changes, and for 2
      // only the number is exchanged, giving "[2, p. 5]": the "p." of the file is kept.
      content[0].content![0].attrs!.cached = `[${number}, 5]`
      content.push({ type: 'paragraph', content: [{ type: 'text', text: 'New' }] })
    })
    expect(xml).toContain(`[${number}, p. 5]`)
  }
  // With another style the old spelling is of no use, so the words are taken over as the page
  // shows them and no number is fitted into the round brackets.
  const restyled = await changed(
    file,
    ({ content: [line] }) => {
      line.content![1].attrs!.cached = '(Hart)'
    },
    { citationStyle: 'mla' },
  )
  expect(restyled.xml).toContain('>(Hart)<')
  const { xml } = await changed(file, ({ content }) => {
    // The copies are made before the numbers below are raised, so they still say 1. Put in front,
    // they take the first place and push the old source and the old caption to 2.
    const [line, caption] = structuredClone(content)
    line.content![1].attrs = { ...line.content![1].attrs, tag: 'Adam21', cached: '[1]' }
    content[0].content![1].attrs!.cached = '[2]'
    content[1].content![1].attrs!.cached = '2'
    content.unshift(line, caption)
  })
  // The codes of fields are removed together with their text before the tags are. Otherwise "SEQ
  // Figure" would be left among the words. The result shows new items as the page has them, and
  // the old source in its own spelling with the new number, "( 2 )".
  const shown = xml.replace(/<w:instrText.*?<\/w:instrText>/g, '').replace(/<[^>]*>/g, '')
  expect(shown.trim()).toBe('Palms [1]Figure 1Palms ( 2 )Figure 2')

  const struck = await changed(wordFile(lines[1], p(words('Figure ') + number(2))), ({ content }) => {
    for (const node of content[0].content!)
      node.marks = [{ type: 'deletion', attrs: { author: 'A', date: '2026-01-01T00:00:00Z' } }]
    // A caption that is struck out no longer counts, so the one after it moves from 2 to 1. Its
    // field must be written with that number, and the old 2 may not be left anywhere.
    content[1].content![1].attrs!.cached = '1'
  })
  expect(struck.xml).toContain(number(1))
  expect(struck.xml).not.toContain(number(2))

  // The same case as it comes from a file: the deletion encloses a field in five runs, with its
  // code and its words in the elements for deleted text. The caption after it again has to become
  // 1.
  const gone =
    '<w:del w:id="1" w:author="A"><w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:delInstrText>SEQ Figure</w:delInstrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:delText>1</w:delText></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r></w:del>'
  const received = await changed(wordFile(p(gone), p(words('Figure ') + number(2))), ({ content }) => {
    content[1].content![1].attrs!.cached = '1'
  })
  // Deletions are removed with all that is in them and other tags alone. The blank in "<w:del "
  // keeps <w:delText> from being taken for the beginning of one.
  expect(received.xml.replace(/<w:del .*?<\/w:del>|<[^>]*>/g, '').trim()).toBe('Figure 1')
})

test('a citation looks like its words, and a new formula beside it keeps its own letters', async () => {
  const citation = `<w:fldSimple w:instr="CITATION Hart20">${words('[1]', '<w:b/>')}</w:fldSimple>`
  const letter = '<m:r><w:rPr><w:rFonts w:ascii="Cambria Math"/></w:rPr><m:t>x</m:t></m:r>'
  const omml = `<m:oMath xmlns:m="${OFFICE}/officeDocument/2006/math">${letter}</m:oMath>`
  const file = writeArchive([...partsOf(wordFile(p(words('Palms grow ') + citation))), HART])
  const { xml } = await changed(file, ({ content: [line] }) => {
    expect(line.content![1]).toMatchObject({ type: 'citation', marks: [{ type: 'bold' }] })
    // A formula is an image node that carries its own markup. Its letter has its own font in
    // there, which must be written as it is given and not replaced by the look of the words beside
    // it.
    line.content!.push({ type: 'image', attrs: { omml } })
  })
  expect(xml).toContain(citation)
  expect(xml).toContain(letter)
})

test('a word typed in front of a heading belongs to what the references to it show', async () => {
  const heading = `<w:bookmarkStart w:id="1" w:name="_Ref1"/>${words('Safety')}<w:bookmarkEnd w:id="1"/>`
  const { xml } = await changed(wordFile(p(heading), p(words('See there'))), ({ content: [line] }) => {
    // The new word is put in front of the bookmark, as typing at the very beginning of the line
    // does. Written in that order it would stand outside, and references would go on showing
    // "Safety" alone.
    line.content!.unshift({ type: 'text', text: 'Your ' })
  })
  const [, shown] = /<w:bookmarkStart [^>]*w:name="_Ref1"\/>(.*?)<w:bookmarkEnd/.exec(xml)!
  expect(shown.replace(/<[^>]*>/g, '')).toBe('Your Safety')
})

test('a caption whose label is typed over keeps its number, and what references show of it ends there', async () => {
  const number = `<w:fldSimple w:instr="SEQ Table \\* ARABIC">${words('1', '<w:i/>')}</w:fldSimple>`
  const label = `<w:bookmarkStart w:id="1" w:name="_Ref1"/>${words('Table ', '<w:i/>')}${number}<w:bookmarkEnd w:id="1"/>`
  const file = wordFile(p(label + words(': Rents', '<w:i/>')), p(words('See there')))
  const { xml } = await changed(file, doc => replace(doc, 'Table', 'الجدول'))
  const [, shown] = /<w:bookmarkStart [^>]*w:name="_Ref1"\/>(.*?)<w:bookmarkEnd/.exec(xml)!
  // The field has to be the same text as before, its number and its italics included. Only the
  // label before it is new, and the bookmark still ends before ": Rents".
  expect(shown).toContain(number)
  expect(shown.replace(/<[^>]*>/g, '')).toBe('الجدول 1')
})

test.each([
  ['Clause', 'Article', '<w:cols w:num="2"/></w:sectPr>'],
  ['Clause', 'بند', '<w:cols w:num="2"/><w:bidi/></w:sectPr>'],
])('columns whose %s became %s begin where their text does', async (before, after, section) => {
  // The settings of a section stand in its last paragraph, here the second clause. They apply to
  // both clauses, so the direction of the columns depends on the text of all the lines above.
  const end = p(words('Clause 2'), '<w:sectPr><w:cols w:num="2"/></w:sectPr>')
  const { xml } = await changed(wordFile(p(words('Clause 1')), end, p(words('Signed'))), ({ content }) => {
    // The defaults and the question mark skip lines without content and first nodes that are no
    // text. In the second row both clauses become Arabic, and the section then gets w:bidi, which
    // puts its first column on the right.
    for (const { content: [text] = [] } of content)
      if (text?.text) text.text = text.text.replace(before, after)
  })
  expect(xml).toContain(section)
})

test('bookmarks for references made here enclose what these show', async () => {
  const file = wordFile(CLAUSE, p(words('Payment')), p(words('See below.')))
  const mark = (name: string) => ({ type: 'bookmark', attrs: { name } })
  const reference = (target: string, show: string, cached: string) => ({
    type: 'crossRef',
    attrs: { target, show, cached },
  })
  const { xml } = await changed(file, ({ content }) => {
    // Placed while changes are tracked, which the heading is none of.
    const marks = [{ type: 'insertion', attrs: { author: 'Layla', date: '' } }]
    // The bookmark carries a tracked insertion though the heading behind it has none. If that mark
    // counted as text, the bookmark would end around nothing instead of enclosing "Payment".
    content[1].content!.unshift({ ...mark('_Ref1'), marks })
    const number = { type: 'seqField', attrs: { label: 'Table', format: 'decimal', cached: '1' } }
    const caption = [
      mark('_Ref2'),
      { type: 'text', text: 'Table ' },
      number,
      { type: 'text', text: ': Rents' },
    ]
    // The caption goes in at index 2, which moves "See below." to index 3. That is why the
    // references are added there.
    content.splice(2, 0, { type: 'paragraph', attrs: { caption: 'Table' }, content: caption })
    // Two references name _Ref2 but show different amounts of it, "Table 1" and the whole caption.
    // A bookmark in a file has one extent only, so these two need separate ones there.
    content[3].content!.push(
      reference('_Ref1', 'text', 'Payment'),
      reference('_Ref2', 'labelNumber', 'Table 1'),
      reference('_Ref2', 'text', 'Table 1: Rents'),
    )
  })
  // Finds the beginning of a bookmark by its name and reads on to the end with the same id, as
  // several may overlap. Applied to the name in each reference, it gives what Word would show
  // there.
  const wordsIn = (name: string) => {
    const [, id, rest] = new RegExp(`<w:bookmarkStart w:id="(\\d+)" w:name="${name}"/>(.*)`).exec(xml)!
    return rest.split(`<w:bookmarkEnd w:id="${id}"/>`)[0].replace(/<[^>]*>/g, '')
  }
  const codes = [...xml.matchAll(/REF (\w+)/g)].map(([, name]) => name)
  expect(codes.map(wordsIn)).toEqual(['Payment', 'Table 1', 'Table 1: Rents'])
})

test('a reference that will be read back as its words leaves the rest of the file as it was', async () => {
  const { xml } = await changed(wordFile(CLAUSE, p(words('Payment')), p(words('See '))), ({ content }) => {
    content[1].content!.unshift({ type: 'bookmark', attrs: { name: '_Ref1' } })
    // The reference shows "Paying" while the line it names says "Payment". The two do not agree,
    // and still the clause must be found unchanged, so this alone is no reason to write the file
    // anew.
    const attrs = { target: '_Ref1', show: 'text', cached: 'Paying' }
    content[2].content!.push({ type: 'crossRef', attrs })
  })
  expect(xml).toContain(CLAUSE)
})

test('a reference right before the heading that it names leaves the rest of the file as it was', async () => {
  const { xml } = await changed(wordFile(CLAUSE, p(words('See ')), p(words('Payment'))), ({ content }) => {
    content[2].content!.unshift({ type: 'bookmark', attrs: { name: '_Ref1' } })
    // The reference ends one line and its target begins the next, with no text between them. Their
    // marks must not run into each other, and the clause above shows that the file was still
    // changed in place.
    const attrs = { target: '_Ref1', show: 'text', cached: 'Payment' }
    content[1].content!.push({ type: 'crossRef', attrs })
  })
  expect(xml).toContain(CLAUSE)
})

test.each([
  ['without any line', words('No entries found.'), 'tableOfContents'],
  ['of other lines', `${words('Rent')}<w:r><w:tab/></w:r>${words('1')}`, 'paragraph'],
])('the first heading below contents %s leaves the rest of the file as it was', async (_name, line, type) => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
  const code = '<w:r><w:instrText> TOC \\o "1-3" \\h </w:instrText></w:r>'
  const contents = p(mark('begin') + code + mark('separate') + line + mark('end'))
  const { xml } = await changed(wordFile(contents, CLAUSE, p(words('Payment'))), ({ content }) => {
    // The same field is read in two ways. With only the notice that there are no entries it is a
    // block of contents; with a line that fits no heading it stays a paragraph whose words can be
    // edited.
    expect(content[0].type).toBe(type)
    Object.assign(content[2], { type: 'heading', attrs: { level: 1 } })
    // In the second row the line inside the field is changed as well, together with the new
    // heading. Both changes have to go into the file without the rest being written anew.
    if (type === 'paragraph') replace(content[0], 'Rent', 'Hire')
  })
  expect(xml).toContain(CLAUSE)
})

test('a file without headings gets its first one and contents, and keeps the rest', async () => {
  const toc = [{ level: 2, text: 'Payment', page: 1 }]
  const { xml } = await changed(
    wordFile(CLAUSE, p(words('Payment'))),
    ({ content }) => {
      Object.assign(content[1], { type: 'heading', attrs: { level: 2 } }) // it has a style for the first level alone
      content.unshift({ type: 'tableOfContents', attrs: { title: 'Contents' } })
    },
    {},
    undefined,
    toc,
  )
  expect(xml).toContain(CLAUSE)
})

test('a section break that was pasted into an item of a list leaves the rest of the file as it was', async () => {
  const { xml } = await changed(wordFile(CLAUSE, p(words('Payment'))), ({ content }) => {
    // A break between sections cannot stand inside a list in a file, so the item has to be divided
    // around it. The paragraph is cloned because the same node would otherwise occur twice in one
    // item.
    const item = {
      type: 'listItem',
      content: [content[1], { type: 'sectionBreak' }, structuredClone(content[1])],
    }
    content[1] = { type: 'bulletList', content: [item] }
  })
  expect(xml).toContain(CLAUSE)
})

test('a look that was accepted is no change any more, and words typed beside one that was not are none', async () => {
  const change = '<w:rPrChange w:id="1" w:author="Layla"><w:rPr/></w:rPrChange>'
  const file = wordFile(CLAUSE, p(words('Keep it', `<w:b/>${change}`)))
  const accepted = await changed(file, ({ content }) => {
    const [text] = content[1].content!
    // Accepting a change removes only its mark; the bold type itself stays. The pattern below
    // wants w:b to be the last setting, so no trace of the change may be left behind it.
    text.marks = text.marks!.filter(({ type }) => type !== 'formatChange')
  })
  expect(accepted.xml).toMatch(/<w:b\/><\/w:rPr><w:t[^>]*>Keep it/)
  const typed = await changed(file, ({ content }) => {
    // The new word is bold like its neighbour but has no mark of a change. The blank in the
    // pattern below makes it count opening tags only, and one is wanted: the change must not
    // spread to what was typed beside it.
    content[1].content!.push({ type: 'text', text: ' safe', marks: [{ type: 'bold' }] })
  })
  expect(typed.xml.match(/rPrChange /g)).toHaveLength(1)
})

test('the mark of an empty line that is tracked says once how it looks', async () => {
  const look = '<w:b/><w:bCs/><w:sz w:val="30"/><w:szCs w:val="30"/>'
  const trackBlock = JSON.stringify({ kind: 'ins', author: 'Mona', date: '2026-01-02T03:04:05Z' })
  const { xml } = await changed(
    wordFile(p('', `<w:rPr>${look}</w:rPr>`), p(words('Signed'))),
    ({ content }) => {
      content[0].attrs = { ...content[0].attrs, trackBlock }
    },
  )
  // Author, date and id are removed from the insertion so that only its place counts. It comes
  // first, followed by the look once: the line is empty, and its look is known both from the file
  // and from the document.
  expect(xml.replace(/<w:ins [^>]*>/, '<w:ins/>')).toContain(`<w:rPr><w:ins/>${look}</w:rPr>`)
})

test('a cover that is put into an opened file has prompts there, which can be written over', async () => {
  const lines = ['Title', 'Prepared by: name'].map(line =>
    asPrompt({ type: 'paragraph', content: [{ type: 'text', text: line }] }),
  )
  const { xml, bytes } = await changed(
    wordFile(p(words('Signed'))),
    ({ content }) => void content.unshift(...lines),
  )
  // Finds the words of fields that are still waiting to be filled, which is what w:showingPlcHdr
  // says. In "Prepared by: name" only "name" is such a place, and what stands before it is
  // ordinary text.
  const waiting = (text: string) =>
    text.match(/(?<=<w:showingPlcHdr\/>.*?<w:t [^>]*>)[^<]+(?=<\/w:t><\/w:r><\/w:sdtContent>)/g)
  expect(waiting(xml)).toEqual(['Title', 'name'])
  const { content } = await readDocx(bytes)
  // On reading, the prompt is the whole line, label included, and not just the part to be filled.
  // This is what tells later that the line still says what it said at first.
  expect(content.content.flatMap(({ attrs }) => attrs?.prompt ?? [])).toEqual(['Title', 'Prepared by: name'])
  // Once "name" is written over, that field is no longer waiting, while the title above it still
  // is. Each place is thus filled for itself.
  const again = await changed(bytes, doc => replace(doc, 'name', 'Amira'))
  expect(again.xml).toContain('Amira')
  expect(waiting(again.xml)).toEqual(['Title'])
})

// Line heights count in 240ths, so 2 becomes 480. Distances come in pixels of 15 twentieths of a
// point: 96 × 15 = 1440 and 24 × 15 = 360. Settings in characters, such as w:leftChars, have to
// go, since they would win over the new distance, and so does w:hanging, which excludes
// w:firstLine. What was not set here, such as w:after, stays.
test.each([
  ['<w:spacing w:after="77"/>', { lineHeight: 2 }, 'w:after="77" w:line="480" w:lineRule="auto"'],
  ['<w:spacing w:line="200" w:lineRule="atLeast"/>', { lineHeight: 2 }, 'w:line="480" w:lineRule="auto"'],
  ['<w:spacing w:line="700" w:lineRule="exact"/>', { lineHeight: 2 }, 'w:line="480" w:lineRule="auto"'],
  ['<w:ind w:left="720" w:leftChars="300"/>', { indent: 96 }, 'w:start="1440"'],
  [
    '<w:ind w:left="720" w:hanging="360" w:hangingChars="150"/>',
    { textIndent: 24 },
    'w:left="720" w:firstLine="360"',
  ],
])('distances of a paragraph with %s hold as they are set here', async (settings, attrs, wanted) => {
  const { xml } = await changed(wordFile(p(words('Signed'), settings)), ({ content: [line] }) => {
    line.attrs = { ...line.attrs, ...attrs }
  })
  // The distances must be the first thing in w:pPr and are compared as a whole. A leftover of the
  // old setting would be noticed, not only a missing new one.
  const [, distances] = /<w:pPr><w:(?:spacing|ind) ([^>]*)\/>/.exec(xml)!
  expect(distances).toBe(wanted)
})
