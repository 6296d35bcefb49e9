/*
 * Builds small presentations from sketches in XML, unpacks them and checks what the deck then
 * holds: places, text, lists, links, pictures, animations, tables and fonts, and which losses or
 * refusals are reported. A sketch goes through pptxOf to become the bytes of a file, and `read`
 * hands those to unpackPptx; `slideOf` keeps the first slide alone. Many expectations are partial
 * objects, so only the named properties are compared. Some tests also pack the slide again, to see
 * that a shape survives the way back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { LYING_PHOTO } from '../../../../office/testing'
import { MEDIA_BUDGET } from '../../../media/budget'
import { firstMarks, plainText } from '../../../model'
import { shapeOutline } from '../../../outlines'
import {
  body,
  FRAME,
  type PptxSketch,
  picture,
  pptxOf,
  preset,
  RECT,
  run,
  shape,
  solid,
  WORDS,
  xfrm,
} from '../../../testing/pptx'
import { packPptx } from '../write'
import { unpackPptx } from '.'
import { LOSSES, type Loss } from './source'

/**
 * The second argument is what cuts a picture. This one returns the four shares in place of an
 * image, so the crop can be read from `src`: l 25000 with b 50000 gives 'data:cut,0.25,0,0,0.5'. A
 * picture without a crop keeps its own data address.
 */
const read = (sketch: PptxSketch) =>
  unpackPptx(pptxOf(sketch), async (_src, crop) => `data:cut,${Object.values(crop)}`)
const slideOf = async (sketch: PptxSketch) => (await read(sketch)).deck.slides[0]

const ACCENT = '<a:schemeClr val="accent1"/>'
/**
 * Names a colour for line, fill and words by reference only. Cases that add it expect #4472c4 for
 * accent1 and #102040 for tx2, unless the shape says something of its own, such as noFill.
 */
const STYLE = `<p:style><a:lnRef idx="1"><a:schemeClr val="tx2"/></a:lnRef><a:fillRef idx="1">${ACCENT}</a:fillRef>
  <a:fontRef><a:schemeClr val="lt1"/></a:fontRef></p:style>`
const WHITE_WORDS = body(run('كلمة', `<a:rPr>${solid('FFFFFF')}</a:rPr>`))
const PICTURE_BG = '<p:bgPr><a:blipFill><a:blip r:embed="pic"/></a:blipFill></p:bgPr>'
/**
 * `changes` are elements inside the colour, applied to accent1: lumMod 60000 with lumOff 40000
 * turns #4472c4 into #8faadc.
 */
const changed = (changes: string) =>
  shape(`${RECT}<a:solidFill><a:schemeClr val="accent1">${changes}</a:schemeClr></a:solidFill>`)
const group = (inner: string, place = '') => `<p:grpSp><p:grpSpPr>${place}</p:grpSpPr>${inner}</p:grpSp>`
/**
 * 95250 EMU are 10 px, and the children's space of 200 shrinks to 100. Two of these around a box
 * at (100, 100) of 400 by 200 give first (60, 50) with 200 by 100, then (40, 25) with 100 by 50.
 */
const HALF = `<a:xfrm><a:off x="95250" y="0"/><a:ext cx="100" cy="100"/><a:chOff x="0" y="0"/><a:chExt cx="200" cy="200"/></a:xfrm>`
/**
 * The children's space is as large as the group, 200 px or 1905000 EMU, so nothing but the turn or
 * flip moves a member. `$&` puts the matched closing tag back. A quarter turn about (100, 100)
 * takes the centre of a 100 by 50 box from (50, 25) to (175, 50), hence x 125 and y 25.
 */
const whole = (turn: string) =>
  xfrm(0, 0, 200, 200, turn).replace(
    '</a:xfrm>',
    '<a:chOff x="0" y="0"/><a:chExt cx="1905000" cy="1905000"/>$&',
  )

// `void` matters: the spy is itself a function, and Vitest calls a function returned from
// beforeEach as its cleanup.
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())

