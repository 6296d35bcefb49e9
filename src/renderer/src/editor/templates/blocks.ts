// What templates are built from. Their language is the interface's, which never changes while a page lives.
import { english } from '../../i18n'
import type { DocumentJson, MarkJson, NodeJson } from '../schema/json'
import { asPrompt } from '../schema/prompts'

export interface WordTemplate {
  id: string
  title: string
  description: string
  content: DocumentJson | null // null: the blank document
  categories: readonly string[]
}

export const T = (arabic: string, inEnglish: string): string => (english ? inEnglish : arabic)

export const BLUE = '#1f4e8c'
export const TEAL = '#0f6e6e'
export const GREEN = '#3f7d3a'
export const ORANGE = '#c55a11'
export const PLUM = '#7a2e7a'
export const RED = '#a8141c'
export const GREY = '#555555'

export const START = english ? 'left' : 'right'
export const center = { textAlign: 'center' }

interface Run {
  text: string
  b?: boolean
  i?: boolean
  color?: string
  size?: string // such as "30pt"
}
type Words = string | Run | (string | Run)[]
type Attrs = NodeJson['attrs']

function textNode({ text, b, i, color, size }: Run): NodeJson {
  const marks: MarkJson[] = []
  if (b) marks.push({ type: 'bold' })
  if (i) marks.push({ type: 'italic' })
  if (color || size)
    marks.push({ type: 'textStyle', attrs: { ...(color && { color }), ...(size && { fontSize: size }) } })
  return { type: 'text', text, ...(marks.length && { marks }) }
}

export function textBlock(type: string, words: Words, attrs: Attrs): NodeJson {
  const runs = [words].flat().map(run => (typeof run === 'string' ? { text: run } : run))
  const content = runs.filter(({ text }) => text).map(textNode)
  return { type, attrs, ...(content.length && { content }) }
}

export const p = (words: Words, attrs?: Attrs) =>
  textBlock('paragraph', words, { textAlign: START, ...attrs })
export const centered = (words: Words) => p(words, center)
export const heading = (level: number, text: string, color?: string) =>
  textBlock('heading', { text, color }, { level, textAlign: START })

/** What whoever begins with the template writes over. */
export const ask = (...blocks: (NodeJson | NodeJson[])[]) => blocks.flat().map(asPrompt)

export const gap = p('')
export const pageBreak: NodeJson = { type: 'pageBreak' }
// Its title is content of the document, and Arabic unless it is given.
export const tableOfContents: NodeJson = {
  type: 'tableOfContents',
  ...(english && { attrs: { title: 'Table of Contents' } }),
}

export const list = (type: 'bulletList' | 'orderedList', items: NodeJson[]): NodeJson => ({
  type,
  content: items.map(item => ({ type: 'listItem', content: [item] })),
})
export const bullets = (...items: string[]) =>
  list(
    'bulletList',
    items.map(item => p(item)),
  )
export const numbered = (...items: string[]) =>
  list(
    'orderedList',
    items.map(item => p(item)),
  )

const BAND_INSET = 14 // px between a band's edge and its words

/** A strip of colour across the page: with space between them, its lines would be stripes. */
export const band = (shading: string, lines: Words[], textAlign = START): NodeJson[] =>
  lines.map(line =>
    p(line, {
      shading,
      textAlign,
      spaceBefore: 0,
      spaceAfter: 0,
      textIndent: textAlign === START ? BAND_INSET : null,
    }),
  )

export const white = (text: string, size: string, b = true): Run => ({ text, size, b, color: '#ffffff' })
export const big = (text: string, color: string, size = '30pt'): Run => ({ text, color, size, b: true })

/** The first row holds the headings; shorter rows are filled with empty cells. */
export function table([head, ...body]: string[][], headColor: string, bandColor?: string): NodeJson {
  const cell = (type: string, words: Words, backgroundColor?: string): NodeJson => ({
    type,
    ...(backgroundColor && { attrs: { backgroundColor } }),
    content: [p(words)],
  })
  const rows = [
    head.map(text => cell('tableHeader', { text, b: true, color: '#ffffff' }, headColor)),
    ...body.map((row, i) =>
      head.map((_, column) => cell('tableCell', row[column] ?? '', i % 2 ? bandColor : undefined)),
    ),
  ]
  return { type: 'table', content: rows.map(content => ({ type: 'tableRow', content })) }
}

export const doc = (...blocks: (NodeJson | NodeJson[])[]): DocumentJson => ({
  type: 'doc',
  content: blocks.flat(),
})
