import { expect, test } from 'vitest'
import {
  CELL_MARGINS,
  type Deck,
  layoutBoxes,
  MASTER_ID,
  type NewElement,
  plainText,
  type SlideData,
  type SlideElement,
  textOf,
} from '../model'
import { newAnim } from '../motion'
import { deckWith, el, exchange, secondDevice, slideOf } from '../testing/decks'
import {
  addLayoutSlide,
  applyHeaderFooter,
  applyLayout,
  boxesBehind,
  changeTheme,
  dressedAnew,
  fieldBox,
  fieldForMaster,
  headerFooterOf,
  layoutSample,
  moveSlide,
  newSettingFor,
  newSlideSample,
  placedAnew,
  removeSection,
  removeSlide,
  resetLayout,
  resizeSlides,
  restaged,
  settledFields,
  startSection,
} from '.'

test('another layout takes the placeholders with text along, and drops the empty ones', () => {
  const els = [el('t', { ph: 'title', text: textOf(['T']) }), el('s', { ph: 'subtitle' }), el('own')]
  const deck = deckWith([slideOf('a', els)], { look: { size: '4:3' } })
  applyLayout(deck, 'a', 'twoContent')
  expect(deck.slide('a')!.els).toMatchObject([
    { id: 't', x: 60, w: 840 },
    { id: 'own', x: 0 },
    { ph: 'body', x: 60, w: 409 },
    { ph: 'body', x: 491 },
  ])
  expect(deck.undo.undoStack).toHaveLength(1)
})

test('texts go into the boxes of another layout and look as it says, but for what was chosen for them', () => {
  const deck = deckWith([slideOf('a')])
  const id = addLayoutSlide(deck, 'title')
  const [title, subtitle] = deck.slide(id)!.els
  deck.updateEl(id, title.id, { text: textOf(['Tea']) })
  deck.updateEl(id, subtitle.id, { text: textOf([{ text: 'Leaves', size: 30 }]), size: 30, align: 'end' })
  applyLayout(deck, id, 'titleContent')
  expect(deck.slide(id)!.els).toMatchObject([
    { id: title.id, x: 80, y: 40, size: 40, bold: true, valign: 'bottom' },
    { id: subtitle.id, ph: 'body', x: 80, y: 170, w: 1120, size: 30, align: 'end' },
  ])
  expect(deck.slide(id)!.els[0].align).toBeUndefined()
  resetLayout(deck, deck.slide(id)!)
  expect(deck.element(id, subtitle.id)).toMatchObject({ size: 24, valign: 'top' })
  expect(deck.element(id, subtitle.id)!.align).toBeUndefined()
  applyLayout(deck, id, 'title')
  expect(deck.slide(id)!.els).toMatchObject([
    { y: 200, size: 54, align: 'center' },
    { ph: 'subtitle', y: 390, align: 'center' },
  ])
})

test('the sizes of a text that go together stay so in another layout', () => {
  const text = textOf([{ text: 'Heading', size: 20 }, 'point'])
  const body = el('b', { ph: 'body', size: 16, text })
  const deck = deckWith([slideOf('a', [body], { layout: 'titleContent' })])
  applyLayout(deck, 'a', 'twoContent')
  expect(deck.element('a', 'b')).toMatchObject({ size: 16, w: 545 })
})

test('two contents share the one box of a layout, and part again', () => {
  const deck = deckWith([slideOf('a')])
  const id = addLayoutSlide(deck, 'twoContent')
  for (const { id: box } of deck.slide(id)!.els) deck.updateEl(id, box, { text: textOf([box]) })
  const before = deck.slide(id)!.els
  applyLayout(deck, id, 'titleContent')
  expect(deck.slide(id)!.els).toMatchObject([{}, { x: 80, y: 170, h: 250 }, { x: 80, y: 420, h: 250 }])
  applyLayout(deck, id, 'twoContent')
  expect(deck.slide(id)!.els).toEqual(before)
})

test.each([
  ['ltr', 80, 655],
  ['rtl', 655, 80],
] as const)(
  'in a deck that runs %s, the first of two contents is where reading begins',
  (dir, first, second) => {
    const deck = deckWith([slideOf('a')], { dir })
    const id = addLayoutSlide(deck, 'titleContent')
    const body = deck.slide(id)!.els[1].id
    deck.updateEl(id, body, { text: textOf(['1']) })
    applyLayout(deck, id, 'twoContent')
    const other = deck.slide(id)!.els.find(el => el.ph === 'body' && el.id !== body)!
    expect([deck.element(id, body)!.x, other.x]).toEqual([first, second])
    deck.updateEl(id, other.id, { text: textOf(['2']), y: 150 })
    resetLayout(deck, deck.slide(id)!)
    expect([body, other.id].map(el => deck.element(id, el)!.x)).toEqual([first, second])
  },
)

test.each(['ltr', 'rtl'] as const)('Reset leaves texts on their side, whichever is on top (%s)', dir => {
  const body = (id: string, x: number, y: number) =>
    el(id, { ph: 'body', x, y, w: 545, h: 500, text: textOf([id]) })
  const els = [body('right', 655, 170), body('left', 80, 150)]
  for (const stacked of [els, els.toReversed()]) {
    const deck = deckWith([slideOf('a', stacked, { layout: 'twoContent' })], { dir })
    resetLayout(deck, deck.slide('a')!)
    expect(['left', 'right'].map(id => deck.element('a', id)!.x)).toEqual([80, 655])
  }
})

test('words that were white on their title slide can be read on a plain one, and go into capitals and back', () => {
  const box = (ph: 'title' | 'body', fields: Partial<SlideElement>) => el(ph, { ph, w: 900, ...fields })
  const cover = [box('title', { color: '#ffffff', caps: true, font: 'Lato', size: 50, lineHeight: 0.8 })]
  const plain = [box('title', { size: 30 }), box('body', { y: 200, h: 400, size: 20 })]
  const layouts = [
    { id: 'c', layout: 'title', boxes: cover },
    { id: 'p', layout: 'titleContent', boxes: plain },
  ].map(layout => ({ ...layout, master: 'm', els: [] }))
  const own = { bg: '#ffffff', title: '#000000', text: '#000000', accents: Array(6).fill('#112233') }
  const deck = deckWith([slideOf('a', [], { fileLayout: 'c' })], {
    design: { masters: [{ id: 'm', els: [] }], layouts },
    look: { own: { ...own, font: 'Arial', titleFont: 'Arial' } },
  })
  const id = addLayoutSlide(deck, 'title')
  deck.updateEl(id, deck.slide(id)!.els[0].id, { text: textOf(['Tea']) })
  const before = deck.slide(id)!.els[0]
  applyLayout(deck, id, 'titleContent')
  const { color, caps, font, size, lineHeight } = deck.slide(id)!.els[0]
  expect({ color, caps, font, size, lineHeight }).toEqual({ size: 30 })
  applyLayout(deck, id, 'title')
  expect(deck.slide(id)!.els[0]).toEqual(before)
})

