// API: the routes under /api, for accounts, documents, versions and feedback.

import type { IncomingMessage, ServerResponse } from 'node:http'
import { UUID_RE } from '../../src/common/apps'
import type { AccountUser, AuthResult } from '../../src/common/session'
import type { DocEntry, VersionEntry } from '../../src/common/sync'
import { readJson, sendJson } from './answers'
import { cleanEmail, type Fields, LONGEST_EMAIL } from './auth'
import type { DocRow, ServerDb } from './db'
import type { Documents } from './documents'
import { feedbackJson, MAX_FEEDBACK_BYTES, optionalText, readFeedback } from './feedback'
import { HttpError } from './httpError'
import type { Load } from './load'
import type { Sockets } from './sockets'
import type { Store } from './store'
import { ADDRESS_MAX_ATTEMPTS, clientIp, createThrottle, LOGIN_MAX_ATTEMPTS } from './throttle'

const LONGEST_LABEL = 100

/**
 * Names each field that goes out, so other columns of the row, such as owner_id and deleted_at,
 * stay on the server.
 */
const docJson = (row: DocRow): DocEntry => ({
  id: row.id,
  title: row.title,
  createdAt: row.created_at,
  updatedAt: row.updated_at,
})

const notFound = () => new HttpError(404, 'not_found')

/**
 * Queries through `reader` only read here; every change goes through `store` or `documents`.
 */
export interface ApiNeeds {
  reader: ServerDb
  userForToken: (token: unknown) => AccountUser | null
  knownDevice: (fields: Fields) => string | null
  store: Store
  documents: Documents
  sockets: Sockets
  sending: Load
  trustProxy: boolean
  hasAccounts: boolean
}

/** `path`: the segments after "api". */
export type Api = (request: IncomingMessage, response: ServerResponse, path: string[]) => Promise<void>

