// The font catalogue: families that the program can download when someone wants them.
import data from './catalog.data.json'

export interface CatalogFont {
  f: string // family name
  c: 's' | 'r' | 'm' | 'd' | 'h' // sans serif, serif, monospace, display, handwriting
  s: string[] // scripts, in alphabetical order
  v: string[] // weights, an italic one followed by "i"
  line: number // how high its lines are, times the size; 0 where that is not known
}

type Row = [family: string, category: CatalogFont['c'], subsets: number, variants: number, line: number]

const subsets = data.subsets.map(list => list.split(' '))
const variants = data.variants.map(list => list.split(' '))

export const CATALOG: CatalogFont[] = (data.rows as Row[]).map(([f, c, s, v, line]) => ({
  f,
  c,
  s: subsets[s],
  v: variants[v],
  line,
}))

const byName = new Map(CATALOG.map(font => [font.f.toLowerCase(), font]))

export function catalogFont(family: string): CatalogFont | undefined {
  return byName.get(family.trim().toLowerCase())
}
