// Runs the measurements of tests/bench and prints each file's as it ends. Arguments choose files by a part of their name.
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { ensurePackages, ensureTests } from './machine.mjs'

const root = resolve(import.meta.dirname, '..')
const folder = join(root, 'tests/bench')
const wanted = process.argv.slice(2)

ensurePackages()
const { build } = await import('./build.mjs')
await ensureTests((await build()).main)
const { runnerImport } = await import('vite')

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

for (const name of readdirSync(folder).sort()) {
  if (!name.endsWith('.bench.ts') || (wanted.length && !wanted.some(part => name.includes(part)))) continue
  console.log(`\n${name}`)
  try {
    const { module } = await runnerImport(join(folder, name), { root, logLevel: 'error' })
    for (const { name, value, unit, wanted } of await module.run()) {
      const figure = `${Math.round(value * 100) / 100} ${unit}`.padStart(16)
      console.log(
        `${meets(value, wanted) ? '      ' : 'MISSED'} ${figure}  ${name}${wanted && ` (${wanted})`}`,
      )
    }
  } catch (error) {
    console.error(`[${name}]`, error)
    process.exitCode = 1
  }
}
process.exit() // whatever a measurement left open
