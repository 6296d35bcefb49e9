// Arabic words on a printed page. The browser draws them in pieces (ligatures, letters without their dots, dots, vowel
// marks, some above each other), and no two readers put those together alike. So a word stands there twice: the pieces as
// ink that has no text, and over them blanks that bear its letters, from the left as readers expect. Marked content parts
// a line for some readers, so the ink, which needs it, is drawn ahead of the lines.

/** A font as the page uses it. */
export interface PrintedFont {
  name: string // of the page
  codeBytes: 1 | 2
  textOf: ReadonlyMap<number, string>
  /** In thousandths of the font size. */
  widthOf: (code: number) => number
  /** The codes that are drawn as ink. */
  ink: Set<number>
  /** What is written in blanks, each with its code. */
  blanks: Map<string, number>
}

/** Fonts beside the one called F12: the same glyphs without text, and blanks. */
export const INK = 'Ink'
export const BLANK = 'Blank'

/** For each character, in thousandths of the font size; the blanks of a word are stretched until they fill its room. */
export const BLANK_WIDTH = 500
/** In font sizes: what stands nearer to the letter before is the same letter drawn twice, poppler thinks. */
const LEAST_ROOM = 0.11

const MARKED_LETTERS = 150

const ARABIC = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
/** Of an empty text, the browser's own viewer thinks that the font knows better, and finds spaces between words twice. */
const NO_TEXT = '/Span<</ActualText <feff0000> >> BDC\n'
/** Ligatures and presentation forms, but for signs that are typed as one. */
const SHAPED = /[\ufb1d-\ufdf9\ufe70-\ufefc]/g
const TEXT_OBJECTS = /(?:^BT\n[\s\S]*?^ET\n)+/gm
const TEXT_OBJECT = /^BT\n[\s\S]*?^ET\n/gm
const SPAN = /^\/Span<<\/ActualText (?:<feff([0-9a-f]*)>|\((.*)\)) >> BDC$/i
const FONT = /^\/(F\d+) (\S+) Tf$/
const SHOWN = /^(?:(\S+) (\S+) Td )?(?:<([0-9a-f]+)>|\((.*)\)) Tj$/i
const ESCAPED: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' }

interface Piece {
  font: PrintedFont
  x: number
  y: number
  code: number
}

/** What the browser draws for some letters that it cannot part. */
interface Cluster {
  text: string
  opening: string // of its marked content; empty where the font tells its text
  pieces: Piece[]
}

interface TextObject {
  size: string
  matrix: string
  clusters: Cluster[]
}

export const textOfHex = (hex: string) =>
  (hex.match(/.{4}/g) ?? []).map(unit => String.fromCharCode(Number.parseInt(unit, 16))).join('')

const hexOfLiteral = (literal: string) =>
  Buffer.from(
    literal.replace(/\\(\d{3}|.)/g, (_all, code: string) =>
      code.length > 1 ? String.fromCharCode(Number.parseInt(code, 8)) : (ESCAPED[code] ?? code),
    ),
    'latin1',
  ).toString('hex')

const endOf = ({ font, x, code }: Piece, size: number) => x + (font.widthOf(code) * size) / 1000

/** Nothing where the browser wrote it in a way that is not known here. */
function readTextObject(source: string, fonts: ReadonlyMap<string, PrintedFont>): TextObject | undefined {
  let [size, matrix, x, y, at] = ['', '', 0, 0, 0]
  let font: PrintedFont | undefined
  let span: Cluster | undefined
  const clusters: Cluster[] = []
  for (const line of source.split('\n').slice(1, -2)) {
    const command = line.slice(line.lastIndexOf(' ') + 1)
    if (command === 'Tj') {
      const [isShown, right, up, hex, literal] = SHOWN.exec(line) ?? []
      if (!isShown || !font) return undefined
      if (right) {
        x += Number(right)
        y += Number(up)
        at = x
      }
      const codes = hex ?? hexOfLiteral(literal!)
      for (let i = 0; i < codes.length; i += 2 * font.codeBytes) {
        const code = Number.parseInt(codes.slice(i, i + 2 * font.codeBytes), 16)
        const piece = { font, x: at, y, code }
        if (span) span.pieces.push(piece)
        else clusters.push({ text: font.textOf.get(code) ?? '', opening: '', pieces: [piece] })
        at = endOf(piece, Number(size))
      }
    } else if (command === 'EMC') span = undefined
    else if (command === 'BDC') {
      const [isSpan, hex, literal] = SPAN.exec(line) ?? []
      if (!isSpan) return undefined
      span = { text: literal ?? textOfHex(hex!), opening: `${line}\n`, pieces: [] }
      clusters.push(span)
    } else if (command === 'Tf') {
      const [, name, points] = FONT.exec(line) ?? []
      if (!name || (size && size !== points)) return undefined
      font = fonts.get(name)
      size = points!
    } else if (command === 'Tm' && !matrix) matrix = line
    else if (line !== '/ReversedChars BMC') return undefined
  }
  return matrix ? { size, matrix, clusters } : undefined
}

