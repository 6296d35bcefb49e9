// Printing this window. The browser holds it up for as long as that takes: a sign of it has to be seen before, and what is
// pressed meanwhile arrives afterwards.

import { bridge } from '../../../bridge'
import { painted } from './painted'

/** How many texts and decks are being laid out for paper or a PDF file. */
let count = 0
const listeners = new Set<() => void>()

function change(by: 1 | -1): void {
  count += by
  for (const listener of listeners) listener()
}

/** The window says that its pages are being made, and does so before the work begins. */
export async function whileMakingPages<T>(work: () => Promise<T>): Promise<T> {
  change(1)
  try {
    await painted()
    return await work()
  } finally {
    change(-1)
  }
}

export const isMakingPages = (): boolean => count > 0

export function onMakingPages(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

let isPrinting = false

/** Does the work unless another print is under way: pressed again for want of an answer, it asks for no second copy. */
export async function printOnce(work: () => Promise<unknown>): Promise<void> {
  if (isPrinting) return
  isPrinting = true
  try {
    await work()
  } finally {
    isPrinting = false
  }
}

/** Ends when the window goes on, after the keys that were pressed meanwhile. */
export async function printWindow(): Promise<void> {
  await painted()
  const ending = new AbortController()
  const { signal } = ending
  // The host answers later, when it knows whether something was printed.
  const isOver = new Promise(resolve => window.addEventListener('afterprint', resolve, { signal }))
  await Promise.race([bridge?.print(), isOver]).finally(() => ending.abort())
  await painted()
}