test('a new slide looks like most others, also beside a cover that is made as they are', () => {
  const boxes = [el('t', { ph: 'title' }), el('b', { ph: 'body', y: 200 })]
  const layouts = [
    { id: 'text', layout: 'titleContent', boxes },
    { id: 'cover', layout: 'titleContent', boxes },
    { id: 'chart', layout: 'titleOnly', boxes: boxes.slice(0, 1) },
  ].map(layout => ({ ...layout, master: 'm', els: [] }))
  const slides = ['cover', 'chart', 'text', 'text', 'cover'].map((fileLayout, i) =>
    slideOf(`s${i}`, [], { fileLayout, layout: 'titleContent' }),
  )
  const deck = deckWith(slides, { design: { masters: [{ id: 'm', els: [] }], layouts } })
  for (const place of [1, 2]) {
    const id = addLayoutSlide(deck, 'titleContent', place)
    expect(deck.slide(id)!.fileLayout).toBe('text')
    deck.undo.undo()
    expect(newSettingFor(deck, { layout: 'titleContent' }, slides[place - 1].fileLayout)?.fileLayout).toBe(
      'text',
    )
  }
  expect(boxesBehind(deck, slides[0])).toHaveLength(2)
})

test('a slide from another design goes into the boxes of this one, but for what its author moved', () => {
  const old = layoutBoxes('twoContent', 1280)
  const words = textOf(['a', { text: 'as large as its layout has it', size: 22 }])
  const asSaved = ({ size }: NewElement) => textOf([{ text: 'a', size }])
  const [title, left, moved] = old.map((box, i) => ({ ...box, id: `${i}`, text: i ? words : asSaved(box) }))
  const boxes = old.map(box => ({ ...box, x: box.x + 10, size: 15, color: '#ffffff' }))
  for (const dir of ['ltr', 'rtl'] as const) {
    const els = [title, left, { ...moved, y: 300 }]
    const placed = placedAnew(deckWith([], { dir }), els, old, boxes)
    expect(els.map(el => placed.get(el))).toMatchObject([
      { x: 90, color: '#ffffff', size: 15, text: textOf(['a']) },
      { x: 90, color: '#ffffff', size: 15, text: textOf(['a', 'as large as its layout has it']) },
      undefined,
    ])
  }
  expect(placedAnew(deckWith([]), [title, left], old, old).size).toBe(0)
  expect(dressedAnew({ ...moved, y: 300 }, old, boxes)).toMatchObject({
    y: 300,
    color: '#ffffff',
    text: words,
  })
})

test('a list from another design has the bullets of this one, but for those that its author chose', () => {
  const [, box] = layoutBoxes('titleContent', 1280)
  const old = { ...box, levels: [{ bullet: '•#b8975a' }, { bullet: '–#b8975a' }] }
  const now = { ...box, x: 1, levels: [{ bullet: '■#c55a11' }, {}] }
  const item = (bullet: string) => ({
    type: 'listItem',
    content: [{ type: 'paragraph', attrs: { bullet }, content: [{ type: 'text', text: 'a' }] }],
  })
  const bullets = ['•#b8975a', '–#b8975a', '✓#00ff00']
  const text = { type: 'doc', content: [{ type: 'bulletList', content: bullets.map(item) }] }
  const el = { ...old, id: 'a', text }
  const found = [
    dressedAnew({ ...el, x: 9 }, [old], [now]),
    placedAnew(deckWith([]), [el], [old], [now]).get(el)!,
  ]
  for (const { text } of found)
    expect(text!.content![0].content!.map(each => each.content![0].attrs?.bullet)).toEqual([
      '■#c55a11',
      undefined,
      '✓#00ff00',
    ])
})

test.each([
  ['fills it', { x: 700, y: 200, w: 400, h: 300 }, 1],
  ['stands in its corner', { x: 670, y: 180, w: 100, h: 60 }, 2],
  ['is a background', { x: 0, y: 0, w: 1280, h: 720 }, 2],
])('a layout has no empty box where a picture %s', (_name, frame, bodies) => {
  const words = el('w', { ph: 'body', x: 80, y: 170, w: 545, h: 500, text: textOf(['Tea']) })
  const els = [words, el('p', { kind: 'image', ...frame })]
  const deck = deckWith([slideOf('a', els, { layout: 'twoContent' })], { dir: 'ltr' })
  resetLayout(deck, deck.slide('a')!)
  expect(deck.slide('a')!.els.filter(({ ph }) => ph === 'body')).toHaveLength(bodies)
})

test('Ensure Fit takes the master and the sizes of single words along, in one step', () => {
  const whole = el('p', {
    w: 1280,
    h: 720,
    size: 40,
    text: textOf([
      { text: 'big', size: 60 },
      { text: 'small', size: 7 },
    ]),
  })
  const deck = deckWith([slideOf('a', [whole])], { master: [{ ...fieldBox('slidenum', 1280), id: 'n' }] })
  const before = deck.toData()
  resizeSlides(deck, '4:3', 'fit')
  expect(deck.element('a', 'p')).toMatchObject({
    x: 0,
    y: 90,
    w: 960,
    h: 540,
    size: 30,
    text: textOf([
      { text: 'big', size: 45 },
      { text: 'small', size: 6 },
    ]),
  })
  expect(deck.master()!.els[0]).toMatchObject({ x: 795, w: 120 })
  deck.undo.undo()
  expect(deck.toData()).toEqual(before)
})

