// The recent files of this window's app, kept by the host.

import { useCallback, useEffect, useState } from 'react'
import { bridge, type RecentFile } from '../../../bridge'

const report = (error: unknown) => console.error('[recent files]', error)

/** Asked once for every list. Files opened meanwhile in other windows show the next time. */
export function useRecentFiles(): { files: readonly RecentFile[]; forget: (file: RecentFile) => void } {
  const [files, setFiles] = useState<readonly RecentFile[]>([])
  useEffect(() => {
    bridge?.files.recent().then(setFiles, report)
  }, [])
  const forget = useCallback((file: RecentFile) => {
    bridge?.files.forget(file.path).catch(report)
    setFiles(known => known.filter(other => other.path !== file.path))
  }, [])
  return { files, forget }
}
