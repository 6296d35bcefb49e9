// Records: what the server tells of documents, versions and feedback.

import { listOf, NEEDED, number, recordWith, text, word } from '../cleaning'

export interface DocEntry {
  id: string
  title: string
  createdAt: number
  updatedAt: number
}

/** A time in which the server had its database open, and how often it saved to it. */
export interface Opening {
  id: string
  saves: number
}

export interface VersionEntry {
  id: number
  label: string | null // null for an automatic version
  createdAt: number
  size: number // bytes
}

export const FEEDBACK_KINDS = ['like', 'dislike', 'idea', 'support'] as const
export type FeedbackKind = (typeof FEEDBACK_KINDS)[number]

export interface FeedbackRequest {
  kind: FeedbackKind
  text: string
  topic?: string
  diagnostics?: string
  screenshot?: string // a data URL of a PNG or JPEG picture
}

export interface FeedbackItem {
  id: number
  kind: FeedbackKind
  topic: string | null
  text: string
  createdAt: number
  reply: string | null
  repliedAt: number | null
  screenshot: boolean
}

const entry = recordWith<Omit<DocEntry, 'updatedAt'> & { updatedAt?: number }>(
  { id: word, title: text, createdAt: number, updatedAt: number },
  { id: NEEDED, title: '', createdAt: 0 },
)

/** Drops entries without an id; fills in the rest. */
export const cleanDocs = (value: unknown): DocEntry[] =>
  (listOf(entry)(value) ?? []).map(doc => ({ ...doc, updatedAt: doc.updatedAt ?? doc.createdAt }))

/** Nothing where the server does not tell them. */
export const cleanOpenings = listOf(
  recordWith<Opening>({ id: word, saves: number }, { id: NEEDED, saves: 0 }),
)
