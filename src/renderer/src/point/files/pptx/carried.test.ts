import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { openArchive, readDataUrl, readRelationships, writeArchive } from '../../../office'
import { reusedSlides } from '../../insert'
import { Deck, type DeckData, type SlideElement, textOf } from '../../model'
import { addLayoutSlide, leaveFileDesign, resizeSlides } from '../../structure'
import {
  body,
  FRAME,
  type PptxSketch,
  picture,
  pptxOf,
  preset,
  run,
  shape,
  solid,
  WORDS,
  xfrm,
} from '../../testing/pptx'
import { changed } from '../../testing/saving'
import { unpackPptx } from './read'
import { LOSSES } from './read/source'
import { packPptx } from './write'

const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const frame = (content: string) =>
  `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="4" name="x"/></p:nvGraphicFramePr>${FRAME.replaceAll('a:xfrm', 'p:xfrm')}
   <a:graphic><a:graphicData>${content}</a:graphicData></a:graphic></p:graphicFrame>`

const CHART = `<c:chartSpace><c:chart><c:plotArea><c:barChart><c:barDir val="col"/><c:ser>
  <c:cat><c:strRef><c:strCache><c:pt idx="0"><c:v>أ</c:v></c:pt></c:strCache></c:strRef></c:cat>
  <c:val><c:numRef><c:numCache><c:pt idx="0"><c:v>4</c:v></c:pt></c:numCache></c:numRef></c:val>
  </c:ser></c:barChart></c:plotArea></c:chart><c:style val="7"/></c:chartSpace>`
const CHARTS: PptxSketch = {
  objects: frame('<c:chart r:id="chart"/>'),
  related: { chart: ['chart', 'chart.xml'] },
  parts: { 'ppt/chart.xml': CHART },
}
const SHEET: PptxSketch = {
  objects: frame('<p:oleObj spid="_x1" r:id="sheet" progId="Sheet.8"><p:embed/></p:oleObj>'),
  related: { sheet: ['oleObject', 'sheet.bin'], vml: ['vmlDrawing', 'old.vml'] },
  parts: {
    'ppt/a.png': readDataUrl(PICTURE)!.bytes,
    'ppt/sheet.bin': new Uint8Array([7, 7]),
    'ppt/old.vml': '<xml><v:shape id="_x1"><v:imagedata o:relid="p"/></v:shape></xml>',
    'ppt/_rels/old.vml.rels':
      '<Relationships><Relationship Id="p" Type="types/image" Target="a.png"/></Relationships>',
  },
}

async function sent(sketch: PptxSketch, change: Partial<SlideElement> = {}) {
  const { deck, carried, losses } = await unpackPptx(pptxOf(sketch))
  expect(losses).toEqual([])
  Object.assign(deck.slides[0].els[0], change)
  const { bytes } = packPptx({ deck, carried, title: '', rtl: false })
  return { el: deck.slides[0].els[0], bytes, archive: openArchive(bytes) }
}

test('a chart goes back as it was drawn, until its values are changed', async () => {
  const { el, archive, bytes } = await sent(CHARTS)
  expect(JSON.parse(el.drawing!)).toMatchObject({
    type: 'column',
    categories: ['أ'],
    series: [{ values: [4] }],
  })
  expect(archive.text('carried/ppt/chart.xml')).toBe(CHART)
  const again = await unpackPptx(bytes)
  const next = openArchive(packPptx({ ...again, title: '', rtl: false }).bytes)
  expect(next.names.filter(name => name.endsWith('chart.xml'))).toEqual(['carried/ppt/chart.xml'])

  const changed = await sent(CHARTS, { drawing: el.drawing!.replace('4', '5') })
  expect(changed.archive.names.filter(name => name.includes('chart'))).toContain('ppt/charts/chart1.xml')
  expect(changed.archive.has('carried/ppt/chart.xml')).toBe(false)
})

/** Of columns, over their value axis. */
const axes = (scaling: string, more = '') => {
  const titled = (words: string) =>
    `<c:title><c:tx><c:rich><a:p><a:r><a:t>${words}</a:t></a:r></a:p></c:rich></c:tx></c:title>`
  const value = `<c:valAx><c:scaling>${scaling}</c:scaling>${titled('y')}</c:valAx>`
  return CHART.replace('</c:barChart>', `</c:barChart><c:catAx>${titled('x')}</c:catAx>${value}${more}`)
}
const BOUNDS = '<c:max val="9"/><c:min val="-2"/>'

