// Headers, footers and page setup of another program's file: opened, worked on, and written again.
import { expect, test } from 'vitest'
import {
  openArchive,
  PACKAGE_ROOT,
  PackageWriter,
  parseXml,
  readRelationships,
  writeArchive,
} from '../../../office'
import { reworded } from '../../pageLayout/draw/rewordedBand'
import { DEFAULT_LAYOUT, type DocLayout } from '../../pageLayout/model'
import { cleanCarriedPages } from '../../pageLayout/model/carried'
import { Letterhead } from '../../pageLayout/model/letterhead'
import { headsIn } from '../../pageLayout/model/runningHeads'
import type { NodeJson } from '../../schema/json'
import { lostIn } from '../losses'
import { odtBytes } from '../odt'
import { LOST_IN_ODT } from '../odt/losses'
import type { ParsedDocument } from '../records'
import { escapeRtf, rtfBytes } from '../rtf'
import { PICTURE } from '../testing/everything'
import { LOST_IN_WORD } from './losses'
import { savedDocx } from './original'
import { readDocx } from './read'
import { LIMITS } from './read/limits'
import { docxBytes } from './write'

const NAMES = [
  'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"',
  'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:a="a" xmlns:wp="wp"',
].join(' ')
/**
 * 952500 EMU at 9525 to a pixel make a picture of 100 × 100 px. `rId1` has to be the id under
 * which the header's own part relates to the logo, so that must stay the first relationship
 * written for header1.xml.
 */
const LOGO = `<w:r><w:drawing><wp:inline><wp:extent cx="952500" cy="952500"/><a:blip r:embed="rId1"/></wp:inline></w:drawing></w:r>`
/**
 * The "1" is the result the field showed last, whatever its code is; it is where the ones in "Page
 * 1 of 1" come from. The code goes into an attribute, so a caller with quotes in it has to escape
 * them first.
 */
const field = (name: string) => `<w:fldSimple w:instr=" ${name} "><w:r><w:t>1</w:t></w:r></w:fldSimple>`
/**
 * A section's `sectPr` can be passed as `properties` too: inside a paragraph it closes the section
 * that ends with this paragraph.
 */
