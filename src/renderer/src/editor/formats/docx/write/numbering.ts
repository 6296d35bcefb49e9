// The numbering part: one definition for each list style, and an instance for each list that counts for itself.
import { escapeXml } from '../../../../office'
import { FIRST, listOfLine, numberKey, numberParts, numbersFrom } from '../../../schema/lineNumbers'
import { isWide, LIST_STEP, MARK_ROOM, NUMBERS, numberForm, styleParts } from '../../numbers'
import { BULLETS, LINE_LISTS as LINES } from '../names'

const LEVELS = [0, 1, 2, 3, 4, 5, 6, 7, 8]

interface Instance {
  definition: number
  level?: number // the one that the list stands on
  start?: number
  /** The list has a style of its own, whose first mark it shows however deep it stands. */
  isOwn?: boolean
  /** What the levels above the list show in its numbers. */
  above?: readonly number[]
  /** The first numbers of its levels. */
  starts?: readonly (number | null)[]
}

interface LineList {
  definition: number
  /** That of its last line. Where the file would count otherwise than the text, another one begins. */
  instance: number
  /** The numbers of its last line; null for a level that no line stands on yet. */
  numbers: (number | null)[]
  /** What the first line on a level above those of this instance would have. */
  open: number[]
  levels: { format: string; text: string; hangs?: boolean }[]
}

const BULLET_KEYS = Object.keys(BULLETS)
const KEYS = [
  ...BULLET_KEYS.map(style => `bullets-${style}`),
  ...Object.keys(NUMBERS).map(style => `numbers-${style}`),
]

export class Numbering {
  private readonly keys = [...KEYS]
  /** Bulleted lists of one style share the first ones. */
  private readonly instances: Instance[] = BULLET_KEYS.map((_, definition) => ({ definition }))

  /** `before` is the highest number of another file's lists that these stand beside. */
  constructor(private readonly before = 0) {}

  /** Of lines that count with those of another file: their number properties, by `numberKey`. */
  ofFile: ReadonlyMap<string, string> = new Map()
  /** Of headings and of paragraphs outside lists, by the name of their definition. */
  private readonly lines = new Map<string, LineList>()

  /** The number properties of a heading or paragraph that is numbered by itself. Its text may begin where its other lines do. */
  line(attrs: Record<string, any>): string {
    const known = this.ofFile.get(numberKey(attrs))
    if (known) return known
    const { level, formats, text } = numberParts(attrs.numbered)
    const name = listOfLine(attrs)
    const key = name ? `${LINES}-${name}` : LINES
    const list = this.lines.get(key) ?? {
      definition: this.keys.push(key) - 1,
      instance: 0,
      numbers: [],
      open: [],
      levels: [],
    }
    this.lines.set(key, list)
    const { levels } = list
    formats.forEach((format, i) => {
      levels[i] ??= { format, text: `%${i + 1}` }
    })
    const hangs = attrs.textIndent < 0 || levels[level]?.hangs
    levels[level] = { format: formats[level] ?? 'decimal', text, hangs }
    this.count(list, level, numbersFrom(attrs))
    return `<w:ilvl w:val="${level}"/><w:numId w:val="${this.before + list.instance}"/>`
  }

  private count(list: LineList, level: number, starts: readonly (number | null)[]): void {
    const next = Array.from({ length: level + 1 }, (_, i) => list.numbers[i] ?? null)
    next[level] = (next[level] ?? 0) + 1
    const numbers = next.map((number, i) => (i < starts.length ? starts[i] : number))
    const inFile = next.with(level, list.open[level] ?? next[level])
    if (!list.instance || numbers.some((number, i) => number !== inFile[i])) {
      const isFirst = !list.instance && !starts.length
      list.instance = this.instances.push({ definition: list.definition, starts: isFirst ? [] : numbers })
      list.open = numbers.slice(0, level).map(number => number ?? FIRST)
    }
    list.open.length = Math.min(list.open.length, level)
    list.numbers = numbers
  }

  bullets(style: unknown, level: number, isOwn: boolean, isApart = false): number {
    const definition = Math.max(0, BULLET_KEYS.indexOf(String(style)))
    if (isApart) return this.before + this.instances.push({ definition })
    if (!isOwn || !level) return this.before + definition + 1
    const same = (one: Instance) => one.isOwn && one.definition === definition && one.level === level
    const known = this.instances.findIndex(same)
    return this.before + (known < 0 ? this.instances.push({ definition, level, isOwn }) : known + 1)
  }

  private lastNumbers?: { key: string; number: number; next: number }

  /** A list of its own that counts from `start` on its level. One that goes on with the list before it stays part of it. */
  numbers(style: string, level: number, isOwn: boolean, start: number, items: number): number {
    const key = `numbers-${style}`
    const { lastNumbers: last } = this
    const goesOn = !level && start > 1 && last?.key === key && last.next === start
    const number = goesOn ? last.number : this.newNumbers(key, level, isOwn, start)
    if (!level) this.lastNumbers = { key, number, next: start + items }
    return number
  }

