import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../office'
import {
  DATE_CHOICES,
  type DeckData,
  firstMarks,
  plainText,
  type RichText,
  SLIDE_LINK,
  type SlideElement,
  type SlideTable,
  type SlideTransition,
  textOf,
} from '../../model'
import { ANIM_LIST, newAnim, optionOf } from '../../motion/effects'
import { infoOf, TRANSITION_LIST } from '../../motion/transitionList'
import { el, slideOf } from '../../testing/decks'
import { unpackPptx } from './read'
import { packPptx } from './write'

const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const SOUND = 'data:audio/wav;base64,UklGRg=='

async function again(deck: Omit<DeckData, 'theme'>, rtl = true): Promise<DeckData> {
  const { bytes } = packPptx({ deck: { theme: 'plain', ...deck }, title: 'عرض', rtl })
  const read = await unpackPptx(bytes)
  expect(read.losses).toEqual([])
  return read.deck
}

const words = (id: string, fields = {}) => el(id, { text: textOf([id]), ...fields })

test('order, notes, sections, hidden slides, master, links, label and show settings come back', async () => {
  const linked = textOf(['إلى الأخيرة'])
  linked.content![0].content![0].marks = [
    { type: 'link', attrs: { href: `${SLIDE_LINK}c` } },
    { type: 'strike' },
  ]
  const show = {
    type: 'window',
    loop: true,
    noNarration: true,
    noAnimation: true,
    useTimings: false,
    penColor: '#00aa00',
  } as const
  const deck = await again({
    slides: [
      slideOf('a', [words('أولى', { text: linked })], {
        notes: 'سطر\nوآخر',
        section: 'مقدمة',
      }),
      slideOf('b', [words('ثانية', { action: { kind: 'url', url: 'https://example.org/?a=1&b=2' } })], {
        hidden: true,
        hideMaster: true,
        section: '',
      }),
      slideOf(
        'c',
        [words('ثالثة', { ph: 'title' }), el('n', { field: 'slidenum', text: textOf(['Page ‹#›']) })],
        { bg: '#102030' },
      ),
    ],
    look: { size: '4:3' },
    master: [
      el('logo', { kind: 'image', src: PICTURE }),
      el('n', { field: 'slidenum' }),
      words('اليوم', { field: 'date' }),
    ],
    customShows: [
      { id: 'x', name: 'كامل', slides: ['a', 'c'] },
      { id: 'y', name: 'معكوس', slides: ['c', 'gone', 'a'] },
    ],
    show: { ...show, custom: 'y' },
    sensitivity: { label: 'secret', mark: true },
  })
  const [a, b, c] = deck.slides
  expect(
    deck.slides.map(({ els, notes, section, hidden, hideMaster }) => [
      plainText(els[0].text),
      notes,
      section,
      hidden,
      hideMaster,
    ]),
  ).toEqual([
    ['إلى الأخيرة', 'سطر\nوآخر', 'مقدمة', undefined, undefined],
    ['ثانية', undefined, '', true, true],
    ['ثالثة', undefined, undefined, undefined, undefined],
  ])
  expect(firstMarks(a.els[0].text).slice(0, 2)).toEqual([
    { type: 'link', attrs: { href: SLIDE_LINK + c.id } },
    { type: 'strike' },
  ])
  expect(b.els[0].action).toEqual({ kind: 'url', url: 'https://example.org/?a=1&b=2' })
  expect(c).toMatchObject({ bg: '#102030', els: [{ ph: 'title' }, { field: 'slidenum' }] })
  expect(plainText(c.els[1].text)).toBe('Page ‹#›')
  expect(deck).toMatchObject({
    look: { size: '4:3' },
    master: [{ src: PICTURE }, { field: 'slidenum' }, { field: 'date', text: textOf(['اليوم']) }],
    customShows: [{ slides: [a.id, c.id] }, { name: 'معكوس', slides: [c.id, a.id] }],
    sensitivity: { label: 'secret', mark: true },
  })
  expect(deck.show).toEqual({ ...show, custom: deck.customShows![1].id })
})

