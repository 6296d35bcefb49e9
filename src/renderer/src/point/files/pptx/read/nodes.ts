// Looking into a part's XML, where anything may be absent.

import { childNamed, elementsIn, type XmlElement } from '../../../../office'

export type Node = XmlElement | undefined

/** Down a path of children. */
export const child = (node: Node, ...path: string[]): Node =>
  path.reduce<Node>((at, local) => at && childNamed(at, local), node)

export const children = (node: Node, local?: string): XmlElement[] =>
  node ? elementsIn(node).filter(each => !local || each.local === local) : []

/** The children, with the fallback in the place of alternate content. */
export const contentOf = (node: Node): XmlElement[] =>
  children(node).flatMap(each =>
    each.local === 'AlternateContent' ? contentOf(child(each, 'Fallback') ?? child(each, 'Choice')) : each,
  )

/** At any depth. */
export function first(node: Node, local: string): Node {
  for (const each of node?.children ?? []) {
    if (typeof each === 'string') continue
    const found = each.local === local ? each : first(each, local)
    if (found) return found
  }
  return undefined
}

/** At any depth, in the order of the part. */
export function all(node: Node, local: string, found: XmlElement[] = []): XmlElement[] {
  for (const each of node?.children ?? []) {
    if (typeof each === 'string') continue
    if (each.local === local) found.push(each)
    all(each, local, found)
  }
  return found
}

/** An attribute without a prefix. */
export const attr = (node: Node, name: string): string | undefined => node?.attributes[name] || undefined

/** An attribute under any prefix: a slide's entry has both `id` and `r:id`. */
export const prefixed = (node: Node, local: string): string | undefined =>
  Object.entries(node?.attributes ?? {}).find(([name]) => name.endsWith(`:${local}`))?.[1] || undefined

/** The strict dialect writes "50%" for 50000. */
export function numberOf(text: string | undefined): number | undefined {
  const value = text?.endsWith('%') ? Number(text.slice(0, -1)) * 1000 : Number(text)
  return Number.isFinite(value) ? value : undefined
}

export const num = (node: Node, name: string): number | undefined => numberOf(attr(node, name))

export function flag(node: Node, name: string): boolean | undefined {
  const value = attr(node, name)
  return value === undefined ? undefined : value === '1' || value === 'true'
}

/** What the nearest of a line of inheritance says. */
export function nearest<T>(nodes: readonly Node[], read: (node: XmlElement) => T | undefined): T | undefined {
  for (const node of nodes) {
    const value = node && read(node)
    if (value !== undefined) return value
  }
  return undefined
}

/** For keys that a file gives, which may be "constructor". */
export const lookUp = <T>(table: Readonly<Record<string, T>>, key: string | undefined): T | undefined =>
  key !== undefined && Object.hasOwn(table, key) ? table[key] : undefined

/** The other way through a table. */
export const keyOf = <K extends string, T>(
  table: Readonly<Record<K, T>>,
  value: T | undefined,
): K | undefined => (Object.keys(table) as K[]).find(key => table[key] === value)
