// Documents of this computer for an account: after signing in, those written without one can be copied there.

import { useCallback } from 'react'
import { IndexeddbPersistence } from 'y-indexeddb'
import * as Y from 'yjs'
import { bridge, type Session } from '../../../bridge'
import { trWith } from '../i18n'
import { accountDb } from '../lib/accountDb'
import { fileKind, newFileId } from '../lib/apps'
import { type DocEntry, DocStore } from '../lib/docStore'
import { furtherBehind } from '../lib/fileLinks'
import { copyFiled } from '../lib/localCopy'
import { whileReading } from '../lib/reading'
import { localDbName } from '../lib/serverClient'
import { SyncClient } from '../lib/syncClient'
import { useDialogs } from '../ui'
import { addToLocalCopy, makeLocalCopy } from './document/localWriter'

/** What became of a document of this computer in one account. */
interface Taken {
  id: string // of the copy; empty when its user said no
  at: number
}

const TAKEN = 'taken'
const ARRIVED_MS = 60_000
/** The lists of an account, which no other one takes over. */
const LISTS = /^quorvel:(docs|queue|filedocs):/

const report = (error: unknown) => console.error('[take along]', error)

const takenKey = (docId: string, userId: string) => `${docId} ${userId}`

function cleanTaken(value: unknown): Map<string, Taken> {
  const taken = new Map<string, Taken>()
  if (!Array.isArray(value)) return taken
  for (const item of value) {
    const [key, entry] = Array.isArray(item) ? item : []
    if (typeof key !== 'string' || typeof entry?.id !== 'string') continue
    taken.set(key, { id: entry.id, at: Number(entry.at) || 0 })
  }
  return taken
}

/** Asks once after signing in. `again`: someone asks for it, whatever they said before. */
export type TakeAlong = (again?: boolean) => Promise<void>

export function useTakeAlong(session: Session, store: DocStore, sync: SyncClient | null): TakeAlong {
  const { confirm, info } = useDialogs()
  return useCallback(
    async again => {
      const local = sync && !session.local && session.token ? await bridge?.localSession() : null
      if (!local || local.user.id === session.user.id) return
      const here = new DocStore(local, () => undefined)
      await here.refresh()
      const db = accountDb(local.user.id)
      const taken = new Map(await db.change(TAKEN, saved => [...cleanTaken(saved)]))
      const docs = here.list().filter(doc => {
        const before = taken.get(takenKey(doc.id, session.user.id))
        return !before || before.at < doc.updatedAt || (again && !before.id)
      })
      if (!docs.length)
        return again ? info(TITLE, 'لا توجد على هذا الجهاز مستندات لم تُنسخ إلى حسابك.') : undefined
      const note = (entries: readonly [string, Taken][]) =>
        db.change(TAKEN, saved => [...cleanTaken(saved), ...entries])
      if (
        !(await confirm(TITLE, trWith(QUESTION, docs.length), {
          submit: 'نسخها إلى حسابي',
          refuse: 'تركها هنا',
        }))
      ) {
        const no = { id: '', at: Date.now() }
        // A copy that was made before stays known: the next one goes into it.
        const fresh = docs.filter(doc => !taken.get(takenKey(doc.id, session.user.id))?.id)
        await note(fresh.map(doc => [takenKey(doc.id, session.user.id), no]))
        return
      }
      const copier = new Copier(local, session, here, store)
      const failed = await whileReading(copier.copy(docs, taken, note))
      sync?.sendClosed()
      if (failed.length) {
        const names = failed.map(doc => doc.title).join('\n')
        await info(TITLE, trWith('تعذّر نسخ هذه المستندات، وهي باقية على هذا الجهاز:\n{0}', names))
      }
    },
    [session, store, sync, confirm, info],
  )
}

const TITLE = 'مستندات هذا الجهاز'
const QUESTION =
  'كُتبت على هذا الجهاز مستندات بدون حساب، وعددها {0}. هل تريد نسخها إلى حسابك لتصلك على كل أجهزتك؟ وفي الحالتين تبقى هنا: تجدها بعد «خروج» في «متابعة بدون حساب».'