// biome-ignore format: one case, one line
test.each<[string, PptxSketch, object]>([
  ['a 16:10 slide has a stage of its shape, and its type fits that', { size: [9_144_000, 5_715_000], objects: shape(RECT, WORDS) }, { x: 120, y: 120, w: 480, size: 21.6 }],
  ['a very wide slide is fitted and centred', { size: [18_288_000, 6_858_000], objects: shape(RECT, WORDS) }, { x: 66.67, y: 186.67 }],
  ['groups scale their members', { objects: group(group(shape(RECT, WORDS), HALF), HALF) }, { x: 40, y: 25, w: 100, h: 50 }],
  ['a turned group takes its members round', { objects: group(shape(xfrm(0, 0, 100, 50), WORDS), whole('rot="5400000"')) }, { x: 125, y: 25, rot: 90 }],
  ['a flipped group mirrors them, inside a turned one too', { objects: group(group(shape(xfrm(0, 0, 100, 50, 'rot="600000"'), WORDS), whole('flipH="1"')), whole('rot="10800000"')) }, { x: 0, y: 150, rot: 170, flipH: true }],
  ['shrunk text stays shrunk', { objects: shape(RECT, WORDS.replace('<a:bodyPr/>', '<a:bodyPr><a:normAutofit fontScale="50000"/></a:bodyPr>')) }, { size: 9 }],
  ['a placeholder takes after its layout and master', { objects: shape('', WORDS, '<p:ph idx="1"/>'), layout: shape('', '<p:txBody><a:lstStyle><a:lvl1pPr algn="r"/></a:lstStyle></p:txBody>', '<p:ph idx="1"/>'), master: shape(FRAME, '', '<p:ph type="body"/>') }, { ph: 'body', x: 100, size: 32, align: 'right' }],
  ['Arabic turns from the left of a Latin master', { objects: shape(FRAME, body(`<a:pPr rtl="1"/>${run('كلمة')}`), '<p:ph/>') }, { align: 'right', dir: 'rtl' }],
  ['a line written against its words', { objects: shape(FRAME, body(`<a:pPr rtl="1"/>${run('Git')}`)) }, { dir: 'rtl', text: { content: [{ attrs: { dir: 'rtl' } }] } }],
  ['raised and lowered letters', { objects: shape(FRAME, body(run('x') + run('2', '<a:rPr baseline="30000"/>') + run('i', '<a:rPr baseline="-25000"/>'))) }, { text: { content: [{ content: [{ text: 'x' }, { marks: [{ type: 'raised', attrs: { by: 30 } }] }, { marks: [{ type: 'raised', attrs: { by: -25 } }] }] }] } }],
  ['a numbered list whose numbers have a colour', { objects: shape(FRAME, body(`<a:pPr><a:buClr><a:srgbClr val="C55A11"/></a:buClr><a:buAutoNum type="arabicPeriod"/></a:pPr>${run('a')}`)) }, { text: { content: [{ type: 'orderedList', content: [{ content: [{ attrs: { bullet: '#c55a11' } }] }] }] } }],
  ['Arabic that LibreOffice took for Hindi', { objects: shape(FRAME, body(run('كلمة', '<a:rPr lang="hi-IN"/>'))) }, expect.not.objectContaining({ lang: 'hi-IN' })],
  ['a number in the box of the date', { objects: shape(FRAME, body('<a:fld type="slidenum"><a:t>7</a:t></a:fld>'), '<p:ph type="dt"/>') }, { field: 'slidenum' }],
  ['a date in the language of its file', { objects: shape(FRAME, body('<a:fld type="datetime6"><a:t>January 2027</a:t></a:fld>'), '<p:ph type="dt"/>') }, { field: 'date', text: { content: [{ content: [{ text: 'January 2027' }] }] } }],
  ['a number among words', { objects: shape(FRAME, body(`${run('Page ')}<a:fld type="slidenum"><a:t>7</a:t></a:fld>`), '<p:ph type="sldNum"/>') }, { field: 'slidenum', text: { content: [{ content: [{ text: 'Page ' }, { text: '‹#›' }] }] } }],
  ['a language that was chosen', { objects: shape(FRAME, body(run('mot', '<a:rPr lang="fr-FR"/>'))) }, { lang: 'fr-FR' }],
  ['an empty title stays', { objects: shape(FRAME, body(''), '<p:ph type="ctrTitle"/>') }, { ph: 'title', size: 44, align: 'center', bold: false }],
  ['a subtitle begins on the left where its layout names no side', { objects: shape(FRAME, WORDS, '<p:ph type="subTitle"/>'), layout: shape('', '', '<p:ph type="subTitle"/>') }, { ph: 'subtitle', align: 'left' }],
  ['Arabic words for which LibreOffice names no side stand at the left', { objects: shape(FRAME, WORDS.replace('<a:p>', '<a:p><a:pPr rtl="1"/>')), parts: { 'docProps/app.xml': '<Properties><Application>LibreOffice/25.2</Application></Properties>' } }, { align: 'left', dir: 'rtl' }],
  ['Arabic words for which others name none, at the right', { objects: shape(FRAME, WORDS.replace('<a:p>', '<a:p><a:pPr rtl="1"/>')) }, { align: 'right', dir: 'rtl' }],
  ['a style gives fill, line and text their colours', { objects: shape(RECT, STYLE + WORDS.replace('<a:bodyPr/>', '<a:bodyPr anchor="ctr"/>')) }, { kind: 'shape', fill: '#4472c4', line: '#102040' }],
  ['words of a shape begin at the left where nothing names a side', { objects: shape(`${FRAME + preset('ellipse')}${solid('FF0000')}`, WORDS) }, { kind: 'shape', align: 'left' }],
  ['words of a rectangle stand at its top where the file says nothing', { objects: shape(RECT, STYLE + WORDS) }, { kind: 'text', fill: '#4472c4', valign: 'top' }],
  ['no fill overrules the style', { objects: shape(`${FRAME + preset('ellipse')}<a:noFill/>`, STYLE) }, { shape: 'ellipse', fill: 'none' }],
  ['a rectangle with only an outline is kept', { objects: shape(`${RECT}<a:ln w="38100">${solid('FF0000')}</a:ln>`) }, { fill: 'none', line: '#ff0000', lineW: 4 }],
  ['capitals that its layout asks for', { objects: shape(FRAME, WORDS, '<p:ph/>'), layout: shape('', '<p:txBody><a:lstStyle><a:lvl1pPr><a:defRPr cap="all"/></a:lvl1pPr></a:lstStyle></p:txBody>', '<p:ph/>') }, { caps: true }],
  ['luminance changes', { objects: changed('<a:lumMod val="60000"/><a:lumOff val="40000"/>') }, { fill: '#8faadc' }],
  ['shades and opacity', { objects: changed('<a:shade val="50000"/><a:alpha val="20000"/>') }, { fill: '#2f528f33' }],
  ['a gradient gives what its colours make together', { objects: shape(`${RECT}<a:gradFill><a:gsLst><a:gs pos="9"><a:prstClr val="red"/></a:gs><a:gs pos="0">${ACCENT}</a:gs></a:gsLst></a:gradFill>`) }, { fill: '#a23962' }],
  ['a shadow that nobody sees is none', { objects: shape(`${RECT}<a:effectLst><a:outerShdw><a:prstClr val="black"><a:alpha val="0"/></a:prstClr></a:outerShdw></a:effectLst>`, WORDS) }, expect.not.objectContaining({ shadow: true })],
  ['the colour map', { colorMap: 'bg1="dk2" tx1="lt1"', background: '<p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef>', objects: shape(RECT, WHITE_WORDS) }, { color: '#ffffff' }],
  ['words without a colour are white on a dark slide', { background: `<p:bgPr>${solid('202040')}</p:bgPr>`, objects: shape(RECT, WORDS) }, { color: '#ffffff' }],
  ['words on a picture keep their colour', { background: PICTURE_BG, objects: shape(RECT, WHITE_WORDS) }, { color: '#ffffff' }],
  ['words on the master’s artwork keep their colour', { master: shape(RECT + solid('000000')), objects: shape(RECT, WHITE_WORDS) }, { color: '#ffffff' }],
  ['words that the file hides stay as they are', { master: shape(xfrm(0, 0, 9, 9)), objects: shape(RECT, WHITE_WORDS) }, { color: '#ffffff' }],
  ['a box that never wrapped gets room', { objects: shape(RECT, WORDS.replace('<a:bodyPr/>', '<a:bodyPr wrap="none"/>')) }, { x: 100, w: 480 }],
  ['one whose words are wider here gets all that they need, on the slide', { objects: shape(xfrm(900, 100, 300, 50) + preset('rect'), body(run('wider '.repeat(12))).replace('<a:bodyPr/>', '<a:bodyPr wrap="none"/>')) }, { x: expect.closeTo(403, -1), w: expect.closeTo(877, -1) }],
  ['an upright line', { objects: shape(xfrm(100, 100, 0, 200) + preset('line')) }, { x: 0, y: 190, w: 200, h: 20, rot: 90 }],
  ['a rising line', { objects: shape(xfrm(0, 0, 30, 40, 'flipV="1"') + preset('straightConnector1')) }, { x: -10, y: 10, w: 50, rot: 306.87 }],
  ['a cropped picture is cut', { objects: picture(FRAME, '<a:srcRect l="25000" b="50000"/>') }, { src: 'data:cut,0.25,0,0,0.5', w: 400 }],
  ['room beside a picture narrows its frame', { objects: picture(FRAME, '<a:srcRect l="-100000"/>') }, { src: 'data:image/png;base64,AQID', x: 300, w: 200 }],
  ['a round picture stays round', { objects: picture(FRAME + preset('ellipse')) }, { kind: 'image', shape: 'ellipse' }],
  ['a picture takes its placeholder’s frame', { objects: picture('', '', '<p:ph type="pic" idx="4"/>'), layout: shape(FRAME, '', '<p:ph type="pic" idx="4"/>') }, { kind: 'image', x: 100, w: 400 }],
  ['alternate content gives its fallback', { objects: `<mc:AlternateContent><mc:Choice>${shape(RECT, WORDS)}</mc:Choice><mc:Fallback>${picture()}</mc:Fallback></mc:AlternateContent>` }, { kind: 'image' }],
])('%s', async (_what, sketch, expected) => {
  // The array around `expected` also demands that the object became exactly one element. Places
  // are in px of the stage: a slide of 18288000 by 6858000 EMU is 1920 by 720 px and shrinks by
  // 2/3 to fit a width of 1280. An x of 100 becomes 66.67, and y gets 120 more for the centring,
  // 186.67.
  expect((await slideOf(sketch)).els).toMatchObject([expected])
})

