// Decks with every kind of thing that the records of a presentation know: a new field, effect, transition or chart is asked
// for here by the types, or comes along by itself from its table.
import { renderDrawing } from '../../src/renderer/src/drawing'
import { CHART_KINDS } from '../../src/renderer/src/drawing/charts'
import {
  type CellLook,
  DATE_CHOICES,
  type DeckData,
  LAYOUTS,
  layoutBoxes,
  type RichText,
  SLIDE_LINK,
  type SlideAnimation,
  type SlideData,
  type SlideElement,
  type SlideTable,
  type TextMark,
  textOf,
  WIDE_STAGE_W,
} from '../../src/renderer/src/point/model'
import { ANIM_LIST, animInfo, newAnim } from '../../src/renderer/src/point/motion/effects'
import { TRANSITION_LIST } from '../../src/renderer/src/point/motion/transitionList'
import { fieldBox } from '../../src/renderer/src/point/structure/fields'
import { el, slideOf } from '../../src/renderer/src/point/testing/decks'

/**
 * Kept in the deck as a data URL, so the samples that need a picture (images, posters, the logo, a
 * backdrop) depend on no file and no network.
 */
export const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='
export const SOUND = 'data:audio/wav;base64,UklGRiQAAABXQVZFZm10IBAAAAABAAEAIlYAAESsAAACABAAZGF0YQAAAAA='
const FILM = 'data:video/mp4;base64,AAAAGGZ0eXBtcDQyAAAAAG1wNDJpc29t'

/**
 * Both languages must keep the same keys, since the helpers below take their words from either
 * one. In each, `other` is a word in the other script, so a line that joins `word` and `other`
 * runs in both directions. The counts matter too: three `names` and four `series` fit the four
 * rows of three numbers in `chart`, and `tablesIn` makes its columns from the first three series.
 */
const WORDS = {
  ar: {
    ...{ title: 'تقرير المبيعات', line: 'نمت المبيعات (في الفروع) بنسبة 12%', word: 'كلمة', other: 'word' },
    ...{ names: ['الرياض', 'جدة', 'مكة'], series: ['الأول', 'الثاني', 'الثالث', 'الرابع'] },
  },
  en: {
    ...{ title: 'Sales report', line: 'Sales grew (in all branches) by 12%', word: 'word', other: 'كلمة' },
    ...{ names: ['Leeds', 'York', 'Hull'], series: ['First', 'Second', 'Third', 'Fourth'] },
  },
}
/**
 * Follows the keys of `WORDS`: a language that is added there can be passed to `everythingIn` at
 * once.
 */
export type Language = keyof typeof WORDS
type Words = (typeof WORDS)[Language]

/** What the deck keeps for itself, and what the other samples have. */
type NotSent =
  'id' | 'kind' | 'x' | 'y' | 'w' | 'h' | 'z' | 'carried' | 'from' | 'wide' | 'over' | 'deco' | 'anim'

/**
 * `wordsIn` gives each mark a paragraph of its own, so two entries of the same type, such as the
 * two links, never meet on one run of text. The first link has an `&` in its address, a character
 * that markup has to escape. The second one leads to the slide with the id `title`, which comes
 * from the layout of that id.
 */
const MARKS: TextMark[] = [
  ...['bold', 'italic', 'underline', 'strike'].map(type => ({ type })),
  { type: 'link', attrs: { href: 'https://example.com/?a=1&b=2' } },
  { type: 'link', attrs: { href: `${SLIDE_LINK}title` } },
  { type: 'textStyle', attrs: { color: '#c00000' } },
  { type: 'textStyle', attrs: { fontSize: '32pt' } },
  { type: 'textStyle', attrs: { fontFamily: 'Georgia' } },
  { type: 'highlight', attrs: { color: '#ffff00' } },
  { type: 'raised', attrs: { by: 30 } },
  { type: 'capitals', attrs: { kind: 'small' } },
]

/**
 * Without `attrs` the key is left out altogether instead of being set to undefined, so a plain
 * paragraph has no more than a type and its content.
 */
const paragraph = (text: string, attrs?: RichText['attrs']): RichText => ({
  type: 'paragraph',
  ...(attrs && { attrs }),
  content: [{ type: 'text', text }],
})

