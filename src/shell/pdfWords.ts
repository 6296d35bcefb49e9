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
  /** The code of a glyph without an outline, where the font has one. */
  empty?: number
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

/** Above the line: on a whole point, programs that print the page anew take blanks for nothing at all. */
const RAISED = 0.02

const MARKED_LETTERS = 150

/** To the right of any page. */
const OFF_PAGE = 20_000

const ARABIC = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
/** Of an empty text, the browser's own viewer thinks that the font knows better, and finds spaces between words twice. */
const NO_TEXT = '/Span<</ActualText <feff0000> >> BDC\n'
/** Ligatures and presentation forms, but for signs that are typed as one. */
const SHAPED = /[\ufb1d-\ufdf9\ufe70-\ufefc]/g
const [BEGIN, END] = ['BT\n', '\nET\n']
const SPAN = /^\/Span<<\/ActualText (?:<feff([0-9a-f]*)>|\((.*)\)) >> BDC$/i
const FONT = /^\/(F\d+) (\S+) Tf$/
const [MOVED, HEX_END, LITERAL_END] = [' Td ', '> Tj', ') Tj']
const ESCAPED: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' }

interface Piece {
  font: PrintedFont
  x: number
  y: number
  code: number
  /** How the browser wrote it, where it did so with a move from the start of the piece before. */
  line: string
}

/** Some letters that the browser draws together. */
interface Letters {
  text: string
  /** Pieces without any text belong to a letter beside them. */
  isArabic: boolean
  /** With their marks, from the left; of a mark's own form, without what it stands on. */
  fromLeft: readonly string[]
}

/** What the browser draws for some letters that it cannot part. */
interface Cluster {
  letters: Letters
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

/** For what a language has some hundred of, and a page thousands. */
function remembered<Answer>(ask: (text: string) => Answer): (text: string) => Answer {
  const known = new Map<string, Answer>()
  return text => {
    let answer = known.get(text)
    if (answer === undefined) known.set(text, (answer = ask(text)))
    return answer
  }
}

const lettersOf = remembered((text): Letters => {
  const plain = text.replace(SHAPED, form => form.normalize('NFKC').replace(/^[ \u0640](?=\p{Mn})/u, ''))
  const letters = plain.match(/.[\p{Mn}\u200c\u200d]*/gsu) ?? []
  const fromLeft = letters.reverse().map(letter => [...letter].reverse().join(''))
  return { text, isArabic: !text || ARABIC.test(text), fromLeft }
})

/** Null for other marked content. */
const spannedBy = remembered((line): Letters | null => {
  const [isSpan, hex, literal] = SPAN.exec(line) ?? []
  return isSpan ? lettersOf(literal ?? textOfHex(hex!)) : null
})

/** Nothing where the browser wrote it in a way that is not known here. */
function readTextObject(source: string, fonts: ReadonlyMap<string, PrintedFont>): TextObject | undefined {
  let [size, matrix, x, y, at] = ['', '', 0, 0, 0]
  let font: PrintedFont | undefined
  let span: Cluster | undefined
  const clusters: Cluster[] = []
  /** A page has thousands of these lines: "5 -2 Td <0008> Tj", or without the move. */
  const show = (line: string): boolean => {
    if (!font) return false
    const move = line.indexOf(MOVED)
    if (move > 0) {
      const space = line.indexOf(' ')
      x += Number(line.slice(0, space))
      y += Number(line.slice(space + 1, move))
      at = x
    }
    const start = move > 0 ? move + MOVED.length : 0
    const isHex = line[start] === '<' && line.endsWith(HEX_END)
    if (!isHex && !(line[start] === '(' && line.endsWith(LITERAL_END))) return false
    const shown = line.slice(start + 1, -HEX_END.length)
    const codes = isHex ? shown : hexOfLiteral(shown)
    const digits = 2 * font.codeBytes
    for (let i = 0; i < codes.length; i += digits) {
      const code = Number.parseInt(codes.length > digits ? codes.slice(i, i + digits) : codes, 16)
      const piece = { font, x: at, y, code, line: move > 0 && codes.length === digits ? line : '' }
      if (span) span.pieces.push(piece)
      else clusters.push({ letters: lettersOf(font.textOf.get(code) ?? ''), opening: '', pieces: [piece] })
      at = endOf(piece, Number(size))
    }
    return Number.isFinite(at + y)
  }
  for (const line of source.slice(BEGIN.length, -END.length).split('\n')) {
    if (line.endsWith(' Tj')) {
      if (!show(line)) return undefined
    } else if (line === 'EMC') span = undefined
    else if (line.endsWith(' BDC')) {
      const letters = spannedBy(line)
      if (!letters) return undefined
      span = { letters, opening: line, pieces: [] }
      clusters.push(span)
    } else if (line.endsWith(' Tf')) {
      const [, name, points] = FONT.exec(line) ?? []
      if (!name || (size && size !== points)) return undefined
      font = fonts.get(name)
      size = points!
    } else if (line.endsWith(' Tm') && !matrix) matrix = line
    else if (line !== '/ReversedChars BMC') return undefined
  }
  return matrix ? { size, matrix, clusters } : undefined
}

/** Arabic clusters side by side are a word, all others stand alone. */
function wordsOf(clusters: readonly Cluster[]): Cluster[][] {
  const words: Cluster[][] = []
  let isWord = false
  for (const cluster of clusters) {
    const isGoingOn: boolean = isWord && cluster.letters.isArabic
    if (isGoingOn) words.at(-1)!.push(cluster)
    else words.push([cluster])
    isWord = cluster.letters.isArabic
  }
  return words
}

const rounded = (value: number) => Math.round(value * 100_000) / 100_000

const BYTES = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))
const hexOfCode = (code: number, { codeBytes }: PrintedFont) =>
  codeBytes === 1 ? BYTES[code]! : BYTES[code >> 8]! + BYTES[code & 255]!