test('a chart keeps the titles and bounds of its axes when its values are changed, but for a bound that would hide one', async () => {
  const file = { ...CHARTS, parts: { 'ppt/chart.xml': axes(BOUNDS) } }
  const { el } = await sent(file)
  const set = { xTitle: 'x', yTitle: 'y', axisMin: -2, axisMax: 9, gridlines: false }
  expect(JSON.parse(el.drawing!).look).toMatchObject(set)
  const changed = async (value: number) => {
    const drawing = el.drawing!.replace('"values":[4]', `"values":[${value}]`)
    const { deck } = await unpackPptx((await sent(file, { drawing })).bytes)
    return JSON.parse(deck.slides[0].els[0].drawing!)
  }
  expect(await changed(5)).toMatchObject({ series: [{ values: [5] }], look: set })
  const { axisMax: _, ...others } = set
  const { look } = await changed(50)
  expect(look).toMatchObject(others)
  expect(look).not.toHaveProperty('axisMax')
})

test.each([
  ['shares of a whole', axes(BOUNDS).replace('<c:ser>', '<c:grouping val="percentStacked"/><c:ser>')],
  ['series on a second axis', axes(BOUNDS, '<c:valAx/>')],
])('bounds do not cut off %s', async (_name, chart) => {
  const { el } = await sent({ ...CHARTS, parts: { 'ppt/chart.xml': chart } })
  expect(JSON.parse(el.drawing!).look).not.toHaveProperty('axisMax')
})

test('a chart is drawn in the colours of its file, with its values and its hole', async () => {
  const point = (index: number, color: string) =>
    `<c:dPt><c:idx val="${index}"/><c:spPr>${solid(color)}</c:spPr></c:dPt>`
  const ring = CHART.replaceAll('barChart', 'doughnutChart')
    .replace('<c:ser>', `<c:ser>${point(0, 'C00000')}<c:dLbls><c:showPercent val="1"/></c:dLbls>`)
    .replace('</c:chart>', '<c:legend/></c:chart>')
  const { el } = await sent({ ...CHARTS, parts: { 'ppt/chart.xml': ring } })
  expect(JSON.parse(el.drawing!)).toMatchObject({
    type: 'pie',
    look: { colors: ['#c00000'], labels: 'percent', isRing: true, hasLegend: true },
  })
})

test('an embedded object shows the picture that its file has of it, and goes back behind it', async () => {
  const { el, archive } = await sent(SHEET)
  expect(el).toMatchObject({ kind: 'image', src: PICTURE, w: 400 })
  const related = [...readRelationships(archive, 'ppt/slides/slide1.xml').values()]
  expect(related.find(({ kind }) => kind === 'oleObject')?.target).toBe('carried/ppt/sheet.bin')
  expect(archive.bytes('carried/ppt/sheet.bin')).toEqual(new Uint8Array([7, 7]))
})

test('a picture that cannot be shown is named, keeps its place and goes back', async () => {
  const emf = new Uint8Array([1, 0, 0, 0])
  const { deck, carried, losses, differing } = await unpackPptx(
    pptxOf({ objects: picture(), related: { pic: ['image', 'a.emf'] }, parts: { 'ppt/a.emf': emf } }),
  )
  expect([losses, differing, deck.slides[0].els]).toMatchObject([
    [],
    [LOSSES.pictureFormat],
    [{ kind: 'image', x: 100, w: 400 }],
  ])
  expect(new TextDecoder().decode(readDataUrl(deck.slides[0].els[0].src!)!.bytes)).toContain('>a.emf<')
  const archive = openArchive(packPptx({ deck, carried, title: '', rtl: false }).bytes)
  expect(archive.bytes('carried/ppt/a.emf')).toEqual(emf)
})

