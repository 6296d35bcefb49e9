// Functions: every function that formulas can call, by the name that they call it by.

import type { CellValue } from '../../model/records'
import { attempt, type FunctionTable, type Plain, type Special } from '../define'
import { finite, scalar } from '../values'
import { AGGREGATES } from './aggregates'
import { ARRAYS } from './arrays'
import { BONDS } from './bonds'
import { CONDITIONS } from './conditions'
import { dataTableValue } from './dataTables'
import { DATES } from './dates'
import { DISTRIBUTIONS } from './distributions'
import { ENGINEERING } from './engineering'
import { FINANCE } from './finance'
import { FORECASTS } from './forecasts'
import { INFORMATION } from './information'
import { LOGIC } from './logic'
import { LOOKUP } from './lookup'
import { MATH } from './math'
import { REGRESSION } from './regression'
import { STATISTICS } from './statistics'
import { TEXTS } from './text'
import { MORE_TEXTS } from './textSplitting'

/** Older names, and the names that are worked out in their place. */
export const ALIASES: Readonly<Record<string, string>> = {
  STDEV: 'STDEV.S',
  VAR: 'VAR.S',
  RANK: 'RANK.EQ',
  MODE: 'MODE.SNGL',
  PERCENTILE: 'PERCENTILE.INC',
  QUARTILE: 'QUARTILE.INC',
  PERCENTRANK: 'PERCENTRANK.INC',
  CONFIDENCE: 'CONFIDENCE.NORM',
  POISSON: 'POISSON.DIST',
  WEIBULL: 'WEIBULL.DIST',
  LEFTB: 'LEFT',
  RIGHTB: 'RIGHT',
  MIDB: 'MID',
  LENB: 'LEN',
  FINDB: 'FIND',
  SEARCHB: 'SEARCH',
  REPLACEB: 'REPLACE',
  'ERF.PRECISE': 'ERF',
  'ERFC.PRECISE': 'ERFC',
}

const FUNCTIONS: FunctionTable = {
  ...MATH,
  ...STATISTICS,
  ...DISTRIBUTIONS,
  ...REGRESSION,
  ...CONDITIONS,
  ...AGGREGATES,
  ...LOGIC,
  ...TEXTS,
  ...MORE_TEXTS,
  ...DATES,
  ...LOOKUP,
  ...ARRAYS,
  ...INFORMATION,
  ...FINANCE,
  ...BONDS,
  ...ENGINEERING,
  ...FORECASTS,
  // Written into the cells of a data table by its command, and of no use elsewhere.
  TABLE: { call: dataTableValue },
}

const table = new Map(Object.entries(FUNCTIONS))
for (const [old, name] of Object.entries(ALIASES)) table.set(old, table.get(name)!)

/** The function of that name, in any case; undefined when there is none. */
export function lookupFunction(name: string): Plain | Special | undefined {
  return table.get(name) ?? table.get(name.toUpperCase())
}

/** A function by itself, for tools that count outside formulas; undefined for one that needs a workbook. */
export function libraryFunction(name: string): ((...args: unknown[]) => CellValue) | undefined {
  const definition = lookupFunction(name)
  if (!definition || 'call' in definition) return undefined
  return (...args) => attempt(() => finite(scalar(definition[1](...args))))
}

export const functionNames = (): string[] => [...table.keys()].filter(name => name !== 'TABLE')
