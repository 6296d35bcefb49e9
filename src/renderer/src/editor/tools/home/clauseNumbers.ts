// The style of clauses' numbers: as in a list, all lines on a level have the same. Digits are those of all levels, since the numbers
// may repeat these, as 1.1 does.

import type { Attrs } from '@tiptap/pm/model'
import { paragraphsBeside } from '../../../lib/selectedParagraphs'
import type { EditorContext } from '../../actions'
import { edit } from '../../actions/edit'
import { listOfLine, numberParts } from '../../schema/lineNumbers'
import { formOfLevel, NUMBERS } from '../../schema/numberForm'
import { isClause } from '../../styles'

const DIGITS = ['decimal', 'hindiNumbers']
const formatOf = ({ numbered }: { numbered?: unknown }) => {
  const { level, formats } = numberParts(numbered)
  return formats[level]
}

/** What `numbered` says once these levels have the style; all have one that tells how they differ. */
function restyled(numbered: string, style: string, levels: ReadonlySet<number> | null): string {
  const { level, formats, text } = numberParts(numbered)
  const { format, before, after } = formOfLevel(style, 0)
  const isStyled = (at: number) => !levels || levels.has(at)
  const formatAt = (at: number) => (levels ? format : NUMBERS[style][at % NUMBERS[style].length])
  const path = Array.from({ length: level + 1 }, (_, i) => `%${i + 1}`).join('.')
  const label = style === 'multilevel' ? path + (level ? '' : '.') : `${before}%${level + 1}${after}`
  const [room] = /\s*$/.exec(text)!
  const changed = formats.map((one, at) => (isStyled(at) ? formatAt(at) : one))
  return [level, changed, isStyled(level) ? label + room : text].join('|')
}

/** Where digits take the place of others, numbers as 1.1 go on repeating those above. */
function withDigits(numbered: string, style: string, levels: ReadonlySet<number>): string {
  const { level, formats, text } = numberParts(numbered)
  const { format } = formOfLevel(style, 0)
  const changed = [level, formats.map(one => (DIGITS.includes(one) ? format : one)), text].join('|')
  return /%\d.*%\d/.test(text) ? changed : restyled(changed, style, levels)
}

/** False where other lines than clauses of one list are selected. */
export function styleClauses({ editor, actions }: EditorContext, style: string, allLevels = false): boolean {
  const lines = paragraphsBeside(editor.state.selection).map(({ node }) => node)
  const list = lines.length ? listOfLine(lines[0].attrs) : ''
  if (!lines.length || !lines.every(line => isClause(line) && listOfLine(line.attrs) === list)) return false
  const levels = allLevels ? null : new Set(lines.map(({ attrs }) => numberParts(attrs.numbered).level))
  const { format } = formOfLevel(style, 0)
  const areDigits =
    levels && [format, ...lines.map(({ attrs }) => formatOf(attrs))].every(one => DIGITS.includes(one))
  const change = (numbered: string) =>
    areDigits ? withDigits(numbered, style, levels) : restyled(numbered, style, levels)
  const { tr } = editor.state
  const places = new Map<number, string>()
  tr.doc.descendants(({ attrs, isTextblock }, pos) => {
    if (attrs.numbered && listOfLine(attrs) === list) places.set(pos, attrs.numbered)
    return !isTextblock
  })
  if ([...places.values()].every(numbered => change(numbered) === numbered)) return true
  const { numberLevels = [], headingNumbers } = actions.layout
  // In a Word file they leave its list for one of their own: so it has a name of its own, too.
  const taken = new Set(numberLevels.map(listOfLine))
  let numberList = list
  for (let i = 1; taken.has(numberList) || !numberList; i++) numberList = `${list || 'list'}_${i}`
  return edit(editor, () => {
    for (const [pos, numbered] of places) {
      tr.setNodeAttribute(pos, 'numbered', change(numbered))
      tr.setNodeAttribute(pos, 'numberList', numberList)
    }
    editor.view.dispatch(tr)
    const isOwn = (level: Attrs) => listOfLine(level) === list
    const moved = <Level extends { numbered: string }>(level: Level) => ({
      ...level,
      numberList,
      numbered: change(level.numbered),
    })
    // New text under a heading begins with the first of them.
    actions.setLayout({
      numberLevels: [...numberLevels.filter(isOwn).map(moved), ...numberLevels],
      ...(headingNumbers && { headingNumbers: headingNumbers.map(one => (isOwn(one) ? moved(one) : one)) }),
    })
  })
}
