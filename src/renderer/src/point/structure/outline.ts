// A slide as the outline sees it: a title, and the lines of its bodies.

import {
  type Direction,
  type PlaceholderRole,
  paragraphsOf,
  type RichText,
  type SlideData,
  type SlideElement,
} from '../model'

export interface OutlineParts {
  title?: SlideElement
  bodies: SlideElement[] // a slide with two columns has two
}

export function outlineParts({ els }: SlideData): OutlineParts {
  const all = (role: PlaceholderRole) => els.filter(({ ph }) => ph === role)
  const bodies = all('body')
  return { title: all('title')[0], bodies: bodies.length ? bodies : all('subtitle').slice(0, 1) }
}

/** The one that was chosen for all lines of a box, if any. */
export function chosenDirection(text?: RichText): Direction | undefined {
  const [first, ...others] = paragraphsOf(text).map(({ attrs }) => attrs?.dir)
  return others.every(dir => dir === first) ? first : undefined
}
