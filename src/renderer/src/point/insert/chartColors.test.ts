// Charts on slides: their series can be told from the slide, and from each other.

import { expect, test } from 'vitest'
import { seriesColors } from '../../drawing'
import { contrast } from '../../themes'
import { THEMES } from '../model'
import { drawingThemeOf } from './drawings'

test('the series of a received design take its own colours in turn', () => {
  const accents = ['#b9975b', '#479aa1', '#75123b', '#074465', '#839527', '#f2b005']
  const colors = seriesColors(drawingThemeOf({ ...THEMES[0], accent: accents[0], accents }))
  // Order counts here: the first series has to take the first accent, the second the next.
  expect(colors.slice(0, 3)).toEqual(accents.slice(0, 3))
})

test.each(Object.values(THEMES))('theme $name', theme => {
  const colors = seriesColors(drawingThemeOf(theme))
  // Repeated colours would shrink the set, so this asks for eight distinct ones. Each must also
  // reach a contrast of 1.9 with the background.
  expect(new Set(colors).size).toBe(8)
  for (const color of colors) expect(contrast(color, theme.bg)).toBeGreaterThanOrEqual(1.9)
})
