// App kinds: the four apps of the suite, and how a document's id tells whose it is.

export const APP_KINDS = ['word', 'sheet', 'point', 'pdf'] as const
export type AppKind = (typeof APP_KINDS)[number]

/** The kinds of app whose documents live in the account. */
export type DocKind = Exclude<AppKind, 'pdf'>

// An account document's id is a lower-case UUID; its version digit carries the kind.
const VERSION_DIGIT = 14

export function kindOfId(id: string): DocKind {
  const digit = id[VERSION_DIGIT]
  if (digit === '8') return 'sheet'
  if (digit === '9') return 'point'
  return 'word'
}

export const UUID_RE = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/
