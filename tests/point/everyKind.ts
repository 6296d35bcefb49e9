// An Arabic deck with every kind of element, as files are tested with it.
import { renderDrawing } from '../../src/renderer/src/drawing'
import { type DeckData, type RichText, type SlideElement, textOf } from '../../src/renderer/src/point/model'
import { el, slideOf } from '../../src/renderer/src/point/testing/decks'

/**
 * Picture and sound are data URLs, so the deck needs no files beside it and no network.
 */
const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='
const SOUND = 'data:audio/wav;base64,UklGRiQAAABXQVZFZm10IBAAAAABAAEAIlYAAESsAAACABAAZGF0YQAAAAA='
/**
 * Ten names fill two rows of five. An eleventh would start a third row at y 510 and run into the
 * line and the boxes placed from 530 on.
 */
const SHAPES = [
  'rect',
  'roundRect',
  'ellipse',
  'triangle',
  'diamond',
  'rightArrow',
  'leftArrow',
  'star',
  'hexagon',
  'callout',
]

/**
 * The id is the same on all slides that use it, so a slide can hold one such title; the animations
 * of the first slide find it by that id.
 */
const title = (text: string) =>
  el('title', {
    ph: 'title',
    x: 80,
    y: 40,
    w: 1120,
    h: 110,
    size: 40,
    bold: true,
    valign: 'bottom',
    text: textOf([text]),
  })
const words = (text: string, ...marks: NonNullable<RichText['marks']>): RichText => ({
  type: 'text',
  text,
  marks,
})
const paragraph = (...content: RichText[]): RichText => ({ type: 'paragraph', content })
/**
 * The item's own line comes first and whatever is nested follows it, so a list handed in as below
 * becomes the next level down.
 */
const item = (text: string, ...below: RichText[]): RichText => ({
  type: 'listItem',
  content: [paragraph(words(text)), ...below],
})

/**
 * Covers what a file format easily loses: a numbered list inside a bulleted one, an English item
 * among Arabic ones, brackets in Arabic text, a struck run that ends in a space, a line break
 * within a paragraph, and a link whose & has to be escaped in markup.
 */
const LISTS: RichText[] = [
  {
    type: 'bulletList',
    content: [
      item('نمت المبيعات (في الفروع).', { type: 'orderedList', content: [item('الرياض'), item('جدة')] }),
      item('Costs fell.'),
    ],
  },
  paragraph(
    words('سطر أول ', { type: 'strike' }),
    words('مظلل', { type: 'highlight', attrs: { color: '#ffff00' } }),
    { type: 'hardBreak' },
    words('ورابط', { type: 'link', attrs: { href: 'https://example.com/?a=1&b=2' } }),
  ),
]

function chart(type: string, i: number): SlideElement {
  const series = [
    { name: 'العام الماضي', values: [4, 7, 5] },
    { name: 'هذا العام', values: [6, 9, 8] },
  ]
  const spec = {
    kind: 'chart' as const,
    type,
    title: 'المبيعات',
    categories: ['الرياض', 'جدة', 'مكة'],
    series,
  }
  // Three to a row: the fifth chart, i = 4, lands at x 435 and y 360. The last column ends at 1260
  // and the second row at 640.
  const box = { x: 20 + (i % 3) * 415, y: 60 + Math.floor(i / 3) * 300, w: 410, h: 280 }
  // The picture is rendered from the same spec that is stored beside it as JSON, so the two agree;
  // a change to one alone would part them.
  return el(type, { kind: 'image', ...box, src: renderDrawing(spec).src, drawing: JSON.stringify(spec) })
}

/**
 * Five to a row: the star, i = 7, lands at x 530 and y 340. The name serves as id too, so it may
 * occur only once on a slide.
 */
const shape = (name: string, i: number) =>
  el(name, {
    kind: 'shape',
    shape: name,
    x: 60 + (i % 5) * 235,
    y: 170 + Math.floor(i / 5) * 170,
    w: 200,
    h: 140,
    text: textOf(['شكل']),
    align: 'center',
  })

/**
 * The constant type keeps start as the literal 'click'; as a plain string it would not fit a
 * narrower type where it is spread into the animations.
 */
const step = { start: 'click', dur: 0.5, delay: 0 } as const

