/*
 * Checks how designs place a slide's elements, and how words keep or lose their colours when the
 * ground under them changes. `suggestions` is asked for layouts of a slide that stands alone,
 * while `applyDesign` and `restyle` write into a deck from which the outcome is read back. Further
 * down, the colour functions get grounds made by hand, and `besideCaption` and `fillingOf` get
 * exact boxes whose results can be worked out on paper. Elements shared by the tests are spread
 * into new ones where a test needs a variant.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { groundOf, isDark, type SlideElement, THEMES, textOf, themeOf, WHITE } from '../model'
import { deckWith, el, slideOf } from '../testing/decks'
import {
  applyDesign,
  asGround,
  besideCaption,
  type DesignId,
  fillingOf,
  inked,
  onGround,
  restyle,
  suggestions,
} from '.'

const TITLE = el('title', { ph: 'title', text: textOf(['Sales']) })
const BODY = el('body', { ph: 'body', text: textOf(['Up']) })
/**
 * The source is a million characters long, so that a design which wrote it again would break the
 * size limit on the update further down. The rotation is there to be dropped, and the sides of 2
 * to 1 make fitted sizes easy to check.
 */
const PICTURE = el('picture', { kind: 'image', w: 200, h: 100, rot: 20, src: `data:,${'p'.repeat(1e6)}` })
/**
 * Needs two dark themes in the list: one test goes from the first to the second.
 */
const [DARK, OTHER_DARK] = THEMES.filter(({ bg }) => isDark(bg))

const designsOf = (els: SlideElement[]) =>
  suggestions(slideOf('a', els), { theme: themeOf('plain'), stageW: 1280, rtl: false })

// One text box gives five of the six designs, as `picture` returns null where there is no picture.
test.each([
  ['a shape alone', [el('shape', { kind: 'shape' })], 0],
  ['an empty text box', [el('box')], 5],
  ['a picture alone', [PICTURE], 6],
])('the number of designs for %s', (_name, els, count) => {
  expect(designsOf(els)).toHaveLength(count)
})

// The expected ids stand in the order of the keys of `DESIGNS`, so moving a design there changes
// these lists too.
test.each([
  ['short lines beside the picture', 'Up', ['band', 'side', 'center', 'contrast', 'picture', 'frame']],
  [
    'lines that reach it',
    'So many words in a line that they run across the slide to its other side '.repeat(6),
    ['side', 'picture'],
  ],
  ['lines that stand under it', 'Up\n'.repeat(6), ['band', 'side', 'contrast', 'picture', 'frame']],
])('no design hides words: %s', (_name, words, expected) => {
  // Trimmed first, or the last line break of the repeated words would add an empty seventh line.
  const body = { ...BODY, text: textOf(words.trim().split('\n')) }
  expect(designsOf([TITLE, body, PICTURE]).map(({ id }) => id)).toEqual(expected)
})

test('a picture is fitted upright, fields stay on top, and many texts keep a height', () => {
  // Forty boxes share a column 460 px high, which would leave 11.5 px for each; the test expects a
  // floor of 20 instead.
  const texts = Array.from({ length: 40 }, (_, i) => el(`t${i}`))
  const [{ slide }] = designsOf([el('number', { field: 'slidenum' }), TITLE, PICTURE, ...texts])
  // The last two are the topmost: `band` lists its pictures last, and the field must still come
  // after them.
  const [picture, field] = slide.els.slice(-2)
  // The picture's column is 460 px wide and runs from 210 to 670. At 2 to 1 the picture becomes
  // 460 by 230, and its top is 210 + (460 - 230) / 2 = 325.
  expect(picture).toMatchObject({ x: 750, y: 325, w: 460, h: 230 })
  expect(picture.rot).toBeUndefined()
  expect(field).toMatchObject({ id: 'number', x: 0, y: 0 })
  expect(Math.min(...slide.els.map(({ h }) => h))).toBe(20)
})

// The title's colour comes from `inkOn(accent)`, not from the theme's background, so the two
// accents call for opposite inks.
test.each([
  ['plain', false],
  ['ocean', true],
])('the title on the accent of %s is dark: %s', (theme, dark) => {
  const deck = deckWith([slideOf('a', [TITLE])], { theme })
  applyDesign(deck, 'a', 'band', true)
  expect(isDark(deck.element('a', 'title')!.color!)).toBe(dark)
})

