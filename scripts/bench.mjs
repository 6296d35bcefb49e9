// Runs the measurements of tests/bench and prints each file's as it ends. Arguments choose files by a part of their name.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { ensurePackages, ensureTests } from './machine.mjs'

const root = resolve(import.meta.dirname, '..')
const folder = join(root, 'tests/bench')
const wanted = process.argv.slice(2)

ensurePackages()
const { build } = await import('./build.mjs')
await ensureTests((await build()).main)

for (const name of readdirSync(folder).sort()) {
  if (!name.endsWith('.bench.ts') || (wanted.length && !wanted.some(part => name.includes(part)))) continue
  console.log(`\n${name}`)
  // A process for each: the garbage of one file would be collected in the time of the next.
  const { status } = spawnSync(
    process.execPath,
    ['--expose-gc', 'scripts/benchFile.mjs', join(folder, name)],
    {
      cwd: root,
      stdio: 'inherit',
    },
  )
  if (status !== 0) process.exitCode = 1
}
