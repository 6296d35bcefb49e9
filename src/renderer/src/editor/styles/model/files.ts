// Named styles in files: as paragraph styles of a Word file, or written out on every paragraph.

import { withoutGaps } from '../../../../../common/cleaning'
import type { DocumentJson, MarkJson, NodeJson } from '../../schema/json'
import { isBuiltIn, type NamedStyle, type StyleAlignment, userStyles } from './named'

/** A paragraph style in Word's own units, ready to be written into the style part. */
export interface WordParagraphStyle {
  id: string
  name: string
  basedOn: string
  next: string
  quickFormat: boolean
  run: {
    font?: string
    size?: number // half-points, also for complex scripts; so are the two below
    bold?: boolean
    italic?: boolean
    underline?: 'single'
    color?: string // six digits, upper case
  }
  paragraph: {
    before?: number // twentieths of a point, as are `after` and `indentStart`
    after?: number
    line?: number // 240ths of a line, automatic rule
    indentStart?: number
    shading?: string // six digits, upper case
    align?: StyleAlignment
  }
}

const TWENTIETHS_PER_PIXEL = 15
const PIXELS_PER_POINT = 4 / 3

/** The id under which a Word file knows a user's style. */
export const wordStyleId = (id: string) => `NS${id}`

export function wordParagraphStyles(styles: readonly NamedStyle[]): WordParagraphStyle[] {
  return userStyles(styles).map(style => {
    const id = wordStyleId(style.id)
    return {
      id,
      name: style.name,
      basedOn: 'Normal',
      next: id,
      quickFormat: true,
      run: withoutGaps({
        font: style.font,
        size: scaled(style.size, 2),
        bold: style.bold,
        italic: style.italic,
        underline: style.underline ? ('single' as const) : undefined,
        color: style.color?.slice(1).toUpperCase(),
      }),
      paragraph: withoutGaps({
        before: scaled(style.before, 20),
        after: scaled(style.after, 20),
        line: scaled(style.line, 240),
        indentStart: scaled(style.indent, TWENTIETHS_PER_PIXEL),
        shading: style.shading?.slice(1).toUpperCase(),
        align: style.align,
      }),
    }
  })
}

const scaled = (value: number | undefined, by: number) =>
  value === undefined ? undefined : Math.round(value * by)

/**
 * Puts each style's alignment on its paragraphs that have none of their own. In a Word file left and right follow the
 * paragraph's direction, so that of the style alone would take some to the other side.
 */
export function withStyleAlignment(doc: DocumentJson, styles: readonly NamedStyle[]): DocumentJson {
  const alignments = new Map(styles.flatMap(({ id, align }) => (align ? [[id, align]] : [])))
  if (!alignments.size) return doc
  const walk = <T extends NodeJson>(node: T): T => {
    const align = alignedAs(node)
      .map(id => alignments.get(id))
      .find(Boolean)
    const attrs = align && !node.attrs?.textAlign ? { ...node.attrs, textAlign: align } : node.attrs
    return { ...node, ...(attrs && { attrs }), ...(node.content && { content: node.content.map(walk) }) }
  }
  return walk(doc)
}

/** The styles that may say how it is aligned, the nearest first. */
function alignedAs(node: NodeJson): string[] {
  if (node.type === 'heading') return [`h${node.attrs?.level}`]
  const id = node.type === 'paragraph' ? node.attrs?.namedStyle : null
  return node.type === 'paragraph' ? [...(id && !isBuiltIn(id) ? [id] : []), 'p'] : []
}

/** Writes every user style out on its paragraphs, for formats that know no styles. */
export function flattenNamedStyles(doc: DocumentJson, styles: readonly NamedStyle[]): DocumentJson {
  const byId = new Map(userStyles(styles).map(style => [style.id, style]))
  if (!byId.size) return doc
  const walk = <T extends NodeJson>(node: T): T => {
    const style = node.type === 'paragraph' ? byId.get(node.attrs?.namedStyle) : undefined
    if (style) return dressParagraph(node, style)
    return node.content ? { ...node, content: node.content.map(walk) } : { ...node }
  }
  return walk(doc)
}

function dressParagraph<T extends NodeJson>(node: T, style: NamedStyle): T {
  const own = node.attrs ?? {}
  const look = {
    spaceBefore: scaled(style.before, PIXELS_PER_POINT),
    spaceAfter: scaled(style.after, PIXELS_PER_POINT),
    lineHeight: style.line,
    indent: style.indent,
    textAlign: style.align,
    shading: style.shading,
  }
  const attrs: Record<string, unknown> = { ...own, namedStyle: null }
  for (const [name, value] of Object.entries(look)) attrs[name] = firstSet(own[name], value)
  return {
    ...node,
    attrs,
    ...(node.content && { content: node.content.map(child => dressText(child, style)) }),
  }
}

const firstSet = (own: unknown, value: unknown) =>
  (own === null || own === '' ? undefined : own) ?? value ?? null

/** Attributes of text that does without what its style has. */
const REFUSALS = { bold: 'fontWeight', italic: 'fontStyle', underline: '' }

function dressText(node: NodeJson, style: NamedStyle): NodeJson {
  if (node.type !== 'text') return node
  const marks: MarkJson[] = [...(node.marks ?? [])]
  for (const type of ['bold', 'italic', 'underline'] as const)
    if (style[type] && !marks.some(mark => mark.type === type || mark.attrs?.[REFUSALS[type]]))
      marks.push({ type })
  if (style.font || style.size !== undefined || style.color) {
    const at = marks.findIndex(mark => mark.type === 'textStyle')
    const own = marks[at]?.attrs ?? {}
    const attrs = {
      ...own,
      fontFamily: firstSet(own.fontFamily, style.font),
      fontSize: firstSet(own.fontSize, style.size === undefined ? null : `${style.size}pt`),
      color: firstSet(own.color, style.color),
    }
    marks.splice(at < 0 ? marks.length : at, 1, { type: 'textStyle', attrs })
  }
  return marks.length ? { ...node, marks } : node
}
