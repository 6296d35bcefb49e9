// Whether contents and references of the file still name the right pages. Word breaks its pages a little otherwise than this
// program: the file's own numbers hold until so much was changed that headings have come to stand elsewhere.
import { cleanCarriedPages, isUntouched } from '../../../pageLayout/model/carried'
import { marksOf } from '../../../schema/inlineFormat'
import type { DocumentJson, NodeJson } from '../../../schema/json'
import { textOf } from '../../cssTerms'
import type { SaveInput } from '../../records'

const LETTERS = 80 // in a line
const USUAL_SIZE = 11 // pt
const LINE = 20 // px
/** A new paragraph, and no sentence that was put otherwise. */
const SHIFT = 5 // lines

/** About how much of a page a block takes; `width` is its part of the text's. */
function linesOf(node: NodeJson, width = 1): number {
  const { type, attrs = {}, content = [] } = node
  if (node.text !== undefined) {
    const size = marksOf(node).find(mark => mark.type === 'textStyle')?.attrs?.fontSize
    return (node.text.length / LETTERS / width) * ((Number.parseFloat(size) || USUAL_SIZE) / USUAL_SIZE) ** 2
  }
  if (type === 'image') return (Number(attrs.height) || 0) / LINE
  if (type === 'textBox') return 0
  if (type === 'tableRow') return Math.max(0, ...content.map(cell => linesOf(cell, width / content.length)))
  const lines = content.reduce((sum, child) => sum + linesOf(child, width), 0)
  return type === 'paragraph' || type === 'heading'
    ? Math.max(1, lines) * (Number(attrs.lineHeight) || 1)
    : lines
}

interface Heading {
  said: string
  above: number
}

/** In their order, with the lines above each; the last one is the end of the text. */
function headingsIn({ content }: DocumentJson): Heading[] {
  const headings: Heading[] = []
  let above = 0
  const gather = (node: NodeJson): void => {
    const { type, attrs } = node
    if (type === 'heading')
      headings.push({ said: `${attrs?.level ?? 1}${attrs?.dir ?? 'auto'}${textOf(node)}`, above })
    else node.content?.forEach(gather)
  }
  for (const node of content) {
    gather(node)
    const endsPage =
      node.type === 'pageBreak' || (node.type === 'sectionBreak' && node.attrs?.kind !== 'continuous')
    above += endsPage ? SHIFT : linesOf(node)
  }
  return [...headings, { said: '', above }]
}

/** `isRestyled`: the text looks otherwise than in the file. */
export function hasOtherHeadings(
  opened: DocumentJson,
  { doc, layout, carried }: SaveInput,
  isRestyled: boolean,
): boolean {
  const pages = cleanCarriedPages(carried)
  if (isRestyled || (pages && !['pgSz', 'pgMar'].every(name => isUntouched(pages, layout, name)))) return true
  const [was, now] = [opened, doc].map(headingsIn)
  return (
    was.length !== now.length ||
    was.some(({ said, above }, i) => said !== now[i].said || Math.abs(above - now[i].above) >= SHIFT)
  )
}
