// What may stand otherwise once the pages are known: then they are laid out again.
import type { Node as PmNode } from '@tiptap/pm/model'
import { cleanNotes, collectNotes } from '../references'
import type { Pass } from './contributor'
import type { BlockMeasures } from './measure/blocks'
import { ofKind } from './model/pageFlow'

export class Unsettled {
  private labels = ''
  private columns = new Map<PmNode, number>() // width of each block that stands in a column

  constructor(private readonly blocks: BlockMeasures) {}

  isUnsettled(pass: Pass): boolean {
    const hasNewWidths = this.hasNewWidths(pass)
    return this.hasNewLabels(pass) || hasNewWidths
  }

  /** Footnotes that count anew on every page: a longer number may take another line. */
  private hasNewLabels({ view, layout, pageAt }: Pass): boolean {
    const settings = cleanNotes(layout.notes)
    if (settings.footRestart !== 'page') return false
    const labels = collectNotes(view.state.doc, settings, pageAt)
      .map(({ label }) => label)
      .join()
    const isNew = labels !== this.labels
    this.labels = labels
    return isNew
  }

  /** Blocks that came into a column of another width have another height there. */
  private hasNewWidths({ view, flow }: Pass): boolean {
    const { doc } = view.state
    // By block, not by position: a letter typed above a long index moves all of its rows and changes none.
    const byPos = new Map(ofKind(flow, 'place').map(({ pos, maxWidth }) => [pos, maxWidth]))
    const widths = new Map<PmNode, number>()
    let changed = false
    if (!byPos.size && !this.columns.size) return false
    doc.forEach((block, pos) => {
      const width = byPos.get(pos)
      if (width) widths.set(block, width)
    })
    for (const block of doc.children) {
      if (widths.get(block) === this.columns.get(block)) continue
      this.blocks.forget(block)
      changed = true
    }
    this.columns = widths
    return changed
  }
}
