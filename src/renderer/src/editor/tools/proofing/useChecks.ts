// Following proofing: it checks at once, and the component is drawn anew after every check.

import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'

/** How many checks have ended since. */
export function useChecks({ storage: { proofing } }: Editor): number {
  const [checks, setChecks] = useState(0)
  useEffect(() => {
    const count = () => setChecks(before => before + 1)
    proofing.onChecked.add(count)
    proofing.refresh()
    return () => void proofing.onChecked.delete(count)
  }, [proofing])
  return checks
}
