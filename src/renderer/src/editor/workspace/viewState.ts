// How the screen shows documents: what it starts with, and what this computer remembers of it.

import { readPreference } from '../../lib/preferences'
import type { ReviewOptions, ViewState } from '../actions'

export const VIEW_DEFAULTS: ViewState = {
  mode: 'print',
  focus: false,
  across: 'vertical',
  gridlines: false,
  read: { column: 'default', color: 'none', layout: 'columns' },
  immersive: false,
  imWidth: 'moderate',
  imColor: 'none',
  lineFocus: 0,
  spacing: false,
  syllables: false,
}

/** Px of text: in the immersive reader, and in a column of read mode. */
export const IMMERSIVE_WIDTH = { veryNarrow: 380, narrow: 500, moderate: 640, wide: 860 }
export const READ_WIDTH = { narrow: 320, default: 420, wide: 620 }

export const REVIEW_DEFAULTS: ReviewOptions = {
  display: 'all',
  comments: true,
  ink: true,
  insDel: true,
  formatting: true,
  balloons: 'format',
  hiddenAuthors: [],
  insStyle: 'underline',
  delStyle: 'strike',
  barPos: 'start',
  trackFormatting: true,
  paneHorizontal: false,
}

/** What `barPos` and the like may be: a stored record of another version keeps only what is known here. */
const CHOICES: { [Key in keyof ReviewOptions]?: readonly ReviewOptions[Key][] } = {
  display: ['all', 'simple', 'none', 'original'],
  balloons: ['format', 'all', 'inline'],
  insStyle: ['underline', 'double', 'bold', 'italic', 'color'],
  delStyle: ['strike', 'double', 'color'],
  barPos: ['start', 'end', 'none'],
}

export const KEYS = {
  review: 'quorvel:review',
  justMine: (docId: string) => `quorvel:just-mine:${docId}`,
  reviewer: 'quorvel:reviewer',
  a11yLive: 'quorvel:a11y-live',
  ruler: 'quorvel:ruler',
  gridlines: 'quorvel:gridlines',
}

export const readView = (): ViewState => ({
  ...VIEW_DEFAULTS,
  gridlines: readPreference(KEYS.gridlines) === '1',
})

/** The page colour that read mode or the reader gives the text. */
export function tintOf({ mode, read, immersive, imColor }: ViewState): string | undefined {
  const color = mode === 'read' ? read.color : immersive ? imColor : 'none'
  return color === 'none' ? undefined : color
}

/** Only print layout keeps pages side by side. */
export function patchView(view: ViewState, patch: Partial<ViewState>): ViewState {
  const next = { ...view, ...patch }
  return next.mode === 'print' ? next : { ...next, across: 'vertical' }
}

export function cleanReview(stored: unknown): ReviewOptions {
  const review: Record<string, unknown> = { ...REVIEW_DEFAULTS }
  for (const [name, value] of Object.entries(Object(stored) as object)) {
    const standard = REVIEW_DEFAULTS[name as keyof ReviewOptions]
    const choices = CHOICES[name as keyof ReviewOptions] as readonly unknown[] | undefined
    if (choices ? choices.includes(value) : typeof standard === 'boolean' && typeof value === 'boolean')
      review[name] = value
  }
  return review as unknown as ReviewOptions
}

export function readReview(): ReviewOptions {
  try {
    return cleanReview(JSON.parse(readPreference(KEYS.review) ?? '{}'))
  } catch {
    return REVIEW_DEFAULTS
  }
}

/** The classes of the document's element that show revisions and comments as chosen. */
export function reviewClasses(review: ReviewOptions): string[] {
  const { display, insStyle, delStyle, barPos, balloons, insDel, comments, ink } = review
  return [
    `rev-display-${display}`,
    `rev-ins-${insStyle}`,
    `rev-del-${delStyle}`,
    `rev-bar-${barPos}`,
    `rev-balloons-${balloons}`,
    !insDel && 'rev-no-insdel',
    !comments && 'rev-no-comments',
    !ink && 'rev-no-ink',
  ].filter(name => name !== false)
}