test('a photograph whose px lie on their side stands as the file turns it, cut where the file cuts it', async () => {
  // The three pictures share frame and crop and differ only in turn and flip, so any difference in
  // the result comes from these.
  const at = (turn: string) => picture(xfrm(100, 100, 400, 200, turn), '<a:srcRect l="25000"/>')
  const { els } = await slideOf({
    objects: at('rot="5400000"') + at('') + at('rot="5400000" flipH="1"'),
    related: { pic: ['image', 'media/photo.jpg'] },
    parts: { 'ppt/media/photo.jpg': LYING_PHOTO },
  })
  // The frame of 400 by 200 has its centre at (300, 200); with its sides swapped it begins at
  // (200, 0). The cut of 0.25 at the left of the upright picture falls on the top of the stored
  // pixels.
  const box = { x: 200, y: 0, w: 200, h: 400, src: 'data:cut,0,0.25,0,0' }
  expect(els).toMatchObject([box, { ...box, rot: 270 }, { ...box, rot: 180, flipH: true }])
  // Checked by itself, since toMatchObject would accept any `rot` that `box` does not mention. The
  // file's quarter turn and that of the photograph cancel out here.
  expect(els[0].rot).toBeUndefined()
})

// Where the words stand decides the result: centred ones fit into one shape, while words at the
// top need a text box over a picture of the outline.
test.each([
  ['in it', 'ctr', ['shape']],
  ['at its top', 't', ['image', 'text']],
])('a freely drawn shape with words %s keeps its outline', async (_name, anchor, kinds) => {
  // The path is 4 by 2 units in a frame of 400 by 200, so a unit is 100 px. The arc starts at (0,
  // 100), half a turn takes it over (200, 0) to (400, 100), and closing it leaves the upper half
  // of an ellipse.
  const path = `<a:path w="4" h="2"><a:moveTo><a:pt x="0" y="1"/></a:moveTo>
    <a:arcTo wR="2" hR="1" stAng="10800000" swAng="10800000"/><a:close/></a:path>`
  const objects = shape(
    `${FRAME}<a:custGeom><a:pathLst>${path}</a:pathLst></a:custGeom>${solid('FF0000')}`,
    WORDS.replace('<a:bodyPr/>', `<a:bodyPr anchor="${anchor}"/>`),
  )
  const slide = await slideOf({ objects, motion: `<p:timing>${effect('presetClass="entr"')}</p:timing>` })
  const [drawn] = slide.els
  // What moves the object moves all that it became.
  const moved = slide.els.map(({ id }, i) => ({ el: id, start: i < slide.els.length - 1 ? 'with' : 'click' }))
  // The animations run in reverse order of the elements: the last element, which has the words,
  // waits for the click and comes first, and a picture before it goes along 'with' it.
  expect(slide.anims).toMatchObject(moved.reverse())
  expect(slide.els.map(({ kind }) => kind)).toEqual(kinds)
  expect(plainText(slide.els.at(-1)!.text)).toBe('كلمة')
  // A single shape keeps its outline as `path`; a picture has it inside the SVG of its data
  // address, which must be decoded first.
  const outline = drawn.path ?? atob(drawn.src!.split(',')[1])
  expect(outline).toMatch(/M0 100C[^A-Z]* 200 0 [^A-Z]* 400 100Z/) // half an ellipse
  // What follows is about a shape that can be edited, so the case that became a picture ends here.
  if (!drawn.path) return
  // The stored path belongs to a width of 400, and shapeOutline scales it to the element: at half
  // that width the top of the arc moves from x 200 to 100, while the heights stay.
  expect(shapeOutline({ ...drawn, w: 200 }).data).toMatch(/^M0.00 100.00C.* 100.00 0.00 .* 200.00 100.00Z$/)
  // Written and read once more, the shape must still have the same path, fill and size.
  const { bytes } = packPptx({ deck: { theme: 'plain', slides: [slide] }, title: '', rtl: false })
  const again = (await unpackPptx(bytes, async src => src)).deck.slides[0].els[0]
  expect(again).toMatchObject({ path: drawn.path, fill: '#ff0000', w: 400, h: 200 })
})

