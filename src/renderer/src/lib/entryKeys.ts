// What is typed on in a card that took the words of a cell was meant for the cells around it that have gone as well: the keys that
// led there stand in its text as line breaks and tabs, with letters behind them that nobody sees or types.

/** Opens what stands in the cell, or goes into the letters of an entry. */
const OPEN = '\u2060'

/** All end an entry. */
const LETTERS = {
  Enter: '\n',
  'Shift+Enter': '\n\u2062',
  Tab: '\t',
  'Shift+Tab': '\t\ufeff',
  ArrowDown: '\n\u2061',
  ArrowUp: '\n\u2062',
  ArrowRight: '\t\u2063',
  ArrowLeft: '\t\u2064',
}
export type EntryKey = keyof typeof LETTERS

const UNSEEN = /[\u2060-\u2064\ufeff]/g
const END = /[\t\n][\u2061-\u2064\ufeff]?/
const LAST = new RegExp(`${END.source}$`)

type Press = { key: string; shiftKey?: boolean }

/**
 * The key that ends an entry, pressed after `words`; undefined for one that means the text of the card. `isOpen`: the first entry
 * had been opened, so that arrows lead through its letters.
 */
export function entryKeyOf({ key, shiftKey }: Press, words: string, isOpen = false): EntryKey | undefined {
  const name = shiftKey && /^(Enter|Tab)$/.test(key) ? `Shift+${key}` : key
  const entry = words.split(/[\t\n]/).at(-1)!
  const isInLetters = entry.includes(OPEN) || (isOpen && entry === words)
  if ((isInLetters && key.startsWith('Arrow')) || !Object.hasOwn(LETTERS, name)) return undefined
  return name as EntryKey
}

export const lettersOf = (key: EntryKey): string => LETTERS[key]

/** The letters for a key that is pressed after `words`, as above. */
export function lettersFor(press: Press, words: string, isOpen = false): string | undefined {
  const key = entryKeyOf(press, words, isOpen)
  return press.key === 'F2' ? OPEN : key && LETTERS[key]
}

/** With the last key taken back, if nothing was typed since. */
export const withoutLastKey = (words: string): string => words.replace(LAST, '')

export const withoutKeys = (words: string): string => words.replace(UNSEEN, '')

/** The first entry of the words, of which `own` letters belong to it in any case, and what follows the key that ended it. */
export function firstEntry(words: string, own = 0) {
  const found = END.exec(words.slice(own))
  const end = own + (found?.index ?? words.length)
  const typed = words.slice(0, end)
  const letters = found?.[0] ?? ''
  return {
    entry: withoutKeys(typed),
    /** It goes on after what stands in the cell. */
    isAdded: typed.startsWith(OPEN),
    /** The key that ended it; missing where it is still open. */
    key: (Object.keys(LETTERS) as EntryKey[]).find(key => LETTERS[key] === letters),
    rest: words.slice(end + letters.length),
  }
}