test('numbers, dates and footers keep their places at the edges of slides whose contents keep their size', () => {
  const fields = (['date', 'footer', 'slidenum'] as const).map(id => ({ ...fieldBox(id, 1280), id }))
  const moved = el('moved', { ...fields[2], x: 500 })
  const deck = deckWith([slideOf('a', fields), slideOf('b', [moved])], { master: fields.slice(2) })
  const before = deck.toData()
  resizeSlides(deck, '4:3', 'max')
  const places = [...deck.all(), deck.master()!].map(({ els }) => els.map(({ x }) => x))
  expect(places).toEqual([[60, 240, 740], [340], [740]])
  resizeSlides(deck, '16:9', 'max')
  expect(deck.toData()).toEqual(before)
})

test('a removed slide comes back in the size that the others have by now, also where another device undoes its deletion', () => {
  const deck = deckWith(
    ['a', 'b', 'c'].map(id => slideOf(id, [el(`${id}1`, { x: 640, y: 360, w: 400, h: 200 })])),
  )
  const other = secondDevice(deck)
  deck.remove(['b'])
  other.remove(['c'])
  exchange(deck, other)
  resizeSlides(deck, '4:3', 'fit')
  exchange(deck, other)
  deck.bringBack('b')
  other.undo.undo()
  exchange(deck, other)
  const frames = deck.all().map(({ els: [{ x, y, w, h }] }) => [x, y, w, h])
  expect(frames).toEqual(Array.from({ length: 3 }, () => [480, 360, 300, 150]))
})

test('what reaches an edge of the Slide Master stays there on slides that are made smaller, and on the way back', () => {
  const master = [
    el('logo', { x: 0, y: 0, w: 115, h: 57 }),
    el('band', { kind: 'shape', x: 0, y: 711, w: 1280, h: 9 }),
    el('words', { x: 100, y: 300, size: 20 }),
    // With a title on it, which keeps to the middle of the slide.
    el('photo', { kind: 'image', x: 0, y: 0, w: 1280, h: 100 }),
  ]
  const deck = deckWith([slideOf('a')], { master })
  const before = deck.toData()
  const frames = () => deck.master()!.els.map(({ x, y, w, h }) => [x, y, w, h])
  resizeSlides(deck, '4:3', 'fit')
  expect(frames()).toEqual([
    [0, 0, 86, 43],
    [0, 713, 960, 7],
    [75, 315, 75, 38],
    [0, 0, 960, 165],
  ])
  resizeSlides(deck, '16:9', 'max')
  expect(deck.toData()).toEqual(before)
})

test('all that a Slide Master can show comes back from the narrow size as it was', () => {
  let seed = 1
  const random = (from: number, to: number) => {
    seed = (seed * 48271) % 2147483647
    return Number((from + ((to - from) * seed) / 2147483647).toFixed(seed % 2))
  }
  const bars = [
    { x: 0, y: 0, w: 1280, h: 80 },
    ...[120, 500].map(y => ({ x: 40, y, w: 1200, h: 4 })),
    { x: 0, y: 0, w: 300, h: 720 },
  ]
  const others = Array.from({ length: 3000 }, () => {
    const [w, h] = [random(1, 1400), random(1, 800)]
    return {
      x: random(-100, 1280 - w),
      y: random(-100, 760 - h),
      w,
      h,
      rot: random(0, 4) < 1 ? 15 : undefined,
    }
  })
  const master = [...bars, ...others].map((frame, i) => el(`${i}`, { kind: 'shape', ...frame }))
  const deck = deckWith([slideOf('a')], { master })
  const before = deck.toData()
  resizeSlides(deck, '4:3', 'fit')
  deck.updateEl(MASTER_ID, '0', { h: 180 })
  resizeSlides(deck, '16:9', 'max')
  expect(deck.element(MASTER_ID, '0')).toMatchObject({ x: 0, y: 0, w: 1280, h: 120 })
  deck.updateEl(MASTER_ID, '0', { h: 80 })
  expect(deck.toData()).toEqual(before)
})

test('Ensure Fit and back to the wide size leave everything as it was, and what was moved meanwhile moved', () => {
  const text = textOf([
    { text: 'a', size: 18 },
    { text: 'b', size: 7 },
  ])
  const odd = { x: 101, y: 33.3, w: 333, h: 47, size: 18 }
  const film = { ...odd, kind: 'media', media: 'video', src: 'data:video/webm;base64,AAAA' } as const
  const deck = deckWith([slideOf('a', [el('p', { ...odd, text }), el('film', film), el('moved', odd)])])
  const before = deck.toData()
  resizeSlides(deck, '4:3', 'fit')
  deck.updateEl('a', 'moved', { x: 300 })
  resizeSlides(deck, '16:9', 'max')
  expect(deck.element('a', 'moved')).toEqual({ ...before.slides[0].els[2], x: 400 })
  deck.updateEl('a', 'moved', { x: 101 })
  expect(deck.toData()).toEqual(before)
})

test('a narrow deck that was made wide goes back as it was, and only wider slides are made smaller', () => {
  const picture = el('picture', { x: -12.5, w: 985 }) // over both edges
  const deck = deckWith([slideOf('a', [picture, el('p', { x: 79.33, w: 800 })])], { look: { size: '4:3' } })
  const before = deck.toData()
  resizeSlides(deck, '16:9', 'max')
  resizeSlides(deck, '4:3', 'fit')
  expect(deck.toData()).toEqual(before)
  resizeSlides(deck, '16:9', 'max')
  deck.updateEl('a', 'p', { x: 1100, w: 100 })
  resizeSlides(deck, '4:3', 'fit')
  expect(deck.slide('a')!.els).toMatchObject([
    { x: 111, w: 739 },
    { x: 825, w: 75 },
  ])
})

const OWN_THEME = {
  ...{ bg: '#ffffff', title: '#000000', text: '#000000', accents: Array(6).fill('#112233') },
  ...{ font: 'Arial', titleFont: 'Arial' },
}