export function createApi({
  reader: { q },
  userForToken,
  knownDevice,
  store,
  documents,
  sockets,
  sending,
  trustProxy,
  hasAccounts,
}: ApiNeeds): Api {
  // Both counts live as long as this Api and are shared by all its requests.
  const ofAccount = createThrottle(LOGIN_MAX_ATTEMPTS)
  const ofAddress = createThrottle(ADDRESS_MAX_ATTEMPTS)
  // An attempt counts from the moment it is made and is taken back only after a login succeeds.
  // When store.login throws, the counts stand. A registration counts against its address and is
  // never taken back.
  async function signIn(request: IncomingMessage, route: 'register' | 'login'): Promise<AuthResult> {
    const tooMany = () => new HttpError(429, 'too_many_attempts')
    const address = clientIp(request, trustProxy)
    // Read before anything is counted, because knownDevice needs the fields.
    const fields = await readJson(request)
    // Where the password was right before, nobody else's wrong ones count, wherever they come from.
    const device = route === 'login' && knownDevice(fields)
    const takeBack = device ? () => undefined : ofAddress(address)
    if (!takeBack) throw tooMany()
    if (route === 'register') return store.register(fields)
    const email = cleanEmail(fields.email).slice(0, LONGEST_EMAIL)
    // A known device has a count of its own, apart from any address. Otherwise the count belongs
    // to address and email together, so one address trying two emails fills two of these counts
    // but a single one in ofAddress. The email is cut above to bound the key's length.
    const takeBackToo = ofAccount(device ? `device ${device}` : `${address} ${email}`)
    if (!takeBackToo) throw tooMany()
    const result = await store.login(fields)
    takeBack()
    takeBackToo()
    return result
  }

  async function feedback(request: IncomingMessage, user: AccountUser): Promise<unknown> {
    if (request.method === 'GET') return { items: q.myFeedback.all(user.id).map(feedbackJson) }
    if (request.method !== 'POST') throw notFound()
    // Feedback has its own size limit in place of readJson's default of 65,536 bytes.
    const item = readFeedback(await readJson(request, MAX_FEEDBACK_BYTES))
    return { id: await store.addFeedback(user.id, item) }
  }

  // Creates the document or renames it, depending on whether the claim finds it new. A new one
  // already got its title from claimDoc; an existing one is renamed only if the body has a title,
  // so a PUT with {} leaves the name alone.
  async function putDoc(request: IncomingMessage, user: AccountUser, docId: string): Promise<unknown> {
    const body = await readJson(request)
    const claim = await store.claimDoc(user, docId, body.title)
    if (!claim) throw notFound()
    if (claim.doc.deleted_at !== null) throw new HttpError(410, 'deleted')
    const renamed = !claim.created && 'title' in body
    const doc = renamed ? await store.renameDoc(docId, body.title) : claim.doc
    sockets.notifyList(user.id)
    return { doc: docJson(doc) }
  }

  async function versions(request: IncomingMessage, docId: string): Promise<unknown> {
    if (request.method === 'GET') {
      const rows = q.listVersions.all(docId)
      const entry = ({ id, label, created_at, size }: (typeof rows)[number]): VersionEntry => ({
        id,
        label,
        createdAt: created_at,
        size,
      })
      return { versions: rows.map(entry) }
    }
    if (request.method !== 'POST') throw notFound()
    const { label } = await readJson(request)
    return { saved: await documents.saveVersion(docId, optionalText(label, LONGEST_LABEL)) }
  }

  /** Answers null when there is none. The server holds it until the last byte has been taken. */
  async function versionState(response: ServerResponse, user: AccountUser, docId: string, id: number) {
    const state = await store.versionState(docId, id)
    if (!state) return null
    // No await stands between this check and the add below, so no other request can slip in and
    // take the same room.
    if (sending.isFull(user.id)) throw new HttpError(503, 'busy')
    // 'close' also comes when the client breaks off, so the bytes are given back then too.
    response.once('close', sending.add(user.id, state.length))
    return state
  }

  async function docs(
    request: IncomingMessage,
    response: ServerResponse,
    user: AccountUser,
    path: string[],
  ): Promise<unknown> {
    if (!path.length) {
      if (request.method !== 'GET') throw notFound()
      return { docs: q.listDocs.all(user.id).map(docJson), openings: q.openings.all() }
    }
    // One id in capitals and in small letters must lead to the same document.
    const docId = path[0].toLowerCase()
    if (!UUID_RE.test(docId)) throw new HttpError(400, 'bad_id')
    // Goes before the owner check, since a document that is yet to be created has no owner.
    if (request.method === 'PUT' && path.length === 1) return putDoc(request, user, docId)
    // An unknown document and someone else's get the same 404, so the answer does not tell whether
    // the id exists.
    if (q.doc.get(docId)?.owner_id !== user.id) throw notFound()
    if (path.length === 1 && request.method === 'DELETE') {
      await store.deleteDoc(docId)
      sockets.notifyList(user.id)
      return { ok: true }
    }
    if (path[1] !== 'versions') throw notFound()
    if (path.length === 2) return versions(request, docId)
    // Becomes false for another path or method and null for an unknown version; both end as 404.
    // An empty state is still an object and is sent.
    const state =
      path.length === 3 &&
      request.method === 'GET' &&
      (await versionState(response, user, docId, Number(path[2])))
    if (!state) throw notFound()
    return state
  }

  async function answer(
    request: IncomingMessage,
    response: ServerResponse,
    path: string[],
  ): Promise<unknown> {
    const route = path.join('/')
    // Only these two routes work without a token. Where hasAccounts is false they fall through to
    // the token check like any unknown route.
    if (hasAccounts && request.method === 'POST' && (route === 'register' || route === 'login'))
      return signIn(request, route)
    const token = (request.headers.authorization ?? '').replace(/^Bearer /, '')
    const user = userForToken(token)
    if (!user) throw new HttpError(401, 'unauthorized')
    if (route === 'me' && request.method === 'GET') return { user }
    if (route === 'logout' && request.method === 'POST') {
      // If this fails, the sockets are left as they are and the request fails with it.
      await store.logout(token)
      sockets.signOut(token)
      return { ok: true }
    }
    if (route === 'feedback') return feedback(request, user)
    if (path[0] === 'docs') return docs(request, response, user, path.slice(1))
    throw notFound()
  }

  // Errors are not caught here: the caller gets the rejection and has to turn an HttpError into
  // its status. Nothing has been written to the response by then. Bytes, which come only from a
  // version's state, go out raw; everything else becomes JSON.
  return async (request, response, path) => {
    const body = await answer(request, response, path)
    if (!(body instanceof Uint8Array)) {
      sendJson(response, 200, body)
      return
    }
    response.writeHead(200, { 'Content-Type': 'application/octet-stream', 'Content-Length': body.length })
    response.end(body)
  }
}