test('words that stand upright on a turned shape of a diagram leave it its outline', async () => {
  const turned = xfrm(100, 100, 40, 300, 'rot="5400000"')
  const upright = xfrm(0, 230, 300, 40, 'rot="-5400000"').replaceAll('a:xfrm', 'dsp:txXfrm')
  const object = shape(turned + preset('round2SameRect') + solid('C00000'), WORDS + upright)
  const { deck } = await unpackPptx(pptxOf({ objects: object }))
  expect(deck.slides[0].els).toMatchObject([
    { kind: 'shape', shape: 'round2SameRect', rot: 90 },
    { kind: 'text', x: 0, w: 300 },
  ])
})

const withDiagram = (shapes: string) =>
  unpackPptx(
    pptxOf({
      objects: frame('<dgm:relIds r:dm="data"/>'),
      related: { data: ['diagramData', 'data.xml'], drawn: ['diagramDrawing', 'drawn.xml'] },
      parts: {
        'ppt/data.xml': '<dgm:dataModel/>',
        'ppt/drawn.xml': `<dsp:drawing><dsp:spTree>${shapes}</dsp:spTree></dsp:drawing>`,
      },
    }),
  )
const drawn = (text: string, properties: string, rest = '') =>
  `<dsp:sp><dsp:spPr>${properties}</dsp:spPr>
   <dsp:txBody><a:bodyPr anchor="ctr"/><a:p><a:r><a:rPr>${solid('FFFFFF')}</a:rPr><a:t>${text}</a:t></a:r></a:p></dsp:txBody>${rest}</dsp:sp>`

test('the heading of a column in a diagram stands above the boxes on it, in the colour that it has there', async () => {
  const heading = xfrm(0, 0, 200, 60).replaceAll('a:xfrm', 'dsp:txXfrm')
  const column = drawn('عنوان', xfrm(0, 0, 200, 300) + preset('roundRect') + solid('003300'), heading)
  const box = drawn('نص', xfrm(10, 160, 180, 120) + preset('roundRect') + solid('FFCC00'))
  const { deck } = await withDiagram(column + box)
  expect(deck.slides[0].els).toMatchObject([
    { kind: 'shape', h: 300 },
    { kind: 'text', y: 100, h: 60, valign: 'middle', color: '#ffffff' },
    { kind: 'shape', y: 260 },
  ])
  expect((await withDiagram(column)).deck.slides[0].els).toHaveLength(1)
})

test('a diagram is read as it was drawn', async () => {
  const shape = (text: string, x: number) => drawn(text, xfrm(x, 0, 100, 100) + preset('ellipse'))
  const { deck, losses } = await withDiagram(shape('أ', 0) + shape('ب', 150))
  expect(losses).toEqual([])
  expect(deck.slides[0].els).toMatchObject([
    { shape: 'ellipse', x: 100, y: 100, text: { content: [{ content: [{ text: 'أ' }] }] } },
    { shape: 'ellipse', x: 250, y: 100 },
  ])
})

const related = (rows: string) => `<Relationships>${rows}</Relationships>`
const relation = (id: string, kind: string, target: string) =>
  `<Relationship Id="${id}" Type="types/${kind}" Target="${target}"/>`
const COLORS = ['dk1', 'lt1', 'dk2', 'lt2', ...[1, 2, 3, 4, 5, 6].map(n => `accent${n}`)]
const THEME = `<a:theme><a:themeElements><a:clrScheme>${COLORS.map(
  (name, i) => `<a:${name}><a:srgbClr val="${name === 'lt1' ? 'FFFFFF' : `0000${i}0`}"/></a:${name}>`,
).join(
  '',
)}</a:clrScheme><a:fontScheme><a:minorFont><a:latin typeface="Georgia"/></a:minorFont></a:fontScheme></a:themeElements></a:theme>`
const TITLE = shape(FRAME, WORDS, '<p:ph type="title"/>')
const COMPANY: PptxSketch = {
  objects:
    TITLE + shape(`${FRAME + preset('ellipse')}<a:solidFill><a:schemeClr val="accent1"/></a:solidFill>`),
  master: shape(FRAME + preset('star5') + solid('C00000')),
  layout: shape(
    FRAME,
    '<p:txBody><a:lstStyle><a:lvl1pPr><a:defRPr><a:solidFill><a:srgbClr val="00AA00"/></a:solidFill></a:defRPr></a:lvl1pPr></a:lstStyle></p:txBody>',
    '<p:ph type="title"/>',
  ),
  presentation: '<p:sldMasterIdLst><p:sldMasterId id="2147483700" r:id="m"/></p:sldMasterIdLst>',
  parts: {
    'ppt/theme/theme1.xml': THEME,
    'ppt/_rels/presentation.xml.rels': related(
      relation('s1', 'slide', 'slide.xml') + relation('m', 'slideMaster', 'master.xml'),
    ),
    'ppt/_rels/master.xml.rels': related(
      relation('l', 'slideLayout', 'layout.xml') + relation('t', 'theme', 'theme/theme1.xml'),
    ),
  },
}
const layoutsOf = (file: Uint8Array) => {
  const archive = openArchive(file)
  return archive.names
    .filter(name => /^ppt\/slides\/slide\d+\.xml$/.test(name))
    .map(
      name =>
        [...readRelationships(archive, name).values()].find(({ kind }) => kind === 'slideLayout')?.target,
    )
}

