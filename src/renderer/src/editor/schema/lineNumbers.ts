// The numbers of lines. A heading or a paragraph outside lists belongs to a counted list by its name and level, wherever it stands:
// whatever lies between two of them, the second goes on from the first. An item counts in the list that it stands in.
import { formOfLevel, fullStyle, type ListLike, shownStyle } from './numberForm'
import { numberText } from './numberText'

type Attrs = Record<string, any>

/** How many levels a counted list has. */
export const NUMBER_LEVELS = 9

/** What a level shows of one above that no line stands on. */
export const FIRST = 1

/** The attributes that make up the number of a line. */
export const NUMBER_ATTRIBUTES = ['numbered', 'numberList', 'numberFrom', 'numberLook'] as const

/** What `numbered` says, such as "1|decimal,lowerLetter|%1.%2)": a level, the forms down to it, and what it shows. */
export function numberParts(numbered: unknown): { level: number; formats: string[]; text: string } {
  const [at, formats = '', ...text] = String(numbered).split('|')
  const level = Math.min(NUMBER_LEVELS - 1, Math.max(0, Number(at) || 0))
  return { level, formats: formats.split(','), text: text.join('|') }
}

/** Documents from before lists had names hold fixed figures where a file begins anew: nothing else is to repeat them. */
export function countsOn(numbered: unknown): boolean {
  const { level, text } = numberParts(numbered)
  return text.includes(`%${level + 1}`)
}

/** The list of the document's headings has no name. */
export const listOfLine = ({ numberList }: Attrs): string => String(numberList ?? '').replace(/\W/g, '')

/** Lines with the same one stand on one level of one list. Of fixed figures only the level is known. */
export function numberKey(attrs: Attrs): string {
  if (countsOn(attrs.numbered)) return `${listOfLine(attrs)} ${attrs.numbered}`
  const { level, formats } = numberParts(attrs.numbered)
  return `${level}|${formats}`
}

/** The numbers that a line begins its list with, down to its level; none where it goes on. A level that no line stands on yet has null. */
export const numbersFrom = ({ numberFrom }: Attrs): (number | null)[] =>
  numberFrom
    ? String(numberFrom)
        .split('.')
        .map(number => (number ? Number(number) : null))
    : []

/** Whether a 0 on a level in the number of a line may only mean that no line stands there yet. */
export const mayBeOpen = (attrs: Attrs, level: number): boolean =>
  level !== numberParts(attrs.numbered).level && numbersFrom(attrs)[level] == null

/** Counts lines in the order of the text, as the browser does. */
export class LineNumbers {
  private readonly lists = new Map<string, number[]>()

  /** To be asked for every block between the lines, too: below some breaks, all lists begin again. */
  pass({ numbersAnew }: Attrs): void {
    if (numbersAnew) this.lists.clear()
  }

  /** What a line with these attributes shows before its text. */
  next(attrs: Attrs): string {
    const { level, formats, text } = numberParts(attrs.numbered)
    const counts = this.countedTo(attrs, level)
    return text.replace(/%(\d)/g, (_all, n) => {
      const number = counts[n - 1] ?? 0
      return numberText(formats[n - 1] ?? 'decimal', number || (mayBeOpen(attrs, n - 1) ? FIRST : 0))
    })
  }

  private countedTo(attrs: Attrs, level: number): readonly number[] {
    const name = listOfLine(attrs)
    const before = this.lists.get(name) ?? []
    const counts = Array.from({ length: level + 1 }, (_, i) => before[i] ?? 0)
    counts[level]++
    numbersFrom(attrs).forEach((number, i) => {
      if (i <= level) counts[i] = number ?? 0
    })
    this.lists.set(name, counts)
    return counts
  }
}

/**
 * What references can show of the number of a line such as "(i)": its own; `fullNumber` has those of the lines above which it
 * does not repeat itself, as in "2(a)(i)", and `dottedNumber` also the full stops between them, as in "2.(a)(i)"; the others
 * have the last two or three of these, as in "(a)(i)".
 */
export const REFERRED_NUMBERS = ['number', 'fullNumber', 'dottedNumber', 'number2', 'number3'] as const
type NumberShown = (typeof REFERRED_NUMBERS)[number]
export type ReferredNumber = Readonly<Record<NumberShown, string>>

export const isNumberShown = (show: unknown): show is NumberShown =>
  REFERRED_NUMBERS.some(name => name === show)

/** The same for references, such as "2.1(a)" for a line that shows "(a)". */
export class ReferredNumbers {
  private readonly numbers = new LineNumbers()
  private readonly above = new Map<string, string[][]>()

  pass(attrs: Attrs): void {
    this.numbers.pass(attrs)
    if (attrs.numbersAnew) this.above.clear()
  }

  next(attrs: Attrs): ReferredNumber {
    const { level, text } = numberParts(attrs.numbered)
    const list = listOfLine(attrs)
    const own = this.numbers.next(attrs).trim()
    const above = (this.above.get(list) ?? []).slice(0, level)
    const parts = text.includes('%1') ? [own] : [...(above.findLast(Boolean) ?? []), own]
    above[level] = parts
    this.above.set(list, above)
    return referred(parts)
  }
}

/** `parts` are its own number and those above which it does not repeat. */
function referred(parts: readonly string[]): ReferredNumber {
  // Programs leave out the full stop that a number ends with.
  const last = (count: number) => parts.slice(-count).join('').replace(/\.+$/, '')
  const dottedNumber = last(parts.length)
  const fullNumber = dottedNumber.replace(/\.+(?=\()/g, '')
  return { number: last(1), fullNumber, dottedNumber, number2: last(2), number3: last(3) }
}

/** An item of a list, whose first line has its number; `index` counts from 0, and `above` is the item around the list. */
export class ListItem {
  private readonly number: number
  private readonly parts: readonly string[]
  /** With those of the levels above, as 1.1 shows them. */
  private readonly path: readonly number[] | undefined

  constructor(
    private readonly list: ListLike,
    index: number,
    private readonly above?: ListItem,
  ) {
    const { type, attrs = {} } = list
    this.number = (Number(attrs.start) || 1) + index
    this.parts = above?.parts ?? []
    this.path = above?.path
    if (type !== 'orderedList') return
    const style = attrs.listStyle ?? shownStyle(type, above?.lists ?? [])
    if (style === 'multilevel') {
      const under = String(attrs.under ?? '')
        .split('.')
        .filter(Boolean)
        .map(Number)
      this.path = [...(above ? (above.path ?? above.ownNumber) : under), this.number]
      this.parts = [this.path.join('.') + this.stop]
      return
    }
    this.path &&= [...this.path, this.number]
    const { format, before, after } = formOfLevel(
      fullStyle({ type, attrs: { ...attrs, listStyle: style } }),
      0,
    )
    this.parts = [...this.parts, (before + numberText(format, this.number) + after).trim()]
  }

  /** None where it has a bullet. */
  get referred(): ReferredNumber | undefined {
    return this.list.type === 'orderedList' ? referred(this.parts) : undefined
  }

  private get lists(): ListLike[] {
    return [...(this.above?.lists ?? []), this.list]
  }

  private get ownNumber(): number[] {
    return this.list.type === 'orderedList' ? [this.number] : []
  }

  /** From some level on, lists may have none behind their numbers. */
  private get stop(): string {
    const lists = this.lists.reverse()
    const level = lists.findIndex(({ attrs }) => attrs?.listStyle)
    const { bareFrom } = lists[level]?.attrs ?? {}
    return typeof bareFrom === 'number' && level >= bareFrom ? '' : '.'
  }
}