const p = (content: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`
/**
 * Without `xml:space` the blanks at the ends of "Page " and " of " could be dropped, and the
 * numbers would stick to the words. The text is not escaped, so it must hold no markup characters.
 */
const words = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
const reference = (kind: string, type: string, id: string) =>
  `<w:${kind}Reference w:type="${type}" r:id="${id}"/>`

/** Front matter on i, ii, … with a letterhead, a chapter from page 1, and an appendix across. */
function report(appendix = '', footerWords = ['Page ', ' of '], normal = ''): Uint8Array {
  // `appendix` is XML for the end of the last section, `footerWords` are the texts before PAGE and
  // before NUMPAGES, and `normal` holds paragraph properties for the default style. Passing
  // undefined for the words keeps "Page " and " of ".
  const writer = new PackageWriter()
  const main = 'word/document.xml'
  writer.relate(PACKAGE_ROOT, 'officeDocument', main)
  // Returns the relationship id, which the references in the section properties need, so headers
  // and footers have to be written before the body that names them.
  const part = (name: string, kind: string, xml: string) => {
    writer.addXml(`word/${name}`, xml, `${kind}+xml`)
    return writer.relate(main, kind, name)
  }
  // Header is based on Normal, so whatever a test passes as `normal` reaches the header's
  // paragraph by inheritance as well.
  part(
    'styles.xml',
    'styles',
    `<w:styles ${NAMES}><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:pPr>${normal}</w:pPr></w:style>
    <w:style w:type="paragraph" w:styleId="Header"><w:name w:val="header"/><w:basedOn w:val="Normal"/>
    <w:rPr><w:color w:val="777777"/></w:rPr></w:style></w:styles>`,
  )
  const first = part(
    'header1.xml',
    'header',
    `<w:hdr ${NAMES}>${p(LOGO + words('Harwell Ltd'), '<w:pStyle w:val="Header"/>')}</w:hdr>`,
  )
  const footer = part(
    'footer1.xml',
    'footer',
    `<w:ftr ${NAMES}>${p(words(footerWords[0]) + field('PAGE') + words(footerWords[1]) + field('NUMPAGES'))}</w:ftr>`,
  )
  // The picture's bytes come from a file this program writes itself, where the first picture is
  // expected as word/media/image1.png. If the writer names its media otherwise, this fixture fails
  // before any test of headers does.
  writer.addPicture('word/media/logo.png', openArchive(docxWithPicture()).bytes('word/media/image1.png')!)
  writer.relate('word/header1.xml', 'image', 'media/logo.png')
  // Just the first section gets these references. The other two have none and take over the bands
  // of the section before them, as Word does, which is why the chapter is later expected to have
  // the same header and footer.
  const bands = reference('header', 'first', first) + reference('footer', 'default', footer)
  // Leaves `sectPr` open on purpose: the callers add numbering and `titlePg` after the margins and
  // close it themselves. The default size is A4 upright in twips, and margins of 1440 are 96 px.
  const section = (more: string, size = 'w:w="11906" w:h="16838"') =>
    `<w:sectPr>${more}<w:pgSz ${size}/><w:pgMar w:top="1440" w:left="1440" w:right="1440" w:bottom="1440"/>`
  const setups = [
    `${section(bands)}<w:pgNumType w:fmt="lowerRoman"/><w:titlePg/></w:sectPr>`,
    `${section('')}<w:pgNumType w:start="1"/></w:sectPr>`,
    `${section('', 'w:w="16838" w:h="11906" w:orient="landscape"')}</w:sectPr>`,
  ]
  // The first two setups sit in the paragraphs that end their sections. The third belongs to the
  // last section, which has its properties at the end of the body, behind the appendix and
  // whatever a test adds to it.
  const body = [
    p(words('Preface'), setups[0]),
    p(words('Chapter and verse, most words by far'), setups[1]),
    p(words('Appendix')) + appendix,
  ]
  writer.addXml(
    main,
    `<w:document ${NAMES}><w:body>${body.join('')}${setups[2]}</w:body></w:document>`,
    'main',
  )
  return writer.finish()
}

const docxWithPicture = () =>
  docxBytes({
    doc: {
      type: 'doc',
      content: [{ type: 'paragraph', content: [{ type: 'image', attrs: { src: PICTURE } }] }],
    },
    layout: DEFAULT_LAYOUT,
    title: '',
    toc: [],
  })

/**
 * Writes the file anew, whereas `savedDocx` writes into the original; many tests run both and
 * expect the same. The order of the spreads matters: `changes` win over what the file said, and
 * that wins over the defaults.
 */
const save = ({ content, layout, carried }: ParsedDocument, changes: Partial<DocLayout> = {}) =>
  docxBytes({
    doc: content,
    layout: { ...DEFAULT_LAYOUT, ...layout, ...changes },
    title: 'T',
    toc: [],
    carried,
  })

// An offset of 952500 EMU is 100 px. Measured from the column, the left margin of 1440 twips, or
// 96 px, is added, which gives 196 and the flag `fromMargin`; measured from the page it stays 100
// and the flag is absent altogether.
test('a picture in a header belongs to the margins, or to the paper', async () => {
  const archive = openArchive(report())
  const at = async (from: string) => {
    const place = `<wp:positionH relativeFrom="${from}"><wp:posOffset>952500</wp:posOffset></wp:positionH><wp:wrapNone/>`
    // Replacing `wp:inline>` without its bracket catches the opening and the closing tag at once.
    // The position then goes in right behind the opening one, since `$&` repeats what was matched.
    const content = (name: string) =>
      name === 'word/header1.xml'
        ? archive.text(name)!.replaceAll('wp:inline>', 'wp:anchor>').replace('<wp:anchor>', `$&${place}`)
        : archive.bytes(name)!
    const file = writeArchive(archive.names.map(name => ({ name, content: content(name) })))
    const { shown } = cleanCarriedPages((await readDocx(file)).carried)!
    return Object.values(shown).flatMap(([block]) => block?.content ?? [])[0].attrs
  }
  expect(await at('column')).toMatchObject({ posX: 196, fromMargin: true })
  expect(await at('page')).toMatchObject({ posX: 100 })
  expect(await at('page')).not.toHaveProperty('fromMargin')
})

test('a high picture fits the paper of its own section', async () => {
  const file = await readDocx(report())
  const input = { ...file, layout: { ...DEFAULT_LAYOUT, ...file.layout }, title: '', toc: [] }
  const picture = { type: 'image', attrs: { src: PICTURE, width: 602, height: 1338 } }
  const tall = { type: 'paragraph', content: [picture] }
  const { content } = file.content
  // The picture is put in twice: before the last section break, where the paper is upright, and at
  // the very end, where it lies on its side. The same picture has to come out with two different
  // heights.
  const at = content.findLastIndex(({ type }) => type === 'sectionBreak')
  const doc = { ...file.content, content: content.toSpliced(at, 0, tall).concat(tall) }
  const patched = await savedDocx({ ...input, doc })
  expect(patched.isOriginal).toBe(true)
  for (const bytes of [docxBytes({ ...input, doc }), patched.bytes]) {
    const xml = openArchive(bytes).text('word/document.xml')!
    const heights = [...xml.matchAll(/<wp:extent cx="\d+" cy="(\d+)"/g)].map(([, cy]) => Number(cy) / 9525)
    // Both heights are that of the paper less two margins of 96 px and 16 px more: 1122.5 − 192 −
    // 16 is about 915 upright, and 793.7 − 192 − 16 is about 586 across. Limits taken from one
    // paper for the whole document would give the same number twice.
    expect(heights.map(Math.round)).toEqual([915, 586])
  }
})

/** Of each section: its page setup, and the words of its bands. */
function sectionsOf(file: Uint8Array): string[] {
  // Follows the ids of the references to their parts, so a test can compare what a section shows
  // without knowing how the writer names its files.
  const archive = openArchive(file)
  const targets = readRelationships(archive, 'word/document.xml')
  const xml = archive.text('word/document.xml')!
  // What is left of the section properties becomes plain words: `<w:pgNumType
  // w:fmt="lowerRoman"/><w:titlePg/>` turns into `pgNumType w:fmt="lowerRoman" titlePg`. Margins,
  // columns, section type, grid and note settings are taken out first, so differences in those go
  // unseen here.
  return [...xml.matchAll(/<w:sectPr>.*?<\/w:sectPr>/gs)].map(([section]) =>
    section
      .replace(/<w:(header|footer)Reference w:type="(\w+)" r:id="([\w-]+)"\/>/g, (_all, kind, type, id) => {
        // Stripping the tags leaves text nodes only, so tabs vanish and neighbouring texts touch.
        // A simple field leaves just its result, but one made of several runs leaves its code as
        // well: "PAGE 1" instead of "1".
        const band = archive.text(targets.get(id)!.target)!
        parseXml(band)
        return `${type} ${kind}: ${band.replace(/<[^>]*>/g, '').trim()}; `
      })
      .replace(/<w:(pgMar|type|docGrid|cols|footnotePr|endnotePr)\b.*?\/>/g, '')
      .replace(/<\/?w:|\/?>/g, ' ')
      .replace(/\s+/g, ' '),
  )
}

test('each section has its own again, and so has the file after it', async () => {
  const opened = await readDocx(report())
  // The landscape appendix is reported as a difference of the paper, not as a warning.
  expect([opened.warnings, opened.differing]).toEqual([[], [LIMITS.otherPaper]])
  const first = save(opened)
  const [preface, chapter, appendix] = sectionsOf(first)
  expect(preface).toContain('first header: Harwell Ltd; default footer: Page 1 of 1;')
  expect(preface).toContain('pgNumType w:fmt="lowerRoman" titlePg')
  // The chapter had no references of its own in the source. Written anew it names the header and
  // footer it had taken over, the one for first pages too, though without `titlePg` that one is
  // not shown.
  expect(chapter).toContain('first header: Harwell Ltd; default footer: Page 1 of 1;')
  expect(chapter).toContain('pgNumType w:start="1"')
  expect(chapter).not.toContain('titlePg')
  expect(appendix).toContain('w:orient="landscape"')
  const archive = openArchive(first)
  // The header's style and picture come in under names with a prefix of their own, which keeps
  // them apart from the styles and media written for the document itself.
  expect(archive.text('word/styles.xml')).toContain('w:styleId="carried-Header"')
  expect(archive.has('carried/word/media/logo.png')).toBe(true)

  // A second round must change nothing. An equal count of parts shows that what is carried does
  // not pile up, for instance as a copy of a copy of the logo with every save.
  const second = save(await readDocx(first))
  expect(sectionsOf(second)).toEqual(sectionsOf(first))
  expect(openArchive(second).names.length).toBe(archive.names.length)
})

