// The hyphenator's package has no types of its own.
declare module 'hyphen/hyphen.js' {
  type Hyphenate = (text: string) => string
  export default function createHyphenator(
    patterns: object,
    options?: { hyphenChar?: string; minWordLength?: number; html?: boolean },
  ): Hyphenate
}

declare module 'hyphen/patterns/en-us.js' {
  const patterns: object
  export default patterns
}
