// Blocks of the file: lines of the document that came from the same elements of it.
import { elementXml } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { allNamed } from '../read/elements'
import type { Sources, Unit } from '../read/sources'
import type { Scope } from '../write/context'
import type { Comparison, Line } from './compare'
import type { DeeperLevels } from './levels'
import type { LineLooks } from './lineLooks'
import type { LineRooms } from './lineRooms'
import type { OwnBlocks } from './newBlocks'

export interface Block {
  unit: Unit
  lines: Line[]
}

/** All that is known of the change. */
export interface BlockChange {
  sources: Sources
  comparison: Comparison
  looks: LineLooks
  own: OwnBlocks
  scope: Scope
  levels: DeeperLevels
  /** Or the same ones on other pages. */
  hasOtherHeadings: boolean
  rooms: LineRooms
  /** Keys of lists that are written as a whole. */
  newLists: ReadonlySet<string>
  /** Word's numbers of comments whose marks go in any case. */
  goneComments: ReadonlySet<string>
}

/** Stands for a deleted box in the lines of a block that stays. */
export const GONE = 'gone'

const NO_UNIT: Unit = {
  elements: [],
  base: { font: '', size: 0, bold: false, italic: false, caps: false, underline: false },
}

export function blocksOf(lines: readonly Line[], { units }: Sources): Block[] {
  const blocks: Block[] = []
  for (const line of lines) {
    // A list that begins on a deeper level has items around it that the file does not.
    const unit = units.get(line.node) ?? NO_UNIT
    if (blocks.at(-1)?.unit === unit) blocks.at(-1)!.lines.push(line)
    else blocks.push({ unit, lines: [line] })
  }
  return blocks
}

export const isParagraph = ({ unit: { elements }, lines }: Block) =>
  lines.length === 1 && elements.length === 1 && elements[0].local === 'p'

export const isBox = ({ node }: Line) => node.type === 'textBox'

/** A paragraph with the boxes that stand in it. */
export const hasBoxes = ({ lines }: Block) =>
  lines.some(isBox) && lines.every(line => isBox(line) || line.node.type === 'paragraph')

/** The settings of the section that ends with the block. */
export const sectionOf = ({ unit: { elements } }: Block) =>
  elements.flatMap(one => allNamed(one, 'sectPr').map(elementXml)).join('')

/** Those before a place and those after it in turn. */
export const nearest = (blocks: readonly Block[], at: number): Block[] =>
  blocks
    .map((block, i) => ({ block, distance: i < at ? at - 1 - i : i - at + 0.5 }))
    .sort((a, b) => a.distance - b.distance)
    .map(({ block }) => block)

/** Lines that differ in it are never the same one changed. */
export const formOf = ({ type, attrs }: NodeJson, around: string) =>
  `${around}>${type}${type === 'heading' ? attrs?.level : ''}`
