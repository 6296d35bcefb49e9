// The Word Count dialog.

import { useMemo, useState } from 'react'
import { tr } from '../../../i18n'
import { highlighted } from '../../../lib/selectedParagraphs'
import { CheckBox, Modal } from '../../../ui'
import { type PaneProps, useFollow } from '../../actions'
import { pageAt } from '../../positions'
import { countDocument } from '../../review/statistics'
import { selectedRanges } from '../../review/words'
import { Figures } from '../reviewPane/ReviewPane'

/** As they are drawn. A piece of text whose middle lies within the line before it is of that line. */
function countLines(surface: HTMLElement): number {
  const range = document.createRange()
  let lines = 0
  // Blocks inside widgets are left out, as they are not part of the written text.
  for (const block of surface.querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6):not(.ProseMirror-widget *)')) {
    const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
    // With both at minus infinity no middle can lie between them, so the first piece of each block
    // counts as a new line.
    let bottom = Number.NEGATIVE_INFINITY
    let top = bottom
    let own = 0
    while (texts.nextNode()) {
      // A widget can also sit inside a paragraph, where the selector above does not exclude its
      // text.
      if (texts.currentNode.parentElement?.closest('.ProseMirror-widget')) continue
      range.selectNodeContents(texts.currentNode)
      for (const rect of range.getClientRects()) {
        const middle = rect.top + rect.height / 2
        // Pieces without width are skipped. After a line from 100 to 120, a raised piece from 98
        // to 108 has its middle at 103 and belongs to it; one from 124 to 144 has its middle at
        // 134 and starts another.
        if (!rect.width || (middle > top && middle < bottom)) continue
        ;({ top, bottom } = rect)
        own++
      }
    }
    // An empty paragraph has no text to measure but still takes up a line.
    lines += Math.max(1, own)
  }
  return lines
}

/** On which any of the selected words stand. */
function countPages(editor: PaneProps['editor']): number {
  // A set, because ranges may share a page: one on pages 2 to 3 and another on 3 to 4 make three
  // pages, not four.
  const pages = new Set<number>()
  for (const { from, to } of selectedRanges(highlighted(editor.state.selection)))
    for (let page = pageAt(editor, from); page <= pageAt(editor, to); page++) pages.add(page)
  return pages.size
}

export function WordCountDialog({ editor, onClose }: PaneProps) {
  const [withAll, setWithAll] = useState(true)
  const { doc, selection, pages } = useFollow(editor, ({ state, storage }) => ({
    doc: state.doc,
    selection: state.selection,
    pages: storage.pagination.pages,
  }))
  // Without a selection the whole document is counted.
  const ranges = selection.empty ? [{ from: 0, to: doc.content.size }] : selectedRanges(selection)
  const counts = countDocument(doc, ranges, withAll)
  // Measuring the drawn text is costly, so it is repeated only when the selection or the editor
  // changes, not when the check box is toggled. For a selection a dash is shown, as countLines
  // measures the entire surface.
  const lines = useMemo(() => (selection.empty ? countLines(editor.view.dom) : '—'), [editor, selection])
  return (
    <Modal title="عدد الكلمات" onClose={onClose}>
      <p className="hint">{tr(selection.empty ? 'الإحصاءات للمستند كله:' : 'الإحصاءات للنص المحدد:')}</p>
      <Figures
        rows={[
          ['الصفحات', selection.empty ? pages : countPages(editor)],
          ['الكلمات', counts.words],
          ['الأحرف (دون مسافات)', counts.noSpaces],
          ['الأحرف (مع المسافات)', counts.withSpaces],
          ['الفقرات', counts.paragraphs],
          ['الأسطر', lines],
        ]}
      />
      <CheckBox label="تضمين مربعات النص والحواشي" value={withAll} onChange={setWithAll} />
    </Modal>
  )
}
