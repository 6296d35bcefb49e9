// The columns of a sheet: their widths, levels and looks, each changed by itself.

import { attribute, elementsIn, type XmlElement } from '../../../../office'
import { sameValue } from '../../../model/plain'
import type { CellStyle, ColProps } from '../../../model/records'
import { pxToWidth } from '../write/cells'
import { prefixOf } from './xml'

/**
 * Carries the differences between two states of a sheet's columns into the file's own col
 * elements, so that attributes nobody changed survive. changedColumns reduces a column to the
 * attributes that differ, and withColumn cuts that column out of the range covering it. The list
 * goes through withColumn once per changed column, so later columns meet ranges that earlier ones
 * have split.
 */
type Columns = Readonly<Record<string, ColProps>>

/** `cols` is the file's element; gives its new children. */
export function changedColumns(
  cols: XmlElement | undefined,
  before: Columns,
  now: Columns,
  lookOf: (style: CellStyle) => number,
): XmlElement[] {
  let list = cols ? elementsIn(cols) : []
  const prefix = prefixOf(cols?.name ?? '')
  for (const c of new Set([...Object.keys(before), ...Object.keys(now)])) {
    const [a = {}, b = {}] = [before[c], now[c]]
    if (sameValue(a, b)) continue
    // An undefined entry deletes the attribute, while an absent one leaves the file's value alone.
    const changed: Record<string, string | undefined> = {
      ...(a.w !== b.w && {
        width: b.w ? String(pxToWidth(b.w)) : undefined,
        customWidth: b.w ? '1' : undefined,
      }),
      ...(a.auto !== b.auto && { bestFit: b.auto ? '1' : undefined }),
      ...(a.hidden !== b.hidden && { hidden: b.hidden ? '1' : undefined }),
      ...(a.lvl !== b.lvl && { outlineLevel: b.lvl ? String(b.lvl) : undefined }),
      ...(!sameValue(a.s, b.s) && { style: b.s ? String(lookOf(b.s)) : undefined }),
    }
    // Keys count from 0, min and max from 1: key "2" is n = 3.
    if (Object.keys(changed).length) list = withColumn(list, Number(c) + 1, changed, prefix)
  }
  return list
}

function withColumn(
  list: readonly XmlElement[],
  n: number,
  changed: Readonly<Record<string, string | undefined>>,
  prefix: string,
): XmlElement[] {
  const part = (element: XmlElement, min: number, max: number): XmlElement[] =>
    min <= max
      ? [{ ...element, attributes: { ...element.attributes, min: String(min), max: String(max) } }]
      : []
  const spanOf = (element: XmlElement) => ['min', 'max'].map(name => Number(attribute(element, name)))
  // Needs ranges in ascending order without overlap: the first that ends at or after n either
  // covers it or is what a new element goes before.
  const place = list.findIndex(element => spanOf(element)[1] >= n)
  const next = list[place]
  const [min, max] = next && spanOf(next)[0] <= n ? spanOf(next) : [n, n]
  const own = min <= n && next && spanOf(next)[0] <= n ? next : undefined
  const attributes: Record<string, string> = { ...own?.attributes, min: String(n), max: String(n) }
  for (const [name, value] of Object.entries(changed)) {
    if (value === undefined) delete attributes[name]
    else attributes[name] = value
  }
  const element = { name: `${prefix}col`, local: 'col', attributes, children: [] }
  // With nothing but min and max left, the column says nothing and is left out.
  const isEmpty = Object.keys(attributes).length === 2
  const at = place < 0 ? list.length : place
  // A range 2 to 5 with n = 3 becomes 2 to 2, 3 to 3 and 4 to 5; at an edge, part gives nothing
  // for the empty side.
  return [
    ...list.slice(0, at),
    ...(own ? part(own, min, n - 1) : []),
    ...(isEmpty ? [] : [element]),
    ...(own ? part(own, n + 1, max) : []),
    ...list.slice(own ? at + 1 : at),
  ]
}