test('titles, bodies, dates and footers keep their roles', async () => {
  const roles = [
    { ph: 'title' },
    { ph: 'subtitle' },
    { ph: 'body' },
    { ph: 'body' },
    { field: 'date' },
    { field: 'footer' },
  ]
  const { slides } = await again({
    slides: [
      slideOf(
        'a',
        roles.map((role, i) => words(`${i}`, role)),
      ),
    ],
  })
  expect(slides[0].els).toMatchObject(roles.map((role, i) => ({ ...role, text: textOf([`${i}`]) })))
})

test('buttons lead on from wherever they stand, and automatic dates stay automatic', async () => {
  const kinds = ['next', 'prev', 'first', 'last', 'back', 'end', 'none'] as const
  const date = (fmt?: (typeof DATE_CHOICES)[number]) =>
    el(fmt ?? 'fixed', { field: 'date', fmt, text: textOf(['3 May 2026']) })
  const { slides, master } = await again({
    slides: [
      slideOf(
        'a',
        kinds.map(kind => words(kind, { action: { kind } })),
      ),
      ...DATE_CHOICES.map(fmt => slideOf(fmt, [date(fmt)])),
      slideOf('fixed', [date()]),
    ],
    master: [date('full'), date(), words('footer', { field: 'footer' })],
  })
  expect(slides[0].els.map(({ action }) => action)).toEqual(kinds.map(kind => ({ kind })))
  const dates = (els: readonly SlideElement[] = []) =>
    els.map(({ field, fmt, text }) => fmt ?? `${field} ${plainText(text)}`)
  expect(slides.slice(1).flatMap(({ els }) => dates(els))).toEqual([...DATE_CHOICES, 'date 3 May 2026'])
  expect(dates(master)).toEqual(['full', 'date 3 May 2026', 'footer footer'])
})

test('dates on the master keep their form in a file that another program has saved since', async () => {
  const master = DATE_CHOICES.map(fmt => el(fmt, { field: 'date', fmt, text: textOf(['3 May 2026']) }))
  const deck: DeckData = { theme: 'plain', slides: [slideOf('a', [words('a')])], master }
  const archive = openArchive(packPptx({ deck, title: 'a', rtl: false }).bytes)
  const parts = archive.names.map(name => ({
    name,
    content: name === 'docProps/app.xml' ? '<Properties/>' : archive.bytes(name)!,
  }))
  const read = await unpackPptx(writeArchive(parts))
  expect(read.deck.master?.map(({ fmt }) => fmt)).toEqual(DATE_CHOICES)
})

const outlineOf = ({ type, content = [] }: RichText): unknown =>
  type === 'paragraph' ? plainText({ content }) : { [type!]: content.map(outlineOf) }

