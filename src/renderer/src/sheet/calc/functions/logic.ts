// Logic: conditions, and values that depend on them. What is not chosen is not worked out.

import { append } from '../../../../../common/longLists'
import type { CellValue } from '../../model/records'
import type { Call } from '../call'
import { ANY_MANY, type FunctionTable, fail, sound } from '../define'
import { compareNear, ERR, FormulaError, toBool, type Value } from '../values'

/** A branch that is there but empty is 0; one that is missing is the test's own truth value. */
function choose(call: Call): Value {
  const isMet = sound(toBool(call.single(0)))
  const i = isMet ? 1 : 2
  if (call.has(i)) return call.chosen(i)
  return i < call.args.length ? 0 : isMet
}

function chooseFirst(call: Call): Value {
  for (let i = 0; i + 1 < call.args.length; i += 2) {
    if (sound(toBool(call.single(i)))) return call.chosen(i + 1)
  }
  return ERR.na
}

const instead = (isCaught: (value: CellValue) => boolean) => (call: Call) => {
  call.evaluated(0) // before it is read, so that a reference is worked out once and stays one
  return call.chosen(isCaught(call.single(0)) ? 1 : 0)
}

function switchOver(call: Call): Value {
  const { length } = call.args
  const value = sound(call.single(0))
  for (let i = 1; i + 1 < length; i += 2) {
    if (compareNear(value, sound(call.single(i))) === 0) return call.chosen(i + 1)
  }
  return length % 2 ? ERR.na : call.chosen(length - 1)
}

/** Texts and blanks in ranges do not count; without any truth value there is no answer. */
function truths(values: readonly CellValue[], isTyped: boolean): boolean[] {
  const found = values.flatMap(value => {
    if (typeof value === 'object' && value !== null) return fail(value)
    if (value === null) return []
    if (typeof value !== 'string') return [value !== 0 && value !== false]
    return isTyped ? [sound(toBool(value))] : []
  })
  return found
}

const over = (answer: (found: boolean[]) => boolean) => (call: Call) => {
  const found: boolean[] = []
  for (let i = 0; i < call.args.length; i++) {
    const arg = call.args[i]
    const value = call.value(i)
    const isTyped = !Array.isArray(value) && arg?.type !== 'cell'
    append(found, truths(Array.isArray(value) ? value.flat() : [value], isTyped))
  }
  return found.length ? answer(found) : ERR.value
}

export const LOGIC: FunctionTable = {
  IF: { call: choose, options: ANY_MANY },
  IFS: { call: chooseFirst, options: ANY_MANY },
  IFERROR: { call: instead(value => value instanceof FormulaError), options: ANY_MANY },
  IFNA: { call: instead(value => value === ERR.na), options: ANY_MANY },
  SWITCH: { call: switchOver, options: ANY_MANY },
  AND: { call: over(found => found.every(Boolean)) },
  OR: { call: over(found => found.some(Boolean)) },
  XOR: { call: over(found => found.filter(Boolean).length % 2 === 1) },
  NOT: { call: call => !sound(toBool(call.single(0))), options: ANY_MANY },
  TRUE: ['', () => true],
  FALSE: ['', () => false],
}
