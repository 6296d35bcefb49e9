// The built-in themes: colours, fonts and an effect under one name, with the style set that text documents add.

import type { EffectId } from './types'

/**
 * `colors` and `fonts` are ids from COLOR_SCHEMES and FONT_SCHEMES. They are plain strings, so a
 * misspelt id still compiles; only `effect` is checked by its type.
 */
export interface DesignTheme {
  id: string
  name: string
  colors: string
  fonts: string
  effect: EffectId
  styleSet: string
}

/**
 * Takes its values by position: colours come before fonts, and swapping the two strings raises no
 * type error.
 */
const theme = (
  id: string,
  name: string,
  colors: string,
  fonts: string,
  effect: EffectId,
  styleSet: string,
): DesignTheme => ({ id, name, colors, fonts, effect, styleSet })

/**
 * Themes may share a scheme: "gallery" and "gray" both use the "times" fonts. An id changed in the
 * scheme lists must be changed here too.
 */
export const THEMES: DesignTheme[] = [
  theme('default', 'الافتراضية', 'default', 'default', 'none', 'default'),
  theme('office', 'أوفيس', 'office', 'office', 'none', 'word2013'),
  theme('facet', 'أوجه', 'green', 'segoe', 'subtle', 'simple'),
  theme('ion', 'أيون', 'blueWarm', 'tahoma', 'shadow', 'linesSimple'),
  theme('retro', 'عتيق', 'orange', 'georgia', 'none', 'elegant'),
  theme('slice', 'شريحة', 'violet', 'arial', 'bevel', 'shaded'),
  theme('wisp', 'نسيم', 'paper', 'cambria', 'soft', 'stylish'),
  theme('sun', 'شمس', 'yellow', 'verdana', 'glow', 'casual'),
  theme('gallery', 'معرض', 'red', 'times', 'subtle', 'centered'),
  theme('arabic', 'عربية', 'blueGreen', 'sakkal', 'none', 'linesDistinct'),
  theme('dubai', 'دبي', 'slipstream', 'dubai', 'subtle', 'title'),
  theme('gray', 'حبر', 'grayscale', 'times', 'none', 'word2003'),
]
