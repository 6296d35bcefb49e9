// Help with words that knows no app: the translator, the thesaurus and spelling suggestions.

export { Thesaurus } from './Thesaurus'
export { Translator } from './Translator'
export * from './translation'
export { useSuggestions } from './useSuggestions'
