// How a paragraph was set before a tracked change of its look. Only Word files track such changes.

/** The settings that a change of look can reach. */
const SETTINGS =
  `level dir textAlign lineHeight exactLine spaceBefore spaceAfter indent indentRight textIndent keepNext
  keepLines noWidow suppressLineNumbers shading border borderLine pageBreakBefore namedStyle fileStyle`.split(
    /\s+/,
  )

type Attrs = Record<string, unknown>

export interface FormerLook {
  author: string
  date: string
  type: 'paragraph' | 'heading'
  attrs: Attrs
}

/** The record in a `formerLook` attribute; whatever does not read as one counts as none. */
export function readFormerLook(value: unknown): FormerLook | null {
  if (typeof value !== 'string' || !value) return null
  try {
    const { author, date, type, attrs } = JSON.parse(value) ?? {}
    return {
      author: typeof author === 'string' ? author : '',
      date: typeof date === 'string' ? date : '',
      type: type === 'heading' ? type : 'paragraph',
      attrs: Object.fromEntries(
        SETTINGS.flatMap(name => (attrs?.[name] == null ? [] : [[name, attrs[name]]])),
      ),
    }
  } catch {
    return null // damaged text
  }
}

/** What a paragraph has, with its former look. */
export const withFormerLook = (now: Attrs, { attrs }: FormerLook): Attrs => ({
  ...Object.fromEntries(
    Object.entries(now).filter(([name]) => name !== 'formerLook' && !SETTINGS.includes(name)),
  ),
  ...attrs,
})