test('what a file brought to stand behind its slides is fitted with them, and bands still reach the edges', () => {
  const art = [
    el('foot', { x: 0, y: 660, w: 1280, h: 60 }),
    el('side', { x: 0, y: 0, w: 20, h: 660 }),
    el('logo', { x: 1100, y: 20, w: 100, h: 40 }),
    el('edge', { x: 1260, y: 0, w: 20, h: 660 }),
    el('strip', { x: 0, y: 0, w: 1280, h: 24 }),
    el('line', { x: 0, y: 24, w: 1280, h: 4 }),
    el('head', { x: 0, y: 0, w: 1280, h: 100 }),
  ]
  const design = { masters: [{ id: 'm', els: art }], layouts: [{ id: 'l', master: 'm', els: [], boxes: [] }] }
  const look = { own: OWN_THEME }
  const number = el('n', { field: 'slidenum', x: 1100, y: 670, w: 100, h: 40 })
  const deck = deckWith([slideOf('a', [number], { fileLayout: 'l' })], { look, design })
  const behind = () => deck.backings.get('l')?.els
  resizeSlides(deck, '4:3', 'fit')
  expect(behind()).toMatchObject([
    { x: 0, y: 675, w: 960, h: 45 },
    { x: 0, y: 0, w: 15, h: 675 },
    { x: 825, y: 105, w: 75, h: 30 },
    { x: 945, y: 0, w: 15, h: 675 },
    { x: 0, y: 0, w: 960, h: 18 },
    { x: 0, y: 18, w: 960, h: 3 },
    { x: 0, y: 0, w: 960, h: 165 }, // the title is on it
  ])
  expect(deck.element('a', 'n')).toMatchObject({ x: 825, y: 683, h: 30 }) // on the band
  resizeSlides(deck, '16:9', 'max')
  expect(behind()).toEqual(art)
  expect(deck.element('a', 'n')).toMatchObject({ x: 1100, y: 670, h: 40 })
  resizeSlides(deck, '4:3', 'max')
  expect(behind()).toMatchObject([
    ...[{ x: 0, w: 960 }, { x: 0, w: 20 }, { x: 940 }, { x: 940, w: 20 }],
    ...[{ h: 24 }, { y: 24, h: 4 }, { h: 100 }],
  ])
})

test('a corner of the design stays in its corner, and a panel at the side ends where the words begin', () => {
  const art = [
    el('corner', { x: 0, y: 500, w: 270, h: 220 }),
    el('disc', { x: 1180, y: -100, w: 200, h: 200 }), // over two edges
    el('panel', { x: 0, y: 0, w: 540, h: 720 }),
    el('border', { x: 540, y: 0, w: 8, h: 720 }),
  ]
  const design = { masters: [{ id: 'm', els: art }], layouts: [{ id: 'l', master: 'm', els: [], boxes: [] }] }
  const slides = [slideOf('a', [], { fileLayout: 'l' })]
  const behind = (size: '4:3' | '16:9', how: 'fit' | 'max') => {
    const look = { own: OWN_THEME, size: size === '4:3' ? undefined : ('4:3' as const) }
    const deck = deckWith(slides, { look, design })
    resizeSlides(deck, size, how)
    return deck.backings.get('l')?.els.map(({ x, y, w, h }) => [x, y, w, h])
  }
  expect(behind('4:3', 'fit')).toEqual([
    [0, 555, 203, 165],
    [885, -75, 150, 150],
    [0, 0, 405, 720],
    [405, 0, 6, 720],
  ])
  expect(behind('4:3', 'max')).toEqual([
    [0, 500, 270, 220],
    [860, -100, 200, 200],
    [0, 0, 380, 720],
    [380, 0, 8, 720],
  ])
  expect(behind('16:9', 'max')?.slice(2)).toEqual([
    [0, 0, 700, 720],
    [700, 0, 8, 720],
  ])
})

test('a motion path leads as far as its element was made smaller, and back', () => {
  const move = { ...newAnim('p', 'lines'), way: [0, 0, 100.25, 40] }
  const deck = deckWith([slideOf('a', [el('p')], { anims: [move] })])
  resizeSlides(deck, '4:3', 'fit')
  expect(deck.slide('a')!.anims![0].way).toEqual([0, 0, 75.1875, 30])
  resizeSlides(deck, '16:9', 'fit')
  expect(deck.slide('a')!.anims).toEqual([move])
})

test.each([
  ['Ensure Fit', {}, '4:3', 'fit', { x: 75, y: 120, w: 75 }, 1.5, { x: [480, 75], y: [120] }],
  ['Maximize', {}, '4:3', 'max', { x: -60, y: 40, w: 100 }, 2, { x: [480, -60], y: [40] }],
  ['a wider stage', { size: '4:3' }, '16:9', 'max', { x: 260, y: 40, w: 100 }, 2, { x: [800, 260], y: [40] }],
  [
    'a page made 4:3',
    { stageW: 1020 },
    '4:3',
    'fit',
    { x: 173, y: 120, w: 75 },
    1.5,
    { x: [577.5, 172.5], y: [120] },
  ],
] as const)(
  '%s moves all that is measured alike, and back',
  (_name, look, size, how, box, spacing, guides) => {
    const text = textOf([{ text: 'own', size: 20 }])
    const table = { rows: [['own', 'b']], margins: [4, 8, 4, 8], looks: [[{ text, margins: [2, 2, 2, 2] }]] }
    const at = { x: 100, y: 40 }
    const els = [
      el('p', { ...at, spacing: 2 }),
      el('t', { kind: 'table', ...at, table }),
      el('usual', { kind: 'table', ...at, table: { rows: [['c']] } }),
    ]
    const given = { x: [640, 100], y: [40] }
    const deck = deckWith([slideOf('a', els)], { look, guides: given })
    const before = deck.toData()
    resizeSlides(deck, size, how)
    expect(deck.guides).toEqual(guides)
    expect(deck.slide('a')!.els).toMatchObject([{ ...box, spacing }, box, box])
    const by = spacing / 2
    expect(deck.element('a', 't')!.table).toEqual({
      rows: [['own', 'b']],
      margins: [4 * by, 8 * by, 4 * by, 8 * by],
      looks: [[{ text: textOf([{ text: 'own', size: 20 * by }]), margins: Array(4).fill(2 * by) }]],
    })
    const usual = CELL_MARGINS.map(margin => margin * by)
    expect(deck.element('a', 'usual')!.table!.margins).toEqual(by < 1 ? usual : undefined)
    if (!('stageW' in look)) {
      resizeSlides(deck, size === '4:3' ? '16:9' : '4:3', 'fit')
      expect(deck.toData()).toEqual(before)
    }
    while (deck.undo.undoStack.length) deck.undo.undo()
    expect(deck.toData()).toEqual(before)
  },
)

