// The document as plain JSON: what previews, file formats and tests read and write without an editor.

export interface MarkJson {
  type: string
  attrs?: Record<string, any>
}

export interface NodeJson {
  type: string
  attrs?: Record<string, any>
  content?: NodeJson[]
  marks?: MarkJson[]
  text?: string
  seen?: SeenNode
}

/** What the page alone knows of a table, a picture or another block, on its way into a file. It is never stored. All in px. */
export interface SeenNode {
  /** How wide the columns are of a table that is as wide as its contents. */
  fitted?: readonly number[]
  /** And of one that stands narrower in a column of its page than it is. */
  narrowed?: readonly number[]
  /** How high a row stands for its upright words: other programs make no room for them. */
  height?: number
  /** Where a picture is seen, if not where it says. */
  spot?: SeenSpot
  /** Of a list or quotation that goes on on the next page. */
  isCut?: boolean
  /** Of a block that others have moved elsewhere at the same time: of its copies this one goes when all changes are accepted. */
  isRival?: boolean
}

export interface SeenSpot {
  /** Of a picture at a place of its page, which notes may lift. */
  posY?: number
  /** Of one beside the text that others keep from its side: how far from the edge of its column. */
  aside?: number
  /** Of one that found no room beside others: how far under the top of its paragraph. */
  below?: number
  /** Of one at a place of its page: a table stands under it that others leave where it covers it. */
  isOverTable?: true
}

export interface DocumentJson extends NodeJson {
  type: 'doc'
  content: NodeJson[]
}

export const emptyDocument = (): DocumentJson => ({ type: 'doc', content: [{ type: 'paragraph' }] })
