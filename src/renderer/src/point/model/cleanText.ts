// The cleaner of slide text: whatever comes in, what goes out is a document that the box editor can hold.

import {
  among,
  type Cleaner,
  flag,
  isRecord,
  matching,
  NEEDED,
  recordWith,
  within,
} from '../../../../common/cleaning'
import { bulletOf, bulletText } from './bullets'
import { roomOf, roomText } from './paragraphRoom'
import type { RichText, TextMark } from './records'
import { isSlideTextLink } from './richText'
import { color, fontList } from './safeValues'

type Attrs = Record<string, unknown>

const DEEPEST = 40 // nodes inside each other; a list in a list takes two

const href: Cleaner<string> = value =>
  typeof value === 'string' && isSlideTextLink(value) ? value : undefined
const fontSize = matching(/^\d{1,4}(\.\d+)?(pt|px|em|rem|%)$/)
const none = recordWith<Attrs>({})

const MARK_ATTRS: Record<string, Cleaner<Attrs>> = {
  bold: none,
  italic: none,
  underline: none,
  strike: none,
  link: recordWith<Attrs>({ href }, { href: NEEDED }),
  textStyle: recordWith<Attrs>({ color, fontFamily: fontList, fontSize }),
  highlight: recordWith<Attrs>({ color }),
  raised: recordWith<Attrs>({ by: within(-100, 100) }, { by: NEEDED }),
  capitals: recordWith<Attrs>({ kind: among('small', 'all') }, { kind: NEEDED }),
}
const paragraphAttrs = recordWith<Attrs>({
  textAlign: among('left', 'center', 'right', 'justify'),
  dir: among('rtl', 'ltr'),
  unseen: flag, // while a slide plays
  bullet: value => bulletText(bulletOf(value) ?? {}), // in place of the usual one
  room: value => (roomOf(value) ? roomText(roomOf(value)!) : undefined),
})
const numberingAttrs = recordWith<Attrs>({ start: within(0, 1e6), type: among('1', 'a', 'A', 'i', 'I') })

const withAttrs = (attrs?: Attrs) => (attrs && Object.keys(attrs).length ? { attrs } : {})
const recordsIn = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : [])

function cleanMarks(list: unknown): TextMark[] {
  const marks = new Map<string, TextMark>()
  for (const { type, attrs: stored } of recordsIn(list)) {
    if (typeof type !== 'string' || !Object.hasOwn(MARK_ATTRS, type)) continue
    const attrs = MARK_ATTRS[type](stored ?? {})
    if (!attrs || (type === 'textStyle' && !Object.keys(attrs).length)) continue
    marks.set(type, { type, ...withAttrs(attrs) })
  }
  return [...marks.values()]
}

const isInline = (node: Attrs) => node.type === 'text' || node.type === 'hardBreak'

function cleanInline(node: Attrs, depth: number): RichText[] {
  if (!isInline(node)) {
    return depth > DEEPEST ? [] : recordsIn(node.content).flatMap(child => cleanInline(child, depth + 1))
  }
  const marks = cleanMarks(node.marks)
  const marked = marks.length ? { marks } : {}
  if (node.type === 'hardBreak') return [{ type: 'hardBreak', ...marked }]
  return typeof node.text === 'string' && node.text ? [{ type: 'text', text: node.text, ...marked }] : []
}

function cleanParagraph(node: Attrs, depth: number): RichText {
  const content = cleanInline(node, depth)
  return {
    type: 'paragraph',
    ...withAttrs(paragraphAttrs(node.attrs)),
    ...(content.length > 0 && { content }),
  }
}

function cleanItem(node: Attrs, depth: number): RichText {
  const content = cleanBlock(node, depth)
  if (content[0]?.type !== 'paragraph') content.unshift({ type: 'paragraph' })
  return { type: 'listItem', content }
}

/** Kinds that slide text does not have, such as headings and quotations, give up their words as paragraphs. */
function cleanBlock(node: Attrs, depth: number): RichText[] {
  if (depth > DEEPEST) return []
  const { type } = node
  const children = recordsIn(node.content)
  if (type === 'bulletList' || type === 'orderedList') {
    const content = children.map(item => cleanItem(item, depth + 1))
    const attrs = type === 'orderedList' ? numberingAttrs(node.attrs) : undefined
    return content.length ? [{ type, ...withAttrs(attrs), content }] : []
  }
  if (type === 'paragraph' || isInline(node) || children.some(isInline)) return [cleanParagraph(node, depth)]
  return children.flatMap(child => cleanBlock(child, depth + 1))
}

export const cleanText: Cleaner<RichText> = value => {
  if (!isRecord(value)) return undefined
  const content = cleanBlock(value, 0)
  return { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
}

/** An editor's text and the stored one differ in the attributes that they spell out; this looks past that. */
export const sameText = (one?: RichText, other?: RichText): boolean =>
  one === other || JSON.stringify(cleanText(one ?? {})) === JSON.stringify(cleanText(other ?? {}))
