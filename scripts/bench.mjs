// Runs the measurements of tests/bench and prints them as a table. Arguments choose files by a part of their name.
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

const rows = []
for (const name of readdirSync(folder).sort()) {
  if (!name.endsWith('.bench.ts') || (wanted.length && !wanted.some(part => name.includes(part)))) continue
  try {
    const { module } = await runnerImport(join(folder, name), { root, logLevel: 'error' })
    for (const { name, value, unit, wanted } of await module.run())
      rows.push({ measured: name, value: `${Math.round(value * 100) / 100} ${unit}`, wanted })
  } catch (error) {
    console.error(`[${name}]`, error)
    process.exitCode = 1
  }
}
console.table(rows)
process.exit() // whatever a measurement left open
