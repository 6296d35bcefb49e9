/*
 * Packs small decks to pptx bytes, opens them again as an archive and compares fragments of the
 * XML inside, so the written parts are what gets judged. Tests of whole slides go through `pack`,
 * while timings, motion paths and paragraphs are checked by calling their builders directly.
 * Expected numbers are in the units of the format: 9525 EMU to a pixel, hundredths of a point for
 * type sizes, milliseconds for times and 60000ths of a degree for turns. Fragments are matched as
 * plain strings or patterns, so the order of attributes and child elements counts too.
 */
import { expect, test } from 'vitest'
import { dataUrl, openArchive, parseXml } from '../../../../office'
import {
  type DeckData,
  type RichText,
  type SlideAnimation,
  type SlideData,
  type SlideElement,
  textOf,
} from '../../../model'
import { el, slideOf } from '../../../testing/decks'
import { withDirection } from '../../../text/direction'
import { packPptx } from '.'
import { motionPath } from './behaviours'
import type { SlideContext } from './context'
import { handOver } from './handOver'
import { paragraphsXml } from './text'
import { timingXml } from './timing'

/**
 * The PNG signature followed by plain text: enough for the writer to keep it as a picture, though
 * it holds no image.
 */
const PNG = `data:image/png;base64,${btoa('\x89PNG\r\n\x1a\n pixels')}`

/**
 * Every XML and relationship part is parsed although the result is dropped, so a throw from the
 * parser fails whichever test packed it. `fields` is spread last and can replace the theme.
 * `slide` counts from 1, as the part names do.
 */
function pack(slides: SlideData[], fields: Partial<DeckData> = {}, rtl = false) {
  const { bytes, lost } = packPptx({ deck: { theme: 'plain', slides, ...fields }, title: 'عرض', rtl })
  const archive = openArchive(bytes)
  for (const name of archive.names) if (/\.(xml|rels)$/.test(name)) parseXml(archive.text(name)!)
  return { archive, lost, slide: (number = 1) => archive.text(`ppt/slides/slide${number}.xml`)! }
}

/**
 * `bullet` may be a colour ('#c55a11'), a character, or a character with its size ('● 45%').
 */
const item = (bullet: string) => ({
  type: 'paragraph',
  attrs: { bullet },
  content: [{ type: 'text', text: 'a' }],
})
const ITEM = item('#c55a11')
const numbered = (bullet: string) => ({
  type: 'doc',
  content: [{ type: 'orderedList', content: [{ type: 'listItem', content: [item(bullet)] }] }],
})

/**
 * The second block of the item is itself a list, so 'b' stands one level deeper than 'a' and gets
 * the bullet of the second level.
 */
const WITHIN: RichText = {
  type: 'doc',
  content: [
    { type: 'bulletList', content: [{ type: 'listItem', content: [ITEM, textOf(['b'], true).content![0]] }] },
  ],
}

/**
 * Gives the first group of each match, in document order. The pattern needs the `g` flag, or
 * `matchAll` throws.
 */
const found = (xml: string, pattern: RegExp) => [...xml.matchAll(pattern)].map(match => match[1])

/**
 * `dur` and `delay` are in seconds. The id is the effect's name, so two fades in one test share an
 * id.
 */
const anim = (effect: string, fields: Partial<SlideAnimation> = {}): SlideAnimation => ({
  id: effect,
  el: 'a',
  type: 'entr',
  effect,
  start: 'click',
  dur: 0.5,
  delay: 0,
  ...fields,
})

/** Of a slide whose element `gone` was not written. */
const timingOf = (...anims: SlideAnimation[]) =>
  timingXml(slideOf('s', [el('a'), el('gone')], { anims }), new Map([['a', '2']]), { w: 1280, h: 720 })

