/*
 * Tests what is printed and where it lands. Layouts are checked for boxes that leave the page or
 * cover each other, at several slide widths and both ways up. The outline is followed from slides
 * to lines, and then from lines to pages with a simple measure in place of real text heights.
 */
import { expect, test } from 'vitest'
import { type Box, NARROW_STAGE_W, textOf, WIDE_STAGE_W } from '../model'
import { el, slideOf } from '../testing/decks'
import {
  defaultJob,
  handoutSlots,
  notesBoxes,
  type OutlineLine,
  outlineLines,
  pageSize,
  paginate,
  printedSlides,
  printedWidth,
  SLIDES_PER_PAGE,
} from '.'

/**
 * Boxes that merely touch do not overlap.
 */
const overlap = (a: Box, b: Box) => a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h

test.each([
  [WIDE_STAGE_W, false],
  [WIDE_STAGE_W, true],
  [NARROW_STAGE_W, false],
  [NARROW_STAGE_W, true],
  [508, false],
  [508, true],
])(
  'with slides %i wide and landscape %s, all stands on the page and nothing on another',
  (stageW, landscape) => {
    const page = pageSize(printedWidth(landscape), landscape)
    const handouts = SLIDES_PER_PAGE.map(perPage =>
      handoutSlots(page, { perPage, landscape }, stageW).flatMap(({ slide, lines }) =>
        lines ? [slide, lines] : [slide],
      ),
    )
    // Three to a page makes six boxes, because each slide has ruled lines beside or under it.
    expect(handouts.map(({ length }) => length)).toEqual([1, 2, 6, 4, 6, 9])
    const { slide, notes, more } = notesBoxes(page, stageW)
    // `more` is checked alone, since it belongs to a following page and covers the place of the
    // slide.
    for (const boxes of [...handouts, [slide, notes], [more]]) {
      for (const box of boxes) {
        expect(box.x > 0 && box.y > 0 && box.h > 0 && box.x + box.w < page.w && box.y + box.h < page.h).toBe(
          true,
        )
        // Every box overlaps itself, so the list holds that one and no other.
        expect(boxes.filter(other => overlap(box, other))).toEqual([box])
      }
    }
  },
)

test('the outline holds the titles and the body or subtitle of the printed slides, under their own numbers', () => {
  const nested = textOf(['one', ' '], true)
  // Puts a list inside the first item, so that "inner" stands two lists deep and gets level 1.
  nested.content![0].content![0].content!.push(textOf(['inner'], true).content![0])
  const subtitle = el('s', { ph: 'subtitle', text: textOf(['sub']) })
  const slides = [
    slideOf('a', [el('t', { ph: 'title', text: textOf(['First']) }), subtitle]),
    slideOf('b', [subtitle], { hidden: true }),
    slideOf('c', [
      subtitle,
      el('x', { text: textOf(['loose']) }),
      el('b', { ph: 'body', text: nested }),
      el('d', { ph: 'body', text: textOf(['two']) }),
    ]),
  ]
  // Hidden slides are off in the default job: the second slide drops out and the third keeps its
  // number. The blank point and the loose text are left out too.
  const lines = outlineLines(printedSlides(slides, defaultJob({ perPage: 6 })))
  const texts = lines.map(({ text, level = '' }) => text + level)
  expect(texts).toEqual(['1. First', 'sub', '3. (لا يوجد عنوان)', 'one', 'inner1', 'two'])
})

test.each([
  ['gives an empty outline one page', [], [[]]],
  [
    'keeps a title with its first point',
    ['#a', 'b', 'c', '#d', 'e'],
    [
      ['a', 'b', 'c'],
      ['d', 'e'],
    ],
  ],
  ['moves a short line whole', ['#a', 'b', 'c', 'ddd ddd'], [['a', 'b', 'c'], ['ddd ddd']]],
  ['splits a long line after a word', ['#a', 'bb cc dd ee ff gg hh'], [['a', 'bb cc dd ee '], ['ff gg hh']]],
  ['splits a word that fills pages', ['x'.repeat(33)], [['x'.repeat(16)], ['x'.repeat(16)], ['x']]],
])('paginate %s', (_name, texts, expected) => {
  // A leading # marks a title and is not part of the text.
  const lines = texts.map(
    (text): OutlineLine => ({ kind: text[0] === '#' ? 'title' : 'point', text: text.replace('#', '') }),
  )
  // Four letters make a line and four lines a page, so a page holds 16 letters: 33 of them fill
  // two pages and leave one over.
  const pages = paginate(lines, 4, ({ text }) => Math.ceil(text.length / 4))
  expect(pages.map(page => page.map(({ text }) => text))).toEqual(expected)
})
