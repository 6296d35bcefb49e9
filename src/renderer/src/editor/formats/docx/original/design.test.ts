// Another program's file, in which its pages or its looks is changed: all else is to be as it was.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { designOf } from '../../../design'
import { DEFAULT_LAYOUT } from '../../../pageLayout/model'
import { cleanCarriedPages, ownTexts } from '../../../pageLayout/model/carried'
import { textsOfPart } from '../../../pageLayout/model/partWords'
import type { DocumentJson } from '../../../schema'
import {
  ABOUT,
  asItIs,
  CLAUSE,
  changed,
  NAMES,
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
import { savedDocx } from '.'

/**
 * Puts another header into a file. The other parts are copied as bytes, because reading a picture
 * as text and writing it again would spoil it. A file that has no word/header.xml gets none, since
 * only the names already in the archive are gone through.
 */
const withHeader = (file: Uint8Array, header: string) => {
  const archive = openArchive(file)
  return writeArchive(
    archive.names.map(name => ({
      name,
      content: name === 'word/header.xml' ? header : new Uint8Array(archive.bytes(name)!),
    })),
  )
}

test('what the file says of its length follows the text', async () => {
  const aboutAfter = async (change: (doc: DocumentJson) => unknown) =>
    openArchive((await changed(wordFile(p(words('Rent is due'))), change)).bytes).text('docProps/app.xml')
  // Saving without a change has to leave the properties part with the very text it had.
  expect(await aboutAfter(asItIs)).toContain(ABOUT)
  // The sentence grows from three words to five, yet the part is to say 8: the figure in the file
  // is not a plain count of this text.
  const about = await aboutAfter(doc => replace(doc, 'due', 'due at once'))
  expect(about).toContain('<ap:Template>Lease</ap:Template><ap:Words>8</ap:Words></ap:Properties>')
})

test('a section ends where it did when its last paragraph is deleted, and a new one is there', async () => {
  // Word keeps the settings of a section in the last paragraph of that section, so deleting the
  // paragraph would take the section with it unless they are moved.
  const section = '<w:sectPr><w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/></w:sectPr>'
  const file = wordFile(CLAUSE, p(words('Across'), section), p(words('Upright')))
  // Saves the changed document, reads it again and gives the types of its outermost nodes, so a
  // section counts only if it survived in the file.
  const typesOf = async (change: (doc: DocumentJson) => unknown) =>
    (await readDocx((await changed(file, change)).bytes)).content.content.map(({ type }) => type)
  // The document reads as clause, "Across", break, "Upright". Taking out index 1 removes "Across"
  // but not its break, which then has to end the section at the clause.
  expect(await typesOf(({ content }) => content.splice(1, 1))).toEqual([
    'paragraph',
    'sectionBreak',
    'paragraph',
  ])
  // Index 2 is the break behind "Across". Its copy goes in at index 1, right after the clause, so
  // that the text has two breaks and three sections.
  const another = await typesOf(({ content }) => content.splice(1, 0, { ...content[2] }))
  expect(another.filter(type => type === 'sectionBreak')).toHaveLength(2)
})

test('sections that are moved or copied with their text keep their paper, their page numbers and their header', async () => {
  const end = (more: string) => `<w:sectPr>${more}</w:sectPr>`
  const file = wordFile(
    p(
      words('Preface'),
      end('<w:headerReference w:type="default" r:id="rIdHeader"/><w:pgNumType w:fmt="lowerRoman"/>'),
    ),
    ...['One', 'a first line', 'a second line', 'a third line'].map(text => p(words(text))),
    p(words('Two'), end('<w:pgNumType w:start="1"/>')),
    p(words('Wide'), end('<w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/>')),
    p(words('Two goes on')),
  )
  const sectionsAfter = async (change: (doc: DocumentJson) => unknown) => {
    const { xml } = await changed(file, change)
    // Reduces a section's settings to those of the four telling words that it contains. One with
    // none of them gives an empty text, as the last section does.
    return [...xml.matchAll(/<w:sectPr.*?<\/w:sectPr>/g)].map(([section]) =>
      ['rIdHeader', 'lowerRoman', 'w:start="1"', 'landscape'].filter(word => section.includes(word)).join(),
    )
  }
  const own = ['rIdHeader,lowerRoman', 'w:start="1"', 'landscape', '']
  expect(await sectionsAfter(asItIs)).toEqual(own)
  // The inner splice runs first and cuts out everything from "Two" on; the outer one puts it back
  // right behind the first break. "One" and its lines thereby end up in the last section, and the
  // order of the four sections stays the same.
  expect(await sectionsAfter(({ content }) => content.splice(2, 0, ...content.splice(6)))).toEqual(own)
  // The copy of "Two" follows "Two goes on", so both now belong to a section that ends with the
  // copied break. That makes six sections: the first three as before, then the two copied ones and
  // the last.
  const copied = await sectionsAfter(({ content }) => content.push(...content.slice(6)))
  expect(copied).toEqual([...own.slice(0, 3), 'w:start="1"', 'landscape', ''])
})

test('pages keep their header when the first section goes, which alone names it', async () => {
  // A section without a reference of its own takes the header of the section before it. Here the
  // second and later ones rely on the first for that.
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const file = wordFile(p(words('Cover'), section), p(words('Chapter'), '<w:sectPr/>'), CLAUSE)
  // Removes "Cover" and its break. The section of "Chapter" becomes the first and has nothing
  // before it to inherit from, so the reference has to move there.
  const { bytes, xml } = await changed(file, ({ content }) => content.splice(0, 2))
  // One reference is enough, as the sections behind it inherit it; a second would mean that it was
  // copied into them needlessly.
  expect(xml.match(/<w:headerReference /g)).toHaveLength(1)
  // The settings of a paragraph come before its words, so a reference that belongs to the section
  // ending with "Chapter" is found ahead of that word.
  expect(xml).toMatch(/r:id="rIdHeader".*Chapter/)
  expect(openArchive(bytes).has('word/header.xml')).toBe(true)
})

test('a large picture of a letterhead is kept once', async () => {
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const file = wordFile(p(words('Dear Layla'), section), CLAUSE)
  const { parts, original } = (await readDocx(file)).carried!
  expect(parts.length).toBeGreaterThan(original!.length)
  // The change is in the body, which has to be written, while the picture belongs to the header
  // and must come out byte for byte.
  const { bytes } = await changed(file, doc => replace(doc, 'Layla', 'Amira'))
  expect(openArchive(bytes).bytes('word/plan.png')).toEqual(PICTURE)
})

test('a header that is a picture alone can be taken away, and one that shows the title has it in the file', async () => {
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const file = wordFile(p(words('Dear Layla'), section), CLAUSE)
  // A header that is only a picture has no text anyway, so an empty text can't mean that it should
  // go: the reference stays.
  expect((await changed(file, asItIs, { header: '' })).xml).toContain('rIdHeader')
  // Taking it away has to be said expressly, by naming the band.
  expect((await changed(file, asItIs, { removedBands: ['header'] })).xml).not.toContain('rIdHeader')
  const { carried, content, layout } = await readDocx(file)
  // Later entries win: what the file says goes over the standard layout, and the header with the
  // title over both.
  const titled = { ...DEFAULT_LAYOUT, ...layout, header: '{title}' }
  const { bytes } = await savedDocx({ doc: content, layout: titled, title: 'Lease', toc: [], carried })
  expect(openArchive(bytes).text('docProps/core.xml')).toContain('<dc:title>Lease</dc:title>')
})

test('other margins and another header are written into the file, beside all else of it', async () => {
  // Neither of these settings mentions a tab stop, so the position looked for below has to come
  // from the text of the file.
  const layout = { marginTop: 200, header: 'Harwell Ltd' }
  const { bytes, xml } = await changed(wordFile(CLAUSE, TABLE, p(words('Signed'))), asItIs, layout)
  expect(xml).toContain('w:pos="6400"')
  // Reading the saved file must give the same number again, so the margin may not drift when it is
  // turned into the file's units and back.
  expect((await readDocx(bytes)).layout).toMatchObject(layout)
})

test('a file that says nothing of its pages gets other margins and a header, beside all else of it', async () => {
  // The sections are cut out of the text of the parts. The picture can't go through text, so its
  // bytes are put in from the constant.
  const archive = openArchive(wordFile(CLAUSE, p(words('Signed'))))
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: /png$/.test(name) ? PICTURE : archive.text(name)!.replace(/<w:sectPr>.*<\/w:sectPr>/, ''),
    })),
  )
  // With nothing changed, the missing section settings are not supplied either.
  expect((await changed(file, asItIs)).xml).not.toContain('sectPr')
  const layout = { marginTop: 200, header: 'Harwell Ltd' }
  // The break divides the clause from "Signed", so margins and header have to find their place in
  // a file that had no section settings at all, and now needs two sections.
  const { bytes, xml } = await changed(
    file,
    ({ content }) => content.splice(1, 0, { type: 'sectionBreak' }),
    layout,
  )
  expect(xml).toContain('w:pos="6400"')
  expect((await readDocx(bytes)).layout).toMatchObject(layout)
})

