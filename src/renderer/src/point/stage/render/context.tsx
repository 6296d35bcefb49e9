// What the slides below a screen are drawn with.

import { createContext, type ReactNode, useMemo } from 'react'
import type { Backings, Direction, SlideData, SlideElement } from '../../model'

export interface SlideSettings {
  dir?: Direction // of the deck
  stageW?: number // the wide stage's when absent
  master?: readonly SlideElement[]
  backings?: Backings
  hideInk?: boolean
  noControls?: boolean // of videos: a click starts and pauses them
  exporting?: boolean // as a film, in which only recorded cameras move
  printing?: boolean
  number?: number
  /** True: media play. "camera": only the camera's picture moves. */
  live?: boolean | 'camera'
  depth?: number // inside zooms
}

export const SlideContext = createContext<SlideSettings>({})

/** Apart from the rest: it changes with every key, and only zooms have to follow it. */
export const ZoomTargets = createContext<readonly SlideData[]>([])

/** The background of the slide that is being drawn, where it has its own. */
export const OwnBackground = createContext<string | undefined>(undefined)

interface SlideScopeProps extends Omit<SlideSettings, 'number' | 'live' | 'depth'> {
  dir: Direction
  slides: readonly SlideData[]
  children: ReactNode
}

/** Stands around the slides of one deck. */
export function SlideScope({
  slides,
  dir,
  stageW,
  master,
  backings,
  hideInk,
  noControls,
  exporting,
  printing,
  children,
}: SlideScopeProps) {
  const settings = useMemo(
    () => ({ dir, stageW, master, backings, hideInk, noControls, exporting, printing }),
    [dir, stageW, master, backings, hideInk, noControls, exporting, printing],
  )
  return (
    <SlideContext value={settings}>
      <ZoomTargets value={slides}>{children}</ZoomTargets>
    </SlideContext>
  )
}
