import { expect, test } from 'vitest'
import { type DeckLook, resolveTheme, themeOf } from '.'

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
])('%s', (_name, id, look, expected) => {
  expect(resolveTheme(id, look)).toMatchObject(expected)
})