test('another name in a letterhead changes nothing else of it', async () => {
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const archive = openArchive(wordFile(p(words('Rent'), section), CLAUSE))
  // Some of the texts begin or end with a space, which is lost on reading unless the run says that
  // it is to be preserved.
  const run = (text: string, look = '') => `<w:r>${look}<w:t xml:space="preserve">${text}</w:t></w:r>`
  const small = '<w:rPr><w:sz w:val="18"/></w:rPr>'
  const line = (name: string, rest: string) => p(run('The Mayor, ') + run(name, small) + run(rest, small))
  // The name is split over two runs of the same look, "Yousef Kha" and "tib (acting)", as Word
  // often leaves it. A change by whole runs would lose either the split or the look.
  const header = (name: string, rest: string) =>
    `<w:hdr ${NAMES}>${p(run('Town of Oliveton', '<w:rPr><w:b/></w:rPr>'))}${line(name, rest)}</w:hdr>`
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content:
        name === 'word/header.xml'
          ? header('Yousef Kha', 'tib (acting)')
          : new Uint8Array(archive.bytes(name)!),
    })),
  )
  // The two paragraphs are joined here by a space, while reading gives a line break between them.
  // The words must still be matched to their own paragraphs.
  const now = { header: 'Town of Oliveton The Mayor, Salma Nabulsi (acting)' }
  const { bytes, xml } = await changed(file, asItIs, now)
  expect(xml).toContain('r:id="rIdHeader"')
  // The whole new name goes into the run where the old one began, and the next run keeps only what
  // has not changed, " (acting)". The bold first line and the size of the letters stay.
  expect(openArchive(bytes).text('word/header.xml')).toContain(header('Salma Nabulsi', ' (acting)'))
  const { layout } = await readDocx(bytes)
  expect(layout.header).toBe('Town of Oliveton\nThe Mayor, Salma Nabulsi (acting)')
})