test.each([true, false])('objects keep their places and looks, written right to left: %s', async rtl => {
  const list = textOf(['أعلى', 'بعده'], true)
  list.content![0].content![0].content!.push({ ...textOf(['أسفل'], true).content![0], type: 'orderedList' })
  const table = {
    rows: [
      ['أ', 'ب\nج'],
      ['1', ''],
    ],
    banded: false,
    color: '#2e75b6',
  }
  const heights = [238_125, 714_375] // as files count
  const joined: SlideTable = {
    rows: [
      ['عنوان', ''],
      ['1', '2'],
    ],
    looks: [
      [{ cols: 2, fill: '#00aa00', align: 'center' }, {}],
      [{ color: '#c00000' }, { bold: true }],
    ],
  }
  const headless = { rows: [['أ'], ['ب']], header: false }
  const words = textOf(['أولاً', 'ثانيًا'], true)
  const marks = [{ type: 'link', attrs: { href: 'https://example.com/' } }, { type: 'underline' }]
  words.content!.push({ type: 'paragraph', content: [{ type: 'text', text: 'هنا', marks }] })
  const worded: SlideTable = { rows: [[plainText(words), 'ب']], looks: [[{ text: words }, {}]] }
  const placed: SlideTable = {
    rows: [['أ', 'ب', 'ج']],
    margins: [0, 4.5, 0, 4.5],
    looks: [[{ valign: 'middle', margins: [20, 0, 0, 0] }, {}, {}]],
  }
  const objects = [
    {
      kind: 'text',
      x: 80,
      y: 40,
      w: 500,
      h: 300,
      size: 24,
      align: 'left',
      valign: 'bottom',
      lineHeight: 1.5,
      lang: 'ar-EG',
      noProof: true,
      cols: 2,
      spacing: 3,
      textLine: '#c43e1c',
      textGlow: '#f4b740',
      textShadow: true,
    },
    {
      kind: 'shape',
      shape: 'star',
      rot: 30,
      flipH: true,
      fill: '#c43e1c33',
      line: '#112233',
      lineW: 2,
      name: 'نجمة',
      shadow: true,
      glow: '#f4b740',
    },
    { kind: 'shape', shape: 'line', x: 10, y: 20, w: 300, h: 20, rot: 45, line: '#ff0000', lineW: 3 },
    { kind: 'shape', shape: 'rect', fill: 'none', line: '#00ff00', hide: true },
    { kind: 'text', fill: '#ffee00', valign: 'top' },
    { kind: 'image', src: PICTURE, alt: 'وصف', flipV: true },
    { kind: 'table', table, w: 400, h: 120, size: 20, shadow: true, glow: '#ffc000' },
    { kind: 'table', table: joined },
    { kind: 'table', table: placed, valign: 'bottom', font: 'Georgia' },
    { kind: 'table', table: { ...worded, bare: true, line: '#c00000', header: false, banded: false } },
    { kind: 'table', table: { ...table, header: false, heights }, h: 100 },
    { kind: 'table', table: headless },
  ] as const
  const els = objects.map((fields, i) => el(`e${i}`, { ...fields, text: i ? undefined : list }))
  const [slide] = (await again({ slides: [slideOf('a', els)] }, rtl)).slides
  expect(slide.els).toMatchObject(objects)
  expect(slide.els[6].table).toEqual(table) // its cells say nothing of their own
  expect(slide.els.at(-1)!.table).toEqual(headless)
  expect(outlineOf(slide.els[0].text!)).toEqual(outlineOf(list))
})

test.each([
  ['Tahoma', undefined],
  ['Arial', undefined],
  ['Georgia', undefined],
  ['Calibri', 'office'],
  ['Segoe UI', 'segoe'],
])('words keep the font that was chosen for them: %s', async (font, fonts) => {
  const els = ['كلمة', 'Word'].map(each => words(each, { font, ph: 'title' }))
  const { slides } = await again({ slides: els.map(each => slideOf(each.id, [each])), look: { fonts } })
  const read = slides.map(({ els: [{ font, text }] }) => font ?? firstMarks(text)[0]?.attrs?.fontFamily)
  expect(read).toEqual([font, font])
})

test('a second title keeps the font of titles', async () => {
  const els = ['First', 'Second'].map(each => words(each, { ph: 'title' }))
  const [slide] = (await again({ slides: [slideOf('a', els)], look: { fonts: 'cambria' } })).slides
  expect(slide.els[1].font ?? firstMarks(slide.els[1].text)[0]?.attrs?.fontFamily).toBe('Cambria')
})

test('every transition comes back', async () => {
  const optionsOf = (kind: string) => infoOf(kind).opts?.map(({ id }) => id)
  const transitions: SlideTransition[] = [
    { kind: 'none', dur: 0, after: 5, click: false, sound: SOUND },
    ...TRANSITION_LIST.slice(1).flatMap(({ id }) =>
      (optionsOf(id) ?? [undefined]).map(opt => ({ kind: id, opt, dur: 1.25 })),
    ),
  ]
  const { slides } = await again({
    slides: transitions.map((transition, i) => slideOf(`s${i}`, [], { transition })),
  })
  const spelled = slides.map(({ transition }) => ({ opt: optionsOf(transition!.kind)?.[0], ...transition }))
  expect(spelled).toEqual(transitions)
})

