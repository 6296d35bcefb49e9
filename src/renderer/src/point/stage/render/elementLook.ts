// How an element looks under a theme: its text, its outline and its effects.

import type { CSSProperties } from 'react'
import {
  BLACK,
  bulletOf,
  type DeckTheme,
  type Direction,
  inkOn,
  type LevelLook,
  levelSize,
  mix,
  PX_PER_POINT,
  roomOf,
  type SlideElement,
} from '../../model'
import { freeSides } from '../../outlines'

const SHADOW = 'drop-shadow(5px 6px 6px rgb(0 0 0 / 40%))'
const THEME_SHADOWS = new Map([
  ['subtle', 'drop-shadow(2px 3px 3px rgb(0 0 0 / 28%))'],
  ['raised', 'drop-shadow(4px 7px 7px rgb(0 0 0 / 38%))'],
])
const SIDES = { rtl: { start: 'right', end: 'left' }, ltr: { start: 'left', end: 'right' } } as const
const BOX_SIDES = ['top', 'right', 'bottom', 'left']
const PACKING = { top: 'flex-start', middle: 'center', bottom: 'flex-end' }

/**
 * Drops empty parts and gives undefined when none are left, so that the style property is left out
 * instead of being set to an empty string.
 */
const joined = (by: string, ...parts: (string | false | undefined)[]) =>
  parts.filter(Boolean).join(by) || undefined
const hasArea = (el: SlideElement) => el.kind === 'shape' && el.shape !== 'line'

/**
 * A shape other than a line counts as filled even without a `fill`, as `shapePaint` then uses the
 * theme's accent. Other elements need a fill of their own.
 */
export const isFilled = (el: SlideElement): boolean => el.fill !== 'none' && (hasArea(el) || !!el.fill)

/**
 * Variables for the indents and gaps of one list level, or none when its room has no `start`.
 * Lengths are hundredths of the level's own text size: with text of 20px, a `start` of 150 gives
 * 30px.
 */
function roomVariables(
  levels: readonly LevelLook[],
  at: number,
  size: number,
): [string, string | undefined][] {
  const px = (level: LevelLook | undefined, hundredths = 0) =>
    (hundredths / 100) * levelSize(size, level) * PX_PER_POINT
  // At the first level `levels[at - 1]` is undefined. `px` then counts its start as 0, and `step`
  // equals the whole `start`.
  const [own, outer] = [levels[at], levels[at - 1]]
  const room = roomOf(own.room)
  if (room?.start === undefined) return []
  const start = px(own, room.start)
  // `step` is what this level adds to the one around it. With starts of 30px here and 10px outside
  // it is 20px, since nested lists add up their indents.
  const looks = {
    before: px(own, room.before),
    after: px(own, room.after),
    start,
    step: start - px(outer, roomOf(outer?.room)?.start),
  }
  // An undefined value, such as `--mark-start` beside a hang, is filtered out by `levelVariables`.
  // '0px' is a string that is not empty, so it stays.
  return [
    ['--item-gap', '0px'],
    [`--hang-${at + 1}`, room.hang ? `${px(own, room.hang)}px` : 'auto'],
    [`--mark-side-${at + 1}`, 'start'],
    [`--mark-gap-${at + 1}`, room.hang ? '0px' : '0.2em'],
    [`--mark-start-${at + 1}`, room.hang ? undefined : '0px'],
    ...Object.entries(looks).map(([name, length]): [string, string] => [
      `--${name}-${at + 1}`,
      `${length}px`,
    ]),
  ]
}

/** For the style sheet, which counts levels from 1. An item inside another does not take after that. */
const levelVariables = (levels: readonly LevelLook[], size: number, ink: string) =>
  Object.fromEntries(
    levels.flatMap((level, i) => {
      const { color = ink, bullet } = level
      const room = roomVariables(levels, i, size)
      const { sign, color: mark, percent } = bulletOf(bullet) ?? {}
      // The sign is quoted because CSS takes it as a string. The filter at the end drops what a
      // level does not set, so the style sheet's fallbacks can apply.
      return [
        [`--size-${i + 1}`, `${levelSize(size, level) * PX_PER_POINT}px`],
        [`--ink-${i + 1}`, color],
        [`--bullet-${i + 1}`, sign && JSON.stringify(sign)],
        [`--mark-${i + 1}`, mark],
        [`--mark-scale-${i + 1}`, percent && percent / 100],
        ...room,
      ].filter(([, value]) => value)
    }),
  )

/** A word that is longer than the room reaches beyond it, as long as the fonts of a file may be other ones here. */
function roomInShape(el: SlideElement): CSSProperties {
  // `freeSides` and `BOX_SIDES` are matched by index, so both must keep the order top, right,
  // bottom, left.
  const sides = freeSides(el)?.map((free, i) => [`--free-${BOX_SIDES[i]}`, `${free}px`])
  return sides ? { ...Object.fromEntries(sides), overflowWrap: 'break-word' } : {}
}