test('another telephone number in the letterhead of the first page is written there alone', async () => {
  // The first page has a header of its own only where titlePg is set; without it the reference of
  // type "first" has no effect.
  const section =
    '<w:sectPr><w:headerReference w:type="first" r:id="rIdHeader"/><w:titlePg/><w:cols w:num="1"/></w:sectPr>'
  const header = `<w:hdr ${NAMES}>${PLAN}${p(`${words('Oliveton')}<w:r><w:tab/></w:r>${words('Tel. 5 1')}`)}</w:hdr>`
  const file = withHeader(wordFile(p(words('Rent'), section), CLAUSE), header)
  const pages = cleanCarriedPages((await readDocx(file)).carried)!
  const part = 'word/header.xml'
  // The tab divides the line into two texts, which can be changed one without the other; the
  // picture gives none.
  expect(ownTexts(pages, 'header', part)).toEqual(['Oliveton', 'Tel. 5 1'])
  // The id is made from the telephone number alone, though it is the second text of the header, so
  // it must not depend on the place among the others.
  const [{ id }] = textsOfPart([], part, ['Tel. 5 1'])
  const partWords = [{ id, now: 'Tel. 7 2' }]
  // Once with the usual header left alone and once with a new one, which must not get into the
  // part of the first page.
  for (const usual of [{}, { header: 'Page two', newBands: ['header'] }]) {
    const { bytes, xml } = await changed(file, asItIs, { ...usual, partWords })
    expect(xml).toContain('w:type="first" r:id="rIdHeader"')
    expect(openArchive(bytes).text(part)).toContain(header.replace('5 1', '7 2'))
  }
})

