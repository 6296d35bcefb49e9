// Presentations that a colleague opens and saves in LibreOffice: each thing that a deck knows, there and back.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { seriesColors } from '../../src/renderer/src/drawing'
import { isRound } from '../../src/renderer/src/drawing/charts'
import { firstFamily } from '../../src/renderer/src/fonts/families'
import { restyle } from '../../src/renderer/src/point/designs'
import { unpackPptx } from '../../src/renderer/src/point/files/pptx/read'
import { packPptx } from '../../src/renderer/src/point/files/pptx/write'
import { chartOf } from '../../src/renderer/src/point/files/pptx/write/chartData'
import { preparePptx } from '../../src/renderer/src/point/files/pptx/write/prepare'
import { drawingThemeOf, redrawn } from '../../src/renderer/src/point/insert/drawings'
import { columnCount, coverOf, joinedCells, sharesOf } from '../../src/renderer/src/point/insert/tables'
import {
  accentsOf,
  bulletOf,
  CELL_MARGINS,
  DARK_TEXT,
  type Deck,
  type DeckData,
  type DeckLook,
  type DeckTheme,
  type Direction,
  inkOn,
  isDark,
  lineDirection,
  plainText,
  type RichText,
  resolveTheme,
  rowTint,
  SLIDE_FIELDS,
  SLIDE_LINK,
  type SlideData,
  type SlideElement,
  type SlideTable,
  WHITE,
} from '../../src/renderer/src/point/model'
import { optionOf } from '../../src/renderer/src/point/motion/effects'
import { infoOf } from '../../src/renderer/src/point/motion/transitionList'
import { shapeOutline } from '../../src/renderer/src/point/outlines'
import { effectFilter, shapePaint, textStyle } from '../../src/renderer/src/point/stage/render/elementLook'
import { changeTheme } from '../../src/renderer/src/point/structure/fileDesign'
import { deckWith } from '../../src/renderer/src/point/testing/decks'
import { changed } from '../../src/renderer/src/point/testing/saving'
import { type Office, openOffice } from '../files/office'
import { everythingIn, type Language, PIXEL } from './everything'

// Vitest lifts this above the imports, so the modules below get the replaced version. All of the
// real module stays but `redrawn`.
vi.mock('../../src/renderer/src/pictures/forFiles', async load => ({
  ...(await load<object>()),
  // PIXEL is read when this is called and not when the mock is set up, by which time its import
  // has been done.
  redrawn: async () => PIXEL,
}))

/** What comes back otherwise, and why nothing here can help it. Each of these has to be met. */
const LOST: readonly (readonly [what: RegExp, why: string])[] = [
  // What LibreOffice 7.4 does to files of any program
  [/^show penColor/, 'it has no such setting'],
  [/^(section|pictureCaption) layout: /, 'it has no such layouts'],
  [/ name: .* → undefined$/, 'it gives the boxes of layouts, and recordings, names of its own'],
  [/ line \d+: .*"link":.* → .*"link":.*"underline"/, 'it underlines links'],
  [/ line \d+: {2}right ltr (\p{L}+).* → {2}right rtl \1/u, 'it does not say that a line runs from the left'],
  [/^looks (noProof|textShadow|textGlow|textLine) /, 'it drops them'],
  [/ cell \S+ margins: /, 'it drops the room above and below the words of cells'],
  [/^dates time /, 'its times stand apart from their dates'],
  [/^timed transition click: /, 'slides that go on by themselves always do so on a click too'],
  [/^(reveal|zoom|cutsmooth|clockccw)\S* transition /, 'it has no such transitions, or does not write them'],
  [/^(push|cover|uncover)[lr] transition opt: /, 'it takes their left for their right'],

  // What no PPTX has from here, whoever opens it
  [/^morph transition /, 'other programs fade'],
  [/^looks (path|vh|alpha|pencil) /, 'ink is a picture there'],
  [/^looks target /, 'a zoom is a box with a link there'],
  [/^moving (arcs|turns|loop|way)\S* (effect|opt|way): /, 'paths are points there'],
]

const LANGUAGES: Language[] = ['ar', 'en']

/**
 * The decks as they are before any file is made, one for each language. They are the measure for
 * all comparisons and also give the names of slides and elements, so no test may change them.
 */
