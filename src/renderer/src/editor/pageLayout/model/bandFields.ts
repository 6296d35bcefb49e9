// What changes by itself in a header or footer, as it stands among the words: the document's title, today's date and the
// numbers of pages. The first two are typed like that; a letter stands for each of the others.
export const PAGE_SIGNS = { page: '\ufffa', pages: '\ufffb' } as const

const FIELD_KINDS = {
  '{title}': 'title',
  '{date}': 'date',
  [PAGE_SIGNS.page]: 'page',
  [PAGE_SIGNS.pages]: 'pages',
} as const
export type BandField = (typeof FIELD_KINDS)[keyof typeof FIELD_KINDS]

const FIELDS = /(\{title\}|\{date\}|[\ufffa\ufffb])/

export const hasFields = (text: string): boolean => FIELDS.test(text)

/** Words and fields in turn. */
export const fieldPieces = (text: string): { text: string; field?: BandField }[] =>
  text
    .split(FIELDS)
    .filter(Boolean)
    .map(piece => ({ text: piece, field: (FIELD_KINDS as Record<string, BandField>)[piece] }))
