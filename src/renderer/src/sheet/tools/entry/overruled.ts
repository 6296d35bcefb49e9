// Cells in which another device wrote at the same time: one of two entries gave way. Both writers are told, and may have it.

import { isolate, trWith } from '../../../i18n'
import type { OpenListener } from '../../commands'
import { typeInto } from '../../commands'
import { cellName, key, unkey } from '../../model/address'
import { sheetPrefix } from '../../model/references'
import type { Axis } from '../../model/shift'
import { cellToEntry, wordOf } from '../../model/text/entry'
import type { Overruled } from '../../model/together/contested'
import { lineGone, lineNamed, partOf } from '../../model/together/lines'
import { forward, type Move, onMove } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'
import { offerEntry, shortened } from './offerEntry'
import { DELETED, offerWritten } from './orphanedLine'

/**
 * Turns entries that gave way to another device's into cards. `tellOverruled` puts itself on
 * `book.onOverruled`, splits what arrives into the user's own lost entries and those of others,
 * and makes at most one card for either batch. The move listener, `putBack` and `whenBack` of a
 * card share its `lost` cells: moves rewrite their keys, settled cells drop out, and putting back
 * writes what is left. Closing clears the callback and stops the move listeners still held. A card
 * of several cells names up to this many, then ends in an ellipsis.
 */
const MOST_NAMED = 3

/** By whose entry gave way: for one cell, for one in which something stands that is no text, and for several. */
const MESSAGES = {
  own: [
    'كتب جهاز آخر في الخلية {0} في الوقت نفسه، فحلّ «{1}» محل هذا:',
    'كتب جهاز آخر في الخلية {0} في الوقت نفسه، فحلّ ما كتبه محل هذا:',
    'كتب جهاز آخر في هذه الخلايا في الوقت نفسه، فحلّ ما كتبه محل ما كتبته: {0}',
  ],
  theirs: [
    'كتب جهاز آخر هذا في الخلية {0} في الوقت نفسه، وبقي ما كتبته أنت «{1}»:',
    'كتب جهاز آخر هذا في الخلية {0} في الوقت نفسه، وبقي ما كتبته أنت:',
    'كتب جهاز آخر في هذه الخلايا في الوقت نفسه، وبقي ما كتبته أنت: {0}',
  ],
}

interface Lost extends Overruled {
  /** What has taken its row or column since: that may be undone. */
  away?: Move
}

/**
 * Carries a lost cell through one move. While its line exists, the key goes forward; when the line
 * is deleted, the key stays as it was and `away` keeps the move, a shift being cut down to the one
 * line that held the cell. After that, only a shift that names this line again has an effect. If
 * B3 loses its row and the row returns at index 4, the key becomes row 4, column 1.
 */
function followLost(cell: Lost, move: Move): Lost {
  const { k, away } = cell
  if (!away) {
    const to = forward(move, k)
    if (to !== null) return { ...cell, k: to }
    return { ...cell, away: move.kind === 'shift' ? partOf(move, line => line === lineGone(move, k)) : move }
  }
  const line = away.kind === 'shift' && move.kind === 'shift' ? lineNamed(away, move) : undefined
  if (line === undefined) return cell
  const [r, c] = unkey(k)
  return { ...cell, k: axisOf(away) === 'rows' ? key(line, c) : key(r, line), away: undefined }
}

const axisOf = (away?: Move): Axis => (away?.kind === 'shift' ? away.axis : 'rows')

export const tellOverruled: OpenListener = ctl => {
  const { book } = ctl
  const stops = new Set<() => void>()

  const tell = (all: readonly Overruled[]) => {
    offerWritten(ctl, all)
    const cells = all.filter(({ gone }) => !gone)
    for (const isTheirs of [false, true]) {
      const lost = cells.filter(each => !!each.isTheirs === isTheirs)
      if (lost.length) offer(lost, isTheirs)
    }
  }

  const offer = (cells: readonly Overruled[], isTheirs: boolean) => {
    let lost: readonly Lost[] = cells
    const [ofOne, ofPicture, ofSeveral] = MESSAGES[isTheirs ? 'theirs' : 'own']
    const messageNow = () => {
      // The card stays while its reader goes from sheet to sheet.
      const nameOf = ({ sheetId, k }: Lost) => {
        const sheet = book.sheets().length > 1 ? book.sheet(sheetId) : null
        return isolate((sheet ? sheetPrefix(sheet.name) : '') + cellName(...unkey(k)))
      }
      // The form depends on how many cells the card began with, not on how many are left: a card
      // for three cells keeps its list when two of them have been settled.
      if (cells.length === 1) {
        const word = shortened(cells[0].stands)
        return trWith(word ? ofOne : ofPicture, nameOf(lost[0] ?? cells[0]), isolate(word))
      }
      // With what the other one has written.
      const names = lost.slice(0, MOST_NAMED).map(each => {
        const word = shortened(isTheirs ? each.record : each.stands)
        return word ? `${nameOf(each)} «${isolate(word)}»` : nameOf(each)
      })
      return trWith(ofSeveral, names.join(' · ') + (lost.length > MOST_NAMED ? ' …' : ''))
    }
    let message = messageNow()
    let rename: (message: string) => void = () => undefined
    const stop = onMove(book.ydoc, (sheetId, move) => {
      lost = lost.map(cell => (cell.sheetId === sheetId ? followLost(cell, move) : cell))
      const next = messageNow()
      if (next !== message) rename(next)
      message = next
    })
    stops.add(stop)
    const letGo = () => {
      stop()
      stops.delete(stop)
    }
    const putBack = (text: string) => {
      ctl.apply('cells', () => {
        for (const { sheetId, k, record, away } of lost) {
          const sheet = book.sheet(sheetId)
          const word = wordOf(record)
          // An unchanged word goes back as the entry of its record, so that the text 007 does not
          // turn into a number. Changed words are typed as they stand. With several cells `text`
          // is ignored and each gets its own word.
          const words = cells.length > 1 ? word : text
          if (sheet && !away) typeInto(ctl, sheet, ...unkey(k), words === word ? cellToEntry(record) : words)
          else offerEntry(book.ydoc, { message: DELETED[axisOf(away)], text: words })
        }
      })
      letGo()
    }
    const text = cells.length === 1 ? wordOf(cells[0].record) : undefined
    /** Settled is a cell in which he has written since, or in which his entry stands again. */
    const whenBack = (onBack: () => unknown) => {
      let isDone = false
      // Narrows `lost` to the cells still open, so that a later `putBack` leaves settled ones
      // alone. A cell whose sheet is gone counts as settled; one whose line is away does not,
      // since the line may return.
      const settle = (isSettled: (cell: Overruled, sheet: Sheet) => boolean) => {
        if (isDone) return
        const left = lost.filter(cell => {
          const sheet = book.sheet(cell.sheetId)
          return sheet && (cell.away || !isSettled(cell, sheet))
        })
        isDone = !left.length
        // The card may hold other words by now: these still have their cell.
        if (isDone) queueMicrotask(onBack)
        else lost = left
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
    const onOffer = (change: typeof rename) => {
      rename = change
    }
    offerEntry(book.ydoc, { message, onOffer, text, putBack, letGo, whenBack, isKept: true, isTheirs })
  }

  book.onOverruled = tell
  return () => {
    book.onOverruled = null
    for (const stop of stops) stop()
  }
}