test('designs in a row keep the animations, send no picture, and are undone one by one', () => {
  const fade = {
    id: '1',
    el: 'picture',
    type: 'entr',
    effect: 'fade',
    start: 'click',
    dur: 1,
    delay: 0,
  } as const
  const deck = deckWith([slideOf('a', [TITLE, BODY, PICTURE], { anims: [fade], bg: '#abcdef' })])
  // Taken before the first design, so that the update measured below holds just what the designs
  // wrote.
  const start = Y.encodeStateVector(deck.ydoc)
  // The expected layouts come from the untouched elements, while the deck goes from one design to
  // the next. Equal results show that a design leaves nothing behind for the one after it, and
  // that the slide's own #abcdef is gone.
  const before = designsOf([TITLE, BODY, PICTURE]).map(({ id, slide: expected }) => {
    // Kept as it was before this design: it is what one undo must bring back.
    const slide = deck.slide('a')
    applyDesign(deck, 'a', id, false)
    const { els, anims, bg } = deck.slide('a')!
    const frames = (els: SlideElement[]) => els.map(({ x, y, w, h, rot, color }) => [x, y, w, h, rot, color])
    expect([frames(els), anims, bg]).toEqual([frames(expected.els), [fade], expected.bg])
    return slide
  })
  expect(Y.encodeStateAsUpdate(deck.ydoc, start).length).toBeLessThan(20_000)
  // Undo takes back the latest design first, so the kept slides are compared from the last to the
  // first.
  for (const slide of before.reverse()) {
    deck.undo.undo()
    expect(deck.slide('a')).toEqual(slide)
  }
})

// Each colour suits the slide's first background but not the ground that the design puts under the
// title: navy on the accent band, yellow on the pale ground of the frame.
test.each<[string, DesignId, string]>([
  ['#ffffff', 'band', '#000080'],
  ['#000080', 'frame', '#ffff00'],
])('of the colours from a slide on %s, "%s" drops what nobody could read', (bg, id, color) => {
  // Two runs with colours of their own, as the choice is made for each run and not for the whole
  // box.
  const words = textOf([
    { text: 'Up', color },
    { text: 'Down', color: '#606060' },
  ])
  const els = [TITLE, BODY].map(el => ({ ...el, text: words }))
  const deck = deckWith([slideOf('a', els, { bg })])
  applyDesign(deck, 'a', id, false)
  // Searched as a string, so that the colour is found wherever in the rich text it may be.
  const [title, body] = ['title', 'body'].map(id => JSON.stringify(deck.element('a', id)!.text))
  expect(title).not.toContain(color)
  expect(body).toContain('#606060')
})

// `center` gives words no colour, so whatever the first design gave must be gone after it. Between
// two dark themes this also covers an ink that `contrast` mixed from the background of the earlier
// theme.
test.each<[DesignId, string, string]>([
  ['band', 'plain', 'plain'],
  ['side', 'ocean', 'ocean'],
  ['contrast', 'plain', 'plain'],
  ['contrast', DARK.id, OTHER_DARK.id],
])('the colours of "%s" under %s go with it under %s; chosen ones stay', (first, theme, later) => {
  const deck = deckWith([slideOf('a', [TITLE, BODY, el('own')])], { theme })
  applyDesign(deck, 'a', first, true)
  // Light on a dark theme and dark on a light one: a colour that could not be read would be
  // dropped for that reason, and the test would say nothing about chosen ones.
  const chosen = isDark(themeOf(later).bg) ? '#fedcba' : '#123456'
  // Set after the first design, so that it differs from the colour which that design gave.
  deck.updateEl('a', 'own', { color: chosen })
  deck.setTheme(later)
  applyDesign(deck, 'a', 'center', true)
  const colors = ['title', 'body', 'own'].map(id => deck.element('a', id)!.color)
  expect(colors).toEqual([undefined, undefined, chosen])
})

