// A drawing that two people have changed: both keep what they did, in a chart cell by cell, in a diagram item by item.

import { sameValue, withChanges } from '../../../common/bothChanges'
import { pairing } from '../../../common/pairing'
import { type ChartSeries, type ChartSpec, type DrawingSpec, listOf, type SmartArtSpec } from './spec'

/** Whose lists are laid open as records with names, which both know by them. */
interface Parts<Spec> {
  open(spec: Spec, before: Spec): object
  close(opened: any): Spec
}

interface Item {
  id: string
  text: string
}

/** Those that are there already, changed or not, are known by their old places, and new ones by what they say. */
function named(texts: readonly string[], before: readonly string[]): Item[] {
  const comparable = (list: readonly string[]) => list.map(text => ({ key: text, form: '', text }))
  const pairs = [...pairing(comparable(before), comparable(texts))]
  const places = new Map(pairs.map(([was, is]) => [is, was]))
  return texts.map((text, i) => ({ id: String(places.get(i) ?? `new ${i} ${text}`), text }))
}

const textsOf = (items: readonly Item[]) => items.map(({ text }) => text)

interface OpenSeries extends Omit<ChartSeries, 'values' | 'name'> {
  id: string
  text: string
  values: Record<string, number>
}

const nameOf = ({ name }: ChartSeries) => name

const PARTS: { chart: Parts<ChartSpec>; smartart: Parts<SmartArtSpec> } = {
  chart: {
    open({ categories, series, ...others }, before) {
      const rows = named(categories, before.categories)
      const columns = named(series.map(nameOf), before.series.map(nameOf))
      const valuesOf = ({ values }: ChartSeries) =>
        Object.fromEntries(rows.flatMap(({ id }, i) => (values[i] == null ? [] : [[id, values[i]]])))
      const opened = series.map(({ name: _name, ...each }, i) => ({
        ...each,
        ...columns[i],
        values: valuesOf(series[i]),
      }))
      return { ...others, rows, series: opened }
    },
    close({ rows, series, ...others }: { rows: Item[]; series: OpenSeries[] } & ChartSpec) {
      return {
        ...others,
        categories: textsOf(rows),
        series: series.map(({ id: _id, text: name, values, ...each }) => ({
          ...each,
          name,
          values: rows.map(({ id }) => values[id] ?? null),
        })),
      }
    },
  },
  smartart: {
    open: ({ items, ...others }, before) => ({ ...others, items: named(items, before.items) }),
    close: ({ items, ...others }) => ({ ...others, items: textsOf(items) }),
  },
}

/** Points that came with a file stand in no table. */
const isTable = ({ categories, series }: ChartSpec) =>
  Array.isArray(series) &&
  series.every(({ x, values }) => !x && listOf(values).length === listOf(categories).length)

function partsOf(specs: readonly DrawingSpec[]): Parts<any> | undefined {
  if (specs.every(spec => spec.kind === 'chart' && isTable(spec))) return PARTS.chart
  return specs.every(spec => spec.kind === 'smartart' && Array.isArray(spec.items))
    ? PARTS.smartart
    : undefined
}

const isPlain = ({ kind }: DrawingSpec) => ['shape', 'wordart', 'signature', 'esign'].includes(kind)

/** The drawing as it is now, with what `changed` has made of `before`. Where both changed the same, it stays as it is now. */
export function drawingWithChanges(before: DrawingSpec, changed: DrawingSpec, now: DrawingSpec): DrawingSpec {
  if (sameValue(before, changed)) return now
  if (sameValue(before, now)) return changed
  const specs = [before, changed, now]
  const parts = partsOf(specs)
  if (parts) {
    const [was, made, stands] = specs.map(spec => parts.open(spec, before))
    return parts.close(withChanges(was, made, stands))
  }
  const isOne = specs.every(spec => isPlain(spec) && spec.kind === now.kind)
  return isOne ? (withChanges(before, changed, now) as DrawingSpec) : now
}