test('a word for the picture that is all of the letterhead of the first page comes under it, and on no other page', async () => {
  const section = '<w:sectPr><w:headerReference w:type="first" r:id="rIdHeader"/><w:titlePg/></w:sectPr>'
  const file = withHeader(wordFile(p(words('Rent'), section), CLAUSE), `<w:hdr ${NAMES}>${PLAN}</w:hdr>`)
  const part = 'word/header.xml'
  // A header without words still gives one empty text, so that there is something to write into.
  expect(ownTexts(cleanCarriedPages((await readDocx(file)).carried)!, 'header', part)).toEqual([''])
  const partWords = textsOfPart([], part, ['']).map(({ id }) => ({ id, now: 'Urgent' }))
  const { bytes } = await changed(file, asItIs, { partWords })
  const header = openArchive(bytes).text(part)!
  // The drawing is still there and the new word comes after it; the flag lets the match run across
  // line breaks.
  expect(header).toMatch(/<w:drawing.*>Urgent</s)
})

test('what a first page alone says of telephones and addresses can be corrected around signs, links and bookmarks', async () => {
  const section = '<w:sectPr><w:headerReference w:type="first" r:id="rIdHeader"/><w:titlePg/></w:sectPr>'
  const run = (inner: string) => `<w:r>${inner}</w:r>`
  const edge = (type: string) => run(`<w:fldChar w:fldCharType="${type}"/>`)
  const link = run('<w:instrText> HYPERLINK "mailto:info@x.example" </w:instrText>')
  const sign = run('<w:sym w:font="Wingdings" w:char="F028"/>')
  // Four lines whose words are not one plain run: a symbol before the number, a link made as a
  // field with its address in an instruction, a hyphen and a line break as elements between texts,
  // and a bookmark within the number.
  const lines = [
    p(`${sign}${words(' 022 334455')}`),
    p(
      `${words('E-mail: ')}${edge('begin')}${link}${edge('separate')}${words('info@x.example')}${edge('end')}`,
    ),
    p(run('<w:t>Fax 022</w:t><w:noBreakHyphen/><w:t>11</w:t><w:cr/><w:t>Ramallah</w:t>')),
    p(`${words('Tel')}<w:bookmarkStart w:id="7" w:name="here"/><w:bookmarkEnd w:id="7"/>${words(' 5 1')}`),
  ]
  const header = `<w:hdr ${NAMES}>${lines.join('')}</w:hdr>`
  const file = withHeader(wordFile(p(words('Rent'), section), CLAUSE), header)
  const part = 'word/header.xml'
  const textsIn = async (bytes: Uint8Array) =>
    ownTexts(cleanCarriedPages((await readDocx(bytes)).carried)!, 'header', part)!
  const texts = await textsIn(file)
  // U+2011 is the character that a noBreakHyphen element is read as. A text in which none of the
  // four is found comes back unchanged.
  const corrected = (text: string) =>
    text.replace('334455', '99').replace('info', 'post').replace('\u201111', '\u201122').replace('5 1', '6 3')
  const partWords = textsOfPart([], part, texts).map(({ id, was }) => ({ id, now: corrected(was) }))
  const { bytes } = await changed(file, asItIs, { partWords })
  // Joined by spaces, since the words and their order matter here and not into how many texts they
  // are divided.
  expect((await textsIn(bytes)).join(' ')).toBe(corrected(texts.join(' ')))
  expect(openArchive(bytes).text(part)).toContain('<w:sym ')
})

