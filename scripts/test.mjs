// Runs every check and every test. Arguments choose test files: then only those run.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { ensurePackages, ensureTests } from './machine.mjs'

const root = resolve(import.meta.dirname, '..')
const tool = name => join(root, 'node_modules/.bin', name)
const COLLECTIONS = resolve(root, '../shared/files')

const CHECKS = {
  'format and lint': [tool('biome'), 'check', '.'],
  types: [tool('tsc'), '--noEmit'],
  arrows: [process.execPath, 'scripts/arrows.mjs'],
  words: [process.execPath, 'scripts/words.mjs'],
}

const run = ([command, ...args], settings = {}) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...settings } }).status === 0

/** Vitest's own count; a file that cannot even be loaded is one failure. */
function runTests(folder, files) {
  const report = join(folder, 'report.json')
  const isWhole = run(
    [tool('vitest'), 'run', '--reporter=default', '--reporter=json', `--outputFile=${report}`, ...files],
    { TMPDIR: folder },
  )
  try {
    const { numPassedTests, numFailedTests, numPendingTests, testResults } = JSON.parse(
      readFileSync(report, 'utf8'),
    )
    const broken = testResults.filter(
      file => file.status === 'failed' && !file.assertionResults.length,
    ).length
    const failed = numFailedTests + broken
    return {
      passed: numPassedTests,
      failed: isWhole ? failed : Math.max(1, failed),
      skipped: numPendingTests,
    }
  } catch {
    return { passed: 0, failed: 1, skipped: 0 }
  }
}

/** Ends what a broken test left running: everything that a test starts inherits its temporary folder. */
function endLeftovers(folder) {
  for (const id of readdirSync('/proc').filter(name => /^\d+$/.test(name)))
    try {
      const settings = readFileSync(`/proc/${id}/environ`, 'utf8').split('\0')
      if (settings.includes(`TMPDIR=${folder}`)) process.kill(Number(id), 'SIGKILL')
    } catch {
      // It has ended, or is someone else's.
    }
}

async function test(files) {
  ensurePackages()
  const { build } = await import('./build.mjs')
  await ensureTests((await build()).main)
  let [passed, failed, skipped] = [0, 0, 0]
  if (!files.length)
    for (const [name, command] of Object.entries(CHECKS)) {
      const isFine = run(command)
      console.log(`${name}: ${isFine ? 'passed' : 'failed'}`)
      if (isFine) passed++
      else failed++
    }
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-tests-'))
  try {
    const tests = runTests(folder, files)
    passed += tests.passed
    failed += tests.failed
    skipped = tests.skipped
  } finally {
    endLeftovers(folder)
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
  }
  // Only the collections of other programs' files may be absent: any other skipped test has failed.
  if (existsSync(COLLECTIONS)) [failed, skipped] = [failed + (files.length ? 0 : skipped), 0]
  const absent = skipped ? `, ${skipped} skipped for want of ${COLLECTIONS}` : ''
  console.log(`${passed} passed, ${failed} failed${absent}`)
  return failed === 0
}

process.on('SIGINT', () => undefined) // the tests end by it; what they leave is still cleared away

try {
  process.exitCode = (await test(process.argv.slice(2))) ? 0 : 1
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exitCode = 1
}
