// An ordinary search: text with codes that start with a caret.
import { literal } from '../../../lib/textSearch'

/** Marks count: vowel signs belong to their word. */
export const WORD_CHAR = '[\\p{L}\\p{M}\\p{N}_]'

const CODES: Record<string, string> = {
  t: '\\t',
  '#': '\\p{N}',
  $: '\\p{L}',
  '?': '.',
  s: '\\u00a0',
}

/** Regular-expression source for an ordinary query. */
export function plainSource(query: string): string {
  return query.replace(/(?:\^w)+|\^(.)|./gsu, (found, code?: string) => {
    // Several in a row are counted as one: each alone would try every way to share the blanks out.
    if (found.startsWith('^w')) return found.length > 2 ? `\\s{${found.length / 2},}` : '\\s+'
    return code === undefined ? literal(found) : (CODES[code] ?? literal(code))
  })
}
