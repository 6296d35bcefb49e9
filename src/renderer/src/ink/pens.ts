// The user's pens, which all apps share.

import { keyOf, NEEDED, number, recordWith, text, wholeList } from '../../../common/cleaning'
import { readPreference, writePreference } from '../lib/preferences'
import type { PenKind, PenSpec } from './records'

export const PENS_KEY = 'gridmont.pens'

/**
 * Its keys are also the kinds that cleanPen accepts, so a stored kind without a label here is
 * loaded as a plain pen.
 */
export const PEN_LABELS: Record<PenKind, string> = {
  pen: 'قلم',
  pencil: 'قلم رصاص',
  highlighter: 'قلم تمييز',
  galaxy: 'قلم المجرّة',
  shape: 'قلم الأشكال',
}

export const DEFAULT_PENS: readonly PenSpec[] = [
  { kind: 'pen', color: '#000000', width: 2 },
  { kind: 'pen', color: '#e11d2e', width: 2 },
  { kind: 'galaxy', color: '#6d28d9', width: 3 },
  { kind: 'pencil', color: '#4b5563', width: 1.5 },
  { kind: 'highlighter', color: '#ffeb3b', width: 14 },
  { kind: 'pen', color: '#1d4ed8', width: 1 },
  { kind: 'pen', color: '#15803d', width: 2 },
  { kind: 'shape', color: '#0b5a2f', width: 2 },
]

/** A kind that is not known here draws like a pen. */
export const cleanPen = recordWith<PenSpec>(
  { kind: keyOf(PEN_LABELS), color: text, width: number },
  { color: NEEDED, width: NEEDED, kind: 'pen' },
)

export function loadPens(): PenSpec[] {
  try {
    const saved: unknown = JSON.parse(readPreference(PENS_KEY) ?? 'null')
    // One pen that lacks its colour or width rejects the whole list. An empty list is kept, since
    // ?? replaces only null and undefined. The defaults are handed out as a new array, so adding
    // or removing pens leaves the shared list as it is.
    return wholeList(cleanPen)(saved) ?? [...DEFAULT_PENS]
  } catch {
    return [...DEFAULT_PENS]
  }
}

export const savePens = (pens: readonly PenSpec[]): void => writePreference(PENS_KEY, JSON.stringify(pens))
