// @vitest-environment happy-dom
import { getSchema } from '@tiptap/core'
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { writeArchive } from '../../office'
import {
  type DeckData,
  ELEMENT_KINDS,
  plainText,
  type RichText,
  resolveTheme,
  type SlideElement,
  textOf,
  wordsDirection,
} from '../model'
import { SlideView } from '../stage/render'
import { POINT_TEMPLATES } from '../templates'
import { deckWith, el, slideOf } from '../testing/decks'
import { textExtensions } from '../text'
import { readDodoSlide, readPresentationFile, writeDodoSlide } from '.'

const MANIFEST = { format: 'slidmere', version: 1 }
const PICTURE = 'data:image/png;base64,AAAA'

const fileOf = (deck: unknown, manifest: object = MANIFEST) =>
  writeArchive([
    { name: 'manifest.json', content: JSON.stringify(manifest) },
    { name: 'deck.json', content: JSON.stringify(deck) },
  ])

const nested: RichText = textOf([{ text: 'أعلى', bold: true, color: '#c43e1c', size: 24 }], true)
nested.content![0].content![0].content!.push(textOf(['أسفل'], true).content![0])

// biome-ignore format: every field of the record, by subject
const EVERY_FIELD: Required<SlideElement> = {
  id: 'all', kind: 'shape', x: -1.5, y: 2, w: 3, h: 4, z: 0, rot: 12.5, flipH: true, flipV: true, name: 'اسم', alt: 'وصف',
  hide: true, carried: 'a-1', from: 'b', wide: { x: 1, y: 2, w: 3, h: 4, sizes: [5] }, over: { x: 1, w: 3 },
  deco: true, shadow: true, glow: '#112233', action: { kind: 'slide', slide: 'b' }, lang: 'ar-JO', noProof: true,
  anim: { effect: 'fly', order: 1 }, text: nested, ph: 'body', size: 10.5, color: '#000000', font: "'Segoe UI', Tahoma",
  bold: true, align: 'end', valign: 'bottom', caps: true, spacing: -0.75, lineHeight: 1.5, dir: 'ltr', cols: 2, textShadow: true,
  levels: [{ scale: 0.8, color: '#112233', bullet: '■' }],
  textGlow: '#445566', textLine: '#778899', field: 'date', fmt: 'full', fill: '#c43e1c33', line: 'red', lineW: 3,
  shape: 'star', guides: { adj: 0.25 }, src: PICTURE, drawing: '{}', path: 'M 0 0 L 1 1', vw: 5, vh: 6, alpha: 0.4, pencil: true,
  table: { rows: [['أ\nب'], ['', 'ج']], header: false, banded: false, color: '#2e75b6', widths: [1, 3], looks: [[{ cols: 2, rows: 1, fill: '#ffffff', color: '#000000', bold: false, align: 'center' }]] },
  media: 'video', poster: PICTURE, online: 'https://youtu.be/abcdefghijk', target: 'b',
}

const WHOLE: Required<DeckData> = {
  theme: 'night',
  dir: 'ltr',
  slides: [
    slideOf('a', [EVERY_FIELD], {
      bg: '#ffffff',
      transition: {
        kind: 'push',
        dur: 0.5,
        opt: 'left',
        sound: 'data:audio/wav;base64,AA',
        click: false,
        after: 3,
      },
      notes: 'ملاحظات',
      hidden: true,
      section: '',
      comments: [{ id: 'c', author: 'سلمى', text: 'جيد', at: 1.8e12, done: true }],
      anims: [
        {
          id: 'n',
          el: 'all',
          type: 'exit',
          effect: 'wipe',
          opt: 'up',
          start: 'after',
          dur: 1,
          delay: 0.25,
          points: [0, 2],
          trigger: 'all',
        },
      ],
      narration: { src: 'data:audio/mp4;base64,AA', dur: 2 },
      hideMaster: true,
      backdrop: PICTURE,
      fileLayout: 'l',
    }),
    slideOf('b'),
  ],
  look: {
    own: {
      bg: '#ffffff',
      title: '#112233',
      text: '#445566',
      accents: Array(6).fill('#778899'),
      font: 'Arial',
      titleFont: 'Arial',
    },
    variant: 1,
    colors: 'blue',
    fonts: 'arial',
    effects: 'raised',
    bgStyle: 0,
    size: '4:3',
  },
  show: {
    type: 'kiosk',
    loop: true,
    useTimings: false,
    range: { from: 1, to: 2 },
    custom: 's',
    penColor: '#ff0000',
  },
  customShows: [{ id: 's', name: 'قصير', slides: ['b'] }],
  master: [el('logo', { kind: 'image', src: PICTURE, z: 0 })],
  sensitivity: { label: 'secret', mark: true },
  handout: { perPage: 9, landscape: true },
  notesMaster: { size: 14 },
  nh: { header: 'رأس', number: false },
  guides: { x: [10], y: [] },
  design: {
    masters: [
      { id: 'm', bg: '#ffffff', backdrop: PICTURE, els: [el('logo', { kind: 'image', src: PICTURE, z: 0 })] },
    ],
    layouts: [
      {
        id: 'l',
        master: 'm',
        layout: 'title',
        hidesMaster: true,
        els: [],
        boxes: [el('t', { ph: 'title' })],
      },
    ],
  },
}