const made = Object.fromEntries(LANGUAGES.map(each => [each, everythingIn(each)])) as Record<
  Language,
  DeckData
>
let office: Office
let files: Record<string, Uint8Array>
let returned: Record<Language, DeckData>

/**
 * The key of a language's file, both in what is sent to LibreOffice and in what it gives back.
 */
const nameOf = (language: Language) => `${language}.pptx`
/**
 * Reads a file into a deck, with each picture left as it was read.
 */
const opened = async (file: Uint8Array) => (await unpackPptx(file, async src => src)).deck

// Both decks are prepared and packed, saved by LibreOffice in one go, and read again. `files`
// holds what LibreOffice wrote, and the tests further down change those same files.
beforeAll(async () => {
  office = openOffice()
  const sent = LANGUAGES.map(async language => {
    const input = await preparePptx(made[language])
    return [nameOf(language), packPptx({ ...input, title: 'T', rtl: language === 'ar' }).bytes]
  })
  files = await office.saveAll(Object.fromEntries(await Promise.all(sent)), 'pptx')
  const read = LANGUAGES.map(async language => [language, await opened(files[nameOf(language)])])
  returned = Object.fromEntries(await Promise.all(read))
})
// If LibreOffice could not be opened there is nothing to close.
afterAll(() => office?.close())

/**
 * What can be seen in a deck, as text under a place and a name, such as 'deck dir' with 'rtl'. Two
 * decks are compared key by key.
 */
type Facts = Map<string, string>

/**
 * Arrays and objects become JSON, so they are compared by what they hold. The order of their
 * properties counts too.
 */
const asText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))

/** What an element says of itself; the rest is compared as it is seen. */
const SAME_FIELDS = [
  'kind',
  'rot',
  'flipH',
  'flipV',
  'name',
  'alt',
  'hide',
  'lang',
  'noProof',
  'ph',
  'field',
  'fmt',
  'shape',
  'guides',
  'media',
  'online',
  'cols',
] as const
/**
 * Colour, size and font are not among these, because a single word can have its own. linesOf tells
 * them for each run.
 */
const LOOK_OF_TEXT = [
  'justifyContent',
  'letterSpacing',
  'lineHeight',
  'textShadow',
  'textTransform',
  'WebkitTextStroke',
] as const

/**
 * A field that is not there comes out as undefined, which `say` then leaves out.
 */
const pick = <T extends object>(from: T, names: readonly (keyof T)[]) =>
  Object.fromEntries(names.map(name => [name, from[name]]))

/** Slides and elements are known by their places: a file gives them ids of its own. */
class Seen {
  /**
   * Filled by the constructor and complete when that returns. A second value under the same place
   * and name would replace the first, so places have to differ.
   */
  readonly facts: Facts = new Map()
  private readonly theme: DeckTheme
  private readonly dir: Direction
  private readonly slideNames: Map<string, string>

  /**
   * `like` is the deck that was made here, and lends its ids as names. Slide 3 of both decks is
   * thus called by the same name, whatever id the file gave it.
   */
  constructor(
    private readonly deck: DeckData,
    like: DeckData,
  ) {
    // The theme, direction and names come first, since everything said after them reads them.
    this.theme = resolveTheme(deck.theme, deck.look)
    this.dir = deck.dir!
    // Links, custom shows and zooms point at ids of this deck, and the map turns those into the
    // common names. It needs a partner for each slide: one more than `like` has would throw here.
    this.slideNames = new Map(deck.slides.map(({ id }, i) => [id, like.slides[i].id]))
    this.sayDeck()
    for (const [i, el] of deck.master?.entries() ?? []) this.sayElement(`master ${like.master![i]?.id}`, el)
    for (const [i, slide] of deck.slides.entries()) this.saySlide(slide, like.slides[i])
  }

  /**
   * What is undefined is left out, so a missing field and an undefined one are the same. False,
   * null and an empty string are kept and do count.
   */
  private say(place: string, values: object): void {
    for (const [name, value] of Object.entries(values))
      if (value !== undefined) this.facts.set(`${place} ${name}`, asText(value))
  }

