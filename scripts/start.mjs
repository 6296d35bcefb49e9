// Starts the program. Arguments go to it: --app=word|sheet|point|pdf, and files to open.
import { join } from 'node:path'
import { ensureDesktop, ensurePackages } from './machine.mjs'

try {
  ensurePackages()
  const { build } = await import('./build.mjs')
  const { page, main } = await build()
  await ensureDesktop(main)
  process.env.QUORVEL_PAGE = page
  await import(join(main, 'index.js'))
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exitCode = 1
}
