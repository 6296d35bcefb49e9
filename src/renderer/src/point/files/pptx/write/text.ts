// The paragraphs of a box, each on the side and in the direction in which it is drawn.

import { escapeXml, tag } from '../../../../office'
import {
  bulletOf,
  type DateFormat,
  type Direction,
  inkOn,
  isEmptyText,
  levelSize,
  type NewElement,
  NUMBER_SIGN,
  PX_PER_POINT,
  plainText,
  type RichText,
  roomOf,
  type SlideElement,
  usualSign,
} from '../../../model'
import { cellDirection, lineDirection } from '../../../text/direction'
import { isArabic, usualLanguage } from '../../../text/language'
import { DATE_FIELDS, NUMBERINGS } from '../names'
import { WHOLE } from '../units'
import type { SlideContext } from './context'
import { textLink } from './links'
import {
  colorXml,
  fontXml,
  glow,
  outline,
  points,
  shadowXml,
  solidFill,
  themeFill,
  themeFontXml,
} from './paint'

/**
 * A paragraph taken out of its nested lists, with what it must still know of them.
 */
interface Paragraph {
  node: RichText
  list?: RichText // the innermost that holds it
  /**
   * 0 both outside lists and in an outermost one; whether `list` is set tells the two apart.
   */
  level: number
}

const FIELD_ID = '{5C1E4E52-6A3B-4F43-9E2B-7B1F0A2D3C4E}'
const DATE_ID = '{8B0D7C16-2F4E-4A55-B1C3-6E9A40D27F18}'
/**
 * Only the sides that don't depend on direction. `start` and `end` are missing on purpose, as
 * `sideOf` works them out.
 */
const ALIGNMENTS: Record<string, string> = { left: 'l', center: 'ctr', right: 'r', justify: 'just' }
/**
 * The format counts nine levels, from 0 to 8; deeper lists are written at the last.
 */
const DEEPEST_LEVEL = 8
const LIST_INDENT = 1.2 // of the type size, as the two below
/**
 * The space after an item: at 18 points, 0.35 of it is 6.3 points.
 */
const ITEM_GAP = 0.35
const WORD_SHADOW = { blur: 2.25, distance: 2, angle: 45, opacity: 0.45 }
/**
 * The greatest number at which the format lets a list start.
 */
const HIGHEST_START = 32_767
const BULLET_SIZE = tag('a:buSzPct', { val: WHOLE }) // LibreOffice's own for a body is less than half

/**
 * Rounds first and then holds the value between the two ends, both included.
 */
const within = (value: number, least: number, most: number) =>
  Math.min(most, Math.max(least, Math.round(value)))

/**
 * Flattens the tree in reading order. The level begins at -1 so that entering the outermost list
 * makes it 0; a paragraph outside lists would keep -1 and is raised to 0.
 */
function paragraphsIn(parent: RichText, list?: RichText, level = -1): Paragraph[] {
  return (parent.content ?? []).flatMap(node => {
    if (node.type === 'paragraph') return [{ node, list, level: within(level, 0, DEEPEST_LEVEL) }]
    // An item hands on its list and level unchanged, since only the list around it counts as a
    // step. Any other node is taken for a list and goes one level deeper; without content it
    // yields nothing.
    return node.type === 'listItem' ? paragraphsIn(node, list, level) : paragraphsIn(node, node, level + 1)
  })
}

/**
 * The direction of the box itself comes first, that of the file only where the box names none.
 */
export const runsRightToLeft = ({ file }: SlideContext, { dir }: SlideElement): boolean =>
  dir ? dir === 'rtl' : file.rtl

/**
 * Words on a filled shape need an ink that shows on the fill, or on the accent where no fill is
 * named. Lines and unfilled shapes have the slide behind them, so they take the theme's colours
 * like other boxes.
 */
function inkOf({ file: { theme } }: SlideContext, el: SlideElement): string {
  if (el.kind === 'shape' && el.shape !== 'line' && el.fill !== 'none') return inkOn(el.fill ?? theme.accent)
  return el.ph === 'title' ? theme.title : theme.text
}

