/*
 * Renders a three-per-page handout to static markup and counts class names in it. Without slides
 * all three places appear as numbered frames; with one slide, that slide appears and the two
 * places left over get no frame.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { resolveTheme } from '../../model'
import { slideOf } from '../../testing/decks'
import { HandoutPage } from './HandoutPage'

test.each([
  ['the Handout Master shows where slides go', 0, 3],
  ['the last page of a handout has nothing where no slides are left', 1, 0],
])('%s', (_name, count, frames) => {
  const slides = Array.from({ length: count }, (_, i) => ({ slide: slideOf(`${i}`), number: i + 1 }))
  const page = renderToStaticMarkup(
    <HandoutPage
      {...{ slides, page: 1, width: 560, hf: {} }}
      theme={resolveTheme()}
      settings={{ perPage: 3 }}
    />,
  )
  // match gives null when nothing is found, so the empty array lets a count of 0 be checked too.
  expect(page.match(/paper-slide/g) ?? []).toHaveLength(count)
  expect(page.match(/paper-slot/g) ?? []).toHaveLength(frames)
})
