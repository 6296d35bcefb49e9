// Offers the words of a cell that others have deleted or written over.

import type * as Y from 'yjs'
import { type Orphan, offerOrphan } from '../../../lib/orphans'

/** Enter ends an entry, and whoever types on in the card presses it there too: it adds no line to the cell. */
export const offerEntry = (ydoc: Y.Doc, { putBack, ...orphan }: Orphan): boolean =>
  offerOrphan(ydoc, {
    ...orphan,
    isEntry: true,
    ...(putBack && { putBack: (text, caret) => putBack(text.replace(/[\t\n]+$/, ''), caret) }),
  })
