// What counts as an Arabic word, and its bare form.

/** One such character decides the word list, the thesaurus and where a word of the user's own goes. */
export const ARABIC = /[\u0600-\u06ff]/

/** Without vowel signs, superscript alef and tatweel. */
export const bare = (word: string): string => word.replace(/[\u064b-\u0652\u0670\u0640]/g, '')
