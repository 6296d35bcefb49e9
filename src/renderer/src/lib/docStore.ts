// Document store: the account's list of documents, with the changes that the server has not taken yet.

import { cleanDocs, cleanOpenings, type DocEntry, type Opening } from '../../../common/sync'
import { tr } from '../i18n'
import { type AccountDb, accountDb, alone } from './accountDb'
import { type DocKind, fileKind, newFileId, UNTITLED, UNTITLED_TITLES } from './apps'
import {
  type Behind,
  cleanLinks,
  type FileLink,
  type FileLinks,
  fileOf,
  keepsDocument,
  type LinkedFile,
  withLink,
  withoutLink,
} from './fileLinks'
import { closedEverywhere, copyLocalCopy, deleteLocalCopy, isHeld } from './localCopy'
import { ApiError, request, type Session } from './serverClient'

export type { DocEntry } from '../../../common/sync'

/** `key` tells two changes of one document apart. */
export type DocQueueOp =
  { key: string; kind: 'upsert'; id: string; title: string } | { key: string; kind: 'delete'; id: string }

interface Account {
  docs: readonly DocEntry[]
  queue: readonly DocQueueOp[]
  links: FileLinks
  /** What the server's database had last when it had all that was sent from here. Earlier servers don't tell. */
  opening?: Opening
}
type Change = (account: Account) => Account

/** The codes with which the server refuses a change for good. Anything else may be a proxy's answer. */
const REFUSALS = new Set(['bad_id', 'bad_json', 'deleted', 'not_found', 'too_large'])
const CALL_TIMEOUT_MS = 30_000
/** A full disk takes the list as soon as there is room, as it does the documents. */
const RETRY_MS = 2000

function cleanQueue(value: unknown): DocQueueOp[] {
  if (!Array.isArray(value)) return []
  const queue: DocQueueOp[] = []
  for (const item of value) {
    if (typeof item?.id !== 'string' || !item.id) continue
    const key = typeof item.key === 'string' && item.key ? item.key : crypto.randomUUID()
    if (item.kind === 'delete') queue.push({ key, kind: 'delete', id: item.id })
    if (item.kind === 'upsert' && typeof item.title === 'string') {
      queue.push({ key, kind: 'upsert', id: item.id, title: item.title })
    }
  }
  return queue
}

function readStorage(key: string): unknown {
  try {
    return JSON.parse(globalThis.localStorage?.getItem(key) ?? 'null')
  } catch {
    return null // storage is unreliable: what cannot be read counts as missing
  }
}

function writeStorage(key: string, value: unknown): void {
  try {
    globalThis.localStorage?.setItem(key, JSON.stringify(value))
  } catch (error) {
    console.error('[storage]', error) // full or switched off; the account database has the list too
  }
}

const latestFirst = (docs: readonly DocEntry[]) => [...docs].sort((a, b) => b.updatedAt - a.updatedAt)

const put =
  (id: string, title: string, key: string): Change =>
  account => ({ ...account, queue: [...account.queue, { key, kind: 'upsert', id, title }] })

const take =
  (key: string): Change =>
  account => ({ ...account, queue: account.queue.filter(op => op.key !== key) })

/** A deletion that waits is sent all the same: else the server's list would bring the document back. */
const drop =
  (id: string): Change =>
  account => ({
    ...account,
    docs: account.docs.filter(doc => doc.id !== id),
    queue: account.queue.filter(op => op.id !== id || op.kind === 'delete'),
  })

const applyAll = (account: Account, changes: readonly Change[]) =>
  changes.reduce((state, change) => change(state), account)

/** The server's list, under the changes that it has not seen. What it lacks stays here. */
const adopt =
  (server: readonly DocEntry[]): Change =>
  account => {
    const { docs, queue } = account
    const titles = new Map<string, string>()
    const deleted = new Set<string>()
    for (const op of queue) {
      if (op.kind === 'upsert') titles.set(op.id, op.title)
      else deleted.add(op.id)
    }
    const known = new Set(server.map(doc => doc.id))
    return {
      ...account,
      docs: [
        ...docs.filter(doc => !known.has(doc.id) && !deleted.has(doc.id)),
        ...server
          .filter(doc => !deleted.has(doc.id))
          .map(doc => ({ ...doc, title: titles.get(doc.id) ?? doc.title })),
      ],
    }
  }

