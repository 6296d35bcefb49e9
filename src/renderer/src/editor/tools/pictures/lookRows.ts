// The rows of previews in the Adjust group: each offers the values of one field of a picture's look.

import {
  CORRECTIONS,
  type PictureLook,
  RECOLORS,
  SATURATIONS,
  TONES,
  TRANSPARENCIES,
} from '../../../pictures'
import type { Thumb } from './Thumbs'

/**
 * Only a positive number needs its sign added: 20 gives "+20%", −20 gives "-20%" and 0 gives "0%".
 */
const percent = (value: number) => `${value > 0 ? '+' : ''}${value}%`

/**
 * `neutral` is the value a picture has when its look lacks the field. It must match the step that
 * changes nothing, or an untouched picture would have no preview checked.
 */
const ROWS = {
  brightness: { neutral: 0, steps: CORRECTIONS.map(value => ({ value, label: `السطوع ${percent(value)}` })) },
  contrast: { neutral: 0, steps: CORRECTIONS.map(value => ({ value, label: `التباين ${percent(value)}` })) },
  saturation: { neutral: 100, steps: SATURATIONS.map(value => ({ value, label: `التشبع ${value}%` })) },
  tone: { neutral: 0, steps: TONES },
  recolor: {
    neutral: '',
    steps: [
      { value: '', label: 'بلا إعادة تلوين' },
      ...RECOLORS.map(({ id, label }) => ({ value: id, label })),
    ],
  },
  transparency: { neutral: 0, steps: TRANSPARENCIES.map(value => ({ value, label: `الشفافية ${value}%` })) },
}

export type LookRow = keyof typeof ROWS

/**
 * Each preview's look holds this one field alone, so it shows that effect without the picture's
 * others, and picking it hands over just that field.
 */
export function lookRow(name: LookRow, current: PictureLook): Thumb[] {
  const { neutral, steps } = ROWS[name]
  return steps.map(({ value, label }) => ({
    label,
    look: { [name]: value },
    checked: value === (current[name] ?? neutral),
  }))
}
