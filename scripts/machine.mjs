// What the program and its tests need of the computer: npm packages, and programs of the system.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

const root = resolve(import.meta.dirname, '..')

/** By the program that is looked for: the Debian packages that bring it. */
const {
  desktop: DESKTOP,
  tests: TESTS,
  pythonModules: MODULES,
} = JSON.parse(readFileSync(join(root, 'scripts/programs.json'), 'utf8'))
const BROWSER = ['chromium']

const run = (command, args, options = {}) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options }).status === 0

/** A Node that brings its own headers needs no download to compile a package. */
function npm(...args) {
  const prefix = resolve(process.execPath, '../..')
  const headers = existsSync(join(prefix, 'include/node/node.h')) ? { npm_config_nodedir: prefix } : {}
  return run('npm', [...args, '--loglevel=error'], { env: { ...headers, ...process.env } })
}

/** Packages that should stand in node_modules, by their folder. */
function packagesIn(path) {
  const file = join(root, path)
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {}
}

function areInstalled() {
  const installed = packagesIn('node_modules/.package-lock.json')
  return Object.entries(packagesIn('package-lock.json')).every(
    ([folder, { version, optional }]) => !folder || optional || installed[folder]?.version === version,
  )
}

// The database is compiled for one version of Node.
const databaseWorks = () =>
  run(process.execPath, ['-e', "new (require('better-sqlite3'))(':memory:').close()"], { stdio: 'ignore' })

const compileDatabase = () => npm('rebuild', 'better-sqlite3') && databaseWorks()

export function ensurePackages() {
  const isFresh = !areInstalled()
  // The one package that has to be compiled follows by itself: its failure would undo the whole installation.
  if (isFresh) console.error('installing packages …')
  if (isFresh && !npm('install', '--ignore-scripts')) throw new Error('npm could not install the packages.')
  if (databaseLoads()) return
  console.error('compiling the database …')
  if (compileDatabase()) return
  install(['build-essential', 'python3'])
  if (compileDatabase()) return
  throw new Error('better-sqlite3 could not be compiled: it needs make, a C++ compiler and python3.')
}

/** Quick, within this process; it cannot take a second look. */
function databaseLoads() {
  try {
    const Database = createRequire(import.meta.url)('better-sqlite3')
    new Database(':memory:').close()
    return true
  } catch {
    return false
  }
}

/** Installs Debian packages where this user may do so. */
function install(packages) {
  if (!existsSync('/usr/bin/apt-get')) return false
  const isRoot = process.getuid() === 0
  if (!isRoot && !run('sudo', ['-n', 'true'], { stdio: 'ignore' })) return false
  const apt = args =>
    run(isRoot ? 'apt-get' : 'sudo', isRoot ? args : ['-n', 'apt-get', ...args], {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
  console.error(`installing ${packages.join(', ')} …`)
  return apt(['update', '-q']) && apt(['install', '-y', '-q', '--no-install-recommends', ...packages])
}

const placesIn = main => import(pathToFileURL(join(main, 'places.js')).href)

/** Without a browser the program itself says what to do; the rest is missed only where it is used. */
export async function ensureDesktop(main) {
  const { findBrowser, findProgram } = await placesIn(main)
  const missing = Object.keys(DESKTOP).filter(name => !findProgram(name))
  const packages = [...(findBrowser() ? [] : BROWSER), ...missing.flatMap(name => DESKTOP[name])]
  if (!packages.length) return
  // What could not be installed, as without a network, is tried again the next day and not at every start.
  const attempt = join(root, 'build/installing.txt')
  const today = `${new Date().toDateString()}: ${packages.join(' ')}`
  if (findBrowser() && existsSync(attempt) && readFileSync(attempt, 'utf8') === today) return
  writeFileSync(attempt, today)
  install(packages)
}

// Debian's modules belong to Debian's Python, and `python3` on the PATH may be another one.
const hasModule = name => run('/usr/bin/python3', ['-c', `import ${name}`], { stdio: 'ignore' })

export async function ensureTests(main) {
  const { findBrowser, findProgram } = await placesIn(main)
  const missing = () => [
    ...(findBrowser() ? [] : BROWSER),
    ...Object.keys(TESTS).flatMap(name => (findProgram(name) ? [] : TESTS[name])),
    ...Object.keys(MODULES).flatMap(name => (hasModule(name) ? [] : MODULES[name])),
  ]
  if (missing().length) install(missing())
  if (missing().length) throw new Error(`The tests need these Debian packages: ${missing().join(' ')}`)
}
