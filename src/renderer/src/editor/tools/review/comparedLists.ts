// The lists of a compared text whose lines are numbered one by one. Each reading of a file names them in its own way; the
// comparison counts them by the names that the original has.
import type { DocLayout } from '../../pageLayout'
import type { DocumentJson, NodeJson } from '../../schema'
import { listOfLine } from '../../schema/lineNumbers'
import { wordsOf } from './comparedLooks'

interface Side {
  content: DocumentJson
  layout: Partial<DocLayout>
}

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