test('a translated header keeps the letters and the tab stops of the one in the file', async () => {
  const small = (content: string) => `<w:r><w:rPr><w:sz w:val="18"/></w:rPr>${content}</w:r>`
  const settings = '<w:pStyle w:val="Clause"/><w:tabs><w:tab w:val="right" w:pos="4444"/></w:tabs>'
  // The middle text is empty: the two tabs still stand there, and set "Harwell" to the left and
  // "Policy" to the right.
  const texts = ['Harwell', '', 'Policy'].map(text => small(`<w:t>${text}</w:t>`))
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const header = `<w:hdr ${NAMES}>${p(texts.join(small('<w:tab/>')), settings)}</w:hdr>`
  const file = withHeader(wordFile(p(words('Rent'), section), p(words('Signed'))), header)
  // Only the changed text is written, and runs as its own letters do.
  const one = await changed(file, asItIs, { headerRight: 'السياسة' })
  // Word takes the size of right-to-left letters from szCs and not from sz, so the 18 has to be
  // said twice, beside the mark that the run goes from the right.
  const rtl = small('<w:t xml:space="preserve">السياسة</w:t>').replace(
    '</w:rPr>',
    '<w:szCs w:val="18"/><w:rtl/></w:rPr>',
  )
  // Apart from that one run the header is to be the same to the letter, with its paragraph style
  // and its tab stop.
  expect(openArchive(one.bytes).text('word/header.xml')).toContain(header.replace(texts[2], rtl))
  expect((await readDocx(one.bytes)).layout).toMatchObject({ headerLeft: 'Harwell', headerRight: 'السياسة' })
  // Now the middle gets words too, where the file has only an empty run.
  const more = { headerLeft: 'هارويل', header: 'مسودة', headerRight: 'السياسة' }
  const { bytes } = await changed(file, asItIs, more)
  const now = openArchive(bytes).text('word/header.xml')!
  // As many sizes as runs: those written anew have the small letters as well, and not the size of
  // the style.
  expect(now.match(/<w:sz w:val="18"\/>/g)!.length).toBe(now.match(/<w:r>/g)!.length)
  expect((await readDocx(bytes)).layout).toMatchObject(more)
})

test('a watermark, a page colour and a new section are written into the file, and go again', async () => {
  const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdHeader"/></w:sectPr>'
  const watermark = { kind: 'text', text: 'DRAFT', font: 'Arial', size: 0, color: '#C0C0C0' }
  // Puts a break behind the clause, which divides the first section of the file in two.
  const divide = ({ content }: DocumentJson) => content.splice(1, 0, { type: 'sectionBreak' })
  const file = wordFile(CLAUSE, TABLE, p(words('Signed'), section), p(words('Annex')))
  const marked = await changed(file, divide, { watermark, pageColor: '#FFF8E1' })
  expect(marked.xml).toContain('w:val="Clause"')
  // The file had a single reference; after the division there are two, so that the header is named
  // on both sides of the new break.
  expect(marked.xml.match(/r:id="rIdHeader"/g)).toHaveLength(2)
  const { content, layout } = await readDocx(marked.bytes)
  expect(content.content.filter(({ type }) => type === 'sectionBreak')).toHaveLength(2)
  expect(layout).toMatchObject({ watermark: { text: 'DRAFT' }, pageColor: '#FFF8E1' })
  // Starts from the file that was just saved, not from the first one: what the program itself
  // wrote has to be found and removed again.
  const plain = await changed(marked.bytes, asItIs, { watermark: null, pageColor: '' })
  expect((await readDocx(plain.bytes)).layout.watermark ?? null).toBeNull()
})

