// The file of this computer that a PDF was opened from or saved as: one window shows it, and what somebody else has written
// to it since is not written over without a question.

import { useCallback, useEffect, useRef, useState } from 'react'
import { bridge } from '../../../../bridge'
import { nameOfPath } from '../../lib/fileNames'
import type { KeptFile } from '../../pdf'
import type { Dialogs } from '../../ui'
import { askToOverwrite, changedElsewhere } from '../../ui/documentFile'
import type { WorkFile } from './saving'

const placeOf = ({ lost, name, path, modified }: WorkFile): KeptFile =>
  lost ? { name, path: lost.path, modified: lost.modified } : { name, path, modified }

export function useOwnFile(opened: WorkFile, dialogs: Dialogs) {
  const [file, setFile] = useState(() => placeOf(opened))
  /** By path, the time of every file that this screen has read or written. */
  const times = useRef(new Map(file.path && file.modified ? [[file.path, file.modified]] : []))

  const { path } = file
  useEffect(() => {
    bridge?.tellShownFile(path ?? null)
    return () => bridge?.tellShownFile(null)
  }, [path])

  /** Writes there, or where the person says instead. Answers the path; null when nothing was written. */
  const write = async (
    path: string,
    data: Uint8Array,
    choose: () => Promise<string | null | undefined>,
  ): Promise<string | null> => {
    const known = times.current.get(path)
    const present = known && (await bridge?.files.info(path))
    if (present && present.modified !== known) {
      const answer = await askToOverwrite(dialogs, changedElsewhere(path))
      const other = answer === 'other' ? await choose() : null
      if (answer !== 'write') return other ? write(other, data, choose) : null
    }
    await bridge!.writeSavedFile(path, data)
    const modified = (await bridge!.files.info(path))?.modified
    if (modified) times.current.set(path, modified)
    return path
  }
  /** The PDF lives there from now on. */
  const moveTo = useCallback(
    (path: string) => setFile({ name: nameOfPath(path), path, modified: times.current.get(path) }),
    [],
  )
  return { file, write, moveTo }
}
