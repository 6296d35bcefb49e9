// Clauses and numbered headings from another document count with those here where these have the same levels, as in two contracts.
// Others bring their list along, with its levels, under a name that is free.
import { type Editor, Extension } from '@tiptap/core'
import type { Attrs } from '@tiptap/pm/model'
import { sendAlong } from '../input/alongClipboard'
import { writeLayout } from '../pageLayout/model'
import { layoutOf, sourceKeeper } from '../references/context'
import type { NodeJson } from '../schema/json'
import { listOfLine, NUMBER_ATTRIBUTES, numberParts } from '../schema/lineNumbers'
import { cleanNumberLevels, type NumberLevel } from '../styles/model'
import { SETTINGS_ORIGIN } from '../undo/history'

const OF_LEVEL = [...NUMBER_ATTRIBUTES.filter(name => name !== 'numberFrom'), 'indent', 'textIndent']
const depthOf = ({ numbered }: Attrs) => numberParts(numbered).level

const levelsOf = (editor: Editor): NumberLevel[] => cleanNumberLevels(layoutOf(editor)?.numberLevels) ?? []

/** What clauses of a list have here in place of what they had; null where the lists have nothing in common. */
function sameLevels(own: readonly NumberLevel[], here: readonly NumberLevel[], used: ReadonlySet<number>) {
  const pairs = own
    .filter(level => used.has(depthOf(level)))
    .map(level => [level, here.find(one => depthOf(one) === depthOf(level))] as const)
  const isSame = pairs.every(([level, other]) => other && (other.heading ?? 0) === (level.heading ?? 0))
  return isSame && pairs.length ? new Map(pairs.map(([level, other]) => [depthOf(level), other!])) : null
}

function numberedIn(nodes: readonly NodeJson[]): NodeJson[] {
  return nodes.flatMap(node => (node.attrs?.numbered ? [node] : numberedIn(node.content ?? [])))
}

/** The content as it stands here, and the levels that the document lacks. */
function fittedLists(
  content: readonly NodeJson[],
  levels: readonly NumberLevel[],
  here: readonly NumberLevel[],
): { content: NodeJson[]; added: NumberLevel[] } {
  const added: NumberLevel[] = []
  const change = new Map<string, (attrs: Attrs) => Attrs>()
  const lines = numberedIn(content)
  const names = new Set(levels.map(listOfLine))
  for (const name of [...names]) {
    const [own, known] = [levels, here].map(all => all.filter(level => listOfLine(level) === name))
    const isHere = (list: string) =>
      own.every(({ numbered }) => here.some(one => listOfLine(one) === list && one.numbered === numbered))
    if (isHere(name)) continue
    const used = new Set(
      lines.flatMap(({ attrs = {} }) => (listOfLine(attrs) === name ? depthOf(attrs) : [])),
    )
    const same = name ? null : sameLevels(own, known, used)
    if (same) {
      change.set(name, attrs => {
        const level: Attrs = same.get(depthOf(attrs)) ?? attrs
        return { ...attrs, ...Object.fromEntries(OF_LEVEL.map(key => [key, level[key] ?? null])) }
      })
      continue
    }
    // Its clauses that came before have brought it already.
    const isFree = (list: string) => isHere(list) || !here.some(level => listOfLine(level) === list)
    let free = name
    for (let i = 1; (free !== name && names.has(free)) || !isFree(free); i++) free = `${name || 'list'}_${i}`
    names.add(free)
    const numberList = free || undefined
    // Text under the headings here begins as before.
    if (!isHere(free)) added.push(...own.map(({ under: _under, ...level }) => ({ ...level, numberList })))
    if (free !== name) change.set(name, attrs => ({ ...attrs, numberList }))
  }
  const fitted = (node: NodeJson): NodeJson => ({
    ...node,
    ...(node.attrs?.numbered && { attrs: change.get(listOfLine(node.attrs!))?.(node.attrs!) ?? node.attrs }),
    ...(node.content && { content: node.content.map(fitted) }),
  })
  return { content: change.size ? content.map(fitted) : [...content], added }
}

/** The same for a text that comes into this document; `bring` adds the levels once it is there. */
export function listsHere(editor: Editor, content: readonly NodeJson[], levels: unknown) {
  const fitted = fittedLists(content, cleanNumberLevels(levels) ?? [], levelsOf(editor))
  const ydoc = sourceKeeper(editor)
  const bring = () => {
    if (ydoc && fitted.added.length)
      writeLayout(ydoc, { numberLevels: [...levelsOf(editor), ...fitted.added] }, SETTINGS_ORIGIN)
  }
  return { content: fitted.content, bring }
}

export const PastedLists = Extension.create({
  name: 'pastedLists',
  priority: 80, // after the looks of lines, which travel with the content too
  onBeforeCreate() {
    const { editor } = this
    sendAlong(editor, {
      fields: slice => {
        const lists = new Set<string>()
        slice.content.descendants(({ attrs }) => void (attrs.numbered && lists.add(listOfLine(attrs))))
        const levels = levelsOf(editor).filter(level => lists.has(listOfLine(level)))
        return levels.length ? { levels } : null
      },
      adapt: json => {
        if (!json.includes('"levels":')) return { json }
        const { levels, content, ...slice } = JSON.parse(json)
        const lists = listsHere(editor, content, levels)
        return { json: JSON.stringify({ ...slice, content: lists.content }), onPasted: lists.bring }
      },
    })
  },
})
