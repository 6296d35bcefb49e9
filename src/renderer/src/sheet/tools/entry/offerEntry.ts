// Offers the words of one cell that others have deleted or written over.

import type * as Y from 'yjs'
import { withoutKeys } from '../../../lib/entryKeys'
import { type Orphan, offerOrphan } from '../../../lib/orphans'
import type { CellRecord } from '../../model/records'
import { wordOf } from '../../model/text/entry'

/** So much of an entry says which one is meant. */
const MOST_LETTERS = 40

/** As it is named in a message. */
export function shortened(record?: CellRecord): string {
  const [line] = wordOf(record).split('\n')
  return line.length > MOST_LETTERS ? `${line.slice(0, MOST_LETTERS)}…` : line
}

/** Without the keys that ended the last entry. */
export const withoutEnd = (words: string): string => withoutKeys(words).replace(/[\t\n]+$/, '')

/** Enter ends an entry, and whoever types on in the card presses it there too: it adds no line to the cell. */
export const offerEntry = (ydoc: Y.Doc, { putBack, ...orphan }: Orphan): boolean =>
  offerOrphan(ydoc, {
    ...orphan,
    isEntry: true,
    ...(putBack && { putBack: (text, caret) => putBack(withoutEnd(text), caret) }),
  })