test('the path of a freely drawn shape may be made of guides', async () => {
  // Guides may use those before them: o is 0, a is 4, b is 4 * 1 / 2 = 2, c is 2 + 0 - 1 = 1, and
  // d is the smaller of 2 and 3, so 2.
  const guides = ['val 0', 'val 4', '*/ a 1 2', '+- b 0 1', 'min b 3']
    .map((formula, i) => `<a:gd name="${'oabcd'[i]}" fmla="${formula}"/>`)
    .join('')
  const points = ['o o', 'a b', 'c d'].map(point => {
    const [x, y] = point.split(' ')
    return `<a:pt x="${x}" y="${y}"/>`
  })
  const path = `<a:path w="4" h="4"><a:moveTo>${points[0]}</a:moveTo><a:lnTo>${points[1]}</a:lnTo><a:lnTo>${points[2]}</a:lnTo></a:path>`
  const geometry = `<a:custGeom><a:gdLst>${guides}</a:gdLst><a:pathLst>${path}</a:pathLst></a:custGeom>`
  const { els } = await slideOf({ objects: shape(FRAME + geometry + solid('FF0000')) })
  // 4 by 4 units fill 400 by 200 px, so x counts 100 and y 50 for a unit: (4, 2) lands on (400,
  // 100) and (1, 2) on (100, 100). Without words the shape becomes a picture, whose SVG holds the
  // path.
  expect(atob(els[0].src!.split(',')[1])).toContain('d="M0 0L400 100L100 100"')
})

test.each([
  ['chevron', '<a:gd name="adj" fmla="val 25000"/>', { adj: 0.25 }],
  ['downArrow', '', undefined],
])('a %s with words is one shape, and goes back as it came', async (shown, guides, read) => {
  // An empty `guides` stands for a file that leaves the preset's own measures alone; then the
  // element has no `guides` either. A value such as 25000 is read as the share 0.25.
  const geometry = `<a:prstGeom prst="${shown}"><a:avLst>${guides}</a:avLst></a:prstGeom>`
  const slide = await slideOf({ objects: shape(FRAME + geometry + solid('FF0000'), WORDS) })
  const [el, ...others] = slide.els
  expect(el).toMatchObject({ kind: 'shape', shape: shown, fill: '#ff0000', x: 100, w: 400, valign: 'middle' })
  // No second element may appear for the words: they belong to the shape itself.
  expect([el.guides, others, plainText(el.text)]).toEqual([read, [], 'كلمة'])
  const { bytes } = packPptx({ deck: { theme: 'plain', slides: [slide] }, title: '', rtl: false })
  // The geometry must return to the file literally. An empty list of guides is written as a
  // self-closing tag, so the expected text is brought into that form.
  expect(openArchive(bytes).text('ppt/slides/slide1.xml')).toContain(
    geometry.replace('<a:avLst></a:avLst>', '<a:avLst/>'),
  )
})

test('a callout has its words in all of its frame, and points out of it', async () => {
  // The guides place the tip from the centre of the frame in shares of its size. For 90 by 60 that
  // is x = 45 - 0.5 * 90 = 0 and y = 30 + 1 * 60 = 90, which lies 30 px below the frame.
  const guides = '<a:gd name="adj1" fmla="val -50000"/><a:gd name="adj2" fmla="val 100000"/>'
  const geometry = `<a:prstGeom prst="wedgeRectCallout"><a:avLst>${guides}</a:avLst></a:prstGeom>`
  const { els } = await slideOf({ objects: shape(xfrm(0, 0, 90, 60) + geometry, STYLE + WORDS) })
  expect(els).toMatchObject([{ shape: 'wedgeRectCallout', h: 60, guides: { adj1: -0.5, adj2: 1 } }])
  expect(plainText(els[0].text)).toBe('كلمة')
  expect(shapeOutline(els[0]).data).toContain('L0 90L')
})

test.each([
  [
    'a sign, a colour and a height',
    `<a:buClr>${'<a:srgbClr val="C55A11"/>'}</a:buClr><a:buSzPct val="60000"/><a:buChar char="■"/>`,
    '■#c55a11 60%',
  ],
  ['a letter of a symbol font', '<a:buFont typeface="Wingdings"/><a:buChar char="ü"/>', '✓'],
  ['a triangle', `<a:buFont typeface="Wingdings 3"/>${'<a:buChar char="\uf07d"/>'}`, '▸'],
  ['a small square', `<a:buFont typeface="Wingdings 2"/>${'<a:buChar char="\uf0a0"/>'}`, '▪'],
  ['its code in a symbol font', `<a:buFont typeface="Wingdings"/>${'<a:buChar char="\uf06e"/>'}`, '■'],
  ['the usual one, smaller', '<a:buSzPct val="45000"/><a:buChar char="•"/>', '• 45%'],
  ['a smaller number', '<a:buSzPct val="45000"/><a:buAutoNum type="arabicPeriod"/>', ' 45%'],
  ['the usual one', '<a:buFont typeface="Arial"/><a:buChar char="•"/>', undefined],
])('a bullet looks as in its file: %s', async (_name, look, expected) => {
  // The expected strings pack up to three things: the sign, its colour directly behind it, and
  // after a space its height in percent. A number with only a height starts with the space, and
  // the usual bullet at its usual size is not stored at all.
  const objects = shape(FRAME, body(`<a:pPr>${look}</a:pPr>${run('a')}`), '<p:ph/>')
  const [{ text }] = (await slideOf({ objects })).els
  // The bullet is an attribute of the paragraph, which lies inside the item of the list.
  expect(text!.content![0].content![0].content![0].attrs?.bullet).toBe(expected)
})

