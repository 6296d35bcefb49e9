// What a slide show is given, and what it hands back.

import type { StagePoint } from '../ink'
import type { Backings, DeckTheme, Direction, SlideData, SlideElement, SlideNarration } from '../model'

export type ShowMode = 'show' | 'rehearse' | 'record'
export type SubtitlePosition = 'bottom' | 'top'
export type PointerTool = 'arrow' | 'laser' | 'pen' | 'highlighter' | 'eraser'

export const PEN_COLOR = '#e81123'
export const LASER_COLOR = '#ff0000'

export interface ShowOptions {
  kiosk?: boolean
  /** Exactly these slides, in this order. */
  slideIds?: readonly string[]
  noAnimation?: boolean
  loop?: boolean
  // These three are on unless false.
  useTimings?: boolean
  narrations?: boolean
  mediaControls?: boolean
  penColor?: string
  laserColor?: string
  hideInk?: boolean
  master?: readonly SlideElement[]
  backings?: Backings
}

export interface ShowSetup {
  /** The whole deck as it was at the start, hidden slides too. */
  slides: readonly SlideData[]
  theme: DeckTheme
  dir: Direction // of the deck
  stageW: number
  start: number // in `slides`
  mode: ShowMode
  /** The reading view. */
  windowed?: boolean
  presenter?: boolean
  audience?: Window | null
  /** The screen that was chosen for a show in this window. */
  display?: number
  subtitles?: { lang: string; pos: SubtitlePosition }
  opts: ShowOptions
}

export interface ShowStroke {
  pts: StagePoint[]
  color: string
  width: number
  alpha: number
}

/** Each by slide id. */
export interface ShowResult {
  times?: Record<string, number> // seconds, over all visits
  narrations?: Record<string, SlideNarration>
  cameos?: Record<string, { el: string; src: string }>
  ink?: Record<string, readonly ShowStroke[]>
  /** A recording was stopped because it had used up the media budget. */
  overBudget?: boolean
}
