// The design that a Word file's theme and styles come to: its colours, its fonts, and the look of text and headings.

import { isHex } from '../../../../themes'
import { type FileTheme, readThemeXml } from '../../../../themes/themePart'
import type { HeadingLook } from '../../../design'
import { headingLine } from '../../../design/styleSheet'
import type { DocLayout } from '../../../pageLayout/model'
import { BUILT_IN, type NamedStyle } from '../../../styles/model'
import { hundredths } from './elements'
import type { Reading } from './reading'
import { type BaseLook, styleAlignment } from './styles'

const FROM_FILE = 'من الملف'
/**
 * Pixels to points: 16 px give 12. A distance that is not given becomes 0.
 */
const points = (px = 0) => hundredths(px * 0.75)

/**
 * Without a theme part the colour scheme is left out, and the fonts take the general name; sizes,
 * spacing and headings come from the styles either way.
 */
export function designSettings(themeXml: string, reading: Reading): Partial<DocLayout> {
  const { normalBase: body } = reading
  const headings = reading.headings.bases
  const theme = themeXml ? readThemeXml(themeXml) : null
  // The first heading's font stands for all of them; a heading carries a font of its own only
  // where it differs from this one.
  const heading = headings[0].font
  const spacing = { before: points(body.before), after: points(body.after), line: body.line ?? 1 }
  const lookOf = (base: BaseLook): HeadingLook => ({
    size: base.size,
    color: colorToken(base, theme),
    bold: base.bold,
    italic: base.italic,
    caps: base.caps,
    before: points(base.before),
    after: points(base.after),
    ...(base.font !== heading && { font: base.font }),
    ...(base.jc === 'center' && { align: 'center' }),
  })
  // The line spacing is written only where it differs from what the design would give this look by
  // itself. That depends on the finished look, so lookOf has to run first.
  const withLines = (look: HeadingLook, { line = 1 }: BaseLook) =>
    line === headingLine({ spacing }, look) ? look : { ...look, lineSpacing: hundredths(line) }
  return {
    themeId: 'file',
    ...(theme && { colorScheme: { ...theme.colors, id: 'custom' } }),
    fontScheme: { id: 'custom', name: theme?.fonts.name ?? FROM_FILE, heading, body: body.font },
    bodySize: body.size,
    styleSet: 'custom',
    customStyleSet: {
      id: 'custom',
      name: FROM_FILE,
      body: spacing,
      headings: headings.map(base => withLines(lookOf(base), base)),
    },
  }
}

/** A colour by the name that the theme has for it, so that it changes with the theme. */
function colorToken({ color, themeColor }: BaseLook, theme: FileTheme | null): string {
  // The name that the style gives goes before its colour value. Failing that, a value equal to one
  // of the theme's accents is tied to it: a match at index 1 gives "accent2". What is left stays a
  // fixed colour, or black where it is no hex value.
  if (themeColor && /^accent[1-6]$/.test(themeColor)) return themeColor
  if (themeColor === 'text2') return 'dk2'
  if (themeColor === 'accent1~') return 'accent1Dark'
  const accent = theme?.colors.accents.indexOf(color?.toUpperCase() ?? '') ?? -1
  if (accent >= 0) return `accent${accent + 1}`
  return isHex(color) ? color : '#000000'
}

/** The named styles that this program wrote into the file. */
export const namedStyles = (reading: Reading): NamedStyle[] =>
  reading.dialect.stylesNameBlocks ? [...changedStyles(reading), ...ownStyles(reading)] : []

/** The built-in ones, as far as no design tells their looks. */
const changedStyles = (reading: Reading): NamedStyle[] =>
  BUILT_IN.flatMap(({ id, name, level }): NamedStyle[] => {
    // Heading levels count from 1 and the bases from 0; level 0 is body text.
    const base = level ? reading.headings.bases[level - 1] : reading.normalBase
    const align = styleAlignment(base, reading)
    const isUnderlined = level > 0 && base.underline
    // A centred heading is already told by the design's heading look, so centring alone brings no
    // entry here; centred body text does, as the design's body holds only spacing. An underlined
    // heading is listed in any case, with whatever alignment it has.
    if (!isUnderlined && (!align || (level && align === 'center'))) return []
    return [{ id, name, align, ...(isUnderlined && { underline: true }) }]
  })

function ownStyles(reading: Reading): NamedStyle[] {
  return [...reading.styles.styles].flatMap(([styleId, { title, para, run }]): NamedStyle[] => {
    const { id, role } = reading.ownStyles.of(styleId) ?? {}
    // Styles without an id of this program, or with a role, are not the user's own.
    if (!id || role) return []
    const { font, size, b, i, u, color } = run
    // These may be undefined, and stay so below: points would turn a distance that is not given
    // into 0, which says something else.
    const { before, after, line, indent, shading } = para
    return [
      {
        id,
        name: title,
        font,
        size,
        bold: b,
        italic: i,
        underline: u,
        color,
        shading,
        align: styleAlignment(para, reading),
        before: before === undefined ? undefined : points(before),
        after: after === undefined ? undefined : points(after),
        line,
        indent,
      },
    ]
  })
}
