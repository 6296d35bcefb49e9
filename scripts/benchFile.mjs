// Runs one file of measurements and prints its figures.
import { resolve } from 'node:path'
import { runnerImport } from 'vite'
// Before Vite calls this process a development one: Yjs would freeze every value, as it never does in the program.
import 'yjs'

const root = resolve(import.meta.dirname, '..')

/** Whether a figure meets "under 50", "< 50", "at least 5", "over 200" or a bare number; other wishes are for the eye. */
function meets(value, wanted) {
  const [, word = '', number] = /^(under|<|at most|at least|over|>)?\s*(\d[\d,.]*)/.exec(wanted) ?? []
  if (!number) return true
  const limit = Number(number.replaceAll(',', ''))
  if (!word) return value === limit
  return ['at least', 'over', '>'].includes(word) ? value >= limit : value <= limit
}

// The PDF renderer warns of every damaged file.
for (const level of ['log', 'warn']) {
  const print = console[level]
  console[level] = (...parts) => String(parts[0]).startsWith('Warning: ') || print(...parts)
}

const { module } = await runnerImport(process.argv[2], { root, logLevel: 'error' })
for (const { name, value, unit, wanted } of await module.run()) {
  const figure = `${Math.round(value * 100) / 100} ${unit}`.padStart(16)
  console.log(`${meets(value, wanted) ? '      ' : 'MISSED'} ${figure}  ${name}${wanted && ` (${wanted})`}`)
}
process.stdout.write('', () => process.exit()) // whatever a measurement left open
