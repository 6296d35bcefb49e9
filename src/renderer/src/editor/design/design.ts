// The design in effect: what a document's settings come to.

import type { DrawingTheme } from '../../drawing'
import { COLOR_SCHEMES, FONT_SCHEMES } from '../../themes'
import { cleanNamedStyles, HEADING_FIELDS, type NamedStyle } from '../styles/model'
import { STYLE_SETS } from './catalog'
import { cleanDesign } from './clean'
import type { Design, DesignSettings, HeadingLook } from './types'

export const DEFAULT_DESIGN: DesignSettings = {
  themeId: 'default',
  colorScheme: null,
  fontScheme: null,
  styleSet: 'default',
  customStyleSet: null,
  paragraphSpacing: null,
  effect: 'none',
  bodySize: 11,
  watermark: null,
  pageFill: null,
  pageBorder: null,
}

/** Settings as stored, with or without a preview laid over them. */
export function designOf(settings: object): Design {
  const chosen = cleanDesign(settings)
  const own = chosen.styleSet === 'custom' ? chosen.customStyleSet : null
  const set = own ?? STYLE_SETS.find(({ id }) => id === chosen.styleSet) ?? STYLE_SETS[0]
  const design: Design = {
    colors: chosen.colorScheme ?? COLOR_SCHEMES[0],
    fonts: chosen.fontScheme ?? FONT_SCHEMES[0],
    set,
    spacing: chosen.paragraphSpacing ?? set.body,
    effect: chosen.effect ?? 'none',
    bodySize: chosen.bodySize ?? DEFAULT_DESIGN.bodySize,
  }
  const { namedStyles } = settings as { namedStyles?: unknown }
  return withModifiedStyles(design, namedStyles, chosen.themeId === 'file')
}

export const drawingThemeOf = ({ colors, fonts, effect }: Design): DrawingTheme => ({
  accent: colors.accents[0],
  font: fonts.body,
  effect,
  isDefault: colors.id === COLOR_SCHEMES[0].id,
})

/**
 * The design under the document's own changes to the Normal style and to the headings. Those of another program's file are
 * based on Normal: where they have its font, they take over the new one.
 */
export function withModifiedStyles(design: Design, namedStyles: unknown, areBased = false): Design {
  const styles = cleanNamedStyles(namedStyles)
  if (!styles.length) return design
  const styleOf = (id: string): Partial<NamedStyle> => styles.find(style => style.id === id) ?? {}

  const body = styleOf('p')
  const fontOfHeading = (font: string) =>
    areBased && font === design.fonts.body ? (body.font ?? font) : font
  const headings = design.set.headings.map((look, i): HeadingLook => {
    const style = styleOf(`h${i + 1}`)
    const changed = HEADING_FIELDS.filter(field => style[field] !== undefined)
    return {
      ...look,
      ...(look.font && { font: fontOfHeading(look.font) }),
      ...Object.fromEntries(changed.map(field => [field, style[field]])),
    }
  })
  const { before, after, line } = design.spacing
  return {
    ...design,
    set: { ...design.set, headings },
    fonts: {
      ...design.fonts,
      heading: fontOfHeading(design.fonts.heading),
      body: body.font ?? design.fonts.body,
    },
    align: body.align ?? design.align,
    bodySize: body.size ?? design.bodySize,
    spacing: { before: body.before ?? before, after: body.after ?? after, line: body.line ?? line },
  }
}