test('a title that a design takes off the band of its file can be read beside it', () => {
  // The band ends at y 100 and the title stands on it from 10 to 90. `center` moves the title's
  // column to 130, onto the white of the layout.
  const band = el('band', { kind: 'shape', shape: 'rect', x: 0, y: 0, w: 1280, h: 100, fill: '#0b6e8c' })
  const backings = new Map([['layout', { bg: WHITE, els: [band] }]])
  const slide = { ...slideOf('a', [{ ...TITLE, y: 10, h: 80 }, BODY]), fileLayout: 'layout' }
  const theme = { ...themeOf('plain'), title: WHITE }
  const designs = suggestions(slide, { theme, backings, stageW: 1280, rtl: false })
  const { els } = designs.find(({ id }) => id === 'center')!.slide
  // Without a colour of its own the title has the theme's white, so the fallback makes a missing
  // colour fail here.
  expect(isDark(els.find(({ id }) => id === 'title')?.color ?? theme.title)).toBe(true)
})

test('another theme leaves no words that cannot be read, and all others their colours', () => {
  // The font size keeps the mark alive when its colour is taken out; a mark with nothing else in
  // it would be removed, and there would be no `attrs` to read below.
  const words = (color: string) =>
    textOf(['Sales']).content![0].content!.map(text => ({
      ...text,
      marks: [{ type: 'textStyle', attrs: { color, fontSize: '20pt' } }],
    }))
  const box = (id: string, color: string, more = {}) =>
    el(id, { color, text: { type: 'doc', content: [{ type: 'paragraph', content: words(color) }] }, ...more })
  const slide = slideOf('a', [
    box('dark', '#404040'),
    box('bright', '#ff8800', { y: 200 }),
    el('card', { kind: 'shape', shape: 'rect', fill: '#ffffff', y: 400, h: 200 }),
    box('on the card', '#404040', { y: 400, h: 200 }),
  ])
  // The second slide has its own white background, so the ground under its words is the same
  // before and after the theme changes.
  const deck = deckWith([slide, { ...slideOf('b', [box('own', '#404040')]), bg: '#ffffff' }])
  restyle(deck, () => deck.setTheme(DARK.id))
  const colors = deck
    .all()
    .flatMap(({ els }) =>
      els
        .filter(({ text }) => text)
        .map(({ id, color, text }) => [id, color, text!.content![0].content![0].marks![0].attrs!.color]),
    )
  expect(colors).toEqual([
    ['dark', undefined, undefined],
    ['bright', '#ff8800', '#ff8800'],
    ['on the card', '#404040', '#404040'],
    ['own', '#404040', '#404040'],
  ])
})

// In the last case the theme stays the same, so `onFill` finds the same fill before and after and
// leaves the white alone.
test.each([
  ['white words of a file', 'plain', 'ocean', WHITE, undefined],
  ['dark words of a file', 'ocean', 'plain', '#2b2f36', undefined],
  ['words in a colour of their own', 'ocean', 'ocean', WHITE, WHITE],
])(
  '%s on a shape that follows the theme from %s to %s can be read there',
  (_name, from, to, color, expected) => {
    const words = textOf([{ text: 'Answer', color }])
    // Without a fill the shape is painted in the theme's accent; its twin with a grey fill shows
    // that words on a fixed colour are left as they are.
    const shape = el('shape', { kind: 'shape', shape: 'rect', text: words })
    const deck = deckWith([slideOf('a', [shape, { ...shape, id: 'painted', fill: '#808080' }])], {
      theme: from,
    })
    restyle(deck, () => deck.setTheme(to))
    const colors = deck
      .slide('a')!
      .els.map(({ text }) => text!.content![0].content![0].marks?.[0]?.attrs?.color)
    expect(colors).toEqual([expected, color])
  },
)

test('where the ground runs from one colour to another, words can be read at both ends', () => {
  // `onGround` runs `legible` for the near colour and then for the far one, so being swallowed at
  // either end is enough to lose the grey.
  const deck = deckWith([slideOf('a', [el('date', { color: '#898989', text: textOf(['May']) })])])
  restyle(deck, () => deck.setTheme('ocean'))
  expect(deck.element('a', 'date')!.color).toBeUndefined()
})