test('a title that was put back into its layout on the narrow slide stays on the wide one', () => {
  const deck = deckWith([slideOf('a')])
  const id = addLayoutSlide(deck, 'titleContent')
  const [title] = deck.slide(id)!.els
  deck.updateEl(id, title.id, { text: textOf(['Tea']) })
  resizeSlides(deck, '4:3', 'fit')
  resetLayout(deck, deck.slide(id)!)
  const { y, w, size } = deck.element(id, title.id)!
  resizeSlides(deck, '16:9', 'max')
  expect(deck.element(id, title.id)).toMatchObject({ x: 220, y, w, size })
})

test('Reset gives the lines of an opened file the bullets and the room that its layout has for them', () => {
  const box = el('b', {
    ph: 'body',
    x: 80,
    y: 170,
    w: 1120,
    h: 500,
    size: 24,
    levels: [{ bullet: '■', room: '9 0 90 90' }],
  })
  const design = {
    masters: [{ id: 'm', els: [] }],
    layouts: [{ id: 'l', master: 'm', layout: 'titleContent', els: [], boxes: [box] }],
  }
  const text = textOf(['Tea'], true)
  const line = text.content![0].content![0].content![0]
  line.attrs = { bullet: '✓', room: '12 0 120 120', dir: 'ltr' }
  const colors = { bg: '#ffffff', title: '#000000', text: '#000000', accents: Array(6).fill('#112233') }
  const own = { ...colors, font: 'Arial', titleFont: 'Arial' }
  const words = el('w', { ph: 'body', x: 80, y: 170, w: 1120, h: 500, size: 18, text })
  const deck = deckWith([slideOf('a', [words], { layout: 'titleContent', fileLayout: 'l' })], {
    design,
    look: { own },
  })
  resetLayout(deck, deck.slide('a')!)
  const [{ text: now, ...found }] = deck.slide('a')!.els
  expect(found).toMatchObject({ size: 24, levels: box.levels })
  expect(now!.content![0].content![0].content![0].attrs).toEqual({ dir: 'ltr' })
})

test('new slides of an opened deck have the bullets of its layout in the colours that the deck has now', () => {
  const accents = ['#111111', '#222222', '#333333', '#444444', '#555555', '#666666']
  const box = el('b', { ph: 'body', levels: [{ bullet: `■${accents[1]}` }] })
  const design = {
    masters: [{ id: 'm', els: [] }],
    layouts: [{ id: 'l', master: 'm', layout: 'titleContent', els: [], boxes: [box] }],
  }
  const own = { bg: '#ffffff', title: '#000000', text: '#000000', font: 'Arial', titleFont: 'Arial', accents }
  const deck = deckWith([slideOf('a', [], { fileLayout: 'l' })], {
    design,
    look: { own, colors: 'blueGreen' },
  })
  const id = addLayoutSlide(deck, 'titleContent')
  const [{ levels }] = deck.slide(id)!.els
  expect(levels).toEqual([{ bullet: `■${deck.drawnTheme.accent2}` }])
})

test('a caption begins a list where the layout of its file has a bullet for it', () => {
  const box = (id: string, levels: SlideElement['levels']) => el(id, { ph: 'body', levels })
  const design = {
    masters: [{ id: 'm', els: [] }],
    layouts: [
      {
        ...{ id: 'l', master: 'm', layout: 'pictureCaption', els: [] },
        boxes: [box('b', [{ bullet: '■' }]), box('n', [{ plain: true, bullet: '■' }]), box('u', undefined)],
      },
    ],
  }
  const deck = deckWith([slideOf('a', [], { fileLayout: 'l' })], { design, look: { own: OWN_THEME } })
  const { els } = deck.slide(addLayoutSlide(deck, 'pictureCaption'))!
  expect(els.map(({ text }) => text?.content?.[0].type)).toEqual(['bulletList', undefined, undefined])
})

test('Maximize and back to the wide size leave everything where it was', () => {
  const deck = deckWith([slideOf('a', [el('p', { x: 100 })])])
  const before = deck.toData()
  resizeSlides(deck, '4:3', 'max')
  expect(deck.element('a', 'p')!.x).toBe(-60)
  resizeSlides(deck, '16:9', 'max')
  expect(deck.toData()).toEqual(before)
})

test('the number of a slide from another deck goes where this one has it, and keeps its own footer', () => {
  const field = (id: string, more: Partial<SlideElement>) => el(id, { y: 670, h: 40, ...more })
  const here = [
    field('n', { field: 'slidenum', x: 1100, color: '#ffffff' }),
    field('f', { field: 'footer', x: 60, text: textOf(['Harwell']) }),
  ]
  const deck = deckWith([slideOf('a', here), slideOf('b', here)])
  const theirs = [
    el('t', { ph: 'title', x: 7 }),
    field('n2', { field: 'slidenum', x: 500, color: '#000000' }),
    field('f2', { field: 'footer', x: 700, text: textOf(['Source: WHO']) }),
  ]
  const settled = settledFields(deck, theirs, { layout: 'blank' }, 1)
  expect(settled.map(({ x, color, text }) => [x, color, plainText(text)])).toEqual([
    [7, undefined, ''],
    [1100, '#ffffff', ''],
    [60, undefined, 'Source: WHO'],
  ])
})

test('the footer of a slide from another deck stands above the words that this design has there', () => {
  const band = [
    el('band', { kind: 'shape', shape: 'rect', y: 680, w: 1280, h: 40, fill: '#006970' }),
    el('own', { x: 60, y: 685, h: 30, text: textOf(['Cedarline']) }),
  ]
  const design = {
    masters: [{ id: 'm', els: band }],
    layouts: [{ id: 'l', master: 'm', els: [], boxes: [] }],
  }
  const deck = deckWith([slideOf('a', [], { fileLayout: 'l' })], { look: { own: OWN_THEME }, design })
  const theirs = [
    el('f', { field: 'footer', x: 70, y: 680, h: 40, color: '#ffffff', text: textOf(['Source: WHO']) }),
  ]
  const [footer] = settledFields(deck, theirs, { layout: 'blank', fileLayout: 'l' }, 1)
  expect(footer).toMatchObject({ x: 70, y: 645, color: undefined })
  expect(settledFields(deck, theirs, { layout: 'blank' }, 1)).toEqual(theirs)
})

