// Fetches the fonts that a deck uses and this computer lacks.

import { useEffect } from 'react'
import { ensureFonts } from '../../fonts'
import type { Controller } from '../commands'
import { MASTER_ID, type SlideData } from '../model'
import { fontsUsed } from '../text/fontsUsed'

const QUIET_MS = 500

/** A slide keeps its record until it changes. */
const seen = new WeakSet<SlideData>()

export function useFontsInUse({ slides, theme, deck }: Controller): void {
  const master = deck.slide(MASTER_ID)
  useEffect(() => {
    const timer = setTimeout(() => {
      const fresh = [...slides, ...(master ? [master] : [])].filter(slide => !seen.has(slide))
      for (const slide of fresh) seen.add(slide)
      ensureFonts(
        fontsUsed(
          theme,
          fresh.flatMap(({ els }) => els),
        ),
      )
    }, QUIET_MS)
    return () => clearTimeout(timer)
  }, [slides, master, theme])
}
