// What stands behind the slides of a received presentation, changed in the Slide Master.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { openArchive, RELATIONSHIPS, writeArchive } from '../../../../office'
import { Deck, MASTER_ID, plantDeck, type SlideElement, textOf } from '../../../model'
import { resizeSlides } from '../../../structure'
import { body, picture, pptxOf, preset, run, shape, solid, xfrm } from '../../../testing/pptx'
import { changed } from '../../../testing/saving'
import { packDeck, unpackDeck } from '../../nativeFormat'
import { unpackPptx } from '../read'

const NAMES = `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`
const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='
/**
 * Matches only a bare one-digit id, and only the first, so names inside a nested object stay.
 */
const named = (id: number, name: string, xml: string) =>
  xml.replace(/<p:cNvPr id="\d"\/?>(<\/p:cNvPr>)?/, `<p:cNvPr id="${id}" name="${name}"/>`)
/**
 * Stands in both master and layout. As a placeholder it is not among the artwork, so the lists of
 * names below lack it.
 */
const TITLE = named(2, 'Title', shape(xfrm(50, 50, 900, 90), body(run('Title')), '<p:ph type="title"/>'))
/**
 * The dash of the line must outlast a change of the fill, just as the kern in the seal's text must
 * outlast a move.
 */
const BAND = named(
  3,
  'Band',
  shape(`${xfrm(0, 660, 1280, 60) + preset('rect') + solid('7B4A12')}<a:ln><a:prstDash val="dash"/></a:ln>`),
)
const LOGO = named(4, 'Logo', picture(xfrm(1100, 20, 120, 80) + preset('rect')))
const SEAL = named(
  5,
  'Seal',
  shape(
    xfrm(40, 600, 100, 100) + preset('ellipse') + solid('AA0000'),
    body(run('Seal', '<a:rPr kern="9"/>')),
  ),
)
/**
 * Only the layout has this one, so changing it must touch the layout and leave the master alone.
 */
const YEAR = named(6, 'Year', shape(xfrm(500, 670, 300, 40) + preset('rect'), body(run('2025'))))
const part = (kind: string, objects: string, rest: string) =>
  `<p:${kind} ${NAMES}><p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1"/></p:nvGrpSpPr><p:grpSpPr/>${objects}</p:spTree></p:cSld>${rest}</p:${kind}>`
const MASTER = part(
  'sldMaster',
  TITLE + BAND + LOGO + SEAL,
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2"/><p:txStyles/>',
)
const LAYOUT = part('sldLayout', TITLE + YEAR, '')
const COLORS = ['dk1', 'lt1', 'dk2', 'lt2', ...[1, 2, 3, 4, 5, 6].map(n => `accent${n}`)]
/**
 * Gives each name a colour of its own: dk1 at 0 becomes 100000, lt1 at 1 becomes F01010, dk2 at 2
 * becomes 102020.
 */
const THEME = `<a:theme><a:themeElements><a:clrScheme>${COLORS.map((name, i) => `<a:${name}><a:srgbClr val="${i % 2 ? 'F' : '1'}0${i}0${i}0"/></a:${name}>`).join('')}</a:clrScheme></a:themeElements></a:theme>`
const relations = (...list: [id: string, kind: string, target: string][]) =>
  `<Relationships>${list.map(([id, kind, target]) => `<Relationship Id="${id}" Type="types/${kind}" Target="${target}"/>`).join('')}</Relationships>`
/**
 * The master leads to the layout, theme and logo by relationships, and the presentation to the
 * master by the id m. Both ends must agree when a part is renamed here.
 */
const FILE = pptxOf({
  presentation: '<p:sldMasterIdLst><p:sldMasterId id="2147483700" r:id="m"/></p:sldMasterIdLst>',
  parts: {
    '[Content_Types].xml': `<Types><Default Extension="xml" ContentType="application/xml"/><Default Extension="gif" ContentType="image/gif"/><Default Extension="rels" ContentType="${RELATIONSHIPS}"/></Types>`,
    '_rels/.rels': relations(['d', 'officeDocument', 'ppt/presentation.xml']),
    'ppt/slide.xml': part('sld', named(2, 'T', shape('', body(run('Words')), '<p:ph type="title"/>')), ''),
    'ppt/theme/theme1.xml': THEME,
    'ppt/layout.xml': LAYOUT,
    'ppt/master.xml': MASTER,
    'ppt/logo.gif': new Uint8Array([71, 73, 70, 56, 57, 97, 1, 0, 1, 0]),
    'ppt/_rels/presentation.xml.rels': relations(
      ['s1', 'slide', 'slide.xml'],
      ['m', 'slideMaster', 'master.xml'],
    ),
    'ppt/_rels/master.xml.rels': relations(
      ['l', 'slideLayout', 'layout.xml'],
      ['t', 'theme', 'theme/theme1.xml'],
      ['pic', 'image', 'logo.gif'],
    ),
  },
})
/**
 * Kept unchanged, to compare the parts that an edit must not touch.
 */
