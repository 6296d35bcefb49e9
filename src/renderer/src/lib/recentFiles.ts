// The recent files of this window's app, kept by the host.

import { useCallback, useEffect, useState } from 'react'
import { bridge, type RecentFile } from '../../../bridge'
import type { FileLinks } from './fileLinks'

const report = (error: unknown) => console.error('[recent files]', error)

/** So long a list waits for its files: a folder on the network may not answer. */
const PATIENCE_MS = 1000

interface RecentFiles {
  files: readonly RecentFile[]
  /** A list that showed its documents before would change under the pointer. */
  areKnown: boolean
  forget: (file: RecentFile) => void
}

/** Asked for every list, and again when another window has noted something of a file in `links`. */
export function useRecentFiles(links?: FileLinks): RecentFiles {
  const [files, setFiles] = useState<readonly RecentFile[]>([])
  const [areKnown, setKnown] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new links mean new times of files
  useEffect(() => {
    const know = () => setKnown(true)
    const timer = setTimeout(know, PATIENCE_MS)
    void bridge?.files.recent().then(setFiles, report).then(know)
    return () => clearTimeout(timer)
  }, [links])
  const forget = useCallback((file: RecentFile) => {
    bridge?.files.forget(file.path).catch(report)
    setFiles(known => known.filter(other => other.path !== file.path))
  }, [])
  return { files, areKnown, forget }
}
