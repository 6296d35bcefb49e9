// Records: what the server tells of documents, versions and feedback.

export interface DocEntry {
  id: string
  title: string
  createdAt: number
  updatedAt: number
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

const isTime = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/** Drops entries without an id; fills in the rest. */
export function cleanDocs(value: unknown): DocEntry[] {
  if (!Array.isArray(value)) return []
  const docs: DocEntry[] = []
  for (const item of value) {
    if (typeof item?.id !== 'string' || !item.id) continue
    const createdAt = isTime(item.createdAt) ? item.createdAt : 0
    docs.push({
      id: item.id,
      title: typeof item.title === 'string' ? item.title : '',
      createdAt,
      updatedAt: isTime(item.updatedAt) ? item.updatedAt : createdAt,
    })
  }
  return docs
}