test('the design of a file stands behind its slides and goes back, until another theme is chosen', async () => {
  const opened = await unpackPptx(pptxOf(COMPANY))
  const deck = new Deck(new Y.Doc())
  deck.load(opened.deck, 'seed')
  const [slide] = deck.all()
  expect(slide.els).toMatchObject([{ ph: 'title', color: '#00aa00' }, { shape: 'ellipse' }])
  expect(slide.els[1].fill).toBeUndefined() // the theme's
  expect(deck.drawnTheme).toMatchObject({ accent: '#000040', font: "'Georgia', sans-serif" })
  expect(deck.backings.get(slide.fileLayout)?.els).toMatchObject([{ shape: 'star', fill: '#c00000' }])

  addLayoutSlide(deck, 'titleOnly', 1)
  const save = () => packPptx({ deck: deck.toData(), carried: opened.carried, title: '', rtl: false }).bytes
  const file = save()
  expect(layoutsOf(file)).toEqual(['carried/ppt/layout.xml', 'carried/ppt/layout.xml'])
  expect(openArchive(file).text('ppt/slides/slide1.xml')).not.toMatch(/<p:bg>|C00000/)
  const again = await unpackPptx(file)
  expect(again.deck.look).toEqual(deck.look)
  expect(again.deck.design!.masters[0].els).toHaveLength(1)
  expect(again.carried!.parts).toHaveLength(opened.carried!.parts.length)

  deck.transact(() => {
    leaveFileDesign(deck)
    deck.setTheme('forest')
    deck.setLook({ own: undefined })
  })
  expect(deck.all()[0].els[0].color).toBeUndefined()
  expect(deck.backings.size).toBe(0)
  expect(openArchive(save()).names.join()).not.toContain('carried')
  deck.undo.undo()
  expect(layoutsOf(save())).toEqual(layoutsOf(file))

  const [reused] = reusedSlides(opened.deck.slides, opened.deck.design)
  expect([reused.fileLayout, reused.els[0].color]).toEqual([undefined, undefined])
})

test('slides of another size that are written anew have their design and their charts in that size, and are read so', async () => {
  const letters = '<c:txPr><a:defRPr sz="2000"/></c:txPr>'
  const { deck: read, carried } = await unpackPptx(
    pptxOf({
      ...COMPANY,
      objects: TITLE + CHARTS.objects,
      related: CHARTS.related,
      parts: { ...COMPANY.parts, 'ppt/chart.xml': CHART.replace('<c:style', `${letters}<c:style`) },
    }),
  )
  const deck = new Deck(new Y.Doc())
  deck.load(read, 'seed')
  resizeSlides(deck, '4:3', 'fit')
  const places = ({ backings }: Deck) =>
    [...backings.values()].map(({ els }) => els.map(({ x, y, w, h }) => [x, y, w, h].map(Math.round)))
  const { bytes } = packPptx({ deck: deck.toData(), carried, title: '', rtl: false })
  expect(openArchive(bytes).text('carried/ppt/chart.xml')).toContain('sz="1500"')
  const again = new Deck(new Y.Doc())
  again.load((await unpackPptx(bytes)).deck, 'seed')
  expect(places(again)).toEqual(places(deck))
})

