// A search that takes questions and everyday speech: question words are passed over, forms of one word meet, and where
// nothing has all words, what has most of them stands first.

import { listReader } from './textSearch'

/** Digits count as they are written. */
const normalize = listReader({ ignoreDiacritics: true, ignoreHamza: true, ignoreForms: true })

const setOf = (words: string) => new Set(normalize(words).split(' '))

// Arabic data: words that ask or join, and name nothing
const PASSED_OVER = setOf(
  'كيف أين وين هل ما ماذا لماذا ليش متى من في على إلى الى عن مع أن أو لا لم هذا هذه ذلك التي الذي كل بين عند أريد اريد بدي أستطيع يمكن يمكنني ممكن أضع أعمل أجعل لي لو سمحت ' +
    'how do does did i can could you to the a an in on of for with my me is are it this that what where when why which want need make please and or',
)

const PREFIX = /^(?:[وفبك]?ال|لل)(?=.{3})/
const SUFFIX = /(?:[اوي]ن|ات|ها|هم|نا|ت?ي|ه|ت)$/
/** Those of verbs and of the nouns that come from them. */
const DERIVED = /^[اتينم]/

/**
 * What forms of one word share: an Arabic one its consonants, with and without a derived form's first letter, an English
 * one its beginning.
 */
function rootsOf(word: string): string[] {
  if (/^[a-z]+$/.test(word)) return [word.replace(/(?<=.{3})(?:ings?|ed|es|e|s)$/, '')]
  const bare = word.replace(PREFIX, '')
  const stem = bare.length > 3 ? bare.replace(SUFFIX, '') : bare
  const derived = stem.length > 3 && DERIVED.test(stem) ? [stem.slice(1)] : []
  return [stem, ...derived].map(part => {
    const consonants = part[0] + part.slice(1).replace(/[اويئ]/g, '')
    return consonants.length > 2 ? consonants : part // two letters alone say too little
  })
}

const wordsOf = (text: string) => text.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []

const rootsIn = (text: string) =>
  new Set(
    wordsOf(text)
      .filter(word => word.length > 2 && !PASSED_OVER.has(word))
      .flatMap(rootsOf),
  )

// How much more a word counts than another form of it, and in the first text than in the others.
const AS_WRITTEN = 2
const IN_TITLE = 3

/**
 * The items with all words of the query, the best first, else those with some of them. `textsOf` begins with the title.
 * All items, for a query without words.
 */
export function bestMatches<Item>(
  query: string,
  items: readonly Item[],
  textsOf: (item: Item) => readonly string[],
): readonly Item[] {
  const all = normalize(query)
    .split(/\s+/)
    .map(word => word.replace(/(?<=.)[؟?!.,،:]+$/, ''))
    .filter(Boolean)
  if (!all.length) return items
  const named = all.filter(word => !PASSED_OVER.has(word))
  const words = (named.length ? named : all).map(word => ({
    word,
    roots: word.length > 2 ? rootsOf(word) : [],
  }))
  const scored = items.map(item => {
    const [head, ...rest] = textsOf(item).map(normalize)
    const places = [head, rest.join(' ')].map(text => ({ text, roots: rootsIn(text) }))
    const scores = words.map(({ word, roots }) => {
      const [inHead, inRest] = places.map(place => {
        if (place.text.includes(word)) return AS_WRITTEN
        return roots.some(root => place.roots.has(root)) ? 1 : 0
      })
      return inHead * IN_TITLE + inRest
    })
    return { item, found: scores.filter(Boolean).length, score: scores.reduce((sum, score) => sum + score) }
  })
  const most = Math.max(...scored.map(({ found }) => found))
  return scored
    .filter(({ found }) => found && (found === words.length || most < words.length))
    .sort((a, b) => b.found - a.found || b.score - a.score)
    .map(({ item }) => item)
}
