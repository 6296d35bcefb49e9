// Forms of list numbers: the styles of this program's own, and others as files bring them.

/**
 * Each is a list style by its own name: "lowerLetter)" is a) b) c), "(decimal)" is (1) (2), "arabicAbjad-" is أ- ب- ج-, and
 * "المادة decimal:" is المادة 1: المادة 2:. The lists in them have the usual forms of their levels.
 */
const NUMBER_FORM =
  /^([\p{L}\p{M} .:–-]{0,40}\(?)(decimal(?!Zero|FullWidth|HalfWidth|Enclosed)|lowerLetter|upperLetter|lowerRoman|upperRoman|hindiNumbers|arabicAbjad|arabicAlpha)([\p{L}\p{M} .):–-]{0,20})$/u

/** `bareFrom` of a list that a file had without stops, once the user chose a style for it. */
export const NEVER_BARE = 9

export interface NumberForm {
  format: string
  before: string
  after: string
}

export function numberForm(style: unknown): NumberForm | null {
  const [, before, format, after] = NUMBER_FORM.exec(String(style ?? '')) ?? []
  return format && (before || after || format !== 'decimal') ? { format, before, after } : null
}

export const BY_DEPTH = { numbers: ['decimal', 'alpha', 'roman'], bullets: ['disc', 'circle', 'square'] }

export interface ListLike {
  type: string
  attrs?: Record<string, any>
}

/** px: what each level of a list stands in on the page. */
export const LIST_STEP = 32

/** That of a list which stands by itself, with no items of the levels above around it; 0 for most. */
export const levelApart = ({ attrs }: Pick<ListLike, 'attrs'>): number =>
  Math.min(8, Math.max(0, Math.round((Number(attrs?.indent) || 0) / LIST_STEP)))

/** What the page shows of a list without a style: it counts the lists of that kind `around` it. */
export function shownStyle(type: string, around: readonly ListLike[]): string {
  const isNumbered = type === 'orderedList'
  const styles = around.map(({ attrs }) => attrs?.listStyle)
  const depth = around.filter(list => (list.type === 'orderedList') === isNumbered).length
  if (!isNumbered) return BY_DEPTH.bullets[Math.min(2, depth)]
  const fromAbove = ['multilevel', 'arabic'].find(style => styles.includes(style))
  return fromAbove ?? (styles.includes('alpha') ? 'roman' : BY_DEPTH.numbers[Math.min(2, depth)])
}

/** Number formats of the levels in turn; "multilevel" also repeats the numbers of the levels above. */
export const NUMBERS: Record<string, readonly string[]> = {
  decimal: ['decimal', 'lowerLetter', 'lowerRoman'],
  alpha: ['lowerLetter', 'lowerRoman', 'lowerRoman'],
  roman: ['lowerRoman', 'lowerLetter'],
  arabic: ['hindiNumbers'],
  multilevel: ['decimal'],
}

/** The deepest level that lists here may have their first number without a stop on. */
export const LAST_BARE = 2

/**
 * The style of a list together with the level, counted from the list at `depth`, from which on its numbers have no stop:
 * "multilevel/1" is 1. and 1.1, "decimal/0" is 1 2 3.
 */
export function fullStyle({ attrs = {} }: ListLike, depth = 0): string | null {
  const { listStyle, bareFrom } = attrs
  const isBare = (listStyle === 'multilevel' || listStyle === 'decimal') && bareFrom <= LAST_BARE
  return isBare && typeof bareFrom === 'number' ? `${listStyle}/${depth + bareFrom}` : (listStyle ?? null)
}

/** Its name as in `NUMBERS`, and what stands behind the numbers of a level. */
export function styleParts(style: unknown): { name: string; stopAt: (level: number) => string } {
  const [, name = String(style ?? ''), from] = /^(multilevel|decimal)\/(\d)$/.exec(String(style)) ?? []
  const isBare = (level: number) =>
    from !== undefined && (name === 'multilevel' ? level >= Number(from) : level === Number(from))
  return { name, stopAt: level => (isBare(level) ? '' : '.') }
}

/** What a list's level shows around its number: of a list in a list with that style, counted from 0. */
export function formOfLevel(style: unknown, level: number): NumberForm {
  const form = numberForm(style)
  if (form && !level) return form
  const { name, stopAt } = styleParts(style)
  const formats = !form && Object.hasOwn(NUMBERS, name) ? NUMBERS[name] : NUMBERS.decimal
  return { format: formats[level % formats.length], before: '', after: stopAt(level) }
}