/**
 * Builds one document of 26 blocks: 12 paragraphs for the marks, 4 alignments, 2 directions, an
 * empty paragraph, one with a hard break, a bullet list and 5 numbered lists. A mark that is added
 * to `MARKS` gets its paragraph here without further work.
 */
function wordsIn({ line, word, other, names }: Words): RichText {
  // The paragraph of an item comes first and the lists nested in it follow, so `below` takes whole
  // lists and not items.
  const item = (text: string, ...below: RichText[]) => ({
    type: 'listItem',
    content: [paragraph(text), ...below],
  })
  // The marked run stands between two plain ones, so a mark that spills over its start or its end
  // shows. In the numbered lists, type `1` is left out of the attributes, and only `A` gets a
  // start: the five lists carry {}, {type: a}, {type: A, start: 3}, {type: i} and {type: I}.
  const content: RichText[] = [
    ...MARKS.map(mark => ({
      type: 'paragraph',
      content: [
        { type: 'text', text: `${word} ` },
        { type: 'text', text: names[0], marks: [mark] },
        { type: 'text', text: ` ${other}` },
      ],
    })),
    ...['left', 'center', 'right', 'justify'].map(textAlign => paragraph(line, { textAlign })),
    ...['rtl', 'ltr'].map(dir => paragraph(line, { dir })),
    { type: 'paragraph' },
    {
      type: 'paragraph',
      content: [{ type: 'text', text: word }, { type: 'hardBreak' }, { type: 'text', text: other }],
    },
    {
      type: 'bulletList',
      content: [
        item(line, { type: 'bulletList', content: [item(word), item(other)] }),
        { type: 'listItem', content: [paragraph(word, { bullet: '■#c00000 60%' })] },
      ],
    },
    ...['1', 'a', 'A', 'i', 'I'].map(type => ({
      type: 'orderedList',
      attrs: { ...(type !== '1' && { type }), ...(type === 'A' && { start: 3 }) },
      content: names.map(name => item(name)),
    })),
  ]
  return { type: 'doc', content }
}

/**
 * The return type asks for one sample for each field of `SlideElement` that `NotSent` does not
 * name. A new field therefore stops the type check until it has a sample here or an entry there.
 * The key is the field that is shown, and `laid` makes it the id and the name of the element as
 * well.
 */
