// A measured block as the pages ask for it; its cuts are read when they are first needed.
import type { FlowItem } from '../model/flow'
import { isList } from '../model/flow'
import { cutsOfTall, itemCuts, ordinaryCuts, withoutGround } from './cuts'
import { type Entry, type Measured, type MeasureOptions, mayBeCut, mayGoOn } from './read'
import type { Sources } from './sources'

const lengthOf = (value: unknown): number => (typeof value === 'number' ? value : 0)

/** The one of the pass before, unless more than its place is new. */
export function entryOf(measured: Measured, options: MeasureOptions, sources: Sources): Entry {
  const { pos } = measured.block
  const { entry } = measured
  const isSame =
    entry?.options.cutsBlocks === options.cutsBlocks &&
    entry.options.fullPages === options.fullPages &&
    entry.item.notes.every(({ id, height }) => options.noteHeight(id) === height)
  if (!isSame) {
    measured.entry = { item: makeItem(measured, options, sources), measured, options }
    return measured.entry
  }
  // One node may stand in several places of a document.
  if (entry.options === options) return { measured, item: { ...entry.item, pos } }
  entry.options = options
  entry.item.pos = pos
  return entry
}

function makeItem(measured: Measured, options: MeasureOptions, sources: Sources): FlowItem {
  const { block, height, pictures, taken, mt, mb, floating, hidden, rtl, vote } = measured
  const { node, pos } = block
  const notes = measured.notes.map(id => ({ id, height: options.noteHeight(id) }))
  const start = lengthOf(node.attrs.indent)
  const end = lengthOf(node.attrs.indentRight)
  const ownCuts = () => {
    if (measured.cuts !== undefined) return measured.cuts
    const source = sources.sourceOfCuts(block)
    measured.cuts = ordinaryCuts(source, notes)
    return measured.cuts
  }
  const columnCuts = () => {
    if (node.type.name === 'table') {
      if (measured.itemCuts === undefined) measured.itemCuts = sources.rowCuts(block, height, notes)
      return measured.itemCuts
    }
    if (!mayGoOn(measured)) return null
    if (!isList(node)) return withoutGround(ownCuts())
    measured.itemCuts ??= itemCuts(sources.sourceOfCuts(block), notes)
    return withoutGround(measured.itemCuts)
  }
  return {
    pos,
    node,
    measured,
    height,
    hang: block.hang,
    pictures,
    taken,
    mt,
    mb,
    floating,
    hidden,
    vote,
    fitIn: width => sources.fitIn(block, width),
    notes,
    baseLeft: rtl ? end : start,
    baseRight: rtl ? start : end,
    cuts: () => (mayBeCut(measured, options) ? ownCuts() : null),
    columnCuts,
    cutsOfTall: () => {
      if (measured.tallCuts !== undefined) return measured.tallCuts
      const hasPictures = node.isTextblock && block.element.querySelector('[data-node="image"]') !== null
      measured.tallCuts = cutsOfTall(sources.sourceOfCuts(block, hasPictures), notes)
      return measured.tallCuts
    },
    cutsUnder: () => {
      if (node.type.name !== 'table') return null
      if (measured.cutsUnder === undefined)
        measured.cutsUnder = cutsOfTall(sources.sourceOfCuts(block), notes, block.contentH / 2)
      return measured.cutsUnder
    },
  }
}
