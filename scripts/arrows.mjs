// Arrows: which room of the house may import from which. Prints every arrow with --show; fails on one that points back.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const page = 'src/renderer/src'

// What the apps share, from the ground up: a room may use the rooms listed before it.
const SHARED = ['i18n', 'lib', 'office', 'fonts', 'ink', 'drawing', 'pictures', 'ui', 'macros', 'help']
const APPS = ['editor', 'sheet', 'point', 'pdf']

const ROOMS = {
  'src/common': [],
  'src/bridge': ['src/common'],
  'src/shell': ['src/common'],
  'server/src': ['src/common'],
  'src/main': ['src/common', 'src/bridge', 'src/shell', 'server/src'],
}
SHARED.forEach((room, i) => {
  ROOMS[`${page}/${room}`] = ['src/common', 'src/bridge', ...SHARED.slice(0, i).map(r => `${page}/${r}`)]
})
for (const app of APPS) {
  ROOMS[`${page}/${app}`] = ['src/common', 'src/bridge', ...SHARED.map(r => `${page}/${r}`)]
}
ROOMS[`${page}/screens`] = ['src/common', 'src/bridge', ...[...SHARED, ...APPS].map(r => `${page}/${r}`)]
ROOMS[page] = [`${page}/screens`, ...ROOMS[`${page}/screens`]]

const roomOf = file =>
  Object.keys(ROOMS)
    .filter(room => file.startsWith(`${room}/`))
    .sort((a, b) => b.length - a.length)[0]

function sources(folder) {
  return readdirSync(join(root, folder), { withFileTypes: true }).flatMap(entry => {
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) return sources(path)
    return /\.(ts|tsx)$/.test(entry.name) ? [path] : []
  })
}

const arrows = new Map()
const faults = []
for (const file of [...sources('src'), ...sources('server/src')]) {
  const from = roomOf(file)
  const isTest = /\.test\.tsx?$/.test(file)
  const text = readFileSync(join(root, file), 'utf8')
  for (const [, name] of text.matchAll(/(?:from|import)\s*\(?\s*['"]([^'"]+)['"]/g)) {
    if (!name.startsWith('.')) {
      if (!isTest && file.includes('/model/') && /^react(-dom)?(\/|$)/.test(name))
        faults.push(`${file}: a model does not know ${name}`)
      continue
    }
    const target = relative(root, resolve(root, dirname(file), name))
    const to = roomOf(`${target}/`)
    if (!to || to === from) continue
    arrows.set(`${from} -> ${to}`, (arrows.get(`${from} -> ${to}`) ?? 0) + 1)
    if (!isTest && from && !ROOMS[from].includes(to))
      faults.push(`${file}: ${from} may not use ${to} (${name})`)
  }
}
if (process.argv.includes('--show')) {
  for (const [arrow, count] of [...arrows].sort()) console.log(`${arrow}  ${count}`)
}
for (const fault of faults) console.error(fault)
process.exitCode = faults.length ? 1 : 0
