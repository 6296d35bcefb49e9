// Cells in which another device wrote at the same time: whoever wrote what gave way is told, and may have it back.

import { isolate, trWith } from '../../../i18n'
import type { OpenListener } from '../../commands'
import { typeInto } from '../../commands'
import { cellName, unkey } from '../../model/address'
import { cellToEntry } from '../../model/text/entry'
import type { Overruled } from '../../model/together/contested'
import { forward, onMove } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'
import { offerEntry } from './offerEntry'
import { offerWritten } from './orphanedLine'

const MOST_NAMED = 3

export const tellOverruled: OpenListener = ctl => {
  const { book } = ctl
  const stops = new Set<() => void>()

  const tell = (all: readonly Overruled[]) => {
    offerWritten(ctl, all)
    const cells = all.filter(({ gone }) => !gone)
    if (!cells.length) return
    let lost = [...cells]
    const stop = onMove(book.ydoc, (sheetId, move) => {
      lost = lost.flatMap(cell => {
        const k = cell.sheetId === sheetId ? forward(move, cell.k) : cell.k
        return k === null ? [] : [{ ...cell, k }]
      })
    })
    stops.add(stop)
    const letGo = () => {
      stop()
      stops.delete(stop)
    }
    const names = cells.slice(0, MOST_NAMED).map(({ k }) => cellName(...unkey(k)))
    const message = trWith(
      cells.length === 1
        ? 'كتب جهاز آخر في الخلية {0} في الوقت نفسه، فحلّ ما كتبه محل هذا:'
        : 'كتب جهاز آخر في هذه الخلايا في الوقت نفسه، فحلّ ما كتبه محل ما كتبته: {0}',
      isolate(names.join(' · ') + (cells.length > MOST_NAMED ? ' …' : '')),
    )
    const putBack = (text: string) => {
      ctl.apply('cells', () => {
        for (const { sheetId, k, record } of lost) {
          const sheet = book.sheet(sheetId)
          if (sheet) typeInto(ctl, sheet, ...unkey(k), cells.length === 1 ? text : cellToEntry(record))
        }
      })
      letGo()
    }
    const text = cells.length === 1 ? cellToEntry(cells[0].record) : undefined
    /** Settled is a cell in which he has written since, or in which his entry stands again. */
    const whenBack = (onBack: () => unknown) => {
      const settle = (isSettled: (cell: Overruled, sheet: Sheet) => boolean) => {
        if (!lost.length) return
        lost = lost.filter(cell => {
          const sheet = book.sheet(cell.sheetId)
          return sheet && !isSettled(cell, sheet)
        })
        if (!lost.length) queueMicrotask(onBack)
      }
      const stopWrites = book.undo.onEdit(({ maps }) =>
        settle(({ sheetId, k }) =>
          maps.some(
            ({ path, writes }) =>
              path[0] === sheetId && path[1] === 'cells' && writes.some(({ to }) => to === k),
          ),
        ),
      )
      const read = () =>
        settle(({ k, record }, sheet) => cellToEntry(sheet.cell(...unkey(k))) === cellToEntry(record))
      book.ydoc.on('afterTransaction', read)
      return () => {
        stopWrites()
        book.ydoc.off('afterTransaction', read)
      }
    }
    offerEntry(book.ydoc, { message, text, putBack, letGo, whenBack, isKept: true })
  }

  book.onOverruled = tell
  return () => {
    book.onOverruled = null
    for (const stop of stops) stop()
  }
}
