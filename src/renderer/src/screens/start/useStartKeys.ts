// The keys of the start screens: opening a file, a new document, the search.

import { useEffect, useRef } from 'react'
import { chordsOf } from '../../lib/chords'

interface StartKeys {
  onOpen: () => void
  /** Absent where there is nothing new to make. */
  onNew?: () => void
}

const findFile = () => document.querySelector<HTMLInputElement>('.start-top input')?.focus()

export function useStartKeys({ onOpen, onNew }: StartKeys): void {
  const keys: Record<string, (() => void) | undefined> = {
    'Ctrl+O': onOpen,
    'Ctrl+N': onNew,
    'Ctrl+F': findFile,
  }
  const latest = useRef(keys)
  useEffect(() => {
    latest.current = keys
  })
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.repeat || document.querySelector('[aria-modal="true"]')) return
      const run = chordsOf(event)
        .map(chord => latest.current[chord])
        .find(Boolean)
      if (!run) return
      event.preventDefault()
      run()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