test('every animation comes back, as far as a file tells them apart', async () => {
  const STARTS = ['click', 'with', 'after'] as const
  const effects = ANIM_LIST.filter(({ id, type }) => type !== 'path' || id === 'lines').flatMap(
    ({ id, opts }) => (opts ?? [undefined]).map(opt => ({ id, opt: opt?.id })),
  )
  const anims = effects.map(({ id, opt }, i) => ({
    ...newAnim(i % 2 ? 'أ' : 'ب', id, STARTS[i % 3]),
    opt,
    delay: (i % 4) / 4,
    ...(!id.endsWith('appear') && { dur: 0.75 }),
  }))
  const triggered = { ...newAnim('ب', 'fade'), trigger: 'أ' }
  const points = [0, 1].map(n => ({ ...newAnim('أ', 'fade'), points: [n, n] }))
  const before = slideOf('s', [words('أ'), words('ب')], { anims: [...anims, ...points, triggered] })
  const [after] = (await again({ slides: [before] })).slides
  const told = ({ anims, els }: typeof before) => {
    const placeOf = (id?: string) => els.findIndex(each => each.id === id)
    return anims!.map(anim => ({
      ...anim,
      id: '',
      opt: optionOf(anim),
      el: placeOf(anim.el),
      trigger: placeOf(anim.trigger),
    }))
  }
  expect(told(after)).toEqual(told(before))
})

test('a turned table comes back so, and stands upright for other programs', async () => {
  const turned = el('t', { kind: 'table', table: { rows: [['1']] }, rot: 30, flipH: true })
  const deck = { theme: 'plain', slides: [slideOf('a', [turned])] }
  const { bytes } = packPptx({ deck, title: '', rtl: false })
  expect(openArchive(bytes).text('ppt/slides/slide1.xml')).toContain('<p:xfrm><a:off')
  expect((await again(deck)).slides[0].els).toMatchObject([{ rot: 30 }])
})

test('charts, recordings, cameras and narrations come back', async () => {
  const chart = {
    kind: 'chart',
    type: 'pie',
    title: 'حصص',
    categories: ['ب', 'أ'],
    series: [{ name: 'س', values: [2.5, 1] }],
  }
  const els = [
    el('chart', { kind: 'image', src: PICTURE, drawing: JSON.stringify(chart), shadow: true }),
    el('film', { kind: 'media', media: 'video', src: 'data:video/mp4;base64,AAAA', poster: PICTURE }),
    el('song', { kind: 'media', media: 'audio', src: 'data:audio/mpeg;base64,AAAA' }),
    el('me', { kind: 'camera', src: 'data:video/webm;base64,AAAA', shape: 'ellipse' }),
    el('live', { kind: 'camera' }),
    el('zoom', { kind: 'zoom', target: 'a', name: 'أ 7' }),
  ]
  const narration = { src: 'data:audio/webm;base64,AAAA', dur: 12.5 }
  const [slide] = (await again({ slides: [slideOf('a', els, { narration })] })).slides
  expect(slide.narration).toEqual(narration)
  expect(slide.els).toHaveLength(els.length)
  expect(JSON.parse(slide.els[0].drawing!)).toEqual(chart)
  expect(slide.els[0].shadow).toBe(true)
  const told = ({ kind, media, src, poster, shape, hide, name }: SlideElement) => [
    kind,
    media,
    src,
    poster,
    shape,
    hide,
    name,
  ]
  expect(slide.els.slice(1).map(told)).toEqual(els.slice(1).map(told))
  expect(slide.els.at(-1)!.target).toBe(slide.id)
})

test('a narration starts with its slide in other programs, and is still one when these have saved the file', async () => {
  const narration = { src: 'data:audio/wav;base64,AAAA', dur: 12.5 }
  const els = [el('song', { kind: 'media', media: 'audio', src: SOUND }), words('أ')]
  const deck = { theme: 'plain', slides: [slideOf('a', els, { narration, anims: [newAnim('أ', 'fade')] })] }
  const archive = openArchive(packPptx({ deck, title: '', rtl: true }).bytes)
  const path = 'ppt/slides/slide1.xml'
  expect(archive.text(path)).toMatch(/onBegin.*playFrom.*"clickEffect".*isNarration="1"/s)
  // What only this program says of an object is the first thing that others drop.
  const saved = archive.names.map(name => {
    const isSlide = name === path
    const xml = archive.text(name)!.replace(/<p:ext uri="[^"]*"><s:slideObject[^>]*\/><\/p:ext>/g, '')
    return { name, content: isSlide ? xml : archive.bytes(name)! }
  })
  const [read] = (await unpackPptx(writeArchive(saved))).deck.slides
  expect(read.narration).toEqual(narration)
  expect(read.els.map(({ kind }) => kind)).toEqual(['media', 'text'])
  expect(read.anims).toMatchObject([{ el: read.els[1].id, effect: 'fade', start: 'click' }])
})
