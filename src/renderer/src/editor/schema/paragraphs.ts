// What paragraphs, headings and lists carry: Word's paragraph settings as attributes.
import { Extension } from '@tiptap/core'
import type { Fragment, Node as PmNode } from '@tiptap/pm/model'
import { emptyLookOf } from './emptyLook'
import { attributes, choice, flag, number, readNumber, style, text, unwritten, writtenTogether } from './html'
import { cssLength, lineFactor } from './lengths'
import { listOfLine, mayBeOpen, NUMBER_LEVELS, numberParts, numbersFrom } from './lineNumbers'
import { LOCKABLE } from './locks'
import { numberForm } from './numberForm'
import { numberLookStyle } from './numberLook'
import { tabStopsOf } from './tabStops'

const direction = () => ({
  dir: {
    default: 'auto',
    parseHTML: (element: HTMLElement) => element.getAttribute('dir')?.toLowerCase() || 'auto', // "RTL" in Word
    renderHTML: (attrs: Record<string, any>) => ({ dir: attrs.dir || 'auto' }),
  },
})

/** Set for one paragraph only: Enter does not carry them to the next. */
export const NOT_SPLIT: readonly string[] = [
  'gen',
  'caption',
  'pageBreakBefore',
  'dropCap',
  'dropLines',
  'prompt',
  'numberFrom',
  'formerLook',
  'formerNumber',
]

/** What follows the first part of a line in one of its own: no second caption, for one. */
export const restOf = ({ type, attrs }: PmNode, content?: Fragment): PmNode =>
  type.create(
    { ...attrs, ...Object.fromEntries(NOT_SPLIT.flatMap(name => (name in attrs ? [[name, null]] : []))) },
    content,
  )

/** Text as most lines are: a centred one may be a title, and a frame or a colour marks a warning. */
export const isRunningText = ({ type, attrs }: PmNode): boolean =>
  type.name === 'paragraph' &&
  attrs.textAlign !== 'center' &&
  !['gen', 'caption', 'border', 'shading'].some(name => attrs[name])