test('what is added after each opening gets names and numbers of its own', async () => {
  // The second round opens what the first one saved. Numbers that began anew with each opening
  // would then meet those already in the file.
  let file = wordFile(CLAUSE)
  for (const word of ['one', 'two']) {
    const { content, comments = [], ...parsed } = await readDocx(file)
    const thread = { id: word, author: 'Layla', text: word, createdAt: 1, resolved: false, replies: [] }
    const marks = [
      { type: 'link', attrs: { href: `https://${word}.example` } },
      { type: 'comment', attrs: { id: word } },
    ]
    content.content.push({ type: 'paragraph', content: [{ type: 'text', text: word, marks }] })
    const layout = { ...DEFAULT_LAYOUT, ...parsed.layout }
    // The threads that were read go in again beside the new one; with the new one alone the list
    // would lack the comment from the round before.
    const input = { ...parsed, doc: content, layout, comments: [...comments, thread], title: '', toc: [] }
    file = (await savedDocx(input)).bytes
  }
  const archive = openArchive(file)
  const idsIn = (part: string, name: RegExp) => [...archive.text(part)!.matchAll(name)].map(([, id]) => id)
  const links = idsIn('word/_rels/document.xml.rels', / Id="([^"]*)"/g)
  // A set drops repeated values, so equal sizes mean that no relationship id is used twice.
  expect(new Set(links).size).toBe(links.length)
  // Two different numbers also show that the first comment is still there after the second saving.
  expect(new Set(idsIn('word/comments.xml', /<w:comment w:id="(\d+)"/g)).size).toBe(2)
})

test('another size of text goes into the styles; what had one of its own keeps it', async () => {
  // Sizes in the file are in half points: 40 is the 20pt that is looked for at the end.
  const large = p(words('Large', '<w:sz w:val="40"/>'))
  const file = wordFile(CLAUSE, p(words('Plain')), large)
  const { bytes, xml } = await changed(file, asItIs, { bodySize: 15, fileLooks: [] })
  // The paragraph keeps its own style, so the new size has come in without the text being written
  // in the program's own form.
  expect(xml).toContain('w:val="Clause"')
  const { content, layout } = await readDocx(bytes)
  expect(layout.bodySize).toBe(15)
  expect(JSON.stringify(content)).toContain('"fontSize":"20pt"')
})

test('another style set puts its lines under headings, and no space into the cells of a table', async () => {
  // In a replacement $& stands for what was found, so the style is put in right behind the opening
  // tag.
  const table = TABLE.replace('<w:tblPr>', '$&<w:tblStyle w:val="Close"/>')
  const archive = openArchive(wordFile(p(words('Rent'), '<w:pStyle w:val="Heading1"/>'), table, CLAUSE))
  // This table style sets the space after paragraphs to zero, which a new style set for the text
  // could otherwise override.
  const close =
    '<w:style w:type="table" w:styleId="Close"><w:name w:val="Close"/><w:pPr><w:spacing w:after="0"/></w:pPr></w:style>'
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: /png$/.test(name) ? PICTURE : archive.text(name)!.replace('</w:styles>', `${close}$&`),
    })),
  )
  const { bytes, xml } = await changed(file, asItIs, { styleSet: 'elegant', customStyleSet: null })
  expect(openArchive(bytes).text('word/styles.xml')).toMatch(/heading 1.*<w:pBdr><w:bottom /)
  // The line belongs to the style of the heading and is not repeated at the paragraphs.
  expect(xml).not.toContain('<w:pBdr>')
  // The zero is written within the cells themselves, so it holds whatever the new styles say of
  // the space after a paragraph.
  expect(xml.match(/<w:tc>.*?<w:spacing w:after="0"/g)).toHaveLength(2)
})

