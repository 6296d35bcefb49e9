// Lengths in page px as the browser lays them out: in whole 64ths. Pages keep to them, so that each is as high as the
// others to a hair: what stands on later pages would else move a little, and be painted anew, with every line above.

/** Of a length that was read on screen, where a zoom adds a hair. */
export const nearest64th = (length: number): number => Math.round(length * 64) / 64

/** Of a length that a style has: the browser cuts off the rest. */
export const cutTo64ths = (length: number): number => Math.trunc(length * 64) / 64