  private sayDeck(): void {
    const {
      dir,
      show,
      customShows,
      design: _design,
      look,
      master,
      slides,
      theme: _theme,
      ...rest
    } = this.deck
    // The resolved colours are compared and not the way they are described. A theme that
    // LibreOffice writes out in another form is the same as long as the colours are. Of each font
    // the first family is taken, without its fallbacks.
    const { title, text, bg, bg2, font, titleFont } = this.theme
    const fonts = [font, titleFont].map(firstFamily)
    this.say('deck', {
      ...rest,
      dir,
      size: look?.size,
      colors: [title, text, bg, bg2, ...accentsOf(this.theme)],
      fonts,
    })
    this.say('show', show ?? {})
    // A custom show is told by the common names of its slides, in their order.
    for (const { name, slides } of customShows ?? [])
      this.say(`show ${name}`, { slides: slides.map(id => this.slideNames.get(id)) })
    this.say('deck', { slides: slides.length, master: master?.length })
  }

  private saySlide(slide: SlideData, like: SlideData): void {
    const { id: _id, els, anims = [], transition, narration, backdrop, fileLayout: _f, bg, ...rest } = slide
    // Finds the place of an element in this deck and gives the name of the one at that place in
    // `like`. Without an id, or for an unknown one, the index is -1 and the result undefined, so
    // nothing is said.
    const nameOf = (id?: string) => like.els[els.findIndex(each => each.id === id)]?.id
    // A narration is compared by its length and a backdrop by its presence, not by their data. A
    // backdrop covers the background colour, so that is said only without one; a slide with no
    // colour of its own has that of the theme.
    this.say(like.id, {
      ...rest,
      elements: els.length,
      narration: narration?.dur,
      backdrop: !!backdrop,
      bg: backdrop ? undefined : (bg ?? this.theme.bg),
    })
    if (transition) {
      // The first option of a transition stands in where none is given, so a transition without
      // one equals another that names the usual one.
      const [usual] = infoOf(transition.kind).opts ?? []
      this.say(`${like.id} transition`, { opt: usual?.id, ...transition, sound: !!transition.sound })
    }
    // An element more than `like` has is named by its index, and so shows up as a difference
    // instead of an error.
    for (const [i, el] of els.entries()) this.sayElement(`${like.id} ${like.els[i]?.id ?? i}`, el)
    for (const [i, anim] of anims.entries()) {
      const { id: _id, el, trigger, way, ...played } = anim
      const place = `moving ${like.anims?.[i].id ?? i}`
      // The option is the one in effect, also where the animation leaves it out. The points of a
      // path are rounded, since a file does not bring them back to the last decimal.
      this.say(place, {
        ...played,
        opt: optionOf(anim),
        el: nameOf(el),
        trigger: nameOf(trigger),
        way: way?.map(Math.round),
      })
    }
  }

  /**
   * Says what an element is and how it looks, with the same functions that draw it on the stage.
   * Two descriptions with the same result are therefore equal.
   */
  private sayElement(place: string, el: SlideElement): void {
    const { kind, x, y, w, h, src, poster, action, target, fill, line, lineW, table, drawing, text } = el
    const look = textStyle(el, this.theme, this.dir)
    // Positions are rounded to whole units, as a file has units of its own. An outline is drawn in
    // a box of 10 by 10, so paths that were written at different scales can be compared. Ink is
    // told by that word alone.
    this.say(place, {
      ...pick(el, SAME_FIELDS),
      box: [x, y, w, h].map(Math.round),
      src: !!src,
      poster: !!poster,
      path:
        el.path &&
        (kind === 'shape'
          ? shapeOutline({ ...el, w: 10, h: 10 }).data.replace(/[\d.]+/g, at => Number(at).toFixed())
          : 'ink'),
      effect: effectFilter(el, this.theme),
      action: action && { ...action, slide: this.slideNames.get(action.slide ?? '') },
      target: this.slideNames.get(target ?? ''),
    })
    // A fill of 'none' is the same as having none, and a line without a width counts as 2 wide.
    if (kind === 'shape') this.say(place, { paint: shapePaint(el, this.theme) })
    else this.say(place, { fill: fill === 'none' ? undefined : fill, border: line && [line, lineW ?? 2] })
    // The look of a box without words cannot be seen, so it is not compared.
    if (text && plainText(text)) {
      this.say(place, pick(look, LOOK_OF_TEXT))
      for (const [i, line] of this.linesOf(el).entries()) this.say(place, { [`line ${i + 1}`]: line })
    }
    if (table) this.sayTable(place, el, table)
    if (drawing) this.sayChart(place, el)
  }

