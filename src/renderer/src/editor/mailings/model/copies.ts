// The copies of a merge on their way out: joined into one document, or named as files.
import { type DocumentJson, emptyDocument, type MarkJson, type NodeJson } from '../../schema/json'
import { textOf } from '../../schema/sides'
import { effectiveMatch } from './addressBlock'
import type { MergeCopy } from './engine'
import { endOfLetter, inLetter, type LetterSections } from './letterheads'
import type { MergeType } from './mergeNodes'

const LONGEST_BOOKMARK = 40 // letters that Word files keep

const bookmarksIn = (node: NodeJson): string[] =>
  node.type === 'bookmark' ? [String(node.attrs?.name)] : (node.content?.flatMap(bookmarksIn) ?? [])

function freeBookmark(name: string, copy: number, taken: Set<string>): string {
  let free = name
  for (let number = copy + 1; taken.has(free); number++)
    free = `${name.slice(0, LONGEST_BOOKMARK - 1 - String(number).length)}_${number}`
  taken.add(free)
  return free
}

/** With notes of its own and renamed bookmarks, which its references and links follow. */
function renewed(node: NodeJson, names: ReadonlyMap<string, string>): NodeJson {
  const { type, attrs = {}, content, marks } = node
  const follow = (mark: MarkJson): MarkJson => {
    const href = mark.type === 'link' ? String(mark.attrs?.href) : ''
    const name = href.startsWith('#') && names.get(href.slice(1))
    return name ? { ...mark, attrs: { ...mark.attrs, href: `#${name}` } } : mark
  }
  const copy = { ...node }
  if (content) copy.content = content.map(child => renewed(child, names))
  if (marks) copy.marks = marks.map(follow)
  if (type === 'bookmark') copy.attrs = { ...attrs, name: names.get(attrs.name) ?? attrs.name }
  if (type === 'crossRef') copy.attrs = { ...attrs, target: names.get(attrs.target) ?? attrs.target }
  if (type === 'noteRef')
    copy.attrs = { ...attrs, id: crypto.randomUUID(), content: renewedNote(attrs.content, names) }
  return copy
}

function renewedNote(content: string, names: ReadonlyMap<string, string>): string {
  if (!content || !names.size) return content
  try {
    return JSON.stringify(renewed(JSON.parse(content), names))
  } catch {
    return content // a damaged note holds no references
  }
}

export const runsOn = (type: MergeType | ''): boolean => type === 'directory' || type === 'labels'

const isBlankLine = ({ type, content }: NodeJson) => type === 'paragraph' && !content?.length

/** The entries of a directory that are rows: each is a table and the line that every document has below one. */
function inOneTable(blocks: readonly NodeJson[]): readonly NodeJson[] {
  const isRow = ({ type }: NodeJson, at: number) => (at % 2 ? isBlankLine(blocks[at]) : type === 'table')
  if (!blocks.length || !blocks.every(isRow)) return blocks
  return [
    { ...blocks[0], content: blocks.flatMap(({ type, content }) => (type === 'table' ? content! : [])) },
    blocks.at(-1)!,
  ]
}

export function joinCopies(
  copies: readonly MergeCopy[],
  type: MergeType | '',
  sections: LetterSections | null = null,
): DocumentJson {
  const taken = new Set<string>()
  const joined = copies.flatMap(({ doc }, at) => {
    const names = new Map(bookmarksIn(doc).map(name => [name, freeBookmark(name, at, taken)]))
    const blocks = doc.content.map(block => (at ? renewed(block, names) : block))
    if (type === 'labels' && isBlankLine(blocks.at(-1)!) && at < copies.length - 1) blocks.pop()
    if (runsOn(type)) return blocks
    const own = sections ? blocks.map(block => inLetter(block, at)) : blocks
    const { type: kind, attrs } = sections ? endOfLetter(sections, at - 1) : { type: 'pageBreak' }
    return at ? [{ type: kind, attrs: { ...attrs, numbersAnew: true } }, ...own] : own
  })
  const content = type === 'directory' ? inOneTable(joined) : joined
  return content.length ? { type: 'doc', content: [...content] } : emptyDocument()
}

const headingsIn = (node: NodeJson): NodeJson[] =>
  node.type === 'heading' ? [node] : (node.content?.flatMap(headingsIn) ?? [])

/** The main document's contents for a copy, whose headings have their fields filled in. */
export function copyContents<Entry extends { text: string }>(
  contents: readonly Entry[],
  { doc }: Pick<MergeCopy, 'doc'>,
): readonly Entry[] {
  const headings = headingsIn(doc).filter(heading => textOf(heading).trim())
  if (headings.length !== contents.length) return contents
  // A number in front of it comes from the list, not from its words.
  return contents.map((entry, i) =>
    headings[i].attrs?.numbered ? entry : { ...entry, text: textOf(headings[i]).trim() },
  )
}

export const nameColumn = (columns: readonly string[]): string =>
  effectiveMatch(columns).first || (columns[0] ?? '')

/** Its number is that of the recipient: a letter made anew takes the place of the old one. */
export function fileNameFor({ record, index }: MergeCopy, column: string): string {
  const name = (record[column] ?? '').replace(/[\\/:*?"<>|\r\n\t]/g, ' ').trim()
  return `${String(index + 1).padStart(3, '0')} ${name.slice(0, 60)}`.trim()
}
