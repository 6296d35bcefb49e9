// How much a deck may hold of films and sounds. Its pictures count by themselves: however many photographs there are, a
// sound goes in beside them.

import { type Deck, MASTER_ID } from '../model'

/** In characters of data addresses, of which three bytes take four. Also the most that one element may have. */
export const MEDIA_BUDGET = 45 * 1024 * 1024

function mediaInUse(deck: Deck): number {
  const els = [...deck.all(), deck.slide(MASTER_ID)].flatMap(slide => slide?.els ?? [])
  return els
    .filter(({ kind }) => kind === 'media')
    .reduce((sum, { src = '', poster = '' }) => sum + src.length + poster.length, 0)
}

/** The bytes that a file may have to fit in. */
export const roomLeft = (deck: Deck): number => Math.floor(((MEDIA_BUDGET - mediaInUse(deck)) * 3) / 4)