const came = openArchive(FILE)

/**
 * What stands behind the first slide, from master and layout together. It is looked up anew on
 * each call, so it shows the state after an edit.
 */
const artwork = (deck: Deck) => deck.backings.get(deck.all()[0].fileLayout)!.els
const find = (deck: Deck, name: string) => artwork(deck).find(el => el.name === name)!
/**
 * Returns the edit as a function, for changed to run on its deck. ensureMaster comes before the
 * search, so that the id is that of the element as it stands when the edit is made. The edit goes
 * to MASTER_ID even where the element came from the layout, as Year did.
 */
const update = (name: string, patch: Partial<SlideElement>) => (deck: Deck) => {
  deck.ensureMaster()
  deck.updateEl(MASTER_ID, find(deck, name).id, patch)
}
const remove = (name: string) => (deck: Deck) => {
  deck.ensureMaster()
  deck.removeEls(MASTER_ID, [find(deck, name).id])
}
/**
 * 914400 EMU to the inch at 96 pixels: 40 becomes 381000.
 */
const emu = (px: number) => px * 9525

// Each row has an edit, then the master and the layout expected after it. These are made from the
// source by one replacement, so any other difference in the markup fails. The first row makes sure
// that merely opening the view writes nothing.
test.each<[string, (deck: Deck) => unknown, string, string]>([
  ['the view opened', deck => deck.ensureMaster(), MASTER, LAYOUT],
  ['the logo deleted', remove('Logo'), MASTER.replace(LOGO, ''), LAYOUT],
  [
    'the seal moved',
    update('Seal', { x: 240 }),
    MASTER.replace(`x="${emu(40)}" y="${emu(600)}"`, `x="${emu(240)}" y="${emu(600)}"`),
    LAYOUT,
  ],
  [
    'the band in another colour',
    update('Band', { fill: '#123456' }),
    MASTER.replace('7B4A12', '123456'),
    LAYOUT,
  ],
  [
    'the year of the layout',
    update('Year', { text: textOf(['2026']) }),
    MASTER,
    LAYOUT.replace('2025', '2026'),
  ],
  [
    'the seal sent back',
    deck => {
      // Back means behind the other artwork: the seal comes before the band, but still after the
      // title, which is not part of that order.
      deck.ensureMaster()
      deck.reorder(MASTER_ID, find(deck, 'Seal').id, 'back')
    },
    MASTER.replace(BAND + LOGO + SEAL, SEAL + BAND + LOGO),
    LAYOUT,
  ],
])('%s: all else behind the slides stays letter for letter', async (_what, change, master, layout) => {
  // isOriginal tells that the received file was kept and edited, and gone lists what could not be
  // brought into it.
  const { archive, isOriginal, data, gone } = await changed(FILE, change)
  expect([isOriginal, gone]).toEqual([true, []])
  expect(archive.text('ppt/master.xml')).toBe(master)
  expect(archive.text('ppt/layout.xml')).toBe(layout)
  // The picture's part leaves the archive along with the last element that shows it.
  expect(archive.has('ppt/logo.gif')).toBe(master.includes('Logo'))
  // The pattern also passes over the relationships of master and layout. The content types are
  // still compared, so they must stay the same even when the logo goes.
  const others = came.names.filter(name => !/master|layout|logo/.test(name))
  for (const name of others) expect(archive.bytes(name), name).toEqual(came.bytes(name))
  // The changed deck must also survive the program's own format. Going through JSON drops
  // undefined fields, which that format cannot hold.
  const { deck } = unpackDeck(packDeck({ deck: data }, ''))
  expect(deck).toEqual(JSON.parse(JSON.stringify(data)))
})

/**
 * Plants what was read in a fresh document. Pictures keep their data addresses, so they can be
 * compared as text.
 */
const opened = async (bytes: Uint8Array) => {
  const ydoc = new Y.Doc()
  plantDeck(ydoc, (await unpackPptx(bytes, async src => src)).deck)
  return new Deck(ydoc)
}
/**
 * The band is told by its fill and a picture by its source. Year has neither, hence the undefined
 * below.
 */
const shown = (deck: Deck) => artwork(deck).map(({ name, x, fill, src }) => [name, x, fill ?? src])

