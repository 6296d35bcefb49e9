// Plain forms for files that know no lists and no tables of contents.
import { highest } from '../../../../common/longLists'
import { beginsDocument } from '../schema'
import { commentsOn } from '../schema/commented'
import type { NodeJson } from '../schema/json'
import { numberText } from '../schema/numberText'
import { contentsSide, ownSide } from '../schema/sides'
import { BULLETS } from './docx/names'
import { formOfLevel, fullStyle, styleParts } from './numbers'
import type { TocEntry } from './records'

const LEVEL_INDENT = 18 // px
const TITLE = 'جدول المحتويات'

export interface ListPlace {
  style: unknown // its own, or that of the list around it
  level: number // how many lists with that style lie around it
  /** The numbers of the items around it, for styles that repeat them. */
  path?: string
}

/** With the number of an item, `index` counted from 0. */
export const numberPath = ({ path }: ListPlace, index: number) => `${path ? `${path}.` : ''}${index + 1}`

/** What stands before an item; `index` counts from 0. */
export function listMarker(listType: string, index: number, checked: boolean, place?: ListPlace): string {
  if (listType === 'orderedList') {
    const { format, before, after } = formOfLevel(place?.style, place?.level ?? 0)
    // Also below another style: 1.1 under "Article 1".
    if (place?.path && styleParts(place.style).name === 'multilevel')
      return `${numberPath(place, index)}${after} `
    return `${before}${numberText(format, index + 1)}${after} `
  }
  if (listType === 'taskList') return checked ? '☑ ' : '☐ '
  const bullets = BULLETS[Object.hasOwn(BULLETS, String(place?.style)) ? String(place?.style) : 'disc']
  return `${bullets[(place?.level ?? 0) % bullets.length]} `
}

/** A copy in which ordinary paragraphs stand for each table of contents, with its pages at the lines' ends or after the words. */
export function expandToc<T extends NodeJson>(tree: T, toc: readonly TocEntry[], hasLeaders = false): T {
  let document = 0
  const expanded = <Node extends NodeJson>(node: Node): Node => {
    if (beginsDocument(node)) document++
    if (!node.content) return node
    const content = node.content.flatMap(child =>
      child.type === 'tableOfContents'
        ? tocParagraphs(child, headingsFor(toc, document), hasLeaders)
        : [expanded(child)],
    )
    return { ...node, content }
  }
  return expanded(tree)
}

/** What contents list in one of several documents, counted from 0. */
export const headingsFor = (toc: readonly TocEntry[], own = 0): readonly TocEntry[] =>
  toc.filter(({ document = 0 }) => document === own)

function tocParagraphs({ attrs = {} }: NodeJson, toc: readonly TocEntry[], hasLeaders: boolean): NodeJson[] {
  const title = String(attrs.title ?? TITLE)
  const depth = Number(attrs.levels) || 3
  const heading: NodeJson = {
    type: 'paragraph',
    attrs: { dir: ownSide(null, title) ?? 'rtl', spaceBefore: 16, spaceAfter: 8, suppressLineNumbers: true },
    content: [
      {
        type: 'text',
        text: title,
        marks: [{ type: 'bold' }, { type: 'textStyle', attrs: { fontSize: '14pt' } }],
      },
    ],
  }
  const shown = toc.filter(({ level }) => level <= depth)
  const dir = contentsSide(shown)
  const leader = { type: 'leaderTab', attrs: { leader: attrs.leader ?? 'dot' } }
  const plainText = (words: string): NodeJson => ({ type: 'text', text: words })
  const boldText = (words: string): NodeJson => ({ ...plainText(words), marks: [{ type: 'bold' }] })
  const contentOf = ({ level, text: words, page }: TocEntry): NodeJson[] => {
    const text = attrs.boldFirst && level === 1 ? boldText : plainText
    if (!hasLeaders) return [text(`${words}  ${page}`)]
    if (attrs.showPages === false) return [text(words)]
    return attrs.rightAlign === false ? [text(`${words} ${page}`)] : [text(words), leader, text(String(page))]
  }
  const comments = commentsOn({ attrs }).map(id => ({ type: 'comment', attrs: { id } }))
  const entries = shown.map(
    (entry, i): NodeJson => ({
      type: 'paragraph',
      attrs: {
        dir,
        suppressLineNumbers: true,
        ...(entry.level > 1 && { indent: (entry.level - 1) * LEVEL_INDENT }),
        ...(i < shown.length - 1 && { spaceAfter: 0 }),
      },
      content: contentOf(entry),
    }),
  )
  const lines = title ? [heading, ...entries] : entries
  // Those of all the contents stand at their first words.
  const [words] = lines[0]?.content ?? []
  if (words && comments.length) words.marks = [...(words.marks ?? []), ...comments]
  return lines
}

/** The place of a list's items; `around` is that of the list that it stands in. */
export const listPlace = ({ type, attrs }: NodeJson, around?: ListPlace): ListPlace =>
  attrs?.listStyle
    ? { style: fullStyle({ type, attrs }), level: 0, path: around?.path }
    : { style: around?.style, level: around ? around.level + 1 : 0, path: around?.path }

export interface GridCell {
  /** Nothing for a place that a cell above reaches into, and for a place that the row leaves open. */
  cell?: NodeJson
  covered: boolean
  column: number
  columns: number
  rows: number
}

