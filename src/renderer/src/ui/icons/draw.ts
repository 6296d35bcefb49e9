// Drawing icons: paths on a grid of 20 × 20, 1.5 px lines, round ends, nothing closer to the edge than 2.

/** The kind of action, which colours the main shape inside a ribbon; plain icons stay grey. */
export type Tone = 'plain' | 'blue' | 'orange' | 'green' | 'amber' | 'violet' | 'teal' | 'red'

/**
 * Tone, main closed shape, everything else; `mirror` for what follows the reading direction (drawn left to right),
 * `readable` where everything else is digits or ticks, which change sides but are never reversed.
 */
export type IconEntry = readonly [
  tone: Tone,
  main: string,
  rest?: string,
  mirror?: 'mirror' | 'mirror readable',
]

/** A circle. */
export const o = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`

/** A box with rounded corners. */
export const b = (x: number, y: number, w: number, h: number, r = 1.5) =>
  `M${x + r} ${y}h${w - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${h - 2 * r}a${r} ${r} 0 0 1 ${-r} ${r}h${2 * r - w}a${r} ${r} 0 0 1 ${-r} ${-r}v${2 * r - h}a${r} ${r} 0 0 1 ${r} ${-r}z`

/** A dot. */
export const dot = (x: number, y: number) => o(x, y, 0.5)

export const PAGE =
  'M5.5 2.5H12L15.5 6v10a1.5 1.5 0 0 1-1.5 1.5H5.5A1.5 1.5 0 0 1 4 16V4a1.5 1.5 0 0 1 1.5-1.5z'
export const FOLD = 'M11.5 2.5V6.5h4'

/** A small sign in the lower corner, for icons that stand for "new", "remove" and the like. */
export const PLUS = 'M15 12v5M12.5 14.5h5'
export const CROSS = 'M13 12.5l4 4M17 12.5l-4 4'
export const TICK = 'M12.5 14.5l2 2 3.5-4'
