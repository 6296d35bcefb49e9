// Others who leave a text or a presentation without saving take their part of it away: this user is told, and can have it back.

import { useEffect } from 'react'
import type * as Y from 'yjs'
import { watchLeaving } from '../../lib/leaving'
import { joined, keptChange, type UndoManager } from '../../lib/undo'
import type { ShowToast } from '../../ui'

/** `history` answers none until the document is shown. */
export function useOthersLeaving(
  ydoc: Y.Doc,
  history: (ydoc: Y.Doc) => UndoManager | undefined,
  toast: ShowToast,
): void {
  useEffect(
    () =>
      watchLeaving(
        ydoc,
        keptChange,
        changes => {
          const manager = history(ydoc)
          const step = manager?.othersStep(joined(changes))
          return step ? () => manager!.takeBackOthers(step) : null
        },
        toast,
      ),
    [ydoc, history, toast],
  )
}
