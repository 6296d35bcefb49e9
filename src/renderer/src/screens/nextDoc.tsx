// The next document: it takes the place of the open one as soon as the file of that is written, and nobody has asked for another.

import { type ReactNode, useCallback, useRef, useState } from 'react'
import { tr } from '../i18n'
import { makeRoom } from '../lib/closeGuard'
import type { DocStore } from '../lib/docStore'
import type { DocumentSeed } from '../lib/documentSeed'

export interface OpenDoc {
  id: string
  seed?: DocumentSeed
}

/** Made for this opening, with nothing that could not be made again. */
const isBlank = ({ seed }: OpenDoc) => !!seed?.fresh && !seed.ownWork

/** `sign` tells that one is waiting. */
export function useNextDoc(
  store: DocStore,
  show: (doc: OpenDoc) => void,
): { open: (doc: OpenDoc) => Promise<void>; sign: ReactNode } {
  const next = useRef<OpenDoc | null>(null)
  const [isWaiting, setWaiting] = useState(false)
  const open = useCallback(
    async (doc: OpenDoc) => {
      const former = next.current
      if (former) {
        const isFormerFilled = !!former.seed && !isBlank(former)
        const spare = isFormerFilled && isBlank(doc) ? doc : former
        if (spare === former) next.current = doc
        // It would stay in the list without any content.
        if (isBlank(spare)) await store.remove(spare.id)
        return
      }
      next.current = doc
      setWaiting(true)
      await makeRoom().catch(error => console.error('[leaving]', error))
      show(next.current ?? doc)
      next.current = null
      setWaiting(false)
    },
    [store, show],
  )
  const sign = isWaiting && (
    <div className="toast reading">
      <p role="status">{tr('جارٍ الحفظ…')}</p>
    </div>
  )
  return { open, sign }
}
