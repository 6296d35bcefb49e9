// Leaving without saving takes much away at once that others have before them. They are told, and can have it back.

import type * as Y from 'yjs'
import { deliveryOf, RESTORED } from '../../../common/sync'
import { type Listed, orphansOf } from './orphans'
import type { ShowNotice } from './restoring'

/** The origin of the record that tells of it. It is nobody's change. */
export const LEAVING = 'leaving'

interface Leaving {
  isOver: boolean
}

const records = (ydoc: Y.Doc) => ydoc.getMap<Leaving>(LEAVING)

/** Tells the others while this window takes back what it has changed. */
export function takeBackTelling<T>(ydoc: Y.Doc, takeBack: () => T): T {
  const tell = (isOver: boolean) => ydoc.transact(() => records(ydoc).set('last', { isOver }), LEAVING)
  tell(false)
  try {
    return takeBack()
  } finally {
    tell(true)
  }
}

/** Told when another device has kept a version before a step that takes much away. Answers the function that stops it. */
export function watchKeptVersions(ydoc: Y.Doc, tell: () => void): () => void {
  const maps = [LEAVING, RESTORED].map(name => ydoc.getMap(name))
  const look = (_event: unknown, { local }: Y.Transaction) => {
    if (!local) tell()
  }
  for (const map of maps) map.observe(look)
  return () => {
    for (const map of maps) map.unobserve(look)
  }
}

const MESSAGE = 'أُغلق الملف على جهاز آخر بدون حفظ، فأُلغيت تغييراته.'
/** Whoever has not finished by then never will. In milliseconds. */
const LONGEST = 10_000

/**
 * `read` notes what each change takes away, in `afterTransaction`; `wayBack` answers how all of it comes back, or nothing where there
 * is nothing to be seen of it. Answers the function that stops it.
 */
export function watchLeaving<Part>(
  ydoc: Y.Doc,
  read: (change: Y.Transaction) => Part,
  wayBack: (parts: readonly Part[]) => (() => void) | null,
  notify: ShowNotice,
): () => void {
  const orphans = orphansOf(ydoc)
  const map = records(ydoc)
  let parts: Part[] = []
  let since = 0
  let known: readonly Listed[] = []
  const look = (change: Y.Transaction) => {
    if (change.local || deliveryOf(change)?.stateVector) return
    const isTold = change.changed.has(map as Y.AbstractType<any>)
    if (parts.length && Date.now() - since > LONGEST) parts = []
    if (!isTold && !parts.length) return
    if (!parts.length) [since, known] = [Date.now(), orphans.get()]
    parts.push(read(change))
    if (!isTold || !map.get('last')?.isOver) return
    const goBack = wayBack(parts)
    const ids = new Set(known.map(({ id }) => id))
    parts = []
    // What he was writing may have gone with it: its card comes when all is put right.
    if (goBack) setTimeout(() => offerBack(ydoc, goBack, ids, notify))
  }
  ydoc.on('afterTransaction', look)
  return () => ydoc.off('afterTransaction', look)
}

/** A card that came with it brings back all, and a press on the notice the words of the card as well. */
function offerBack(ydoc: Y.Doc, goBack: () => void, known: ReadonlySet<number>, notify: ShowNotice): void {
  const orphans = orphansOf(ydoc)
  let isBack = false
  const goBackOnce = () => {
    if (!isBack) goBack()
    isBack = true
  }
  const cards = orphans.get().filter(({ id, putBack }) => putBack && !known.has(id))
  for (const { id, putBack } of cards)
    orphans.change(id, {
      putBack(words, caret) {
        goBackOnce()
        putBack!(words, caret)
      },
    })
  const run = () => {
    goBackOnce()
    for (const { id, putBack } of cards) {
      const card = orphans.find(id)
      orphans.remove(id)
      if (card) putBack!(card.words, card.caret)
    }
  }
  notify(MESSAGE, { label: 'تراجع', run })
}
