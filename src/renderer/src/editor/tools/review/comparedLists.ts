// The lists of a compared text whose lines are numbered one by one. Each reading of a file names them in its own way; the
// comparison counts them by the names that the original has.
import type { DocLayout } from '../../pageLayout'
import type { DocumentJson, NodeJson } from '../../schema'
import { listOfLine, NUMBER_ATTRIBUTES, numberParts } from '../../schema/lineNumbers'
import { levelApart } from '../../schema/numberForm'
import { wordsOf } from './comparedLooks'

type Attrs = Record<string, any>

interface Side {
  content: DocumentJson
  layout: Partial<DocLayout>
}

const isList = ({ type }: NodeJson) => /List$/.test(type)

function numberedLines(node: NodeJson): NodeJson[] {
  if (node.attrs?.numbered) return [node]
  return node.content?.flatMap(numberedLines) ?? []
}

/** By the names in `other`: a list is the original's with which it shares most lines. A new one gets a name that is free. */
function namesIn(original: readonly NodeJson[], other: readonly NodeJson[]): Map<string, string> {
  const listOf = ({ attrs = {} }: NodeJson) => listOfLine(attrs)
  const own = new Map(original.map(line => [wordsOf(line), listOf(line)]))
  const shared = new Map<string, { name: string; was: string; count: number }>()
  for (const line of other) {
    const was = own.get(wordsOf(line))
    if (was === undefined) continue
    const name = listOf(line)
    const pair = shared.get(`${name} ${was}`) ?? { name, was, count: 0 }
    pair.count++
    shared.set(`${name} ${was}`, pair)
  }
  const names = new Map<string, string>()
  const taken = new Set<string>()
  for (const { name, was } of [...shared.values()].sort((a, b) => b.count - a.count)) {
    if (names.has(name) || taken.has(was)) continue
    names.set(name, was)
    taken.add(was)
  }
  for (const list of original.map(listOf)) taken.add(list)
  for (const name of other.map(listOf)) {
    if (names.has(name)) continue
    let free = name
    for (let i = 1; taken.has(free); i++) free = `${name || 'list'}_${i}`
    names.set(name, free)
    taken.add(free)
  }
  return names
}

/** What makes a line a clause of that list, by levels. */
function clauseLevels({ content, layout }: Side, list: string): Map<number, NodeJson['attrs']> {
  const lines = numberedLines(content).filter(({ type }) => type === 'paragraph')
  const levels = (layout.numberLevels ?? []).filter(({ heading }) => !heading)
  const all = [...levels, ...lines.map(({ attrs = {} }) => attrs)].filter(one => listOfLine(one) === list)
  return new Map(
    all.map(attrs => {
      const number = [...NUMBER_ATTRIBUTES, 'indent', 'textIndent'].map(name => [
        name,
        (attrs as Attrs)[name],
      ])
      return [numberParts(attrs.numbered).level, { ...Object.fromEntries(number), numberFrom: undefined }]
    }),
  )
}

/** The lines of a list as clauses on those levels; null where it has others, or bullets. */
function asClauses(
  list: NodeJson,
  levels: ReadonlyMap<number, Attrs | undefined>,
  at = 0,
): NodeJson[] | null {
  const number = levels.get(at)
  if (list.type !== 'orderedList' || !number) return null
  const lines: NodeJson[] = []
  for (const { content: [first, ...others] = [] } of list.content ?? []) {
    if (first?.type !== 'paragraph') return null
    const spaceAfter = first.attrs?.spaceAfter ?? 0 // items have none by themselves
    lines.push({ ...first, attrs: { ...first.attrs, ...number, spaceAfter } })
    for (const node of others) {
      const inner = isList(node) ? asClauses(node, levels, at + 1) : [node]
      if (!inner) return null
      lines.push(...inner)
    }
  }
  return lines
}

/** The lines of items that have their numbers. */
const itemLines = ({ type, content = [] }: NodeJson): NodeJson[] =>
  type === 'listItem'
    ? [...content.slice(0, 1), ...content.slice(1).flatMap(itemLines)]
    : content.flatMap(itemLines)

/**
 * One free line between the clauses of a Word file decides whether they are read as a list. Lists of which most lines are clauses in
 * the other text are compared as such.
 */
export function withClausesOf(other: Side, text: Side): DocumentJson {
  const clauses = new Map<string, string>()
  for (const line of numberedLines(other.content))
    if (line.type === 'paragraph' && wordsOf(line)) clauses.set(wordsOf(line), listOfLine(line.attrs!))
  if (!clauses.size) return text.content
  const items = new Set(itemLines(other.content).map(wordsOf))
  const visit = (node: NodeJson): NodeJson[] => {
    if (!isList(node)) return [node.content ? { ...node, content: node.content.flatMap(visit) } : node]
    const words = itemLines(node).map(wordsOf)
    const lists = words.flatMap(line => clauses.get(line) ?? [])
    const isOther = lists.length > words.filter(line => items.has(line)).length
    const lines = isOther ? asClauses(node, clauseLevels(other, lists[0]), levelApart(node)) : null
    return lines ?? [node]
  }
  return { ...text.content, content: text.content.content.flatMap(visit) }
}

/** The text of `other` with the original's names, and the levels of the lists of both. */
export function withListsOf(
  original: Side,
  other: Side,
): { content: DocumentJson; numberLevels: DocLayout['numberLevels'] } {
  const names = namesIn(numberedLines(original.content), numberedLines(other.content))
  const named = <Attrs extends object>(attrs: Attrs): Attrs => ({
    ...attrs,
    numberList: names.get(listOfLine(attrs)) || undefined,
  })
  const renamed = <T extends NodeJson>(node: T): T => ({
    ...node,
    ...(node.attrs?.numbered && { attrs: named(node.attrs) }),
    ...(node.content && { content: node.content.map(renamed) }),
  })
  const { numberLevels = [] } = original.layout
  const known = new Set(numberLevels.map(listOfLine))
  const added = (other.layout.numberLevels ?? [])
    .filter(level => names.has(listOfLine(level)))
    .map(named)
    .filter(level => !known.has(listOfLine(level)))
  const levels = [...numberLevels, ...added]
  return { content: renamed(other.content), numberLevels: levels.length ? levels : undefined }
}
