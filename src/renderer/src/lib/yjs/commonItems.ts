// Items that every device makes alike. Where two begin to write in a text that is not shared yet, each would make it; made
// under a number that follows from its place alone, both are one and the same item.
import type * as Y from 'yjs'

const COMMON_IDS = 2 ** 52
const HASH_RANGE = 2 ** 40

/** A number below 2 ** 53 for a text, the same on every device and in every version. */
export function hashOf(text: string): number {
  let low = 0xdeadbeef
  let high = 0x41c6ce57
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    low = Math.imul(low ^ code, 2654435761)
    high = Math.imul(high ^ code, 1597334677)
  }
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909)
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909)
  return 4294967296 * (2097151 & high) + (low >>> 0)
}

/** Whether the number is that of a common item, which no one wrote. */
export const isCommon = (client: number): boolean => client >= COMMON_IDS - HASH_RANGE

/**
 * What `write` adds must follow from `place` to the last attribute. False, and nothing written, when it was added before.
 * Each number stays in the document for good, so this is only for what is not made anew all the time.
 */
export function writeCommon(ydoc: Y.Doc, place: string, write: () => void): boolean {
  const common = COMMON_IDS - 1 - (hashOf(place) % HASH_RANGE)
  if (ydoc.store.clients.has(common)) return false
  const own = ydoc.clientID
  ydoc.clientID = common
  try {
    write()
  } finally {
    ydoc.clientID = own
  }
  return true
}

/** The same for what may have been there before and is gone: it is made anew, and still alike on every device. */
export function writeCommonAnew(ydoc: Y.Doc, place: string, write: () => void): void {
  for (let times = 1; !writeCommon(ydoc, times > 1 ? `${place} ${times}` : place, write); ) times++
}
