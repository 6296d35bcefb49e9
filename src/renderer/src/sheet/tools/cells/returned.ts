// Says that deleted rows or columns are back, and offers to delete them again.

import { isolate, trWith } from '../../../i18n'
import { readPreference, writePreference } from '../../../lib/preferences'
import type { OpenListener } from '../../commands'
import { shiftLines } from '../../model/positions'
import { type Axis, scattered } from '../../model/shift'
import { constantText } from '../../model/text/cellText'
import { onMove } from '../../model/together/moves'
import { filledIn, followLines, returnedBefore, watchReturned } from '../../model/together/returned'
import type { Sheet } from '../../model/workbook'

const MOST_NAMES = 3

/**
 * `{0}` takes the names of the lines; `need` is what `ctl.apply` is given when they are deleted
 * again.
 */
const WORDS = {
  rows: {
    back: 'عادت صفوف محذوفة، لأن جهازين غيّرا صفوف الورقة وهما غير متصلين: {0}',
    need: 'deleteRows',
  },
  cols: {
    back: 'عادت أعمدة محذوفة، لأن جهازين غيّرا أعمدة الورقة وهما غير متصلين: {0}',
    need: 'deleteColumns',
  },
} as const

/** By the first words or number in each. */
function namesOf(sheet: Sheet, axis: Axis, lines: readonly number[]): string {
  const names = lines.slice(0, MOST_NAMES).map(line => {
    const name = filledIn(sheet, axis, line).map(constantText).find(Boolean)
    return isolate(name ?? String(line + 1))
  })
  return names.join(' · ') + (lines.length > MOST_NAMES ? ' …' : '')
}

export const tellReturned: OpenListener = ctl => {
  const { book, screen } = ctl
  // Kept by document and sheet, so news told for one sheet does not silence another.
  const toldKey = (sheetId: string) => `quorvel:returned:${screen.docId}:${sheetId}`
  let stopFollowing = (): void => undefined
  const tell: Parameters<typeof watchReturned>[1] = (sheetId, axis, lines, at) => {
    const sheet = book.sheet(sheetId)
    if (!sheet) return
    if (at) writePreference(toldKey(sheetId), String(at))
    // Only the lines of the latest news are followed, so the listener for earlier news ends first.
    stopFollowing()
    let now = [...lines]
    // The button may be pressed long after the message came. Until then `now` follows rows or
    // columns that move, so that the same ones are deleted and not those that took their place.
    stopFollowing = onMove(book.ydoc, (id, move) => {
      if (id === sheetId) now = followLines(axis, now, [move])
    })
    const { back, need } = WORDS[axis]
    ctl.toast(trWith(back, namesOf(sheet, axis, lines)), {
      label: 'حذفها مجددًا',
      run: () => {
        // Nothing happens when none of the lines is left by then.
        if (now.length) ctl.apply(need, () => shiftLines(book, sheet, scattered(axis, now, -1)), sheet)
      },
    })
  }
  // News with the `at` that was last noted for its sheet has been told already. Preferences hold
  // it as text, hence the comparison as text.
  const isNews = ([sheetId, , , at]: Parameters<typeof tell>) =>
    readPreference(toldKey(sheetId)) !== String(at)
  // First what came back before this opening, then what comes back while the workbook is open.
  for (const news of returnedBefore(book).filter(isNews)) tell(...news)
  const stop = watchReturned(book, tell)
  return () => {
    stop()
    stopFollowing()
  }
}