/** Writes text from place to place, each told from the one before. */
class Pen {
  private x = 0
  private y = 0
  private font: PrintedFont | undefined
  private kind = ''
  text = ''

  constructor(private readonly object: TextObject) {}

  /** `kind` is that of the font beside the one that is named. */
  write(font: PrintedFont, kind: string, x: number, y: number, shown: string): void {
    if (font !== this.font || kind !== this.kind) this.text += `/${font.name}${kind} ${this.object.size} Tf\n`
    if (!this.font) this.text += `${this.object.matrix}\n`
    this.font = font
    this.kind = kind
    const [right, up] = [rounded(x - this.x), rounded(y - this.y)]
    this.x += right
    this.y += up
    this.text += `${right} ${up} Td <${shown}> Tj\n`
  }

  /** What stands beside the last one as it did for the browser. */
  copy({ x, y, line }: Piece): void {
    this.x = x
    this.y = y
    this.text += `${line}\n`
  }
}

function inkOf(object: TextObject): string {
  const pen = new Pen(object)
  let last: PrintedFont | undefined // while each piece follows the one before
  for (const { letters, pieces } of object.clusters)
    for (const piece of pieces) {
      const { font, x, y, code, line } = piece
      if (letters.isArabic) {
        font.ink.add(code)
        if (font === last && line) pen.copy(piece)
        else pen.write(font, INK, x, y, hexOfCode(code, font))
      }
      last = letters.isArabic && line ? font : undefined
    }
  return `BT\n${NO_TEXT}${pen.text}EMC\nET\n`
}

/** A font with few codes keeps some for letters without marks. */
function codeOf(letter: string, { blanks, codeBytes }: PrintedFont): number {
  const isFull = codeBytes === 1 && blanks.size >= MARKED_LETTERS
  const own = isFull && !blanks.has(letter) ? letter.replace(/\p{Mn}+(?=.)/u, '') : letter
  const known = blanks.get(own)
  if (!known) blanks.set(own, blanks.size + 1)
  return known ?? blanks.size
}

/** Over the ink of a word. */
function writeBlanks(pen: Pen, word: readonly Cluster[], size: number): void {
  let font: PrintedFont | undefined
  let [start, end] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const { pieces } of word)
    for (const piece of pieces) {
      font ??= piece.font
      start = Math.min(start, piece.x)
      end = Math.max(end, endOf(piece, size))
    }
  if (!font) return
  let [shown, length] = ['', 0]
  for (const { letters } of word)
    for (const letter of letters.fromLeft) {
      shown += hexOfCode(codeOf(letter, font), font)
      length += letter.length
    }
  if (!length) return
  const room = Math.max(LEAST_ROOM, (end - start) / size / length)
  pen.text += `${rounded((room * 100_000) / BLANK_WIDTH)} Tz\n`
  pen.write(font, BLANK, start, RAISED, shown)
  pen.text += '100 Tz\n'
}

function textOf(object: TextObject): string {
  const pen = new Pen(object)
  const size = Number(object.size)
  // LibreOffice turns a line with Arabic round, and the numbers and Latin words in it. Unseen text far away keeps these
  // apart from the Arabic beside them; other readers pass over it.
  const font = object.clusters.find(({ pieces }) => pieces[0]?.font.empty)?.pieces[0]?.font
  const part = () => {
    if (!font?.empty) return
    font.ink.add(font.empty)
    pen.write(font, INK, OFF_PAGE, 0, hexOfCode(font.empty, font))
  }
  part()
  for (const word of wordsOf(object.clusters)) {
    const [{ opening, letters, pieces }] = word as [Cluster]
    if (letters.isArabic) {
      writeBlanks(pen, word, size)
      continue
    }
    if (opening) pen.text += `${opening}\n`
    for (const { font, x, y, code } of pieces) pen.write(font, '', x, y, hexOfCode(code, font))
    if (opening) pen.text += 'EMC\n'
  }
  part()
  return `BT\n${pen.text}ET\n`
}

/** Texts side by side: first all their ink. */
function withWordsIn(sources: readonly string[], fonts: ReadonlyMap<string, PrintedFont>): string {
  const objects = sources.map(own => {
    const object = readTextObject(own, fonts)
    const hasWords = object?.clusters.some(({ letters }) => letters.text && letters.isArabic)
    return { own, object: hasWords && object }
  })
  const ink = objects.map(({ object }) => (object ? inkOf(object) : ''))
  return [...ink, ...objects.map(({ own, object }) => (object ? textOf(object) : own))].join('')
}

/** The content of a page, its words readable. */
export function withWords(content: string, fonts: ReadonlyMap<string, PrintedFont>): string {
  const parts: string[] = []
  let done = 0
  for (;;) {
    const start = content.startsWith(BEGIN, done) ? done : content.indexOf(`\n${BEGIN}`, done) + 1
    const sources: string[] = []
    let at = Math.max(start, done)
    while (content.startsWith(BEGIN, at)) {
      const end = content.indexOf(END, at)
      if (end < 0) break
      sources.push(content.slice(at, end + END.length))
      at = end + END.length
    }
    if (!sources.length) return parts.join('') + content.slice(done)
    parts.push(content.slice(done, start), withWordsIn(sources, fonts))
    done = at
  }
}