test('a letterhead stays as far from the edge as it is when another margin changes, until somebody moves it', async () => {
  const archive = openArchive(report())
  // The distances are put next to the top margin in all three sections, so that each of them can
  // be checked for having kept its own.
  const content = (name: string) =>
    name === 'word/document.xml'
      ? archive.text(name)!.replaceAll('w:top="1440"', 'w:top="720" w:header="708" w:footer="400"')
      : archive.bytes(name)!
  const opened = await readDocx(writeArchive(archive.names.map(name => ({ name, content: content(name) }))))
  // Gives the distances of the file written anew and of the patched original, in this order. Each
  // has three sections, hence the two arrays of three in the expectations.
  const distancesWith = async (changes: Partial<DocLayout>) => {
    const layout = { ...DEFAULT_LAYOUT, ...opened.layout, ...changes }
    const { content: doc, carried } = opened
    const patched = await savedDocx({ ...opened, doc, carried, layout, title: 'T', toc: [] })
    expect(patched.isOriginal).toBe(true)
    return [save(opened, changes), patched.bytes].map(file => {
      const xml = openArchive(file).text('word/document.xml')!
      return [...xml.matchAll(/w:header="(\d+)" w:footer="(\d+)"/g)].map(([, ...both]) => both.join(' '))
    })
  }
  expect(await distancesWith({ marginLeft: 50 })).toEqual(Array(2).fill(Array(3).fill('708 400')))
  // 20 px are 300 twips. Moving the header replaces its distance in every section and leaves that
  // of the footer at 400.
  expect(await distancesWith({ headerDistance: 20 })).toEqual(Array(2).fill(Array(3).fill('300 400')))
})

// 56.7 twips make a millimetre, so the sizes read as those of paper. On A5 the appendix stays
// across at 210×148. Setting landscape turns the two upright sections and must not turn the
// appendix back.
test('pages that lie on their side go on doing so on paper of another size, until all are turned', async () => {
  const opened = await readDocx(report())
  const papersWith = async (changes: Partial<DocLayout>) => {
    const layout = { ...DEFAULT_LAYOUT, ...opened.layout, ...changes }
    const { content: doc, carried } = opened
    const patched = await savedDocx({ ...opened, doc, carried, layout, title: 'T', toc: [] })
    return [save(opened, changes), patched.bytes].map(file =>
      [
        ...openArchive(file)
          .text('word/document.xml')!
          .matchAll(/<w:pgSz w:w="(\d+)" w:h="(\d+)"/g),
      ]
        .map(([, w, h]) => `${Math.round(Number(w) / 56.7)}×${Math.round(Number(h) / 56.7)}`)
        .join(' '),
    )
  }
  expect(await papersWith({ size: 'A5' })).toEqual(Array(2).fill('148×210 148×210 210×148'))
  expect(await papersWith({ orientation: 'landscape' })).toEqual(Array(2).fill('297×210 297×210 297×210'))
})

test('other kinds of files have the headers too, with their pictures, until the user sets others', async () => {
  const { content: doc, layout, carried } = await readDocx(report())
  const inputWith = (changes: Partial<DocLayout> = {}) => ({
    ...{ doc, title: '', toc: [], carried },
    layout: { ...DEFAULT_LAYOUT, ...layout, ...changes },
  })
  // Cuts out the header of first pages, since that is where the letterhead is. A missing one gives
  // an empty string instead of an error, so that the test can also ask for its absence.
  const headersIn = (changes?: Partial<DocLayout>) => {
    const odt = openArchive(odtBytes(inputWith(changes))).text('styles.xml')!
    const rtf = new TextDecoder().decode(rtfBytes(inputWith(changes)))
    return [
      odt.split(/<\/?style:header-first>/)[1] ?? '',
      rtf.split('{\\headerf')[1]?.split('\\par\n}')[0] ?? '',
    ]
  }
  const [odt, rtf] = headersIn()
  expect(odt).toMatch(/<draw:image .*Harwell Ltd/)
  expect(rtf).toMatch(/\\pict.*Harwell Ltd/)
  expect(headersIn({ firstPageDifferent: false }).join()).not.toContain('Harwell')
  // The two labels are those for losing headers and footers, and for losing their pictures.
  // Neither may be announced, as the header was just found in the file with its logo.
  expect(lostIn(LOST_IN_ODT, inputWith())).not.toContain('الرأس والتذييل')
  expect(lostIn(LOST_IN_ODT, inputWith())).not.toContain('صور الرأس والتذييل')
  // The counterpart is a document with the program's own header and two sections, written and read
  // back. It carries page setups as well, but they do not differ, so nothing is to be reported as
  // lost.
  const own = { ...DEFAULT_LAYOUT, header: 'Ours', firstPageDifferent: true, pageNumbers: true }
  const blocks = ['paragraph', 'sectionBreak', 'paragraph'].map(type => ({ type }))
  const written = await readDocx(
    docxBytes({ doc: { type: 'doc', content: blocks }, layout: own, title: '', toc: [] }),
  )
  const again = {
    ...written,
    doc: written.content,
    layout: { ...DEFAULT_LAYOUT, ...written.layout },
    title: '',
    toc: [],
  }
  expect(lostIn(LOST_IN_ODT, again)).toEqual([]) // its sections are alike
})

test('headers in other kinds of files have no deleted words, the signs of lists, and a logo as wide as it is over columns', async () => {
  const archive = openArchive(report())
  // A tracked deletion still has its words in the XML. A format that gets no tracked changes in
  // its headers must leave them out, or "Smith" would turn into ordinary text.
  const deleted = `<w:del w:author="A"><w:r><w:delText>Smith</w:delText></w:r></w:del>${words('Harwell')}`
  const file = writeArchive(
    archive.names.map(name => {
      const xml = name.endsWith('.xml') && archive.text(name)!
      const changed =
        xml &&
        xml
          .replace(words('Harwell Ltd'), deleted)
          .replace('cx="952500"', 'cx="4762500"')
          .replace('<w:titlePg/>', '<w:cols w:num="2" w:space="708"/>$&')
      return { name, content: changed || archive.bytes(name)! }
    }),
  )
  const { content: doc, layout, carried } = await readDocx(file)
  const input = { doc, title: '', toc: [], carried, layout: { ...DEFAULT_LAYOUT, ...layout } }
  const rtf = new TextDecoder().decode(rtfBytes(input))
  const odt = openArchive(odtBytes(input)).text('styles.xml')!
  expect([rtf, odt].map(text => [text.includes('Harwell'), text.includes('Smith')])).toEqual(
    Array(2).fill([true, false]),
  )
  expect(rtf).toContain('\\picwgoal7500')
  // `input` holds the same `carried` object, so pushing a list into its blocks is enough for the
  // next `odtBytes` to write it.
  const shown: Record<string, NodeJson[]> = (carried!.anchors as any).shown
  for (const blocks of Object.values(shown))
    blocks.push({ type: 'bulletList', content: [{ type: 'listItem', content: [{ type: 'paragraph' }] }] })
  const styles = openArchive(odtBytes(input)).text('styles.xml')!
  // Headers of an ODT file are in styles.xml, and the style of a list in them has to be defined in
  // that same part, not in the one with the document's content.
  const [, list] = /<text:list text:style-name="(\w+)"/.exec(styles)!
  expect(styles).toContain(`<text:list-style style:name="${list}"`)
})

