// The font catalogue: makes src/renderer/src/fonts/catalog.data.json anew from two packages.
//   npm install --prefix /tmp/fonts --ignore-scripts google-font-metadata@6.0.8 @capsizecss/metrics@4.3.0
//   node scripts/font-catalog.mjs /tmp/fonts/node_modules
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, resolve } from 'node:path'

const [folder] = process.argv.slice(2)
if (!folder) throw new Error('name the folder that holds the packages')
const read = name => JSON.parse(readFileSync(join(folder, 'google-font-metadata/data', name), 'utf8'))
const require = createRequire(join(resolve(folder), 'package.json'))
const { entireMetricsCollection } = require('@capsizecss/metrics/entireMetricsCollection')

// Shown first, as the families asked for most; all others follow by name.
const FIRST = `Inter|Roboto|Open Sans|Google Sans|Google Sans Flex|Noto Sans JP|Montserrat|Poppins|Lato
Roboto Condensed|Roboto Mono|Arimo|Noto Sans|Raleway|Nunito|Nunito Sans|Playfair Display|Rubik|Roboto Slab
Noto Sans KR|Kanit|DM Sans|Work Sans|Noto Sans TC|PT Sans|Lora|Mulish|Fira Sans|Barlow|Manrope|Karla
Libre Franklin|Noto Serif|Noto Color Emoji|Plus Jakarta Sans|Libre Baskerville|Bebas Neue|Jost|Source Sans 3
Dosis|EB Garamond|Cabin|Bitter|Dancing Script|Anton|Barlow Condensed|Figtree|Cairo|Lobster|Public Sans
Red Hat Display|Exo 2|Noto Sans SC|Prompt|Abel|Fjalla One|Lexend|Arvo|Sora|Overpass|Space Mono|JetBrains Mono
IBM Plex Mono|Fira Code|Instrument Sans|Onest|Merriweather Sans|Archivo Narrow|Asap Condensed|Cormorant
Crimson Pro|Spectral|Roboto Flex|Roboto Serif|Albert Sans|Be Vietnam Pro|Pathway Extreme|Alfa Slab One
M PLUS Rounded 1c|M PLUS 1p|Alexandria|Noto Sans Bengali|Anek Telugu|Noto Sans Hebrew|Montserrat Alternates
Funnel Sans|Kumbh Sans|Rethink Sans|Commissioner|Baloo Tamma 2`.split(/[|\n]/)

const CATEGORIES = { 'sans-serif': 's', serif: 'r', monospace: 'm', display: 'd', handwriting: 'h' }

const place = ({ family }) => (FIRST.indexOf(family) + 1 || Number.POSITIVE_INFINITY) - 1
const byPlace = (a, b) => {
  const [first, second] = [place(a), place(b)]
  return first === second ? (a.family < b.family ? -1 : 1) : first - second
}

// The plain list names weights up to 900 only; a few variable families go on to 1000.
const heaviest = new Map(
  Object.values(read('variable.json')).map(({ family, axes }) => [family, Number(axes.wght?.max ?? 0)]),
)

function variantsOf({ family, variants }) {
  const weights = variants.map(variant => variant.replace('regular', '400').replace(/^italic/, '400italic'))
  const rows = [false, true].map(italic => {
    const list = weights
      .filter(weight => weight.endsWith('italic') === italic)
      .map(weight => Number.parseInt(weight, 10))
      .sort((a, b) => a - b)
    if (list.length && heaviest.get(family) >= 1000) list.push(1000)
    return list.map(weight => `${weight}${italic ? 'i' : ''}`)
  })
  return rows.flat().join(' ')
}

// Many families share their scripts and their variants: each list is written once and named by its place.
const lists = { subsets: [], variants: [] }
function shared(kind, text) {
  const at = lists[kind].indexOf(text)
  return at < 0 ? lists[kind].push(text) - 1 : at
}

const measures = new Map(Object.values(entireMetricsCollection).map(font => [font.familyName, font]))

/** How high its lines are, times the size; 0 where nobody has measured it. */
function lineOf(family) {
  const font = measures.get(family)
  return font ? Number(((font.ascent - font.descent + font.lineGap) / font.unitsPerEm).toFixed(2)) : 0
}

const rows = read('api-response.json')
  // The host downloads no family of another name.
  .filter(({ family }) => /^[A-Za-z0-9][A-Za-z0-9 ]{0,79}$/.test(family))
  .sort(byPlace)
  .map(font => [
    font.family,
    CATEGORIES[font.category],
    shared('subsets', [...font.subsets].sort().join(' ')),
    shared('variants', variantsOf(font)),
    lineOf(font.family),
  ])

const data = {
  about: 'Made by scripts/font-catalog.mjs, which says how. Rows: family, category, subsets, variants, line.',
  made: new Date().toISOString().slice(0, 10),
  ...lists,
  rows,
}
const target = resolve(import.meta.dirname, '../src/renderer/src/fonts/catalog.data.json')
const lines = JSON.stringify(data).replaceAll('],[', '],\n[').replace('"rows":[', '"rows":[\n')
writeFileSync(target, `${lines}\n`)
console.log(`${rows.length} families, ${Math.round(lines.length / 1024)} KB`)
