// Another program's presentation, opened, changed in one place, and saved: all else is to be as it was.
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { describe, expect, test } from 'vitest'
import { type ChartSpec, chartFromTable } from '../../../../drawing'
import { tableFromSpec } from '../../../../insertDialogs/chartGrid'
import {
  type Archive,
  edited,
  faultOfXml,
  openArchive,
  parseXml,
  RELATIONSHIPS,
  readRelationships,
  spansOf,
  writeArchive,
} from '../../../../office'
import { restyle } from '../../../designs'
import { changeTable, redrawn, turnedTable } from '../../../insert'
import {
  backingsOf,
  type Deck,
  type DeckData,
  plainText,
  type RichText,
  resolveTheme,
  type SlideAnimation,
  type SlideData,
  type SlideElement,
  textOf,
} from '../../../model'
import { addLayoutSlide, applyHeaderFooter, applyLayout, changeTheme, resizeSlides } from '../../../structure'
import { body, FRAME, pptxOf, preset, RECT, run, shape, solid, WORDS, xfrm } from '../../../testing/pptx'
import { changed } from '../../../testing/saving'
import { packDeck, unpackDeck } from '../../nativeFormat'
import { unpackPptx } from '../read'
import { handOver } from '../write/handOver'
import { savedPptx } from '.'
import { isAlike } from './check'
import { packRecord } from './record'
import { wordsEdits } from './words'

/**
 * Two click effects, one for paragraph 0 and one for paragraph 1 of the object with id 7. The id
 * has to match POINTS and the slide has to hold both lines, since the effects address them by
 * number. The tests look for this string verbatim in the saved slide, so its line breaks and
 * blanks count as well.
 */
const TIMING = `<p:timing><p:tnLst><p:par><p:cTn id="1" nodeType="tmRoot"><p:childTnLst>${[0, 1]
  .map(
    n => `<p:par><p:cTn presetID="1" presetClass="entr" nodeType="clickEffect"><p:stCondLst><p:cond delay="0"/></p:stCondLst>
    <p:childTnLst><p:set><p:cBhvr><p:cTn dur="1"/><p:tgtEl><p:spTgt spid="7"><p:txEl><p:pRg st="${n}" end="${n}"/></p:txEl></p:spTgt></p:tgtEl></p:cBhvr></p:set></p:childTnLst></p:cTn></p:par>`,
  )
  .join('')}</p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>`
/**
 * The p prefix has to stay last: the row that hides a slide finds the end of the root tag by its
 * closing main"> and puts show="0" in there.
 */
const NAMES = `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`
/**
 * Gives an object made by shape() an id and a name of its own, so that effects can address it and
 * strings of one slide can be told apart. It looks for the literal id="2" tag and replaces the
 * first one; a string without that tag comes back unchanged, which would leave two objects with
 * the same id.
 */
const named = (id: number, xml: string) =>
  xml.replace('<p:cNvPr id="2">', `<p:cNvPr id="${id}" name="n${id}">`)
/**
 * Two paragraphs in a body placeholder, so they are read as items of one list. The kern attribute
 * on the first run is a mark to look for in the file: a new item that takes its look from this
 * line carries kern="1200" too.
 */
const POINTS = named(
  7,
  shape(FRAME, body(run('First', '<a:rPr kern="1200"/>'), run('Second')), '<p:ph type="body"/>'),
)
/**
 * The outline has a dash, a detail that later tests use as proof that the object was edited in
 * place and not written anew. Its width of 9525 EMU is one pixel at 96 per inch, the factor by
 * which the tests turn pixels into file lengths.
 */
const DASHED = named(
  8,
  shape(
    `${xfrm(600, 100, 200, 100) + preset('ellipse') + solid('C00000')}<a:ln w="9525">${solid('112233')}<a:prstDash val="dash"/></a:ln>`,
    body(run('Oval')),
  ),
)
/**
 * Stands first in the first slide, and objects are painted in the order of the file, so it lies
 * under the others.
 */
const LOWEST = named(6, shape(xfrm(0, 500, 100, 100) + preset('cube') + solid('00AA00')))
/**
 * One row of two cells, 200 pixels or 1,905,000 EMU high. The kern of the runs and the marT of the
 * cells are marks: tests count them after a change to see whether new cells took over the settings
 * of old ones.
 */
const ROW = `<a:tr h="${200 * 9525}">${['One', 'Two']
  .map(
    text =>
      `<a:tc><a:txBody><a:p>${run(text, '<a:rPr kern="9"/>')}</a:p></a:txBody><a:tcPr marT="7"/></a:tc>`,
  )
  .join('')}</a:tr>`
/**
 * A graphic frame has its place in p:xfrm where a shape has a:xfrm, so both tags of FRAME are
 * renamed. The grid is left empty here; tests in which column widths matter replace that empty tag
 * with two columns.
 */