test('a footer for all slides replaces the old one, spares title slides and comes with new slides, whatever one of them has', () => {
  const deck = deckWith([slideOf('a', [], { layout: 'title' }), slideOf('b')])
  applyHeaderFooter(deck, { footer: 'old', number: true })
  applyHeaderFooter(deck, { footer: 'new', notOnTitle: true })
  addLayoutSlide(deck, 'blank')
  applyHeaderFooter(deck, { footer: '  ', date: 'fixed', dateText: 'today' }, 'b')
  addLayoutSlide(deck, 'blank')
  expect(deck.all().map(({ els }) => els.map(({ text }) => plainText(text)))).toEqual([
    [],
    ['today'],
    ['new'],
    ['new'],
  ])
  const settingsOn = (id: string) => headerFooterOf(deck, deck.slide(id))
  expect(settingsOn('a')).toEqual({ footer: 'new', notOnTitle: true, all: true })
  expect(settingsOn('b')).toEqual({ date: 'fixed', dateText: 'today', notOnTitle: true })
  applyHeaderFooter(deck, {}, 'b')
  expect(settingsOn('b')).toEqual({ notOnTitle: true }) // a date that is added next brings no footer back
})

test('a date comes above the footer that an opened deck has in its place', () => {
  const footer = el('f', { field: 'footer', x: 60, y: 674, w: 700, h: 40, text: textOf(['Offer']) })
  const deck = deckWith([slideOf('a', [footer])])
  applyHeaderFooter(deck, { footer: 'Offer', date: 'auto' })
  expect(deck.slide('a')!.els).toMatchObject([{ y: 674 }, { field: 'date', x: 60, y: 634, h: 40 }])
})

test.each([0, 400, 560])(
  'words from %i px down to the edge do not move a date off it, and it comes once',
  y => {
    const side = el('side', { x: 40, y, w: 60, h: 720 - y, text: textOf(['Cedarline']) })
    const design = {
      masters: [{ id: 'm', els: [side] }],
      layouts: [{ id: 'l', master: 'm', els: [], boxes: [] }],
    }
    const deck = deckWith([slideOf('a', [], { fileLayout: 'l' })], { look: { own: OWN_THEME }, design })
    for (let i = 0; i < 2; i++) applyHeaderFooter(deck, { date: 'auto' })
    expect(deck.slide('a')!.els).toMatchObject([{ field: 'date', y: 664 }])
    applyHeaderFooter(deck, {})
    expect(deck.slide('a')!.els).toEqual([])
  },
)

test('what the master shows, slides do not have a second time, and the other way round', () => {
  const field = (id: string, more: Partial<SlideElement>) => el(id, { y: 670, h: 40, ...more })
  const own = (words: string) => [
    field('n', { field: 'slidenum', x: 1100 }),
    field('f', { field: 'footer', x: 60, text: textOf([words]) }),
  ]
  const deck = deckWith([
    slideOf('a', own('2025')),
    slideOf('b', own('2025')),
    slideOf('c', own('Source: WHO')),
  ])
  const shown = ({ els }: SlideData) => els.map(({ field, x, y, text }) => [field, x, y, plainText(text)])
  const before = deck.toData()
  for (const kind of ['slidenum', 'footer'] as const) {
    deck.transact(() => {
      deck.ensureMaster()
      deck.addEl(MASTER_ID, fieldForMaster(deck, kind))
    })
  }
  const onMaster = [
    ['slidenum', 1100, 670, ''],
    ['footer', 60, 670, '2025'],
  ]
  expect(shown(deck.master()!)).toEqual(onMaster)
  expect(deck.all().map(shown)).toEqual([[], [], [['footer', 60, 630, 'Source: WHO']]])
  expect(deck.slide(addLayoutSlide(deck, 'blank'))!.els).toEqual([])
  expect(headerFooterOf(deck, deck.slide('a'))).toEqual({ footer: '2025', number: true })

  applyHeaderFooter(deck, { footer: '2026', number: true, notOnTitle: true })
  expect(deck.master()!.els).toEqual([])
  expect(shown(deck.slide('a')!)).toEqual([onMaster[0], ['footer', 60, 670, '2026']])
  while (deck.undo.undoStack.length) deck.undo.undo()
  expect(deck.toData()).toEqual(before)
})

test('the slides before the first section get one too', () => {
  const deck = deckWith([slideOf('a'), slideOf('b'), slideOf('c')])
  startSection(deck, 'c', ' ')
  expect(deck.all().map(({ section }) => section)).toEqual(['المقطع الافتراضي', undefined, 'مقطع بدون عنوان'])
})

test.each<[string, (deck: Deck) => void, string]>([
  ['moved', deck => moveSlide(deck, 'a', 3), 'b:A c d:B a'],
  ['moved within its section', deck => moveSlide(deck, 'a', 1), 'b:A a c d:B'],
  ['followed by another that goes to its place', deck => moveSlide(deck, 'c', 0), 'c:A a b d:B'],
  ['deleted', deck => removeSlide(deck, 'a'), 'b:A c d:B'],
  ['moved with nothing else in the section', deck => moveSlide(deck, 'd', 0), 'd:B a:A b c'],
  ['moved alone among those of another', deck => moveSlide(deck, 'd', 1), 'a:A d:B b:A c'],
  [
    'moved there and back',
    deck =>
      deck.transact(() => {
        for (const to of [1, 2, 3]) moveSlide(deck, 'd', to)
      }),
    'a:A b c d:B',
  ],
])('a section stays where its first slide is %s', (_name, change, expected) => {
  const deck = deckWith([slideOf('a', [], { section: 'A' }), slideOf('b'), slideOf('c')])
  deck.addSlide(slideOf('d', [], { section: 'B' }))
  const before = deck.toData()
  change(deck)
  const slides = deck.all().map(({ id, section }) => (section ? `${id}:${section}` : id))
  expect(slides.join(' ')).toBe(expected)
  deck.undo.undo()
  expect(deck.toData()).toEqual(before)
})