test('a picture in the place of another, also where the whole file is written anew', async () => {
  const replace = (deck: Deck) => {
    update('Logo', { src: PICTURE, x: 1000 })(deck)
    remove('Seal')(deck)
  }
  const { archive, bytes, isOriginal } = await changed(FILE, replace)
  expect(isOriginal).toBe(true)
  expect(archive.text('ppt/master.xml')).toContain(TITLE + BAND)
  // The new picture gets a part of its own, and the old logo.gif is gone since nothing shows it
  // any more.
  expect(archive.names.filter(name => /logo|image/.test(name))).toEqual(['ppt/media/master1-image1.png'])
  const now = [
    ['Band', 0, '#7b4a12'],
    ['Logo', 1000, PICTURE],
    ['Year', 500, undefined],
  ]
  expect(shown(await opened(bytes))).toEqual(now)
  // Without plain, the file is written from the deck alone, and isOriginal is undefined. The
  // slides must look the same either way.
  const anew = await changed(FILE, replace, { plain: undefined })
  expect(anew.isOriginal).toBeUndefined()
  expect(shown(await opened(anew.bytes))).toEqual(now)
  // The file written anew is now the received one, and its artwork must be just as open to
  // changes.
  const again = await changed(anew.bytes, remove('Band'))
  expect(shown(await opened(again.bytes))).toEqual(now.slice(1))
})

// The spare layout repeats Year. With the second slide on ppt/layout.xml no slide uses the spare
// one, so its Year follows to 2026. With that slide on the spare layout, it still shows 2025 and
// must keep it.
test.each([
  ['no slide has it', 'ppt/layout.xml', '2026'],
  ['a slide still shows it', 'ppt/spare.xml', '2025'],
])('what another layout repeats changes with it where %s', async (_when, layoutOfSecond, year) => {
  const file = openArchive(FILE)
  // The targets given here begin with a slash, so they count from the root of the archive and not
  // from the folder of the part.
  const toLayout = (target: string) => relations(['l', 'slideLayout', target])
  // A later entry replaces an earlier one of the same name, so the file's parts come first and the
  // altered ones after. In the last replacement $& puts the closing tag back behind the added
  // relationship.
  const parts = new Map<string, string | Uint8Array>([
    ...file.names.map((name): [string, Uint8Array] => [name, file.bytes(name)!]),
    [
      'ppt/presentation.xml',
      file
        .text('ppt/presentation.xml')!
        .replace('</p:sldIdLst>', '<p:sldId r:id="s2" id="300"/></p:sldIdLst>'),
    ],
    [
      'ppt/_rels/presentation.xml.rels',
      relations(
        ['s1', 'slide', 'slide.xml'],
        ['s2', 'slide', 'second.xml'],
        ['m', 'slideMaster', 'master.xml'],
      ),
    ],
    ['ppt/second.xml', file.bytes('ppt/slide.xml')!],
    ['ppt/_rels/second.xml.rels', toLayout(`/${layoutOfSecond}`)],
    ['ppt/spare.xml', part('sldLayout', YEAR + SEAL, '')],
    ['ppt/_rels/spare.xml.rels', relations(['m', 'slideMaster', 'master.xml'])],
    [
      'ppt/_rels/master.xml.rels',
      file
        .text('ppt/_rels/master.xml.rels')!
        .replace('</Relationships>', '<Relationship Id="l2" Type="types/slideLayout" Target="spare.xml"/>$&'),
    ],
  ])
  const bytes = writeArchive([...parts].map(([name, content]) => ({ name, content })))
  const { archive, gone } = await changed(bytes, update('Year', { text: textOf(['2026']) }))
  expect(gone).toEqual([])
  expect(archive.text('ppt/layout.xml')).toBe(LAYOUT.replace('2025', '2026'))
  expect(archive.text('ppt/spare.xml')).toBe(part('sldLayout', YEAR.replace('2025', year) + SEAL, ''))
})

test('an embedded object takes along the old picture that stands in for it', async () => {
  // A graphic frame has its place in the presentation namespace, unlike a shape.
  const frame = xfrm(900, 300, 100, 100).replaceAll('a:xfrm', 'p:xfrm')
  const embedded = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="7" name="Sheet"/></p:nvGraphicFramePr>${frame}<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/presentationml/2006/ole"><p:oleObj spid="_s7" progId="Any"><p:embed/>${LOGO}</p:oleObj></a:graphicData></a:graphic></p:graphicFrame>`
  // The spid of the object names the first of these shapes. The second belongs to no object here
  // and must stay.
  const shapes = ['_s7', '_s8'].map(id => `<v:shape type="#t" id="${id}"><v:imagedata/></v:shape>`)
  const file = openArchive(FILE)
  const parts = new Map<string, string | Uint8Array>([
    ...file.names.map((name): [string, Uint8Array] => [name, file.bytes(name)!]),
    ['ppt/master.xml', MASTER.replace(SEAL, SEAL + embedded)],
    ['ppt/old.vml', `<xml>${shapes.join('')}</xml>`],
    [
      'ppt/_rels/master.xml.rels',
      file
        .text('ppt/_rels/master.xml.rels')!
        .replace('</Relationships>', '<Relationship Id="v" Type="types/vmlDrawing" Target="old.vml"/>$&'),
    ],
  ])
  const bytes = writeArchive([...parts].map(([name, content]) => ({ name, content })))
  const { archive } = await changed(bytes, remove('Sheet'))
  // The logo inside the object goes with it, while the same markup standing on the master itself
  // remains.
  expect(archive.text('ppt/master.xml')).toBe(MASTER)
  expect(archive.text('ppt/old.vml')).toBe(`<xml>${shapes[1]}</xml>`)
})