export function textStyle(el: SlideElement, theme: DeckTheme, deckDir: Direction): CSSProperties {
  // The size is in points and is multiplied by `PX_PER_POINT` wherever it becomes a length, except
  // in the outline of letters, which is a thirtieth of it but at least 1px: size 60 gives 2px,
  // size 18 gives 1px.
  const { size = 18, align = 'start', valign = 'top', textGlow, textLine } = el
  const isTitle = el.ph === 'title'
  const direction = el.dir ?? deckDir
  const themeColor = isTitle ? theme.title : theme.text
  // 'start' and 'end' become real sides by the element's own direction, or the deck's if it has
  // none: 'start' is right in rtl. Other alignments pass unchanged.
  const textAlign = align === 'start' || align === 'end' ? SIDES[direction][align] : align
  // The element's own colour wins. Words in a filled shape take an ink chosen for that fill, with
  // the accent standing in for a missing one as in `shapePaint`. The rest take the theme's title
  // or text colour.
  const color = el.color ?? (hasArea(el) && el.fill !== 'none' ? inkOn(el.fill ?? theme.accent) : themeColor)
  // The order of the spreads matters: `display: block` for several columns has to come with
  // `columnCount`, which does nothing in a flex container. A `lineHeight` of 1.5 becomes 1.8, and
  // without one it is 1.15. `paintOrder` lays the fill over the outline, so thick outlines do not
  // eat into the letters.
  return {
    fontSize: size * PX_PER_POINT,
    color,
    fontFamily: el.font ?? (isTitle ? theme.titleFont : theme.font),
    fontWeight: el.bold ? 700 : 400,
    textAlign,
    justifyContent: PACKING[el.kind === 'shape' && valign === 'top' ? 'middle' : valign],
    textTransform: el.caps ? 'uppercase' : undefined,
    letterSpacing: el.spacing && el.spacing * PX_PER_POINT,
    lineHeight: el.lineHeight ? 1.2 * el.lineHeight : 1.15,
    direction,
    textShadow: joined(
      ', ',
      el.textShadow && '2px 2px 3px rgb(0 0 0 / 45%)',
      textGlow && `0 0 6px ${textGlow}, 0 0 14px ${textGlow}`,
    ),
    ...(textLine && {
      WebkitTextStroke: `${Math.max(1, size / 30)}px ${textLine}`,
      paintOrder: 'stroke fill',
    }),
    ...((el.cols ?? 1) > 1 && {
      display: 'block',
      columnCount: el.cols,
      columnGap: 24,
      bottom: 'auto',
      minHeight: '100%',
    }),
    // A bullet stands on the side where its own item begins, and the words stay beside it.
    ...{ '--item-align': align === 'start' ? 'start' : textAlign },
    ...levelVariables(el.levels ?? [], size, color),
    ...roomInShape(el),
  }
}

export function effectFilter(el: SlideElement, theme: DeckTheme): string | undefined {
  // The theme's shadow is only for shapes with an area that are not `deco`, and an element's own
  // shadow replaces it. An effect that is not in the map gives none.
  const themeShadow = hasArea(el) && !el.deco && THEME_SHADOWS.get(theme.effect ?? '')
  // Filters apply in turn, so the glow, which comes last, also surrounds the shadow.
  const glow = el.glow && `drop-shadow(0 0 6px ${el.glow}) drop-shadow(0 0 10px ${el.glow})`
  return joined(' ', el.shadow ? SHADOW : themeShadow, glow)
}

export function shapePaint(el: SlideElement, theme: DeckTheme) {
  // A line is never filled, as a fill would close its path into an area. Its stroke falls back to
  // the theme's text colour and a width of 3.
  if (el.shape === 'line') return { fill: 'none', stroke: el.line ?? theme.text, strokeWidth: el.lineW ?? 3 }
  const fill = el.fill ?? theme.accent
  // The outline effect needs a fill to mix its darker stroke from, so a shape with 'none' gets no
  // outline. A `line` of its own still wins.
  const isOutlined = theme.effect === 'outline' && !el.deco && fill !== 'none'
  return {
    fill,
    stroke: el.line ?? (isOutlined ? mix(fill, BLACK, 0.35) : 'none'),
    strokeWidth: el.lineW ?? 2,
  }
}

/**
 * Ink with an alpha below 1 gets square ends. Opacity is set for the whole path, so a stroke that
 * crosses itself does not darken there. A pencil without an alpha gets 0.85.
 */
export const inkPaint = ({ line, lineW, alpha, pencil }: SlideElement) =>
  ({
    fill: 'none',
    stroke: line ?? BLACK,
    strokeWidth: lineW ?? 3,
    strokeLinecap: (alpha ?? 1) < 1 ? 'square' : 'round',
    strokeLinejoin: 'round',
    opacity: alpha ?? (pencil ? 0.85 : 1),
  }) as const

export const borderOf = ({ line, lineW = 2 }: SlideElement) => (line ? `${lineW}px solid ${line}` : undefined)

/** Of a picture that is cut to a circle or has rounded corners. */
export const roundingOf = ({ shape, w, h }: SlideElement): string | number | undefined =>
  shape === 'ellipse' ? '50%' : shape === 'roundRect' ? Math.min(w, h) / 6 : undefined

/**
 * Flipping both ways gives `scale(-1, -1)`, the same as half a turn. Without a flip no transform
 * is set at all.
 */
export const flipOf = ({ flipH, flipV }: SlideElement) =>
  flipH || flipV ? `scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})` : undefined