test('a heading of a level that the file has no style for looks like one, here and in the file', async () => {
  const file = wordFile(p(words('Rent')), p(words('Signed')))
  const { layout } = await readDocx(file)
  // Index 1 is level 2. The look that is given here for a missing style must be the one that is
  // written later: 12 points are the 24 half points below.
  expect(layout.customStyleSet?.headings[1]).toMatchObject({ size: 12, bold: true })
  const { bytes } = await changed(file, ({ content }) => {
    content[0] = { ...content[0], type: 'heading', attrs: { level: 2 } }
  })
  const styles = openArchive(bytes).text('word/styles.xml')!
  expect(styles).toMatch(/<w:name w:val="heading 2"\/>.*<w:b\/>.*<w:sz w:val="24"\/>/)
})

test('a file whose styles forbid hyphens has none, until they are switched on here', async () => {
  // The settings switch hyphens on while the standard paragraph forbids them. The paragraph has
  // the last word, so the file counts as having none.
  const [kind, styles] = ['settings', '<w:pPrDefault><w:pPr><w:suppressAutoHyphens/></w:pPr></w:pPrDefault>']
  const plain = openArchive(withPart(wordFile(CLAUSE), kind, '<w:autoHyphenation w:val="true"/>'))
  const file = writeArchive(
    plain.names.map(name => ({
      name,
      content: /png$/.test(name)
        ? PICTURE
        : plain.text(name)!.replace(/<w:styles[^>]*>/, `$&<w:docDefaults>${styles}</w:docDefaults>`),
    })),
  )
  const modeOf = async (bytes: Uint8Array) => (await readDocx(bytes)).layout.hyphenation?.mode ?? 'none'
  expect(await modeOf(file)).toBe('none')
  // Changing a word must not turn the setting of the file into real hyphens.
  expect(await modeOf((await changed(file, doc => replace(doc, 'Rent', 'Hire'))).bytes)).toBe('none')
  const hyphenation = { mode: 'auto', zone: 18, limit: 0, caps: true }
  // Switching them on must also get past what the standard paragraph says, or reading would give
  // "none" again.
  expect(await modeOf((await changed(file, asItIs, { hyphenation })).bytes)).toBe('auto')
})

test('headings of an Arabic text that are aligned anew say beside it which way they run, as some programs need it', async () => {
  // The direction is given to Normal alone, and the heading inherits it. This is what makes it
  // necessary to say it again in the heading's own style.
  const styles = (xml: string) =>
    xml
      .replace('<w:name w:val="Normal"/>', '$&<w:pPr><w:bidi/></w:pPr>')
      .replace('<w:name w:val="heading 1"/>', '$&<w:basedOn w:val="Normal"/>')
  const archive = openArchive(wordFile(p(words('الفصل', '<w:rtl/>'), '<w:pStyle w:val="Heading1"/>')))
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: /png$/.test(name)
        ? PICTURE
        : name.endsWith('styles.xml')
          ? styles(archive.text(name)!)
          : archive.text(name)!,
    })),
  )
  const namedStyles = [{ id: 'h1', name: 'Heading 1', align: 'right' as const }]
  const { bytes } = await changed(file, asItIs, { namedStyles })
  // In a paragraph that runs from the right, Word takes "left" as the side where lines begin, so
  // the wanted right alignment is written as "left". The lookaheads keep the match from running on
  // into the next style.
  expect(openArchive(bytes).text('word/styles.xml')).toMatch(
    /heading 1(?:(?!<\/w:style>).)*<w:bidi\/>(?:(?!<\/w:style>).)*<w:jc w:val="left"\/>/,
  )
})