/** Pieces without any text belong to a letter beside them. */
const isArabic = ({ text }: Cluster) => !text || ARABIC.test(text)

/** What was worked out before: a language has some hundred different clusters, a page thousands. */
const LETTERS = new Map<string, readonly string[]>()

/** Letters with their marks, from the left; of a mark's own form, without what it stands on. */
function lettersOf({ text }: Cluster): readonly string[] {
  const known = LETTERS.get(text)
  if (known) return known
  const plain = text.replace(SHAPED, form => form.normalize('NFKC').replace(/^[ \u0640](?=\p{Mn})/u, ''))
  const letters = plain.match(/.[\p{Mn}\u200c\u200d]*/gsu) ?? []
  const fromLeft = letters.reverse().map(letter => [...letter].reverse().join(''))
  LETTERS.set(text, fromLeft)
  return fromLeft
}

/** Arabic clusters side by side are a word, all others stand alone. */
function wordsOf(clusters: readonly Cluster[]): Cluster[][] {
  const words: Cluster[][] = []
  for (const cluster of clusters) {
    const last = words.at(-1)
    if (last && isArabic(last[0]!) && isArabic(cluster)) last.push(cluster)
    else words.push([cluster])
  }
  return words
}

const rounded = (value: number) => Math.round(value * 100_000) / 100_000

/** Writes text from place to place, each told from the one before. */
class Pen {
  private x = 0
  private y = 0
  private font = ''
  text = ''

  constructor(private readonly object: TextObject) {}

  write(font: string, x: number, y: number, codes: readonly number[], codeBytes: number): void {
    if (font !== this.font) this.text += `/${font} ${this.object.size} Tf\n`
    if (!this.font) this.text += `${this.object.matrix}\n`
    this.font = font
    const [right, up] = [rounded(x - this.x), rounded(y - this.y)]
    this.x += right
    this.y += up
    const shown = codes.map(code => code.toString(16).padStart(2 * codeBytes, '0')).join('')
    this.text += `${right} ${up} Td <${shown}> Tj\n`
  }
}

function inkOf(object: TextObject): string {
  const pen = new Pen(object)
  for (const { font, x, y, code } of object.clusters.filter(isArabic).flatMap(({ pieces }) => pieces)) {
    font.ink.add(code)
    pen.write(font.name + INK, x, y, [code], font.codeBytes)
  }
  return `BT\n${NO_TEXT}${pen.text}EMC\nET\n`
}

/** A font with few codes keeps some for letters without marks. */
function codeOf(letter: string, { blanks, codeBytes }: PrintedFont): number {
  const isFull = codeBytes === 1 && blanks.size >= MARKED_LETTERS
  const own = isFull && !blanks.has(letter) ? letter.replace(/\p{Mn}+(?=.)/u, '') : letter
  const code = blanks.get(own) ?? blanks.size + 1
  blanks.set(own, code)
  return code
}

function textOf(object: TextObject): string {
  const pen = new Pen(object)
  const size = Number(object.size)
  for (const word of wordsOf(object.clusters)) {
    const [{ opening }] = word as [Cluster]
    const pieces = word.flatMap(cluster => cluster.pieces)
    if (!isArabic(word[0]!)) {
      pen.text += opening
      for (const { font, x, y, code } of pieces) pen.write(font.name, x, y, [code], font.codeBytes)
      pen.text += opening && 'EMC\n'
      continue
    }
    const letters = word.flatMap(lettersOf)
    if (!letters.length) continue
    const { font } = pieces[0]!
    const start = Math.min(...pieces.map(({ x }) => x))
    const end = Math.max(...pieces.map(piece => endOf(piece, size)))
    const room = Math.max(LEAST_ROOM, (end - start) / size / letters.join('').length)
    const codes = letters.map(letter => codeOf(letter, font))
    pen.text += `${rounded((room * 100_000) / BLANK_WIDTH)} Tz\n`
    pen.write(font.name + BLANK, start, 0, codes, font.codeBytes)
    pen.text += '100 Tz\n'
  }
  return `BT\n${pen.text}ET\n`
}

/** The content of a page, its words readable. */
export function withWords(content: string, fonts: ReadonlyMap<string, PrintedFont>): string {
  return content.replace(TEXT_OBJECTS, source => {
    const objects = (source.match(TEXT_OBJECT) ?? []).map(own => {
      const object = readTextObject(own, fonts)
      return { own, object: object?.clusters.some(({ text }) => ARABIC.test(text)) && object }
    })
    const ink = objects.map(({ object }) => (object ? inkOf(object) : ''))
    return [...ink, ...objects.map(({ own, object }) => (object ? textOf(object) : own))].join('')
  })
}