  /** Of a list that stands by itself on a deeper level; `under` are the numbers above, as in "2.1". */
  numbersBelow(style: string, level: number, isOwn: boolean, start: number, under: string): number {
    const above = under ? under.split('.').map(Number) : []
    this.lastNumbers = undefined
    return this.newNumbers(`numbers-${style}`, level, isOwn, start, above)
  }

  /** How many items lie around what is written, and the definitions of lists there. */
  private depth = 0
  private readonly inner = new Map<string, number>()

  /** Lists in a table or box of an item: with the definition of the one around them, that would go on from their numbers. */
  inItem(write: () => string): string {
    const { lastNumbers } = this
    this.depth++
    try {
      return write()
    } finally {
      this.depth--
      this.lastNumbers = lastNumbers
    }
  }

  private definitionOf(key: string): number {
    const place = `${this.depth} ${key}`
    const known = this.depth ? (this.inner.get(place) ?? -1) : this.keys.indexOf(key)
    const definition = known < 0 ? this.keys.push(key) - 1 : known
    if (this.depth) this.inner.set(place, definition)
    return definition
  }

  private newNumbers(key: string, level: number, isOwn: boolean, start: number, above?: number[]): number {
    const definition = this.definitionOf(key)
    return this.before + this.instances.push({ definition, level, isOwn: isOwn && level > 0, start, above })
  }

  /** Definitions count from 0 where they stand alone. */
  private get first(): number {
    return this.before && this.before + 1
  }

  private levelsXml(key: string): string {
    const lines = this.lines.get(key)
    return lines ? lineLevels(lines) : LEVELS.map(level => levelXml(key, level)).join('')
  }

  toXml(): string {
    const definitions = this.keys.map(
      (key, i) =>
        `<w:abstractNum w:abstractNumId="${this.first + i}"><w:multiLevelType w:val="hybridMultilevel"/>` +
        `${this.keys.indexOf(key) === i ? `<w:name w:val="qv-${key}"/>` : ''}${this.levelsXml(key)}</w:abstractNum>`,
    )
    const instances = this.instances.map(
      ({ definition, level = 0, start, isOwn, above = [], starts = [] }, i) => {
        const changes =
          (start === undefined ? '' : `<w:startOverride w:val="${start}"/>`) +
          (isOwn ? levelXml(this.keys[definition], level, 0) : '')
        const begin = (from: number, at: number) => levelOverride(at, `<w:startOverride w:val="${from}"/>`)
        // Some programs show the first number of a level itself where no item stands on it.
        const beginAbove = (from: number, at: number) =>
          levelOverride(
            at,
            `<w:startOverride w:val="${from}"/>${levelXml(this.keys[definition], at, at, from)}`,
          )
        const override = starts.length
          ? starts.map((from, at) => begin(from ?? FIRST, at)).join('')
          : above.map(beginAbove).join('') + (changes && levelOverride(level, changes))
        return `<w:num w:numId="${this.before + i + 1}"><w:abstractNumId w:val="${this.first + definition}"/>${override}</w:num>`
      },
    )
    return definitions.join('') + instances.join('')
  }
}

const levelOverride = (level: number, changes: string) =>
  `<w:lvlOverride w:ilvl="${level}">${changes}</w:lvlOverride>`

const lineLevels = ({ levels }: LineList): string =>
  Array.from(levels, (level, i) => {
    const { format, text, hangs = false } = level ?? { format: 'decimal', text: `%${i + 1}` }
    return (
      `<w:lvl w:ilvl="${i}"><w:start w:val="1"/><w:numFmt w:val="${escapeXml(format)}"/><w:suff w:val="${hangs ? 'tab' : 'space'}"/>` +
      `<w:lvlText w:val="${escapeXml(text)}"/><w:lvlJc w:val="start"/><w:pPr><w:ind w:start="0" w:firstLine="0"/></w:pPr></w:lvl>`
    )
  }).join('')

/** The marks are those of level `as`. */
function levelXml(key: string, level: number, as = level, start = 1): string {
  const isBullet = key.startsWith('bullets-')
  const style = key.slice(key.indexOf('-') + 1)
  const form = isBullet ? null : numberForm(style)
  const { name, stopAt } = styleParts(style)
  const formats = form ? [form.format, ...NUMBERS.decimal.slice(1)] : NUMBERS[name]
  const format = isBullet ? 'bullet' : formats[as % formats.length]
  const above = Array.from({ length: level + 1 }, (_, i) => `%${i + 1}`)
  const text = isBullet
    ? BULLETS[style][as % 3]
    : form && !as
      ? form.before + above.at(-1) + form.after
      : (name === 'multilevel' ? above.join('.') : above.at(-1)) + stopAt(level)
  return [
    `<w:lvl w:ilvl="${level}"><w:start w:val="${start}"/><w:numFmt w:val="${format}"/>`,
    !isBullet && isWide(style, level) && '<w:suff w:val="space"/>',
    `<w:lvlText w:val="${text}"/>`,
    `<w:lvlJc w:val="start"/><w:pPr><w:ind w:start="${LIST_STEP * 15 * (level + 1)}" w:hanging="${MARK_ROOM * 15}"/></w:pPr>`,
    '</w:lvl>',
  ]
    .filter(Boolean)
    .join('')
}