  /** Each with all that is seen of it. */
  private linesOf(el: SlideElement): string[] {
    // The look of the whole box is what applies where neither a run nor its list level says
    // otherwise.
    const box = textStyle(el, this.theme, this.dir)
    const lines: string[] = []
    // Goes down through the lists and carries along the ones around it. A bullet list inside a
    // numbered one that starts at 3 gives its lines '1 from 3' and '•'. List items add nothing of
    // their own, and each paragraph ends the descent with one line.
    const visit = (node: RichText, lists: string[] = []): void => {
      if (node.type !== 'paragraph') {
        const { type = '1', start = 1 } = node.attrs ?? {}
        const list =
          node.type === 'orderedList' ? [`${type} from ${start}`] : node.type === 'bulletList' ? ['•'] : []
        for (const child of node.content ?? []) visit(child, [...lists, ...list])
        return
      }
      // The depth of the lists picks the level: a line in one list takes the first, a line in a
      // list within a list the second. Outside lists there is none.
      const level = lists.length ? el.levels?.[lists.length - 1] : undefined
      // A line that shows no direction by itself takes that of its box.
      const dir = lineDirection(node) ?? box.direction
      // In a list that is aligned to the start, the side follows the direction of the line and not
      // of the box: a line from the right is at the right, also in a box that runs from the left.
      const usual =
        lists.length && (el.align ?? 'start') === 'start' ? (dir === 'rtl' ? 'right' : 'left') : box.textAlign
      const runs: [string, string][] = []
      for (const { type, text = '', marks = [] } of node.content ?? []) {
        // The marks become an object by type. Those with a fallback or a name to look up are taken
        // out, and the rest, such as italics, go into the look as they are.
        const {
          textStyle: own = {},
          link,
          bold,
          ...others
        } = Object.fromEntries(marks.map(({ type, attrs = {} }) => [type, attrs]))
        // A run's own colour comes before that of its level, and that before the box's. parseFloat
        // drops the unit, so 24px and 24 are the same. A link to a slide becomes the common name
        // of that slide, and another link keeps its address.
        const look = asText({
          color: own.color ?? level?.color ?? box.color,
          size: Number.parseFloat(own.fontSize ?? el.size ?? 18),
          font: firstFamily(own.fontFamily ?? box.fontFamily),
          bold: !!bold || !!el.bold,
          link: link && (this.slideNames.get(link.href.slice(SLIDE_LINK.length)) ?? link.href),
          ...others,
        })
        // Neighbours with the same look are joined, because a program may cut a line into other
        // runs than it was given: 'ab' and 'c' become 'abc'. A break has an empty look, which
        // equals no other, so the text after it starts a new run.
        const last = runs.at(-1)
        if (type === 'hardBreak') runs.push(['/', ''])
        else if (last?.[1] === look) last[0] += text
        else runs.push([text, look])
      }
      // The bullet of the paragraph comes before that of its level. Its colour falls back to that
      // of the level and then of the box.
      const {
        sign,
        color = level?.color ?? box.color,
        percent,
      } = bulletOf(node.attrs?.bullet ?? level?.bullet) ?? {}
      // Outside lists the second part is an empty string, which leaves two spaces after the colon
      // once the place is put before it. The expression in LOST for lines from the left counts on
      // exactly these two.
      lines.push(
        [
          ...lists,
          lists.length ? asText([sign, color, percent]) : '',
          node.attrs?.textAlign ?? usual,
          dir,
          ...runs.flat(),
        ].join(' '),
      )
    }
    visit(el.text!)
    return lines
  }

