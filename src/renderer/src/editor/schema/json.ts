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
}

export interface DocumentJson extends NodeJson {
  type: 'doc'
  content: NodeJson[]
}

export const emptyDocument = (): DocumentJson => ({ type: 'doc', content: [{ type: 'paragraph' }] })
