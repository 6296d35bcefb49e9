// First words: by them one knows a document that nobody named, and finds any. They are read from this computer's copies
// while the list stands there, and kept.

import { useEffect, useState } from 'react'
import { isRecord } from '../../../../common/cleaning'
import { type AccountDb, accountDb } from '../../lib/accountDb'
import { fileKind } from '../../lib/apps'
import type { DocEntry } from '../../lib/docStore'
import { localDbName } from '../../lib/serverClient'
import { WarmWorker } from '../../lib/warmWorker'
import type { FirstWordsJob } from './firstWordsWorker'

interface Known {
  text: string
  at: number // the document's last change when it was read
}

export type FirstWords = ReadonlyMap<string, string>

const RECORD = 'firstWords'
/** A document so large that it takes longer is found by its name alone. */
const PATIENCE_MS = 20_000

const reader = new WarmWorker<FirstWordsJob, string | null>(
  () => new Worker(new URL('./firstWordsWorker.ts', import.meta.url), { type: 'module' }),
)

function cleanKnown(value: unknown): Map<string, Known> {
  const known = new Map<string, Known>()
  if (!isRecord(value)) return known
  for (const [id, entry] of Object.entries(value))
    if (isRecord(entry) && typeof entry.text === 'string')
      known.set(id, { text: entry.text, at: Number(entry.at) || 0 })
  return known
}

const note = (db: AccountDb, change: (known: Map<string, Known>) => void) =>
  db.change(RECORD, saved => {
    const known = cleanKnown(saved)
    change(known)
    return Object.fromEntries(known)
  })

const NONE: FirstWords = new Map()

export function useFirstWords(userId: string, docs: readonly DocEntry[]): FirstWords {
  const [words, setWords] = useState(NONE)
  useEffect(() => {
    let isOver = false
    async function read() {
      const db = accountDb(userId)
      const known = cleanKnown(await note(db, () => undefined))
      const show = () => !isOver && setWords(new Map([...known].map(([id, { text }]) => [id, text])))
      show()
      for (const { id, updatedAt } of docs) {
        if (isOver) return
        if (known.get(id)?.at === updatedAt) continue
        const job = { database: localDbName(userId, id), kind: fileKind(id) }
        const text = await reader.ask(job, PATIENCE_MS).catch(() => known.get(id)?.text ?? '')
        if (text === null) continue // no copy here yet: it comes when the document is opened
        const entry = { text, at: updatedAt }
        known.set(id, entry)
        await note(db, all => all.set(id, entry))
        show()
      }
    }
    read().catch(error => console.error('[first words]', error))
    return () => {
      isOver = true
    }
  }, [userId, docs])
  return words
}
