// Unsaved work stands in the page's database too, until it is saved or given up.

import { useCallback, useEffect, useRef, useState } from 'react'
import { beforeReload } from '../../lib/reloading'
import { KeptWork, type PdfEdit, type PdfSnap } from '../../pdf'
import type { WorkFile } from './saving'

const KEEP_EVERY_MS = 400

const withLine = (cur: PdfSnap, line: PdfEdit | null): PdfSnap =>
  line ? { ...cur, edits: new Map(cur.edits).set(line.key, line) } : cur

/** `onTyping` takes the line that is open for typing, which the history does not hold yet; null when it closes. */
export function useKeptWork(
  { name, lost }: WorkFile,
  cur: PdfSnap,
  isUnsaved: boolean,
  isSaving: boolean, // the disk has enough to do
): { kept: KeptWork; onTyping: (line: PdfEdit | null) => void } {
  const [kept] = useState(() => new KeptWork(lost?.id))
  const [line, setLine] = useState<PdfEdit | null>(null)
  const latest = useRef({ cur, line })
  latest.current = { cur, line }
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
      const { cur, line } = latest.current
      void kept.keep(name, withLine(cur, line))
    }, KEEP_EVERY_MS)
  }, [kept, name, cur, line, isUnsaved, isSaving, stop])

  const now = useRef({ name, isUnsaved })
  now.current = { name, isUnsaved }
  useEffect(
    () =>
      beforeReload(async () => {
        stop()
        const { cur, line } = latest.current
        const { name, isUnsaved } = now.current
        await kept.handOver(name, withLine(cur, line), !isUnsaved && !line)
      }),
    [kept, stop],
  )

  useEffect(() => {
    const leave = () => kept.end(true) // the person was asked before the page went
    window.addEventListener('pagehide', leave)
    return () => {
      window.removeEventListener('pagehide', leave)
      stop()
      kept.end(false)
    }
  }, [kept, stop])
  return { kept, onTyping: setLine }
}