export class DocStore {
  readonly session: Session
  readonly #docsKey: string
  readonly #queueKey: string
  readonly #linksKey: string
  readonly #onUnauthorized: () => void
  /** The server lacked documents, whose local copies are now noted as unsent. */
  onResent?: () => void
  readonly #db: AccountDb
  readonly #listeners = new Set<() => void>()

  #account: Account
  #unsaved: Change[] = [] // made here, not yet in the account database
  #isRefused = false // the last try to bring them there failed
  #retry: ReturnType<typeof setTimeout> | undefined
  #saving: Promise<void>
  #refreshing: Promise<void> | null = null
  #again = false
  /** Documents that the server lacked and that were sent again: once, or a strange answer would repeat for ever. */
  readonly #resent = new Set<string>()
  /**
   * Those that another device deleted and that stay for now, with their changes: until the screen that shows them has ended, or the
   * program starts again, where the disk cannot keep what was written in them.
   */
  readonly #staying = new Set<string>()

  /** Of the account that was signed in to last, where this is the computer's own one and may open them. */
  readonly #last: DocStore | null
  #leaveLast?: () => void

  /** `onUnauthorized`: the server refuses the session. The sync client has an event for the same. */
  constructor(session: Session, onUnauthorized: () => void, last: DocStore | null = null) {
    this.session = session
    this.#last = last
    this.#onUnauthorized = onUnauthorized
    const userId = session.user.id
    this.#docsKey = `quorvel:docs:${userId}`
    this.#queueKey = `quorvel:queue:${userId}`
    this.#linksKey = `quorvel:filedocs:${userId}`
    this.#db = accountDb(userId)
    this.#account = this.#stored()
    this.#saving = this.#save()
  }

  /** The current list, latest change first. Every change makes a new list. */
  list = (): readonly DocEntry[] => this.#account.docs

  get(id: string): DocEntry | undefined {
    return this.#account.docs.find(doc => doc.id === id)
  }