/**
 * Turns a size with its unit into points. In a box of 18, `1.5em` gives 27 and `50%` gives 9; a
 * number with another unit or none counts as points. What can't be read, or is 0, becomes the size
 * of the box.
 */
function pointsOf(fontSize = '', boxSize: number): number {
  const perUnit: Record<string, number> = { px: 1 / PX_PER_POINT, em: boxSize, '%': boxSize / 100 }
  return Number.parseFloat(fontSize) * (perUnit[fontSize.replace(/^[\d.]+/, '')] ?? 1) || boxSize
}

/** Or its master's would hold, as with what is said to be off below. */
const capsOf = ({ layout }: SlideContext, { caps }: SlideElement) => (caps ? 'all' : layout && 'none')

/**
 * The look of a run, of a paragraph's end or of a level, by the `name` given. Marks on the words
 * go before the look of the box. With `asLayout`, only what the marks say is written, so that the
 * rest still comes from the layout.
 */
function runProperties(
  slide: SlideContext,
  el: SlideElement,
  { marks = [], text }: RichText,
  name = 'a:rPr',
): string {
  const { theme } = slide.file
  const { size = 18, textLine, textGlow, textShadow } = el
  const mark = (type: string) => marks.find(mark => mark.type === type)
  const style = mark('textStyle')?.attrs ?? {}
  const highlight = mark('highlight')
  const { asLayout } = slide
  // Sizes and spacing are in hundredths of a point: 18 becomes 1800, and sizes are held between 1
  // and 4000 points. Where a layout stands behind the box, a plain 0 for italic is needed, or an
  // italic layout would show through.
  const attributes = {
    lang: el.lang ?? (text && isArabic(text) ? usualLanguage(text) : undefined),
    sz: asLayout && !style.fontSize ? undefined : within(100 * pointsOf(style.fontSize, size), 100, 400_000),
    b: asLayout ? !!mark('bold') : Number(!!(el.bold || mark('bold'))),
    i: slide.layout && !asLayout ? Number(!!mark('italic')) : !!mark('italic'),
    u: mark('underline') && 'sng',
    strike: mark('strike') && 'sngStrike',
    baseline: mark('raised') && 1000 * mark('raised')!.attrs!.by,
    cap: mark('capitals')?.attrs?.kind ?? (asLayout ? undefined : capsOf(slide, el)),
    spc: el.spacing && !asLayout ? Math.round(100 * el.spacing) : undefined,
    noProof: el.noProof,
  }
  // The colour, font and size of the box are passed over here: written on the run, they would hide
  // later changes to the layout.
  if (asLayout) {
    const own = [
      style.color && solidFill(style.color, inkOf(slide, el)),
      highlight && tag('a:highlight', {}, colorXml(highlight.attrs?.color, 'FFFF00')),
      style.fontFamily && fontXml(style.fontFamily),
      textLink(slide, mark('link')?.attrs?.href),
    ]
    return tag(name, attributes, own.join(''))
  }
  // Glow and shadow share one effect list, in which the format wants the glow first.
  const effects = (textGlow ? glow(textGlow) : '') + (textShadow ? shadowXml(WORD_SHADOW) : '')
  // The order is the format's own: outline, fill, effects, highlight, fonts, link. A strict reader
  // refuses the file if they are swapped. The effect list is written even when empty if there is a
  // layout, which switches off the effects the words would inherit.
  const children = [
    textLine && outline(textLine, Math.max(0.75, size / 40) * PX_PER_POINT),
    style.color || el.color
      ? solidFill(style.color ?? el.color, inkOf(slide, el))
      : themeFill(inkOf(slide, el), slide.colorNames),
    effects || slide.layout ? tag('a:effectLst', {}, effects) : '',
    highlight && tag('a:highlight', {}, colorXml(highlight.attrs?.color, 'FFFF00')),
    style.fontFamily || el.font || !slide.hasThemeFonts
      ? fontXml(style.fontFamily ?? el.font ?? (el.ph === 'title' ? theme.titleFont : theme.font))
      : themeFontXml(el.ph === 'title' ? 'mj' : 'mn'),
    textLink(slide, mark('link')?.attrs?.href),
  ]
  return tag(name, attributes, children.join(''))
}