test('headings stand as far apart as their style says, and one that begins no page says so', async () => {
  // With the rule "auto" 240 is a single line, so 360 makes the 1.5 expected below.
  const settings = '<w:pageBreakBefore/><w:spacing w:line="360" w:lineRule="auto"/>'
  const archive = openArchive(wordFile(p(words('One'), '<w:pStyle w:val="Heading1"/>'), CLAUSE))
  const withSettings = (name: string) =>
    archive.text(name)!.replace('<w:name w:val="heading 1"/>', `$&<w:pPr>${settings}</w:pPr>`)
  const file = writeArchive(
    archive.names.map(name => ({ name, content: /png$/.test(name) ? PICTURE : withSettings(name) })),
  )
  const { layout } = await readDocx(file)
  expect(designOf(layout).set.headings[0].lineSpacing).toBe(1.5)
  const two = { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Two' }] }
  const { bytes, xml } = await changed(file, ({ content }) => content.push(two))
  // The new heading begins no page, but its style would make it do so; only an explicit zero in
  // the paragraph prevents that.
  expect(xml).toContain('<w:pStyle w:val="Heading1"/><w:pageBreakBefore w:val="0"/>')
  const { content } = await readDocx(bytes)
  // The first heading has its page break from the style alone, and reading must still show it; the
  // added one must read as having none.
  const begun = content.content.map(({ attrs }) => attrs?.pageBreakBefore ?? false)
  expect([begun[0], begun.at(-1)]).toEqual([true, false])
})

test('it says that its pages have Arabic digits as long as they do, beside how far it follows older programs', async () => {
  const compat =
    '<w:compat><w:spaceForUL/><w:compatSetting w:name="compatibilityMode" w:val="14"/></w:compat>'
  const given = withPart(wordFile(CLAUSE), 'settings', `<w:zoom w:percent="90"/>${compat}<w:rsids/>`)
  const numbered = async (file: Uint8Array, pageNumberFormat: string) => {
    const { bytes } = await changed(file, asItIs, { pageNumbers: true, pageNumberFormat })
    const settings = openArchive(bytes).text('word/settings.xml')!
    // The order of elements in the settings is fixed, so whatever is added has to leave zoom, the
    // old compatibility entries and rsids in their sequence, with nothing between compat and
    // rsids.
    expect(settings).toMatch(/<w:zoom .*<w:spaceForUL\/>.*w:val="14".*<\/w:compat><w:rsids\/>/)
    return { bytes, format: (await readDocx(bytes)).layout.pageNumberFormat ?? 'decimal' }
  }
  const arabic = await numbered(given, 'arabic')
  // Goes on from the file with Arabic digits, so that the mark for them has to be taken out again
  // and not merely left unwritten.
  const latin = await numbered(arabic.bytes, 'decimal')
  expect([arabic.format, latin.format]).toEqual(['arabic', 'decimal'])
})

test('a contract in two scripts has the same fonts once a few lines more make most of it Arabic', async () => {
  // The file names one font for Latin letters and another for Arabic ones. Which of them counts as
  // the font of the text must not change with the share of the scripts.
  const fonts = '<w:rPrDefault><w:rPr><w:rFonts w:ascii="Carlito" w:cs="Amiri"/></w:rPr></w:rPrDefault>'
  const arabic = p(words('الثمن', '<w:rtl/>'), '<w:bidi/>')
  const archive = openArchive(wordFile(CLAUSE, p(words('Price')), arabic))
  const withFonts = (name: string) =>
    archive.text(name)!.replace(/<w:styles[^>]*>/, `$&<w:docDefaults>${fonts}</w:docDefaults>`)
  const file = writeArchive(
    archive.names.map(name => ({ name, content: /png$/.test(name) ? PICTURE : withFonts(name) })),
  )
  const line = { type: 'paragraph', attrs: { dir: 'rtl' }, content: [{ type: 'text', text: 'عقد' }] }
  // Adds three Arabic lines at the top. At first one paragraph of three is Arabic, after this four
  // of six, and after the second time seven of nine.
  const withCover = (given: Uint8Array, layout = {}) =>
    changed(given, ({ content }) => content.unshift(line, line, line), layout)
  const first = await withCover(file)
  const second = await withCover(first.bytes, { pageNumbers: true, pageNumberFormat: 'arabic' })
  const bodies = [file, first.bytes, second.bytes].map(async bytes => {
    const { layout } = await readDocx(bytes)
    return designOf(layout).fonts.body
  })
  expect(await Promise.all(bodies)).toEqual(['Carlito', 'Carlito', 'Carlito'])
})
