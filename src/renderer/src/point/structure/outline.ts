// A slide as the outline sees it: a title, and the lines of a body.

import {
  type Direction,
  type PlaceholderRole,
  plainText,
  type RichText,
  type SlideData,
  type SlideElement,
} from '../model'

export interface OutlineParts {
  title?: SlideElement
  body?: SlideElement
}

export function outlineParts({ els }: SlideData): OutlineParts {
  const first = (role: PlaceholderRole) => els.find(({ ph }) => ph === role)
  return { title: first('title'), body: first('body') ?? first('subtitle') }
}

/** The paragraphs and headings, at any depth. */
export function paragraphsOf(node?: RichText): RichText[] {
  if (node?.type === 'paragraph' || node?.type === 'heading') return [node]
  return node?.content?.flatMap(paragraphsOf) ?? []
}

export const linesOf = (text?: RichText): string[] => paragraphsOf(text).map(plainText)

/** The one that was chosen for all lines of a box, if any. */
export function chosenDirection(text?: RichText): Direction | undefined {
  const [first, ...others] = paragraphsOf(text).map(({ attrs }) => attrs?.dir)
  return others.every(dir => dir === first) ? first : undefined
}

/** A text typed in place of another, each line in the direction that was chosen for it there. */
export function inDirectionsOf(before: RichText | undefined, text: RichText): RichText {
  const [old, lines] = [paragraphsOf(before), linesOf(text)]
  const added = lines.length - old.length
  const changed = lines.findIndex((line, i) => !old[i] || line !== plainText(old[i]))
  const dirOf = (i: number) =>
    old[i < changed ? i : Math.min(old.length - 1, Math.max(changed, i - added))]?.attrs?.dir
  let line = 0
  const visit = (node: RichText): RichText => {
    if (node.type !== 'paragraph') return { ...node, content: node.content?.map(visit) }
    const dir = dirOf(line++)
    return dir ? { ...node, attrs: { dir } } : node
  }
  return visit(text)
}

export const hasList = (node?: RichText): boolean =>
  node?.type === 'bulletList' || node?.type === 'orderedList' || !!node?.content?.some(hasList)