test('a word that another theme swallows takes its colour, not the one that the others have from their box', () => {
  // The first run names a dark colour, the second has the red of its box. When the dark one goes,
  // the box must lose its red too, or the first run would turn red; so the red is written into the
  // second run.
  const text = textOf([{ text: 'Sales', color: '#102040' }, 'more'])
  // Sign, colour and size in one string: just the colour may go, which leaves "– 45%".
  for (const line of text.content!) line.attrs = { bullet: '–#000000 45%' }
  const grid = { rows: [['a']], bare: true, line: '#202020', looks: [[{ color: '#202020' }]] }
  // The empty corner has no fill, yet the table counts as painted because its other cell has one.
  // So the line colour stays, as does the look of the filled cell.
  const painted = { ...grid, rows: [['', 'a']], looks: [[{}, { color: '#202020', fill: '#eeeeee' }]] }
  const tables = [grid, painted].map((table, i) => el(`t${i}`, { kind: 'table', table }))
  const deck = deckWith([slideOf('a', [el('a', { color: '#ff4040', text }), ...tables])])
  restyle(deck, () => deck.setTheme(DARK.id))
  const [box, { table }, other] = deck.slide('a')!.els
  const [first, second] = box.text!.content!.map(({ content }) => content![0].marks?.[0].attrs?.color)
  expect([box.color, first, second]).toEqual([undefined, undefined, '#ff4040'])
  expect(box.text!.content!.map(({ attrs }) => attrs)).toEqual([{ bullet: '– 45%' }, { bullet: '– 45%' }])
  expect(table).toEqual({ rows: [['a']], bare: true, looks: [[{}]] })
  expect(other.table).toEqual(painted) // its lines stand between coloured cells
})

test('words that have their colour from the theme can be read on a fill of their own under another one', () => {
  const text = textOf(['Sales'])
  // The fills serve as ids too. Light words of a dark theme fail on the first, but can be read on
  // the second and on the theme's own ground.
  const fills = ['#ffffff', '#202020', 'none']
  const deck = deckWith([
    slideOf(
      'a',
      fills.map(fill => el(fill, { fill, text })),
    ),
  ])
  const colors = () => deck.slide('a')!.els.map(({ color }) => color)
  expect(colors()).toEqual([undefined, undefined, undefined])
  restyle(deck, () => deck.setTheme(DARK.id))
  expect(colors()).toEqual([expect.any(String), undefined, undefined])
  expect(isDark(colors()[0]!)).toBe(true)
})

test('on a dark layout words without a colour are light, and boxes that hid things take its colour', () => {
  const backings = new Map([['dark', { bg: '#404040', els: [] }]])
  const slide = { fileLayout: 'dark' }
  const plain = themeOf('plain')
  expect(inked([BODY], slide, plain, backings)).toMatchObject([{ color: WHITE }])
  expect(inked([BODY], {}, plain, backings)).toEqual([BODY])
  // The band covers y 650 to 720 and the date 660 to 700, so the date turns white while the body
  // above it comes back unchanged.
  const band = el('band', { kind: 'shape', y: 650, w: 1280, h: 70, fill: '#1f4e79' })
  const date = { ...BODY, y: 660, h: 40 }
  expect(inked([BODY, date], slide, plain, new Map([['dark', { els: [band] }]]))).toEqual([
    BODY,
    { ...date, color: WHITE },
  ])
  const [on, off] = ['#000000', WHITE].map(color => ({ color, areas: [] }))
  // The first six digits are the old ground's black and the last two its opacity. `asGround`
  // changes the digits and keeps the `cc`; the white words would vanish on white, so they lose
  // their colour. A fill that is not the ground's keeps both.
  const box = { ...BODY, fill: '#000000cc', color: WHITE }
  expect(asGround([box], off, on)).toMatchObject([{ fill: '#ffffffcc', color: undefined }])
  expect(asGround([{ ...box, fill: '#112233' }], off, on)).toMatchObject([{ fill: '#112233', color: WHITE }])
})