// The wording setting knows the languages, not the words themselves: "Seite" ends up under "en",
// and bare signs under "ar". The footer's real words must survive in the written files all the
// same.
test.each([
  [['Page ', ' of '], 'en'],
  [['الصفحة ', ' من أصل '], 'ar'],
  [['HW13 Seite ', ' von '], 'en'],
  [['- ', ' / '], 'ar'],
])('a footer with numbers between %j has them there in other files too', async (around, words) => {
  const { content: doc, layout, carried } = await readDocx(report('', around))
  expect({ ...DEFAULT_LAYOUT, ...layout }.pageNumberWords).toBe(words)
  const input = { doc, layout: { ...DEFAULT_LAYOUT, ...layout }, title: '', toc: [], carried }
  const shown = around.map(text => `${text}1`).join('')
  const footer = openArchive(odtBytes(input))
    .text('styles.xml')!
    .split(/<\/?style:footer>/)[1]
  // Right-to-left marks are dropped together with the tags, because they are there for the order
  // of display and are no part of the words.
  expect(footer.replace(/<[^>]*>|\u200f/g, '')).toBe(shown)
  expect(footer.match(/<text:page-(number|count)/g)).toHaveLength(2)
  const rtf = new TextDecoder().decode(rtfBytes(input)).split('{\\footer ')[1].split('\\par}')[0]
  const [first, second] = around.map(escapeRtf)
  const places = [first, 'fldinst PAGE', second, 'fldinst NUMPAGES'].map(text => rtf.lastIndexOf(text))
  // This has to be asked first. A text that is not found gives −1, and with that at the front the
  // list could still be in ascending order and pass the next check.
  expect(places).not.toContain(-1)
  expect(places).toEqual(places.toSorted((a, b) => a - b))
})

// Choosing the other language does not make the footer one of the user's own: the letterhead still
// holds it with either setting, and only the words around its numbers are exchanged.
test('other words around the numbers take the place of those in the footer', async () => {
  const { content: doc, layout, carried } = await readDocx(report())
  const now: DocLayout = { ...DEFAULT_LAYOUT, ...layout, pageNumberWords: 'ar' }
  const shown = new Letterhead(cleanCarriedPages(carried)!)
  expect(shown.holds({ ...now, pageNumberWords: 'en' }, 'footer', 2)).toBe(true)
  expect(shown.holds(now, 'footer', 2)).toBe(true)
  const input = { doc, layout: now, title: '', toc: [], carried }
  // The codes are optional because the two ways of saving may write a field differently: as a
  // simple one, which leaves no code in the text, or in several runs, which do.
  for (const file of [docxBytes(input), (await savedDocx(input)).bytes])
    expect(sectionsOf(file)[0]).toMatch(/default footer: صفحة( PAGE)? 1 من( NUMPAGES)? 1;/)
})

// The style makes every line centred, right to left and with a stop at 4819, and Header inherits
// that. The new line has to contradict each point in its own properties, with `clear` for the
// stop, since leaving them out would mean taking them over.
test('a header stands as it was set, whatever side, alignment and stops the styles of the file have', async () => {
  const style = `<w:tabs><w:tab w:val="center" w:pos="4819"/></w:tabs><w:bidi/><w:jc w:val="center"/>`
  const { content: doc, layout, carried } = await readDocx(report('', undefined, style))
  const sides = { headerLeft: 'Left', headerRight: 'Right' }
  const input = { doc, layout: { ...DEFAULT_LAYOUT, ...layout, ...sides }, title: '', toc: [], carried }
  const { bytes, isOriginal } = await savedDocx(input)
  expect(isOriginal).toBe(true)
  const archive = openArchive(bytes)
  const [band] = archive.names.flatMap(name => archive.text(name)?.match(/<w:p>.*Left.*<\/w:p>/s) ?? [])
  for (const own of ['<w:bidi w:val="0"/>', '<w:jc w:val="start"/>', '<w:tab w:val="clear" w:pos="4819"/>'])
    expect(band).toContain(own)
})

test('words of the other side turn their line in a header, which stays at its place', async () => {
  const { content: doc, layout, carried } = await readDocx(report('', ['Guide 300, sheet ', '']))
  const now = { ...DEFAULT_LAYOUT, ...layout, footerLeft: 'دليل 300,' }
  // The blank before the page number is not part of the slot's text: "Guide 300, sheet " is read
  // without it.
  expect(layout.footerLeft).toBe('Guide 300, sheet')
  const input = { doc, layout: now, title: '', toc: [], carried }
  for (const file of [docxBytes(input), (await savedDocx(input)).bytes]) {
    const archive = openArchive(file)
    const [footer] = archive.names.flatMap(
      name => archive.text(name)?.match(/<w:p>.*دليل 300.*<\/w:p>/s) ?? [],
    )
    // In a line that runs from right to left, "end" is the left side. So the line turns for its
    // Arabic words and still stands where the left slot was.
    expect(footer).toMatch(
      /<w:bidi w:val="1"\/><w:jc w:val="end"\/>.*<w:rtl\/><\/w:rPr><w:t xml:space="preserve">دليل/s,
    )
  }
})

/**
 * Exchanges the part under its old name, so the relationships and references of `report` still
 * lead to it.
 */
function withFooter(content: string): Uint8Array {
  const archive = openArchive(report())
  const footer = `<w:ftr ${NAMES}>${content}</w:ftr>`
  return writeArchive(
    archive.names.map(name => ({
      name,
      content: name === 'word/footer1.xml' ? footer : archive.bytes(name)!,
    })),
  )
}

test('changes tracked in a footer are told of on opening, and stay in the file', async () => {
  const change = `<w:ins w:id="1" w:author="A">${words('Draft')}</w:ins>`
  const opened = await readDocx(withFooter(p(change)))
  expect([opened.layout.footerLeft, opened.warnings]).toEqual(['Draft', [LIMITS.bandChanges]])
  const archive = openArchive(save(opened))
  // The tracked insertion is searched for as the exact XML it came with, so a rewritten or
  // accepted change would fail here even if its words were there.
  expect(archive.names.some(name => archive.text(name)?.includes(change))).toBe(true)
})

