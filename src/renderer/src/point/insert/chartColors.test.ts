// Charts on slides: their series can be told from the slide, and from each other.

import { expect, test } from 'vitest'
import { seriesColors } from '../../drawing'
import { contrast } from '../../themes'
import { THEMES } from '../model'
import { drawingThemeOf } from './drawings'

test.each(Object.values(THEMES))('theme $name', theme => {
  const colors = seriesColors(drawingThemeOf(theme))
  expect(new Set(colors).size).toBe(8)
  for (const color of colors) expect(contrast(color, theme.bg)).toBeGreaterThanOrEqual(1.9)
})