function looksIn({
  word,
  title,
}: Words): Record<Exclude<keyof SlideElement, NotSent>, Partial<SlideElement>> {
  const text = textOf([word])
  const shape = { kind: 'shape', text } as const
  // An arrow to the right looks different when it is flipped sideways, but the same when it is
  // flipped top to bottom. That is why `flipV` below replaces the shape with a triangle.
  const arrow = { kind: 'shape', shape: 'rightArrow' } as const
  // The path is written in the units of `vw` and `vh`. Its control points, -20 and the mirrored
  // 70, lie outside the height of 50, but the curve itself stays inside, between about 7 and 45. A
  // box measured by control points would come out too tall.
  const ink = { kind: 'ink', vw: 100, vh: 50, path: 'M5 45Q30 -20 50 25T95 5' } as const
  // Each sample has its field and what the field needs to show: `lineW` needs a line, `fmt` a date
  // field. Some have words of their own. `caps` uses Latin letters in both languages, because
  // Arabic has no capitals, and `dir` uses the digits 12, which have no strong direction
  // themselves. `drawing` takes the English names and series even in the Arabic deck, under the
  // title of the deck's language.
  return {
    rot: { text, rot: 30, fill: '#ffeeaa' },
    flipH: { ...arrow, flipH: true },
    flipV: { ...arrow, shape: 'triangle', flipV: true },
    name: { text },
    alt: { kind: 'image', src: PIXEL, alt: title },
    hide: { text, hide: true },
    shadow: { ...shape, shape: 'rect', shadow: true },
    glow: { ...shape, shape: 'rect', glow: '#ffaa00' },
    action: { ...shape, shape: 'rect', action: { kind: 'next' } },
    lang: { text: textOf(['mot']), lang: 'fr-FR' },
    noProof: { text, noProof: true },
    text: { text },
    ph: { text, ph: 'body' },
    size: { text, size: 33 },
    color: { text, color: '#c00000' },
    font: { text, font: 'Georgia' },
    bold: { text, bold: true },
    align: { text, align: 'end' },
    valign: { text, valign: 'bottom' },
    caps: { text: textOf(['caps']), caps: true },
    spacing: { text, spacing: 3 },
    lineHeight: { text, lineHeight: 1.5 },
    dir: { text: textOf(['12']), dir: 'ltr' },
    cols: { text: textOf([word, title, word]), cols: 2 },
    levels: { text: textOf([word], true), levels: [{ color: '#c00000', bullet: '■' }] },
    textShadow: { text, textShadow: true },
    textGlow: { text, textGlow: '#ffaa00' },
    textLine: { text, textLine: '#c00000' },
    field: { field: 'slidenum' },
    fmt: { field: 'date', fmt: 'short' },
    fill: { text, fill: '#ffeeaa' },
    line: { text, line: '#c00000' },
    lineW: { text, line: '#c00000', lineW: 6 },
    shape: { ...shape, shape: 'ellipse' },
    guides: { ...shape, shape: 'plus', guides: { adj: 0.4 } },
    src: { kind: 'image', src: PIXEL, line: '#c00000' },
    drawing: chart('column', title, WORDS.en),
    path: { ...ink, line: '#c00000' },
    vw: { kind: 'shape', shape: 'free', vw: 10, vh: 10, path: 'M0 0L10 0L5 10Z', text },
    vh: { ...ink, lineW: 8 },
    alpha: { ...ink, alpha: 0.4 },
    pencil: { ...ink, pencil: true },
    table: { kind: 'table', table: { rows: [[word]] } },
    media: { kind: 'media', media: 'audio', src: SOUND },
    poster: { kind: 'media', media: 'video', src: FILM, poster: PIXEL },
    online: {
      kind: 'media',
      media: 'video',
      poster: PIXEL,
      online: 'https://www.youtube-nocookie.com/embed/aqz-KE-bpKQ',
    },
    target: { kind: 'zoom', target: 'title' },
  }
}

/**
 * Gives an image element that holds the chart twice: drawn, in `src`, and as JSON, in `drawing`.
 * Both come from the same `spec`, so the picture and the data agree. Whoever changes one must make
 * the other anew.
 */
function chart(type: string, title: string, { names, series }: Words): Partial<SlideElement> {
  // Row i belongs to series i, and its three numbers to the three names in their order: in
  // English, Second has 6 for Leeds, 9 for York and 8 for Hull. A fifth series would find no row
  // and get undefined as its values.
  const values = [
    [4, 7, 5],
    [6, 9, 8],
    [3, 2, 6],
    [1, 5, 2],
  ]
  const spec = {
    ...{ kind: 'chart' as const, type, title, categories: names },
    series: series.map((name, i) => ({ name, values: values[i] })),
  }
  return { kind: 'image', src: renderDrawing(spec).src, drawing: JSON.stringify(spec) }
}

/**
 * The type requires a sample for each field of `CellLook`, as `looksIn` does for elements. The
 * order counts: `tablesIn` turns the entries into table rows one after another, and `rows` must
 * stay the last, because its cell reaches into the one row that is added below. The rich text of
 * `text` reads a1, the same as the plain string that `tablesIn` puts into that cell.
 */
const CELLS: Required<{ [Field in keyof CellLook]: CellLook }> = {
  fill: { fill: '#c00000' },
  color: { color: '#c00000' },
  bold: { bold: true },
  align: { align: 'center' },
  valign: { valign: 'bottom' },
  margins: { margins: [2, 20, 2, 20] },
  text: {
    text: {
      type: 'doc',
      content: [
        {
          type: 'paragraph',
          content: [
            { type: 'text', text: 'a' },
            { type: 'text', text: '1', marks: [{ type: 'italic' }] },
          ],
        },
      ],
    },
  },
  cols: { cols: 2 },
  rows: { rows: 2 }, // over the last row
}

/**
 * One table for each field of `SlideTable`, again enforced by the type. The samples share `rows`,
 * except `looks`, which needs a row for each cell look.
 */
