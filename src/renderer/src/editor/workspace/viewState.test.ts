import { expect, test } from 'vitest'
import { DEFAULT_LAYOUT } from '../pageLayout'
import { cleanReview, REVIEW_DEFAULTS } from './viewState'
import { zoomToFit } from './zoom'

test.each([
  ['what is chosen', { display: 'simple', comments: false }, { display: 'simple', comments: false }],
  ['nobody stays hidden', { hiddenAuthors: ['Sara'] }, {}],
  ['values of no meaning', { display: 'upside down', ink: 1, barPos: 'end" onload="' }, {}],
  ['no record at all', null, {}],
])('cleanReview: %s', (_name, stored, changed) => {
  expect(cleanReview(stored)).toEqual({ ...REVIEW_DEFAULTS, ...changed })
})

test.each([
  ['pageWidth', { width: 1000, height: 700 }, 1.19],
  ['textWidth', { width: 1000, height: 700 }, 1.58],
  ['onePage', { width: 1000, height: 700 }, 0.58],
  ['onePage', { width: 60, height: 700 }, 0.1], // never less
] as const)('zoomToFit %s in %o', (kind, room, zoom) => {
  expect(zoomToFit(kind, DEFAULT_LAYOUT, room)).toBe(zoom)
})
