// A slide as the outline sees it: a title, and the lines of a body.

import { type PlaceholderRole, plainText, type RichText, type SlideData, type SlideElement } from '../model'

export interface OutlineParts {
  title?: SlideElement
  body?: SlideElement
}

export function outlineParts({ els }: SlideData): OutlineParts {
  const first = (role: PlaceholderRole) => els.find(({ ph }) => ph === role)
  return { title: first('title'), body: first('body') ?? first('subtitle') }
}

/** One for each paragraph and heading, at any depth. */
export function linesOf(node?: RichText): string[] {
  if (node?.type === 'paragraph' || node?.type === 'heading') return [plainText(node)]
  return node?.content?.flatMap(linesOf) ?? []
}

export const hasList = (node?: RichText): boolean =>
  node?.type === 'bulletList' || node?.type === 'orderedList' || !!node?.content?.some(hasList)
