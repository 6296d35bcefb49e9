// Cards with words whose line somebody else has deleted, for random tests: they go back as soon as that stands again, and else when
// their user asks for it.
import { orphansOf } from '../../lib/orphans'
import type { Client } from './clients'

interface Card {
  text: string
  putBack: () => void
}

/** Answers what takes the next card from the screen, and how to end it all. */
export function watchCards({ ydoc }: Client): { next: () => Card | undefined; stop: () => void } {
  const orphans = orphansOf(ydoc)
  const waiting = new Map<number, (() => void) | undefined>()
  const take = (id: number) => {
    waiting.get(id)?.()
    waiting.delete(id)
    orphans.remove(id)
  }
  const unsubscribe = orphans.subscribe(() => {
    for (const { id, text = '', caret, putBack, whenBack } of orphans.get()) {
      if (waiting.has(id)) continue
      const end = whenBack?.(() => {
        take(id)
        putBack?.(text, caret)
      })
      waiting.set(id, end)
    }
  })
  const next = () => {
    const [orphan] = orphans.get()
    if (!orphan) return undefined
    const { id, text = '', caret, putBack } = orphan
    take(id)
    return { text, putBack: () => putBack?.(text, caret) }
  }
  const stop = () => {
    unsubscribe()
    for (const end of waiting.values()) end?.()
  }
  return { next, stop }
}
