// Help with words that knows no app: the translator and the thesaurus.

export { Thesaurus } from './Thesaurus'
export { Translator } from './Translator'
export * from './translation'
