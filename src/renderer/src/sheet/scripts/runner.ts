// Running a script: compiled, then interpreted inside one transaction of the workbook.

import { tr, trWith } from '../../i18n/words'
import type { ScriptContext, ScriptOutcome } from './contract'
import { interpret, newInterpreter } from './interpreter'
import { FAILURES, LIMIT_MS, LIMIT_STEPS } from './limits'
import { compileScript } from './loading'
import { hostFunction } from './operations'
import { Run } from './run'

/** The names that stay in a script's global scope, of those that the interpreter has. */
export const BUILTINS =
  `Object Array Math JSON Number String Boolean Date RegExp Map Set WeakMap WeakSet Promise Symbol
  Error TypeError RangeError SyntaxError ReferenceError parseInt parseFloat isNaN isFinite Intl BigInt
  encodeURIComponent decodeURIComponent encodeURI decodeURI NaN Infinity undefined Reflect Proxy ArrayBuffer Uint8Array
  Int32Array Float64Array DataView Atomics`.split(/\s+/)

const OWN_WORDS: readonly string[] = Object.values(FAILURES)

/** What a script or a tool says stays as it is. */
const failure = (text: string): ScriptOutcome => ({
  ok: false,
  error: OWN_WORDS.includes(text) ? tr(text) : text,
})

function show({ context, shown }: Run): void {
  if (shown?.range) context.select(shown.sheetId, shown.range)
  else if (shown) context.activate(shown.sheetId)
}

const settings = () => ({ builtins: BUILTINS, mostSteps: LIMIT_STEPS, endless: tr(FAILURES.steps) })

const REHEARSAL = `function main(workbook: ExcelScript.Workbook) {
  const sheet = workbook.getActiveWorksheet()
  for (let r = 0; r < 1000; r++) sheet.getCell(r, 0).setValue(r)
}`

let isRehearsed = false

/**
 * Starts the compiler, and once runs a script that reaches no workbook: the browser makes fast code of the interpreter
 * only after it has seen it work, and a call that is under way stays slow to its end.
 */
export async function rehearse(): Promise<void> {
  const compiled = await compileScript(REHEARSAL)
  if (isRehearsed || 'error' in compiled) return
  isRehearsed = true
  const place = ['', 0, 0, 0, 0]
  const answer = JSON.stringify({ value: { range: place, active: place } })
  const quickJs = await newInterpreter(() => undefined)
  interpret(quickJs, compiled.code, settings(), () => answer)
}

/** `began` is the time of `performance` from which the limit counts. */
export async function execute(
  script: string,
  context: ScriptContext,
  logs: string[],
  began: number,
): Promise<ScriptOutcome> {
  let deadline = Number.POSITIVE_INFINITY
  let isLate = false
  const checkTime = () => {
    isLate ||= performance.now() > deadline
    if (isLate) throw new Error(FAILURES.time)
  }
  const [compiled, quickJs] = await Promise.all([compileScript(script), newInterpreter(checkTime)])
  if ('error' in compiled) {
    return failure(
      compiled.line ? `${compiled.error} ${trWith('(السطر {0})', compiled.line)}` : compiled.error,
    )
  }

  if (!context.isOpen()) return failure(tr('أُغلق المصنف قبل أن يبدأ السكربت.'))

  const { book, calc } = context
  const run = new Run(context, logs, checkTime)
  deadline = began + LIMIT_MS
  book.undo.stopCapturing()
  const outcome = calc.transact((checkpoint): ScriptOutcome => {
    try {
      const host = hostFunction(run, checkpoint)
      return calc.interruptible(checkTime, () => interpret(quickJs, compiled.code, settings(), host))
    } catch (error) {
      // The interpreter itself has stopped: by the clock, on the page's own stack, or for want of memory.
      return { ok: false, error: error instanceof RangeError ? FAILURES.stack : FAILURES.memory }
    }
  })
  book.undo.stopCapturing()
  show(run)
  if (isLate) return failure(FAILURES.time)
  return outcome.ok ? outcome : failure(outcome.error)
}