test('levels become lists in lists, each with its own size', async () => {
  // Four paragraphs: one at the first level, one below it with a line break, one at the first
  // level again, and one without a bullet.
  const paragraphs = [
    run('أ'),
    `<a:pPr lvl="1"/>${run('ب')}<a:br/>${run('ج')}`,
    run('د'),
    `<a:pPr><a:buNone/></a:pPr>${run('هـ')}`,
  ]
  const [{ text, size }] = (await slideOf({ objects: shape(FRAME, body(...paragraphs), '<p:ph/>') })).els
  const [list, last] = text!.content!
  // The deeper paragraph becomes a list within the first item, not an item beside it, so the outer
  // list has two items. The line break stays inside its paragraph.
  expect(list.content!.map(item => item.content!.map(plainText))).toEqual([['أ', 'ب\nج'], ['د']])
  // The element's own size is 20, so the larger size of the first level has to be a mark on its
  // words. The paragraph without a bullet ends the list.
  expect([size, firstMarks(list)[0].attrs, last.type]).toEqual([20, { fontSize: '32pt' }, 'paragraph'])
})

test.each([
  ['https://example.org/a', '', 'url'],
  ['mailto:a@example.org', '', 'url'],
  ['javascript:alert(1)', '', undefined],
  ['file:///etc/passwd', '', undefined],
  ['https://example.org/a.exe', 'ppaction://program', 'none'], // a click on it has no effect
])('a link to %s', async (url, action, kind) => {
  const link = `<a:hlinkClick r:id="link" action="${action}"/>`
  // The same link is given twice, on the words and on the shape, because the two are read into
  // different places: a mark in the text and the `action` of the element.
  const objects = shape(RECT, body(run('هنا', `<a:rPr>${link}</a:rPr>`)), '', link)
  const [el] = (await slideOf({ objects, related: { link: ['hyperlink', url, 'External'] } })).els
  // An address is kept only for a link of the kind 'url'. The case with a ppaction has an https
  // address too, but its action decides, so neither the element nor the words may keep it.
  const kept = kind === 'url' ? url : undefined
  expect(el.action?.kind).toBe(kind)
  expect([el.action?.url, firstMarks(el.text).find(({ type }) => type === 'link')?.attrs?.href]).toEqual([
    kept,
    kept,
  ])
})

test.each([
  ['the theme’s colour, and their box has its own', '', '#000000', '#4472c4'],
  [
    'their own where they say so',
    '<a:extLst><a:ext><ahyp:hlinkClr xmlns:ahyp="ahyp" val="tx"/></a:ext></a:extLst>',
    '#ff0000',
    '#ff0000',
  ],
])('linked words have %s', async (_name, inside, ofBox, color) => {
  // The words are red by their own account and linked as well. The slide maps links to accent1,
  // #4472c4, which wins unless the extension with val="tx" asks for the colour of the text.
  const look = `<a:rPr>${solid('FF0000')}<a:hlinkClick r:id="link">${inside}</a:hlinkClick></a:rPr>`
  const [el] = (
    await slideOf({
      colorMap: 'hlink="accent1"',
      objects: shape(RECT, body(run('a', look))),
      related: { link: ['hyperlink', 'https://example.org', 'External'] },
    })
  ).els
  const style = firstMarks(el.text).find(({ type }) => type === 'textStyle')
  // The first colour is that of the box, the second that of the linked words. Where the theme
  // colours the link, the box must not take that colour over and stays black.
  expect([el.color, style?.attrs?.color]).toEqual([ofBox, color])
})

const NUMBERED = '<a:pPr><a:buAutoNum type="arabicPeriod"/></a:pPr>'

test.each([
  ['a deeper line', `<a:pPr lvl="1"><a:buNone/></a:pPr>${run('تفصيل')}`, 2],
  ['a line of its own', `<a:pPr><a:buNone/></a:pPr>${run('فاصل')}`, undefined],
])('a numbered list behind %s', async (_name, between, start) => {
  // Two numbered paragraphs with another line between them always come out as two lists. Only the
  // attribute `start` can tell whether the second goes on counting.
  const items = ['أ', 'ب'].map(text => NUMBERED + run(text))
  const [el] = (await slideOf({ objects: shape(RECT, body(items[0], between, items[1])) })).els
  const lists = el.text!.content!.filter(({ type }) => type === 'orderedList')
  // A deeper line does not break the count, so the second list starts at 2. A line without a
  // number at the same level does, and the second list begins anew without a `start`.
  expect(lists.map(({ attrs }) => attrs?.start)).toEqual([undefined, start])
})

test('a line without words is an item where the file has one: it shows its bullet to who writes in it', async () => {
  // This paragraph has no run, only the properties of its end, and yet it names a bullet.
  const blank = '<a:pPr lvl="1"><a:buChar char="–"/></a:pPr><a:endParaRPr/>'
  const plain = `<a:pPr><a:buNone/></a:pPr>${run('ثم')}`
  const [el] = (await slideOf({ objects: shape(RECT, body(plain, blank, NUMBERED + run('أ'), NUMBERED)) }))
    .els
  const { content = [] } = el.text!
  // The four paragraphs give three blocks: the plain line, a list with the blank item, and a
  // numbered list whose second item is blank. None of them may be dropped for having no words.
  expect(content.map(({ type, content }) => [type, content?.length])).toEqual([
    ['paragraph', 1],
    ['bulletList', 1],
    ['orderedList', 2],
  ])
})

