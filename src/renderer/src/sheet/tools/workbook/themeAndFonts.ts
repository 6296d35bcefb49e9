// What the window needs to draw the workbook as it is meant: its theme, and the fonts that its cells name.

import type * as Y from 'yjs'
import { ensureFonts } from '../../../fonts'
import type { OpenListener } from '../../commands'
import type { CellRecord } from '../../model/records'
import { inSlices, STEP, type Steps } from '../../model/slices'
import { activeTheme, applyTheme, themeOf } from '../../model/theme'
import type { Sheet } from '../../model/workbook'

/**
 * Applies the workbook's theme and loads the fonts that its cells name, both for as long as the
 * workbook is open. `followFonts` collects cell keys after each transaction, waits for a quiet
 * moment, then lets `fontsOf` read them in slices.
 */
const QUIET_MS = 600

export const followTheme: OpenListener = ({ book }) => {
  // Called once by hand, since `observe` reports only later changes.
  const apply = () => applyTheme(themeOf(book))
  apply()
  book.props.observe(apply)
  return () => book.props.unobserve(apply)
}

/**
 * Holds keys, not records: a cell is looked up when its turn comes, and one deleted by then adds
 * no font.
 */
interface Unread {
  cells: Y.Map<CellRecord>
  keys: Iterable<string | null>
}

function* fontsOf(unread: readonly Unread[]): Steps<Set<string>> {
  const fonts = new Set([activeTheme().fonts.body])
  let count = 0
  for (const { cells, keys } of unread) {
    for (const k of keys) {
      const font = k && cells.get(k)?.s?.font
      if (font) fonts.add(font)
      // The count runs on across sheets, so many small sheets also give way after every `STEP`
      // keys.
      if (++count % STEP === 0) yield
    }
  }
  return fonts
}

/** A sheet is read once; after that only the cells that change. */
export const followFonts: OpenListener = ({ book }) => {
  const known = new WeakSet<Sheet>()
  const ending = new AbortController()
  const unread: Unread[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  const read = async () => {
    // `splice(0)` empties the list at once, so what is noted during the reading waits for the next
    // round.
    const fonts = await inSlices(fontsOf(unread.splice(0)), ending.signal)
    if (fonts) ensureFonts(fonts)
  }
  const note = (transaction?: Y.Transaction) => {
    for (const sheet of book.sheets()) {
      const { cells } = sheet
      // A sheet seen for the first time gives all its keys; later an untouched one gives undefined
      // and is passed over.
      const keys = known.has(sheet) ? transaction?.changed.get(cells as Y.AbstractType<any>) : cells.keys()
      known.add(sheet)
      if (keys) unread.push({ cells, keys })
    }
    // Each transaction restarts the wait: at 0, 400 and 900 ms they lead to one reading, at 1500
    // ms.
    clearTimeout(timer)
    timer = setTimeout(read, QUIET_MS)
  }
  note()
  book.ydoc.on('afterTransaction', note)
  return () => {
    book.ydoc.off('afterTransaction', note)
    clearTimeout(timer)
    ending.abort()
  }
}
