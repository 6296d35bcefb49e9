// The words that were changed in a header or footer of an opened file stand in the place of the former ones.
import type { XmlElement } from '../../../../office'
import { type ChangedWords, withChangedWords } from '../../../pageLayout/model/bandWords'
import { allNamed } from '../read/elements'

/** In their order, but for those of the lines in a text box, which are lines of their own. */
const piecesOf = (line: XmlElement): XmlElement[] =>
  line.children.flatMap(one => {
    if (typeof one === 'string' || one.local === 'p' || one.local === 'pPr') return []
    return ['t', 'tab', 'ptab', 'br', 'fldChar', 'drawing'].includes(one.local) ? [one] : piecesOf(one)
  })

const textOf = ({ local, children }: XmlElement) => (local === 't' ? children.join('') : '\t')

export const linesOfBand = (root: XmlElement): string[] =>
  allNamed(root, 'p').map(line => piecesOf(line).map(textOf).join(''))

/** The elements with other words in them, by those whose place they take. */
export function changedTexts(
  root: XmlElement,
  changes: readonly ChangedWords[],
): ReadonlyMap<XmlElement, XmlElement> {
  const changed = new Map<XmlElement, XmlElement>()
  for (const line of allNamed(root, 'p')) {
    const pieces = piecesOf(line)
    const was = pieces.map(textOf)
    withChangedWords(was, changes).forEach((text, i) => {
      const piece = pieces[i]
      const attributes = { ...piece.attributes, 'xml:space': 'preserve' }
      if (text !== was[i]) changed.set(piece, { ...piece, attributes, children: [text] })
    })
  }
  return changed
}
