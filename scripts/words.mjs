// Words: the Arabic texts in the code that the interface table has no English for. Give folders to look at only those.
// What is Arabic in either language (words to recognise, samples) says so on the line before: `// Arabic data: why`.
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import { parseSync, runnerImport } from 'vite'

const root = resolve(import.meta.dirname, '..')
/** A letter by itself is spelling, not a text. */
const ARABIC = /[\u0621-\u064a].*[\u0621-\u064a]/s
const DATA_MARK = /^ Arabic data: \S/

const load = async file => (await runnerImport(join(root, file), { logLevel: 'error' })).module
const { INTERFACE_TABLE } = await load('src/common/interface/index.ts')
const { createTranslator } = await load('src/common/interface/translator.ts')
const { tr } = createTranslator(INTERFACE_TABLE)

function sources(path) {
  if (statSync(path).isFile()) return [path]
  return readdirSync(path).flatMap(name => sources(join(path, name)))
}

/** Every literal text of a file; the values inside a template count as a number. */
function texts(file) {
  const source = readFileSync(file, 'utf8')
  const { program, comments } = parseSync(file, source)
  // A mark covers the one statement, property or row that follows it.
  const marked = comments
    .filter(({ value }) => DATA_MARK.test(value))
    .map(({ end }) => end + source.slice(end).search(/\S/))
  const found = []
  const visit = node => {
    if (!node || typeof node !== 'object') return
    if (Array.isArray(node)) return node.forEach(visit)
    if (node !== program && marked.includes(node.start)) return
    if (node.type === 'CallExpression' && /^Ts?$/.test(node.callee.name)) return // a template's text, in both languages
    // Sample content carries its own English: say(arabic, english).
    if (node.type === 'CallExpression' && node.callee.name === 'say') return
    if (node.type === 'Literal' && typeof node.value === 'string') found.push(node.value)
    if (node.type === 'JSXText') found.push(node.value)
    if (node.type === 'TemplateLiteral') found.push(node.quasis.map(part => part.value.cooked).join('7'))
    for (const key in node) if (key !== 'type') visit(node[key])
  }
  visit(program)
  return found.filter(text => ARABIC.test(text))
}

const places = process.argv.slice(2)
let missing = 0
for (const place of places.length ? places : ['src']) {
  for (const file of sources(resolve(place))) {
    if (!/\.tsx?$/.test(file) || /\.test\.tsx?$|\/(showcase|testing)\//.test(file)) continue
    for (const text of new Set(texts(file))) {
      if (!ARABIC.test(tr(text))) continue
      missing++
      console.log(`${relative(root, file)}: ${text.replace(/\s+/g, ' ').trim()}`)
    }
  }
}
console.log(missing ? `${missing} without English` : 'Every text has its English')
process.exitCode = missing ? 1 : 0
