// The functions used last on this computer.

import { readPreference, writePreference } from '../../lib/preferences'
import { FUNCTION_NAMES } from '../calc'

const RECENT_FNS = 'gridmont.recentFunctions'
const MOST = 10

/** Newest first. */
export function recentFunctions(): string[] {
  try {
    const stored: unknown = JSON.parse(readPreference(RECENT_FNS) ?? '[]')
    // Entries that are not strings go before the cut, so they take up none of the ten places.
    return Array.isArray(stored) ? stored.filter(name => typeof name === 'string').slice(0, MOST) : []
  } catch {
    return [] // damaged storage counts as empty
  }
}

export function rememberFunctions(formula: string): void {
  const written = formula.toUpperCase().match(/[A-Z][A-Z0-9.]*(?=\()/g) ?? []
  // The name written last comes first: `=IF(SUM(A1),1)` gives SUM, IF.
  const names = written.filter(name => FUNCTION_NAMES.includes(name)).toReversed()
  if (!names.length) return
  // A set keeps the first of equal names, so one used again moves to the front: IF after SUM, IF
  // gives IF, SUM.
  writePreference(RECENT_FNS, JSON.stringify([...new Set([...names, ...recentFunctions()])].slice(0, MOST)))
}
