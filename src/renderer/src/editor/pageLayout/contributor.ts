// What may take part in the pages: a list of contributors, so that pages know none of them by name.
import type { Editor } from '@tiptap/core'
import type { Decoration, EditorView } from '@tiptap/pm/view'
import type { PageNumber } from '../positions'
import type { TopBlock } from './draw/topBlocks'
import type { DocLayout, PageBox } from './model'
import type { PageFlow } from './model/pageFlow'

/** One laying out of the document into pages. */
export interface Pass {
  view: EditorView
  editor: Editor
  layout: DocLayout // with its gutter applied
  box: PageBox
  flow: PageFlow
  numbered: (page: number) => PageNumber
  /** Left and right. */
  marginsOf: (page: number) => [number, number]
  pageAt: (pos: number) => number
  blockAt: (pos: number) => TopBlock
}

/** Elements for one page. The same key means the same look: then what stands on the page stays. */
export interface PagePart {
  key: string
  draw: () => Element[]
}

/** `share` is the height left free above a page's text by its vertical alignment. */
type ForPage = (page: number, share: number) => PagePart | null

export interface PageContributor {
  name: string
  /** Before anything is measured: for what changes the text's own lines. */
  before?: (view: EditorView, layout: DocLayout) => void
  /** Layers in the top band, whose corner is the page's own. */
  onPage?: (pass: Pass) => ForPage | null
  /** Stands right above the page's text. */
  aboveText?: (pass: Pass) => ForPage | null
  /** Looks of the document's own nodes; each has a key in its spec. */
  decorations?: (pass: Pass) => Decoration[]
  /** In the frame after every pass, when everything stands where it belongs. */
  afterwards?: (pass: Pass) => void
}
