// The commands and keys that act on the selected floating object.

import { guessChart, withoutCells } from '../../charts'
import { commandGroup, type KeyBinding, type SheetController } from '../../commands'
import { layoutOf } from '../../model/layout'
import type { ChartDef, SheetObject } from '../../model/records'
import { changeObjects, deleteObjects, objectOf, stackOf } from '../../objects'
import { LEAST_SIZE, nudged } from '../../objects/dragging'
import { chartFields, revealObject } from './placing'
import { dropObjectSelection, objectSelection, selectedId, selectedObject, selectionIds } from './selection'

/** A field of the ribbon names its object by `id`: it may be left by a press that selects something else. */
interface ObjectCommands {
  chartChange(fields: Partial<ChartDef>, id?: string): void
  resizeObject(w: number, h: number, id?: string): void
  deleteObject(): void
  order(front: boolean): void
}

interface SelectedObject {
  readonly selectedObject: SheetObject | null
}

declare module '../../commands/contract' {
  interface InsertCommands extends ObjectCommands {}
  interface SheetCommands extends SelectedObject {}
}

/** A slip of the finger must not make an object that no file or page can be drawn with. */
const LARGEST_SIZE = 20_000

const change = ({ book, sheet }: SheetController, id: string, fields: Partial<SheetObject>) =>
  changeObjects(book, sheet, [[id, fields]])

/** Other cells are read anew. */
function withCells(
  { book, calc, sheet }: SheetController,
  old: ChartDef,
  fields: Partial<ChartDef>,
): ChartDef {
  // A change that names no range keeps the old one and so counts as the same cells.
  const { range = old.range } = fields
  if (range === old.range || fields.parts) return { ...old, ...fields }
  // The guess is spread last: what it finds in the new range wins over both the old chart and the
  // given fields.
  return { ...withoutCells(old), ...fields, ...guessChart(book, calc, sheet, range) }
}

/**
 * A field given as undefined is removed from the chart, not stored as undefined. The deletions
 * touch only the new object that `withCells` returns, never the stored record.
 */
function chartChange(ctl: SheetController, fields: Partial<ChartDef>, id = selectedId(ctl)): void {
  const old = ctl.sheet.peek('objects')?.get(id)?.chart
  if (!old) return
  const chart = withCells(ctl, old, fields)
  // One that is chosen here is meant for all series.
  if ('trendline' in fields) delete chart.fitted
  for (const name of Object.keys(fields) as (keyof ChartDef)[])
    if (chart[name] === undefined) delete chart[name]
  // `chartFields` sets the kind along with the chart, as a new type can turn a chart into a map or
  // back.
  change(ctl, id, chartFields(chart))
}

function resizeObject(ctl: SheetController, w: number, h: number, id = selectedId(ctl)): void {
  // One side out of range refuses both. Text that is no number arrives as NaN, fails the
  // comparisons and changes nothing.
  if ([w, h].every(side => side >= LEAST_SIZE && side <= LARGEST_SIZE)) change(ctl, id, { w, h })
}

function remove(ctl: SheetController, ids: readonly string[]): void {
  deleteObjects(ctl.book, ctl.sheet, ids)
  dropObjectSelection(ctl)
}

function order(ctl: SheetController, front: boolean): void {
  // The object to pass: the topmost when going to the front, the lowest when going to the back. A
  // missing `z` counts as 0.
  const [id, { z = 0 }] = stackOf(ctl.sheet).at(front ? -1 : 0) ?? ['', {}]
  // Above a top object with `z` 7 it gets 8; below a lowest one without `z` it gets -1. If it is
  // already at that end, nothing is written.
  if (id !== selectedId(ctl)) change(ctl, selectedId(ctl), { z: z + (front ? 1 : -1) })
}

export const OBJECTS = commandGroup<ObjectCommands>(
  {
    chartChange: { needs: 'objects', run: chartChange },
    resizeObject: { needs: 'objects', run: resizeObject },
    deleteObject: { needs: 'objects', run: ctl => remove(ctl, [selectedId(ctl)]) },
    order: { needs: 'objects', run: order },
  },
  'ins',
)

export const SELECTED_OBJECT = commandGroup<SelectedObject>({ selectedObject: { read: selectedObject } })

/** On screen, as the arrows point; with Shift in larger steps. */
const ARROWS: Record<string, readonly [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/**
 * Moves all selected objects by one step as a single change, then scrolls to the first of them.
 */
function nudge(ctl: SheetController, { key, shiftKey }: KeyboardEvent): void {
  const { book, sheet } = ctl
  const ids = selectionIds(ctl)
  const objects = ids.map(id => objectOf(sheet, id)!)
  // ArrowLeft gives -1, 0, and with Shift -10, 0.
  const [x, y] = ARROWS[key].map(way => way * (shiftKey ? 10 : 1))
  const layout = layoutOf(sheet, ctl.filteredOf())
  // On a right-to-left sheet columns run leftwards, so the sideways step is turned round to follow
  // the arrow on screen.
  const places = nudged(objects, layout, sheet.field('rtl') ? -x : x, y)
  ctl.apply('objects', () => {
    changeObjects(
      book,
      sheet,
      places.map((place, i) => [ids[i], place]),
    )
    revealObject(ctl, places[0])
  })
}

const hasSelection = (ctl: SheetController) => selectionIds(ctl).length > 0
const ANY = ['Ctrl', 'Alt', 'Shift'] as const

export const OBJECT_KEYS: readonly KeyBinding[] = [
  {
    keys: ['Escape'],
    ignores: ANY,
    when: hasSelection,
    // Escape works in two stages: while there is a group only the group is emptied, otherwise the
    // selection is dropped.
    run: ctl =>
      objectSelection.get(ctl).group.length
        ? objectSelection.set(ctl, { group: [] })
        : dropObjectSelection(ctl),
  },
  { keys: Object.keys(ARROWS), ignores: ['Shift'], when: hasSelection, run: nudge },
  {
    keys: ['Delete', 'Backspace'],
    ignores: ANY,
    when: hasSelection,
    // Deletes everything selected, where the `deleteObject` command takes only the one selected
    // object. It calls `remove` without going through a command, hence its own `apply`.
    run: ctl => ctl.apply('objects', () => remove(ctl, selectionIds(ctl))),
  },
  {
    keys: ['Enter', 'F2'],
    ignores: ANY,
    // Editing needs the one selected object; the other keys only ask that `selectionIds` is not
    // empty.
    when: ctl => !!selectedObject(ctl),
    run: ctl => ctl.cmd.ins.editObject(selectedId(ctl)),
  },
]