// Each row gives the fields of one element, whether the interface is right-to-left, and a fragment
// of the slide. Reading direction comes from the letters, alignment from the box: Arabic in an
// English interface expects `algn="l" rtl="1"`. A list item aligns by its own direction instead,
// to stay beside its bullet. Digits have no direction, so '12' takes that of its box. For the
// fill, the last two hex digits are opacity: 0x33 is 51, and 51 / 255 = 0.2, written as 20000. The
// outline of 19050 EMU is 2 px wide.
test.each<[string, Partial<SlideElement>, boolean, string]>([
  ['Arabic in the English interface', { text: textOf(['نص']) }, false, 'algn="l" rtl="1"'],
  ['an Arabic item beside its bullet', { text: textOf(['نص'], true) }, false, 'algn="r" rtl="1"'],
  ['English in the Arabic interface', { text: textOf(['Text']) }, true, 'algn="r" rtl="0"'],
  [
    'English turned round',
    { text: withDirection(textOf(['Text']), 'rtl'), dir: 'rtl' },
    false,
    'algn="r" rtl="1"',
  ],
  ['the bullet of an inner item', { text: WITHIN }, false, '<a:buChar char="◦"/>'],
  ['digits with their box', { text: textOf(['12']), dir: 'rtl', align: 'end' }, false, 'algn="l" rtl="1"'],
  ['a cell of figures', { kind: 'table', table: { rows: [['-5%']] } }, true, 'algn="r" rtl="0"'],
  ['a cell of Arabic figures', { kind: 'table', table: { rows: [['٥٩٪']] } }, false, 'rtl="1"'],
  ['a footer on the left', { text: textOf(['نص']), align: 'left' }, true, 'algn="l" rtl="1"'],
  [
    'a level line',
    { kind: 'shape', shape: 'line' },
    false,
    '<a:off x="0" y="238125"/><a:ext cx="952500" cy="0"/>',
  ],
  ['a fill with opacity', { fill: '#c43e1c33' }, false, 'val="C43E1C"><a:alpha val="20000"/>'],
  [
    'an empty box with an outline',
    { line: 'rgb(255, 0, 0)' },
    false,
    'w="19050"><a:solidFill><a:srgbClr val="FF0000"/>',
  ],
  [
    'a table from the right',
    { kind: 'table', table: { rows: [['<']] } },
    true,
    'rtl="1" firstRow="1" bandRow="1"',
  ],
  ['Arabic as such', { text: textOf(['كلمة']) }, false, 'lang="ar-JO"'],
  [
    'the colour of numbers',
    { text: numbered('#c55a11') },
    false,
    '<a:buClr><a:srgbClr val="C55A11"/></a:buClr><a:buSzPct val="100000"/><a:buAutoNum',
  ],
  [
    'numbers in the place of small bullets as large as their words',
    { text: numbered('● 45%') },
    false,
    '<a:buSzPct val="100000"/><a:buAutoNum',
  ],
  [
    'a hidden shape',
    { kind: 'shape', hide: true, alt: '"a"' },
    false,
    'name="Shape 1" descr="&quot;a&quot;" hidden="1"',
  ],
])('writes %s', (_name, fields, rtl, expected) => {
  expect(pack([slideOf('s', [el('a', fields)])], {}, rtl).slide()).toContain(expected)
})

// Layout 1 is the title layout, with centred 54 pt type, and layout 2 has the body. Each of its
// five levels moves in by another 365760 EMU, so the fifth begins at 1828800.
test('words on slides that are added elsewhere look as on new ones here', () => {
  const { archive } = pack([slideOf('s')], { theme: 'ocean' }, true)
  const layout = (number: number) => archive.text(`ppt/slideLayouts/slideLayout${number}.xml`)!
  expect(layout(1)).toMatch(/anchor="b".*algn="ctr" rtl="1"><a:buNone\/><a:defRPr sz="5400" b="1">/)
  const levels = found(layout(2), /<a:lvl\dpPr marL="(\d+)"[^>]* algn="r" rtl="1"><a:buSzPct/g)
  expect(levels.map(Number)).toEqual([1, 2, 3, 4, 5].map(level => level * 365_760))
  // Five matches mean that the type stays at 24 pt on every level and does not shrink further in.
  expect(found(layout(2), /(<a:defRPr sz="2400" b="0"><a:solidFill><a:schemeClr)/g)).toHaveLength(5)
})

