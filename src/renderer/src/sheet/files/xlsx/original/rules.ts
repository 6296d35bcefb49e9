// The conditional formats of a sheet: rules that nobody changed stay as the file has them, with their finer settings.

import {
  attribute,
  childrenNamed,
  elementsIn,
  isSameRecord,
  parseXml,
  textIn,
  type XmlElement,
} from '../../../../office'
import type { CondRule } from '../../../model/records'
import { descendants } from '../parts'
import { newerLists, readCondRules } from '../rules'
import { inSets, newerRulesXml, rulesXml } from '../write/rules'
import type { PartElements } from './around'
import type { PatchContext } from './cells'

interface FileRule {
  element: XmlElement
  /** What the reader made of it, one for each of its areas. */
  rules: readonly CondRule[]
}

export function changeRules(
  around: PartElements,
  before: readonly CondRule[],
  now: readonly CondRule[],
  context: PatchContext,
): void {
  const [lists, extensions] = [around.read('conditionalFormatting'), around.read('extLst')]
  const newer = newerLists(extensions, 'conditionalFormatting')
  const own = rulesIn([...lists, ...newer], before, context)
  if (!own) {
    around.change('conditionalFormatting', () => [rulesXml(now, context)])
    around.change('extLst', ([list]) => withoutRules(list, () => true, newerRulesXml(now)))
    return
  }
  const known = new Map(now.map(rule => [rule.id, rule]))
  const isKept = ({ rules }: FileRule) => rules.every(rule => isSameRecord(known.get(rule.id), rule))
  const kept = own.filter(isKept)
  const places = new Map(now.map((rule, i) => [rule.id, i + 1]))
  const priorities = new Map(
    kept.map(({ element, rules }) => [element, Math.min(...rules.map(({ id }) => places.get(id)!))]),
  )
  const gone = new Set(own.filter(rule => !isKept(rule)).map(({ element }) => element))
  // A rule's further settings for newer programs stand apart, under its id.
  const goneIds = new Set(
    [...gone].flatMap(element => descendants(element, 'id').map(id => textIn(id).trim())),
  )
  const isGone = (element: XmlElement) => gone.has(element) || goneIds.has(attribute(element, 'id') || '-')
  const changed = (element: XmlElement): XmlElement[] => {
    if (element.local !== 'cfRule') return [element]
    if (isGone(element)) return []
    const priority = priorities.get(element)
    return [
      priority ? { ...element, attributes: { ...element.attributes, priority: String(priority) } } : element,
    ]
  }
  const inList = (list: XmlElement): XmlElement[] => {
    const children = elementsIn(list).flatMap(changed)
    return children.some(({ local }) => local === 'cfRule') ? [{ ...list, children }] : []
  }
  const keptIds = new Set(kept.flatMap(({ rules }) => rules.map(({ id }) => id)))
  const added = now.filter(({ id }) => !keptIds.has(id))
  const numbered = (write: (rules: readonly CondRule[]) => string) =>
    inSets(added)
      .map(set => write(set).replaceAll('priority="1"', `priority="${places.get(set[0].id)}"`))
      .filter(Boolean)
  const written = numbered(rules => rulesXml(rules, context))
  // Some programs go by their order in the file.
  const inOrder = [...lists.flatMap(inList), ...written].sort((a, b) => priorityOf(a) - priorityOf(b))
  around.change('conditionalFormatting', () => inOrder)
  const next = inSets(added).map(newerRulesXml).join('')
  if (!newer.length && !next) return
  around.change('extLst', () => {
    const edited = extensions.flatMap(list => {
      const children = elementsIn(list).flatMap(ext => {
        if (!childrenNamed(ext, 'conditionalFormattings').length) return [ext]
        const all = elementsIn(ext).map(group => ({ ...group, children: elementsIn(group).flatMap(inList) }))
        return all.some(({ children }) => children.length) ? [{ ...ext, children: all }] : []
      })
      return children.length ? [{ ...list, children }] : []
    })
    return next ? withExtensions(edited[0], numbered(newerRulesXml).join('')) : edited
  })
}

/** Of a list as it is in the file, or as it is written. */
function priorityOf(list: XmlElement | string): number {
  if (typeof list === 'string') return Number(/ priority="(\d+)"/.exec(list)?.[1])
  const rules = childrenNamed(list, 'cfRule')
  return Math.min(...rules.map(rule => Number(attribute(rule, 'priority')) || Number.MAX_SAFE_INTEGER))
}

/** Null where they are not those that were read when the file was opened. */
function rulesIn(
  lists: readonly XmlElement[],
  before: readonly CondRule[],
  context: PatchContext,
): FileRule[] | null {
  const { styles, color } = context.looks()
  let isUnknown = false
  const all = lists.flatMap(list =>
    childrenNamed(list, 'cfRule').map(element => {
      const others = elementsIn(list).filter(({ local }) => local !== 'cfRule')
      const alone = { ...list, children: [...others, element] }
      const count = readCondRules([alone], styles, color, () => undefined).length
      return { element, count, priority: Number(attribute(element, 'priority')) || Number.MAX_SAFE_INTEGER }
    }),
  )
  const extended = new Set(
    all.flatMap(({ element }) => descendants(element, 'extLst').map(list => textIn(list).trim())),
  )
  const read = all.filter(({ element, count }) => count && !extended.has(attribute(element, 'id') || '-'))
  let next = 0
  const found = read
    .sort((a, b) => a.priority - b.priority)
    .map(({ element, count }) => {
      const rules = before.slice(next, next + count)
      next += count
      if (rules.length < count) isUnknown = true
      return { element, rules }
    })
  return isUnknown || next !== before.length ? null : found
}

function withoutRules(
  list: XmlElement | undefined,
  isGone: () => boolean,
  added: string,
): (XmlElement | string)[] {
  const isOther = (ext: XmlElement) => !childrenNamed(ext, 'conditionalFormattings').length || !isGone()
  const children = list ? elementsIn(list).filter(isOther) : []
  return withExtensions(list && children.length ? { ...list, children } : undefined, added)
}

function withExtensions(list: XmlElement | undefined, added: string): (XmlElement | string)[] {
  if (!added) return list ? [list] : []
  const news = elementsIn(parseXml(`<all>${added}</all>`)).flatMap(elementsIn)
  return [
    {
      ...(list ?? { name: 'extLst', local: 'extLst', attributes: {} }),
      children: [...(list?.children ?? []), ...news],
    },
  ]
}
