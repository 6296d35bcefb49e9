// Builds what is stale: the page of every window, and the host with its threads.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs'
import { isAbsolute, join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

const root = resolve(import.meta.dirname, '..')
const at = path => join(root, path)

const PARTS = {
  page: {
    sources: ['src/renderer', 'src/common', 'src/bridge', 'vite.config.ts'],
    build: buildPage,
  },
  main: {
    sources: ['src/main', 'src/shell', 'src/bridge', 'src/common', 'server/src'],
    build: buildHost,
  },
}

// Each state of the sources has a folder of its own: a program that runs keeps the files that it started with.
const KEPT = 6
const KEPT_MS = 20 * 60_000

/** Threads stand as `'name': 'entry.ts'` in these tables. */
const THREAD_TABLES = ['server/src/workers.ts', 'src/main/workers.ts']

/** Every part is built anew when these change. */
const SHARED = ['package-lock.json', 'scripts/build.mjs']

function* filesIn(path) {
  if (!existsSync(path)) return
  if (!statSync(path).isDirectory()) return yield path
  for (const name of readdirSync(path)) if (!name.includes('.test.')) yield* filesIn(join(path, name))
}

function stateOf(sources) {
  const hash = createHash('sha256')
  for (const source of [...sources, ...SHARED])
    for (const path of filesIn(at(source))) {
      const { size, mtimeMs } = statSync(path)
      hash.update(`${path} ${size} ${mtimeMs}\n`)
    }
  return hash.digest('hex').slice(0, 12)
}

async function buildPage(folder) {
  // Whoever runs the tests has another word here, and would get React's slow checks; the tests need these.
  const { NODE_ENV } = process.env
  process.env.NODE_ENV = 'production'
  const { build } = await import('vite')
  await build({
    configFile: at('vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: folder, emptyOutDir: true },
  })
  if (NODE_ENV === undefined) delete process.env.NODE_ENV
  else process.env.NODE_ENV = NODE_ENV
}

function threads() {
  const entries = {}
  for (const table of THREAD_TABLES) {
    if (!existsSync(at(table))) continue
    const text = readFileSync(at(table), 'utf8')
    for (const [, name, path] of text.matchAll(/^\s*'?([\w-]+)'?: '(\S+\.ts)'/gm)) entries[name] = at(path)
  }
  return entries
}

async function buildHost(folder) {
  const { rolldown } = await import('rolldown')

  async function write(input, external, output) {
    const bundle = await rolldown({ input, external, platform: external ? 'node' : 'browser' })
    await bundle.write({ dir: folder, ...output })
    await bundle.close()
  }
  const packages = id => !id.startsWith('.') && !isAbsolute(id)
  const host = {
    index: at('src/main/index.ts'),
    server: at('server/src/main.ts'),
    places: at('src/shell/places.ts'),
    ...threads(),
  }
  await write(host, packages, { format: 'esm', chunkFileNames: '[name]-[hash].js', sourcemap: true })
  // These run in pages, each as one plain script.
  await write({ guard: at('src/shell/guard.ts') }, undefined, { format: 'iife' })
  await write({ preload: at('src/main/preload.ts') }, undefined, { format: 'iife' })
  await write({ dialog: at('src/main/dialogs/page.ts') }, undefined, { format: 'iife' })
}

function removeOld(name) {
  const old = readdirSync(at('build'))
    .filter(entry => entry.startsWith(`${name}-`))
    .map(entry => ({ path: at(`build/${entry}`), time: statSync(at(`build/${entry}`)).mtimeMs }))
    .sort((a, b) => b.time - a.time)
    .slice(KEPT)
  for (const { path, time } of old)
    if (Date.now() - time > KEPT_MS) rmSync(path, { recursive: true, force: true })
}

/** The folder of each part; only a part whose sources changed is built. */
export async function build(names = Object.keys(PARTS)) {
  const folders = {}
  for (const name of names) {
    const part = PARTS[name]
    const folder = at(`build/${name}-${stateOf(part.sources)}`)
    folders[name] = folder
    if (existsSync(folder)) {
      const now = new Date()
      utimesSync(folder, now, now)
      continue
    }
    console.error(`building ${name} …`)
    const unfinished = `${folder}.${process.pid}`
    await part.build(unfinished)
    try {
      renameSync(unfinished, folder)
    } catch {
      rmSync(unfinished, { recursive: true, force: true }) // someone else was quicker
    }
    removeOld(name)
  }
  return folders
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const names = process.argv.slice(2)
  console.log(JSON.stringify(await build(names.length ? names : undefined)))
}