const TABLE = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name="T"/></p:nvGraphicFramePr>${FRAME.replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData><a:tbl><a:tblGrid/>${ROW}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
/**
 * What the file is expected to hold once a table gets a shadow. In DrawingML a direction counts
 * 60,000ths of a degree, so 2700000 is 45 degrees, and an alpha of 40000 is 40 percent.
 */
const SHADOW =
  '<a:effectLst><a:outerShdw blurRad="76200" dist="50800" dir="2700000" rotWithShape="0"><a:srgbClr val="000000"><a:alpha val="40000"/></a:srgbClr></a:outerShdw></a:effectLst>'
/**
 * Objects stand in the order given, the effects after the whole tree of shapes. With no motion the
 * slide has no timing element whatever, which the test of the cleared narration compares exactly.
 */
const slideXml = (objects: string, motion = '') =>
  `<p:sld ${NAMES}><p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1"/></p:nvGrpSpPr><p:grpSpPr/>${objects}</p:spTree></p:cSld>${motion}</p:sld>`
/**
 * The last segment of the type is what counts here: readRelationships gives it back as the kind,
 * as in the last test, which picks out the relations whose kind is 'slide'.
 */
const relation = (id: string, kind: string, target: string) =>
  `<Relationship Id="${id}" Type="types/${kind}" Target="${target}"/>`
/**
 * The second slide alone has comments, so that deleting it must take a further part along. The
 * presentation properties hold one element of their own, beside which the settings of a show have
 * to find their place. Slides are known by their relation ids s1 and s2, in that order.
 */
const FILE = pptxOf({
  presentation: '<p:sldMasterIdLst><p:sldMasterId id="2147483700" r:id="m"/></p:sldMasterIdLst>',
  slideIds: ['s1', 's2'],
  layout: shape(RECT, '', '<p:ph type="title"/>'),
  parts: {
    '[Content_Types].xml': `<Types><Default Extension="xml" ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/><Default Extension="rels" ContentType="${RELATIONSHIPS}"/></Types>`,
    '_rels/.rels': `<Relationships>${relation('d', 'officeDocument', 'ppt/presentation.xml')}</Relationships>`,
    'ppt/slide.xml': slideXml(LOWEST + POINTS + DASHED, TIMING),
    'ppt/second.xml': slideXml(
      named(3, shape(FRAME, body(run('Other')))) +
        named(4, shape(RECT, body(run('Below')))) +
        named(5, shape(FRAME, body('<a:endParaRPr lang="de"/>'), '<p:ph type="title"/>')) +
        TABLE,
    ),
    'ppt/comments.xml': '<p:cmLst/>',
    'ppt/_rels/presentation.xml.rels': `<Relationships>${relation('s1', 'slide', 'slide.xml')}${relation('s2', 'slide', 'second.xml')}${relation('m', 'slideMaster', 'master.xml')}${relation('p', 'presProps', 'presProps.xml')}</Relationships>`,
    'ppt/presProps.xml': `<p:presentationPr ${NAMES}><p:clrMru/></p:presentationPr>`,
    'ppt/_rels/second.xml.rels': `<Relationships>${relation('l', 'slideLayout', 'layout.xml')}${relation('c', 'comments', 'comments.xml')}</Relationships>`,
    'ppt/_rels/master.xml.rels': `<Relationships>${relation('l', 'slideLayout', 'layout.xml')}${relation('t', 'theme', 'theme/theme1.xml')}</Relationships>`,
  },
})

/**
 * Walks the tree and returns new nodes, leaving the old ones as they were. In each text node the
 * first occurrence is replaced, so a word split over two nodes stays as it is. With two empty
 * strings the words do not change and the result is a copy whose nodes can be altered.
 */
const retyped = (node: RichText, from: string, to: string): RichText => ({
  ...node,
  ...(node.text && { text: node.text.replace(from, to) }),
  ...(node.content && { content: node.content.map(each => retyped(each, from, to)) }),
})
/**
 * Types over a word as a user would: the first object, from the first slide on and from the bottom
 * of each slide up, whose text holds the word gets the new text, and the search ends there. Later
 * occurrences in other objects stay.
 */
function type(deck: Deck, from: string, to: string) {
  for (const { id, els } of deck.all())
    for (const el of els)
      if (plainText(el.text).includes(from))
        return deck.updateEl(id, el.id, { text: retyped(el.text!, from, to) })
  // Without this, a word that is not in the deck would leave it unchanged, and a test that expects
  // little to differ could pass for the wrong reason.
  throw new Error(from)
}
/**
 * The lowest object whose words include these. The exclamation mark hides an undefined result from
 * the compiler, so a wrong word fails at the first use of the object.
 */
const elOf = (slide: SlideData, words: string) =>
  slide.els.find(({ text }) => plainText(text).includes(words))!

/**
 * One list per slide with one entry per object, an object without text included. Comparing two of
 * these therefore checks the order of slides and of objects as well as their words.
 */
const wordsOf = ({ slides }: DeckData) => slides.map(({ els }) => els.map(({ text }) => plainText(text)))

/**
 * The file before any change. Tests read parts from it and compare the signs of their own archive
 * with it, so it must not be written to.
 */
const before = openArchive(FILE)
/**
 * Both slides as strings. An expected result is made from them by replace, so it says exactly
 * which characters may differ; if the searched string is not there, replace returns the slide as
 * it was.
 */
const [FIRST, SECOND] = ['ppt/slide.xml', 'ppt/second.xml'].map(name => before.text(name)!)

// Each row has a name, a change, and the two slide parts expected after saving. The row that moves
// a slide expects both parts untouched, because the order of slides is kept in the presentation
// part.
test.each<[string, (deck: Deck, first: SlideData, second: SlideData) => unknown, string, string]>([
  ['nothing', () => undefined, FIRST, SECOND],
  ['a word', deck => type(deck, 'First', 'Next'), FIRST.replace('First', 'Next'), SECOND],
  ['the order', (deck, first) => deck.move(first.id, 1), FIRST, SECOND],
  [
    'a frame',
    (deck, first) => deck.updateEl(first.id, elOf(first, 'Oval').id, { x: 610 }),
    FIRST.replace(`x="${600 * 9525}" y="${100 * 9525}"`, `x="${610 * 9525}" y="${100 * 9525}"`),
    SECOND,
  ],
  [
    'an object less',
    (deck, first) => deck.removeEls(first.id, [elOf(first, 'Oval').id]),
    FIRST.replace(DASHED, ''),
    SECOND,
  ],
  [
    'a slide hidden',
    (deck, first) => deck.setSlide(first.id, { hidden: true }),
    FIRST.replace('main">', 'main" show="0">'),
    SECOND,
  ],
  [
    'a word in bold',
    (deck, _first, second) => {
      // The same words as in the file, in nodes made afresh, so that bold is the one difference.
      // The edit may then touch the properties of that run alone: b="1" goes into the rPr that is
      // already there.
      const text = retyped(textOf(['Other']), '', '')
      text.content![0].content![0].marks = [{ type: 'bold' }]
      deck.updateEl(second.id, elOf(second, 'Other').id, { text })
    },
    FIRST,
    SECOND.replace('<a:rPr/><a:t>Other', '<a:rPr b="1"/><a:t>Other'),
  ],
  [
    'the language',
    deck => type(deck, 'Other', 'سعر (SAR).'),
    FIRST,
    SECOND.replace('<a:r><a:rPr/><a:t>Other', '<a:pPr algn="l" rtl="1"/><a:r><a:rPr/><a:t>سعر (SAR).'),
  ],
  [
    'the colour of a shape, with that of its words',
    (deck, first) => deck.updateEl(first.id, elOf(first, 'Oval').id, { fill: '#ffffcc', color: undefined }),
    FIRST.replace('C00000', 'FFFFCC').replace(
      '<a:rPr/><a:t>Oval',
      `<a:rPr>${solid('2B2F36')}</a:rPr><a:t>Oval`,
    ),
    SECOND,
  ],
  [
    'the colour of an outline',
    (deck, first) => deck.updateEl(first.id, elOf(first, 'Oval').id, { line: '#445566' }),
    FIRST.replace('112233', '445566'),
    SECOND,
  ],
  [
    'a copy of an object on another slide',
    (deck, first, second) => {
      // The copy has no id yet, and from names the object that it was made of. That link is what
      // lets the file have the dash and the name of the original, which the expected string takes
      // from DASHED. Its id there is 10, one more than the 9 of the table, the highest on that
      // slide.
      const el = elOf(first, 'Oval')
      deck.addEl(second.id, { ...el, id: undefined, from: el.id, x: 610 })
    },
    FIRST,
    SECOND.replace(
      TABLE,
      TABLE + DASHED.replace('id="8"', 'id="10"').replace(`x="${600 * 9525}"`, `x="${610 * 9525}"`),
    ),
  ],
  [
    'the shadow and the height of a table',
    (deck, _first, second) => {
      // The table is the last object of the slide. Its frame doubles from 200 to 400 pixels, and
      // the single row has to double with it. The pattern in the expected text finds the last cy
      // of the slide by demanding that no other follows, and that is the one of the table's frame.
      const { id, h } = second.els.at(-1)!
      deck.updateEl(second.id, id, { shadow: true, h: 2 * h })
    },
    FIRST,
    SECOND.replace('<a:tbl>', `<a:tbl><a:tblPr>${SHADOW}</a:tblPr>`)
      .replace(/cy="\d+"(?=(?:(?!cy=").)*$)/, `cy="${400 * 9525}"`)
      .replace(`h="${200 * 9525}"`, `h="${400 * 9525}"`),
  ],
  [
    'a cell',
    (deck, _first, second) => {
      // The one cell that differs from the old rows is to be written; 'One' is given again because
      // rows are replaced as a whole.
      const el = second.els.find(({ table }) => table)!
      deck.updateEl(second.id, el.id, { table: { ...el.table!, rows: [['One', 'Three']] } })
    },
    FIRST,
    SECOND.replace('Two', 'Three'),
  ],
  [
    'a cell, and the height that its words ask for',
    (deck, _first, second) => {
      // Frame and row heights are given together, as when words need more room. The row must end
      // at 400 pixels: stretching it with the frame on top of the height it was given would make
      // it 800.
      const { id, h, table } = second.els.find(({ table }) => table)!
      const higher = { ...table!, rows: [['One', 'Three']], heights: [2 * h] }
      deck.updateEl(second.id, id, { table: higher, h: 2 * h })
    },
    FIRST,
    SECOND.replace('Two', 'Three')
      .replace(/cy="\d+"(?=(?:(?!cy=").)*$)/, `cy="${400 * 9525}"`)
      .replace(`h="${200 * 9525}"`, `h="${400 * 9525}"`),
  ],
  [
    'a row',
    (deck, _first, second) => {
      // The new row comes from changeTable, which also says how high the table is now, and the
      // words are set in the same update. The file has to recognise the old row with 'Six' in it
      // and a second one below, instead of two rows written from nothing.
      const el = second.els.find(({ table }) => table)!
      // The row that is added copies the settings of the one above. Its empty cell has no run left
      // to hold them, so the expected XML moves kern="9" to endParaRPr, and the cy of the frame is
      // doubled for two rows of the same height.
      const { table, h } = changeTable(el, 'rowBelow', { row: 0, col: 0 })!
      deck.updateEl(second.id, el.id, {
        table: {
          ...table!,
          rows: [
            ['One', 'Six'],
            ['', 'Two'],
          ],
        },
        h,
      })
    },
    FIRST,
    SECOND.replace(
      TABLE,
      TABLE.replace('Two', 'Six')
        .replace(
          '</a:tbl>',
          `${ROW.replace('<a:r><a:rPr kern="9"/><a:t>One</a:t></a:r>', '<a:endParaRPr kern="9"/>')}</a:tbl>`,
        )
        .replace(/(cy=")(\d+)/, (_all, head, cy) => head + 2 * cy),
    ),
  ],
  [
    'an empty box',
    (deck, _first, second) => {
      // The title is the one placeholder on this slide and has no run, just the properties for
      // text to come. The new run must take lang="de" from there, and the endParaRPr stays behind
      // it.
      const el = second.els.find(({ ph }) => ph)!
      deck.updateEl(second.id, el.id, { text: textOf(['New']) })
    },
    FIRST,
    SECOND.replace('<a:endPara', '<a:r><a:rPr lang="de"/><a:t>New</a:t></a:r><a:endPara'),
  ],
])('%s changed: only that is written', async (_name, change, first, second) => {
  // Both slides are looked up before the change runs, so a row that moves or edits them still
  // holds the right ones.
  const { archive } = await changed(FILE, deck => change(deck, deck.all()[0], deck.all()[1]))
  expect(archive.text('ppt/slide.xml')).toBe(first)
  expect(archive.text('ppt/second.xml')).toBe(second)
  // Three parts are left out: the slides, which were compared as text above, and the presentation,
  // which a moved slide does change. The names come from the old file, so this finds parts that
  // were altered or dropped, not ones that were added.
  const others = before.names.filter(name => !/slide\.xml$|second\.xml$|presentation\.xml$/.test(name))
  expect(others.filter(name => archive.signOf(name) !== before.signOf(name))).toEqual([])
})

const PICTURE = 'data:image/png;base64,iVBORw0KGgo='

test('lines of a new box are as far apart in the file as here, whatever its master has for them', async () => {
  const { archive } = await changed(FILE, deck => {
    deck.addEl(deck.ids()[0], { kind: 'text', x: 0, y: 0, w: 90, h: 90, text: textOf(['New']) })
  })
  // The inner group refuses to run past another pPr, so the match begins at the paragraph settings
  // nearest before 'New'. Without it the s flag would let the match begin at the first paragraph
  // of the slide, and settings of other lines would count as its own.
  const [, line] = /(<a:pPr(?:(?!<a:pPr).)*)<a:t>New/s.exec(archive.text('ppt/slide.xml')!)!
  expect(line).toContain('<a:lnSpc><a:spcPct val="100000"/>')
})

test('what is new stands among the old, and what was deleted leaves nothing behind', async () => {
  // The order matters: the notes and both new objects are set before the slide is duplicated, so
  // the copy has them too. Then the old second slide goes, and an empty one from the layout takes
  // the third place.
  const { archive, bytes, data } = await changed(FILE, deck => {
    const [first, second] = deck.all()
    deck.setSlide(first.id, { notes: 'Breathe' })
    deck.addEl(first.id, { kind: 'text', x: 0, y: 0, w: 300, h: 60, text: textOf(['Added']) }, 2)
    deck.addEl(first.id, { kind: 'ink', x: 40, y: 400, w: 90, h: 30, path: 'M0 0L90 30', src: PICTURE })
    deck.duplicate(first.id)
    deck.remove([second.id])
    addLayoutSlide(deck, 'titleOnly', 2)
  })
  // Reading the saved bytes again must give the same words in the same order as the deck had,
  // which also shows that the added text stands between the old objects and not behind them.
  const again = await unpackPptx(bytes, async src => src)
  expect(wordsOf(again.deck)).toEqual(wordsOf(data))
  expect(again.deck.slides.map(({ notes }) => notes)).toEqual(['Breathe', 'Breathe', undefined])
  // The pattern also covers the relations part of the second slide, so neither the slide, its
  // comments nor the list of its links may be left.
  expect(archive.names.filter(name => /second|comments/.test(name))).toEqual([])
  // Follows each link from each remaining part under ppt/ and demands that its target is there. A
  // link to a deleted part would make other programs call the file damaged.
  for (const name of archive.names.filter(each => each.startsWith('ppt/') && !each.endsWith('.rels')))
    for (const { target } of readRelationships(archive, name).values()) expect(archive.has(target)).toBe(true)
  // The oval and the effects are still there character by character, though objects were added to
  // the slide. Had the old objects been given new ids, spid="7" in the effects would point
  // elsewhere.
  expect(archive.text('ppt/slide.xml')).toContain(DASHED)
  expect(archive.text('ppt/slide.xml')).toContain(TIMING)
})

/**
 * A colour by its name in the theme, in contrast to solid(), which fixes it. Tests of another
 * design turn on this difference.
 */
const scheme = (name: string) => `<a:solidFill><a:schemeClr val="${name}"/></a:solidFill>`
/**
 * Makes a variant of the base file: a part of the same name is replaced, any other name is added
 * at the end. The Set keeps a replaced name from being listed twice. Since ?? and not || chooses,
 * an empty string counts as content.
 */
const withParts = (parts: Record<string, string>) => {
  const names = [...new Set([...before.names, ...Object.keys(parts)])]
  return writeArchive(names.map(name => ({ name, content: parts[name] ?? before.bytes(name)! })))
}

// The two columns are 150 pixels wide each, 300 together. With a third column the frame keeps its
// width, so each must come out at 100.
test('a table that gets a column and a row keeps its style, and the looks of its cells', async () => {
  const style = '<a:tblPr firstRow="1"><a:tableStyleId>{5}</a:tableStyleId></a:tblPr>'
  const grid = `<a:tblGrid>${`<a:gridCol w="${150 * 9525}"/>`.repeat(2)}</a:tblGrid>`
  const file = withParts({ 'ppt/second.xml': SECOND.replace('<a:tblGrid/>', style + grid) })
  const { archive } = await changed(file, deck => {
    const [, { id, els }] = deck.all()
    const el = els.find(({ table }) => table)!
    // The result of the first change is laid over the element before the second one is made. Taken
    // from the bare element, the second would start from two columns and lose the new one.
    const wider = { ...el, ...changeTable(el, 'colBefore', { row: 0, col: 1 }) }
    const { table, h } = changeTable(wider, 'rowBelow')!
    const rows = [
      ['One', 'New', 'Two'],
      ['1', '', '2'],
    ]
    deck.updateEl(id, el.id, { table: { ...table!, rows }, h })
  })
  const [table] = archive.text('ppt/second.xml')!.match(/<a:tbl>.*<\/a:tbl>/s)!
  expect(table).toContain(style)
  expect(table.match(/(?<=gridCol w=")\d+/g)).toEqual(Array(3).fill(String(100 * 9525)))
  // Lists the words of the cells in reading order, with endPara for a cell that is empty. That
  // shows at once that the old words moved to their new columns and that the empty cell was
  // written properly.
  expect(table.match(/(?<=<a:t>)\w+|endPara/g)).toEqual(['One', 'New', 'Two', '1', 'endPara', '2'])
  // Three columns by two rows are six cells, and each must have the mark, though the file had it
  // in just two. New cells have to take the settings of a neighbour.
  expect(table.match(/kern="9"/g)).toHaveLength(6)
  expect(table.match(/marT="7"/g)).toHaveLength(6)
})

test('a table with joined cells that gets a row keeps its style', async () => {
  const style = '<a:tblPr firstRow="1"><a:tableStyleId>{5}</a:tableStyleId></a:tblPr>'
  const grid = `<a:tblGrid>${`<a:gridCol w="${150 * 9525}"/>`.repeat(2)}</a:tblGrid>`
  // The replacement hits the first cell alone, so this cell has a colour and its neighbour keeps
  // marT. The next step then joins them: the first cell gets a span of two, and the second, found
  // by the closing tag before it, is marked as covered by it.
  const painted = ROW.replace('<a:tcPr marT="7"/>', `<a:tcPr>${solid('F2B134')}</a:tcPr>`)
  const sum = painted
    .replace('<a:tc>', '<a:tc gridSpan="2">')
    .replace(/(?<=<\/a:tc>)<a:tc>/, '<a:tc hMerge="1">')
  // The table now has three rows: the plain one from TABLE, another like it, and the joined one
  // last. The new row goes in after the second, just above the joined cells, which have to stay
  // joined one row further down.
  const file = withParts({
    'ppt/second.xml': SECOND.replace('<a:tblGrid/>', style + grid).replace(
      '</a:tbl>',
      `${ROW + sum}</a:tbl>`,
    ),
  })
  const { archive } = await changed(file, deck => {
    const [, { id, els }] = deck.all()
    const el = els.find(({ table }) => table)!
    deck.updateEl(id, el.id, changeTable(el, 'rowBelow', { row: 1, col: 0 })!)
  })
  const [table] = archive.text('ppt/second.xml')!.match(/<a:tbl>.*<\/a:tbl>/s)!
  expect([table.includes(style), table.match(/<a:tr /g)?.length]).toEqual([true, 4])
})

test('a table that is typed over in the other language and turned round keeps its style and its borders', async () => {
  // The style begins after the opening tag of tblPr, so that the attributes of that tag can be
  // checked apart from it: turning the table has to add rtl="1" there and leave firstRow and the
  // style id as they were.
  const style = '<a:tableStyleId>{5}</a:tableStyleId></a:tblPr>'
  const grid = `<a:tblGrid>${`<a:gridCol w="${150 * 9525}"/>`.repeat(2)}</a:tblGrid>`
  const figures = ROW.replace('One', 'Tea').replace('Two', '4')
  const file = withParts({
    'ppt/second.xml': SECOND.replace('<a:tblGrid/>', `<a:tblPr firstRow="1">${style}${grid}`).replace(
      '</a:tbl>',
      `${figures}${figures}</a:tbl>`,
    ),
  })
  const { archive, bytes, data } = await changed(file, deck => {
    const [, { id, els }] = deck.all()
    const el = els.find(({ table }) => table)!
    // Replaces the headings alone. The rows typed over come last in the spread below, so they win
    // over those from turnedTable, while its other changes stay. Two changes in one save are
    // harder to trace to the old rows than one at a time.
    const rows = el.table!.rows.with(0, ['واحد', 'اثنان'])
    deck.updateEl(id, el.id, { dir: 'rtl', table: { ...turnedTable(el.table!), rows } })
  })
  const [table] = archive.text('ppt/second.xml')!.match(/<a:tbl>.*<\/a:tbl>/s)!
  expect(table).toContain(`<a:tblPr firstRow="1" rtl="1">${style}`)
  expect(table.match(/marT="7"/g)).toHaveLength(6)
  const tableIn = ({ slides }: DeckData) => slides[1].els.find(({ table }) => table)!
  const [now, was] = [tableIn((await unpackPptx(bytes, async src => src)).deck), tableIn(data)]
  expect([now.dir, now.table!.rows]).toEqual(['rtl', was.table!.rows])
  // The side of the first cell in each row, where a cell that says nothing counts as right, the
  // side where a right-to-left table begins. So a file that leaves the side out and one that
  // spells out 'right' compare as equal.
  const sides = ({ table }: SlideElement) =>
    table!.rows.map((_row, r) => table!.looks?.[r]?.[0]?.align ?? 'right')
  expect(sides(now)).toEqual(sides(was))
})

test('an Arabic table of LibreOffice, which names no direction, runs as the user has turned it', async () => {
  // Changes the runs of the table cells alone, which kern="9" tells from the other text of the
  // slide. Paragraphs now say that they run from right to left, but the table itself still says
  // nothing.
  const arabic = (xml: string) =>
    xml.replace(/(<a:r><a:rPr kern="9"\/><a:t>)(One|Two)/g, '<a:pPr algn="r" rtl="1"/>$1دواء')
  const file = withParts({
    'ppt/second.xml': arabic(SECOND),
    'docProps/app.xml': '<Properties><Application>LibreOffice/7.4</Application></Properties>',
  })
  // The first expectation shows that the direction was drawn from the words, as the table names
  // none. Once the user turns it, the file has to state the new direction, or reading it again
  // would draw the old one from the same words.
  const { bytes } = await changed(file, deck => {
    const [, { id, els }] = deck.all()
    const el = els.find(({ table }) => table)!
    expect(el.dir).toBe('rtl')
    deck.updateEl(id, el.id, { dir: 'ltr', table: turnedTable(el.table!) })
  })
  const { deck } = await unpackPptx(bytes, async src => src)
  expect(deck.slides[1].els.find(({ table }) => table)!.dir).toBe('ltr')
})

test('a table that loses its first column and gets another at the end keeps what only the file knows of the one between', async () => {
  const grid = `<a:tblGrid>${`<a:gridCol w="${150 * 9525}"/>`.repeat(2)}</a:tblGrid>`
  // Gives the last cell of each row a mark that differs from the first, by looking for the end of
  // the row behind it. With equal marks the test could not tell which of the two columns the file
  // kept.
  const own = (xml: string) => xml.replace(/marT="7"(?=\/><\/a:tc><\/a:tr>)/g, 'marT="8"')
  const file = withParts({ 'ppt/second.xml': own(SECOND.replace('<a:tblGrid/>', grid)) })
  const { archive } = await changed(file, deck => {
    const [, { id, els }] = deck.all()
    const el = els.find(({ table }) => table)!
    // After the first column is deleted, the one with 'Two' has index 0, which is why the next
    // change asks for a column after 0. The number of columns is two before and after, so counting
    // them would show no change; 'Two' must still be matched to its old cell.
    const less = { ...el, ...changeTable(el, 'delCol', { row: 0, col: 0 }) }
    deck.updateEl(id, el.id, changeTable(less, 'colAfter', { row: 0, col: 0 })!)
  })
  const [table] = archive.text('ppt/second.xml')!.match(/<a:tbl>.*<\/a:tbl>/s)!
  // Both cells have 8: the kept one because it was the second in the file, the new one because it
  // is modelled on its neighbour. Matching by position would have put 'Two' into the cell with 7.
  expect(table.match(/(?<=<a:t>)\w+|endPara|marT="\d"/g)).toEqual(['Two', 'marT="8"', 'endPara', 'marT="8"'])
})

test('a table with joined cells whose headings move on by one column has only other words', async () => {
  const style = '<a:tblPr firstRow="1"><a:tableStyleId>{5}</a:tableStyleId></a:tblPr>'
  const grid = `<a:tblGrid>${`<a:gridCol w="${150 * 9525}"/>`.repeat(2)}</a:tblGrid>`
  // Joins the cells of the middle row. The covered cell keeps its text 'Two' in the file, which is
  // why six words are expected at the end.
  const joined = ROW.replace('<a:tc>', '<a:tc gridSpan="2">').replace(
    /(?<=<\/a:tc>)<a:tc>/,
    '<a:tc hMerge="1">',
  )
  const file = withParts({
    'ppt/second.xml': SECOND.replace('<a:tblGrid/>', style + grid).replace(
      '</a:tbl>',
      `${joined}${ROW}</a:tbl>`,
    ),
  })
  const { archive } = await changed(file, deck => {
    const [, { id, els }] = deck.all()
    const { id: table, table: was } = els.find(({ table }) => table)!
    // 'Two' moves from the second heading to the first and 'Three' comes after it, which looks the
    // same as a column deleted in front and one added behind. The lower rows did not move, so it
    // has to be written as new words in the old cells; moving cells would also tear the joined
    // ones apart.
    deck.updateEl(id, table, { table: { ...was!, rows: [['Two', 'Three'], ...was!.rows.slice(1)] } })
  })
  const [table] = archive.text('ppt/second.xml')!.match(/<a:tbl>.*<\/a:tbl>/s)!
  expect(table).toContain(style)
  expect(table.match(/(?<=<a:t>)\w+/g)).toEqual(['Two', 'Three', 'One', 'Two', 'One', 'Two'])
})

test('effects of single lines follow them into the file, and stay the same effects', async () => {
  const { archive } = await changed(FILE, deck => {
    const slide = deck.all()[0]
    // Both lines are items of one list in the object. The new item is a copy of the first with
    // other words, so whatever the first has on it besides its content goes along.
    const el = slide.els.find(({ text }) => plainText(text).includes('Second'))!
    const [list] = el.text!.content!
    const [first, ...others] = list.content!
    const added = { ...first, content: textOf(['New']).content }
    const content = [{ ...list, content: [first, added, ...others] }]
    deck.updateEl(slide.id, el.id, { text: { ...el.text!, content } })
  })
  const xml = archive.text('ppt/slide.xml')!
  expect(xml).toMatch(/First.*New.*Second/s)
  const [sequence] = xml.match(/<p:seq\b.*<\/p:seq>/s)!
  // Two effects before, two after. 'New' is now shown together with 'First', so that range runs
  // from 0 to 1, and 'Second' moved down a line, from 1 to 2. Numbers left as they were would have
  // shown 'New' with the effect of 'Second'.
  expect(sequence.match(/<p:pRg[^>]*>/g)).toEqual(['<p:pRg st="0" end="1"/>', '<p:pRg st="2" end="2"/>'])
})

test('a new item looks like those of its level, and like its list where there are none', async () => {
  // Levels in the file count from 0, so lvl="1" is the second one. Its kern of 5 differs from the
  // 1200 of the first level, and that tells afterwards from which line a new item took its look.
  const inner = `<a:p><a:pPr lvl="1"/>${run('Inner', '<a:rPr kern="5"/>')}</a:p>`
  const file = withParts({ 'ppt/slide.xml': FIRST.replace('</a:p></p:txBody>', `</a:p>${inner}</p:txBody>`) })
  const { archive } = await changed(file, deck => {
    const slide = deck.all()[0]
    const el = elOf(slide, 'Inner')
    const [list] = el.text!.content!
    // An item holds its paragraph first and any deeper list after it. Nested in each other, the
    // three new items lie on levels 0, 1 and 2.
    const item = (text: string, ...more: RichText[]): RichText => ({
      type: 'listItem',
      content: [...textOf([text]).content!, ...more],
    })
    const listed = (...content: RichText[]): RichText => ({ type: 'bulletList', content })
    const added = item('New', listed(item('Below', listed(item('Deepest')))))
    const content = [{ ...list, content: [added, ...list.content!] }]
    deck.updateEl(slide.id, el.id, { text: { ...el.text!, content } })
  })
  const xml = archive.text('ppt/slide.xml')!
  // The item on the second level equals 'Inner' but for its word. No line of the box was on the
  // third level, so 'Deepest' gets lvl="2" and the kern of the first item of the list.
  expect(xml).toContain(inner.replace('Inner', 'Below'))
  expect(xml).toMatch(/<a:pPr lvl="2"\/><a:r><a:rPr kern="1200"[^>]*><a:t>Deepest/)
})

test('a bullet whose colour went has that of its words', async () => {
  // One paragraph with a gap for the colour of its bullet, used for the file and again for what is
  // expected. That way margin, sign and kern are checked along with the colour.
  const item = (color: string) =>
    `<a:p><a:pPr marL="9">${color}<a:buChar char="-"/></a:pPr>${run('Item', '<a:rPr kern="5"/>')}</a:p>`
  const words = `<p:txBody><a:bodyPr/>${item('<a:buClr><a:srgbClr val="102040"/></a:buClr>')}</p:txBody>`
  const file = withParts({ 'ppt/slide.xml': slideXml(named(3, shape(FRAME, words))) })
  const { archive } = await changed(file, deck => {
    const [slide] = deck.all()
    const { id, text } = elOf(slide, 'Item')
    // The colour is part of the string that describes the bullet, after its sign, so cutting it
    // out of the JSON leaves the sign alone. Simply leaving out the colour in the file could let
    // one from a layout or master through; buClrTx says outright that the bullet follows its
    // words.
    const plain = JSON.parse(JSON.stringify(text).replace('#102040', ''))
    deck.updateEl(slide.id, id, { text: plain })
  })
  expect(archive.text('ppt/slide.xml')).toContain(item('<a:buClrTx/>'))
})

test('lines that get bullets keep their level and all else that the file says of them', async () => {
  // Spacing before the line and kern are marks that the edit does not mention. The settings differ
  // between the two lines so that neither can be mistaken for the other.
  const line = (text: string, settings: string, bullet: string) =>
    `<a:p><a:pPr ${settings}><a:spcBef><a:spcPts val="850"/></a:spcBef>${bullet}</a:pPr>${run(text, '<a:rPr kern="5"/>')}</a:p>`
  const top = 'marL="324000" indent="-324000"'
  const inner = line('Inner', 'lvl="1" marL="648000" indent="-288000"', '<a:buChar char="-"/>')
  const words = `<p:txBody><a:bodyPr/>${line('Top', top, '<a:buNone/>')}${inner}</p:txBody>`
  const file = withParts({ 'ppt/slide.xml': slideXml(named(3, shape(FRAME, words))) })
  const { archive } = await changed(file, deck => {
    const slide = deck.all()[0]
    const el = elOf(slide, 'Top')
    // 'Top' is read as a plain paragraph and 'Inner' as a list, for one has buNone and the other a
    // sign. Putting both into one item makes 'Top' a bullet with 'Inner' below it, which is the
    // level that 'Inner' has in the file already, so its paragraph must stay as it was.
    const [first, list] = el.text!.content!
    const content = [{ type: 'bulletList', content: [{ type: 'listItem', content: [first, list] }] }]
    deck.updateEl(slide.id, el.id, { text: { ...el.text!, content } })
  })
  const xml = archive.text('ppt/slide.xml')!
  expect(xml).toContain(inner)
  expect(xml).toMatch(
    /<a:spcPts val="850"\/><\/a:spcBef>.*<a:buChar char="•"\/><\/a:pPr><a:r><a:rPr kern="5"\/><a:t>Top/,
  )
})

test('an item that is moved in has its place and its bullet in the file, whose levels say nothing', async () => {
  // Both lines have the same margin and no level, the way some programs write lists. When one is
  // moved in, there is no line of the second level to copy from.
  const item = (text: string) =>
    `<a:p><a:pPr marL="324000" indent="-324000"><a:buChar char="■"/></a:pPr>${run(text, '<a:rPr kern="5"/>')}</a:p>`
  const words = `<p:txBody><a:bodyPr/>${item('Top')}${item('Inner')}</p:txBody>`
  const file = withParts({ 'ppt/slide.xml': slideXml(named(3, shape(FRAME, words))) })
  const { archive } = await changed(file, deck => {
    const [slide] = deck.all()
    const { id, text } = elOf(slide, 'Top')
    const [list] = text!.content!
    const [top, inner] = list.content!
    const line = { ...inner.content![0], attrs: { bullet: '–', room: '0 0 250 100' } }
    const within = { type: 'bulletList', content: [{ type: 'listItem', content: [line] }] }
    // The second item becomes a list within the first, and the outer list is left with one item.
    // The paragraph itself is reused, so its words and their look stay.
    const content = [{ ...list, content: [{ ...top, content: [...top.content!, within] }] }]
    deck.updateEl(slide.id, id, { text: { ...text!, content } })
  })
  const [, settings] = /Top.*<a:pPr([^>]*)>.*char="–"\/><\/a:pPr><a:r><a:rPr kern="5"\/><a:t>Inner/s.exec(
    archive.text('ppt/slide.xml')!,
  )!
  // Each attribute is sought by a lookahead, so their order is free. The margin has to be above
  // zero and the indent below it, because a bare lvl="1" would leave the line without a place of
  // its own where the levels of the file set none.
  expect(settings).toMatch(/(?=.*lvl="1")(?=.*marL="[1-9])(?=.*indent="-)/)
})

test('effects that nobody changed stay as they are, also those that only the file knows', async () => {
  // One builder for both kinds: the two differ in how they start and in the preset that names
  // them. The second is a media call on another object, which does not count among the effects of
  // the slide that a user can edit.
  const effect = (spid: number, start: string, how: string) =>
    `<p:par><p:cTn id="${spid}" ${how} fill="hold" nodeType="${start}Effect"><p:stCondLst><p:cond delay="0"/></p:stCondLst><p:childTnLst><p:set><p:cBhvr><p:cTn id="9" dur="1"/><p:tgtEl><p:spTgt spid="${spid}"/></p:tgtEl></p:cBhvr></p:set></p:childTnLst></p:cTn></p:par>`
  const strange = effect(8, 'click', 'presetID="52" presetClass="entr"')
  const call = effect(6, 'with', 'presetID="1" presetClass="mediacall"')
  const clip =
    '<p:video><p:cMediaNode><p:cTn id="4"/><p:tgtEl><p:spTgt spid="6"/></p:tgtEl></p:cMediaNode></p:video>'
  const motion = `<p:timing><p:tnLst><p:par><p:cTn id="1" nodeType="tmRoot"><p:childTnLst><p:seq><p:cTn id="2" nodeType="mainSeq"><p:childTnLst>${strange + call}</p:childTnLst></p:cTn></p:seq>${clip}</p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>`
  const file = withParts({ 'ppt/slide.xml': slideXml(LOWEST + POINTS + DASHED, motion) })
  // Saves with changed effects and gives back the slide with what could not be kept. The ids of
  // the time nodes are taken out, since adding an effect may number them anew; what stays is
  // compared with strings treated in the same way by plain().
  const withAnims = async (change: (anims: SlideAnimation[], other: string) => SlideAnimation[]) => {
    const { archive, gone } = await changed(file, deck => {
      const [slide] = deck.all()
      deck.setSlide(slide.id, { anims: change(slide.anims!, elOf(slide, 'First').id) })
    })
    return [archive.text('ppt/slide.xml')!.replace(/(<p:cTn) id="\d+"/g, '$1'), gone] as const
  }
  const plain = (xml: string) => xml.replace(/(<p:cTn) id="\d+"/g, '$1')
  const added = { id: 'a', type: 'entr', effect: 'fade', start: 'click', dur: 0.5, delay: 0 } as const
  // An effect is put in front of the old ones. Preset 52 and the media call must come through as
  // they were, next to exactly one new preset 10, and nothing is reported as lost.
  const [more, none] = await withAnims((anims, el) => [{ ...added, el }, ...anims])
  expect(more).toContain(plain(strange + call))
  expect(more).toContain(plain(clip))
  expect([more.match(/presetID="10"/g)?.length, none]).toEqual([1, []])
  // Now the strange effect itself is changed to last 3 seconds. It has to be written as an effect
  // of this program, so preset 52 is gone and the loss is reported, while the media call, which
  // nobody touched, remains.
  const [changedOne, gone] = await withAnims(([anim]) => [{ ...anim, dur: 3 }])
  expect(changedOne).not.toContain('presetID="52"')
  expect([changedOne.includes(plain(call)), gone]).toEqual([true, ['حركات لا توجد في هذا البرنامج']])
})

test.each([
  ['straight', 'M 0 0 L 0.25 0 E', []],
  ['curved', 'M 0 0 C 0.1 0.1 0.2 0.1 0.25 0 E', ['حركات لا توجد في هذا البرنامج']],
])('a %s path that leads elsewhere by now', async (_kind, path, lost) => {
  const effect = `<p:par><p:cTn presetID="0" presetClass="path" nodeType="clickEffect"><p:childTnLst><p:animMotion path="${path}"><p:cBhvr><p:cTn dur="900"/><p:tgtEl><p:spTgt spid="8"/></p:tgtEl></p:cBhvr></p:animMotion></p:childTnLst></p:cTn></p:par>`
  const file = withParts({
    'ppt/slide.xml': slideXml(
      DASHED,
      `<p:timing><p:tnLst><p:par><p:cTn nodeType="tmRoot"><p:childTnLst>${effect}</p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>`,
    ),
  })
  const { archive, gone } = await changed(file, deck => {
    const [{ id, anims }] = deck.all()
    // Dropping way removes the path that was read, and opt gives a direction in its place. The
    // file then has a straight path upwards, with a negative y. A straight path loses nothing by
    // that, whereas the bends of a curved one cannot be kept, so the second row expects a message.
    deck.setSlide(id, { anims: anims!.map(({ way: _way, ...anim }) => ({ ...anim, opt: 'up' })) })
  })
  expect(archive.text('ppt/slide.xml')).toMatch(/path="M 0 0 L 0 -0/)
  expect(gone).toEqual(lost)
})

test('a narration that is cleared leaves the file with all that started it', async () => {
  const target = '<p:tgtEl><p:spTgt spid="5"/></p:tgtEl>'
  // The sound is a picture object with a link to the audio file. It is read as the narration of
  // the slide and not as an object, so two objects are counted below, not three.
  const speaker = `<p:pic><p:nvPicPr><p:cNvPr id="5" name="Sound"/><p:cNvPicPr/><p:nvPr><a:audioFile r:link="said"/></p:nvPr></p:nvPicPr><p:spPr>${xfrm(0, 0, 50, 50)}</p:spPr></p:pic>`
  // The sound is named twice in the timing: by the command that starts it and by the media node
  // marked as narration. The length of 2500 milliseconds is read as 2.5 seconds.
  const timing = `<p:timing><p:tnLst><p:par><p:cTn id="1" nodeType="tmRoot"><p:childTnLst><p:par><p:cTn id="2" presetClass="mediacall"><p:childTnLst><p:cmd cmd="playFrom(0.0)"><p:cBhvr><p:cTn id="3" dur="2500"/>${target}</p:cBhvr></p:cmd></p:childTnLst></p:cTn></p:par><p:audio isNarration="1"><p:cMediaNode><p:cTn id="4"/>${target}</p:cMediaNode></p:audio></p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>`
  const file = withParts({
    'ppt/slide.xml': slideXml(LOWEST + speaker + DASHED, timing),
    'ppt/_rels/slide.xml.rels': `<Relationships>${relation('said', 'audio', 'said.wav')}</Relationships>`,
    'ppt/said.wav': 'RIFF',
  })
  const { archive } = await changed(file, deck => {
    const [{ id, narration, els }] = deck.all()
    expect([narration?.dur, els.length]).toEqual([2.5, 2])
    deck.setSlide(id, { narration: null })
  })
  // The slide equals one that never had a sound: no object, no timing element left empty, and no
  // audio file in the archive. A command that still pointed at id 5 would address an object that
  // is gone.
  expect(archive.text('ppt/slide.xml')).toBe(slideXml(LOWEST + DASHED))
  expect(archive.has('ppt/said.wav')).toBe(false)

  const again = { src: 'data:audio/wav;base64,AAAA', dur: 3 }
  // The same file once more, this time with a new recording in place of the old. One narration
  // mark and one command show that it took the place of the first and was not set beside it.
  const recorded = await changed(file, deck => deck.setSlide(deck.all()[0].id, { narration: again }))
  const xml = recorded.archive.text('ppt/slide.xml')!
  expect([xml.match(/isNarration/g)?.length, xml.match(/playFrom/g)?.length]).toEqual([1, 1])
  expect((await unpackPptx(recorded.bytes)).deck.slides[0].narration).toEqual(again)
})

test('a talk recorded over an opened presentation leaves all that stands on its slides as it came', async () => {
  const narration = { src: 'data:audio/wav;base64,AAAA', dur: 3 }
  // Opens a main sequence right behind the start of the root, since $& puts back what was found.
  // The effects of the slide then lie in it.
  const timing = TIMING.replace(
    '"tmRoot"><p:childTnLst>',
    '$&<p:seq><p:cTn nodeType="mainSeq"><p:childTnLst>',
  )
  // Closes that sequence before the root closes: the first group is the end of a child list with
  // its node and is needed twice, once for the sequence and once for the root.
  const sequence = timing.replace(/(<\/p:childTnLst><\/p:cTn>)(<\/p:par><\/p:tnLst>)/, '$1</p:seq>$1$2')
  const file = withParts({ 'ppt/slide.xml': FIRST.replace(TIMING, sequence) })
  const { archive, bytes, gone, data } = await changed(file, deck => {
    for (const { id } of deck.all()) deck.setSlide(id, { narration })
  })
  // Each slide up to the end of its tree of shapes. Comparing the beginning alone allows the
  // object of the sound to be added behind the old ones, but lets nothing before it change.
  const [first, second] = [FIRST, SECOND].map(xml => xml.slice(0, xml.indexOf('</p:spTree>')))
  expect(archive.text('ppt/slide.xml')?.startsWith(first)).toBe(true)
  expect(archive.text('ppt/second.xml')?.startsWith(second)).toBe(true)
  expect(gone).toEqual([])
  const { slides } = (await unpackPptx(bytes)).deck
  expect(slides.map(slide => slide.narration)).toEqual([narration, narration])
  // Reduces the effects to kind, start and the lines they address. Ids are left out because a file
  // that is read again has new ones.
  const told = (slide: SlideData) => slide.anims?.map(({ effect, start, points }) => [effect, start, points])
  expect(slides.map(told)).toEqual(data.slides.map(told))

  // A narration and a new object on the same slide are both added at the end of the tree. The oval
  // must stay as it is, and the sound must be written once.
  const both = await changed(withParts({ 'ppt/slide.xml': slideXml(LOWEST + DASHED) }), deck => {
    const [id] = deck.ids()
    deck.setSlide(id, { narration })
    deck.addEl(id, { kind: 'shape', shape: 'star', x: 10, y: 600, w: 60, h: 60 })
  })
  const xml = both.archive.text('ppt/slide.xml')!
  expect([xml.includes(DASHED), xml.match(/<a:audioFile/g)?.length]).toEqual([true, 1])
})

describe('another design goes into the parts that say it', () => {
  // A part that was written anew may begin with an XML declaration that the test strings do not
  // have, so it is cut off before comparing.
  const part = (archive: Archive, name: string) => archive.text(name)!.replace(/^<\?xml[^>]*\?>/, '')
  // Five near-black colours that differ in their last digit, so an accent that did not change can
  // be told from any other by its value. The first accent is already in the theme of the base
  // file.
  const accents = [2, 3, 4, 5, 6].map(n => `<a:accent${n}><a:srgbClr val="00000${n}"/></a:accent${n}>`)
  const theme = before.text('ppt/theme/theme1.xml')!.replace('</a:clrScheme>', `${accents.join('')}$&`)

  test('colours of the theme, which what had them from there follows', async () => {
    const painted = named(7, shape(FRAME + preset('ellipse') + scheme('accent1'), body(run('Follows'))))
    // The same accent, darkened to half its light. In the green scheme it would come out as
    // another dark colour, so it has to be fixed to the old accent, 4472C4, with the darkening
    // kept.
    const shaded = '<a:schemeClr val="accent1"><a:lumMod val="50000"/></a:schemeClr>'
    const dark = named(8, shape(`${RECT}<a:solidFill>${shaded}</a:solidFill>`, body(run('Stays'))))
    const file = withParts({ 'ppt/slide.xml': slideXml(painted + dark), 'ppt/theme/theme1.xml': theme })
    const { archive, isOriginal, data } = await changed(file, deck => deck.setLook({ colors: 'green' }))
    expect([isOriginal, part(archive, 'ppt/second.xml')]).toEqual([true, SECOND])
    // The first shape is not edited at all: it names accent1, and the theme part now says
    // something else under that name. The second shape stays as it looked, because its colour no
    // longer depends on the theme.
    expect(part(archive, 'ppt/slide.xml')).toBe(
      slideXml(
        painted +
          dark.replace(shaded, shaded.replaceAll('schemeClr', 'srgbClr').replace('accent1', '4472C4')),
      ),
    )
    const accent = part(archive, 'ppt/theme/theme1.xml').match(/<a:accent1>.*?<\/a:accent1>/)
    expect(accent?.[0]).toContain(resolveTheme(data.theme, data.look).accent.slice(1).toUpperCase())
  })

  test('shapes and their outlines in any of its accents have the next ones', async () => {
    const outline = `<a:ln w="12700">${scheme('accent3')}</a:ln>`
    const words = `<a:p><a:r><a:rPr>${scheme('bg1')}</a:rPr><a:t>Second</a:t></a:r></a:p>`
    const painted = named(7, shape(RECT + scheme('accent2') + outline, body(words)))
    const file = withParts({ 'ppt/slide.xml': slideXml(painted), 'ppt/theme/theme1.xml': theme })
    const { bytes, data, isOriginal } = await changed(file, deck =>
      changeTheme(deck, () => deck.setLook({ colors: 'yellow' })),
    )
    const { deck } = await unpackPptx(bytes, async src => src)
    // Fill and outline from the deck as it was edited and from the file read back. Comparing both
    // with one expected value catches a file that differs from what was on screen.
    const looks = [data, deck].map(({ slides }) => slides[0].els.map(({ fill, line }) => [fill, line]))
    const expected = [['#f8931d', '#ce8d3e']]
    expect([isOriginal, ...looks]).toEqual([true, expected, expected])
  })

  // Stands before the tree of shapes. It makes this one slide dark while the theme of the deck is
  // white, so whether letters can be read has to be judged by the ground of the slide.
  const navy = '<p:bg><p:bgPr><a:solidFill><a:srgbClr val="102040"/></a:solidFill></p:bgPr></p:bg>'
  test.each([
    ['on a white slide', '', ['slipstream'], ['#4e67c8', '#000002', '#5dceaf', '#ff8021']], // the second is too pale
    ['on a dark slide of a white deck', navy, ['gray'], ['#7f7f7f', '#595959', '#ffee88', '#bfbfbf']],
    [
      'after a scheme that was too pale',
      '',
      ['yellow', 'green'],
      ['#549e39', '#8ab833', '#029676', '#4ab5c4'],
    ],
  ])(
    'letters in its accents have the next ones %s, where these can be read',
    async (_name, ground, schemes, expected) => {
      // Each box has letters in another accent, and the expected lists follow that order: 1, 2, 4,
      // 5. A value equal to the old accent, such as #000002 or #ffee88, is one where the new
      // colour could not be read and the old one was kept.
      const words = [1, 2, 4, 5].map(n => run('Word', `<a:rPr>${scheme(`accent${n}`)}</a:rPr>`))
      const boxes = words.map((each, i) => named(7 + i, shape(RECT, body(each))))
      const file = withParts({
        'ppt/slide.xml': slideXml(boxes.join('')).replace('<p:spTree>', `${ground}$&`),
        'ppt/theme/theme1.xml': theme.replace('000004', 'FFEE88'),
      })
      const { bytes, data, isOriginal } = await changed(file, deck => {
        // Schemes are applied one after the other. In the last row the yellow one comes first, and
        // the expected colours are those of the green one throughout: letters that could not
        // follow the first scheme must still count as letters in an accent when the second comes.
        for (const colors of schemes) restyle(deck, () => changeTheme(deck, () => deck.setLook({ colors })))
      })
      const { deck } = await unpackPptx(bytes, async src => src)
      const colors = [data, deck].map(({ slides }) => slides[0].els.map(({ color }) => color))
      expect([isOriginal, ...colors]).toEqual([true, expected, expected])
    },
  )

  test('bullets and what stands on the master have the next accents as well', async () => {
    const bullet = '<a:pPr><a:buClr><a:schemeClr val="accent4"/></a:buClr><a:buChar char="■"/></a:pPr>'
    const item = named(7, shape(RECT, body(bullet + run('Point'))))
    const band = named(8, shape(RECT + scheme('accent2'), ''))
    const ground = `<p:bg><p:bgPr>${scheme('accent5')}<a:effectLst/></p:bgPr></p:bg>`
    // Puts the coloured band on top of the master and gives it a ground in accent5. The optional
    // group swallows a ground that is already there, because a slide may have one at most.
    const master = before
      .text('ppt/master.xml')!
      .replace('</p:spTree>', `${band}$&`)
      .replace(/(<p:cSld[^>]*>)(<p:bg>.*<\/p:bg>)?/, `$1${ground}`)
    const file = withParts({
      'ppt/slide.xml': slideXml(item),
      'ppt/master.xml': master,
      'ppt/theme/theme1.xml': theme,
    })
    const { bytes, data, isOriginal } = await changed(file, deck =>
      changeTheme(deck, () => deck.setLook({ colors: 'yellow' })),
    )
    const { deck } = await unpackPptx(bytes, async src => src)
    expect(isOriginal).toBe(true)
    for (const each of [data, deck]) {
      const [{ fileLayout, els }] = each.slides
      // A bullet is held as its sign followed by its colour, and the sign must come through the
      // change of colour. The ground is compared with index 4 of the accents, which is accent5 as
      // the list counts from 0.
      expect(JSON.stringify(els[0].text)).toContain('■#ec7016')
      const { els: artwork, bg } = backingsOf(each).get(fileLayout)!
      expect(artwork.map(({ fill }) => fill)).toContain('#f8931d')
      expect(bg).toBe(resolveTheme(each.theme, each.look).accents![4])
    }
  })

  test('a new slide has the bullets of its layout from there, in the next colours', async () => {
    // The bullet is given by the list style of the layout, for the first level. A slide made from
    // this layout has no need to repeat it.
    const bullet = '<a:buClr><a:schemeClr val="accent4"/></a:buClr><a:buChar char="■"/>'
    const list = `<p:txBody><a:bodyPr/><a:lstStyle><a:lvl1pPr>${bullet}</a:lvl1pPr></a:lstStyle><a:p/></p:txBody>`
    const layout = before
      .text('ppt/layout.xml')!
      .replace('</p:spTree>', `${shape(FRAME, list, '<p:ph type="body" idx="1"/>')}$&`)
    const master = before.text('ppt/master.xml')!.replace('<p:txStyles>', '$&<p:titleStyle></p:titleStyle>')
    const parts = { 'ppt/layout.xml': layout, 'ppt/master.xml': master, 'ppt/theme/theme1.xml': theme }
    // The colours change before the slide is made, so the new box has to show the bullet in the
    // next accent. In the file it must not appear on the slide: without buClr there, the slide
    // goes on following its layout.
    const { archive, data } = await changed(withParts(parts), deck => {
      changeTheme(deck, () => deck.setLook({ colors: 'yellow' }))
      const id = addLayoutSlide(deck, 'titleContent', 2)
      const { id: box } = deck.slide(id)!.els.find(({ ph }) => ph === 'body')!
      deck.updateEl(id, box, { text: textOf(['Point'], true) })
    })
    expect(data.slides[2].els.find(({ ph }) => ph === 'body')?.levels?.[0].bullet).toBe('■#ec7016')
    const written = part(archive, 'ppt/slides/slide3.xml')
    expect([written.includes('Point'), written.includes('buClr')]).toEqual([true, false])
  })

  test.each([
    ['numbers', ['idx="1"', 'idx="2"'], false],
    ['no numbers, as LibreOffice leaves them,', ['', ''], true],
  ])('boxes of a layout that have %s stay apart on a new slide', async (_name, places, isPlaced) => {
    // Two boxes side by side, at x 100 and x 600, of the same type. The number idx is what ties a
    // box on a slide to one on its layout.
    const boxes = places.map((place, i) =>
      shape(xfrm(100 + 500 * i, 100, 400, 200), body(''), `<p:ph type="body" ${place}/>`),
    )
    const layout = before.text('ppt/layout.xml')!.replace('</p:spTree>', `${boxes.join('')}$&`)
    const master = before.text('ppt/master.xml')!.replace('<p:txStyles>', '$&<p:titleStyle></p:titleStyle>')
    const parts = { 'ppt/layout.xml': layout, 'ppt/master.xml': master, 'ppt/theme/theme1.xml': theme }
    const { archive } = await changed(withParts(parts), deck => {
      const id = addLayoutSlide(deck, 'twoContent', 2)
      const [box] = deck.slide(id)!.els.filter(({ ph }) => ph === 'body')
      deck.updateEl(id, box.id, { text: textOf(['Left'], true) })
    })
    // The match cannot cross the start of another object, so it begins at the one that holds
    // 'Left'. Where the boxes have numbers it needs no place of its own; where they have none,
    // nothing else tells left from right, so the place must be written on the slide.
    const object = /<p:sp>(?:(?!<p:sp>).)*Left/s.exec(part(archive, 'ppt/slides/slide3.xml'))![0]
    expect(object.includes('<a:off')).toBe(isPlaced)
  })

  test.each([
    ['of the master’s words, where the theme has another', 'Georgia', 'Georgia'],
    ['of the theme, where the master has that', '+mj-lt', '+mj-lt'],
  ])('a new slide has the font %s', async (_name, sample, written) => {
    const letters = `<a:rPr><a:latin typeface="${sample}"/></a:rPr>`
    const title = shape(RECT, body(run('Click', letters)), '<p:ph type="title"/>')
    // The text styles of the master are taken out, so the sample words in its title are what is
    // left to name a font. The theme says Arial for both of its fonts, which makes a font taken
    // from there easy to tell.
    const master = before
      .text('ppt/master.xml')!
      .replace(/<p:txStyles>.*<\/p:txStyles>/s, '')
      .replace('</p:spTree>', `${title}$&`)
    const fonts = ['major', 'minor'].map(name => `<a:${name}Font><a:latin typeface="Arial"/></a:${name}Font>`)
    // Within this test the name scheme is a string and hides the function of that name. +mj-lt is
    // the reference to the heading font of the theme; it has to be written as a reference, so that
    // the words still follow the theme later.
    const scheme = `</a:clrScheme><a:fontScheme>${fonts.join('')}</a:fontScheme>`
    const parts = {
      'ppt/master.xml': master,
      'ppt/theme/theme1.xml': theme.replace('</a:clrScheme>', scheme),
    }
    const { archive } = await changed(withParts(parts), deck => {
      const id = addLayoutSlide(deck, 'titleOnly', 2)
      const { id: box } = deck.slide(id)!.els.find(({ ph }) => ph === 'title')!
      deck.updateEl(id, box, { text: textOf(['Rain']) })
    })
    const slide = part(archive, 'ppt/slides/slide3.xml')
    expect(slide.match(/<a:latin typeface="([^"]*)"\/>(?=.*Rain)/)?.[1]).toBe(written)
  })

  test.each([
    ['in the colour of the words follow them', '000000', true],
    ['in a colour of their own keep it', '0563C1', false],
  ])('links %s', async (_name, color, follows) => {
    // Both kinds of link, new and visited, have the same colour. Black is the colour of the words
    // in this theme, so links in it are meant to look like text and would vanish on a dark ground
    // if they stayed black.
    const links = ['hlink', 'folHlink'].map(name => `<a:${name}><a:srgbClr val="${color}"/></a:${name}>`)
    const file = withParts({
      'ppt/theme/theme1.xml': theme.replace('</a:clrScheme>', `${links.join('')}$&`),
    })
    const { archive, data } = await changed(file, deck => deck.setTheme('night'))
    const words = resolveTheme(data.theme, data.look).text.slice(1).toUpperCase()
    // The case is ignored so that one pattern finds hlink and folHlink. Two values are expected,
    // one for each.
    const written = part(archive, 'ppt/theme/theme1.xml').match(/(?<=link><a:srgbClr val=")\w+/gi)
    expect(written).toEqual(Array(2).fill(follows ? words : color))
  })

  /** The second slide has a table in that style. */
  function withTables(styles: string, id = '{1}'): Uint8Array {
    // Relations are single tags that close themselves, so the first closing tag is that of the
    // whole list, and the new one lands at its end.
    const links = before
      .text('ppt/_rels/presentation.xml.rels')!
      .replace('</Rel', `${relation('ts', 'tableStyles', 'tableStyles.xml')}</Rel`)
    const second = SECOND.replace(
      '<a:tbl>',
      `$&<a:tblPr firstRow="1"><a:tableStyleId>${id}</a:tableStyleId></a:tblPr>`,
    )
    // A map keeps the old order of parts; setting a name replaces its content in place or adds it
    // at the end. The styles are such an added part, which the relation above leads to.
    const parts = new Map(before.names.map(name => [name, before.bytes(name)!]))
    const added = {
      'ppt/_rels/presentation.xml.rels': links,
      'ppt/tableStyles.xml': styles,
      'ppt/second.xml': second,
    }
    for (const [name, xml] of Object.entries(added)) parts.set(name, new TextEncoder().encode(xml))
    return writeArchive([...parts].map(([name, content]) => ({ name, content })))
  }

  test('a table whose style the file only names can be read under a dark theme', async () => {
    const [usual, other] = [
      '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}',
      '{93296810-A885-4BE3-A3E7-6D5BEEA58F35}',
    ]
    // The list of styles is empty but for the name of its default, so the table refers to a style
    // that the file does not describe. For the first id the style has to be written out, or its
    // black words could not be given a colour; for the second the list is to stay empty.
    const stylesFor = async (id: string) => {
      const file = withTables(`<a:tblStyleLst ${NAMES} def="${usual}"/>`, id)
      return part((await changed(file, deck => deck.setTheme('ocean'))).archive, 'ppt/tableStyles.xml')
    }
    const style = await stylesFor(usual)
    // Finds the colour of the words for a group of rows: the first fixed colour right behind the
    // font reference. In this test the name hides the helper that lists the words of a deck.
    const wordsOf = (rows: string) =>
      RegExp(`<a:${rows}>.*?</a:fontRef><a:srgbClr val="(\\w+)"`).exec(style)?.[1]
    // Dark on the pale rows, and on the heading, whose colour is pale by now.
    expect([wordsOf('wholeTbl'), wordsOf('firstRow')]).toEqual(['000000', '2B2F36'])
    // Other programs know the colours of this one.
    expect(await stylesFor(other)).not.toContain('tblStyle ')
  })

  test('words on the coloured cells of a table keep their colour under a dark theme', async () => {
    const [dark, light] = ['dk1', 'lt1'].map(name => `<a:schemeClr val="${name}"/>`)
    const cells = (fill: string) => `<a:tcTxStyle>${dark}</a:tcTxStyle><a:tcStyle>${fill}</a:tcStyle>`
    const blue = `<a:fill>${solid('CFD7E7')}</a:fill>`
    // The first style fills its cells with a pale blue, the second leaves them open to the slide
    // behind. Both take the colour of their words from the theme, which is about to turn dark.
    const styles = `<a:tblStyleLst ${NAMES}><a:tblStyle styleId="{1}"><a:wholeTbl>${cells(blue)}</a:wholeTbl><a:firstRow>${light}</a:firstRow></a:tblStyle><a:tblStyle styleId="{2}"><a:wholeTbl>${cells('')}</a:wholeTbl></a:tblStyle></a:tblStyleLst>`
    const file = withTables(styles)
    const { archive } = await changed(file, deck => deck.setTheme('night'))
    // Splitting at the id of the second style gives each its own half. On blue cells both colours
    // must be fixed, black for dk1 and white for lt1, as the fill does not change with the theme.
    // In the open cells dk1 must stay a reference, so that the words turn light with the slide.
    const [filled, bare] = part(archive, 'ppt/tableStyles.xml').split('{2}')
    expect([filled.includes('schemeClr'), filled.match(/srgbClr val="(000000|FFFFFF)"/g)?.length]).toEqual([
      false,
      2,
    ])
    expect(bare).toContain(dark)
  })

  test('the size of the slides, with all that lies on them and behind them', async () => {
    // From 1280 by 720 to 960 by 720 the content shrinks to 0.75 and is centred. The oval goes
    // from x 600 to 450, and from y 100 to 75 plus the 90 pixels left above, which makes 165. The
    // layout gets the same treatment, or the boxes that take their place from it would not fit.
    const { archive, bytes, data } = await changed(FILE, deck => resizeSlides(deck, '4:3', 'fit'))
    expect(part(archive, 'ppt/presentation.xml')).toContain(
      `<p:sldSz cx="${960 * 9525}" cy="${720 * 9525}"/>`,
    )
    expect(part(archive, 'ppt/slide.xml')).toContain('prstDash val="dash"')
    expect(part(archive, 'ppt/slide.xml')).toContain(`<a:off x="${450 * 9525}" y="${165 * 9525}"/>`)
    expect(part(archive, 'ppt/layout.xml')).toContain(`<a:off x="${75 * 9525}" y="${165 * 9525}"/>`)
    const { deck } = await unpackPptx(bytes, async src => src)
    // Rounded to whole pixels, since lengths in the file are whole EMU and do not divide evenly by
    // 9525.
    const places = ({ slides }: DeckData) =>
      slides.map(({ els }) => els.map(({ x, y }) => [x, y].map(Math.round)))
    expect(places(deck)).toEqual(places(data))
    // No part gives these a size.
    expect(['Other', 'Below'].map(words => elOf(deck.slides[1], words).size)).toEqual([13.5, 13.5])
  })

  test.each([
    ['an A4 page keeps its own shape', undefined, 'cx="6858000" cy="9906000"'],
    ['and can become 4:3', '4:3', `cx="${960 * 13_758}" cy="${720 * 13_758}"`],
    ['or 16:9', '16:9', `cx="${1280 * 13_758}" cy="${720 * 13_758}"`],
  ] as const)('%s', async (_name, size, written) => {
    const main = before.text('ppt/presentation.xml')!
    // A page 6,858,000 wide and 9,906,000 high. Its height stands for 720 pixels here, so one
    // pixel is about 13,758 EMU instead of 9525, which explains the factor in the expected sizes.
    const upright = main.replace(/<p:sldSz[^>]*>/, '<p:sldSz cx="6858000" cy="9906000"/>')
    const file = withParts({ 'ppt/presentation.xml': upright })
    const { archive, bytes, data, isOriginal } = await changed(file, deck => {
      // Without a new size a word is changed instead, so that there is something to save and the
      // page can be seen to keep its exact shape.
      if (size) resizeSlides(deck, size, 'max')
      else type(deck, 'Oval', 'Round')
    })
    const numbers = (xml: string) => (xml.match(/\d+/g) ?? []).map(Number)
    const sldSz = /<p:sldSz ([^>]*)\/>/.exec(part(archive, 'ppt/presentation.xml'))![1]
    // Compared as a ratio, because 13,758 is rounded: 720 times that is 9,905,760, while the page
    // is 9,906,000 high. The ratio of 1.00002 lies well within three decimals.
    for (const [i, length] of numbers(written).entries()) expect(numbers(sldSz)[i] / length).toBeCloseTo(1, 3)
    expect(isOriginal).toBe(true)
    const { deck } = await unpackPptx(bytes, async src => src)
    const places = ({ slides }: DeckData) => slides.flatMap(({ els }) => els.flatMap(({ x, y }) => [x, y]))
    expect(places(deck).every((at, i) => Math.abs(at - places(data)[i]) < 1)).toBe(true)
  })

  test('what is shown on all slides, in their master', async () => {
    // Only makes the change; box is read when the change runs, by which time the constant below
    // has its value.
    const add = (words: string) => (deck: Deck) => deck.putMaster([{ ...box, text: textOf([words]) }])
    const box = { kind: 'text', x: 10, y: 600, w: 300, h: 60 } as const
    const first = await changed(FILE, add('Confidential'))
    expect([part(first.archive, 'ppt/slide.xml'), part(first.archive, 'ppt/second.xml')]).toEqual([
      FIRST,
      SECOND,
    ])
    // Starts from the file just saved, so the words in the master have to be recognised as those
    // put there before and replaced. The pattern begins with a lookahead over the whole part: the
    // old words may not stand anywhere, before or after the new ones.
    const again = await changed(first.bytes, add('Public'))
    expect(part(again.archive, 'ppt/master.xml')).toMatch(/^(?!.*Confidential).*Public/s)
    const { deck } = await unpackPptx(again.bytes, async src => src)
    expect(deck.master?.map(({ text }) => plainText(text))).toEqual(['Public'])
    const themed = await changed(again.bytes, deck => deck.setTheme('forest'))
    expect(part(themed.archive, 'ppt/master.xml')).toContain('Public')
  })

  test('a shape on all slides has its colour from the theme of the file', async () => {
    // Gives one text style of the master the first accent, so the part names that colour in more
    // than one place. The pattern below therefore allows at most 40 characters between the
    // geometry of the star and its colour, which ties the match to the fill of the star.
    const accented = before
      .text('ppt/master.xml')!
      .replace('<a:defRPr sz="3200"/>', `<a:defRPr sz="3200">${scheme('accent1')}</a:defRPr>`)
    const file = withParts({ 'ppt/master.xml': accented, 'ppt/theme/theme1.xml': theme })
    const { archive } = await changed(file, deck =>
      deck.putMaster([{ kind: 'shape', shape: 'star', x: 10, y: 600, w: 60, h: 60 }]),
    )
    expect(part(archive, 'ppt/master.xml')).toMatch(/prst="star5".{0,40}<a:schemeClr val="accent1"/)
  })

  test('a logo on all slides, which new ones do not have a second time', async () => {
    const logo = { kind: 'image', src: PICTURE, x: 10, y: 600, w: 100, h: 60 } as const
    // The slide from the layout is added after the logo was put on the master, the moment at which
    // a copy could slip onto it.
    const first = await changed(FILE, deck => {
      deck.setTheme('forest')
      deck.putMaster([logo])
      addLayoutSlide(deck, 'blank', 1)
    })
    // Names of slide parts that hold an object with one of the names this program gives to things
    // on the master. An empty list means that nothing from there was copied onto a slide.
    const onSlides = ({ archive }: typeof first) =>
      archive.names.filter(name => /slide[^/]*xml$/i.test(name) && /Slidmere|Band/.test(archive.text(name)!))
    expect(onSlides(first)).toEqual([])
    // An unrelated object is added after opening the file again. The master must come out
    // character by character the same, so reading it and writing it back may not count as a
    // change.
    const again = await changed(first.bytes, deck =>
      deck.addEl(deck.ids()[0], { kind: 'shape', x: 9, y: 9, w: 90, h: 90 }),
    )
    expect(again.isOriginal).toBe(true)
    expect(again.archive.text('ppt/master.xml')).toBe(first.archive.text('ppt/master.xml'))
    // An earlier version left copies on slides.
    const copy =
      '<p:pic><p:nvPicPr><p:cNvPr id="99" name="Slidmere Master 1"/></p:nvPicPr></p:pic></p:spTree>'
    const { archive } = first
    const copied = archive.names.map(name => ({
      name,
      content:
        name === 'ppt/slide.xml' ? archive.text(name)!.replace('</p:spTree>', copy) : archive.bytes(name)!,
    }))
    // Moving the logo sets the master anew, and with that the copy on the first slide has to go as
    // well.
    const moved = await changed(writeArchive(copied), deck => deck.putMaster([{ ...logo, x: 900 }]))
    expect(moved.isOriginal).toBe(true)
    expect(onSlides(moved)).toEqual([])
  })
})

test('the stripe of a theme that LibreOffice left on the slides is on the master again, at the edge in 4:3 too', async () => {
  const strip = (id: number, name: string, frame: string) =>
    shape(frame + preset('rect') + solid('3F7D3A')).replace('id="2"', `id="${id}" name="${name}"`)
  // Two strips over the full width, one at the top edge and one ending at 720, below an ordinary
  // object. Their names and places mark them as belonging to the master, though they stand on the
  // slide.
  const onSlide =
    strip(2, 'Band', xfrm(0, 0, 1280, 10)) + strip(3, 'Slidmere Master 1', xfrm(0, 711, 1280, 9)) + LOWEST
  const came = openArchive(FILE)
  const contentOf = (name: string) => (name === 'ppt/slide.xml' ? slideXml(onSlide) : came.bytes(name)!)
  const file = writeArchive(came.names.map(name => ({ name, content: contentOf(name) })))
  const { data, isOriginal, archive } = await changed(file, deck => resizeSlides(deck, '4:3', 'fit'))
  // Just the ordinary object is left on the slide in the deck; the strips are counted on the
  // master, so the resize can treat them apart.
  expect([isOriginal, data.slides[0].els.length]).toEqual([true, 1])
  // Strips shrink to 0.75 like the rest but stay at the edge. The lower one is 9 high and becomes
  // 6.75, so it begins at 713.25, rounded 713. Centred with the other content it would lie at 711
  // times 0.75 plus 90, about 623, in the middle of nowhere.
  const edges = [
    [0, 0, 960, 8],
    [0, 713, 960, 7],
  ]
  expect(data.master?.map(({ x, y, w, h }) => [x, y, w, h])).toEqual(edges)
  const places = /<a:off x="(\d+)" y="(\d+)"\/><a:ext cx="(\d+)" cy="(\d+)"/g
  // In the file the strips are still the first two objects of the slide, so the first two places
  // found are theirs. They are written where they were found, with the new measures.
  const inFile = [...archive.text('ppt/slide.xml')!.matchAll(places)].slice(0, 2)
  expect(inFile.map(([, ...emu]) => emu.map(length => Math.round(Number(length) / 9525)))).toEqual(edges)
  // To 4:3 and back again. The result has to equal the original text, so neither rounding nor the
  // detour over the master may leave a trace.
  const again = await changed(file, deck => {
    resizeSlides(deck, '4:3', 'fit')
    resizeSlides(deck, '16:9', 'max')
  })
  expect(again.isOriginal).toBe(true)
  expect(again.archive.text('ppt/slide.xml')).toBe(slideXml(onSlide))
})

/**
 * A folder of sample files outside the sources. Where it is absent, the tests that need it are
 * skipped and the others run all the same.
 */
const SHARED = resolve(import.meta.dirname, '../../../../../../../../shared/files')
/**
 * The lists are spread merely to group names on lines; the order has no meaning.
 */
const OTHERS = [
  ...['alterman_security', 'aptia', 'bar-chart', 'customGeo', 'bug60499', 'SampleShow', 'sample', 'shapes'],
  ...['bug65673', 'themes', 'WithMaster'],
].map(name => `pptx/${name}.pptx`)

test.skipIf(!existsSync(SHARED)).each([...OTHERS, 'ppsx/testPPT.ppsx'])(
  'a word is corrected in %s, and all else is as it came',
  async path => {
    const file = new Uint8Array(readFileSync(join(SHARED, path)))
    const old = openArchive(file)
    let word = ''
    const { archive, isOriginal } = await changed(
      file,
      deck => {
        // Takes words from text objects alone; others give an empty string. The blank used in
        // joining keeps the end of one text and the start of the next from forming a word that
        // stands in neither.
        const words = deck
          .all()
          .flatMap(({ els }) => els.map(el => (el.kind === 'text' ? plainText(el.text) : '')))
        // The first run of at least four Latin letters. If a file had none, the exclamation mark
        // would let the test fail here instead of saving without a change.
        word = words.join(' ').match(/[A-Za-z]{4,}/)![0]
        type(deck, word, `${word}ed`)
      },
      { asShow: path.endsWith('ppsx') },
    )
    expect(isOriginal).toBe(true)
    // Names of old parts whose content differs or is gone. After the preview and the root
    // relations are set aside, exactly one slide may remain.
    const differing = old.names.filter(name => archive.signOf(name) !== old.signOf(name))
    // The preview shows the first slide as it was.
    const slides = differing.filter(name => !/thumbnail|^_rels/.test(name))
    expect(slides).toEqual([expect.stringMatching(/^ppt\/slides\/slide\d+\.xml$/)])
    // Undoing the word in the new slide must give the old one exactly, which shows that no other
    // character of that part was touched.
    const [now, then] = [archive, old].map(each => each.text(slides[0])!)
    expect(now.replace(`${word}ed`, word)).toBe(then)
  },
)

test.skipIf(!existsSync(SHARED))(
  'slides are numbered as they stand, and links between them name no more than that',
  async () => {
    const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/testPPT.pptx')))
    const { archive, bytes, data } = await changed(file, deck => {
      // The first slide goes and the third moves to the front, so the third becomes slide1.xml and
      // the second slide2.xml. The link on the moved slide was made by the id of the second, and
      // must name the file which that slide has now.
      const [first, second, third] = deck.ids()
      deck.remove([first])
      deck.move(third, 0)
      const action = { kind: 'slide', slide: second } as const
      deck.addEl(third, { kind: 'shape', shape: 'rect', x: 0, y: 0, w: 90, h: 30, action })
    })
    const parts = archive.names.filter(name => name.startsWith('ppt/slides/slide'))
    expect(parts.toSorted()).toEqual(['ppt/slides/slide1.xml', 'ppt/slides/slide2.xml'])
    expect(archive.text('ppt/slides/_rels/slide1.xml.rels')).toContain('Target="slide2.xml"')
    expect(wordsOf((await unpackPptx(bytes, async src => src)).deck)).toEqual(wordsOf(data))
  },
)

test('a deck that went through its own kind of file still has the one that it came from', async () => {
  // Opening gives the deck, the carried file and a record of how it was read. The record is packed
  // with the deck, so that after a round through the program's own format it is still known what
  // has not changed since.
  const { deck: read, carried, asRead } = await unpackPptx(FILE, async src => src)
  const kept = { ...carried!, asRead: packRecord(asRead!, read, new Map()) }
  const again = unpackDeck(packDeck({ deck: read, carried: kept }, ''))
  // The same deck is handed over twice, once as what is to be saved and once in the plain role,
  // for nothing was edited.
  const { decks, decoded } = await handOver(again.deck, again.deck)
  const input = { deck: decks[0], plain: decks[1], decoded, carried: again.carried, title: '', rtl: false }
  const archive = openArchive((await savedPptx(input)).bytes)
  // No part is left out here, not even the presentation: a deck without any change must give back
  // each part of the old file.
  expect(before.names.filter(name => archive.signOf(name) !== before.signOf(name))).toEqual([])
})

test('settings of the show go into a file that had none', async () => {
  const names = 'ppt/_rels/presentation.xml.rels'
  // The part with the properties stays in the archive, but nothing refers to it any more, so the
  // presentation counts as having none. Saving has to make the link as well as the setting.
  const main = before.text(names)!.replace(relation('p', 'presProps', 'presProps.xml'), '')
  const { archive, bytes, isOriginal } = await changed(withParts({ [names]: main }), deck =>
    deck.setShow({ useTimings: false }),
  )
  expect(isOriginal).toBe(true)
  expect(archive.text('ppt/slide.xml')).toBe(FIRST)
  expect((await unpackPptx(bytes, async src => src)).deck.show).toMatchObject({ useTimings: false })
})

test('settings of the show and the label go into the file, whose slides stay as they came', async () => {
  const { archive, bytes, data, isOriginal } = await changed(FILE, deck => {
    const [, second] = deck.ids()
    // The custom show is made first, for the settings below refer to it by its id. In the file it
    // has to list the slide by relation.
    deck.setCustomShows([{ id: 'c', name: 'Short', slides: [second] }])
    deck.setShow({ loop: true, custom: 'c' })
    deck.setSensitivity({ label: 'internal' })
  })
  expect(isOriginal).toBe(true)
  expect([archive.text('ppt/slide.xml'), archive.text('ppt/second.xml')]).toEqual([FIRST, SECOND])
  // The setting must stand before the element that was already there: the order of children in
  // this part is fixed by the format, and other programs may refuse a file that breaks it.
  expect(archive.text('ppt/presProps.xml')).toMatch(/<p:showPr .*<p:clrMru\/>/)
  const { deck } = await unpackPptx(bytes, async src => src)
  // Slides get new ids when a file is read, so the show is compared with the id that the second
  // slide has in the deck read back.
  expect(deck.customShows).toMatchObject([{ name: 'Short', slides: [deck.slides[1].id] }])
  expect([deck.show?.loop, deck.sensitivity]).toEqual([true, data.sensitivity])
})

test.skipIf(!existsSync(SHARED)).each([
  ['pptx/smartart-rotated-text.pptx', 0],
  ['pptx/ca.ubc.cs.people_~emhill_presentations_HowWeRefactor.pptx', 3],
])('what stands on a slide of %s is moved together, diagrams and turned groups too', async (path, place) => {
  const file = new Uint8Array(readFileSync(join(SHARED, path)))
  const { archive, gone } = await changed(file, deck => {
    const { id, els } = deck.all()[place]
    // Each object moves by the same amount. For a diagram or a turned group, that can be said by
    // the frame on the slide, so the slide part alone may differ, and the drawing inside stays as
    // it was.
    for (const el of els) deck.updateEl(id, el.id, { x: el.x + 10.1, y: el.y + 5 })
  })
  const old = openArchive(file)
  const differing = old.names.filter(name => archive.signOf(name) !== old.signOf(name))
  expect(differing.filter(name => !/thumbnail|^_rels/.test(name))).toEqual([
    `ppt/slides/slide${place + 1}.xml`,
  ])
  expect(gone).toEqual([])
})

test.skipIf(!existsSync(SHARED))(
  'a word in a diagram is corrected where it is said and where it is drawn',
  async () => {
    const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/smartart-simple.pptx')))
    const old = openArchive(file)
    let word = ''
    const { archive } = await changed(file, deck => {
      // Text counts only in shapes that have some. The first of them belongs to the diagram, whose
      // words the file keeps twice: in its data and in the drawing made from them.
      const shapes = deck.all()[0].els.filter(({ kind, text }) => kind === 'shape' && plainText(text).trim())
      word = plainText(shapes[0].text).trim()
      type(deck, word, `${word}ed`)
    })
    const differing = old.names.filter(name => archive.signOf(name) !== old.signOf(name))
    const parts = differing.filter(name => !/thumbnail|^_rels/.test(name)).sort()
    expect(parts).toEqual(['ppt/diagrams/data1.xml', 'ppt/diagrams/drawing1.xml'])
    // Changing one and not the other would show the old word again as soon as another program lays
    // the diagram out anew. In each part the new word is undone and the rest compared.
    for (const part of parts) expect(archive.text(part)!.replace(`${word}ed`, word)).toBe(old.text(part))
  },
)

test.skipIf(!existsSync(SHARED))(
  'a new shape has the colour that it was shown in, also on a slide with another theme',
  async () => {
    const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/themes.pptx')))
    const { archive, data } = await changed(file, deck => {
      for (const { id } of deck.all())
        deck.addEl(id, { kind: 'shape', shape: 'star', x: 9, y: 9, w: 90, h: 90 })
    })
    // Takes the first colour after the star on each slide. Where the slide has the theme of the
    // deck, the name accent1 says it; on a slide with another theme that name would mean another
    // colour, so the value itself is written. The set expects both kinds to occur.
    const fills = data.slides.map((_slide, i) => {
      const xml = archive.text(`ppt/slides/slide${i + 1}.xml`)!
      return /prst="star5".*?<a:solidFill>.*?val="(\w+)"/s.exec(xml)?.[1]
    })
    const accent = data.look!.own!.accents[0].slice(1).toUpperCase()
    expect(new Set(fills)).toEqual(new Set(['accent1', accent]))
  },
)

test.skipIf(!existsSync(SHARED))(
  'points keep their bullets on a title slide, whose layout has none',
  async () => {
    const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/OverlappingRelations.pptx')))
    const { archive } = await changed(file, deck => applyLayout(deck, deck.ids()[1], 'title'))
    // The title layout has no bullets to pass on, so both points have to state their own on the
    // slide.
    expect(archive.text('ppt/slides/slide2.xml')!.match(/<a:buChar/g)).toHaveLength(2)
  },
)

test.skipIf(!existsSync(SHARED))('a shape of a diagram is painted, and the diagram stays one', async () => {
  const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/smartart-simple.pptx')))
  const old = openArchive(file)
  const { archive, bytes } = await changed(file, deck => {
    const [{ id, els }] = deck.all()
    const shape = els.find(({ kind, text }) => kind === 'shape' && plainText(text).trim() === 'abc')!
    deck.updateEl(id, shape.id, { fill: '#123456', line: '#654321', lineW: 3 })
  })
  const differing = old.names.filter(name => archive.signOf(name) !== old.signOf(name))
  const parts = differing.filter(name => !/thumbnail|^_rels/.test(name)).sort()
  expect(parts).toEqual(['ppt/diagrams/data1.xml', 'ppt/diagrams/drawing1.xml'])
  // Fill and outline once each, in the data and in the drawing. More than two would mean that
  // another shape was painted as well.
  for (const part of parts) expect(archive.text(part)!.match(/123456|654321/g)).toHaveLength(2)
  const { deck } = await unpackPptx(bytes, async src => src)
  expect(deck.slides[0].els.find(({ fill }) => fill === '#123456')).toMatchObject({ line: '#654321' })
})

test.skipIf(!existsSync(SHARED))(
  'a number of a chart is corrected in its drawing and in its workbook',
  async () => {
    const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/bar-chart.pptx')))
    const old = openArchive(file)
    const { archive } = await changed(file, deck => {
      const [slide] = deck.all()
      const el = slide.els.find(({ drawing }) => drawing)!
      const chart = JSON.parse(el.drawing!)
      // A number, a category and the name of the series, so that each kind of cell in the workbook
      // is covered. The values of the drawing are JSON, hence the way through parse and stringify.
      chart.series[0].values[1] = 7.5
      chart.categories[0] = 'Spring'
      chart.series[0].name = 'Exports'
      deck.updateEl(slide.id, el.id, { drawing: JSON.stringify(chart) })
    })
    const [chart, workbook] = ['ppt/charts/chart1.xml', 'ppt/embeddings/Microsoft_Excel_Worksheet1.xlsx']
    expect(archive.text('ppt/slides/slide1.xml')).toBe(old.text('ppt/slides/slide1.xml'))
    const changes = { Spring: '1st Qtr', Exports: 'Sales', '>7.5<': '>3.2<' }
    // Puts the old words and number back, each at its first occurrence. If the result equals the
    // old part, each change was made in one place and nothing else was touched.
    const back = Object.entries(changes).reduce(
      (xml, [is, was]) => xml.replace(is, was),
      archive.text(chart)!,
    )
    expect(back).toBe(old.text(chart))
    const book = openArchive(archive.bytes(workbook)!)
    // Row 1 holds the names of series and column A the categories, so the first category is A2 and
    // the second value of the first series is B3. The table in the sheet repeats its headings, so
    // its column has to be renamed too.
    expect(book.text('xl/worksheets/sheet1.xml')).toMatch(
      /r="B1"[^>]*>[^/]*Exports.*r="A2"[^>]*>[^/]*Spring.*r="B3"[^>]*><v>7.5</,
    )
    expect(book.text('xl/tables/table1.xml')).toContain('name="Exports"')
  },
)

test('columns of values close to each other stand on zero in other programs too, until one lies below it', async () => {
  const spec = {
    ...{ kind: 'chart', type: 'column', title: '', categories: ['a', 'b', 'c'] },
    series: [{ name: 's', values: [66.4, 64.3, 66.1] }],
  }
  const box = { x: 0, y: 0, w: 300, h: 200 }
  const { bytes } = await changed(FILE, deck =>
    deck.addEl(deck.ids()[0], { kind: 'image', ...box, src: PICTURE, drawing: JSON.stringify(spec) }),
  )
  // Saves the chart with its lowest value changed and lists the bounds of its axes. With 65 a
  // lower bound of 0 must be written, as other programs may start the axis near the values. With
  // -5 the bound must be absent, or the column would be cut off.
  const boundsWith = async (value: number) => {
    const { archive, isOriginal } = await changed(bytes, deck => {
      const [slide] = deck.all()
      const { id, drawing } = slide.els.find(({ drawing }) => drawing)!
      deck.updateEl(slide.id, id, { drawing: drawing!.replace('64.3', String(value)) })
    })
    const part = archive.names.find(name => /charts\/.*chart\d+\.xml$/.test(name))!
    return [isOriginal, archive.text(part)!.match(/<c:(max|min) [^>]*>/g)]
  }
  expect([await boundsWith(65), await boundsWith(-5)]).toEqual([
    [true, ['<c:min val="0"/>']],
    [true, null],
  ])
})

test.skipIf(!existsSync(SHARED))('a bound of a chart gives way to a value beyond it', async () => {
  const old = openArchive(new Uint8Array(readFileSync(join(SHARED, 'pptx/bar-chart.pptx'))))
  const part = 'ppt/charts/chart1.xml'
  // Bounds that the file itself sets, on the first axis that has a scaling: from 0 to 9.
  const bounded = old.text(part)!.replace('</c:scaling>', '<c:max val="9"/><c:min val="0"/></c:scaling>')
  const entries = old.names.map(name => ({ name, content: name === part ? bounded : old.bytes(name)! }))
  const boundsWith = async (value: number) => {
    const { archive } = await changed(writeArchive(entries), deck => {
      const [slide] = deck.all()
      const el = slide.els.find(({ drawing }) => drawing)!
      const chart: ChartSpec = JSON.parse(el.drawing!)
      chart.series[0].values = [value, ...chart.series[0].values.slice(1)]
      deck.updateEl(slide.id, el.id, { drawing: JSON.stringify(chart) })
    })
    return archive.text(part)!.match(/<c:(max|min) [^>]*>/g)
  }
  // A value of 8 fits, so both bounds stay. With 70 the upper one would cut the column at 9, so it
  // alone goes; the lower one is still right.
  expect(await boundsWith(8)).toEqual(['<c:max val="9"/>', '<c:min val="0"/>'])
  expect(await boundsWith(70)).toEqual(['<c:min val="0"/>'])
})

test.skipIf(!existsSync(SHARED)).each([
  [
    'more',
    (names: string[]) => [...names, 'Kuwait'],
    '$A$2:$A$6',
    /r="A6"[^>]*>[^/]*Kuwait.*r="B6"[^>]*><v>7</,
  ],
  ['less', (names: string[]) => names.slice(0, 3), '$A$2:$A$4', /r="A5"[^>]*\/>.*r="B5"[^>]*\/>/],
])('a chart with %s categories keeps all else that the file says', async (_name, change, place, cells) => {
  const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/bar-chart.pptx')))
  const old = openArchive(file)
  const { archive, bytes } = await changed(file, deck => {
    const [slide] = deck.all()
    const el = slide.els.find(({ drawing }) => drawing)!
    const spec: ChartSpec = JSON.parse(el.drawing!)
    const categories = change(spec.categories)
    // Old values stay with their position, and a category without one gets 7, the number that is
    // looked for in cell B6.
    const series = spec.series.map(one => ({ ...one, values: categories.map((_, i) => one.values[i] ?? 7) }))
    deck.updateEl(slide.id, el.id, { drawing: JSON.stringify({ ...spec, categories, series }) })
  })
  const [chart, workbook] = ['ppt/charts/chart1.xml', 'ppt/embeddings/Microsoft_Excel_Worksheet1.xlsx']
  // Takes out categories and values with their tags, so that all the rest of the chart can be
  // compared as text. The back reference makes the closing tag match the one that was opened.
  const looks = (xml = '') => xml.replace(/<c:(cat|val)>.*?<\/c:\1>/gs, '')
  expect(looks(archive.text(chart))).toBe(looks(old.text(chart)))
  expect(archive.text(chart)).toContain(place)
  // With the heading in row 1, four categories end in row 5; one more ends in row 6 and one less
  // in row 4. Cells that are no longer used stay in the sheet but lose their value, as the pattern
  // for row 5 shows.
  expect(openArchive(archive.bytes(workbook)!).text('xl/worksheets/sheet1.xml')).toMatch(cells)
  const { deck } = await unpackPptx(bytes, async src => src)
  const again: ChartSpec = JSON.parse(deck.slides[0].els.find(({ drawing }) => drawing)!.drawing!)
  expect(again.categories).toHaveLength(change(['', '', '', '']).length)
  expect(again.series[0].values).toHaveLength(again.categories.length)
})

test.skipIf(!existsSync(SHARED))(
  'a series more, and again one less, leave the others as they came',
  async () => {
    const file = new Uint8Array(readFileSync(join(SHARED, 'pptx/bar-chart.pptx')))
    const [chart, workbook] = ['ppt/charts/chart1.xml', 'ppt/embeddings/Microsoft_Excel_Worksheet1.xlsx']
    // The callback gets the series as read and returns the new list, so the same steps serve for
    // adding one and for taking it away.
    const withSeries = (bytes: Uint8Array, series: (before: ChartSpec['series']) => ChartSpec['series']) =>
      changed(bytes, deck => {
        const [slide] = deck.all()
        const el = slide.els.find(({ drawing }) => drawing)!
        const spec: ChartSpec = JSON.parse(el.drawing!)
        deck.updateEl(slide.id, el.id, { drawing: JSON.stringify({ ...spec, series: series(spec.series) }) })
      })
    const more = await withSeries(file, before => [...before, { name: 'Plan', values: [9, 4, 2, 1] }])
    // The match gives the two series in order: the one from the file, which must occur there
    // literally, and the new one, whose text is then cut out to see whether the rest is unchanged.
    const [old, own, added] = [
      openArchive(file).text(chart)!,
      ...more.archive.text(chart)!.match(/<c:ser>.*?<\/c:ser>/gs)!,
    ]
    expect(old).toContain(own)
    // The new series has index 1 and column C: its name in C1, its values from C2 to C5, its
    // categories from column A like the first.
    expect(added).toMatch(/idx val="1".*\$C\$1<.*Plan.*\$A\$2:\$A\$5<.*\$C\$2:\$C\$5<.*>9<.*>1</s)
    expect(more.archive.text(chart)!.replace(added, '')).toBe(old)
    const sheet = openArchive(more.archive.bytes(workbook)!).text('xl/worksheets/sheet1.xml')
    expect(sheet).toMatch(/r="B1".*r="C1"[^>]*>[^/]*Plan.*r="C5"[^>]*><v>1</s)
    // Taking the second series away again has to restore the drawing exactly, so adding one may
    // not leave settings behind.
    const less = await withSeries(more.bytes, before => before.slice(0, 1))
    expect(less.archive.text(chart)).toBe(old)
  },
)

test.skipIf(!existsSync(SHARED))(
  'of a chart whose series has no name, the number that was corrected in the table changes alone',
  async () => {
    const file = new Uint8Array(
      readFileSync(join(SHARED, 'pptx/aascu.org_workarea_downloadasset.aspx_id=5864.pptx')),
    )
    const old = openArchive(file)
    const { archive } = await changed(file, deck => {
      const slide = deck.all()[6]
      const el = slide.els.find(({ drawing }) => drawing?.includes('Turkey'))!
      const spec: ChartSpec = JSON.parse(el.drawing!)
      // Goes the way of the data dialog: the chart becomes a table of strings, one cell is
      // changed, and the table becomes a chart again. A series without a name may come back from
      // that with other words, which must not count as an edit.
      const table = tableFromSpec(spec).map(([name, value, ...rest]) => [
        name,
        value === '408' ? '500' : value,
        ...rest,
      ])
      // What the table gives is laid over the old description, so anything that a table cannot
      // say, such as the look, stays from before.
      const now = { ...spec, ...chartFromTable(spec.type, spec.title, table) }
      deck.updateEl(slide.id, el.id, { drawing: JSON.stringify(now) })
    })
    // Other charts are linked to workbooks outside the file, and stay so.
    expect(old.names.filter(name => archive.signOf(name) !== old.signOf(name)).sort()).toEqual([
      'ppt/charts/chart2.xml',
      'ppt/embeddings/Microsoft_Office_Excel_Worksheet1.xlsx',
    ])
    expect(archive.text('ppt/charts/chart2.xml')!.replace('>500<', '>408<')).toBe(
      old.text('ppt/charts/chart2.xml'),
    )
  },
)

const CHART_FRAME = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="12" name="C"/></p:nvGraphicFramePr>${FRAME.replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData><c:chart xmlns:c="c" r:id="k"/></a:graphicData></a:graphic></p:graphicFrame>`
/**
 * A reference with its stored values, numbered from 0. For instance, cached('num', 850, 920) gives
 * a numRef with a numCache holding points 0 and 1. The formula leads nowhere, so a reader has to
 * go by the stored values.
 */
const cached = (kind: string, ...values: (string | number)[]) =>
  `<c:${kind}Ref><c:f>categories</c:f><c:${kind}Cache>${values.map((value, i) => `<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>`).join('')}</c:${kind}Cache></c:${kind}Ref>`

/** A file whose second slide is a chart without a workbook. */
function withChart(chart: string): Uint8Array {
  // The relation k is what the chart frame asks for. The old relations of the slide stay, and the
  // chart is added separately, as its name is not among the old parts.
  const related = 'ppt/_rels/second.xml.rels'
  const parts: Record<string, string> = {
    'ppt/second.xml': slideXml(CHART_FRAME),
    [related]: before.text(related)!.replace('</Rel', `${relation('k', 'chart', 'chart.xml')}</Rel`),
  }
  return writeArchive([
    ...before.names.map(name => ({ name, content: parts[name] ?? before.bytes(name)! })),
    { name: 'ppt/chart.xml', content: chart },
  ])
}

test('a chart without a workbook is shown on its own ground, and keeps its look when a number changes', async () => {
  const series = `<c:ser><c:tx>${cached('str', 'Salt')}</c:tx><c:cat>${cached('str', 'May', 'June')}</c:cat><c:val>${cached('num', 850, 920)}</c:val></c:ser>`
  const ground = (color: string) => `<c:spPr>${solid(color)}</c:spPr>`
  const chart = `<c:chartSpace xmlns:c="c" xmlns:a="a"><c:chart><c:plotArea><c:barChart><c:barDir val="bar"/>${series}</c:barChart>${ground('D9D9D9')}</c:plotArea><c:legend><c:legendPos val="r"/></c:legend></c:chart>${ground('FFFFFF')}</c:chartSpace>`
  const { archive } = await changed(withChart(chart), deck => {
    const { id, els } = deck.all()[1]
    const spec: ChartSpec = JSON.parse(els[0].drawing!)
    // Grounds, legend and direction as read from the file, before the edit. The edit then changes
    // one number, and the chart must be the old text with 920 turned into 930.
    const look = { ground: '#ffffff', plotGround: '#d9d9d9', legendAt: 'right', isUpward: true }
    expect(spec.look).toMatchObject(look)
    spec.series[0].values[1] = 930
    deck.updateEl(id, els[0].id, { drawing: JSON.stringify(spec) })
  })
  expect(archive.text('ppt/chart.xml')).toBe(chart.replace('920', '930'))
  expect(archive.text('ppt/second.xml')).toBe(slideXml(CHART_FRAME))
})

test('the columns of a chart in the colour of the theme have that of the next one, here and in the file', async () => {
  const columns = (color: string) =>
    `<c:ser><c:spPr>${solid(color)}</c:spPr><c:val>${cached('num', 850, 920)}</c:val></c:ser>`
  const accent = resolveTheme().accent.slice(1)
  const chart = `<c:chartSpace xmlns:c="c" xmlns:a="a"><c:chart><c:plotArea><c:barChart>${columns(accent)}${columns('C00000')}<c:gapWidth val="31"/></c:barChart></c:plotArea></c:chart></c:chartSpace>`
  // The first series has the accent of the usual theme as a plain value, and it follows the theme
  // because it is equal to it. The second has a red of its own and keeps it. Clearing the own
  // colours of the look leaves those of the new theme to apply.
  const { bytes, archive, data } = await changed(withChart(chart), deck =>
    changeTheme(deck, () => {
      deck.setTheme('ocean')
      deck.setLook({ own: undefined })
    }),
  )
  const { deck } = await unpackPptx(bytes, async src => src)
  const colorsIn = ({ slides }: DeckData) => JSON.parse(slides[1].els[0].drawing!).look.colors
  const expected = [resolveTheme('ocean').accent, '#c00000']
  expect([colorsIn(data), colorsIn(deck)]).toEqual([expected, expected])
  expect(archive.text('ppt/chart.xml')).toContain('<c:gapWidth val="31"/>')
})

test('all series of a chart, lines too, and a new one take the colours of the next theme in turn, here and in the file', async () => {
  // The accent number also picks the column: 1 gives B and 2 gives C, as column A is the place of
  // categories. Name and values therefore come from one column per series.
  const line = (accent: number) =>
    `<c:ser><c:tx><c:strRef><c:f>S!$${'ABC'[accent]}$1</c:f></c:strRef></c:tx><c:spPr><a:ln>${scheme(`accent${accent}`)}</a:ln></c:spPr><c:val><c:numRef><c:f>S!$${'ABC'[accent]}$2:$${'ABC'[accent]}$3</c:f><c:numCache><c:pt idx="0"><c:v>1</c:v></c:pt><c:pt idx="1"><c:v>2</c:v></c:pt></c:numCache></c:numRef></c:val></c:ser>`
  const chart = `<c:chartSpace xmlns:c="c" xmlns:a="a"><c:chart><c:plotArea><c:lineChart>${line(1)}${line(2)}</c:lineChart></c:plotArea></c:chart></c:chartSpace>`
  const plain = openArchive(withChart(chart))
  const accents = [2, 3, 4, 5, 6].map(n => `<a:accent${n}><a:srgbClr val="00000${n}"/></a:accent${n}>`)
  const content = (name: string) =>
    name === 'ppt/theme/theme1.xml'
      ? plain.text(name)!.replace('</a:clrScheme>', `${accents.join('')}$&`)
      : plain.bytes(name)!
  const file = writeArchive(plain.names.map(name => ({ name, content: content(name) })))
  const { bytes, data, isOriginal } = await changed(file, deck => {
    const { id, els } = deck.all()[1]
    const spec = JSON.parse(els[0].drawing!)
    spec.series.push({ name: 'New', values: [3, 4] })
    // The chart is redrawn with the new series first, so that this one already has a colour when
    // the theme changes. All three then have to move on to accents 1, 2 and 3 of the green scheme.
    deck.updateEl(id, els[0].id, redrawn(els[0], spec, deck.drawnTheme))
    changeTheme(deck, () => deck.setLook({ colors: 'green' }))
  })
  const { deck } = await unpackPptx(bytes, async src => src)
  const colorsIn = ({ slides }: DeckData) => JSON.parse(slides[1].els[0].drawing!).look.colors
  const expected = ['#549e39', '#8ab833', '#c0cf3a']
  expect([isOriginal, colorsIn(data), colorsIn(deck)]).toEqual([true, expected, expected])
})

test.each([
  ['night', '<c:spPr><a:noFill/></c:spPr>', true],
  ['ocean', `<c:spPr>${solid('FFFFFF')}</c:spPr>`, false],
] as const)(
  'under the dark theme %s the words of a chart can be read on what lies behind them',
  async (theme, ground, follows) => {
    // Dark words for labels and axis, as a chart made for a white slide has them. Labels in the
    // middle of the columns lie on the colour of the series, so they keep theirs under either
    // theme.
    const words = `<c:txPr><a:p><a:pPr><a:defRPr>${solid('1F2328')}</a:defRPr></a:pPr></a:p></c:txPr>`
    const line = `<c:spPr><a:ln>${solid('D9D9D9')}</a:ln></c:spPr>`
    const series = `<c:ser><c:val>${cached('num', 850, 920)}</c:val><c:dLbls>${words}<c:dLblPos val="ctr"/></c:dLbls></c:ser>`
    const axis = `<c:catAx><c:majorGridlines>${line}</c:majorGridlines>${words}</c:catAx>`
    const chart = `<c:chartSpace xmlns:c="c" xmlns:a="a"><c:chart><c:plotArea><c:barChart>${series}</c:barChart>${axis}</c:plotArea></c:chart>${ground}</c:chartSpace>`
    // The chart has a theme of its own, which overrules that of the slide. A name such as that of
    // the text colour would be looked up here, so the new dark or light value has to be put into
    // this part too.
    const own = '<a:themeOverride xmlns:a="a"><a:clrScheme><a:dk1/><a:lt1/></a:clrScheme></a:themeOverride>'
    const plain = openArchive(withChart(chart))
    const file = writeArchive([
      ...plain.names.map(name => ({ name, content: plain.bytes(name)! })),
      {
        name: 'ppt/_rels/chart.xml.rels',
        content: `<Relationships>${relation('t', 'themeOverride', 'own.xml')}</Relationships>`,
      },
      { name: 'ppt/own.xml', content: own },
    ])
    const { archive, data } = await changed(file, deck => deck.setTheme(theme))
    const written = archive.text('ppt/chart.xml')!
    const ink = resolveTheme(data.theme, data.look).text.slice(1).toUpperCase()
    // Without a ground of its own the chart lies on the dark slide: words and grid lines follow
    // the theme. On a white ground they can be read as they are, so neither the axis nor this part
    // may change.
    expect(archive.text('ppt/own.xml')).toBe(
      follows ? own.replace('<a:dk1/>', `<a:dk1><a:srgbClr val="${ink}"/></a:dk1>`) : own,
    )
    expect(written.includes(series)).toBe(true)
    expect(written.includes(axis)).toBe(!follows)
    expect(
      written.match(/<c:catAx>.*<a:alpha val="15000".*<a:defRPr><a:solidFill><a:schemeClr/) !== null,
    ).toBe(follows)
  },
)

test.each([
  [
    'words in one level of several',
    '<c:multiLvlStrRef><c:f>A</c:f><c:multiLvlStrCache><c:ptCount val="2"/><c:lvl><c:pt idx="0"><c:v>2024</c:v></c:pt><c:pt idx="1"><c:v>2025</c:v></c:pt></c:lvl></c:multiLvlStrCache></c:multiLvlStrRef>',
  ],
  ['years', cached('num', 2024, 2025)],
])('a chart whose categories are %s keeps its look when one is added', async (_name, categories) => {
  const values = cached('num', 850, 920)
  // A point with its own look and the gap between columns are things that a chart written anew
  // would lose; they show that the old one was extended.
  const look = '<c:dPt><c:idx val="1"/></c:dPt>'
  const series = `<c:ser>${look}<c:cat>${categories}</c:cat><c:val>${values}</c:val></c:ser>`
  const chart = `<c:chartSpace xmlns:c="c" xmlns:a="a"><c:chart><c:plotArea><c:barChart><c:gapWidth val="30"/>${series}</c:barChart></c:plotArea></c:chart></c:chartSpace>`
  const { archive } = await changed(withChart(chart), deck => {
    const { id, els } = deck.all()[1]
    const spec: ChartSpec = JSON.parse(els[0].drawing!)
    spec.categories.push('2026')
    spec.series[0].values.push(930)
    deck.updateEl(id, els[0].id, { drawing: JSON.stringify(spec) })
  })
  // Finds the place behind the last point, where no other follows, and puts in a third with index
  // 2. The count is raised where there is one; the string of years has none and stays without.
  const added = (xml: string, value: number) =>
    xml
      .replace(/(?<=<\/c:pt>)(?!<c:pt)/, `<c:pt idx="2"><c:v>${value}</c:v></c:pt>`)
      .replace('ptCount val="2"', 'ptCount val="3"')
  expect(archive.text('ppt/chart.xml')).toBe(
    chart.replace(categories, added(categories, 2026)).replace(values, added(values, 930)),
  )
})

test('letters that the file has shrunk to their box are as large there as they were made here', async () => {
  // The letters are 40 points in the file and shown at half that, 20, because of the scale of the
  // box.
  const [word, other] = ['First', 'Second'].map(text => run(text, '<a:rPr sz="4000"/>'))
  const shrunk = body(word + other).replace(
    '<a:bodyPr/>',
    '<a:bodyPr><a:normAutofit fontScale="50000"/></a:bodyPr>',
  )
  const objects = slideXml(named(7, shape(FRAME, shrunk, '<p:ph type="body"/>')))
  const file = writeArchive(
    before.names.map(name => ({ name, content: name === 'ppt/slide.xml' ? objects : before.bytes(name)! })),
  )
  const { archive, isOriginal } = await changed(file, deck => {
    const [{ id, els }] = deck.all()
    const look = (type: string, attrs: object) => [{ type, attrs }]
    const content = [
      { type: 'text', text: 'First', marks: look('textStyle', { fontSize: '30pt' }) },
      { type: 'text', text: 'Second', marks: look('highlight', { color: '#ffff00' }) },
    ]
    // One word is made 30 points as seen here. In the file that must be 60, so that half of it
    // gives 30 again. The other word is merely highlighted, and its 4000 must stay, not be taken
    // for the 20 points that are seen.
    deck.updateEl(id, els[0].id, { text: { type: 'doc', content: [{ type: 'paragraph', content }] } })
  })
  const sizes = [...archive.text('ppt/slide.xml')!.matchAll(/<a:rPr[^>]*\ssz="(\d+)"/g)].map(
    ([, size]) => size,
  )
  expect([isOriginal, sizes]).toEqual([true, ['6000', '4000']])
})

test('what is written in an empty line looks in the file as it did here, whatever was to stand there', async () => {
  const words = body(run('One', '<a:rPr sz="2400"/>'), '<a:endParaRPr kern="9" b="1" sz="4000"/>')
  const file = withParts({ 'ppt/second.xml': slideXml(named(3, shape(FRAME, words))) })
  const { archive } = await changed(file, deck => {
    const [, { id, els }] = deck.all()
    deck.updateEl(id, els[0].id, { text: textOf([{ text: 'One', size: 24 }, 'Two']) })
  })
  // The line was to be bold and 40 points for text to come. What was typed is neither, so b="0"
  // and the shown size have to be written out, or these would come through. The kern, of which
  // nothing is known here, is kept.
  const [, look] = /(<a:rPr[^>]*>)<a:t>Two/.exec(archive.text('ppt/second.xml')!)!
  expect(look).toMatch(/kern="9".* b="0".* sz="2400"/)
})

test.each([
  ['ltr', 'One', 'l'],
  ['rtl', 'واحد', 'r'],
] as const)(
  'words that were in the middle go back to the side of a box that runs %s',
  async (dir, words, side) => {
    // The paragraph says where it stands, so removing the alignment is not enough by itself: the
    // side has to be named, left for a box that runs from left to right and right for the other.
    const middle = `<a:pPr algn="ctr" rtl="${Number(dir === 'rtl')}"/>${run(words)}`
    const file = withParts({ 'ppt/second.xml': slideXml(named(3, shape(FRAME, body(middle)))) })
    const { archive } = await changed(file, deck => {
      const [, { id, els }] = deck.all()
      deck.updateEl(id, els[0].id, { align: undefined, dir })
    })
    expect(archive.text('ppt/second.xml')).toMatch(new RegExp(`<a:pPr[^>]* algn="${side}"`))
  },
)

test.each([
  ['<a:latin typeface="Verdana"/>', 'كلمة', '<a:latin typeface="Verdana"/><a:cs typeface="Verdana"/>'],
  ['<a:cs typeface="Amiri"/>', 'word', '<a:latin typeface="Amiri"/><a:cs typeface="Amiri"/>'],
  ['<a:latin typeface="Verdana"/><a:cs typeface="Amiri"/>', 'كلمة', ''],
  ['<a:latin typeface="+mn-lt"/>', 'كلمة', ''],
])('words in another script than those in %s have their font', async (font, typed, expected) => {
  // A first word in the script that the font is meant for, to which a word in the other script is
  // added. This name hides the archive in this test, but withParts still works with the archive.
  const before = /latin/.test(font) ? 'One' : 'واحد'
  const words = body(run(before, `<a:rPr>${font}</a:rPr>`))
  const file = withParts({ 'ppt/second.xml': slideXml(named(3, shape(FRAME, words))) })
  const { archive } = await changed(file, deck => type(deck, before, `${before} ${typed}`))
  // An empty expectation means that the fonts stay as they are: either both scripts have one
  // already, or the font is that of the theme, which has its own for each script.
  expect(archive.text('ppt/second.xml')).toContain(`<a:rPr>${expected || font}</a:rPr>`)
})

test('words in the colour of the theme have that of the next one, here and in the file', async () => {
  const red = run('Red ', `<a:rPr>${solid('C00000')}</a:rPr>`)
  // This run has the text colour of the usual theme as a plain value, so it counts as the colour
  // of the theme; the red beside it does not.
  const own = run('own', `<a:rPr>${solid(resolveTheme().text.slice(1))}</a:rPr>`)
  const objects = slideXml(named(7, shape(FRAME, body(red + own))))
  const file = writeArchive(
    before.names.map(name => ({ name, content: name === 'ppt/slide.xml' ? objects : before.bytes(name)! })),
  )
  const { bytes, data } = await changed(file, deck =>
    deck.transact(() =>
      changeTheme(deck, () => {
        deck.setTheme('ocean')
        deck.setLook({ own: undefined })
      }),
    ),
  )
  const { deck } = await unpackPptx(bytes, async src => src)
  // The colour of each run, or that of the whole object where the run names none. The deck and the
  // file may say the same colour in different places, and this makes them comparable.
  const colorsIn = ({ slides: [{ els }] }: DeckData) =>
    els[0].text?.content?.[0].content?.map(
      ({ marks }) => marks?.find(({ attrs }) => attrs?.color)?.attrs?.color ?? els[0].color,
    )
  expect([colorsIn(data), colorsIn(deck)]).toEqual(Array(2).fill(['#c00000', resolveTheme('ocean').text]))
})

test.each([
  ['a shape that is drawn here, with another edge around its line', 'data:image/svg+xml;base64,AA', true],
  ['a photograph in another size', 'data:image/png;base64,AA', false],
])('what was written is as it should be: %s', (_what, src, expected) => {
  // One picture, 205 wide and then 208.5. For a drawing made here those 3.5 pixels can come from
  // the edge around its line, so it passes; a photograph has no such edge, and the same difference
  // is a real one.
  const of = (w: number) => ({ els: [{ id: 'a', kind: 'image' as const, x: 100, y: 100, w, h: 50, src }] })
  expect(isAlike(of(205), of(208.5))).toBe(expected)
})

test('a text without a fill that gets one leaves the rest of its slide as it was', async () => {
  const plain = named(3, shape(RECT, WORDS.replace('<a:bodyPr/>', '<a:bodyPr anchor="ctr"/>')))
  // A fill is added to an object that says nothing of one. The oval next to it is the measure of
  // whether the slide was edited or written anew.
  const { archive } = await changed(withParts({ 'ppt/slide.xml': slideXml(plain + DASHED) }), deck => {
    const [slide] = deck.all()
    deck.updateEl(slide.id, slide.els[0].id, { fill: '#ffc000' })
  })
  expect(archive.text('ppt/slide.xml')).toContain(DASHED)
})

test('a slide with a picture behind it is as it should be whatever colour lies under that', () => {
  // Two empty slides that differ in colour alone. The first check shows that this counts; with the
  // same picture over both, the colour cannot be seen and must not count.
  const [light, dark] = ['#ffffff', '#000000'].map(bg => ({ els: [], bg }))
  expect(isAlike(light, dark)).toBe(false)
  expect(isAlike({ ...light, backdrop: 'data:,a' }, { ...dark, backdrop: 'data:,a' })).toBe(true)
})

test('an object of a group that is brought to the front leaves it, and all else stays', async () => {
  // The number also gives the place, so the two lie at x 200 and x 210 and their strings differ.
  const [one, two] = [20, 21].map(id =>
    named(id, shape(xfrm(10 * id, 10, 50, 50) + preset('rect') + solid('00AA00'))),
  )
  const group = `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="19"/></p:nvGrpSpPr><p:grpSpPr/>${one}${two}</p:grpSp>`
  const file = writeArchive(
    before.names.map(name => ({
      name,
      content: name === 'ppt/slide.xml' ? slideXml(group + DASHED) : before.bytes(name)!,
    })),
  )
  const { archive, isOriginal, gone } = await changed(file, deck => {
    const [{ id, els }] = deck.all()
    // The group is read as its single objects, so the first element is the one with id 20. At the
    // front it has to stand behind the oval in the file, which is outside the group.
    deck.reorder(id, els[0].id, 'front')
  })
  const now = archive.text('ppt/slide.xml')!
  expect([isOriginal, gone]).toEqual([true, []])
  // Up to the object the slide is as it was; then the second one follows at once, the group
  // closes, the oval stands unchanged, and the object that was moved comes last.
  expect(now).toContain(`${slideXml(group + DASHED).split(one)[0]}${two}</p:grpSp>${DASHED}<p:sp>`)
})

test.each([
  ['75–300', '<a:pPr algn="r" rtl="0"/>'],
  ['-5%', '<a:pPr algn="r" rtl="0"/>'],
  ['1,250.5', '<a:pPr rtl="1"/>'],
])('%s typed into a right-to-left cell runs in the file as on the slide', (typed, settings) => {
  const source = '<a:txBody><a:p><a:pPr rtl="1"/><a:r><a:t>12</a:t></a:r></a:p></a:txBody>'
  const cell = parseXml(source)
  // Calls the writer of words on a single cell, without a file around it. The spans tie the parsed
  // nodes to their places in the source, and the edits are then applied to that string.
  const part = { source, spans: spansOf(source, cell), write: () => '' }
  // In a line from right to left, the dash separates two numbers, so 75–300 would be seen as
  // 300–75, and the minus of -5% would move to the other end. Such cells run from left to right,
  // held at the right side. Comma and point between digits belong to the number, so 1,250.5 needs
  // nothing.
  const edits = wordsEdits(cell, { text: textOf(['12']) }, { text: textOf([typed]), isCell: true }, part)
  expect(edited(source, edits)).toContain(`<a:p>${settings}<a:r><a:t>${typed}</a:t>`)
})

test('a date, a footer and numbers that slides get can be changed and taken away once the file is opened again', async () => {
  const settings = { date: 'fixed', dateText: '1/1', footer: 'Plan', number: true } as const
  // Saved and opened between the two calls, so the second has to recognise the fields from the
  // file. It asks for a footer alone: the date and the numbers must go, and the old footer must be
  // replaced, not joined by another.
  const { bytes } = await changed(FILE, deck => applyHeaderFooter(deck, settings))
  const { data } = await changed(bytes, deck => applyHeaderFooter(deck, { footer: 'Budget' }))
  // Lists the words of fields alone; an empty array makes flatMap leave out the other objects.
  const fields = data.slides.map(({ els }) => els.flatMap(el => (el.field ? plainText(el.text) : [])))
  expect(fields).toEqual([['Budget'], ['Budget']])
  expect(wordsOf(data).flat()).not.toContain('Plan')
})

test.each([
  ['broken', SECOND.slice(0, 400)],
  ['missing', undefined],
])('a slide whose part is %s stays out of the saved file, with all that names it', async (_case, part) => {
  const sections = `<p:sldIdLst><p:sldId id="256"/><p:sldId id="257"/></p:sldIdLst>`
  // A map lets the second slide be taken out and, in the broken case, put back in with its first
  // 400 characters, where the XML ends before its tags are closed. The relation to it stays in
  // either case.
  const parts = new Map(before.names.map(name => [name, before.bytes(name)!]))
  // Names the second slide in further places: a custom show by its relation and a section by its
  // number. These would be left pointing at nothing if the list of slides alone were cleared.
  const main = before
    .text('ppt/presentation.xml')!
    .replace('<p:presentation>', `<p:presentation ${NAMES}>`)
    .replace(
      '</p:presentation>',
      `<p:custShowLst><p:custShow name="a" id="0"><p:sldLst><p:sld r:id="s1"/><p:sld r:id="s2"/></p:sldLst></p:custShow></p:custShowLst><p:extLst><p:ext><p:sectionLst><p:section name="One" id="{1}">${sections}</p:section></p:sectionLst></p:ext></p:extLst></p:presentation>`,
    )
  parts.set('ppt/presentation.xml', new TextEncoder().encode(main))
  parts.delete('ppt/second.xml')
  if (part) parts.set('ppt/second.xml', new TextEncoder().encode(part))
  const file = writeArchive([...parts].map(([name, content]) => ({ name, content })))
  // Saved once without a change and once with one, since an untouched deck must not simply pass on
  // the old file with the slide in it.
  for (const change of [() => undefined, (deck: Deck) => type(deck, 'First', 'Next')]) {
    const { archive, gone } = await changed(file, change)
    expect(gone).toEqual(['شرائح تعذّرت قراءتها']) // asked before the file is written over
    const written = archive.text('ppt/presentation.xml')!
    expect(written).not.toMatch(/"s2"|"257"/)
    // The first slide is still named twice by its number, in the list of slides and in the
    // section, so the cleaning took out the second one alone.
    expect(written.match(/"256"/g)).toHaveLength(2)
    const related = [...readRelationships(archive, 'ppt/presentation.xml').values()]
    const slides = related.filter(({ kind }) => kind === 'slide').map(({ target }) => archive.text(target)!)
    // One slide is left, and its XML is well formed; a list with a second entry, or with a fault
    // in it, would not match.
    expect(slides.map(faultOfXml)).toEqual([undefined])
  }
})
