// Parts of a document that their author has locked, as the controls around them in a Word file say.

/** "content" may not be changed, "whole" not deleted either. */
export type Lock = 'content' | 'whole'

/** The blocks that can be locked. */
export const LOCKABLE: readonly string[] =
  'paragraph heading bulletList orderedList blockquote codeBlock table'.split(' ')