// Calls `packPptx` itself because `pack` passes no prompts. The ampersand must come out escaped,
// and the first layout shows the subtitle prompt where the master shows the body one.
test('masters and layouts ask for words: LibreOffice keeps how these look there, and new slides show them', () => {
  const prompts = { title: 'Title here', subtitle: 'Subtitle here', body: 'Text & more' }
  const deck = { theme: 'plain', slides: [slideOf('a')] }
  const archive = openArchive(packPptx({ deck, title: '', rtl: false, prompts }).bytes)
  const words = (part: string) => found(archive.text(`ppt/${part}1.xml`)!, /<a:r><a:t>([^<]*)</g)
  expect(words('slideMasters/slideMaster')).toEqual(['Title here', 'Text &amp; more'])
  expect(words('slideLayouts/slideLayout')).toEqual(['Title here', 'Subtitle here'])
})

// The deck has slides '1' and '2', so 'gone' leads nowhere. Only the second button may carry a
// click, hence the single name 'Shape 2'.
test('links that lead out of the deck are not written, nor are empty boxes', () => {
  const button = (to: string) => el(to, { kind: 'shape', action: { kind: 'slide', slide: to } })
  const els = [button('gone'), button('2'), el('empty')]
  const { archive, slide } = pack([slideOf('1', els), slideOf('2')])
  expect(archive.text('ppt/slides/_rels/slide1.xml.rels')).toContain('Target="slide2.xml"') // or LibreOffice loses it
  expect(found(slide(1), /name="([^"]+)"><a:hlinkClick/g)).toEqual(['Shape 2'])
  expect(slide(1)).not.toContain('TextBox')
})

// Slides 1 and 3 share one picture and so one media part. The damaged source on slides 2 and 4
// adds no part, but both slides are listed, counted from 1.
test('a picture on many slides is one part, and the slides of a damaged one are named', () => {
  const sources = [PNG, 'data:image/png;base64,AAAA', PNG, 'data:image/png;base64,AAAA']
  const { archive, lost } = pack(sources.map((src, i) => slideOf(`${i}`, [el('a', { kind: 'image', src })])))
  expect(archive.names.filter(name => name.includes('media'))).toHaveLength(1)
  expect(lost).toEqual([2, 4])
})

// A default entry in `[Content_Types].xml` holds for a whole extension, so it could not give two
// .webm parts different types.
test('sound and video of one extension keep their own types', () => {
  const els = (['audio', 'video'] as const).map(media =>
    el(media, { kind: 'media', media, src: `data:${media}/webm;base64,AAAA` }),
  )
  const types = pack([slideOf('s', els)]).archive.text('[Content_Types].xml')!
  expect(found(types, /"(\w+\/webm)"/g)).toEqual(['audio/webm', 'video/webm'])
})

test('a long recording that is handed over in slices arrives byte for byte', async () => {
  // The values repeat every 251 bytes, a prime, so slices of a round size begin at different
  // values, and a swapped or shifted one shows in the comparison.
  const bytes = Uint8Array.from({ length: 2_000_000 }, (_, i) => i % 251)
  const video = el('a', { kind: 'camera', src: dataUrl('video/mp4', bytes) })
  const { decks, decoded } = await handOver({
    theme: 'plain',
    slides: [slideOf('1', [video]), slideOf('2', [video])],
  })
  // As base64 the recording alone would take over 2.6 million characters, so a short deck proves
  // that the bytes travel apart from it, in `decoded`.
  expect(JSON.stringify(decks[0]).length).toBeLessThan(1000)
  const archive = openArchive(packPptx({ deck: decks[0], decoded, title: '', rtl: true }).bytes)
  const videos = archive.names.filter(name => name.endsWith('.mp4'))
  // One zero says two things: both slides share a single part, and its bytes equal the source.
  expect(videos.map(name => Buffer.compare(archive.bytes(name)!, bytes))).toEqual([0])
})

