// What this computer remembers of sources: those used last, and every web address that its user has loaded.

import { readPreference, writePreference } from '../../lib/preferences'

export type SourceKind = 'web' | 'csv' | 'json' | 'xlsx'

export interface RecentSource {
  kind: SourceKind
  name: string
  path?: string
  url?: string
}

const SOURCES = 'gridmont.recentSources'
const ADDRESSES = 'gridmont.loadedAddresses'
const MOST_SOURCES = 12
const MOST_ADDRESSES = 500

function storedList(key: string): any[] {
  try {
    const list = JSON.parse(readPreference(key) ?? '[]')
    return Array.isArray(list) ? list : []
  } catch {
    return [] // damaged storage
  }
}

const placeOf = ({ path, url }: RecentSource) => path ?? url

/** Newest first. */
export function recentSources(): RecentSource[] {
  return storedList(SOURCES)
    .filter(source => ['web', 'csv', 'json', 'xlsx'].includes(source?.kind))
    .filter(source => typeof source.name === 'string' && typeof placeOf(source) === 'string')
    .slice(0, MOST_SOURCES)
}

export function rememberSource(source: RecentSource): void {
  const others = recentSources().filter(other => placeOf(other) !== placeOf(source))
  writePreference(SOURCES, JSON.stringify([{ ...source, at: Date.now() }, ...others].slice(0, MOST_SOURCES)))
}

/** Only such an address is fetched unasked: a workbook from elsewhere may name any. */
export const isKnownAddress = (address = ''): boolean => storedList(ADDRESSES).includes(address)

export function rememberAddress(address: string): void {
  const others = storedList(ADDRESSES).filter(other => other !== address)
  writePreference(ADDRESSES, JSON.stringify([address, ...others].slice(0, MOST_ADDRESSES)))
}