test('a slide that is put above the name of a section is the last one of the section before', () => {
  const deck = deckWith([
    ...[slideOf('a', [], { section: 'A' }), slideOf('b', [], { section: 'B' })],
    ...[slideOf('c'), slideOf('d')],
  ])
  const after = (id: string, to: number) => {
    moveSlide(deck, id, to, true)
    return deck
      .all()
      .map(({ id, section }) => (section ? `${id}:${section}` : id))
      .join(' ')
  }
  expect([after('b', 1), after('d', 2)]).toEqual(['a:A b c:B d', 'a:A b d c:B'])
})

test('slides without a section stay out of one that is dragged among them, or before them, and back', () => {
  const deck = deckWith([slideOf('a'), slideOf('b'), slideOf('c', [], { section: 'B' })])
  const after = (to: number) => {
    moveSlide(deck, 'c', to)
    const slides = deck.all().map(({ id, section }) => (section ? `${id}:${section}` : id))
    return slides.join(' ').replaceAll('المقطع الافتراضي', 'Default')
  }
  expect([after(0), after(2)]).toEqual(['c:B a:Default b', 'a:Default b c:B'])
  while (deck.undo.undoStack.length) deck.undo.undo()
  expect([after(1), after(2)]).toEqual(['a:Default c:B b:Default', 'a:Default b c:B'])
})

test('slides of another width stand in the middle of this one, and never beyond it', () => {
  const box = { ...el('box'), x: 0, y: 0, w: 960, h: 720 }
  expect(restaged([box], 960, 1280)).toEqual([{ ...box, x: 160 }])
  expect(restaged([{ ...box, w: 1280 }], 1280, 960)[0]).toMatchObject({ x: 0, y: 90, w: 960, h: 540 })
  expect(restaged([box], 960, 960)).toEqual([box])
})

test('a new slide of an opened deck has the footer and number of its other slides, but no date from their middle', () => {
  const number = el('n', { field: 'slidenum', y: 660, color: '#ffffff' })
  const date = el('d', { field: 'date', y: 320 })
  const footer = el('f', { field: 'footer', y: 660, text: textOf(['2026']) })
  const deck = deckWith([
    slideOf('a', [], { layout: 'title' }),
    slideOf('b', [number, date], { layout: 'titleOnly' }),
  ])
  const fieldsOf = (id: string) => deck.slide(id)!.els.filter(({ field }) => field)
  expect(fieldsOf(addLayoutSlide(deck, 'twoContent', 1))).toMatchObject([
    { field: 'slidenum', y: 660, color: '#ffffff' },
  ])
  expect(fieldsOf(addLayoutSlide(deck, 'title'))).toEqual([])
  deck.addEl('a', footer)
  deck.setSlide('a', { fileLayout: 'cover' })
  deck.remove([deck.ids().at(-1)!])
  expect(fieldsOf(addLayoutSlide(deck, 'title'))).toMatchObject([{ field: 'footer' }])
})

test('numbers for an opened deck leave its footers, and stand where its design has room for them', () => {
  const footer = el('f', { field: 'footer', y: 660, color: '#ffffff', text: textOf(['2026']) })
  const number = el('n', { field: 'slidenum', x: 7, y: 660, color: '#ffffff' })
  const deck = deckWith([
    slideOf('a', [], { layout: 'title' }),
    slideOf('b', [footer, number], { layout: 'titleOnly' }),
    slideOf('c', [footer], { layout: 'titleOnly' }),
    slideOf('d', [footer], { layout: 'titleOnly' }),
  ])
  const settings = headerFooterOf(deck, deck.slide('a'))
  expect(settings).toEqual({ footer: '2026', notOnTitle: true })
  applyHeaderFooter(deck, { footer: 'Source: WHO' }, 'b')
  const added = addLayoutSlide(deck, 'titleOnly')
  expect(deck.slide(added)!.els.filter(({ field }) => field)).toMatchObject([{ text: textOf(['2026']) }])
  deck.undo.undo()
  deck.undo.undo()
  applyHeaderFooter(deck, { ...settings, footer: '2027', number: true })
  const shown = [
    { ...footer, text: textOf(['2027']) },
    { field: 'slidenum', x: 7, color: '#ffffff' },
  ]
  expect(deck.all().map(({ els }) => els)).toMatchObject([[], shown, shown, shown])
  expect(deck.slide(addLayoutSlide(deck, 'blank'))!.els).toMatchObject([{ color: '#ffffff' }, { x: 7 }])
})

test('a date for an opened deck stands in line with its footers, and looks like them', () => {
  const words = textOf([{ text: '2026', bold: true }])
  const footer = el('f', {
    field: 'footer',
    x: 400,
    y: 678,
    h: 41,
    size: 14.4,
    color: '#ffffff',
    text: words,
  })
  const deck = deckWith([slideOf('a', [{ ...footer, valign: 'top' }]), slideOf('b')])
  applyHeaderFooter(deck, { footer: '2026', date: 'fixed', dateText: '2 May' })
  for (const { els } of deck.all()) {
    const date = els.find(({ field }) => field === 'date')!
    expect(date).toMatchObject({ x: 60, y: 678, h: 41, size: 14.4, color: '#ffffff', valign: 'top' })
    expect(date.text).toEqual(textOf([{ text: '2 May', bold: true }]))
  }
})

test('words in the colours of an opened deck take those of another theme where they can be read, on its master too', () => {
  const tea = (color: string) => {
    const run = { type: 'text', text: 'Tea', marks: [{ type: 'textStyle', attrs: { color } }] }
    return { type: 'doc', content: [{ type: 'paragraph', content: [run] }] }
  }
  const ink = tea(OWN_THEME.text)
  const words = (id: string) => el(id, { y: 300, text: ink })
  const design = { masters: [{ id: 'm', els: [] }], layouts: [{ id: 'l', master: 'm', els: [], boxes: [] }] }
  const slides = [undefined, '#fff4d6'].map((bg, i) =>
    slideOf(`s${i}`, [words(`w${i}`)], { bg, fileLayout: 'l' }),
  )
  const deck = deckWith(slides, { design, look: { own: OWN_THEME }, master: [words('footer')] })
  changeTheme(deck, () => {
    deck.setTheme('night')
    deck.setLook({ own: undefined })
  })
  const inNight = tea(deck.drawnTheme.text)
  expect([...deck.all(), deck.master()!].map(({ els }) => els[0].text)).toEqual([inNight, ink, inNight])
})