// The second fade starts with the first, waits 0.25 s and lasts 0.5 s, so the third begins at 750
// ms. It follows the effect just before it, not the longest one, which would give 1000. The outer
// node waits for the click (`indefinite`), and the first stage starts at 0.
test('a stage begins where the effect before it ends', () => {
  const xml = timingOf(
    anim('fade', { dur: 1 }),
    anim('fade', { start: 'with', delay: 0.25 }),
    anim('fade', { start: 'after' }),
  )
  const nodes = /<p:cTn id="(\d+)" fill="hold"><p:stCondLst><p:cond delay="(\w+)"/g
  expect([...xml.matchAll(nodes)].map(([, id, delay]) => `${id} ${delay}`)).toEqual([
    '3 indefinite',
    '4 0',
    '11 750',
  ])
  // Effects on one shape need different group ids, counted from 0.
  expect(found(xml, /<p:bldP spid="2" grpId="(\d)"/g)).toEqual(['0', '1', '2'])
})

// An effect drops out when either its element or its trigger was not written. The second check
// compares whole strings, so a dropped effect may not use up ids or group numbers either.
test('effects of objects that were not written leave no empty time nodes', () => {
  const gone = anim('fade', { el: 'gone', start: 'with' })
  expect(timingOf(gone, { ...gone, trigger: 'a' }, anim('fade', { trigger: 'gone' }))).toBe('')
  expect(timingOf(gone, anim('fade'))).toBe(timingOf(anim('fade')))
})

// The quarter turn is 90 × 60000 = 5400000. A fade out of 500 ms hides the object in its last
// millisecond, at 499. A transparency of 25 leaves an opacity of 0.75.
test.each<[SlideAnimation, string]>([
  [anim('wipe', { opt: 'b' }), 'filter="wipe(down)"'],
  [anim('wipeOut', { type: 'exit', opt: 'l' }), 'filter="wipe(left)"'],
  [anim('split', { opt: 'vert-in' }), 'presetID="16" presetClass="entr" presetSubtype="21"'],
  [anim('growTurn'), '<p:animRot from="-5400000" to="0">'],
  [anim('fadeOut', { type: 'exit' }), '<p:cond delay="499"/>'],
  [anim('transparency', { type: 'emph', opt: '25' }), 'val="0.75"'],
])('effect %# plays as on screen', (effect, expected) => {
  expect(timingOf(effect)).toContain(expected)
})

// Paths are in shares of the slide, from the object's own place, with up as negative. The way is
// 200 px: 200 / 1280 = 0.1563 across and 200 / 720 = 0.2778 down.
test.each([
  ['lines', 'left', 'M 0 0 L -0.1563 0 E'],
  ['arcs', 'right', 'M 0 0 C 0.1563 -0.08 0.1563 -0.08 0.1563 0 E'],
  ['turns', 'up-left', 'M 0 0 L 0 -0.2778 L -0.1563 -0.2778 E'],
])('the path of %s %s', (effect, opt, path) => {
  expect(motionPath(anim(effect, { opt }), 1280, 720)).toBe(path)
})

test('a path that came with a file leads where it led', () => {
  // Pairs of x and y in pixels, used in place of the preset direction: 64 / 1280 = 0.05 and -72 /
  // 720 = -0.1.
  const way = [0, 0, 64, -72, 128, 0]
  expect(motionPath(anim('lines', { way }), 1280, 720)).toBe('M 0 0 L 0.05 -0.1 L 0.1 0 E')
})

// The first bullet equals that of its level in the layout, so writing it again would only cut the
// paragraph's tie to the layout. The second differs and must bring its character and indents
// along.
test('words that look as their layout says keep the bullets and the places of their own', () => {
  const line = (text: string, attrs?: object) => ({
    type: 'listItem',
    content: [{ type: 'paragraph', attrs, content: [{ type: 'text', text }] }],
  })
  const items = [line('usual', { bullet: '•' }), line('own', { bullet: '➢', room: '24 27 396 159' })]
  const text = { type: 'doc', content: [{ type: 'bulletList', content: items }] }
  const box = el('b', { ph: 'body', size: 20, levels: [{ bullet: '•' }], text })
  // The cast hides that this context has just two fields, so the path taken here must not read
  // others. Splitting at the closing tag gives one piece for each paragraph.
  const [usual, own] = paragraphsXml({ asLayout: true, file: {} } as SlideContext, box).split('</a:p>')
  expect(usual).not.toMatch(/buChar|marL/)
  expect(own).toMatch(/marL="\d+" indent="-\d+".*spcAft.*buChar char="➢"/)
})
