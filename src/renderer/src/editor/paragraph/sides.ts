// Which way a text runs, by its letters. Screen and files both ask here, so that they agree.
import type { NodeJson } from '../schema/json'

export type Side = 'rtl' | 'ltr'

const RTL = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/
const WITH_DIRECTION =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeffA-Za-z\u00c0-\u024f\u0370-\u03ff\u0400-\u04ff]/
/** What gives a line of `dir="auto"` its direction: letters and the two direction marks, but no digits of any script. */
const STRONG = /[\p{L}\u200e\u200f]/u

const CONTAINERS = new Set(['bulletList', 'orderedList', 'taskList', 'blockquote', 'table'])

export const isContainer = (type: string): boolean => CONTAINERS.has(type)
export const isParagraph = (type: string): boolean => type === 'paragraph' || type === 'heading'

export const hasRtlLetters = (text: string): boolean => RTL.test(text)

/** By the first letter that has a direction; a text without one is Arabic. */
export function containerIsRtl(text: string): boolean {
  const letter = WITH_DIRECTION.exec(text)
  return !letter || RTL.test(letter[0])
}

const stated = (dir: unknown): Side | null => (dir === 'rtl' || dir === 'ltr' ? dir : null)

/** Of a table, list or quotation: its `dir`, else its text decides. */
export const containerSide = (dir: unknown, text: string): Side =>
  stated(dir) ?? (containerIsRtl(text) ? 'rtl' : 'ltr')

/** Of a paragraph: its `dir`, else its first letter. None for digits and signs alone. */
export function ownSide(dir: unknown, text: string): Side | null {
  const letter = STRONG.exec(text)?.[0]
  return stated(dir) ?? (letter ? (RTL.test(letter) || letter === '\u200f' ? 'rtl' : 'ltr') : null)
}

/** Of a live date its language; null for all else in a line. */
export function dateSide(type: string, attrs: Record<string, unknown> = {}): Side | null {
  if (type !== 'docField' || attrs.kind !== 'date') return null
  const language = String(attrs.format).split('-')[0]
  return language === 'en' ? 'ltr' : language === 'ar' ? 'rtl' : null
}

/** How an empty paragraph runs, and one without letters at the start of a document. */
export const FIRST_SIDE: Side = 'rtl'

/** A node's own text, or that of everything in it. */
export function textOf(node: NodeJson): string {
  return node.text ?? node.content?.map(textOf).join('') ?? ''
}

/**
 * A copy in which `dir` is written where the screen works it out: on containers, and on paragraphs of digits, signs or
 * pictures alone. These run like their container, else like a live date in them or the paragraph before them.
 */
export function withDirections<Doc extends NodeJson>(doc: Doc): Doc {
  const copy = (node: NodeJson): NodeJson =>
    node.content && !isParagraph(node.type) ? { ...node, content: node.content.map(copy) } : { ...node }
  const directed = copy(doc)
  visitSides(directed, (node, side) => {
    node.attrs = { ...node.attrs, dir: side }
    return side
  })
  return directed as Doc
}

/**
 * Tells each container and each paragraph without a side of its own how the screen would run it. `settle` answers how
 * it runs after all, which those inside and after it follow.
 */
export function visitSides(doc: NodeJson, settle: (node: NodeJson, side: Side) => Side): void {
  let before = FIRST_SIDE
  const visit = (node: NodeJson, around: Side | null): void => {
    const { type, attrs, content = [] } = node
    if (isParagraph(type)) {
      if (!content.length) return
      const date = content.map(child => dateSide(child.type, child.attrs)).findLast(Boolean)
      const side = ownSide(attrs?.dir, textOf(node)) ?? settle(node, around ?? date ?? before)
      if (!around) before = side
      return
    }
    const side = isContainer(type) ? settle(node, containerSide(attrs?.dir, textOf(node))) : around
    for (const child of content) visit(child, side)
  }
  visit(doc, null)
}
