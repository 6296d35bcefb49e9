// The sheet view in use, with the look that its sheet gets back at the exit. Only this screen knows of it.

import { type OpenListener, type SheetController, toolState } from '../../commands'
import { sameValue } from '../../model/plain'
import { renameInLook, shiftLook } from '../../model/positions'
import type { ViewLook } from '../../model/records'
import { inverse, type Move, onMove } from '../../model/together/moves'
import { sheetLook, sheetViewsOf } from '../../model/views'

interface ViewInUse {
  sheetId: string
  /** Empty for a temporary view. */
  name: string
  base: ViewLook
  /** The base before each move that it followed: undo brings deleted rows back as they were. */
  earlier: readonly { sheetId: string; move: Move; base: ViewLook }[]
}

const EARLIER_KEPT = 100

const state = toolState<{ view: ViewInUse | null }>(() => ({ view: null }))

function viewHere(ctl: SheetController): ViewInUse | null {
  const { view } = state.get(ctl)
  return view?.sheetId === ctl.sheet.id ? view : null
}

/** Null outside a view. A view whose record is gone, by deletion, undo or from elsewhere, is a temporary one. */
export function nameInUse(ctl: SheetController): string | null {
  const view = viewHere(ctl)
  return view && (sheetViewsOf(ctl.sheet).some(({ name }) => name === view.name) ? view.name : '')
}

/** Called before the view's look is put on the sheet. */
export function enterView(ctl: SheetController, name: string): void {
  const view = viewHere(ctl) ?? { sheetId: ctl.sheet.id, base: sheetLook(ctl.sheet), earlier: [] }
  state.set(ctl, { view: { ...view, name } })
}

/** Gives the look from before the first view. */
export function endView(ctl: SheetController): ViewLook | null {
  const view = viewHere(ctl)
  if (view) state.set(ctl, { view: null })
  return view?.base ?? null
}

function followShift(ctl: SheetController, sheetId: string, move: Move, isUndo: boolean): void {
  const { view } = state.get(ctl)
  const sheet = ctl.book.sheet(sheetId)
  if (!view || !sheet || move.kind !== 'shift') return
  const { kind, axis, at, count, lines } = move
  const shift = { kind, axis, at, count, ...(lines && { lines }) }
  const last = view.earlier.at(-1)
  const followed =
    isUndo && last?.sheetId === sheetId && sameValue(inverse(last.move), shift)
      ? { base: last.base, earlier: view.earlier.slice(0, -1) }
      : {
          base: shiftLook(view.base, sheet, sheetId === view.sheetId, shift),
          earlier: [...view.earlier, { sheetId, move: shift, base: view.base }].slice(-EARLIER_KEPT),
        }
  state.set(ctl, { view: { ...view, ...followed } })
}

/** The base follows rows, columns and the names of sheets, as the stored views do. */
export const followBase: OpenListener = ctl => {
  const { book } = ctl
  const namesNow = () => new Map(book.sheets().map(({ id, name }) => [id, name]))
  let names = namesNow()
  const followNames = () => {
    const before = names
    names = namesNow()
    for (const [id, name] of names) {
      const { view } = state.get(ctl)
      const old = before.get(id)
      if (view?.base.advFilter && old && old !== name)
        state.set(ctl, { view: { ...view, base: renameInLook(view.base, old, name) } })
    }
  }
  const stop = onMove(book.ydoc, (sheetId, move, { origin }) =>
    followShift(ctl, sheetId, move, origin === book.undo),
  )
  book.ydoc.on('update', followNames)
  return () => {
    stop()
    book.ydoc.off('update', followNames)
  }
}