test('paragraphs keep the room around them, and words their small capitals', async () => {
  const spaces = '<a:spcBef><a:spcPts val="900"/></a:spcBef><a:spcAft><a:spcPct val="50000"/></a:spcAft>'
  // 9525 EMU are one px, so the margin below is 48 px and the first line hangs 24 px out of it.
  // The words have 18 pt, which is 24 px.
  const [px, small] = [9525, '<a:rPr sz="1800" cap="small"/>']
  const item = `<a:pPr marL="${48 * px}" indent="${-24 * px}">${spaces}<a:buChar char="•"/></a:pPr>${run('a', small)}`
  const plain = `<a:pPr marL="${48 * px}">${spaces}<a:buNone/></a:pPr>${run('b', small)}`
  const [{ text }] = (await slideOf({ objects: shape(RECT, body(item, plain)) })).els
  const [list, line] = text!.content!
  const [inList] = list.content![0].content!
  // The room is in percent of the size of the words: 9 pt before of 18 pt is 50, half a line after
  // comes to 60, the margin of 48 px on 24 px is 200, and the hanging indent of 24 px is 100. The
  // plain paragraph has no indent, so it ends in 0.
  expect([inList.attrs?.room, line.attrs?.room]).toEqual(['50 60 200 100', '50 60 200 0'])
  expect(firstMarks(text).find(({ type }) => type === 'capitals')?.attrs).toEqual({ kind: 'small' })
})

test('a rounded callout points where its file says', async () => {
  // In a frame of 200 by 100 the tip lies at x = 100 - 0.8 * 200 = -60 and y = 50 + 0.1 * 100 =
  // 60, thus to the left of the frame.
  const guides = '<a:gd name="adj1" fmla="val -80000"/><a:gd name="adj2" fmla="val 10000"/>'
  const geometry = `<a:prstGeom prst="wedgeRoundRectCallout"><a:avLst>${guides}</a:avLst></a:prstGeom>`
  const objects = shape(xfrm(300, 100, 200, 100) + geometry + solid('4472C4'), WORDS)
  const { els } = await slideOf({ objects })
  expect(els).toHaveLength(1)
  expect(shapeOutline(els[0]).data).toMatch(/L-60\S* 60L/)
})

