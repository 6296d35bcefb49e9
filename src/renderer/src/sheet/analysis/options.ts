// The options of the analysis tools: as they are typed, and as they count.

import { plainNumber } from '../model/text/entry'

export const FIRST_VALUES = {
  input: '',
  input2: '',
  labels: 'no',
  group: 'cols',
  output: '',
  alpha: '0.05',
  hyp: '0',
  confidence: '95',
  interval: '3',
  damping: '0.3',
  varA: '1',
  varB: '1',
  rows: '10',
  cols: '1',
  dist: 'uniform',
  a: '0',
  b: '1',
  n: '5',
  how: 'random',
  pareto: 'no',
  cumulative: 'no',
}

/** Each field as it was typed; a check box is "yes" or "no". */
export type ToolValues = typeof FIRST_VALUES
export type ToolOptions = ReturnType<typeof optionsOf>

const CHOICES: readonly (keyof ToolValues)[] = ['group', 'dist', 'how', 'pareto', 'cumulative']

/** Whether each option that is typed is a number: another text would count as the usual one, unseen. */
export const areNumbers = (values: ToolValues, options: readonly (keyof ToolValues)[]): boolean =>
  options.every(name => CHOICES.includes(name) || !values[name].trim() || plainNumber(values[name]) !== null)

export function optionsOf(values: ToolValues) {
  const number = (field: keyof ToolValues) => plainNumber(values[field]) || Number(FIRST_VALUES[field])
  const count = (field: keyof ToolValues, least: number) => Math.max(least, Math.floor(number(field)))
  return {
    labels: values.labels === 'yes',
    group: values.group === 'rows' ? 'rows' : 'cols',
    alpha: number('alpha'),
    hyp: number('hyp'),
    confidence: number('confidence'),
    interval: count('interval', 2),
    // 0 is a factor of its own.
    damping: plainNumber(values.damping) ?? Number(FIRST_VALUES.damping),
    varA: number('varA'),
    varB: number('varB'),
    rows: count('rows', 1),
    cols: count('cols', 1),
    dist: values.dist === 'normal' ? 'normal' : 'uniform',
    a: number('a'),
    b: plainNumber(values.b) ?? 1,
    n: count('n', 1),
    how: values.how === 'periodic' ? 'periodic' : 'random',
    pareto: values.pareto === 'yes',
    cumulative: values.cumulative === 'yes',
  } as const
}
