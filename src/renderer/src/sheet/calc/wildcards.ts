// Wildcards: texts with "*" and "?" in formulas.

import { textPattern } from '../model/pattern'
import { spend } from './effort'
import { TooManySteps } from './values'

const STEPS_EACH = 5
const STEPS_FIRST = 100
const count = (steps: number) => spend(STEPS_FIRST + steps * STEPS_EACH)

/** A test for whole texts: "*" any run, "?" one character, "~" makes the next one literal. */
export const wildcard = (pattern: string): ((text: string) => boolean) =>
  textPattern(
    pattern,
    'whole',
    () => {
      throw new TooManySteps('a pattern took too many steps')
    },
    count,
  )

/** The same for how texts start; false for one that takes too many steps. */
export const startsLike = (pattern: string): ((text: string) => boolean) =>
  textPattern(pattern, 'start', undefined, count)