function tablesIn({ names, series }: Words): Required<{ [Field in keyof SlideTable]: SlideTable }> {
  // Four rows of three cells: the first three series as the header, then a row for each name. In
  // English the row of York is York, 12.5, -1%. The `heights` below have four entries and the
  // `widths` three, to match.
  const rows = [series.slice(0, 3), ...names.map((name, i) => [name, String(12.5 * i), `-${i}%`])]
  // Each look sits in the first cell of its own row, and the empty objects leave the other two
  // cells plain. The nine looks make nine rows, to which the table adds a tenth without any look,
  // for the cell that spans two rows to end in.
  const looks = Object.values(CELLS).map((look): CellLook[] => [look, {}, {}])
  return {
    rows: { rows },
    header: { rows, header: false },
    banded: { rows, banded: false },
    color: { rows, color: '#7030a0' },
    bare: { rows, bare: true, header: false, banded: false },
    line: { rows, bare: true, header: false, banded: false, line: '#c00000' },
    looks: { rows: [...looks.map(() => ['a1', ...names.slice(1)]), ['', ...names.slice(1)]], looks },
    widths: { rows, widths: [3, 1, 1] },
    heights: { rows, heights: [2, 1, 1, 1] },
    margins: { rows, margins: [12, 20, 12, 20] },
  }
}

/** In rows from the top left. */
const laid = (samples: Record<string, Partial<SlideElement>>, columns: number, h: number): SlideElement[] =>
  Object.entries(samples).map(([name, sample], i) =>
    el(name, {
      name,
      x: 20 + (i % columns) * Math.floor(1240 / columns),
      y: 20 + Math.floor(i / columns) * (h + 10),
      w: Math.floor(1240 / columns) - 10,
      h,
      ...sample,
    }),
  )

/**
 * Without `opts` this gives a list with one undefined and not an empty list, so that an effect or
 * a transition that has no options still gets its one sample. An empty `opts` would give none.
 */
const optionsOf = (opts?: readonly { id: string }[]) => opts?.map(({ id }) => id) ?? [undefined]

/**
 * Taken in turn by the place of an option within its effect, so an effect with a single sample
 * starts by `click`, and the third option of another one by `after`.
 */
const STARTS = ['click', 'with', 'after'] as const

/** Each effect moves a box of its own. */
function moving({ word, line }: Words): Pick<SlideData, 'els' | 'anims'> {
  // Each pair holds a name and an animation. The name serves as the id of the animation and of the
  // box that it moves, so the two find each other and no two samples may share a name.
  const anims = ANIM_LIST.flatMap(({ id, opts }) =>
    optionsOf(opts).map((opt, i): [string, SlideAnimation] => {
      // The filter drops an undefined option, so the name is then the id alone, without a trailing
      // hyphen.
      const name = [id, opt].filter(Boolean).join('-')
      // Effects that last 0.1 or less by default keep their own duration. The longer ones get
      // 1.25.
      const dur = animInfo(id)!.dur > 0.1 ? { dur: 1.25 } : {}
      // What follows the spread overrides what `newAnim` filled in, so the order matters. The
      // third option of an effect has i = 2: it starts by `after`, with a delay of 0.5.
      return [name, { ...newAnim(name, id, STARTS[i % 3]), id: name, ...dur, opt, delay: i / 4 }]
    }),
  )
  // Two animations on the one box `points`, the first for [0, 0] and the second for [1, 1]. Their
  // ids must differ, as the box is the same, and the box has to hold two texts, which it gets in
  // `els` below.
  const points = ['one', 'two'].map((id, i) => ({ ...newAnim('points', 'fade'), id, points: [i, i] }))
  const own = { ...newAnim('way', 'lines'), id: 'way', way: [0, 0, 100, 40, 200, -40] }
  // The trigger is the id of another box on the same slide, so `points` has to stay among the
  // elements.
  const triggered = { ...newAnim('triggered', 'fade'), id: 'triggered', trigger: 'points' }
  const boxes = Object.fromEntries(
    [...anims.map(([name]) => name), 'way', 'triggered'].map(name => [name, { text: textOf([word]) }]),
  )
  return {
    els: laid({ ...boxes, points: { text: textOf([word, line]) } }, 12, 50),
    anims: [...anims.map(([, anim]) => anim), ...points, own, triggered],
  }
}

