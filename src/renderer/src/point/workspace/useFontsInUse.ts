// Fetches the fonts that a deck uses and this computer lacks.

import { useEffect } from 'react'
import { ensureFonts } from '../../fonts'
import type { Controller } from '../commands'
import type { RichText, SlideData } from '../model'

const QUIET_MS = 500

/** A slide keeps its record until it changes. */
const seen = new WeakSet<SlideData>()

const firstFamily = (list: string) => list.split(',')[0].replace(/["']/g, '').trim()

const fontsOfText = (node: RichText | undefined): unknown[] => [
  ...(node?.marks?.map(({ attrs }) => attrs?.fontFamily) ?? []),
  ...(node?.content?.flatMap(fontsOfText) ?? []),
]

export function useFontsInUse({ slides, theme, deck }: Controller): void {
  const master = deck.master()
  useEffect(() => {
    const timer = setTimeout(() => {
      const fresh = [...slides, ...(master ? [master] : [])].filter(slide => !seen.has(slide))
      for (const slide of fresh) seen.add(slide)
      const used = fresh.flatMap(({ els }) => els.flatMap(el => [el.font, ...fontsOfText(el.text)]))
      ensureFonts(
        [theme.font, theme.titleFont, ...used].filter(font => typeof font === 'string').map(firstFamily),
      )
    }, QUIET_MS)
    return () => clearTimeout(timer)
  }, [slides, master, theme])
}
