// Unsaved work stands in the page's database too, until it is saved or given up.

import { useCallback, useEffect, useRef, useState } from 'react'
import { beforeReload } from '../../lib/reloading'
import { type KeptFile, KeptWork, type PdfEdit, type PdfSnap } from '../../pdf'

const KEEP_EVERY_MS = 400

const withLine = (cur: PdfSnap, line: PdfEdit | null): PdfSnap =>
  line ? { ...cur, edits: new Map(cur.edits).set(line.key, line) } : cur

/** `onTyping` takes the line that is open for typing, which the history does not hold yet; null when it closes. */
export function useKeptWork(
  file: KeptFile,
  id: string,
  cur: PdfSnap,
  isUnsaved: boolean,
  isSaving: boolean, // the disk has enough to do
): { kept: KeptWork; onTyping: (line: PdfEdit | null) => void } {
  const [kept] = useState(() => new KeptWork(id))
  const [line, setLine] = useState<PdfEdit | null>(null)
  const latest = useRef({ file, cur, line })
  latest.current = { file, cur, line }
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const stop = useCallback(() => {
    clearTimeout(timer.current)
    timer.current = undefined
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new state is kept
  useEffect(() => {
    const isAtStake = isUnsaved || !!line
    if (!isAtStake) kept.forget()
    if (!isAtStake || isSaving) return stop()
    // A running timer is left alone: steady typing must not put it off.
    timer.current ??= setTimeout(() => {
      stop()
      const { file, cur, line } = latest.current
      void kept.keep(file, withLine(cur, line))
    }, KEEP_EVERY_MS)
  }, [kept, file, cur, line, isUnsaved, isSaving, stop])

  const unsaved = useRef(isUnsaved)
  unsaved.current = isUnsaved
  useEffect(
    () =>
      beforeReload(async () => {
        stop()
        const { file, cur, line } = latest.current
        await kept.handOver(file, withLine(cur, line), !unsaved.current && !line)
      }),
    [kept, stop],
  )

  useEffect(() => {
    kept.hold()
    const leave = () => kept.end(true) // the person was asked before the page went
    window.addEventListener('pagehide', leave)
    return () => {
      window.removeEventListener('pagehide', leave)
      // A screen that fails goes without asking: what it was about to keep must not be lost.
      const { file, cur, line } = latest.current
      if (timer.current) void kept.keep(file, withLine(cur, line))
      stop()
      kept.end(false)
    }
  }, [kept, stop])
  return { kept, onTyping: setLine }
}
