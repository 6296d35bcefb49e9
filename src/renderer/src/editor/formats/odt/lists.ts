// List styles of an OpenDocument text: the marks of every level, for a list and those in it.
import { BULLETS } from '../docx/names'
import { formOfLevel, isWide, LIST_STEP, MARK_ROOM, styleParts } from '../numbers'

const NUMBER_FORMATS: Record<string, string> = {
  decimal: '1',
  lowerLetter: 'a',
  upperLetter: 'A',
  lowerRoman: 'i',
  upperRoman: 'I',
  hindiNumbers: '١, ٢, ٣, ...',
}
/** The box of a task, and a number of another kind, stand in the text. */
const NO_NUMBER = 'style:num-format=""'
/** Without one a mark looks like the words of its item. */
export const MARK_STYLE = 'ListMark'
const DEEPEST = 10

/** Other numbers stand in the text. */
export const hasNumbers = (style: unknown, level: number) =>
  Object.hasOwn(NUMBER_FORMATS, formOfLevel(style, level).format)

export class OdtLists {
  private readonly names = new Map<string, string>()

  constructor(private readonly prefix: string) {}

  /** `outer` lists lie around the one that has the style; its own levels begin there. */
  name(
    kind: 'bulletList' | 'orderedList' | 'taskList',
    style: unknown,
    outer: number,
    isPlain = true,
    isUnderNumbers = false,
  ): string {
    const xml = levels(kind, style, outer, Number(isUnderNumbers))
    const key = isPlain ? xml.replaceAll(' text:level=', ` text:style-name="${MARK_STYLE}"$&`) : xml
    let name = this.names.get(key)
    if (!name) {
      name = `${this.prefix}Numbers${this.names.size + 1}`
      this.names.set(key, name)
    }
    return name
  }

  toXml(): string {
    return [...this.names]
      .map(([xml, name]) => `<text:list-style style:name="${name}">${xml}</text:list-style>`)
      .join('')
  }
}

function levels(kind: string, style: unknown, outer: number, above: number): string {
  const xmlOf = (level: number) => levelXml(kind, style, level, Math.max(0, level - outer), above)
  return Array.from({ length: DEEPEST }, (_, i) => xmlOf(i)).join('')
}

/** `own` counts from the list with the style. Numbers that repeat others also show so many of those `above` it. */
function levelXml(kind: string, style: unknown, level: number, own: number, above: number): string {
  const [element, mark] =
    kind === 'bulletList'
      ? ['bullet', bulletMark(style, own)]
      : ['number', kind === 'taskList' ? NO_NUMBER : numberMark(style, own, Math.min(level, own + above))]
  const follows = kind === 'orderedList' && isWide(style, Math.min(level, own + above)) ? 'space' : 'listtab'
  return [
    `<text:list-level-style-${element} text:level="${level + 1}" ${mark}>`,
    '<style:list-level-properties text:list-level-position-and-space-mode="label-alignment">',
    `<style:list-level-label-alignment text:label-followed-by="${follows}" fo:text-indent="-${MARK_ROOM * 0.75}pt"`,
    ` fo:margin-left="${LIST_STEP * 0.75 * (level + 1)}pt"/></style:list-level-properties></text:list-level-style-${element}>`,
  ].join('')
}

function numberMark(style: unknown, own: number, repeated: number): string {
  const { format, before, after } = formOfLevel(style, own)
  const known = NUMBER_FORMATS[format]
  if (!known) return NO_NUMBER
  const isRepeating = styleParts(style).name === 'multilevel' && repeated > 0
  const shown = isRepeating ? ` text:display-levels="${repeated + 1}"` : ''
  return `style:num-format="${known}" style:num-prefix="${before}" style:num-suffix="${after}"${shown}`
}

function bulletMark(style: unknown, own: number): string {
  const marks = BULLETS[Object.hasOwn(BULLETS, String(style)) ? String(style) : 'disc']
  return `text:bullet-char="${marks[own % marks.length]}"`
}

/** Stands on both sides of a table's number, where it parts a list. */
export const BETWEEN = '\u0001'
const LIST_TAG = /(<\/?text:list(?:-item|-header)?(?: [^>]*)?>|\u0001\d+\u0001)/

/** An item of this format holds no table: the lists end before it and go on behind, where their numbers stay. */
export function partedList(xml: string, tables: readonly string[], id: string): string {
  const open: { name: string; tag: string }[] = []
  const parts = xml.split(LIST_TAG).map((part, i) => {
    if (i % 2 === 0) return part
    if (part.startsWith(BETWEEN)) {
      const ends = open.map(({ name }) => `</${name}>`).reverse()
      for (const one of open) {
        if (one.name !== 'text:list')
          Object.assign(one, { name: 'text:list-header', tag: '<text:list-header>' })
      }
      return [...ends, tables[Number(part.slice(1, -1))], ...open.map(({ tag }) => tag)].join('')
    }
    if (part.startsWith('</')) return `</${open.pop()!.name}>`
    const name = part.match(/[\w:-]+/)![0]
    const isOuter = !open.length
    open.push({ name, tag: isOuter ? part.replace('>', ` text:continue-list="${id}">`) : part })
    return isOuter ? part.replace('>', ` xml:id="${id}">`) : part
  })
  const EMPTY = /<text:list-header><\/text:list-header>|<text:list(?: [^>]*)?><\/text:list>/g
  let text = parts.join('')
  for (let before = ''; before !== text; ) [before, text] = [text, text.replace(EMPTY, '')]
  return text
}
