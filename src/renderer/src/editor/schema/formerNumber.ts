// What a line had before its number or bullet was taken away: whoever gives it one again finds it on its level.

type Attrs = Record<string, unknown>

export interface FormerNumber {
  /** Counted from 0. */
  level: number
  /** It had none, as a further line of the item above. */
  isFurther?: boolean
  /** That line was empty. */
  isEmpty?: boolean
  /** Of a numbered line outside lists: the list that it counts in, the numbers that it began this with, and its look. */
  clause?: Attrs
  /** Of an item: the kind of its list, how its number looked, and the list. */
  kind?: string
  item?: Attrs
  list?: Attrs
  /** Whether that did not count on from the list above it, and the one below did not from it. */
  begins?: boolean
  ends?: boolean
}

/** What of a line, an item or a list comes back with the number. */
const KEPT = {
  clause: ['numberList', 'numberFrom', 'numberLook', 'indent', 'textIndent'],
  item: ['numberLook'],
  list: ['listStyle', 'bareFrom', 'dir', 'start', 'indent', 'under'],
} as const

const isPlain = (value: unknown) => typeof value === 'string' || Number.isFinite(value)

function picked(kind: keyof typeof KEPT, value: unknown): Attrs {
  const attrs = value && typeof value === 'object' ? (value as Attrs) : {}
  return Object.fromEntries(KEPT[kind].flatMap(name => (isPlain(attrs[name]) ? [[name, attrs[name]]] : [])))
}

const cleaned = ({
  level,
  isFurther,
  isEmpty,
  clause,
  kind,
  item,
  list,
  begins,
  ends,
}: FormerNumber): FormerNumber => ({
  level: Math.min(8, Math.max(0, Math.round(Number(level)) || 0)),
  ...(isFurther && { isFurther: true }),
  ...(isEmpty && { isEmpty: true }),
  ...(clause && { clause: picked('clause', clause) }),
  ...(typeof kind === 'string' && { kind }),
  ...(item && { item: picked('item', item) }),
  ...(list && { list: picked('list', list) }),
  ...(begins && { begins: true }),
  ...(ends && { ends: true }),
})

export const formerNumberText = (former: FormerNumber): string => JSON.stringify(cleaned(former))

/** The record in a `formerNumber` attribute; whatever does not read as one counts as none. */
export function readFormerNumber(value: unknown): FormerNumber | null {
  if (typeof value !== 'string' || !value) return null
  try {
    return cleaned(JSON.parse(value))
  } catch {
    return null // damaged text
  }
}