test('titles have the colour in which a master without styles shows them', async () => {
  const master = shape(FRAME, body(run('Title', `<a:rPr>${solid('1D2733')}</a:rPr>`)), '<p:ph type="title"/>')
  const { deck } = await unpackPptx(pptxOf({ ...COMPANY, master }))
  expect(deck.look!.own).toMatchObject({ title: '#1d2733', text: '#000000' })
})

test('a layout that names no kind gives new slides its boxes all the same', async () => {
  const layout =
    shape(xfrm(40, 300, 900, 90), '', '<p:ph type="ctrTitle"/>') +
    shape(xfrm(40, 400, 900, 250), '', '<p:ph idx="1"/>')
  const { deck: data } = await unpackPptx(pptxOf({ ...COMPANY, layout }))
  const deck = new Deck(new Y.Doc())
  deck.load(data, 'seed')
  const [{ layout: kind, fileLayout }] = deck.all()
  const added = deck.slide(addLayoutSlide(deck, kind, 1))!
  expect(added).toMatchObject({
    fileLayout,
    els: [
      { ph: 'title', y: 300 },
      { ph: 'body', y: 400 },
    ],
  })
})

test('of layouts that are made alike, new slides take the one that most slides have', async () => {
  const boxes =
    shape(FRAME, '', '<p:ph type="title"/>') + shape(xfrm(40, 300, 900, 90), '', '<p:ph type="body"/>')
  const { deck } = await unpackPptx(
    pptxOf({
      slideIds: ['s1', 's2', 's2', 's2'],
      layout: boxes,
      parts: {
        'ppt/second.xml': '<p:sld><p:cSld><p:spTree/></p:cSld></p:sld>',
        'ppt/_rels/second.xml.rels': related(relation('l', 'slideLayout', 'text.xml')),
        'ppt/text.xml': `<p:sldLayout><p:cSld><p:spTree>${boxes}</p:spTree></p:cSld></p:sldLayout>`,
        'ppt/_rels/text.xml.rels': related(relation('m', 'slideMaster', 'master.xml')),
      },
    }),
  )
  const [cover, text] = deck.slides.map(({ fileLayout }) => fileLayout)
  expect(deck.design!.layouts.map(({ id, layout }) => [id, layout])).toEqual([
    [text, 'titleContent'],
    [cover, 'titleContent'],
  ])
})

test('a new slide takes the layout that is named for its kind, also LibreOffice’s title slide', async () => {
  const layout = (type: string, top: number, ...kinds: string[]) =>
    `<p:sldLayout type="${type}"><p:cSld><p:spTree>${kinds.map((kind, i) => shape(xfrm(40, top + 100 * i, 900, 90), '', `<p:ph type="${kind}"/>`)).join('')}</p:spTree></p:cSld></p:sldLayout>`
  const master = related(relation('m', 'slideMaster', 'master.xml'))
  const { deck: data } = await unpackPptx(
    pptxOf({
      ...COMPANY,
      parts: {
        ...COMPANY.parts,
        'ppt/words.xml': layout('objOnly', 500, 'subTitle'),
        'ppt/cover.xml': layout('tx', 200, 'title', 'subTitle'),
        'ppt/head.xml': layout('titleOnly', 300, 'title'),
        ...Object.fromEntries(['words', 'cover', 'head'].map(name => [`ppt/_rels/${name}.xml.rels`, master])),
        'ppt/_rels/master.xml.rels': related(
          ['layout', 'words', 'cover', 'head']
            .map(name => relation(name, 'slideLayout', `${name}.xml`))
            .join('') + relation('t', 'theme', 'theme/theme1.xml'),
        ),
      },
    }),
  )
  const deck = new Deck(new Y.Doc())
  deck.load(data, 'seed')
  for (const [i, kind] of ['title', 'titleOnly'].entries()) addLayoutSlide(deck, kind, i + 1)
  expect(deck.all().map(({ els }) => els.filter(({ ph }) => ph).map(({ ph, y }) => [ph, y]))).toEqual([
    [['title', 100]],
    [
      ['title', 200],
      ['subtitle', 300],
    ],
    [['title', 300]],
  ])
})

