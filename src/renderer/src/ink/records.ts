// The records of ink: a pen, and one stroke drawn with it.

/** "shape" draws like a pen, and its strokes are always recognised. */
export type PenKind = 'pen' | 'pencil' | 'highlighter' | 'galaxy' | 'shape'

export interface PenSpec {
  kind: PenKind
  color: string // #rrggbb
  width: number // px at zoom 1
}

/** Their points: the two ends; the corners in order; two opposite corners of the box. */
export const INK_SHAPES = ['line', 'polygon', 'ellipse'] as const
export type InkShape = (typeof INK_SHAPES)[number]

export interface InkSpec {
  pen: PenSpec
  /** x and y in turn, px from the top left corner of the box. */
  points: number[]
  /** The box as it was drawn. In another box the stroke is scaled, but not its line. */
  w0: number
  h0: number
  ms: number // from pen down to pen up
  shape?: InkShape
}
