// Slide text as a record: reading its words, and making it from lines.

import type { RichText, TextMark } from './records'

export type TextLine = string | { text: string; bold?: boolean; color?: string; size?: number }

/** "#slide-" and a slide's id is a link into the deck. */
export const SLIDE_LINK = '#slide-'

export const isSlideTextLink = (href: string): boolean => /^(https?:|mailto:|#slide-)/i.test(href)

const HOLDS_LINES = ['doc', 'bulletList', 'orderedList', 'listItem']

export const emptyText = (): RichText => ({ type: 'doc', content: [{ type: 'paragraph' }] })

export function plainText(node?: RichText | null): string {
  if (!node) return ''
  if (node.type === 'text') return node.text ?? ''
  if (node.type === 'hardBreak') return '\n'
  return (node.content ?? []).map(plainText).join(HOLDS_LINES.includes(node.type ?? '') ? '\n' : '')
}

/** The paragraphs and headings, at any depth. */
export function paragraphsOf(node?: RichText): RichText[] {
  if (node?.type === 'paragraph' || node?.type === 'heading') return [node]
  return node?.content?.flatMap(paragraphsOf) ?? []
}

export const linesOf = (text?: RichText): string[] => paragraphsOf(text).map(plainText)

function firstRun(node?: RichText | null): RichText | undefined {
  if (!node || node.type === 'text') return node ?? undefined
  for (const child of node.content ?? []) {
    const run = firstRun(child)
    if (run) return run
  }
  return undefined
}

export const isEmptyText = (node?: RichText | null): boolean => !firstRun(node)

export const firstMarks = (node?: RichText | null): TextMark[] => firstRun(node)?.marks ?? []

const runsOf = (node?: RichText): RichText[] =>
  node?.type === 'text' ? [node] : (node?.content?.flatMap(runsOf) ?? [])

const isSized = ({ marks }: RichText) => !!marks?.some(({ attrs }) => attrs?.fontSize)

/** Every letter has a size that was chosen for it, so that the size of its box no longer counts. */
export function hasOwnSizes(text?: RichText): boolean {
  const runs = runsOf(text)
  return runs.length > 0 && runs.every(isSized)
}

/** Every letter has that mark. Not so of a text without letters. */
export function isAllMarked(text: RichText | undefined, type: string): boolean {
  const runs = runsOf(text)
  return runs.length > 0 && runs.every(({ marks }) => marks?.some(mark => mark.type === type))
}

export const hasMixedSizes = (text?: RichText): boolean => runsOf(text).some(isSized) && !hasOwnSizes(text)

/** The text with the marks of each run exchanged. */
export function mapMarks(node: RichText, change: (marks: TextMark[]) => TextMark[]): RichText {
  if (node.content) return { ...node, content: node.content.map(child => mapMarks(child, change)) }
  if (node.type !== 'text') return node
  const { marks: before = [], ...run } = node
  const marks = change(before)
  return marks.length ? { ...run, marks } : run
}

/** Its words have these looks from their box again, as "color" or "fontSize". */
export const withoutStyles = (text: RichText, ...names: string[]): RichText =>
  mapMarks(text, marks =>
    marks.flatMap(mark => {
      if (mark.type !== 'textStyle') return [mark]
      const attrs = Object.entries(mark.attrs ?? {}).filter(([name]) => !names.includes(name))
      return attrs.length ? [{ ...mark, attrs: Object.fromEntries(attrs) }] : []
    }),
  )

/** The text with the letters of each run exchanged. A run left without any is dropped; what stays keeps its identity. */
export function mapRuns(root: RichText, change: (text: string, run: number) => string): RichText {
  let run = 0
  const visit = (node: RichText): RichText => {
    if (node.type === 'text') {
      const text = change(node.text ?? '', run++)
      return text === node.text ? node : { ...node, text }
    }
    const { content: before = [], ...bare } = node
    const content = before.map(visit).filter(({ text }) => text !== '')
    if (content.length === before.length && content.every((child, i) => child === before[i])) return node
    return content.length ? { ...bare, content } : bare
  }
  return visit(root)
}

function paragraphOf(line: TextLine): RichText {
  const { text, bold, color, size }: Exclude<TextLine, string> =
    typeof line === 'string' ? { text: line } : line
  if (!text) return { type: 'paragraph' }
  const marks: TextMark[] = bold ? [{ type: 'bold' }] : []
  const attrs = { ...(color && { color }), ...(size && { fontSize: `${size}pt` }) }
  if (color || size) marks.push({ type: 'textStyle', attrs })
  return { type: 'paragraph', content: [{ type: 'text', text, ...(marks.length > 0 && { marks }) }] }
}

export function textOf(lines: readonly TextLine[], bullets = false): RichText {
  if (!lines.length) return emptyText()
  const paragraphs = lines.map(paragraphOf)
  if (!bullets) return { type: 'doc', content: paragraphs }
  const items = paragraphs.map(paragraph => ({ type: 'listItem', content: [paragraph] }))
  return { type: 'doc', content: [{ type: 'bulletList', content: items }] }
}
