// Delimited text: rows of fields, as they stand in CSV files and on the clipboard.

/** `sep` is one character. Fields in double quotes may hold separators and line breaks. */
export function parseDelimited(text: string, sep: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let field = ''
  let at = 0
  // Runs of ordinary characters are taken in one piece: files of many megabytes come through here.
  const stops = new RegExp(`[\\n\\r"${sep.replace(/[\\\]^-]/g, '\\$&')}]`, 'g')
  while (at < text.length) {
    stops.lastIndex = at
    const stop = stops.exec(text)
    const end = stop?.index ?? text.length
    field += text.slice(at, end)
    at = end
    if (!stop) break
    const char = text[at++]
    if (char === sep) {
      row.push(field)
      field = ''
    } else if (char !== '"') {
      if (char === '\r' && text[at] === '\n') at++
      row.push(field)
      rows.push(row)
      row = []
      field = ''
    } else if (field) {
      field += char
    } else {
      const [part, end] = quotedPart(text, at)
      // Quotes around less than the whole field belong to it, as in a pasted line whose own separator is another one.
      field = endsField(text, end, sep) ? part : text.slice(at - 1, end)
      at = end
    }
  }
  row.push(field)
  rows.push(row)
  return rows
}

/** Whether nothing but blanks stands between this place and the end of the field. */
function endsField(text: string, from: number, sep: string): boolean {
  let at = from
  while (text[at] === ' ' && sep !== ' ') at++
  return at >= text.length || text[at] === sep || text[at] === '\n' || text[at] === '\r'
}

/** The text up to the closing quote, and the place after it. */
function quotedPart(text: string, from: number): [string, number] {
  let part = ''
  let at = from
  for (;;) {
    const quote = text.indexOf('"', at)
    if (quote < 0) return [part + text.slice(at), text.length]
    part += text.slice(at, quote)
    if (text[quote + 1] !== '"') return [part, quote + 1]
    part += '"'
    at = quote + 2
  }
}

/** Characters at the start that tell the separator: a file may hold many megabytes. */
const SAMPLE = 100_000

/**
 * What leaves the fewest lines whole: a title above a table may hold another separator. Where none parts most of the
 * lines, the first one tells. Of separators that make equally many fields, the earlier wins.
 */
function separatorOf(text: string, separators: readonly string[]): string {
  const sample = text.slice(0, SAMPLE)
  const marks = separators.map(separator => {
    const rows = parseDelimited(sample, separator)
    const lines = rows.filter(row => row.length > 1 || row[0])
    const whole = lines.filter(row => row.length === 1).length
    if (2 * whole >= lines.length) return { separator, whole: Infinity, fields: rows[0].length }
    return { separator, whole, fields: lines.reduce((sum, row) => sum + row.length, 0) / lines.length }
  })
  const isBetter = (a: (typeof marks)[0], b: (typeof marks)[0]) =>
    a.whole === b.whole ? a.fields > b.fields : a.whole < b.whole
  return marks.reduce((best, other) => (isBetter(other, best) ? other : best)).separator
}

const SEPARATOR_LINE = /^sep=([,;\t|])\r?\n/i

interface PartedText {
  text: string
  separator: string
  /** Whether a first line such as "sep=;", which is no part of the text, said so. */
  isNamed: boolean
}

export function parted(text: string, separators: readonly string[]): PartedText {
  const [line, named] = SEPARATOR_LINE.exec(text) ?? []
  if (line) return { text: text.slice(line.length), separator: named, isNamed: true }
  return { text, separator: separatorOf(text, separators), isNamed: false }
}