test('a texture behind the slides has the outline of its shape and the size of its picture', async () => {
  const texture = '<a:blipFill><a:blip r:embed="p"/><a:tile sx="500000" sy="300000"/></a:blipFill>'
  const master = shape(`${xfrm(0, 500, 300, 100)}${preset('rtTriangle')}${texture}`)
  const { deck } = await unpackPptx(
    pptxOf({
      ...COMPANY,
      master,
      parts: {
        ...COMPANY.parts,
        'ppt/media/texture.png': readDataUrl(PICTURE)!.bytes,
        'ppt/_rels/master.xml.rels': related(
          relation('l', 'slideLayout', 'layout.xml') +
            relation('t', 'theme', 'theme/theme1.xml') +
            relation('p', 'image', 'media/texture.png'),
        ),
      },
    }),
  )
  const [{ src = '' }] = deck.design!.masters[0].els
  const svg = new TextDecoder().decode(readDataUrl(src)!.bytes)
  expect(svg).toMatch(/<pattern [^>]*width="5" height="3"/)
  expect(svg).toMatch(/<path d="M0 0L300 100L0 100Z" fill="url\(#pattern\)"/)
})

test('the levels of a new list look as in its layout, on the slide and in the file', async () => {
  const level = (n: number, size: number, look: string) =>
    `<a:lvl${n}pPr algn="l" rtl="0"><a:buClr><a:srgbClr val="C55A11"/></a:buClr><a:buChar char="■"/><a:defRPr sz="${size}">${look}</a:defRPr></a:lvl${n}pPr>`
  const styles = `<p:txBody><a:lstStyle>${level(1, 2400, '')}${level(2, 1800, solid('0050C0'))}</a:lstStyle><a:p/></p:txBody>`
  const layout = shape(FRAME, styles, '<p:ph idx="1"/>')
  const { deck: data, carried } = await unpackPptx(pptxOf({ ...COMPANY, layout }))
  const deck = new Deck(new Y.Doc())
  deck.load(data, 'seed')
  const id = addLayoutSlide(deck, deck.all()[0].layout, 1)
  const [box] = deck.slide(id)!.els
  expect(box.levels).toMatchObject([
    { bullet: '■#c55a11' },
    { scale: 0.75, color: '#0050c0', bullet: '■#c55a11' },
    ...[{}, {}, {}],
  ])
  expect(box.align).toBeUndefined()

  const text = textOf(['نقطة'], true)
  text.content![0].content![0].content!.push(textOf(['أصغر'], true).content![0])
  deck.updateEl(id, box.id, { text })
  const file = openArchive(packPptx({ deck: deck.toData(), carried, title: '', rtl: false }).bytes)
  expect(file.text('ppt/slides/slide2.xml')).toMatch(
    /algn="r" rtl="1".*C55A11.*■.* sz="2400".*lvl="1".*■.* sz="1800".*0050C0/i,
  )
})

test('a new slide begins without a bullet where its layout has none', async () => {
  const styles = '<p:txBody><a:lstStyle><a:lvl1pPr><a:buNone/></a:lvl1pPr></a:lstStyle><a:p/></p:txBody>'
  const { deck: data } = await unpackPptx(
    pptxOf({ ...COMPANY, layout: shape(FRAME, styles, '<p:ph idx="1"/>') }),
  )
  const deck = new Deck(new Y.Doc())
  deck.load(data, 'seed')
  const [box] = deck.slide(addLayoutSlide(deck, deck.all()[0].layout, 1))!.els
  expect([box.ph, box.text, box.levels?.[0]]).toEqual(['body', undefined, { plain: true }])
})

test('a layout without styles shows by its words how a new slide looks', async () => {
  const look = `<a:endParaRPr b="1" sz="3200">${solid('1F4E79')}<a:effectLst><a:outerShdw/></a:effectLst><a:latin typeface="Calibri"/></a:endParaRPr>`
  const layout = shape(FRAME, body(look), '<p:ph type="title"/>')
  const { deck } = await unpackPptx(pptxOf({ ...COMPANY, layout }))
  expect(deck.design!.layouts[0].boxes).toMatchObject([
    { ph: 'title', bold: true, size: 32, color: '#1f4e79', font: 'Calibri', textShadow: true },
  ])
})

