// Slide text as markup, element for element as the box editor draws it. The start screen shows slides too, and so
// does without the editing framework.

import { cleanText, type RichText, type TextMark } from '../../model'
import { capitalsStyle } from '../../text/capitals'
import { lineDirection } from '../../text/direction'
import { paragraphStyle } from '../../text/lineSize'
import { isBlankItem, listMarkStyle } from '../../text/listMarks'
import { raisedStyle, raisedTag } from '../../text/raised'

type Attrs = Record<string, any>
type Tag = [name: string, attributes?: Attrs]

const escaped = (text: unknown) => String(text).replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`)
const given = (values: Attrs) =>
  Object.entries(values).filter(([, value]) => value !== undefined && value !== '')
const css = (rules: Attrs) =>
  given(rules)
    .map(rule => rule.join(': '))
    .join('; ')

const MARK_TAGS: Record<string, (attrs: Attrs) => Tag> = {
  bold: () => ['strong'],
  italic: () => ['em'],
  underline: () => ['u'],
  strike: () => ['s'],
  link: ({ href }) => ['a', { href, tabindex: -1, draggable: false }],
  textStyle: ({ color, fontFamily, fontSize }) => [
    'span',
    { style: css({ color, 'font-family': fontFamily, 'font-size': fontSize }) },
  ],
  highlight: ({ color }) => ['mark', { style: css({ 'background-color': color }) }],
  raised: ({ by }) => [raisedTag(by), { style: raisedStyle(by) }],
  capitals: ({ kind }) => ['span', { style: capitalsStyle(kind) }],
}

/** Of a point that waits, and of one that may stand inside it. */
const VISIBILITY = new Map<unknown, string>([
  [true, 'hidden'],
  [false, 'visible'],
])

const BLOCK_TAGS: Record<string, (attrs: Attrs, node: RichText) => Tag> = {
  paragraph: ({ textAlign, unseen }, node) => [
    'p',
    {
      dir: lineDirection(node),
      style: [css({ 'text-align': textAlign, visibility: VISIBILITY.get(unseen) }), paragraphStyle(node)]
        .filter(Boolean)
        .join('; '),
    },
  ],
  bulletList: () => ['ul'],
  // Style sheets cannot tell "a" from "A" in `type`.
  orderedList: ({ start, type }) => ['ol', { start, type, 'data-numbers': type }],
  listItem: (_attrs, node) => {
    const visibility = VISIBILITY.get(node.content?.[0]?.attrs?.unseen)
    const style = [listMarkStyle(node), css({ visibility })].filter(Boolean).join('; ')
    return ['li', { dir: lineDirection(node), style, 'data-blank': isBlankItem(node) || undefined }]
  },
}

function wrap([name, attributes = {}]: Tag, inner: string): string {
  const written = given(attributes).map(([key, value]) => ` ${key}="${escaped(value)}"`)
  return `<${name}${written.join('')}>${inner}</${name}>`
}

const marked = (inner: string, { type, attrs = {} }: TextMark) => wrap(MARK_TAGS[type](attrs), inner)

function htmlOf(node: RichText): string {
  const { type = '', attrs = {}, content = [], marks = [] } = node
  if (type === 'hardBreak') return '<br>'
  // What is raised takes its size from the marks around it.
  if (type === 'text') {
    const isRaised = (mark: TextMark) => Number(mark.type === 'raised')
    return marks.toSorted((a, b) => isRaised(a) - isRaised(b)).reduceRight(marked, escaped(node.text))
  }
  // A last line without words has no height unless a break ends it.
  const end = type === 'paragraph' && content.at(-1)?.type !== 'text' ? '<br>' : ''
  const inner = content.map(htmlOf).join('') + end
  return type === 'doc' ? inner : wrap(BLOCK_TAGS[type](attrs, node), inner)
}

const cache = new WeakMap<RichText, string>()

export function textHtml(text: RichText): string {
  if (!cache.has(text)) cache.set(text, htmlOf(cleanText(text)!))
  return cache.get(text)!
}