class Copier {
  /** The copy of each document. */
  private readonly ids = new Map<string, string>()

  constructor(
    private readonly from: Session,
    private readonly to: Session,
    private readonly here: DocStore,
    private readonly store: DocStore,
  ) {}

  /** Answers those that could not be copied. */
  async copy(
    docs: readonly DocEntry[],
    taken: ReadonlyMap<string, Taken>,
    note: (entries: readonly [string, Taken][]) => Promise<unknown>,
  ): Promise<DocEntry[]> {
    const { from, to, store } = this
    const events = {
      onUnauthorized: () => undefined,
      onDocsChanged: () => undefined,
      onStatus: () => undefined,
    }
    const client = new SyncClient(from.serverUrl, from.token, events, from.user.id)
    const failed: DocEntry[] = []
    for (const doc of [...docs].reverse()) {
      const key = takenKey(doc.id, to.user.id)
      const at = Date.now() // what another window writes from now on may not be in the copy
      try {
        const state = await readWhole(client, from.user.id, doc.id)
        const before = taken.get(key)?.id
        // Changed since it was copied: the copy, which may have changed too, takes in what is new.
        const known = before && store.get(before) ? before : null
        const id = known ?? newFileId(fileKind(doc.id))
        await (known ? addToLocalCopy : makeLocalCopy)(to.user.id, id, state)
        await accountDb(to.user.id).markUnsent(id)
        if (!known) store.add({ ...doc, id })
        this.ids.set(doc.id, id)
        await note([[key, { id, at }]])
      } catch (error) {
        report(error)
        failed.push(doc)
      }
    }
    client.destroy()
    await this.copyLinks()
    this.copyOwn()
    return failed
  }

  /** A file on this computer leads to the copy, and lacks what has come into that. */
  private async copyLinks(): Promise<void> {
    const { from, to, here, store } = this
    for (const [path, link] of Object.entries(here.links())) {
      const copy = this.ids.get(link.id)
      const known = store.links()[path]
      const isNews = !known || (known.id === copy && known.modified < link.modified)
      if (!copy || !isNews) continue
      await copyFiled([from.user.id, link.id], [to.user.id, copy]).catch(report)
      await store.linkFile(path, { ...link, id: copy, behind: furtherBehind(known?.behind, link.behind) })
    }
    for (const [id, copy] of this.ids)
      await store.noteBehind(copy, behind => furtherBehind(behind, here.fileOf(id)?.behind))
  }

  /** Quick parts, sources, styles, favourites and whatever else is kept by account, where the new one has none. */
  private copyOwn(): void {
    const [from, to] = [this.from.user.id, this.to.user.id]
    for (const key of Object.keys(localStorage)) {
      if (!key.includes(from) || LISTS.test(key)) continue
      const own = key.replace(from, to)
      let value = localStorage.getItem(key) ?? ''
      for (const [id, copy] of this.ids) value = value.replaceAll(id, copy)
      if (localStorage.getItem(own) === null) localStorage.setItem(own, value)
    }
  }
}

/** The document as this computer's copy and its server have it together. */
async function readWhole(client: SyncClient, userId: string, docId: string): Promise<Uint8Array> {
  const ydoc = new Y.Doc()
  const copy = new IndexeddbPersistence(localDbName(userId, docId), ydoc)
  let detach: () => void = () => undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    await copy.whenSynced
    await new Promise<void>((resolve, reject) => {
      timer = setTimeout(reject, ARRIVED_MS, new Error('the document does not arrive'))
      const refuse = () => reject(new Error('the document is gone'))
      detach = client.attach(docId, ydoc, null, '', {
        onSaveState: state => state === 'saved' && resolve(),
        onDeleted: refuse,
        onDenied: refuse,
      })
    })
    return Y.encodeStateAsUpdate(ydoc)
  } finally {
    clearTimeout(timer)
    detach()
    await copy.destroy()
    ydoc.destroy()
  }
}