// With another presentation namespace the master's markup is not edited. The deletion is left out
// of the file, and gone names the changes that were lost.
test('a master in another dialect stays as it came, and that is said', async () => {
  const other = MASTER.replace(NAMES, NAMES.replace('presentationml/2006', 'presentationml/other'))
  const file = openArchive(FILE)
  const content = (name: string) => (name === 'ppt/master.xml' ? other : file.bytes(name)!)
  const bytes = writeArchive(file.names.map(name => ({ name, content: content(name) })))
  const { archive, gone } = await changed(bytes, remove('Logo'))
  expect(archive.text('ppt/master.xml')).toBe(other)
  expect(gone).toEqual(['تعديلات الشريحة الرئيسية'])
})

// The places read back from the saved file must equal those of the deck that was saved, loaded
// without going through the file. They are compared in whole pixels, as scaling and EMU leave
// fractions.
test('slides of another size and back, with a seal that was moved', async () => {
  const { bytes, data } = await changed(FILE, deck => {
    update('Seal', { x: 440 })(deck)
    resizeSlides(deck, '4:3', 'fit')
  })
  const deck = await opened(bytes)
  const places = (els: readonly SlideElement[]) => els.map(({ x, y, w, h }) => [x, y, w, h].map(Math.round))
  const kept = new Deck(new Y.Doc())
  kept.load(data, 'test')
  expect(places(artwork(deck))).toEqual(places(artwork(kept)))
  // A second deck, not moved, goes to 4:3 and back to 16:9.
  const before = await opened(FILE)
  const whole = places(artwork(before))
  before.ensureMaster()
  resizeSlides(before, '4:3', 'fit')
  resizeSlides(before, '16:9', 'fit')
  expect(places(artwork(before))).toEqual(whole)
  // Back at the old places, nothing may count as changed any more.
  expect(before.toData().design).not.toHaveProperty('changed')
})

// Only the first document is planted. The second gets that state by the first sync, so both edit
// the same elements and not two copies.
test('two devices that open the Slide Master at once keep what both did, and each takes back its own', async () => {
  const docs = [new Y.Doc(), new Y.Doc()]
  plantDeck(docs[0], (await unpackPptx(FILE, async src => src)).deck)
  // Sends each side what it lacks, in both directions. The origin 'remote' keeps these updates
  // apart from a deck's own edits, so that undo passes over them.
  const sync = () => {
    for (const [from, to] of [docs, docs.toReversed()])
      Y.applyUpdate(to, Y.encodeStateAsUpdate(from, Y.encodeStateVector(to)), 'remote')
  }
  sync()
  const [one, other] = docs.map(doc => new Deck(doc))
  // Both open the master before they hear of each other. The seal must then have the fill from one
  // and the place from the other.
  update('Seal', { fill: '#00aa00' })(one)
  update('Seal', { x: 300 })(other)
  remove('Logo')(other)
  sync()
  const seal = { name: 'Seal', x: 300, fill: '#00aa00' }
  for (const deck of [one, other]) {
    expect(artwork(deck).map(({ name }) => name)).toEqual(['Band', 'Seal', 'Year'])
    expect(find(deck, 'Seal')).toMatchObject(seal)
    // The artwork is not copied into the master's own elements, where it would show twice.
    expect(deck.master()!.els).toEqual([])
  }
  // The first step brings back the logo and the second puts the seal at 40 again. The fill set by
  // the other device stays.
  other.undo.undo()
  other.undo.undo()
  sync()
  expect(artwork(one).map(({ name }) => name)).toEqual(['Band', 'Logo', 'Seal', 'Year'])
  expect(find(one, 'Seal')).toMatchObject({ ...seal, x: 40 })
  // This was the last edit left, so no trace of a change may remain. Redo brings back only the
  // fill, and x stays 40.
  one.undo.undo()
  expect(one.toData().design).not.toHaveProperty('changed')
  one.undo.redo()
  expect(find(one, 'Seal')).toMatchObject({ ...seal, x: 40 })
})