test('a footer that is a table keeps the order of its cells with words of the other side', async () => {
  const table = `<w:tbl><w:tr>${cell(words('Guide'))}${cell(words('Draft'))}</w:tr></w:tbl>`
  const file = withFooter(`${table}<w:p/>`)
  const { content: doc, layout, carried } = await readDocx(file)
  expect(layout.footerLeft).toBe('Guide')
  const now = { ...DEFAULT_LAYOUT, ...layout, footerLeft: 'دليل' }
  const { bytes } = await savedDocx({ doc, layout: now, title: '', toc: [], carried })
  const saved = openArchive(bytes)
  const band = saved.names.map(name => saved.text(name) ?? '').find(xml => xml.includes('دليل'))
  // Arabic words could make the table count as one that runs from right to left, which would swap
  // its cells on the page. The explicit 0 rules that out, and "Draft" still comes second.
  expect(band).toMatch(/<w:tblPr><w:bidiVisual w:val="0"\/>.*دليل.*Draft/s)
})

test('words change in the header where they were changed and in those that show the same, in no other', async () => {
  const writer = new PackageWriter()
  const main = 'word/document.xml'
  writer.relate(PACKAGE_ROOT, 'officeDocument', main)
  // The same text is in the left slot of one header and behind a tab in the other, so the change
  // must follow the words and not their place. "Harwell Interiors Ltd" contains them but is
  // another text, and has to stay.
  const headers = [
    ['default', p(`${words('Harwell Interiors')}<w:r><w:tab/></w:r>${words('Terms')}`)],
    ['even', p(`${words('Terms')}<w:r><w:tab/></w:r>${words('Harwell Interiors')}`)],
    ['first', p(words('Harwell Interiors Ltd'))],
  ].map(([type, line]) => {
    writer.addXml(`word/${type}.xml`, `<w:hdr ${NAMES}>${line}</w:hdr>`, 'header+xml')
    return reference('header', type, writer.relate(main, 'header', `${type}.xml`))
  })
  // Without this setting Word does not use headers for even pages, so the second one would not
  // count.
  const settings = `<w:settings ${NAMES}><w:evenAndOddHeaders/></w:settings>`
  writer.addXml('word/settings.xml', settings, 'settings+xml')
  writer.relate(main, 'settings', 'settings.xml')
  const section = `<w:sectPr>${headers.join('')}<w:titlePg/></w:sectPr>`
  writer.addXml(main, `<w:document ${NAMES}><w:body>${p(words('a'))}${section}</w:body></w:document>`, 'main')
  const { content: doc, layout, carried } = await readDocx(writer.finish())
  const header = layout.header!.replace('Harwell Interiors', 'Marsden Offices')
  const input = { doc, layout: { ...DEFAULT_LAYOUT, ...layout, header }, title: '', toc: [], carried }
  for (const file of [docxBytes(input), (await savedDocx(input)).bytes])
    for (const band of [
      'default header: Marsden OfficesTerms',
      'even header: TermsMarsden Offices',
      'first header: Harwell Interiors Ltd',
    ])
      expect(sectionsOf(file)[0]).toContain(band)
  const shown = new Letterhead(cleanCarriedPages(carried)!)
  // `changesOf` gives null for a part that has nothing to change, which is what keeps the first
  // page's header as it came.
  const changes = ['word/default.xml', 'word/even.xml', 'word/first.xml'].map(
    part => shown.changesOf(input.layout, 'header', part) !== null,
  )
  expect(changes).toEqual([true, true, false])
})

/**
 * These have to stand above the tables of `test.each` that follow, which are evaluated while the
 * module loads. Tests further up can use them nevertheless, because their bodies run later.
 */
const CENTRED = '<w:jc w:val="center"/>'
const tab = '<w:r><w:tab/></w:r>'
/**
 * 9026 twips are the A4 width of 11906 less two margins of 1440, and 4513 is half of that: the
 * middle and the end of a line.
 */
const STOPS = '<w:tabs><w:tab w:val="center" w:pos="4513"/><w:tab w:val="right" w:pos="9026"/></w:tabs>'
const cell = (content: string) => `<w:tc>${p(content)}</w:tc>`

test.each([
  ['the line', STOPS, ''],
  ['its style', '<w:pStyle w:val="Header"/>', STOPS],
])(
  'words in the middle and at the end of a header stay there between other margins, with the stops in %s',
  async (_place, own, ofStyle) => {
    const line = p(words('Harwell') + tab + words('Draft') + tab + words('4 May'), own)
    // The cell has the very same stops as the line below it. They belong to the cell and not to
    // the width between the margins, so they must not move with it.
    const table = `<w:tbl><w:tr>${`<w:tc>${p(words('a') + tab + words('b'), STOPS)}</w:tc>`}</w:tr></w:tbl>`
    const archive = openArchive(report())
    const changed: Record<string, string> = {
      'word/header1.xml': `<w:hdr ${NAMES}>${table}${line}</w:hdr>`,
      'word/styles.xml': archive
        .text('word/styles.xml')!
        .replace('<w:basedOn w:val="Normal"/>', `$&<w:pPr>${ofStyle}</w:pPr>`),
    }
    const file = writeArchive(
      archive.names.map(name => ({ name, content: changed[name] ?? archive.bytes(name)! })),
    )
    // Takes what comes behind the table and sorts it, so the expectations list the stops by name,
    // "center", "clear", "right", and not in the order of the XML.
    const stopsIn = (bytes: Uint8Array) => {
      const parts = openArchive(bytes)
      const header = parts.names.map(name => parts.text(name) ?? '').find(xml => xml.includes('Harwell'))!
      expect(header).toContain(STOPS) // of the cell
      const [, tabs = ''] = header.split('</w:tbl>')
      const all = [...tabs.matchAll(/<w:tab w:val="(\w+)" w:pos="(\d+)"/g)].map(
        ([, kind, at]) => `${kind} ${at}`,
      )
      return all.sort().join()
    }
    // Saves in both ways, expects the same stops from each, and returns the patched file, so that
    // calls can be chained to widen and narrow the margins in turn.
    const between = async (bytes: Uint8Array, margin: number) => {
      const { content: doc, layout, carried } = await readDocx(bytes)
      const margins = { marginLeft: margin, marginRight: margin }
      const input = {
        doc,
        layout: { ...DEFAULT_LAYOUT, ...layout, ...margins },
        title: 'T',
        toc: [],
        carried,
      }
      const saved = await savedDocx(input)
      expect(saved.isOriginal).toBe(true)
      expect(stopsIn(docxBytes(input))).toBe(stopsIn(saved.bytes))
      return saved.bytes
    }
    // Stops that come from a style cannot be edited in the line; it has to clear them and set its
    // own. With stops in the line itself there is nothing to clear.
    const cleared = ofStyle ? ',clear 4513,clear 9026'.slice(1) : ''
    const wide = await between(file, 192)
    // Margins of 192 px are 2880 twips each, which leaves 11906 − 5760 = 6146 for the line, with
    // its middle at 3073.
    expect(stopsIn(wide)).toBe(['center 3073', cleared, 'right 6146'].filter(Boolean).join())
    expect(stopsIn(await between(wide, 96))).toBe('center 4513,right 9026')
    // With the margins the file came with nothing has to move: stops from the style are not copied
    // into the line, and the line's own stay as they are.
    expect(stopsIn(await between(file, 96))).toBe(ofStyle ? '' : 'center 4513,right 9026')
  },
)

