// Server client: the calls that a page makes to the document server.

import { type AuthResult, cleanUser, type Session } from '../../../common/session'
import type { FeedbackItem, FeedbackRequest, VersionEntry } from '../../../common/sync'
import { readPreference, writePreference } from './preferences'

export type { Session } from '../../../common/session'
export type { FeedbackItem, VersionEntry } from '../../../common/sync'

/** A failed call. Status 0 with the code "offline": the server could not be reached. */
export class ApiError extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string) {
    super(code)
    this.name = 'ApiError'
    this.status = status
    this.code = code
  }
}

type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'

async function errorCode(answer: Response): Promise<string> {
  const body = await answer.json().catch(() => null) // a proxy answers with a page of its own
  return typeof body?.error === 'string' && body.error ? body.error : 'server_error'
}

/** Answers any status in the 200s unread; throws an `ApiError` for everything else. */
export async function request(
  base: string,
  method: Method,
  path: string,
  token?: string,
  body?: unknown,
  signal?: AbortSignal,
): Promise<Response> {
  const headers: Record<string, string> = {}
  if (body !== undefined) headers['Content-Type'] = 'application/json'
  if (token) headers.Authorization = `Bearer ${token}`
  let answer: Response
  try {
    answer = await fetch(base + path, {
      method,
      headers,
      body: body === undefined ? undefined : JSON.stringify(body),
      signal,
    })
  } catch {
    throw new ApiError(0, 'offline')
  }
  if (!answer.ok) throw new ApiError(answer.status, await errorCode(answer))
  return answer
}

/** An answer that stops halfway, or is not what a document server sends, counts as no answer. */
async function read<T>(answer: Promise<Response>, pick: (body: any) => T | undefined): Promise<T> {
  const body = await (await answer).json().catch(() => {
    throw new ApiError(0, 'offline')
  })
  const value = pick(body)
  if (value === undefined) throw new ApiError(0, 'offline')
  return value
}

const arrayOf = <T>(value: unknown): T[] | undefined => (Array.isArray(value) ? value : undefined)

export const normalizeServer = (address: string): string => address.trim().replace(/\/+$/, '')

export interface Credentials {
  email: string
  password: string
  name?: string // for "register" alone
}

export async function authenticate(
  server: string,
  mode: 'login' | 'register',
  fields: Credentials,
): Promise<Session> {
  const serverUrl = normalizeServer(server)
  const { email, password, name } = fields
  const kept = `quorvel.device ${serverUrl} ${email.trim().toLowerCase()}`
  const body =
    mode === 'register' ? { email, password, name } : { email, password, device: readPreference(kept) }
  const { token, user, device } = await read<AuthResult>(
    request(serverUrl, 'POST', `/api/${mode}`, undefined, body),
    answer => {
      const user = cleanUser(answer?.user)
      return user && typeof answer.token === 'string'
        ? { token: answer.token, user, device: answer.device }
        : undefined
    },
  )
  if (typeof device === 'string') writePreference(kept, device)
  return { serverUrl, token, user }
}

export async function logoutRemote(session: Session): Promise<void> {
  await request(session.serverUrl, 'POST', '/api/logout', session.token)
}

export const sendFeedback = (session: Session, feedback: FeedbackRequest): Promise<number> =>
  read(request(session.serverUrl, 'POST', '/api/feedback', session.token, feedback), body => body?.id)

export const listFeedback = (session: Session): Promise<FeedbackItem[]> =>
  read(request(session.serverUrl, 'GET', '/api/feedback', session.token), body => arrayOf(body?.items))

const versionsPath = (docId: string) => `/api/docs/${docId}/versions`

/** Newest first. */
export const listVersions = (session: Session, docId: string): Promise<VersionEntry[]> =>
  read(request(session.serverUrl, 'GET', versionsPath(docId), session.token), body => arrayOf(body?.versions))

/** False when the server has nothing of the document yet. */
export const saveVersion = (session: Session, docId: string, label: string): Promise<boolean> =>
  read(
    request(session.serverUrl, 'POST', versionsPath(docId), session.token, { label }),
    body => body?.saved === true,
  )

/** The whole document as it was: one update. */
export async function fetchVersion(session: Session, docId: string, versionId: number): Promise<Uint8Array> {
  const answer = await request(session.serverUrl, 'GET', `${versionsPath(docId)}/${versionId}`, session.token)
  try {
    return new Uint8Array(await answer.arrayBuffer())
  } catch {
    throw new ApiError(0, 'offline')
  }
}

/** The database on this computer that keeps a copy of the document. It differs for every account. */
export const localDbName = (userId: string, docId: string): string => `quorvel:${userId}:${docId}`
