// Comments on a node. Letters and objects in the text carry them as marks; a block that draws its lines by itself, as
// contents do, has those on any of them in an attribute.

interface Commented {
  marks?: readonly { type: string | { name: string }; attrs?: Record<string, any> | null }[]
  attrs?: Record<string, any> | null
}

/** Ids of their threads. */
export function commentsOn({ marks = [], attrs }: Commented): string[] {
  const marked = marks.flatMap(({ type, attrs }) =>
    (typeof type === 'string' ? type : type.name) === 'comment' ? [String(attrs?.id)] : [],
  )
  const { comments } = attrs ?? {}
  return typeof comments === 'string' && comments ? [...marked, ...comments.split(' ')] : marked
}

/** The attribute with these. */
export const commentsAttribute = (ids: readonly string[]): string | null =>
  ids.length ? [...new Set(ids)].join(' ') : null

/** The attributes of a node after `change`, which answers nothing for a comment that goes. */
export function withComments<Attrs extends Record<string, any> | null | undefined>(
  attrs: Attrs,
  change: (id: string) => string | undefined,
): Attrs {
  if (!attrs?.comments) return attrs
  const ids = commentsOn({ attrs }).flatMap(id => change(id) ?? [])
  return { ...attrs, comments: commentsAttribute(ids) }
}
