// Layers of copied pages: they go along with their place in the list and with whether they show.

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject, PDFRef } from '@cantoo/pdf-lib'
import type { Copier } from './copying'
import { arrayIn, asDict, dictIn, key, nameOf, resolved } from './objects'
import { ownDict } from './writing'

function append({ context }: PDFDocument, holder: PDFDict, name: string, items: readonly PDFObject[]): void {
  const list = arrayIn(context, holder, name) ?? PDFArray.withContext(context)
  for (const item of items) list.push(item)
  if (list.size()) holder.set(key(name), list)
}

/** After the pages: what they use of the layers has been copied then. */
export function copyLayers(source: PDFDocument, target: PDFDocument, copier: Copier): void {
  const { context } = source
  const given = dictIn(context, source.catalog, 'OCProperties')
  const itemsOf = (dict: PDFDict | undefined, name: string) => arrayIn(context, dict, name)?.asArray() ?? []
  const copyOf = (group: PDFObject | undefined) =>
    group instanceof PDFRef ? copier.settled.get(group) : undefined
  const groups = itemsOf(given, 'OCGs').filter(copyOf)
  if (!groups.length) return

  /** A list of layers, lists and headings, without the layers that stay behind. */
  const listed = (items: readonly PDFObject[]): PDFObject[] =>
    items.flatMap((item, i) => {
      const list = resolved(context, item)
      if (!(list instanceof PDFArray)) return (asDict(context, item) ? copyOf(item) : copier.copy(item)) ?? []
      const inner = listed(list.asArray())
      if (!inner.some(one => one instanceof PDFRef || one instanceof PDFArray)) return []
      const above = items[i - 1]
      // Under a layer that stays behind, they take its place.
      return above && asDict(context, above) && !copyOf(above) ? inner : [arrayOf(inner)]
    })
  const arrayOf = (items: readonly PDFObject[]) => target.context.obj([...items]) as PDFArray

  const shown = dictIn(context, given, 'D')
  const [on, off] = [new Set(itemsOf(shown, 'ON')), new Set(itemsOf(shown, 'OFF'))]
  const isOff = (group: PDFObject) =>
    nameOf(context, shown?.get(key('BaseState'))) === 'OFF' ? !on.has(group) : off.has(group)

  const properties = ownDict(target.context, target.catalog, 'OCProperties')
  const state = ownDict(target.context, properties, 'D')
  append(target, properties, 'OCGs', listed(groups))
  append(target, state, 'ON', listed(groups.filter(group => !isOff(group))))
  append(target, state, 'OFF', listed(groups.filter(isOff)))
  for (const name of ['Order', 'RBGroups', 'Locked'])
    append(target, state, name, listed(itemsOf(shown, name)))
  for (const item of itemsOf(shown, 'AS')) {
    const rule = asDict(context, item)
    const own = listed(itemsOf(rule, 'OCGs'))
    if (!rule || !own.length) continue
    const copy = copier.copyDict(rule, ['OCGs'])
    copy.set(key('OCGs'), arrayOf(own))
    append(target, state, 'AS', [copy])
  }
}