// In the expected lines ">" is a tab, "|" a line break within a paragraph, and "*" a picture or a
// field. A centred line that gets a second text needs stops instead, hence the tab before
// "Oliveton"; a line of several rows cannot share its row, so the new words go below it.
test.each<[string, string, Partial<DocLayout>, string[]]>([
  [
    'beside the last of three centred lines',
    p(LOGO, CENTRED) + p(words('Harwell'), CENTRED) + p(words('Oliveton'), CENTRED),
    { headerRight: 'Draft' },
    ['*', 'Harwell', '>Oliveton>Draft'],
  ],
  [
    'between the texts of a line',
    p(words('Harwell') + tab + tab + words('4 May'), STOPS),
    { header: 'مسودة' },
    ['Harwell>مسودة>4 May'],
  ],
  [
    'before a page number',
    p(words('Page ') + field('PAGE') + words(' of ') + field('NUMPAGES'), CENTRED),
    { header: 'Draft' },
    ['Draft — Page * of *'],
  ],
  [
    'under a table',
    `<w:tbl><w:tr>${cell(LOGO)}${cell(words('Harwell'))}</w:tr></w:tbl>${p('')}`,
    { headerLeft: 'Draft' },
    ['*', 'Harwell', 'Draft'],
  ],
  [
    'under a line of several rows',
    p(`${words('Harwell')}<w:r><w:br/></w:r>${words('Oliveton')}`, CENTRED),
    { headerLeft: 'Draft' },
    ['Harwell|Oliveton', 'Draft'],
  ],
])('words for an empty place of a header come %s', async (_name, band, now, expected) => {
  const archive = openArchive(report())
  const header = 'word/header1.xml'
  const file = writeArchive(
    archive.names.map(name => {
      const own = archive.text(name)
      if (name === header) return { name, content: `<w:hdr ${NAMES}>${band}</w:hdr>` }
      const isDocument = name === 'word/document.xml'
      // Making the header the one for ordinary pages is what lets its texts be read as the slots
      // that `now` fills. A plain string is replaced once, which suffices for the single
      // reference.
      return {
        name,
        content: isDocument ? own!.replace('w:type="first"', 'w:type="default"') : archive.bytes(name)!,
      }
    }),
  )
  const { content: doc, layout, carried } = await readDocx(file)
  const input = { doc, layout: { ...DEFAULT_LAYOUT, ...layout, ...now }, title: '', toc: [], carried }
  const pages = cleanCarriedPages(carried)!
  const held = new Letterhead(pages).changesOf(input.layout, 'header', header)
  // This is the band as the editor draws it, with 602 px for the 9026 twips between the margins.
  // Comparing the saved files with it below keeps the screen and both writers in step.
  const shown = reworded(pages.shown[header], held, { kind: 'header', width: 602 })
  const linesIn = ({ type, text, content = [] }: NodeJson): string =>
    text ??
    ({ hardBreak: '|', image: '*', docField: '*' }[type] ||
      content.map(linesIn).join('') + (type === 'paragraph' ? '\n' : ''))
  const textOf = (nodes: readonly NodeJson[]) =>
    nodes.map(linesIn).join('').replaceAll('\t', '>').trim().split('\n')
  expect(textOf(shown)).toEqual(expected)
  for (const bytes of [docxBytes(input), (await savedDocx(input)).bytes]) {
    const saved = await readDocx(bytes)
    // The saved parts may have other names, so the band is found by the new words instead of by
    // its path.
    const [own] = Object.values(cleanCarriedPages(saved.carried)!.shown).filter(nodes =>
      textOf(nodes)
        .join('')
        .includes(Object.values(now)[0] as string),
    )
    expect(textOf(own)).toEqual(expected)
    const stopsOf = (nodes: readonly NodeJson[]) =>
      nodes.map(({ attrs }) => [attrs?.stops ?? [], attrs?.textAlign ?? 'left'])
    // Equal texts could still stand at different places, so stops and alignment are compared too.
    // Missing values are filled in first, as no alignment and "left" mean the same.
    expect(stopsOf(own)).toEqual(stopsOf(shown))
  }
})

// The title's row shows three touching slots: "TITLE T" is a field's code and its result, then
// come the letterhead's words, then the date. To show nothing on the first page, empty bands are
// written for it along with `titlePg`.
test.each<[string, Partial<DocLayout>, string[]]>([
  ['a line under it', { headerLine: true }, ['default header: Harwell Ltd;', 'default footer: Page 1 of 1;']],
  [
    'none on the first page',
    { firstPageDifferent: true },
    [
      'default header: Harwell Ltd;',
      'first header: ;',
      'default footer: Page 1 of 1;',
      'first footer: ;',
      'titlePg',
    ],
  ],
  [
    'the title and the date',
    { headerLeft: '{title}', headerRight: 'وثيقة {date}' },
    ['default header: TITLE THarwell Ltdوثيقة DATE'],
  ],
  ['numbers without their count', { pageNumberFormat: 'decimal' }, ['default footer: 1;']],
  [
    'numbers in the header',
    { pageNumberPos: 'top' },
    ['default header: Page PAGE 1 of NUMPAGES 1Harwell Ltd;'],
  ],
])('a letterhead that gets %s stays as it is otherwise', async (_name, now, expected) => {
  const archive = openArchive(report())
  // Turns the letterhead into a plain one for all pages, centred by its own line and not by a
  // style, so that each row starts without a separate first page.
  const bare = (name: string) =>
    archive
      .text(name)!
      .replace('w:type="first"', 'w:type="default"')
      .replace('<w:titlePg/>', '')
      .replace('<w:pStyle w:val="Header"/>', CENTRED)
  // The ending matters: the relationships of the document also have "document" in their name, but
  // end in .rels and are to stay as they are.
  const isBare = (name: string) => /document|header1/.test(name) && name.endsWith('.xml')
  const file = writeArchive(
    archive.names.map(name => ({ name, content: isBare(name) ? bare(name) : archive.bytes(name)! })),
  )
  const { content: doc, layout, carried } = await readDocx(file)
  const input = { doc, layout: { ...DEFAULT_LAYOUT, ...layout, ...now }, title: 'T', toc: [], carried }
  const { bytes, isOriginal } = await savedDocx(input)
  expect(isOriginal).toBe(true)
  for (const saved of [docxBytes(input), bytes]) {
    const [first] = sectionsOf(saved)
    for (const part of expected) expect(first).toContain(part)
    const parts = openArchive(saved)
    const header = parts.names.map(name => parts.text(name) ?? '').find(xml => xml.includes('Harwell'))!
    expect(header).toContain('<a:blip')
    // The border is checked in both directions: it must be there when the line was asked for, and
    // no other change may bring it in.
    expect(header.includes('<w:pBdr><w:bottom')).toBe(now.headerLine === true)
    expect((await readDocx(saved)).layout.firstPageDifferent === true).toBe(now.firstPageDifferent === true)
  }
})