/** What a cell says of the width of each column that it covers, in px; 0 where it says none. */
export function givenWidths({ cell, columns }: GridCell): number[] {
  const given = Array.isArray(cell?.attrs?.colwidth) ? cell.attrs.colwidth : []
  return Array.from({ length: columns }, (_, i) => Number(given[i]) || 0)
}

/** The places of a table row by row: what formats without merged cells of HTML's kind need to write one. */
export function tableGrid(table: NodeJson): { columns: number; rows: GridCell[][] } {
  const rows = table.content ?? []
  const spanOf = (cell: NodeJson, name: string) => Math.max(1, Number(cell.attrs?.[name]) || 1)
  const widthOf = ({ content = [] }: NodeJson) =>
    content.reduce((sum, cell) => sum + spanOf(cell, 'colspan'), 0)
  const columns = Math.max(1, highest(rows.map(widthOf)))
  const covered = new Array<number>(columns).fill(0) // rows still covered from above
  const grid = rows.map((row, r) => {
    const left = [...(row.content ?? [])]
    const cells: GridCell[] = []
    for (let column = 0; column < columns; ) {
      if (covered[column] > 0) {
        covered[column]--
        cells.push({ covered: true, column, columns: 1, rows: 1 })
        column++
        continue
      }
      const cell = left.shift()
      const free = covered.findIndex((count, at) => at > column && count > 0)
      const room = (free < 0 ? columns : free) - column
      const width = cell ? Math.min(spanOf(cell, 'colspan'), room) : 1
      const height = cell ? Math.min(spanOf(cell, 'rowspan'), rows.length - r) : 1
      covered.fill(height - 1, column, column + width)
      cells.push({ cell, covered: false, column, columns: width, rows: height })
      column += width
    }
    return cells
  })
  return { columns, rows: grid }
}

/** How wide the columns of a table are in a line so long, in px: of one that fills it, as they were seen or by their shares. */
export function columnWidths(table: NodeJson, line: number): number[] {
  const { columns, rows } = tableGrid(table)
  const given = rows[0]?.flatMap(givenWidths) ?? []
  const isSized = given.length === columns && given.every(width => width > 0)
  if (isSized && (table.attrs?.fit !== 'window' || table.seen?.narrowed)) return given
  const shares = isSized ? given : new Array<number>(columns).fill(1)
  const room = Math.max(columns, line - (Number(table.attrs?.tableIndent) || 0))
  const total = shares.reduce((sum, share) => sum + share, 0)
  return shares.map(share => (share * room) / total)
}

/** What its cells say, or how high it stands on the page for its upright words. In px; 0 where it grows by itself. */
export function rowHeight({ content = [], seen }: NodeJson): { height: number; isLeast: boolean } {
  const { cellHeight, heightRule } = content[0]?.attrs ?? {}
  const height = Number(cellHeight) || 0
  return { height: Math.max(height, seen?.height ?? 0), isLeast: heightRule === 'atLeast' || !height }
}

type SpaceName = 'spaceBefore' | 'spaceAfter'

/** What stands alone in its cell, a paragraph or a list, has no space around it but what this line of it is given itself. */
export function lineAlone(content: readonly NodeJson[]): { line: NodeJson; spaces: SpaceName[] } | null {
  const [only] = content
  if (content.length !== 1) return null
  if (only.type === 'paragraph') return { line: only, spaces: ['spaceBefore', 'spaceAfter'] }
  let line: NodeJson | undefined = only
  while (line && /(List|Item)$/.test(line.type)) line = line.content?.at(-1)
  return line !== only && line?.type === 'paragraph' ? { line, spaces: ['spaceAfter'] } : null
}

/** Says so for files, whose styles give space to all lines. */
export function withoutSpace(
  content: readonly NodeJson[],
  isWanted: (name: SpaceName) => boolean = () => true,
): readonly NodeJson[] {
  const { line, spaces } = lineAlone(content) ?? {}
  const missing = spaces?.filter(name => line!.attrs?.[name] == null && isWanted(name))
  if (!missing?.length) return content
  const attrs = { ...line!.attrs, ...Object.fromEntries(missing.map(name => [name, 0])) }
  const settled = (node: NodeJson): NodeJson =>
    node === line
      ? { ...node, attrs }
      : { ...node, content: node.content!.with(-1, settled(node.content!.at(-1)!)) }
  return content.map(settled)
}

const standsBetween = ({ type, attrs }: NodeJson) =>
  type === 'image' && attrs?.wrapType === 'topBottom' && typeof attrs.posX !== 'number'

/** A paragraph with each picture that stands between its lines in a paragraph of its own before it. */
export function withPicturesBefore(paragraph: NodeJson): NodeJson[] {
  const { content = [] } = paragraph
  const pictures = content.filter(standsBetween)
  if (!pictures.length) return [paragraph]
  const rest = content.filter(node => !standsBetween(node))
  const attrs = { textAlign: 'center', dir: paragraph.attrs?.dir, keepNext: rest.length > 0 }
  return [
    ...pictures.map((picture): NodeJson => ({ type: 'paragraph', attrs, content: [picture] })),
    ...(rest.length ? [{ ...paragraph, content: rest }] : []),
  ]
}