/**
 * A paragraph outside lists says outright that it has no bullet, as it could otherwise inherit
 * one. For the others colour and size come before the sign or numbering, as the format demands.
 */
function bulletXml({ list, level }: Omit<Paragraph, 'node'>, own?: string): string {
  if (!list) return '<a:buNone/>'
  const { sign, color, percent } = bulletOf(own) ?? {}
  const isBullet = list.type === 'bulletList'
  // A numbered list takes the percentage only if the look names no sign, since a look with a sign
  // was meant for bullets and its size belongs to that sign.
  const isSized = percent && (isBullet || !sign)
  const scale = isSized ? tag('a:buSzPct', { val: (percent * WHOLE) / 100 }) : BULLET_SIZE
  const look = (color ? tag('a:buClr', {}, colorXml(color)) : '') + scale
  if (isBullet)
    return `${look}<a:buFont typeface="Arial"/>${tag('a:buChar', { char: sign ?? usualSign(level) })}`
  const { type = 1, start = 1 } = list.attrs ?? {}
  // A list that starts at 1 needs no start, as that is what the format assumes.
  const startAt = start > 1 ? within(start, 1, HIGHEST_START) : undefined
  return look + tag('a:buAutoNum', { type: NUMBERINGS[type] ?? NUMBERINGS[1], startAt })
}

/** An item stays beside its bullet; other paragraphs begin on the side of their box. */
function sideOf(
  slide: SlideContext,
  el: SlideElement,
  { node, list }: Paragraph,
  direction?: Direction,
): string | undefined {
  const boxRtl = runsRightToLeft(slide, el)
  const rtl = direction ? direction === 'rtl' : boxRtl
  // In a left-to-right box, a right-to-left item with `start` goes to the right, beside its
  // bullet, while a plain right-to-left paragraph stays on the left. `end` follows the box for
  // both.
  const sides: Record<string, string> = { start: (list ? rtl : boxRtl) ? 'r' : 'l', end: boxRtl ? 'l' : 'r' }
  const align = node.attrs?.textAlign ?? el.align ?? 'start'
  // Fixed sides are looked up first, then `start` and `end`; any other word gives no alignment.
  return ALIGNMENTS[align] ?? sides[align]
}

/** In hundredths of a point. */
const space = (name: string, val: number) => tag(name, {}, tag('a:spcPts', { val: within(val, 0, 158_400) }))

/** Its bullets too, but for those of the paragraph's own; a paragraph without one says so. */
function layoutProperties(slide: SlideContext, el: SlideElement, paragraph: Paragraph): string {
  // Writes only where the paragraph departs from its layout, in contrast to `paragraphProperties`,
  // which states everything.
  const { node, list, level } = paragraph
  const direction = lineDirection(node)
  // A plain paragraph in a body would inherit the bullet and indent of the layout's first level,
  // so both have to be cancelled.
  const isPlain = !list && el.ph === 'body'
  const { size = 18, levels } = el
  const { bullet, room: ownRoom } = node.attrs ?? {}
  // A room equal to that of the level is dropped, because the layout gives it already.
  const room = isPlain || ownRoom !== levels?.[level]?.room ? roomOf(ownRoom) : undefined
  const { start = 0, hang = 0 } = room ?? {}
  // Rooms are measured in hundredths of the type size: 150 at 18 points is 27 points.
  const lengthOf = (hundredths: number) => points((size * hundredths) / 100)
  const isAside = ['start', 'left'].includes(el.align ?? 'start')
  // The alignment can stay unsaid only if nothing sets it: neither the paragraph, nor its
  // direction, nor a box that is centred or set to the far side.
  const isUsual = !node.attrs?.textAlign && !direction && isAside
  const attributes = {
    ...((isPlain || room?.start !== undefined) && { marL: lengthOf(start), indent: -lengthOf(hang) }),
    lvl: level || undefined,
    algn: isUsual ? undefined : sideOf(slide, el, paragraph, direction),
    rtl: direction && Number(direction === 'rtl'),
  }
  // Titles and subtitles have none from their layout.
  const isPlainThere = el.ph !== 'body' || levels?.[level]?.plain
  // A bullet is written where the layout offers none, or where the paragraph's differs from that
  // of its level. Numbered lists are written regardless, further down.
  const isOwn = list && (isPlainThere || (bullet && bullet !== levels?.[level]?.bullet))
  const children = [
    list && room && space('a:spcBef', size * (room.before ?? 0)) + space('a:spcAft', size * room.after),
    (isPlain || isOwn || list?.type === 'orderedList') && bulletXml(paragraph, bullet),
  ]
  return tag('a:pPr', attributes, children.filter(Boolean).join(''))
}

