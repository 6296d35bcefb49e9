// What a pane reads from the whole workbook: in slices, and again once changes have stopped.

import { useEffect, useRef, useState } from 'react'
import { type SheetController, useController, useWatch } from '../../commands'
import { inSlices, type Steps } from '../../model/slices'

const QUIET_MS = 150

/** Undefined until the first reading ends; during a later one, the last result. */
export function useScan<T>(scan: (ctl: SheetController) => Steps<T>): T | undefined {
  const ctl = useController()
  const version = useWatch(({ version }) => version)
  const first = useRef(version)
  const [result, setResult] = useState<T>()
  useEffect(() => {
    const outdated = new AbortController()
    const read = async () => {
      const found = await inSlices(scan(ctl), outdated.signal)
      if (found !== null) setResult(found)
    }
    const timer = setTimeout(read, version === first.current ? 0 : QUIET_MS)
    return () => {
      clearTimeout(timer)
      outdated.abort()
    }
  }, [ctl, scan, version])
  return result
}
