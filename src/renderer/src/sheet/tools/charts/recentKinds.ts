// The kinds of chart that were picked last, in any window.

import { readPreference, writePreference } from '../../../lib/preferences'
import { chartKind } from '../../charts'

const RECENT = 'gridmont.recentCharts'
const MOST = 8

export function recentKinds(): string[] {
  try {
    const stored: unknown = JSON.parse(readPreference(RECENT) ?? '[]')
    return Array.isArray(stored) ? [...new Set(stored.filter(chartKind))] : []
  } catch {
    return [] // not JSON
  }
}

export function rememberKind(kind: string): void {
  writePreference(RECENT, JSON.stringify([...new Set([kind, ...recentKinds()])].slice(0, MOST)))
}