/**
 * One step of a list: 21.6 points at a size of 18. Sizes over 300 count as 300, so a step never
 * passes 360 points.
 */
const indentOf = ({ list }: Pick<Paragraph, 'list'>, size: number) =>
  list ? points(Math.min(size, 300) * LIST_INDENT) : 0

const LIST_LEVELS = [0, 1, 2, 3, 4]

/** How words look that another program puts into an empty box, by the levels of its list. */
export function levelStyles(slide: SlideContext, box: NewElement, beginsList = false): string {
  const el = { id: '', ...box }
  // A body gets styles for five levels, any other box for its first alone.
  const styles = (box.ph === 'body' ? LIST_LEVELS : [0]).map(level => {
    // From the second level on there is a bullet in any case; the first has one only if the box
    // begins as a list.
    const paragraph = { node: {}, list: beginsList || level ? { type: 'bulletList' } : undefined, level }
    const indent = indentOf(paragraph, box.size ?? 18)
    const attributes = {
      marL: indent * (level + 1),
      indent: -indent,
      algn: sideOf(slide, el, paragraph),
      rtl: Number(runsRightToLeft(slide, el)),
    }
    const words = runProperties(slide, el, {}, 'a:defRPr')
    return tag(`a:lvl${level + 1}pPr`, attributes, bulletXml(paragraph) + words)
  })
  return styles.join('')
}

function paragraphProperties(slide: SlideContext, el: SlideElement, paragraph: Paragraph): string {
  // Three sources may set the indent, in this order: the room of the paragraph, the look the file
  // gives its items, and the step reckoned from the type size.
  const { node, list, level } = paragraph
  if (slide.asLayout) return layoutProperties(slide, el, paragraph)
  const { size = 18, lineHeight = slide.layout && 1 } = el // or its master's, as the room around them below
  const boxRtl = runsRightToLeft(slide, el)
  // A table cell is judged by its plain words, other text by its node, so the same words may go
  // through different rules in a cell and in a box.
  const direction = el.kind === 'table' ? cellDirection(plainText(node)) : lineDirection(node)
  const rtl = direction ? direction === 'rtl' : boxRtl
  const indent = indentOf(paragraph, size)
  const isItem = list?.type === 'bulletList' && el.ph === 'body'
  // Asked for bulleted items of a body alone; numbered lists and other boxes go without it.
  const own = isItem ? slide.file.itemLook?.(slide.fileLayout, level) : undefined
  const room = roomOf(node.attrs?.room)
  const start = room?.start
  const lengthOf = (hundredths: number) => points((size * hundredths) / 100)
  // The first line hangs back by one step to make place for the bullet. At 18 points, level 1 has
  // a margin of 43.2 and an indent of -21.6, so its bullet stands at 21.6.
  const attributes = {
    marL: start === undefined ? (own?.marL ?? indent * (level + 1)) : lengthOf(start),
    lvl: level || undefined,
    indent: start === undefined ? (own?.indent ?? -indent) : -lengthOf(room!.hang ?? 0),
    algn: sideOf(slide, el, paragraph, direction),
    rtl: Number(rtl),
  }
  const children = [
    lineHeight ? tag('a:lnSpc', {}, tag('a:spcPct', { val: Math.round(lineHeight * WHOLE) })) : '',
    (room || slide.layout) && space('a:spcBef', size * (room?.before ?? 0)),
    room
      ? space('a:spcAft', size * room.after)
      : list && el.kind !== 'table' && space('a:spcAft', 100 * size * ITEM_GAP),
    own?.bullet ?? bulletXml(paragraph, node.attrs?.bullet ?? el.levels?.[level]?.bullet),
  ]
  return tag('a:pPr', attributes, children.join(''))
}