test.each<[string, Partial<SlideElement>]>([
  ['a band', { fill: '#c00000' }],
  ['a picture', { kind: 'image', src: 'data:,' }],
])('white words on %s of the master can be read where it is not', (_name, look) => {
  // White on this red has a contrast of about 6.5, so `legible` asks for half of that, 3.2, on the
  // new ground. Where a picture lay under the words it asks for 2.
  const band = el('band', { kind: 'shape', shape: 'rect', y: 600, w: 1280, h: 120, ...look })
  const footer = el('footer', { field: 'footer', y: 640, color: WHITE, text: textOf(['2026']) })
  // The second box lies off the band, so its ground is the same with and without it, and its white
  // stays although it is faint.
  const slide = slideOf('a', [footer, el('faint', { color: WHITE })])
  const theme = themeOf('plain')
  const [on, off] = [[band], []].map(master => groundOf(slide, theme, new Map(), master))
  expect(onGround(slide.els, off, on).map(({ color }) => color)).toEqual([undefined, WHITE])
  expect(onGround(slide.els, on, on)).toEqual(slide.els)
})

/**
 * In the middle of a stage of 1280 by 720: (1280 - 600) / 2 = 340 and (720 - 400) / 2 = 160.
 */
const INSERTED = { kind: 'image', x: 340, y: 160, w: 600, h: 400 } as const
const WRITTEN = { ...BODY, x: 80, y: 170, w: 545, h: 500, text: textOf(['What we sold in spring']) }
const EMPTY = el('empty', { ph: 'body', x: 655, y: 170, w: 545, h: 500 })
const WIDE = { ...EMPTY, x: 80, w: 1120 }

// In the first case the words are 89 px from the right edge, so the room runs from 89 to 829 - 24
// = 805. The picture is centred in these 716 px: 89 + (716 - 600) / 2 = 147. In the last case the
// room is 73 to 480 high, and 76.5 is rounded to 77.
test.each([
  [
    'at the left of it, as in many files',
    [829, 48, 362, 88],
    [829, 136, 362, 504],
    { x: 147, y: 160, w: 600 },
  ],
  [
    'at the right of it, as in new decks',
    [80, 60, 430, 140],
    [80, 220, 430, 440],
    { x: 567, y: 160, w: 600 },
  ],
  ['above it, as in some files', [251, 504, 768, 59], [251, 563, 768, 84], { x: 340, y: 77, w: 600 }],
])('the picture of a caption stands %s', (_name, title, caption, expected) => {
  const [heading, words] = [title, caption].map(([x, y, w, h]) => ({ x, y, w, h }))
  const slide = {
    ...slideOf('a', [
      { ...TITLE, ...heading },
      { ...EMPTY, ...words },
    ]),
    layout: 'pictureCaption',
  }
  expect(besideCaption(INSERTED, slide, 1280)).toMatchObject(expected)
  // With a picture already on the slide the caption is taken, so a further one gets no place from
  // here.
  const second = { ...slide, els: [...slide.els, PICTURE] }
  expect(besideCaption(INSERTED, second, 1280)).toBeUndefined()
})

test.each([
  ['goes into the empty box beside words that it would cover', [WRITTEN, EMPTY], { x: 655, w: 545, h: 363 }],
  ['takes the place of an empty box that it fills', [WIDE], { x: 340, w: 600, h: 400 }],
  ['goes into the empty box that is left beside another', [{ ...PICTURE, x: 80, y: 170 }, EMPTY], { x: 655 }],
  ['stays where it covers neither words nor an empty box', [{ ...EMPTY, x: 945, w: 255 }], undefined],
  ['stays where the layout has no empty box', [WRITTEN], undefined],
  [
    'stays where the only box is the line under a heading',
    [el('line', { ph: 'body', x: 120, y: 410, w: 1040, h: 90 })],
    undefined,
  ],
  [
    'goes into the contents below a low heading',
    [
      { ...EMPTY, y: 160, h: 86 },
      { ...EMPTY, x: 80, y: 160, h: 86 },
      { ...EMPTY, y: 250, h: 420 },
    ],
    { x: 655, w: 545, h: 363 },
  ],
  [
    'as wide as the slide goes into the empty box beside words',
    [WRITTEN, EMPTY],
    { x: 655, w: 545 },
    { ...INSERTED, x: 90, w: 1100 },
  ],
])('a new picture %s', (_name, els, expected, inserted = INSERTED) => {
  const filling = fillingOf(inserted, els, false)
  // The box expected to be filled is the last one in each of these lists.
  if (expected) expect(filling).toMatchObject({ box: els.at(-1), el: expected })
  else expect(filling).toBeUndefined()
})
