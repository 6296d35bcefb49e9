// Recipient lists from contact cards.
import { MAX_RECIPIENTS, newRow, type RecipientList } from './recipients'

type Card = Map<string, string>

/**
 * Looks no further than the first colon, so a value that mentions the encoding does not count as
 * encoded.
 */
const QUOTED_PRINTABLE = /^[^:]*QUOTED-PRINTABLE/i

/**
 * One pass over all escapes, so an escaped backslash before an "n" stays a backslash and an "n".
 * An escaped line break becomes a space, as the text goes into one cell.
 */
const unescaped = (text = '') =>
  text.replace(/\\([n,;\\])/gi, (_, char) => (char.toLowerCase() === 'n' ? ' ' : char)).trim()

const whole = (key: string) => (card: Card) => unescaped(card.get(key))

/**
 * The added ";" closes the last part, so each match ends in one, which slice then drops: part 1 of
 * 'Doe;John' is 'John'. An escaped ";" does not split, and a part that is absent gives ''.
 */
const part = (key: string, at: number) => (card: Card) => {
  const parts = `${card.get(key) ?? ''};`.match(/(?:\\.|[^\\;])*;/g)
  return unescaped(parts?.[at]?.slice(0, -1))
}

/**
 * The order of the keys is the order of the columns: listFromVCards takes headings and cells from
 * this same object. Card keys must be in capitals, as readCard stores them.
 */
const COLUMNS: Record<string, (card: Card) => string> = {
  الاسم: card => part('N', 1)(card) || whole('FN')(card),
  'اسم العائلة': part('N', 0),
  اللقب: part('N', 3),
  الشركة: part('ORG', 0),
  'المسمى الوظيفي': whole('TITLE'),
  العنوان: part('ADR', 2),
  المدينة: part('ADR', 3),
  'الرمز البريدي': part('ADR', 5),
  الدولة: part('ADR', 6),
  الهاتف: whole('TEL'),
  'البريد الإلكتروني': whole('EMAIL'),
}

/** A last "=" joins lines only in a quoted-printable value: Base64 photographs end in one too. */
function unfolded(text: string): string[] {
  const lines: string[] = []
  let isPrintable = false
  for (const line of text.split(/\r?\n/)) {
    const last = lines.length - 1
    // Comes before the test for leading blanks, so a quoted-printable line that goes on keeps its
    // own first space. isPrintable changes only when a new line starts, and so holds through all
    // its continuations.
    if (isPrintable && lines[last].endsWith('=')) lines[last] = lines[last].slice(0, -1) + line
    else if (last >= 0 && /^[ \t]/.test(line)) lines[last] += line.slice(1)
    else {
      lines.push(line)
      isPrintable = QUOTED_PRINTABLE.test(line)
    }
  }
  return lines
}

const fromPrintable = (value: string) =>
  value.replace(/(?:=[0-9a-f]{2})+/gi, run => {
    // A run is decoded as a whole because a letter may take several bytes: '=D8=B3' gives two
    // bytes and one Arabic letter, where each byte alone would be invalid.
    const bytes = Uint8Array.from(run.slice(1).split('='), hex => Number.parseInt(hex, 16))
    return new TextDecoder().decode(bytes)
  })

function readCard(text: string): Card {
  const card: Card = new Map()
  for (const line of unfolded(text)) {
    const colon = line.indexOf(':')
    if (colon < 0) continue
    // 'item1.TEL;TYPE=CELL' is stored under 'TEL'.
    const head = line.slice(0, colon).replace(/^item\d+\./i, '')
    const key = head.split(';')[0].toUpperCase()
    const value = line.slice(colon + 1)
    // The first value of a key stays: of two telephone numbers the list takes the one that comes
    // first.
    if (!card.has(key)) card.set(key, QUOTED_PRINTABLE.test(head) ? fromPrintable(value) : value)
  }
  return card
}

/**
 * What stands before the first card is dropped, so a text without cards gives an empty array.
 */
export const cardsIn = (text: string): string[] => text.split(/BEGIN:VCARD/i).slice(1)

/**
 * Cuts to the limit before reading, so cards beyond it cost no parsing. Null means that no card
 * was found.
 */
export function listFromVCards(source: string, text: string): RecipientList | null {
  const cards = cardsIn(text).slice(0, MAX_RECIPIENTS).map(readCard)
  if (!cards.length) return null
  const rows = cards.map(card => newRow(Object.values(COLUMNS).map(read => read(card))))
  return { source, columns: Object.keys(COLUMNS), rows, skip: null }
}