/**
 * Some parts refer to others by id: the zoom on the third slide targets the slide 'text', and the
 * animations there name 'title' and 'body', one of them with the body as its trigger. Rename these
 * together. The odd values are deliberate cases: a table row one cell short, a fill whose last two
 * digits, 33, make it 20 % opaque, ink drawn in a 100 by 50 box and shown three times as large,
 * and a slide without the master's elements.
 */
export const EVERY_KIND: DeckData = {
  theme: 'forest',
  sensitivity: { label: 'internal' },
  master: [
    el('number', { field: 'slidenum', x: 1060, y: 664, w: 160, h: 40, size: 12, align: 'right' }),
    el('firm', { x: 60, y: 664, w: 300, h: 40, size: 12, align: 'left', text: textOf(['شركة النور']) }),
  ],
  slides: [
    slideOf(
      'text',
      [
        title('تقرير الربع الأول'),
        el('body', {
          ph: 'body',
          x: 80,
          y: 170,
          w: 1120,
          h: 480,
          size: 24,
          text: { type: 'doc', content: LISTS },
        }),
      ],
      {
        notes: 'ملاحظة أولى\nSecond note',
        transition: { kind: 'push', opt: 'r', dur: 1, sound: 'chime' },
        anims: [
          { id: 'a', el: 'title', type: 'entr', effect: 'wipe', opt: 'b', ...step },
          { id: 'b', el: 'body', type: 'entr', effect: 'flyIn', opt: 'l', ...step },
          { id: 'c', el: 'body', type: 'exit', effect: 'splitOut', opt: 'vert-in', ...step },
          { id: 'd', el: 'title', type: 'emph', effect: 'spin', trigger: 'body', ...step },
        ],
      },
    ),
    slideOf(
      'shapes',
      [
        title('الأشكال'),
        ...SHAPES.map(shape),
        el('line', { kind: 'shape', shape: 'line', x: 60, y: 540, w: 300, h: 60 }),
        el('light', {
          kind: 'shape',
          shape: 'rect',
          x: 420,
          y: 530,
          w: 200,
          h: 90,
          fill: '#3f7d3a33',
          color: '#1f4d2b',
          text: textOf(['شفاف']),
          rot: -10,
          action: { kind: 'next' },
        }),
        el('frame', { x: 700, y: 530, w: 200, h: 90, line: '#c08a2b', lineW: 4 }),
      ],
      { section: 'التفاصيل' },
    ),
    slideOf('table', [
      title('الجدول'),
      el('table', {
        kind: 'table',
        x: 680,
        y: 180,
        w: 520,
        h: 200,
        table: {
          rows: [
            ['الفرع', 'المبيعات', 'Note'],
            ['الرياض', '120'],
            ['جدة', '95', 'ok'],
          ],
        },
      }),
      el('icon', {
        kind: 'image',
        x: 80,
        y: 180,
        w: 200,
        h: 200,
        src: `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1" fill="teal"/></svg>')}`,
      }),
      el('photo', {
        kind: 'image',
        x: 320,
        y: 180,
        w: 200,
        h: 200,
        src: PIXEL,
        line: '#000000',
        shadow: true,
      }),
      el('ink', {
        kind: 'ink',
        x: 80,
        y: 430,
        w: 300,
        h: 150,
        vw: 100,
        vh: 50,
        path: 'M5 45Q30 -20 50 25T95 5',
        line: '#e81123',
      }),
      el('sound', { kind: 'media', media: 'audio', x: 420, y: 460, w: 96, h: 96, src: SOUND }),
      el('camera', { kind: 'camera', x: 560, y: 460, w: 96, h: 96 }),
      el('zoom', { kind: 'zoom', x: 880, y: 430, w: 320, h: 180, target: 'text' }),
      el('own', { field: 'slidenum', x: 560, y: 664, w: 160, h: 40, size: 12, align: 'center' }),
    ]),
    slideOf('charts', ['column', 'bar', 'stacked', 'line', 'area', 'pie'].map(chart), {
      bg: '#14161c',
      hideMaster: true,
    }),
    slideOf('hidden', [title('مخفية')], { hidden: true, narration: { src: SOUND, dur: 1 } }),
  ],
}
