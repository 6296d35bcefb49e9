// Help with words that knows no app: the translator, the thesaurus and spelling.

export { languageChoices } from './languageChoices'
export { type Misspelt, Spelling, type SpellingRound } from './Spelling'
export { Thesaurus } from './Thesaurus'
export { Translator } from './Translator'
export * from './translation'
export { useSuggestions } from './useSuggestions'