test('colours run into each other behind the slides, and rows without a height have that of their words', async () => {
  const stops = ['FF0000', '0000FF'].map(color => `<a:gs><a:srgbClr val="${color}"/></a:gs>`)
  const fill = `<a:gradFill><a:gsLst>${stops.join('')}</a:gsLst></a:gradFill>`
  // A height of 0 leaves the row to its words; 952500 EMU are 100 px.
  const row = (h: number) => `<a:tr h="${h}"><a:tc><a:txBody><a:p>${run('a')}</a:p></a:txBody></a:tc></a:tr>`
  const table = `<a:tbl><a:tblGrid/>${row(0)}${row(0)}${row(952_500)}</a:tbl>`
  // A graphic frame has its place in p:xfrm, while FRAME is written for shapes with a:xfrm.
  const objects = `<p:graphicFrame>${FRAME.replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData>${table}</a:graphicData></a:graphic></p:graphicFrame>`
  const { deck } = await read({ objects, master: shape(RECT + fill) })
  const [band] = deck.design!.masters[0].els!
  // The shape of the master arrives as a picture, and its SVG must hold both colours in the order
  // of the stops.
  expect(atob(band.src!.split(',')[1])).toMatch(/linearGradient.*#ff0000.*#0000ff/)
  // The row with a height gives 100 px. The other two must each add more than the 24 px of their
  // words on average, or the table would be lower than what it shows.
  expect(deck.slides[0].els[0].h).toBeGreaterThan(100 + 2 * 24)
})

/**
 * One nesting of a thousand groups is too deep to be parsed. It costs a deck that slide, and a
 * deck with no other slide is refused as empty; 980 groups are still read.
 */
const DEEP = `${'<p:grpSp>'.repeat(1000)}${'</p:grpSp>'.repeat(1000)}`

// biome-ignore format: one case, one line
test.each<[Loss[], PptxSketch]>([
  [['embedded', 'pictureFormat'], { objects: `<p:graphicFrame/>${picture()}<p:graphicFrame/>`, related: { pic: ['image', 'a.EMF'] } }],
  [['absentPicture'], { objects: picture(), related: { pic: ['image', 'https://example.org/a.png', 'External'] } }],
  [['clipFiles', 'comments'], { objects: picture(FRAME, '', '<a:videoFile/>'), related: { c: ['comments', 'c.xml'] } }],
  [['pictureFormat', 'pictureBackground'], { background: PICTURE_BG, related: { pic: ['image', 'a.EMF'] } }],
  [['slides'], { slideIds: ['gone', 's1', 's2'], parts: { 'ppt/second.xml': '<p:sld><p:cSld>' } }],
  [['slides'], { slideIds: ['s1', 's2'], parts: { 'ppt/second.xml': `<p:sld>${DEEP}</p:sld>` } }],
  [['shapeKinds'], { objects: shape(FRAME + preset('funnel') + solid('FF0000')) }],
  [['slideSize'], { size: [0, 0], objects: shape(RECT, WORDS) }],
  [['largeMedia'], { objects: picture(), parts: { 'ppt/a.png': new Uint8Array(MEDIA_BUDGET * 0.76) } }],
  [['largeMedia'], { objects: picture().repeat(300), parts: { 'ppt/a.png': new Uint8Array(2 ** 20) } }],
])('what is left out is named: %s', async (expected, sketch) => {
  const { deck, losses } = await read(sketch)
  // Both the order and the number count: two graphic frames give 'embedded' once. In the case of a
  // single large file, 0.76 of the budget is too much because base64 makes data a third longer,
  // which comes to about 1.01 of it.
  expect(losses).toEqual(expected.map(loss => LOSSES[loss]))
  // One slide remains in each case, also where the file names others that are absent or cannot be
  // parsed.
  expect(deck.slides).toHaveLength(1)
})

test('a picture that cannot be cut does not show what was cut away', async () => {
  const file = pptxOf({ objects: picture(FRAME, '<a:srcRect l="25000"/>') })
  // The cutter fails here. The element is then dropped and the loss noted, since showing the whole
  // picture would reveal the quarter that the file hides.
  const { deck, losses } = await unpackPptx(file, () => Promise.reject(new Error('no picture')))
  expect([deck.slides[0].els, losses]).toEqual([[], [LOSSES.pictureFormat]])
})

test('groups as deep as can be parsed are read', async () => {
  const objects = `${'<p:grpSp>'.repeat(980)}${shape(RECT, WORDS)}${'</p:grpSp>'.repeat(980)}`
  expect((await slideOf({ objects })).els).toHaveLength(1)
})

/** Its first entry claims to unpack to 4 GB. */
function bomb(): Uint8Array {
  // Only the size that the archive states is changed; its content stays small, so the refusal has
  // to come from the stated size.
  const file = pptxOf({})
  const view = new DataView(file.buffer, file.byteOffset, file.length)
  // The last record of a ZIP without a comment is 22 bytes long and has the offset of the
  // directory 6 bytes before the end. In a directory entry the unpacked size stands at byte 24.
  // Both are little-endian, and 4e9 still fits into 32 bits.
  view.setUint32(view.getUint32(file.length - 6, true) + 24, 4e9, true)
  return file
}

test.each([
  ['a cut-off file', () => pptxOf({}).slice(0, 900), 'not_zip'],
  [
    'another kind of package',
    () => writeArchive([{ name: 'word/document.xml', content: '<a/>' }]),
    'invalid',
  ],
  ['a file without slides', () => pptxOf({ slideIds: [] }), 'empty'],
  ['groups a thousand deep on the only slide', () => pptxOf({ objects: DEEP }), 'empty'],
  ['an archive of gigabytes', bomb, 'too_large'],
  [
    'one large slide named a thousand times',
    () => pptxOf({ slideIds: Array(1000).fill('s1'), objects: ' '.repeat(2 ** 22) }),
    'too_large',
  ],
])('%s is refused', async (_what, file, fault) => {
  // The files are functions so that each is built within its own test. The slide named a thousand
  // times has 4 MiB of spaces, about 4 GB if every naming counts, though the file holds it once.
  await expect(unpackPptx(file())).rejects.toThrow(fault)
})

/**
 * Wraps one effect on the object with the id 2. `attributes` name its class and preset, `inner`
 * holds what it does, and `target` narrows it to a part of the object.
 */
const effect = (attributes: string, inner = '', target = '') =>
  `<p:par><p:cTn ${attributes}><p:spTgt spid="2">${target}</p:spTgt>${inner}</p:cTn></p:par>`
/**
 * Placed inside the target, it aims the effect at a paragraph instead of the whole box.
 */
const PARAGRAPH = '<p:txEl/>'

// biome-ignore format: one case, one line
test.each([
  ['unknown presets fall back', effect('presetClass="emph" presetID="99"') + effect('presetClass="exit" presetID="45"'), [{ effect: 'pulse' }, { effect: 'fadeOut' }]],
  ['an emphasis goes as far as its file says', effect('presetClass="emph" presetID="6"', '<p:animScale><p:by x="115000" y="115000"/></p:animScale>') + effect('presetClass="emph" presetID="6"', '<p:animScale><p:by x="50000" y="50000"/></p:animScale>'), [{ effect: 'growShrink', opt: '115' }, { effect: 'growShrink', opt: '50' }]],
  ['a path goes by its end', effect('presetClass="path"', '<p:animMotion path="M 0 0 L -0.3 1.1E-6 E"/>'), [{ effect: 'lines', opt: 'left', dur: 2, way: [0, 0, -384, 0] }]],
  ['a path that goes on from another, and back to its start', effect('presetClass="path"', '<p:animMotion path="M 0.1 0 l 0 0.1 Z"/>'), [{ way: [128, 0, 128, 72, 128, 0] }]],
  ['playing a clip is no entrance', effect('presetClass="mediacall"') + effect('presetClass="verb"') + effect('presetClass="emph" nodeType="withEffect"'), [{ type: 'emph', start: 'click' }]],
  ['paragraphs bring their box in once', effect('presetClass="entr" presetID="1"', '', PARAGRAPH).repeat(3) + effect('presetClass="exit"', '', PARAGRAPH), [{ effect: 'appear' }, { type: 'exit' }]],
  ['series bring their chart in once', effect('presetClass="entr" presetID="1"', '', '<p:graphicEl/>').repeat(3), [{ effect: 'appear' }]],
])('animations: %s', async (_what, effects, expected) => {
  const { anims } = await slideOf({ objects: shape(RECT, WORDS), motion: `<p:timing>${effects}</p:timing>` })
  // The list must match in length, so three effects on paragraphs have to end as one entrance and
  // a media call as nothing. Paths are shares of a stage of 1280 by 720: -0.3 across is -384 px,
  // and 0.1 gives 128 across but 72 down.
  expect(anims).toMatchObject(expected)
})

test.each([
  ['<p:split/>', { kind: 'split', opt: 'horz-out', dur: 0.75 }],
  ['<p:randomBar/>', { kind: 'randomBars', opt: 'horz', dur: 0.75 }],
  ['<p14:vortex/>', { kind: 'fade', dur: 0.75 }],
  ['', undefined],
])('the transition %s', async (inner, expected) => {
  // The speed "med" stands for 0.75 seconds in each case. A kind that the deck does not have falls
  // back to a fade, and an element without a kind gives no transition at all.
  const { transition } = await slideOf({ motion: `<p:transition spd="med">${inner}</p:transition>` })
  expect(transition).toEqual(expected)
})

test('the chosen custom show is found by its id', async () => {
  // Each show also lists a slide that the file does not have; it must be left out, not kept as a
  // gap.
  const show = (name: string, id: number) =>
    `<p:custShow name="${name}" id="${id}"><p:sldLst><p:sld r:id="s1"/><p:sld r:id="gone"/></p:sldLst></p:custShow>`
  const { deck } = await read({
    presentation: `<p:custShowLst>${show('أ', 1)}${show('ب', 7)}</p:custShowLst>`,
    parts: {
      'ppt/presProps.xml': '<p:presentationPr><p:showPr><p:custShow id="1"/></p:showPr></p:presentationPr>',
    },
  })
  // The deck gives the chosen show by the id of its own list, so the show is looked up there. The
  // file chose 1, which is the first show and not the one with the id 7.
  const chosen = deck.customShows!.find(({ id }) => id === deck.show!.custom)
  expect(chosen).toMatchObject({ name: 'أ', slides: [deck.slides[0].id] })
})

test.each([
  ['an Arabic table with numbers', ['البئر', '1', 'A-12 (m)', 'ماء', '7.5', 'بئر'], 'rtl'],
  ['an English table that names a place', ['Well', '1', 'بئر', 'Water'], 'ltr'],
  ['a glossary that begins in Arabic', ['ماء', 'water'], 'rtl'],
  ['numbers alone', ['1', '2'], 'ltr'],
])('%s from LibreOffice keeps its side', async (_name, words, dir) => {
  // A cell runs from right to left as soon as it has one Arabic letter, so numbers and 'A-12 (m)'
  // are marked the other way even in an Arabic table.
  const cell = (text: string) =>
    `<a:tc><a:txBody><a:p><a:pPr rtl="${Number(/[ء-ي]/.test(text))}"/>${run(text)}</a:p></a:txBody></a:tc>`
  const table = `<a:tbl><a:tblGrid/><a:tr h="1">${words.map(cell).join('')}</a:tr></a:tbl>`
  const objects = `<p:graphicFrame>${FRAME.replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData>${table}</a:graphicData></a:graphic></p:graphicFrame>`
  // The name of the application is part of the case: it tells the reader which program wrote the
  // table. The table itself states no direction, so its side has to come from its cells.
  const app = '<Properties><Application>LibreOffice/25.2</Application></Properties>'
  const { deck } = await read({ objects, parts: { 'docProps/app.xml': app } })
  const [{ dir: side, table: shown }] = deck.slides[0].els
  expect(side).toBe(dir)
  // Arabic lines begin at the right and others at the left, also in a table that runs the other way.
  const sides = words.map((_text, i) => shown!.looks?.[0][i].align ?? (dir === 'rtl' ? 'right' : 'left'))
  expect(sides).toEqual(words.map(text => (/[ء-ي]/.test(text) ? 'right' : 'left')))
})

/**
 * There are exactly ten names, so the index that THEME appends is one digit and each colour has
 * its six.
 */
const COLORS = ['dk1', 'lt1', 'dk2', 'lt2', ...[1, 2, 3, 4, 5, 6].map(i => `accent${i}`)]
/**
 * Headings and body share this pair: Calibri for Latin letters and Arial for Arabic ones.
 */
const FONTS = '<a:latin typeface="Calibri"/><a:cs typeface="Arial"/>'
const THEME = `<a:theme><a:themeElements><a:clrScheme>${COLORS.map((name, i) => `<a:${name}><a:srgbClr val="10203${i}"/></a:${name}>`).join('')}</a:clrScheme>
  <a:fontScheme><a:majorFont>${FONTS}</a:majorFont><a:minorFont>${FONTS}</a:minorFont></a:fontScheme></a:themeElements></a:theme>`
const latin = (typeface: string) => `<a:rPr><a:latin typeface="${typeface}"/></a:rPr>`

test('Latin words have the font that they name, also where the theme has it for Arabic ones', async () => {
  const words = ['Calibri', 'Arial'].map(name => run('rain', latin(name)))
  // The third line is Arabic but names Arial for Latin letters only, which has no bearing on its
  // words.
  const objects = shape(FRAME, body(...words, run('مطر', latin('Arial'))))
  const { deck } = await read({ objects, parts: { 'ppt/theme/theme1.xml': THEME } })
  expect(deck.look?.own?.font).toBe("'Calibri', 'Arial', sans-serif")
  const fonts = deck.slides[0].els[0].text!.content!.map(line => firstMarks(line)[0]?.attrs?.fontFamily)
  // Calibri is what the deck has for Latin words already, so it needs no mark. Arial does,
  // although the theme knows it, because the theme has it for Arabic. The Arabic line needs none.
  expect(fonts).toEqual([undefined, 'Arial', undefined])
})

test('a master without text styles says by its own words which font a deck has', async () => {
  // The only hint at a font is the run inside this placeholder of the master: the master below has
  // no text styles, and the theme says Calibri.
  const holder = shape(FRAME, body(run('Click', latin('Georgia'))), '<p:ph type="body"/>')
  const { deck } = await read({
    objects: shape(FRAME, body(run('rain', latin('Georgia')))),
    parts: {
      'ppt/theme/theme1.xml': THEME,
      'ppt/master.xml': `<p:sldMaster><p:cSld><p:spTree>${holder}</p:spTree></p:cSld><p:clrMap/></p:sldMaster>`,
    },
  })
  expect(deck.look?.own?.font).toBe("'Georgia', 'Arial', sans-serif")
  // Once Georgia is the font of the deck, words that name it must not carry it a second time.
  expect(deck.slides[0].els[0].font).toBeUndefined()
})

test('words begin where those of a new slide do, also where only the layout says that the box has no margins', async () => {
  const bare = WORDS.replace('<a:bodyPr/>', '<a:bodyPr lIns="0" rIns="0"/>')
  const title = '<p:ph type="title"/>'
  // The same box without margins, once described by the slide and once by its layout; in the
  // second case the slide has only the words and the placeholder.
  const own = await slideOf({ objects: shape(FRAME, bare, title) })
  const inherited = await slideOf({ objects: shape('', WORDS, title), layout: shape(FRAME, bare, title) })
  const placeOf = ({ els: [{ x, w }] }: typeof own) => [x, w]
  // The file puts the box at 100. With no margins in it, the box has to begin further left for its
  // words to stand in the right place.
  expect(placeOf(own)[0]).toBeLessThan(100)
  expect(placeOf(inherited)).toEqual(placeOf(own))
})