  private sayTable(place: string, el: SlideElement, table: SlideTable): void {
    const { theme } = this
    // A table that leaves these out is drawn with them, so the defaults are filled in before
    // anything is compared.
    const {
      rows,
      header = true,
      banded = true,
      color = theme.accent,
      bare,
      line = theme.text,
      looks,
      widths,
      heights,
      margins = CELL_MARGINS,
    } = table
    const { fontFamily, fontSize, direction } = textStyle(el, theme, this.dir)
    // The words of body cells stand on light tints, so the theme's text colour serves only if it
    // is dark.
    const ink = el.color ?? (isDark(theme.text) ? theme.text : DARK_TEXT)
    // Columns and rows are compared as whole percents of the table, so the scale of their widths
    // does not matter: a third is 33.
    const shares = [sharesOf(widths, columnCount(rows)), sharesOf(heights, rows.length)].map(each =>
      each.map(share => Math.round(100 * share)),
    )
    this.say(place, {
      font: firstFamily(String(fontFamily)),
      fontSize,
      direction,
      shares,
      line: bare ? line : WHITE,
    })
    const joined = joinedCells(looks)
    rows.forEach((texts, r) => {
      // The first row is the head if there is one. The bands then begin right below it, at rows 1,
      // 3 and 5, and without a head at rows 0, 2 and 4.
      const isHead = header && r === 0
      const isBand = banded && r % 2 === (header ? 1 : 0)
      const isBare = bare && !isHead && !isBand
      texts.forEach((text, c) => {
        // A cell that is covered by a joined neighbour is not seen, so it has nothing to say.
        if (coverOf(joined, r, c)) return
        // Formatted words of a cell are taken out of its look. They are told line by line as
        // `runs`, and the plain text is told apart from them.
        const { text: words, ...look } = looks?.[r]?.[c] ?? {}
        // What the table gives each cell comes first, and the cell's own look goes over it. A cell
        // that spells out the usual colour is thus the same as one that leaves it out.
        const own = {
          fill: isHead ? color : isBare ? undefined : rowTint(color, isBand),
          color: isHead ? inkOn(color) : ink,
          bold: isHead,
          align: direction === 'rtl' ? 'right' : 'left',
          valign: el.valign ?? 'middle',
          margins,
          ...look,
        }
        this.say(`${place} cell ${r + 1},${c + 1}`, {
          text,
          ...own,
          runs: words && this.linesOf({ ...el, text: words }),
        })
      })
    })
  }

  private sayChart(place: string, el: SlideElement): void {
    // The chart is read as the writer of files reads it, so both sides go through the same step.
    const { type, title, categories, series, look } = chartOf(el)!
    // Without colours of its own a chart takes those of the theme. A round one needs as many as it
    // has categories, since each slice has its own, and the others as many as they have series.
    const colors =
      look?.colors ??
      seriesColors(drawingThemeOf(this.theme)).slice(0, (isRound(type) ? categories : series).length)
    this.say(place, { type, title, categories, colors })
    for (const [i, one] of series.entries()) this.say(`${place} series ${i + 1}`, one)
  }
}

const factsOf = (deck: DeckData, like: DeckData) => new Seen(deck, like).facts

/**
 * The keys of both sides are gone through, so a fact that was lost shows up as '→ undefined' and
 * one that was added as 'undefined →'.
 */
const differencesOf = (before: Facts, after: Facts) =>
  [...new Set([...before.keys(), ...after.keys()])]
    .filter(fact => before.get(fact) !== after.get(fact))
    .map(fact => `${fact}: ${before.get(fact)} → ${after.get(fact)}`)

/** Those that no reason above explains. */
const unexplained = (differences: readonly string[]) =>
  differences.filter(line => !LOST.some(([what]) => what.test(line)))

test('the slides have every kind of thing that one can have', () => {
  // A field added to SLIDE_FIELDS fails this test until a slide in everythingIn has it or it is
  // listed below. The order is that of SLIDE_FIELDS.
  const lacking = SLIDE_FIELDS.filter(name => !made.ar.slides.some(slide => slide[name] !== undefined))
  // Comments stay in the document. The others are of files that came, and of what was done since.
  expect(lacking).toEqual(['sectionMark', 'comments', 'fileLayout', 'from'])
})

test('what comes back is as it was', () => {
  const differences = LANGUAGES.flatMap(language => {
    // Both decks are named after the one made here, so the same place has the same key on both
    // sides.
    const [before, after] = [made, returned].map(decks => factsOf(decks[language], made[language]))
    return differencesOf(before, after)
  })
  expect(unexplained(differences)).toEqual([])
  // A reason in LOST that no difference meets any more fails as well, so the list cannot keep
  // entries that have become untrue.
  expect(LOST.filter(([what]) => !differences.some(line => what.test(line)))).toEqual([])
})

