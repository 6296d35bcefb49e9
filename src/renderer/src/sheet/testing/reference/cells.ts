// The cells that the reference formulas read, and the place where each formula stands.

import type { Typed } from '../books'

const _ = null

export const CELLS: readonly (readonly Typed[])[] = [
  // A  B      C        D      E         F         G  H      I      J       K      L      M  N       O
  [3, 2.5, 'apple', 1, '=1/0', 45_366, _, -1000, 45_000, 'Name', 'Age', 'Pay', _, 'Name', 'Age'],
  [1, -1, 'Banana', 'x', '=NA()', 45_123.78125, _, 300, 45_200, 'Amal', 31, 1200, _, 'Am*', '>30'],
  [4, 0, 'cherry', true, _, 45_651, _, 420, 45_400, 'Basil', 45, 1800, _, 'Dina', _],
  [1, 7, 'apple', _, _, 44_562, _, 680, 45_731, 'Amir', 28, 950],
  [5, 8.25, _, 2, _, 45_351, _, _, _, 'Dina', 39, 1500],
  [9, 10, 'date', '3', _, _, _, _, _, 'Amira', 52, 2100],
  [2, 3, 'Fig*', false],
  [6, 4, 'grape', 4.5],
  [5, 12, "5'"],
  [3, 6, 'kiwi'],
]

/** Formulas stand one below the other in a column of their own. */
export const FORMULA_COLUMN = 25
