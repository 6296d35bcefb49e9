// The kinds of chart that were picked last, in any window.

import { isChartKind } from '../../../drawing/charts'
import { readPreference, writePreference } from '../../../lib/preferences'

const RECENT = 'gridmont.recentCharts'
const MOST = 8

export function recentKinds(): string[] {
  try {
    const stored: unknown = JSON.parse(readPreference(RECENT) ?? '[]')
    return Array.isArray(stored) ? [...new Set(stored.filter(isChartKind))] : []
  } catch {
    return [] // not JSON
  }
}

export function rememberKind(kind: string): void {
  writePreference(RECENT, JSON.stringify([...new Set([kind, ...recentKinds()])].slice(0, MOST)))
}