/**
 * Puts the whole deck together for one language. The languages also differ in structure, so it
 * takes both decks to see everything: only the English one has a logo on its master, and only the
 * Arabic one has the date, footer and number there.
 */
export function everythingIn(language: Language): DeckData {
  const words = WORDS[language]
  const { title, line, word } = words
  // Keeps the chart kinds whose `onPages` has a `dialog` that is set. The `in` test comes first
  // because not every form of `onPages` has that key in its type.
  const kinds = CHART_KINDS.filter(({ onPages }) => onPages && 'dialog' in onPages && onPages.dialog)
  // Either the slides have them or their master.
  const fields = (['date', 'footer', 'slidenum'] as const).map(field =>
    el(field, {
      ...fieldBox(field, WIDE_STAGE_W),
      ...(field === 'date' && { fmt: 'medium' }),
      ...(field === 'footer' && { text: textOf([title]) }),
    }),
  )
  const hasMaster = language === 'ar'
  // One slide for each layout, with the id of the layout. The first box gets the title and the
  // others the longer line. The letters of abc set apart the names of boxes with the same `ph`,
  // for up to three boxes. In the English deck the three fields are appended here, as its master
  // does not have them.
  const covers = LAYOUTS.map(({ id }) =>
    slideOf(
      id,
      layoutBoxes(id, WIDE_STAGE_W)
        .map((box, i) =>
          el(`${box.ph}${i}`, { ...box, name: `${box.ph}-${'abc'[i]}`, text: textOf([i ? line : title]) }),
        )
        .concat(hasMaster ? [] : fields),
      { layout: id, ...(id === 'title' && { section: title }) },
    ),
  )
  // The first entry of the list gets no slide. For the others, `opt ?? ''` keeps the word
  // undefined out of the slide id. These ids share one space with the layouts and the fixed slides
  // such as `words`, so none may repeat.
  const transitions = TRANSITION_LIST.slice(1).flatMap(({ id, opts }) =>
    optionsOf(opts).map(opt =>
      slideOf(`${id}${opt ?? ''}`, [], { transition: { kind: id, opt, dur: 1.25 } }),
    ),
  )
  // The custom show names its slides by id, so `title` and `words` must be among the slides. In
  // `laid`, the numbers are columns and height: five columns of charts give steps of 248 and boxes
  // 238 wide, in rows 170 apart.
  return {
    theme: 'retrospect',
    dir: language === 'ar' ? 'rtl' : 'ltr',
    master: hasMaster ? fields : [el('logo', { kind: 'image', src: PIXEL, x: 1200, y: 10, w: 60, h: 60 })],
    show: { loop: true, penColor: '#00aa00' },
    customShows: [{ id: 'short', name: word, slides: ['title', 'words'] }],
    slides: [
      ...covers,
      slideOf('words', [el('words', { name: 'words', w: 1200, h: 700, size: 18, text: wordsIn(words) })], {
        section: line,
        notes: `${line}\n${word}`,
      }),
      slideOf('looks', laid(looksIn(words), 8, 90)),
      slideOf(
        'dates',
        laid(Object.fromEntries(DATE_CHOICES.map(fmt => [fmt, { field: 'date', fmt }])), 3, 60),
      ),
      slideOf(
        'charts',
        laid(Object.fromEntries(kinds.map(({ id }) => [id, chart(id, title, words)])), 5, 160),
      ),
      slideOf(
        'tables',
        laid(
          Object.fromEntries(
            Object.entries(tablesIn(words)).map(([name, table]) => [
              name,
              { kind: 'table', size: 12, table },
            ]),
          ),
          4,
          220,
        ),
      ),
      slideOf('moving', [], moving(words)),
      ...transitions,
      slideOf('timed', [], {
        transition: { kind: 'fade', dur: 0.75, sound: SOUND, click: false, after: 5 },
        section: '',
      }),
      slideOf('hidden', [el('light', { name: 'light', color: '#ffffff', text: textOf([word]) })], {
        ...{ hidden: true, hideMaster: true, bg: '#14161c' },
        narration: { src: SOUND, dur: 1 },
      }),
      slideOf('picture', [], { backdrop: PIXEL }),
    ],
  }
}