test('a deck with every field comes back the same from a document and from a file', async () => {
  const data = deckWith(WHOLE.slides, WHOLE).toData()
  expect(data).toEqual(WHOLE)
  const carried = { parts: new Uint8Array([1, 2]), anchors: { objects: {} } }
  expect(await readDodoSlide(await writeDodoSlide({ deck: data, carried }, 'عرض'))).toEqual({
    deck: WHOLE,
    carried,
  })
})

test.each(POINT_TEMPLATES)('the cleaner leaves the template $id as it is', async ({ make }) => {
  const deck = make()
  expect((await readDodoSlide(fileOf(deck))).deck).toEqual({ ...deck, dir: wordsDirection(deck.slides) })
})

test.each([
  ['a newer version', 'a.veltslide', fileOf(WHOLE, { ...MANIFEST, version: 2 }), 'newer'],
  ['another format', 'a.VELTSLIDE', fileOf(WHOLE, { format: 'other' }), 'invalid'],
  ['a deck without slides', 'a.veltslide', fileOf({ slides: {} }), 'invalid'],
  ['a truncated file', 'a.veltslide', fileOf(WHOLE).slice(0, 300), 'not_zip'],
  ['the old format', 'a.ppt', fileOf(WHOLE), 'old'],
  ['a name that every object knows', 'constructor', fileOf(WHOLE), 'unsupported'],
])('%s is refused', async (_what, name, data, fault) => {
  await expect(readPresentationFile(name, data)).rejects.toThrow(fault)
})

test('a hostile file is drawn, can be typed in, and names nothing on the network', async () => {
  const EVIL = [
    'https://evil.example/a',
    '//evil.example',
    'url(//evil.example)',
    'red;background:url(//evil.example)',
  ]
  const JUNK = [null, 7, -1e300, true, [], [null], {}, { rows: [7, [{}]] }, 'constructor', '"><img src=x>']
  const SHOWN_AS_WORDS = ['name', 'alt', 'id', 'path']
  const run = (value: unknown) => ({
    type: 'text',
    text: 'كلمة',
    marks: [
      { type: 'textStyle', attrs: { color: value, fontFamily: value, fontSize: value } },
      { type: 'highlight', attrs: { color: value } },
      { type: 'link', attrs: { href: 'javascript:evil.example' } },
      { type: value },
    ],
  })
  let deep: object = { type: 'paragraph' }
  for (let i = 0; i < 500; i++)
    deep = { type: 'bulletList', content: [{ type: 'listItem', content: [deep] }] }

  const slides = [...EVIL, ...JUNK].map(value => {
    const fields = Object.keys(EVERY_FIELD).filter(
      field => !EVIL.includes(value as string) || !SHOWN_AS_WORDS.includes(field),
    )
    const spoiled = Object.fromEntries(fields.map(field => [field, value]))
    const text = { type: 'doc', content: [{ type: 'heading', content: [run(value), value] }, value, deep] }
    const els = [
      ...ELEMENT_KINDS.map(kind => ({ ...spoiled, kind, x: 1, hide: false })),
      { ...el('t'), text },
      value,
    ]
    return { id: value, layout: value, bg: value, anims: value, narration: { src: value }, els }
  })
  const { deck: read } = await readDodoSlide(
    fileOf({ theme: 7, look: JUNK, slides: [...slides, ...JUNK], master: JUNK }),
  )
  const deck = deckWith(read.slides, read)

  const schema = getSchema(textExtensions())
  for (const slide of deck.all().slice(0, slides.length)) {
    const markup = renderToStaticMarkup(
      createElement(SlideView, { slide, theme: resolveTheme(), width: 100, live: true }),
    )
    expect(markup).not.toMatch(/evil|<img src=x/)
    expect(slide.els).toHaveLength(ELEMENT_KINDS.length + 1)
    expect(plainText(slide.els.at(-1)!.text)).toContain('كلمة')
    for (const { text } of slide.els) if (text) schema.nodeFromJSON(text).check()
  }
})
