/*
 * Runs resolveTheme on a theme id and a look, one table row for each rule, through a single shared
 * body. The title in `own` is white on a white ground, a contrast of 1 where more than 1.5 is
 * needed, so it gives way to the text colour once a variant or background drops the artwork.
 */
import { expect, test } from 'vitest'
import { type DeckLook, resolveTheme, themeOf } from '.'

/** Of a file whose titles stand on a dark band. */
const own = {
  ...{ bg: '#ffffff', title: '#ffffff', text: '#1f2a33', font: 'Arial', titleFont: 'Arial' },
  accents: ['#0b6e8c', '#e08e1b', '#4c9f70', '#b23a48', '#7a6c9d', '#5c7285'],
}

// `variant` and `bgStyle` count from 0, so 7 among four variants and 12 among twelve backgrounds
// find nothing and change nothing.
test.each<[string, string, DeckLook, object]>([
  ['an unknown theme is the plain one', 'odd', {}, themeOf('plain')],
  [
    'a variant turns light to dark and drops the band',
    'forest',
    { variant: 2 },
    { title: '#ffffff', band: false },
  ],
  ['a variant tints a dark theme', 'night', { variant: 3 }, { bg: '#14161c', bg2: '#795e2c' }],
  [
    'a palette leaves a light title on dark',
    'night',
    { colors: 'blue' },
    { accent: '#0f6fc6', title: '#ffffff' },
  ],
  [
    'a palette follows the variant',
    'night',
    { colors: 'blue', variant: 2 },
    { title: '#17406d', bg2: undefined },
  ],
  [
    'a background takes the palette',
    'plain',
    { colors: 'green', bgStyle: 9 },
    { bg2: '#549e39', text: '#ffffff' },
  ],
  ['a plain background ends the gradient', 'ocean', { bgStyle: 2 }, { bg: '#0f4c75', bg2: undefined }],
  [
    'what names nothing is passed over',
    'plain',
    { variant: 7, bgStyle: 12, fonts: 'arial' },
    { bg: '#ffffff', font: 'Arial, sans-serif' },
  ],
  ['a palette leaves titles on artwork as they are', 'plain', { own, colors: 'green' }, { title: '#ffffff' }],
  [
    'titles can be read in a variant, which has no artwork',
    'plain',
    { own, variant: 1 },
    { title: own.text },
  ],
  ['and on a background that was chosen', 'plain', { own, bgStyle: 4 }, { bg: '#ffffff', title: own.text }],
])('%s', (_name, id, look, expected) => {
  // Compares just the fields that a row names; `bg2: undefined` there demands that no gradient is
  // left.
  expect(resolveTheme(id, look)).toMatchObject(expected)
})