test('a table as wide as a page across is so again', async () => {
  // Four columns of 3489 twips make 13956, nearly the 13958 between the margins of the landscape
  // page. Measured by the upright page with its 9026, the table would come back much narrower.
  const grid = (width: number) =>
    `<w:tbl><w:tblGrid>${`<w:gridCol w:w="${width}"/>`.repeat(4)}</w:tblGrid><w:tr>${`<w:tc>${p(words('a'))}</w:tc>`.repeat(4)}</w:tr></w:tbl>`
  const opened = await readDocx(report(grid(3489) + grid(1500)))
  const xml = openArchive(save(opened)).text('word/document.xml')!
  const widths = [...xml.matchAll(/<w:gridCol w:w="(\d+)"/g)].map(([, width]) => Number(width))
  // 15 twips are one pixel, the most that rounding may cost. The fifth width is the first column
  // of the narrow table, which needs no fitting and must come back exactly.
  expect(Math.abs(widths[0] - 3489)).toBeLessThan(15)
  expect(widths[4]).toBe(1500)
})

test('a picture behind the text keeps its size, and stands in each header once', async () => {
  const watermark = { kind: 'picture', src: PICTURE, scale: 50, washout: true } as const
  let opened = await readDocx(report())
  let file = save(opened, { watermark })
  // Goes through reading and writing twice more without setting the watermark again. A scale
  // measured from the shrunken picture would drift with each round, and a picture kept both in the
  // header and in the layout would be drawn twice.
  for (let i = 0; i < 2; i++) {
    opened = await readDocx(file)
    expect(opened.layout.watermark).toMatchObject({ scale: 50 })
    file = save(opened)
  }
  const archive = openArchive(file)
  for (const name of archive.names.filter(name => /header\w*\.xml$/.test(name)))
    expect(archive.text(name)!.match(/id="WordPictureWatermark/g)).toHaveLength(1)
})

test('what the user sets anew wins, and the rest stays', async () => {
  const opened = await readDocx(report())
  const layout = { ...DEFAULT_LAYOUT, ...opened.layout }
  const input = { doc: opened.content, layout, title: '', toc: [], carried: opened.carried }
  // The file has no header for ordinary pages, just the letterhead of the first one, so setting a
  // header adds to it and takes nothing away.
  const withHeader = { ...layout, header: 'Ours' }
  for (const file of [
    save(opened, withHeader), // written anew, and into the file
    (await savedDocx({ ...input, layout: withHeader })).bytes,
  ]) {
    const [first] = sectionsOf(file)
    expect(first).toContain('default header: Ours;')
    expect(first.match(/first header: \w*/g)).toEqual(['first header: Harwell']) // the letterhead
    expect(first).toContain('default footer: Page 1 of 1;')
  }
  // Once the first page is no longer different, its header has no place left, and the letterhead
  // must be gone from every section.
  expect(sectionsOf(save(opened, { ...withHeader, firstPageDifferent: false })).join()).not.toContain(
    'Harwell',
  )
  expect(lostIn(LOST_IN_WORD, input)).toEqual([])
  const resized = { ...input, layout: { ...layout, size: 'A5' } } as const
  // The label names the page setup of each section. It is announced as soon as the paper's size is
  // changed by hand, but not for the file as it was opened.
  expect(lostIn(LOST_IN_WORD, resized)).toEqual(['إعداد الصفحة لكل مقطع'])
})

test('a section that is divided keeps its setup on both sides, one that is joined takes that of the next', async () => {
  const opened = await readDocx(report())
  const { content } = opened.content
  const at = content.findIndex(({ type }) => type === 'sectionBreak')
  // A break made in the editor carries no setup. Placed before everything else, it cuts the
  // preface in two, and both parts have to find the setup the preface had.
  const own = { type: 'sectionBreak', attrs: { kind: 'continuous' } }
  const divided = { ...opened, content: { ...opened.content, content: [own, ...content] } }
  const [begin, rest] = sectionsOf(save(divided))
  expect(begin).toContain('lowerRoman" titlePg')
  expect(rest).toContain('lowerRoman')
  // The second part keeps the roman numbers but not the separate first page, or the letterhead
  // would appear again in the middle of the preface.
  expect(rest).not.toContain('titlePg')
  const joined = { ...opened, content: { ...opened.content, content: content.toSpliced(at, 1) } }
  const [chapter] = sectionsOf(save(joined))
  // The chapter had only taken over its bands from the section whose break is now removed. They
  // have to be handed on to it, or they would be lost with that break.
  expect(chapter).toContain('first header: Harwell Ltd; default footer: Page 1 of 1;')
})

test('letters with a received footer each say there how many pages they have, and still do when the file comes back', async () => {
  const opened = await readDocx(report())
  const { content } = opened.content
  // The last section of a document has no break of its own to hold its setup. When another letter
  // follows, this break ends that section and therefore has to bring the setup along.
  const anew = {
    type: 'pageBreak',
    attrs: { numbersAnew: true, setup: cleanCarriedPages(opened.carried)!.last },
  }
  const letters = { type: 'doc' as const, content: [...content, anew, ...content, anew, ...content] }
  const written = (parsed: ParsedDocument, documentPages: number[]) =>
    docxBytes({
      ...{ doc: parsed.content, layout: { ...DEFAULT_LAYOUT, ...parsed.layout }, title: '', toc: [] },
      ...{ carried: parsed.carried, documentPages },
    })
  const footers = (file: Uint8Array) => sectionsOf(file).map(one => /default footer: ([^;]*)/.exec(one)?.[1])
  // Each letter has three sections, so each count is expected three times in a row: 3, 4, 3 gives
  // nine footers.
  const three = (...counts: number[]) => counts.flatMap(count => Array(3).fill(`Page 1 of ${count}`))
  const file = written({ ...opened, content: letters }, [3, 4, 3])
  expect(footers(file)).toEqual(three(3, 4, 3))
  const back = await readDocx(file)
  // The second writing gets other counts, which proves that the totals are set afresh and not left
  // over from the file that was read.
  const again = written(back, [3, 5, 6])
  expect(footers(again)).toEqual(three(3, 5, 6))
  const archive = openArchive(again)
  const named = archive.names.filter(name => name.includes('footer') && !name.includes('rels'))
  // Nine sections share three footer parts, one for each letter, and the footers of the first
  // writing are not kept beside them.
  expect(named).toHaveLength(3)
  const fields = archive.text(named[2])!.match(/<w:fldSimple[^>]*>/g)
  // SECTIONPAGES would count a single section, but a letter has three. The lock keeps Word from
  // replacing the written total by that count.
  expect(fields).toEqual([
    '<w:fldSimple w:instr=" PAGE ">',
    '<w:fldSimple w:fldLock="true" w:instr=" SECTIONPAGES ">',
  ])
  // One letter alone counts as a document does.
  const [only] = footers(written({ ...back, content: { type: 'doc', content } }, []))
  expect(only).toMatch(/^Page 1 of/)
  // On reading, the footer is carried with the ordinary field for the total again, so a letter
  // that stands alone does not keep a locked number.
  const { parts } = back.carried!
  expect(openArchive(parts).text('word/footer1.xml')).toContain('w:instr=" NUMPAGES "')
})

test('a list in a box of a header counts for itself, as its paragraphs beside the boxes do', async () => {
  const writer = new PackageWriter()
  const main = 'word/document.xml'
  const list = '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>'
  // The same item stands once beside the box and once in it. The list starts at 4, so a count that
  // went on into the box would show 5 there instead of a second 4.
  const item = p(words('Rule'), list)
  const box = p(
    `<w:r><w:pict><v:shape><v:textbox><w:txbxContent>${item}</w:txbxContent></v:textbox></v:shape></w:pict></w:r>`,
  )
  writer.relate(PACKAGE_ROOT, 'officeDocument', main)
  const part = (name: string, kind: string, xml: string) => {
    writer.addXml(`word/${name}`, xml, `${kind}+xml`)
    return writer.relate(main, kind, name)
  }
  part(
    'numbering.xml',
    'numbering',
    `<w:numbering ${NAMES}><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:start w:val="4"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  )
  const header = part('header1.xml', 'header', `<w:hdr ${NAMES} xmlns:v="v">${item}${box}</w:hdr>`)
  // Body and header get the same content, because both have to treat boxes alike.
  const body = `${item}${box}<w:sectPr>${reference('header', 'default', header)}</w:sectPr>`
  writer.addXml(main, `<w:document ${NAMES} xmlns:v="v"><w:body>${body}</w:body></w:document>`, 'main')
  const { content, carried } = await readDocx(writer.finish())
  const { shown } = carried!.anchors as { shown: Record<string, unknown> }
  const starts = (value: unknown) => [...JSON.stringify(value).matchAll(/"start":(\d+)/g)].map(([, n]) => n)
  expect([starts(content), starts(shown)]).toEqual([
    ['4', '4'],
    ['4', '4'],
  ])
})

// The level comes from a bare number or from the name of a heading style, in other languages too,
// and `\l` asks for the last such heading on the page. Header is no heading style, so that field
// refers to none.
test.each([
  ['STYLEREF 1 \\* MERGEFORMAT', [{ level: 1, isLast: false }]],
  ['STYLEREF "Überschrift 2" \\l', [{ level: 2, isLast: true }]],
  ['STYLEREF "heading 1" \\n', []], // its number
  ['STYLEREF Header', []],
])('a header with %s', async (code, heads) => {
  const archive = openArchive(report())
  const header = 'word/header1.xml'
  const named = archive.text(header)!.replace(words('Harwell Ltd'), field(code.replaceAll('"', '&quot;')))
  const file = writeArchive(
    archive.names.map(name => ({ name, content: name === header ? named : archive.bytes(name)! })),
  )
  const { shown } = cleanCarriedPages((await readDocx(file)).carried)!
  expect(headsIn(shown[header])).toEqual(heads)
  // Recognized or not, the field keeps the text it had, so a header never comes out empty for a
  // code that is not understood.
  expect(JSON.stringify(shown[header])).toContain('"1"') // the words that it showed last
})

test('a header names a heading by its new words once it is translated', async () => {
  const archive = openArchive(report())
  const header = 'word/header1.xml'
  const main = 'word/document.xml'
  // Written as a field of several runs, with its code and its result apart: the result between
  // "separate" and "end" is what may change, and the code must not.
  const head = `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> STYLEREF 1 </w:instrText></w:r>
    <w:r><w:fldChar w:fldCharType="separate"/></w:r>${words('Purpose')}<w:r><w:fldChar w:fldCharType="end"/></w:r>`
  // The outline level alone makes this paragraph a heading of level 1, without any heading style.
  const heading = p(words('Purpose'), '<w:outlineLvl w:val="0"/>')
  const changed = new Map([
    [header, archive.text(header)!.replace(words('Harwell Ltd'), head)],
    [main, archive.text(main)!.replace('<w:body>', `<w:body>${heading}`)],
  ])
  const file = writeArchive(
    archive.names.map(name => ({ name, content: changed.get(name) ?? archive.bytes(name)! })),
  )
  const { content, layout, carried } = await readDocx(file)
  const saved = async (title: string) => {
    // Replaces the title in the document only; the header is in `carried`, so it can learn of the
    // new words solely through saving.
    const doc = JSON.parse(JSON.stringify(content).replace('"Purpose"', JSON.stringify(title)))
    const input = { doc, layout: { ...DEFAULT_LAYOUT, ...layout }, title: '', toc: [], carried }
    const { bytes, isOriginal } = await savedDocx(input)
    expect(isOriginal).toBe(true)
    return openArchive(bytes).text(header)
  }
  // With the title unchanged the header must come back character for character. With a new one,
  // just the field's result differs.
  expect(await saved('Purpose')).toBe(changed.get(header))
  expect(await saved('الغرض')).toBe(changed.get(header)!.replace('Purpose', 'الغرض'))
})