  subscribe = (listener: () => void): (() => void) => {
    if (!this.#listeners.size) {
      globalThis.addEventListener?.('storage', this.#onStorage)
      this.#leaveLast = this.#last?.subscribe(() => this.#show(this.#account))
    }
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
      if (this.#listeners.size) return
      globalThis.removeEventListener?.('storage', this.#onStorage)
      this.#leaveLast?.()
    }
  }

  create(title: string, kind: DocKind = 'word'): DocEntry {
    const now = Date.now()
    const doc: DocEntry = {
      id: newFileId(kind),
      title: title.trim() || tr(UNTITLED_TITLES[kind]),
      createdAt: now,
      updatedAt: now,
    }
    this.add(doc)
    return doc
  }

  /** A document whose content is on this computer already, or soon will be. */
  add(doc: DocEntry): void {
    const queued = put(doc.id, doc.title, crypto.randomUUID())
    this.#commit(account => queued({ ...account, docs: [doc, ...account.docs] }))
    void this.refresh()
  }

  /** A document that this computer alone has so far, with the file that leads to it. */
  async addFiled(doc: DocEntry, { path, ...link }: LinkedFile): Promise<void> {
    await this.#db.markUnsent(doc.id)
    this.add(doc)
    await this.linkFile(path, { ...link, id: doc.id })
    this.onResent?.()
  }

  rename(id: string, title: string): void {
    const now = Date.now()
    const name = title.trim() || tr(UNTITLED)
    const queued = put(id, name, crypto.randomUUID())
    this.#commit(account =>
      queued({
        ...account,
        docs: account.docs.map(doc => (doc.id === id ? { ...doc, title: name, updatedAt: now } : doc)),
      }),
    )
    void this.refresh()
  }

  /** Ends when this computer has noted it: a window that closes before brings the document back. */
  async remove(id: string): Promise<void> {
    const key = crypto.randomUUID()
    const noted = this.#commit(account => {
      const left = drop(id)(account)
      return { ...left, queue: [...left.queue, { key, kind: 'delete', id }] }
    })
    this.#deleteLocalCopy(id)
    void this.refresh()
    await noted
  }

  /** Whether another device has deleted a document that is still here. A screen that shows it asks its user. */
  isDeleted = (id: string): boolean => this.#staying.has(id)

  /**
   * Another device deleted the document: a new one takes over all that this computer has of it, with its name and its file. Nothing
   * of the old one goes before the disk has that. Answers the new one's id.
   */
  async keep(docId: string, title: string): Promise<string> {
    const id = newFileId(fileKind(docId))
    await copyLocalCopy(this.session.user.id, docId, id)
    await this.#db.passOn(docId, id)
    const now = Date.now()
    const doc = { createdAt: now, updatedAt: now, ...this.get(docId), id, title }
    const queued = put(id, title, crypto.randomUUID())
    const { path, ...link } = this.fileOf(docId) ?? {}
    await this.#commit(account => {
      const left = drop(docId)(account)
      const links = path ? withLink(left.links, path, { ...(link as FileLink), id }) : left.links
      return queued({ ...left, links, docs: [doc, ...left.docs] })
    })
    if (await this.isNoted()) this.#deleteLocalCopy(docId) // else the list on the disk still leads there
    void this.refresh()
    return id
  }

  /** What was written while its automatic saving was off is taken back. */
  async dropHeldBack(id: string): Promise<void> {
    await this.#db.dropHeldBack(id).catch(error => console.error('[account database]', error))
  }

  /** Another device deleted the document, and nobody here wants it. */
  async forget(id: string): Promise<void> {
    await this.#commit(drop(id))
    this.#deleteLocalCopy(id)
  }

  /** Sends the waiting changes, then takes over the server's list. Never fails; tells when it has ended. */
  refresh(): Promise<void> {
    if (!this.session.token) return this.#saving // nobody is signed in: the list waits here
    if (this.#refreshing) this.#again = true
    else {
      this.#refreshing = this.#refreshAll().finally(() => {
        this.#refreshing = null
      })
    }
    return this.#refreshing
  }

  /** What is known of files, by their paths. */
  links = (): FileLinks => this.#account.links

  /** Takes over what other windows have noted up to now. */
  async catchUp(): Promise<void> {
    await Promise.all([this.#commit(account => account), this.#last?.catchUp()])
  }

  /** Ends when all that was told it so far is noted, or could not be. */
  settled = (): Promise<void> => this.#saving

  /** Whether this computer has noted all changes of this window, which are tried once more. False on a full disk. */
  async isNoted(): Promise<boolean> {
    if (this.#isRefused) await this.catchUp()
    return !this.#isRefused
  }

  /** Notes that the file now leads to the document. One that holds another app's document goes on leading there. */
  async linkFile(path: string, link: FileLink): Promise<void> {
    if (!path) return
    const holdsOther = (id: string) =>
      this.get(id) && fileKind(id) !== fileKind(link.id) && keepsDocument(path, fileKind(id))
    await this.#commit(account => {
      const other = account.links[path]?.id
      return other && holdsOther(other) ? account : { ...account, links: withLink(account.links, path, link) }
    })
  }

  /** The file may have another time with the same bytes. The document lives where it was last opened from or saved to. */
  async noteTime(path: string, modified: number, sign?: string): Promise<void> {
    await this.#last?.noteTime(path, modified, sign)
    const known = this.links()[path]
    if (!sign || known?.sign !== sign || known.modified === modified) return
    await this.#commit(account => {
      const link = account.links[path]
      return link ? { ...account, links: { ...account.links, [path]: { ...link, modified } } } : account
    })
  }

  /** The file leads nowhere any more. */
  async forgetFile(path: string): Promise<void> {
    if (this.links()[path])
      await this.#commit(account => ({ ...account, links: withoutLink(account.links, path) }))
  }

  /** Notes what the file lacks that a document was last opened from or saved to. */
  async noteBehind(id: string, change: (behind?: Behind) => Behind | undefined): Promise<void> {
    await this.#commit(account => {
      const file = fileOf(account.links, id)
      if (!file) return account
      const { path, ...link } = file
      return { ...account, links: withLink(account.links, path, { ...link, behind: change(link.behind) }) }
    })
  }

  /**
   * The document that lives in the file, if neither has gone nor changed since. Saved elsewhere, it has left the file. It
   * may be one of the account that was signed in to last.
   */
  linkedDoc(path: string, modified: number, kind: DocKind): string | null {
    return this.leftBehind(path, modified, kind) ?? this.#ownDoc(path, modified, kind)
  }

  /** Whoever is no longer signed in, as after a power cut, finds what he wrote last in that account, and not in the file. */
  leftBehind(path: string, modified: number, kind: DocKind): string | null {
    const isNewer = this.#last?.links()[path]?.behind && !this.links()[path]?.behind
    return isNewer ? this.#last!.#ownDoc(path, modified, kind) : null
  }

  /** Whether the document is one of the account that was signed in to last. */
  isOfLast = (id: string): boolean => !this.get(id) && !!this.#last?.get(id)

  #ownDoc(path: string, modified: number, kind: DocKind): string | null {
    const link = this.links()[path]
    const isThere = link?.modified === modified && this.get(link.id) && fileKind(link.id) === kind
    return isThere && this.fileOf(link.id)?.path === path ? link.id : null
  }

  /** The file that the document was last opened from or saved to. */
  fileOf(id: string): LinkedFile | null {
    return fileOf(this.links(), id)
  }

  #stored(): Account {
    return {
      docs: latestFirst(cleanDocs(readStorage(this.#docsKey))),
      queue: cleanQueue(readStorage(this.#queueKey)),
      links: cleanLinks(readStorage(this.#linksKey)),
    }
  }

  // Another window changed the list.
  #onStorage = (event: StorageEvent): void => {
    if (event.key === this.#docsKey || event.key === this.#linksKey)
      this.#saving = this.#saving.then(() => this.#save())
  }

  #commit(change: Change): Promise<void> {
    this.#unsaved.push(change)
    this.#show(change(this.#account))
    this.#saving = this.#saving.then(() => this.#save())
    return this.#saving
  }

  #show(account: Account): void {
    this.#account = { ...account, docs: latestFirst(account.docs) }
    for (const listener of [...this.#listeners]) listener()
  }

  /** Makes this window's changes on what the windows share, and shows what came of it. */
  async #save(): Promise<void> {
    const changes = [...this.#unsaved]
    let shared = this.#account
    try {
      shared = await this.#db.change('list', saved => {
        const record = saved as Partial<Account> | undefined
        const account = record
          ? {
              docs: cleanDocs(record.docs),
              queue: cleanQueue(record.queue),
              links: cleanLinks(record.links ?? readStorage(this.#linksKey)),
              opening: cleanOpenings([record.opening])?.[0],
            }
          : this.#stored()
        return applyAll(account, changes)
      })
      this.#unsaved.splice(0, changes.length)
      this.#isRefused = false
      shared = applyAll(shared, this.#unsaved)
    } catch (error) {
      if (!this.#isRefused) console.error('[account database]', error) // the changes stay for the next try
      this.#isRefused = true
      this.#retry ??= setTimeout(() => {
        this.#retry = undefined
        this.#saving = this.#saving.then(() => this.#save())
      }, RETRY_MS)
      shared = this.#account
    }
    const next = { ...shared, docs: latestFirst(shared.docs) }
    writeStorage(this.#docsKey, next.docs)
    writeStorage(this.#queueKey, next.queue)
    writeStorage(this.#linksKey, next.links)
    if (JSON.stringify(next) !== JSON.stringify(this.#account)) this.#show(next)
  }

  #deleteLocalCopy(id: string): void {
    Promise.all([
      this.#db.forgetUnsent(id),
      this.#db.forgetTyped(id),
      deleteLocalCopy(this.session.user.id, id),
    ]).catch(error => console.error('[local copy]', error))
  }

  async #call(method: 'GET' | 'PUT' | 'DELETE', path: string, body?: unknown): Promise<Response> {
    const { serverUrl, token } = this.session
    return request(serverUrl, method, path, token, body, AbortSignal.timeout(CALL_TIMEOUT_MS))
  }

  async #refreshAll(): Promise<void> {
    do {
      this.#again = false
      try {
        // One window at a time: two that send the same queue could bring an older title last.
        do await alone(`quorvel:refresh:${this.session.user.id}`, () => this.#exchange())
        while (this.#next())
      } catch (error) {
        if (!(error instanceof ApiError)) console.error('[documents]', error)
        else if (error.status === 401) this.#onUnauthorized()
      }
    } while (this.#again) // also after a failure: whoever asked meanwhile may know that the line is back
  }

  async #exchange(): Promise<void> {
    await this.catchUp() // what other windows queued
    for (let op = this.#next(); op; op = this.#next()) {
      const gone = await this.#send(op)
      if (gone && op.kind === 'upsert') await this.#letGo(op.id, op.title)
      else await this.#commit(take(op.key))
    }
    const answer = await this.#call('GET', '/api/docs')
    const body = await answer.json().catch(() => null)
    if (!Array.isArray(body?.docs)) throw new ApiError(0, 'offline') // not a document server's answer
    const server = cleanDocs(body.docs)
    await this.#keepNames(server)
    await this.#sendMissing(server, cleanOpenings(body.openings))
  }

  /** A server that had lost a document makes it anew of the content that a device sends, which bears no name. */
  async #keepNames(server: readonly DocEntry[]): Promise<void> {
    const queued = new Set(this.#account.queue.map(op => op.id))
    for (const { id, title, createdAt } of server) {
      const own = this.get(id)
      if (!own || title !== UNTITLED || own.title === title || queued.has(id)) continue
      if (createdAt > own.createdAt) await this.#commit(put(id, own.title, crypto.randomUUID()))
    }
  }

  #next = (): DocQueueOp | undefined => this.#account.queue.find(op => !this.#staying.has(op.id))

  /**
   * Another device deleted the document. Where that did not know all that was written here, a new one goes on with it: what the
   * windows have noted tells, whichever of them wrote it, and whichever hears of this first.
   */
  async #letGo(id: string, title: string): Promise<void> {
    if (await isHeld(this.session.user.id, id)) this.#awaitScreen(id)
    else if ((await this.#db.editedDocs()).includes(id)) {
      try {
        await this.keep(id, title)
        this.onResent?.()
      } catch (error) {
        console.error('[local copy]', error)
        this.#staying.add(id) // the list of all others is not to wait for it
      }
    } else await this.forget(id)
  }

  #awaitScreen(id: string): void {
    this.#staying.add(id)
    this.#show(this.#account) // with its automatic saving off, the screen hears of it from nobody else
    closedEverywhere(this.session.user.id, id)
      .catch(error => console.error('[local copy]', error))
      .then(() => {
        this.#staying.delete(id)
        return this.refresh()
      })
  }

  /** True when the answer is that the document was deleted. */
  async #send(op: DocQueueOp): Promise<boolean> {
    const path = `/api/docs/${op.id}`
    try {
      if (op.kind === 'delete') await this.#call('DELETE', path)
      else await this.#call('PUT', path, { title: op.title })
    } catch (error) {
      const refused = error instanceof ApiError && error.status < 500 && REFUSALS.has(error.code)
      if (!refused) throw error
      return error.status === 410
    }
    return false
  }

  /**
   * A server that lacks a document may have been put back to an older state: it gets the document again. Where its database
   * lacks saves that it had, all local copies meet it once more, whatever devices have brought it since.
   * Only its own word that the document was deleted deletes it here.
   *
   * Its list is noted together with the saves that it tells of: a window that ends in between would know of words, but not that a
   * database may lack them.
   */
  async #sendMissing(server: readonly DocEntry[], openings: readonly Opening[] | undefined): Promise<void> {
    const known = new Set(server.map(doc => doc.id))
    const queued = new Set(this.#account.queue.map(op => op.id))
    for (const id of known) this.#resent.delete(id)
    const missing = this.#account.docs.filter(
      ({ id }) => !known.has(id) && !queued.has(id) && !this.#resent.has(id),
    )
    const last = this.#account.opening
    const hasAll =
      !last || !openings || openings.some(({ id, saves }) => id === last.id && saves >= last.saves)
    const unsent = hasAll ? missing : this.#account.docs
    let opening = last
    try {
      if (unsent.length) await this.#db.markLost(unsent.map(({ id }) => id))
      for (const { id, title } of missing) {
        this.#resent.add(id)
        await this.#commit(put(id, title, crypto.randomUUID()))
      }
      if (openings) opening = openings[0]
    } finally {
      // A full disk refuses the marks. The next list tells of the same loss, and this one is shown all the same.
      await this.#commit(account => ({ ...adopt(server)(account), opening }))
    }
    if (unsent.length) this.onResent?.()
  }
}