test.each([
  ['that run from there', 'algn="r" rtl="1"', undefined],
  ['that run from the left', 'algn="r"', 'right'],
])('at the right of a layout without styles, lines %s', async (_name, attributes, align) => {
  const layout = shape(FRAME, body(`<a:pPr ${attributes}/>`), '<p:ph type="title"/>')
  const { deck } = await unpackPptx(pptxOf({ ...COMPANY, layout }))
  expect(deck.design!.layouts[0].boxes[0].align).toBe(align)
})

test.each([
  ['smaller', [9_144_000, 5_143_500]],
  ['narrower', [9_144_000, 5_715_000]],
  ['usual', [12_192_000, 6_858_000]],
] as const)('slides of a %s file keep its size, in which its masters are drawn', async (_size, [cx, cy]) => {
  const { deck, carried } = await unpackPptx(pptxOf({ ...COMPANY, size: [cx, cy] }))
  const file = packPptx({ deck, carried, title: '', rtl: false }).bytes
  expect(openArchive(file).text('ppt/presentation.xml')).toContain(`<p:sldSz cx="${cx}" cy="${cy}"/>`)
  const again = await unpackPptx(file)
  const placesOf = ({ slides }: DeckData) =>
    slides[0].els.map(({ x, y, w, h, size }) => [x, y, w, h, size].map(n => n && Math.round(n)))
  expect(placesOf(again.deck)).toEqual(placesOf(deck))
  expect(again.deck.design!.masters[0].els).toMatchObject([
    { x: deck.design!.masters[0].els[0].x, w: deck.design!.masters[0].els[0].w },
  ])
})

test.each([
  [
    'as its own master has slides, though LibreOffice repeats another one in all layouts',
    'Company',
    [
      [10, 16],
      [100, 16],
    ],
  ],
  [
    'as before where LibreOffice saved what this program had made',
    'Slidmere',
    [
      [40, 40],
      [170, 24],
    ],
  ],
])('a new slide stands %s', async (_how, theme, [title, words]) => {
  const boxes = (title: number, words: number, size: number) =>
    ['title', 'body']
      .map((kind, i) =>
        shape(
          xfrm(40, [title, words][i], 900, 90),
          body(run('Sample', `<a:rPr sz="${size}"/>`)),
          `<p:ph type="${kind}"/>`,
        ),
      )
      .join('')
  const master = (title: number, words: number, size: number) =>
    `<p:sldMaster><p:cSld><p:spTree>${boxes(title, words, size)}</p:spTree></p:cSld></p:sldMaster>`
  const entries = ['own', 'other'].map((id, i) => `<p:sldMasterId r:id="${id}" id="${i + 1}"/>`).join('')
  const file = pptxOf({
    layout: boxes(300, 400, 4400),
    presentation: `<p:sldMasterIdLst>${entries}</p:sldMasterIdLst>`,
    parts: {
      'docProps/app.xml': '<Properties><Application>LibreOffice/7.4</Application></Properties>',
      'ppt/theme/theme1.xml': `<a:theme name="${theme}"/>`,
      'ppt/master.xml': master(10, 100, 1600),
      'ppt/other.xml': master(300, 400, 4400),
      'ppt/_rels/presentation.xml.rels': related(
        relation('s1', 'slide', 'slide.xml') +
          relation('own', 'slideMaster', 'master.xml') +
          relation('other', 'slideMaster', 'other.xml'),
      ),
    },
  })
  const { archive, data } = await changed(file, deck => addLayoutSlide(deck, 'titleContent', 1))
  const look = ({ els }: DeckData['slides'][number]) => els.map(({ ph, y, size }) => [ph, y, size])
  const expected = [
    ['title', ...title],
    ['body', ...words],
  ]
  expect(look(data.slides[1])).toEqual(expected)
  const { levels } = data.design!.layouts[0].boxes[1]
  expect(levels?.length ?? 1).toBe(1) // the master shows no other, which is not to be larger
  const { deck } = await unpackPptx(
    writeArchive(archive.names.map(name => ({ name, content: archive.bytes(name)! }))),
  )
  expect(look(deck.slides[1])).toEqual(expected)
})
