// What the page of page.test.ts can reach: the stores as the screens use them.

import { IndexeddbPersistence } from 'y-indexeddb'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { keepMovesInTurn } from '../../src/common/sync'
import { DocStore } from '../../src/renderer/src/lib/docStore'
import { localDbName, type Session } from '../../src/renderer/src/lib/serverClient'
import { SyncClient } from '../../src/renderer/src/lib/syncClient'

const ignore = () => undefined
const openDocs = new Map<string, { ydoc: Y.Doc; pause: () => void; close: () => Promise<void> }>()

const kit = {
  store: null as DocStore | null,
  sync: null as SyncClient | null,

  start(session: Session) {
    const store = new DocStore(session, ignore)
    store.subscribe(ignore) // as every screen that shows the list
    kit.store = store
    const events = { onUnauthorized: ignore, onDocsChanged: () => void store.refresh(), onStatus: ignore }
    kit.sync = new SyncClient(session.serverUrl, session.token, events, session.user.id)
    store.onResent = () => kit.sync!.sendClosed()
  },

  titles: () => kit.store!.list().map(doc => doc.title),

  /** As an editing screen does it. `begins`: as a workbook in which every change begins a record. */
  async open(id: string, begins = false) {
    const ydoc = new Y.Doc()
    if (begins) {
      const inTurn = () => 'begins' as const
      keepMovesInTurn(ydoc, { inTurn, unsentInTurn: inTurn, needsWhole: () => false })
    }
    const local = new IndexeddbPersistence(localDbName(kit.store!.session.user.id, id), ydoc)
    await local.whenSynced
    const detach = kit.sync!.attach(id, ydoc, new Awareness(ydoc), '', {})
    const close = async () => {
      detach()
      await local.destroy()
      ydoc.destroy()
    }
    openDocs.set(id, { ydoc, pause: detach, close })
  },
  type: (id: string, words: string) => openDocs.get(id)!.ydoc.getText('t').insert(0, words),
  takeBack: (id: string, words: string) => openDocs.get(id)!.ydoc.getText('t').delete(0, words.length),
  /** Switches automatic saving off. */
  pause: (id: string) => openDocs.get(id)!.pause(),
  close: (id: string) => openDocs.get(id)!.close(),
}

export type Kit = typeof kit
Object.assign(globalThis, { kit })