const BORDER_LINE = /^(\d+(?:\.\d+)?) (#[0-9a-f]{6})$/i

/** How wide in points, and the colour. */
export function borderLineOf(value: unknown): [width: number, color: string] {
  const [, points = '0.75', color = '#000000'] = BORDER_LINE.exec(String(value)) ?? []
  return [Number(points), color]
}

const COUNTERS: Record<string, string> = {
  decimalZero: 'decimal-leading-zero',
  lowerLetter: 'lower-alpha',
  upperLetter: 'upper-alpha',
  lowerRoman: 'lower-roman',
  upperRoman: 'upper-roman',
  hindiNumbers: 'arabic-indic',
  arabicAbjad: 'arabic-abjad',
  arabicAlpha: 'arabic-letters',
}

const counterOf = (list: string, level: number) => (list ? `${list}-${level}` : `heading${level}`)

/** They belong to the element around a text, so that lines in cells and boxes count together with all others. */
export function numberCounters(around: string, lists: readonly string[]): string {
  const counters = ['', ...lists].flatMap(list =>
    Array.from({ length: NUMBER_LEVELS }, (_, level) => counterOf(list, level)),
  )
  const all = counters.join(' ')
  return `${around} { counter-reset: ${all} }\n${around} [data-numbers-anew] { counter-set: ${all} }`
}

/** The browser counts the lines of each list and level. */
function lineNumberStyle(attrs: Record<string, any>): string {
  const { level, formats, text } = numberParts(attrs.numbered)
  const list = listOfLine(attrs)
  const counterOn = (at: number) => {
    const form = COUNTERS[formats[at]] ?? 'decimal'
    return `counter(${counterOf(list, at)}, ${form}${mayBeOpen(attrs, at) ? '-from-one' : ''})`
  }
  const content = text
    .split(/%(\d)/)
    .map((piece, i) => (i % 2 ? counterOn(Number(piece) - 1) : `"${piece.replace(/["\\\n;]/g, '')}"`))
  const from = numbersFrom(attrs).slice(0, level + 1)
  const set = Array.from({ length: NUMBER_LEVELS }, (_, at) =>
    at > level || at < from.length ? `${counterOf(list, at)} ${from[at] || 0}` : '',
  ).filter(Boolean)
  return [
    `--number: ${content.join(' ')}`,
    `counter-increment: ${counterOf(list, level)}`,
    `counter-set: ${set.join(' ') || 'none'}`,
  ].join('; ')
}

const numberLook = {
  ...text('data-number-look')('numberLook'),
  renderHTML: ({ numberLook }: Record<string, any>) =>
    numberLook ? { 'data-number-look': numberLook, style: numberLookStyle(numberLook) } : {},
}

/** The browser knows no single stops: it repeats the first, where words start at it. */
function tabSize({ tabStops, indent }: Record<string, any>) {
  const [first] = tabStopsOf(tabStops)
  const size = first?.align === 'left' ? Math.round(first.at - (Number(indent) || 0)) : 0
  return size > 0 ? { style: `tab-size: ${size}px` } : {}
}

/** Lines with Arabic letters have a height of their own, which gives way to this one. */
const exactLine = (key: string) => ({
  ...text('data-exact-line')(key),
  renderHTML: (attrs: Record<string, any>) => {
    if (!attrs.exactLine) return {}
    const [points, factor] = String(attrs.exactLine).split('/').map(Number)
    const isExact = points > 0 && factor === attrs.lineHeight
    return { 'data-exact-line': attrs.exactLine, ...(isExact && { style: `--line-height: ${points}pt` }) }
  },
})

/** The box begins where the first line does, when that is before the others. */
const border = (key: string) => ({
  ...text('data-border')(key),
  renderHTML: ({ border, indent, indentRight, textIndent }: Record<string, any>) => {
    if (!border) return {}
    const hang = border === 'box' ? Math.max(0, -Number(textIndent)) : 0
    const style = `--indent: ${Number(indent) || 0}px; --hang: ${hang}px`
    const isInset = border === 'box' && (indent || indentRight)
    return {
      'data-border': border,
      ...(isInset && { 'data-inset': '' }),
      ...(hang && { 'data-hangs': '', style }),
    }
  },
})

function paragraphAttributes() {
  const table = {
    ...direction(),
    ...attributes({
      indent: cssLength('margin-inline-start'),
      indentRight: cssLength('margin-inline-end'),
      textIndent: cssLength('text-indent'),
      spaceBefore: cssLength('margin-top'),
      spaceAfter: cssLength('margin-bottom'),
      lineHeight: lineFactor,
      // "14/1.27": lines 14 points high, as long as `lineHeight` is 1.27.
      exactLine,
      gen: text('data-gen'),
      caption: text('data-caption'),
      namedStyle: text('data-nstyle'),
      // Of the Word file that it came with: tells how letters of the other script look there (`styles/letterLooks.ts`).
      fileStyle: text('data-file-style'),
      keepLines: flag('data-keep-lines', 'true', null),
      noWidow: flag('data-allow-widows', 'true', null),
      keepNext: choice('data-keep-next'),
      pageBreakBefore: flag('data-page-before', 'true', null),
      suppressLineNumbers: flag('data-no-line-numbers', 'true', null),
      border,
      dropCap: text('data-drop-cap'),
      prompt: unwritten(), // `prompts.ts`
      formerLook: unwritten(), // `formerLook.ts`
      formerNumber: unwritten(), // `formerNumber.ts`
      // The list that a number counts in; none for that of the headings.
      numberList: text('data-number-list'),
      // "2.1": the numbers that a list begins with here.
      numberFrom: text('data-number-from'),
    }),
    shading: {
      default: null,
      parseHTML: (element: HTMLElement) => element.getAttribute('data-shading'),
      renderHTML: (attrs: Record<string, any>) =>
        attrs.shading ? { 'data-shading': attrs.shading, ...style('background-color', attrs.shading) } : {},
    },
    // "1.5 #c55a11": points and colour of the border.
    borderLine: {
      default: null,
      parseHTML: (element: HTMLElement) => element.getAttribute('data-border-line'),
      renderHTML: (attrs: Record<string, any>) => {
        const [, width, color] = BORDER_LINE.exec(attrs.borderLine ?? '') ?? []
        return width
          ? {
              'data-border-line': attrs.borderLine,
              style: `--border-width: ${width}pt; --border-color: ${color}; --border-line: ${width}pt solid ${color}`,
            }
          : {}
      },
    },
    // "1|decimal,decimal|%1.%2": the level of a line's number, the forms down to it, and what it shows (`lineNumbers.ts`).
    numbered: {
      default: null,
      parseHTML: (element: HTMLElement) => element.getAttribute('data-numbered'),
      renderHTML: (attrs: Record<string, any>) => {
        const { numbered, textIndent } = attrs
        if (!numbered) return {}
        const room = textIndent < 0 ? `; --number-room: ${-Number(textIndent)}px` : ''
        return { 'data-numbered': numbered, style: lineNumberStyle(attrs) + room }
      },
    },
    numberLook,
    emptyLook: {
      default: null,
      parseHTML: (element: HTMLElement) => element.getAttribute('data-empty-look'),
      renderHTML: (attrs: Record<string, any>) => {
        if (!attrs.emptyLook) return {}
        const { fontSize } = emptyLookOf(attrs.emptyLook)
        return { 'data-empty-look': attrs.emptyLook, ...(fontSize && style('font-size', fontSize)) }
      },
    },
    tabStops: {
      default: null,
      parseHTML: (element: HTMLElement) => element.getAttribute('data-tab-stops'),
      renderHTML: (attrs: Record<string, any>) =>
        attrs.tabStops ? { 'data-tab-stops': attrs.tabStops, ...tabSize(attrs) } : {},
    },
    dropLines: {
      default: null,
      parseHTML: (element: HTMLElement) => readNumber(element.getAttribute('data-drop-lines')) || null,
      renderHTML: (attrs: Record<string, any>) =>
        attrs.dropLines
          ? {
              'data-drop-lines': String(attrs.dropLines),
              style: `--drop-lines: ${Number(attrs.dropLines) || 3}`,
            }
          : {},
    },
  }
  return Object.fromEntries(
    Object.entries(writtenTogether(table)).map(([key, value]) => [
      key,
      NOT_SPLIT.includes(key) ? { ...value, keepOnSplit: false } : value,
    ]),
  )
}

const listStyle = {
  ...attributes({ listStyle: text('data-list-style') }).listStyle,
  renderHTML: (attrs: Record<string, any>) =>
    attrs.listStyle ? { 'data-list-style': attrs.listStyle, ...labelStyle(attrs.listStyle) } : {},
}

/** What a list that stands by itself on a deeper level repeats of the numbers above, as in 2.1: "2". */
const under = {
  ...attributes({ under: text('data-under') }).under,
  renderHTML: (attrs: Record<string, any>) =>
    /^\d+(\.\d+)*$/.test(attrs.under ?? '')
      ? { 'data-under': attrs.under, style: `--under: "${attrs.under}."` }
      : {},
}

/** The style sheet knows signs around a number, but no words; these also need room. */
function labelStyle(name: string) {
  const { before = '', after = '' } = numberForm(name) ?? {}
  if (!before.trim() && after.length < 2 && after !== ':' && after !== '–') return {}
  const letters = before.length + after.length + 3
  return {
    style: `--before: "${before}"; --after: "${after} "; --mark-room: max(40px, ${letters / 2}em); padding-inline-start: max(40px, ${letters / 2}em)`,
  }
}

export const ParagraphAttributes = Extension.create({
  name: 'paragraphAttributes',
  addGlobalAttributes: () => [
    { types: ['paragraph', 'heading'], attributes: paragraphAttributes() },
    { types: ['bulletList', 'orderedList', 'taskList'], attributes: direction() },
    // A copy is free.
    {
      types: [...LOCKABLE],
      attributes: { locked: { ...attributes({ locked: unwritten() }).locked, keepOnSplit: false } },
    },
    {
      types: ['bulletList', 'orderedList'],
      attributes: { listStyle, ...attributes({ indent: cssLength('margin-inline-start') }) },
    },
    // The first level, counted from this list, whose numbers have no stop behind them, as in 1. and 1.1.
    { types: ['orderedList'], attributes: attributes({ bareFrom: number('data-bare-from') }) },
    { types: ['orderedList'], attributes: { under } },
    { types: ['listItem'], attributes: { numberLook } },
  ],
})
