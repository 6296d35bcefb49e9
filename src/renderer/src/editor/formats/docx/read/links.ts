// Where links of Word files may lead here: to addresses of these kinds, and to bookmarks.

export const WEB = /^(https?|mailto):/i

const INNER_LINK = '_Ref'

/** Names that begin with an underscore are Word's own, but for those that cross-references need. */
export const isKeptBookmark = (name: string): boolean =>
  name !== '' && (!name.startsWith('_') || name.startsWith(INNER_LINK))