/**
 * Takes the look first and gives a function for a deck, so it serves both for decks in memory and
 * for `changed`, which works on a file.
 */
const inLook = (look: DeckLook) => (deck: Deck) =>
  restyle(deck, () => changeTheme(deck, () => deck.setLook(look)))

test.each(LANGUAGES)('it takes other colours as before: %s', language => {
  // Both become decks that can be changed, each from its own data, and get the same new colours.
  // What was a colour of the theme has to follow, and a fixed one has to stay, on both sides
  // alike.
  const decks = [made, returned].map(all => deckWith(all[language].slides, all[language]))
  decks.forEach(inLook({ colors: 'blueGreen' }))
  const [before, after] = decks.map(deck => factsOf(deck.toData(), made[language]))
  // Each series has a colour of its own there, and only those of the theme are others now.
  const ofSeries = / colors: /
  expect(unexplained(differencesOf(before, after)).filter(line => !ofSeries.test(line))).toEqual([])
})

/** The second has dark words on its accents, and light ones beside them. */
const LOOKS = [{ colors: 'blueGreen' }, { colors: 'yellow', bgStyle: 2 }]

test.each(LOOKS)('its file has the other colours that are seen: %j', async look => {
  // The change is made to the file that LibreOffice wrote. What the deck shows then is compared
  // with what its saved file says when it is opened again, and no reason in LOST excuses a
  // difference here.
  const saved = await changed(files[nameOf('en')], inLook(look))
  const [seen, kept] = [saved.data, await opened(saved.bytes)].map(data => factsOf(data, made.en))
  expect(differencesOf(seen, kept)).toEqual([])
})

test('one more series of a chart has a colour that no other has, also in its file', async () => {
  const saved = await changed(files[nameOf('en')], deck => {
    // The first slide with a drawing is taken, and the first drawing on it. The deck needs one, or
    // this throws.
    const { id, els } = deck.all().find(slide => slide.els.some(({ drawing }) => drawing))!
    const el = els.find(({ drawing }) => drawing)!
    const spec = JSON.parse(el.drawing!)
    // Only the series is added and no colour is named for it, so its colour has to be chosen by
    // what redraws the chart.
    const series = [...spec.series, { name: 'Fifth', values: [1, 2, 3] }]
    deck.updateEl(id, el.id, redrawn(el, { ...spec, series }, deck.drawnTheme))
  })
  // The colours of all charts are strung together in the order of the slides, and the first five
  // are those of the changed chart.
  const [shown, kept] = [saved.data, await opened(saved.bytes)].map(({ slides }) =>
    slides.flatMap(({ els }) => els.flatMap(el => chartOf(el)?.look?.colors ?? [])).slice(0, 5),
  )
  expect(new Set(shown).size).toBe(5)
  expect(kept).toEqual(shown)
})

test('the colours and fonts of its theme are known when it comes back a second time', async () => {
  // The files have been through LibreOffice once, and this is the second time. They are compared
  // with the first return and not with the decks made here, so what was lost the first time does
  // not count again.
  const again = await office.saveAll(files, 'pptx')
  for (const language of LANGUAGES) {
    const decks = [returned[language], await opened(again[nameOf(language)])]
    const [before, after] = decks.map(deck => factsOf(deck, made[language]))
    // Only the facts of the deck itself are looked at, its colours and fonts among them.
    expect(differencesOf(before, after).filter(line => line.startsWith('deck '))).toEqual([])
  }
})

test('lines from the left stay so when a changed file goes there again', async () => {
  // A new note is enough for the file to be written again with a change in it, before LibreOffice
  // gets it a second time.
  const saved = await changed(files[nameOf('en')], deck => deck.setSlide(deck.ids()[0], { notes: 'New' }))
  const again = await office.saveAll({ [nameOf('en')]: saved.bytes }, 'pptx')
  const [before, after] = [saved.data, await opened(again[nameOf('en')])].map(deck => factsOf(deck, made.en))
  // Only facts whose place begins with 'words' are compared, and these have to be equal without
  // any excuse from LOST.
  expect(differencesOf(before, after).filter(line => line.startsWith('words '))).toEqual([])
})
