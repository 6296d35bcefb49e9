// The values of a filter column with their ticks, a search among them, OK and Cancel.

import { useDeferredValue, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { tr } from '../../../i18n'
import { arrowKeys, VirtualList, type VirtualListHandle } from '../../../ui'
import { shownSearch } from '../../model/shownSearch'

interface TickListProps {
  /** Null while they are being read. */
  values: readonly string[] | null
  /** The column's stored list. */
  checked: readonly string[] | null | undefined
  /** Null when every value is ticked. */
  onApply: (texts: string[] | null) => void
  onClose: () => void
}

const ROW_HEIGHT = 26

/** From the search through the values; Home and End stay with what is typed there. */
const throughValues = arrowKeys('input')

/** 1 in the place of each ticked value. */
function firstTicks(values: readonly string[], checked: TickListProps['checked']): Uint8Array {
  const ticks = new Uint8Array(values.length).fill(1)
  if (!checked?.length) return ticks
  // A stored list is mostly in the column's order, and a set of half a million texts takes long to make.
  let next = 0
  for (let i = 0; i < values.length; i++) {
    ticks[i] = Number(values[i] === checked[next])
    next += ticks[i]
  }
  if (next === checked.length) return ticks
  const stored = new Set(checked)
  return ticks.map((_, i) => Number(stored.has(values[i])))
}

interface Ticked {
  values: readonly string[]
  ticks: Uint8Array
}

/** Others have written in the column: a new value stands for those that went, else it is ticked where all are. */
function followTicks({ values: before, ticks }: Ticked, values: readonly string[]): Uint8Array {
  const known = new Map(before.map((text, i) => [text, ticks[i]]))
  const left = new Set(values)
  const gone = ticks.filter((_, i) => !left.has(before[i]))
  const ofNew = Number(!(gone.length ? gone : ticks).includes(0))
  return Uint8Array.from(values, text => known.get(text) ?? ofNew)
}

/** The places of the values that hold the text. */
function placesWith(values: readonly string[], text: string): Uint32Array {
  const places = new Uint32Array(values.length)
  const search = shownSearch(text)
  let count = 0
  for (let i = 0; i < values.length; i++) if (!search || search.isInNumber(values[i])) places[count++] = i
  return places.subarray(0, count)
}

export function TickList({ values, checked, onApply, onClose }: TickListProps) {
  const list = useRef<VirtualListHandle>(null)
  const [search, setSearch] = useState('')
  const [changed, setChanged] = useState<Ticked | null>(null)
  const all = useMemo(() => values ?? [], [values])
  const first = useMemo(() => firstTicks(all, checked), [all, checked])
  if (changed && changed.values !== all) setChanged({ values: all, ticks: followTicks(changed, all) })
  const ticks = changed?.values === all ? changed.ticks : first
  const wanted = useDeferredValue(search)
  const shown = useMemo(() => placesWith(all, wanted), [all, wanted])
  const areAllTicked = !ticks.includes(0) || shown.every(i => ticks[i])

  const tick = (places: Iterable<number>, on: boolean) => {
    const next = ticks.slice()
    for (const i of places) next[i] = Number(on)
    setChanged({ values: all, ticks: next })
  }
  const row = (label: string, isTicked: boolean, places: Iterable<number>) => (
    <label className="check">
      <input type="checkbox" checked={isTicked} onChange={() => tick(places, !isTicked)} />
      <bdi translate="no">{label}</bdi>
    </label>
  )

  const apply = () => {
    // The list shown may be behind what was typed last.
    const found = search && !changed ? placesWith(all, search) : null
    // Whoever searches and goes on without a tick means what was found.
    if (found?.length && found.length < all.length) onApply(Array.from(found, i => all[i]))
    else onApply(ticks.includes(0) ? all.filter((_, i) => ticks[i]) : null)
  }

  return (
    <form
      onKeyDown={event => {
        const { key, target } = event
        if (key !== 'ArrowDown' && key !== 'ArrowUp') return
        // The first and last values are drawn only where the list is scrolled to them.
        const isInSearch = (target as Element).matches('[type="search"]')
        if (isInSearch) flushSync(() => list.current?.reveal(key === 'ArrowUp' ? shown.length : 0))
        throughValues(event)
      }}
      onSubmit={event => {
        event.preventDefault()
        apply()
      }}
    >
      <input
        type="search"
        dir="auto"
        autoFocus
        aria-label={tr('بحث')}
        placeholder={tr('بحث')}
        value={search}
        onChange={({ target }) => setSearch(target.value)}
      />
      {values ? (
        <VirtualList
          ref={list}
          key={wanted}
          className="tick-list"
          count={shown.length + 1}
          rowHeight={ROW_HEIGHT}
        >
          {index => {
            if (!index) return row(tr('(تحديد الكل)'), areAllTicked, shown)
            const i = shown[index - 1]
            return row(all[i] || tr('(فارغ)'), !!ticks[i], [i])
          }}
        </VirtualList>
      ) : (
        <p className="tick-list hint" role="status">
          {tr('جارٍ التحميل…')}
        </p>
      )}
      <div className="modal-actions">
        <button type="submit" className="btn primary" disabled={!values}>
          {tr('موافق')}
        </button>
        <button type="button" className="btn" onClick={onClose}>
          {tr('إلغاء')}
        </button>
      </div>
    </form>
  )
}
