// Arrows: which room of the house, and which floor of an app, may import from which.
// Prints every arrow with --show; fails on one that points back.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'

const root = process.env.ARROWS_ROOT ?? resolve(import.meta.dirname, '..')
const page = 'src/renderer/src'

// What the apps share, from the ground up: a room may use the rooms listed before it.
const SHARED = [
  'i18n',
  'office',
  'lib',
  'fonts',
  'themes',
  'ink',
  'drawing',
  'pictures',
  'ui',
  'insertDialogs',
  'proofing',
  'macros',
  'help',
]

// Inside an app, from the ground up. '*' is every folder that is not named: the features.
const FLOORS = {
  editor: ['schema positions undo input', '*', 'formats', 'live', 'actions', 'tools', 'workspace'],
  sheet: ['model', 'calc', '*', 'files', 'grid', 'commands', 'tools', 'workspace'],
  point: ['model', '*', 'files', 'stage', 'commands', 'tools', 'workspace'],
  pdf: ['model', 'work', 'view'],
}
/** The lowest floor of each app that may know React and `ui`. */
const FIRST_ON_SCREEN = { editor: 'actions', sheet: 'grid', point: 'stage', pdf: 'view' }
const APPS = Object.keys(FLOORS)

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

function floorOf(app, folder) {
  const named = FLOORS[app].findIndex(names => names.split(' ').includes(folder))
  return named < 0 ? FLOORS[app].indexOf('*') : named
}

/** The app, folder and floor of a path; nothing for what stands outside the floors. */
function placeOf(path) {
  if (!path.startsWith(`${page}/`)) return undefined
  const [app, folder, tool] = path.slice(page.length + 1).split('/')
  if (!APPS.includes(app) || !folder || /^index(\.tsx?)?$/.test(folder)) return undefined
  return {
    app,
    folder: `${app}/${folder === 'tools' ? `tools/${tool}` : folder}`,
    floor: floorOf(app, folder),
  }
}

const arrows = new Map()
const faults = []
/** For each folder, the folders of its own floor that it uses, each with one file that does. */
const neighbours = new Map()

const count = (from, to) => arrows.set(`${from} -> ${to}`, (arrows.get(`${from} -> ${to}`) ?? 0) + 1)

function checkRooms(file, target) {
  const [from, to] = [roomOf(file), roomOf(`${target}/`)]
  if (!from || !to || to === from) return
  count(from, to)
  if (!ROOMS[from].includes(to)) faults.push(`${file}: ${from} may not use ${to}`)
}

function checkFloors(file, target) {
  const [from, to] = [placeOf(file), placeOf(target)]
  if (!from || from.app !== to?.app || from.folder === to.folder) return
  count(from.folder, to.folder)
  if (target.includes('/testing')) faults.push(`${file}: only tests may use ${target}`)
  else if (to.floor > from.floor) faults.push(`${file}: ${to.folder} stands above ${from.folder}`)
  else if (to.floor === from.floor)
    neighbours.set(from.folder, (neighbours.get(from.folder) ?? new Map()).set(to.folder, file))
}

function checkPlain(file, target) {
  if (!/^react(-dom)?(\/|$)/.test(target) && roomOf(`${target}/`) !== `${page}/ui`) return
  const place = placeOf(file)
  if (file.includes('/model/') || (place && place.floor < floorOf(place.app, FIRST_ON_SCREEN[place.app])))
    faults.push(`${file}: plain code does not know ${target}`)
}

function checkCircles(folder, way, done) {
  if (done.has(folder)) return
  for (const [next, file] of neighbours.get(folder) ?? []) {
    const through = [...way, folder]
    if (!through.includes(next)) checkCircles(next, through, done)
    else faults.push(`${file}: a circle, ${[...through.slice(through.indexOf(next)), next].join(' -> ')}`)
  }
  done.add(folder)
}

for (const file of [...sources('src'), ...sources('server/src')]) {
  if (/\.test\.tsx?$|\/testing\//.test(file)) continue
  const text = readFileSync(join(root, file), 'utf8')
  for (const [, name] of text.matchAll(/(?:from|import)\s*\(?\s*['"]([^'"]+)['"]/g)) {
    if (name.endsWith('.css')) continue
    const target = name.startsWith('.') ? relative(root, resolve(root, dirname(file), name)) : name
    for (const check of [checkRooms, checkFloors, checkPlain]) check(file, target)
  }
}
const done = new Set()
for (const folder of neighbours.keys()) checkCircles(folder, [], done)

if (process.argv.includes('--show')) {
  for (const [arrow, times] of [...arrows].sort()) console.log(`${arrow}  ${times}`)
}
for (const fault of faults) console.error(fault)
process.exitCode = faults.length ? 1 : 0