test('footers are seen on the slides of a darker master, whose ground may run from one colour to another', () => {
  const ink = '#22302b'
  const footer = el('f', { field: 'footer', y: 660, color: ink, text: textOf(['2026']) })
  const layouts = ['light', 'dark'].map(id => ({ id, master: id, layout: 'section', els: [], boxes: [] }))
  const design = {
    masters: [
      { id: 'light', els: [] },
      { id: 'dark', bg: '#102820', backdrop: 'data:image/svg+xml;base64,AAAA', els: [] },
    ],
    layouts,
  }
  const slides = ['light', 'dark'].map(id =>
    slideOf(id, id === 'light' ? [footer] : [], { layout: 'section', fileLayout: id }),
  )
  const deck = deckWith(slides, { design, look: { own: OWN_THEME } })
  const colorOn = (id: string) => deck.slide(id)!.els.find(({ field }) => field)?.color
  applyHeaderFooter(deck, { footer: '2027' })
  expect(['light', 'dark', addLayoutSlide(deck, 'section')].map(colorOn)).toEqual([ink, '#ffffff', '#ffffff'])
})

test('a date beside the number of an opened deck, white on its badge, has a colour that is seen on the slide', () => {
  const number = el('n', {
    field: 'slidenum',
    x: 1180,
    y: 8,
    h: 60,
    size: 40,
    fill: '#c00000',
    color: '#ffffff',
  })
  const deck = deckWith([slideOf('a', [number])])
  applyHeaderFooter(deck, { number: true, date: 'fixed', dateText: '2 May' })
  const date = deck.slide('a')!.els.find(({ field }) => field === 'date')!
  expect(date).toMatchObject({ y: 664, size: 12 })
  expect(date.color).not.toBe('#ffffff')
})

test('a new slide has the footer that most others have, not the source under one of them', () => {
  const footer = (words: string) => [el('f', { field: 'footer', y: 660, text: textOf([words]) })]
  const slides = ['2026', '2026', 'Source: WHO', ''].map((words, i) =>
    slideOf(`s${i}`, words ? footer(words) : [], { layout: 'titleOnly' }),
  )
  const deck = deckWith(slides)
  const { els } = deck.slide(addLayoutSlide(deck, 'titleOnly', 3))!
  expect(els.filter(({ field }) => field).map(({ text }) => plainText(text))).toEqual(['2026'])
})

test.each<[string, (deck: Deck) => unknown, (deck: Deck) => unknown, RegExp]>([
  [
    'put at its head',
    deck => moveSlide(deck, 'd', 2),
    deck => moveSlide(deck, 'e', 2),
    /^a:A b (d:S e|e:S d) c$/,
  ],
  [
    'put there, and its first one deleted',
    deck => moveSlide(deck, 'e', 2),
    deck => removeSlide(deck, 'c'),
    /^a:A b e:S d$/,
  ],
])('a section stands once when two people work on it at once: slides %s', (_what, one, other, expected) => {
  const sections = (deck: Deck) => deck.all().map(({ id, section }) => (section ? `${id}:${section}` : id))
  const deck = deckWith([
    ...[slideOf('a', [], { section: 'A' }), slideOf('b')],
    ...[slideOf('c', [], { section: 'S' }), slideOf('d'), slideOf('e')],
  ])
  const there = secondDevice(deck)
  one(deck)
  other(there)
  exchange(deck, there)
  expect(sections(deck).join(' ')).toMatch(expected)
  expect(sections(there)).toEqual(sections(deck))
  const start = deck.all().find(({ section }) => section === 'S')!
  moveSlide(deck, 'd', 0)
  expect(deck.all().flatMap(({ section }) => section ?? [])).toEqual(['A', 'S'])
  deck.undo.undo()
  startSection(deck, deck.all().at(-1)!.id, 'T')
  expect(deck.all().flatMap(({ section }) => section ?? [])).toEqual(['A', 'S', 'T'])
  removeSection(deck, start.id)
  expect(deck.all().flatMap(({ section }) => section ?? [])).toEqual(['A', 'T'])
  deck.undo.undo()
  deck.undo.undo()
  deck.undo.undo()
  there.undo.undo()
  exchange(deck, there)
  expect(sections(deck).join(' ')).toBe('a:A b c:S d e')
})

test.each([
  ['of its own, slides of other kinds are like the others', 'cover', 'text-content', 'text-titleOnly'],
  ['that others have too, all are of that', 'text', 'text-titleContent', 'text-titleOnly'],
])('beside a cover with a master %s', (_name, master, added, laid) => {
  const kinds = ['title', 'titleContent', 'titleOnly']
  const boxes = [el('t', { ph: 'title' })]
  const layoutsOf = (master: string) =>
    kinds.map(layout => ({ id: `${master}-${layout}`, master, layout, els: [], boxes }))
  const own = { id: 'text-content', master: 'text', layout: 'titleContent', els: [], boxes }
  const masters = ['cover', 'text'].map(id => ({ id, els: [] }))
  const slides = [
    { ...slideOf('a'), layout: 'title', fileLayout: `${master}-title` },
    { ...slideOf('b'), layout: 'titleContent', fileLayout: 'text-content' },
    { ...slideOf('thanks'), layout: 'title', fileLayout: `${master}-title` },
  ]
  const layouts = [...layoutsOf('cover'), ...layoutsOf('text'), own]
  const deck = deckWith(slides, { design: { masters, layouts } })
  const sample = newSlideSample(deck, 'titleContent', 1)
  expect(sample).toMatchObject({ fileLayout: added, els: [{ ph: 'title' }] })
  expect(deck.slide(addLayoutSlide(deck, 'titleContent', 1))!.fileLayout).toBe(added)
  expect(newSlideSample(deck, 'title', 1).fileLayout).toBe(`${master}-title`)
  expect(layoutSample(deck, 'titleOnly', deck.slide('a')!).fileLayout).toBe(laid)
  applyLayout(deck, 'a', 'titleOnly')
  expect(deck.slide('a')!.fileLayout).toBe(laid)
})

test('layouts are shown in a deck without slides too', () => {
  const deck = deckWith([])
  expect(layoutSample(deck, 'titleOnly').els).toHaveLength(1)
  expect(newSlideSample(deck, 'titleOnly', 0).els).toHaveLength(1)
})
