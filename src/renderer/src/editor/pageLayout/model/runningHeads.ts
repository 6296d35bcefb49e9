// The heading that a received header names on every page, such as that of the chapter.
import type { NodeJson } from '../../schema/json'

/** Of the field in the header. */
export interface RunningHead {
  level: number
  /** The last one that begins on a page, as on the right pages of a dictionary. */
  isLast: boolean
}

export interface PlacedHeading {
  level: number
  text: string
  page: number
}

/** On a page without one the chapter goes on; before the first chapter its name stands there already. */
export function headOn(headings: readonly PlacedHeading[], page: number, head: RunningHead): string {
  const ofLevel = headings.filter(({ level, text }) => level === head.level && text)
  const here = ofLevel.filter(heading => heading.page === page)
  const found =
    (head.isLast ? here.at(-1) : here[0]) ??
    ofLevel.findLast(heading => heading.page < page) ??
    ofLevel.find(heading => heading.page > page)
  return found?.text ?? ''
}

/** The one that may need more lines than the others. */
export const longestHead = (headings: readonly PlacedHeading[], { level }: RunningHead): string =>
  headings.reduce(
    (longest, heading) =>
      heading.level === level && heading.text.length > longest.length ? heading.text : longest,
    '',
  )

export const headIn = ({ type, attrs }: NodeJson): RunningHead | null =>
  type === 'docField' && attrs?.kind === 'heading'
    ? { level: Number(attrs.level) || 1, isLast: attrs.isLast === true }
    : null

export const headsIn = (nodes: readonly NodeJson[]): RunningHead[] =>
  nodes.flatMap(node => headIn(node) ?? headsIn(node.content ?? []))
