// The numbers by which presentation programs know their built-in animation effects.

import type { EffectId } from '../../motion/effects'

type Presets = Partial<Record<EffectId, readonly number[]>> // the first is written; all are read

/** An exit has the numbers of its entrance. */
export const ENTRANCE_PRESETS: Presets = {
  appear: [1],
  flyIn: [2],
  fade: [10],
  floatIn: [42, 47], // by its option
  split: [16],
  wipe: [22],
  shape: [6, 4, 8, 13],
  wheel: [21],
  randomBars: [14],
  growTurn: [31],
  zoom: [53, 23],
  swivel: [45, 19],
  bounce: [26],
}

export const EMPHASIS_PRESETS: Presets = {
  spin: [8],
  growShrink: [6],
  transparency: [9],
  darken: [24],
  desaturate: [25],
  lighten: [30],
  teeter: [32],
  pulse: [26],
  colorPulse: [27],
}

/** From an entrance to its exit. */
export const EXITS: Partial<Record<EffectId, EffectId>> = {
  appear: 'disappear',
  fade: 'fadeOut',
  flyIn: 'flyOut',
  floatIn: 'floatOut',
  split: 'splitOut',
  wipe: 'wipeOut',
  shape: 'shapeOut',
  wheel: 'wheelOut',
  randomBars: 'randomBarsOut',
  growTurn: 'shrinkTurn',
  zoom: 'zoomOut',
}

// By the effect's option: the preset itself for shapes, the subtype for the others.
export const SHAPE_PRESETS: Readonly<Record<string, number>> = { circle: 6, box: 4, diamond: 8, plus: 13 }
export const SIDE_SUB: Readonly<Record<string, number>> = { b: 4, l: 8, r: 2, t: 1 }
export const BARS_SUB: Readonly<Record<string, number>> = { horz: 10, vert: 5 }
export const SPLIT_SUB: Readonly<Record<string, number>> = {
  'vert-in': 21,
  'horz-in': 26,
  'vert-out': 37,
  'horz-out': 42,
}
