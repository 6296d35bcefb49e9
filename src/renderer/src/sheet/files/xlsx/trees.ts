// Trees of elements from a scanner, for the small things that stand beside the cells.

import type { XmlElement } from '../../../office'
import { CLOSE, OPEN, type XmlScanner } from '../../../office/xmlScanner'
import { FileError } from '../records'

const DEEPEST = 1000

/** More than any program writes beside the cells; trees of more would fill the memory. */
const MOST_ELEMENTS = 1_500_000

/** The element that was just opened, with all that it holds. */
export function readTree(scanner: XmlScanner): XmlElement {
  const root = elementAt(scanner)
  const open = [root]
  let count = 0
  while (open.length) {
    const token = scanner.next()
    const { children } = open.at(-1)!
    if (token === CLOSE) open.pop()
    else if (token === OPEN) {
      if (open.length > DEEPEST) throw new Error('elements nested too deeply')
      if (++count > MOST_ELEMENTS) throw new FileError('too_large')
      const element = elementAt(scanner)
      children.push(element)
      open.push(element)
    } else if (typeof children.at(-1) === 'string') children[children.length - 1] += scanner.text
    else children.push(scanner.text)
  }
  return root
}

const elementAt = (scanner: XmlScanner): XmlElement => ({
  name: scanner.name,
  local: scanner.name,
  attributes: scanner.attributes(),
  children: [],
})
