// Searching what cells show: an amount is found with the commas of its thousands and without them.

import { reader, type SearchOptions, searchFor, type TextSearch } from '../../lib/textSearch'

/** A cell shows 12 where ١٢ was typed. */
export const NUMBERS = { ignoreDigits: true }
const read = reader(NUMBERS)

const THOUSANDS = /(?<=\d),(?=\d{3}(?!\d))/g
const withoutThousands = (text: string) => read(text).text.replace(THOUSANDS, '')

export interface ShownSearch extends TextSearch {
  isInNumber(shown: string): boolean
}

/** Null for a query that asks for nothing. */
export function shownSearch(query: string, options: SearchOptions = {}): ShownSearch | null {
  const search = searchFor(query, { ...options, ...NUMBERS })
  if (!search) return null
  const plain = withoutThousands(query)
  const amount = /\d{4}/.test(plain) ? searchFor(plain, options) : null
  return {
    ...search,
    isInNumber: shown => search.isIn(shown) || !!amount?.isIn(withoutThousands(shown)),
  }
}
