// Runs every check and every test. Arguments choose test files: then only those run.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { ensurePackages, ensureTests } from './machine.mjs'

const root = resolve(import.meta.dirname, '..')
const tool = name => join(root, 'node_modules/.bin', name)

const CHECKS = {
  'format and lint': [tool('biome'), 'check', '.'],
  types: [tool('tsc'), '--noEmit'],
  arrows: [process.execPath, 'scripts/arrows.mjs'],
}

const run = ([command, ...args]) => spawnSync(command, args, { cwd: root, stdio: 'inherit' }).status === 0

/** Vitest's own count; a file that cannot even be loaded is one failure. */
function runTests(project, files) {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-report-'))
  const report = join(folder, 'report.json')
  const isWhole = run([
    tool('vitest'),
    'run',
    `--project=${project}`,
    '--passWithNoTests',
    '--reporter=default',
    '--reporter=json',
    `--outputFile=${report}`,
    ...files,
  ])
  try {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
    const broken = testResults.filter(
      file => file.status === 'failed' && !file.assertionResults.length,
    ).length
    const failed = numFailedTests + broken
    return { passed: numPassedTests, failed: isWhole ? failed : Math.max(1, failed) }
  } catch {
    return { passed: 0, failed: 1 }
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

async function test(files) {
  ensurePackages()
  const { build } = await import('./build.mjs')
  await ensureTests((await build()).main)
  let [passed, failed] = [0, 0]
  if (!files.length)
    for (const [name, command] of Object.entries(CHECKS)) {
      const isFine = run(command)
      console.log(`${name}: ${isFine ? 'passed' : 'failed'}`)
      if (isFine) passed++
      else failed++
    }
  for (const project of ['unit', 'program']) {
    const tests = runTests(project, files)
    passed += tests.passed
    failed += tests.failed
  }
  console.log(`${passed} passed, ${failed} failed`)
  return failed === 0
}

try {
  process.exitCode = (await test(process.argv.slice(2))) ? 0 : 1
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exitCode = 1
}
