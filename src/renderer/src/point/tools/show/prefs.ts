// How this computer gives talks, whatever the deck.

import { writePreference } from '../../../lib/preferences'
import { readRecord } from '../../commands'
import type { SubtitlePosition } from '../../show'

/**
 * Stored as one JSON record per computer and never in the deck.
 */
export interface ShowPrefs {
  /** The audience's screen; null: the other one. */
  monitor: number | null
  presenter: boolean
  subtitles: boolean
  lang: string
  pos: SubtitlePosition
}

const KEY = 'slidmere.showPrefs'

/**
 * Each field is checked by itself, so a missing or damaged one falls back without losing the
 * others. Presenter view is on unless `false` was stored, and subtitles are off unless `true` was.
 */
export function readShowPrefs(): ShowPrefs {
  const { monitor, presenter, subtitles, lang, pos } = readRecord(KEY)
  return {
    monitor: typeof monitor === 'number' ? monitor : null,
    presenter: presenter !== false,
    subtitles: subtitles === true,
    lang: typeof lang === 'string' ? lang : 'en-US',
    pos: pos === 'top' ? 'top' : 'bottom',
  }
}

/**
 * Writes the whole record, so callers must merge a patch into the current preferences first.
 */
export const storeShowPrefs = (prefs: ShowPrefs) => writePreference(KEY, JSON.stringify(prefs))