/**
 * A run can't hold a line break, so text is cut at each newline and a break element is put between
 * the parts.
 */
function runXml(slide: SlideContext, el: SlideElement, node: RichText): string {
  const lineBreak = () => tag('a:br', {}, runProperties(slide, el, {}))
  if (node.type === 'hardBreak') return lineBreak()
  // An empty part writes no run, but its break remains: two newlines in a row between words give
  // run, break, break, run. Splitting yields at least one part, so the `reduce` needs no first
  // value.
  return (node.text ?? '')
    .split('\n')
    .map(line => line && `<a:r>${runProperties(slide, el, node)}<a:t>${escapeXml(line)}</a:t></a:r>`)
    .reduce((before, run) => before + lineBreak() + run)
}

/** What the level of an item gives its words. */
function levelLook({ levels, size = 18, color }: SlideElement, { list, level }: Paragraph) {
  // Undefined outside a list or for a level without a look; spread over the element, that changes
  // nothing.
  const look = list && levels?.[level]
  return look && { size: levelSize(size, look), color: look.color ?? color }
}

/**
 * Each paragraph is written as its properties, its runs and, if needed, the look of its end.
 */
export function paragraphsXml(slide: SlideContext, el: SlideElement, text: RichText = el.text ?? {}): string {
  const paragraphs = paragraphsIn(text)
  // A text body must hold at least one paragraph, even when there are no words.
  if (!paragraphs.length) paragraphs.push({ node: {}, level: 0 })
  return paragraphs
    .map(paragraph => {
      const { content = [] } = paragraph.node
      // The look of the level touches the words only. The properties below get the element itself,
      // so indents and gaps keep to the size of the box.
      const words = { ...el, ...levelLook(el, paragraph) }
      const runs = content.map(node => runXml(slide, words, node)).join('')
      // An empty paragraph, or one that ends in a break, has no run to give its last line a
      // height, so the look is stated at its end.
      const end = content.at(-1)?.type === 'text' ? '' : runProperties(slide, words, {}, 'a:endParaRPr')
      return `<a:p>${paragraphProperties(slide, el, paragraph)}${runs}${end}</a:p>`
    })
    .join('')
}

/** An automatic date, with the words of today. */
export const dateXml = (slide: SlideContext, el: SlideElement, format: DateFormat): string =>
  paragraphsXml(slide, el).replace(/<a:r>(.*?)<\/a:r>/s, (_all, words: string) =>
    tag('a:fld', { id: DATE_ID, type: DATE_FIELDS[format] }, words),
  )

/**
 * Finds a run whose words hold the sign for the slide's number. The first group is the look of the
 * run and can't reach past the start of its words, so a match never spans two runs.
 */
const NUMBERED = new RegExp(`<a:r>((?:(?!<a:t>).)*)<a:t>([^<]*)${NUMBER_SIGN}([^<]*)</a:t></a:r>`, 'g')

export function slideNumberXml(slide: SlideContext, el: SlideElement): string {
  // With words in the box, the sign is swapped for a field wherever it is matched; an empty box
  // gets one paragraph that is nothing but the field.
  if (!isEmptyText(el.text))
    return paragraphsXml(slide, el).replace(NUMBERED, (_all, look: string, ...words: string[]) => {
      // A run can't contain a field, so it is split in up to three: words before, number, words
      // after, all with the same look. A side without words writes nothing.
      const [before, after] = words.map(each => each && `<a:r>${look}<a:t>${each}</a:t></a:r>`)
      return (
        before + tag('a:fld', { id: FIELD_ID, type: 'slidenum' }, `${look}<a:t>${slide.number}</a:t>`) + after
      )
    })
  const content = `${runProperties(slide, el, {})}<a:t>${slide.number}</a:t>`
  const field = tag('a:fld', { id: FIELD_ID, type: 'slidenum' }, content)
  return `<a:p>${paragraphProperties(slide, el, { node: {}, level: 0 })}${field}</a:p>`
}
