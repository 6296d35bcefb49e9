// Documents for whole-program tests: written into an account as another device would.
import type { Page } from 'playwright-core'
import * as Y from 'yjs'
import type { Session } from '../src/bridge'
import type { WordSeed } from '../src/renderer/src/editor/formats/seed'
import { plant } from '../src/renderer/src/editor/live/firstContent'
import { nameInOrder } from '../src/renderer/src/i18n/words'
import { newFileId } from '../src/renderer/src/lib/apps'
import { SyncClient } from '../src/renderer/src/lib/syncClient'
import './sync/pageSocket'

const ignore = () => undefined

/** The start screen's row of that document, and of none whose name only begins like it. */
export const recentRow = (page: Page, title: string) =>
  page
    .getByRole('listitem')
    .filter({ has: page.getByText(nameInOrder(title), { exact: true }) })
    .getByRole('button')
    .first()

/** Back to the start screen, from wherever the window stands. */
export async function toStartScreen(page: Page): Promise<void> {
  const back = page.getByRole('button', { name: /^(الرجوع إلى المستندات|Back to documents)$/i }).first()
  const blank = page.getByRole('button', { name: /^(مستند فارغ|Blank document)$/i }).first()
  const save = page.getByRole('dialog').getByRole('button', { name: /^(حفظ|Save)$/ })
  await back.or(blank).first().waitFor()
  if (await back.isVisible()) await back.click()
  await save.or(blank).first().waitFor()
  if (await save.isVisible()) await save.click()
  await blank.waitFor()
}

export const sessionOf = (page: Page): Promise<Session> =>
  page.evaluate(async () => (await globalThis.quorvel!.localSession())!)

/** Another device on the account's document. `saved` answers when the server has what it wrote. */
export function device({ serverUrl, token }: Session, docId: string, title = '') {
  const ydoc = new Y.Doc()
  const client = new SyncClient(
    serverUrl,
    token,
    { onUnauthorized: ignore, onDocsChanged: ignore, onStatus: ignore },
    crypto.randomUUID(),
  )
  let isSaved = false
  const waiting = new Set<() => void>()
  const synced = new Promise<void>(onSynced => {
    client.attach(docId, ydoc, null, title, {
      onSynced,
      onSaveState: state => {
        isSaved = state === 'saved'
        if (isSaved) for (const done of waiting) done()
      },
    })
  })
  const saved = () => new Promise<void>(resolve => (isSaved ? resolve() : waiting.add(resolve)))
  return { ydoc, synced, saved, close: () => client.destroy() }
}

export async function addDocument(session: Session, title: string, seed: WordSeed): Promise<string> {
  const docId = newFileId('word')
  const other = device(session, docId, title)
  await other.synced
  other.ydoc.transact(() => plant(other.ydoc, seed))
  await other.saved()
  other.close()
  return docId
}
