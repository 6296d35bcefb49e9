// The text that is selected on the pages, also on those that are too far away to be drawn.

import type { PDFDocumentProxy } from 'pdfjs-dist'
import { analyzePage } from '../model/analysis'
import type { PdfEdit, TextEdit } from '../model/edits'
import { WITH_ANNOTATIONS } from '../model/operations'
import { readableLines, textOfLines, typedText } from '../model/readableText'
import { actualTextsOf } from '../work/actualTexts'
import { shownBox } from './draw'
import { withSharedValues } from './useSharedValues'

interface SelectedPages {
  pdf: PDFDocumentProxy
  data: Blob
  editsOf: (index: number) => readonly PdfEdit[]
  values: readonly TextEdit[]
}

export interface SelectedText {
  text: string
  /** Lines stand among the selected ones whose letters the file does not tell. */
  hasUnread: boolean
}

const SMALL = 0.1 // a page's fonts are known once it is drawn, however small

/**
 * Stands in for the text layer of a page that has none: draws it on a canvas that is then dropped,
 * analyses it, lays the edits and shared values over what was found, and joins the lines. The
 * drawing must be finished before the analysis begins.
 */
async function textOfPage(
  { pdf, data, editsOf, values }: SelectedPages,
  index: number,
): Promise<SelectedText> {
  const page = await pdf.getPage(index + 1)
  const viewport = page.getViewport({ scale: SMALL })
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(viewport.width)
  canvas.height = Math.ceil(viewport.height)
  await page.render({ canvas, viewport, annotationMode: WITH_ANNOTATIONS }).promise
  const content = await analyzePage(pdf, index, () => actualTextsOf(data, index))
  const box = shownBox(page)
  const edits = withSharedValues({ index, edits: editsOf(index), values, content, box })
  const text = textOfLines(readableLines(index, box, content, edits))
  return { text, hasUnread: content.unread.length > 0 }
}

function hasUnread(range: Range, layer: Element): boolean {
  const middles = (selector: string) =>
    [...layer.querySelectorAll(selector)].map(element => {
      const { top, height, left, right } = element.getBoundingClientRect()
      return { element, at: top + height / 2, left, right }
    })
  const selected = middles('p').filter(({ element }) => range.intersectsNode(element))
  const rows = selected.map(({ at }) => at)
  // An end of the selection that lies outside this layer sets no limit on that side. One that lies
  // inside it without touching a paragraph leaves no rows: Math.min() is then Infinity and
  // Math.max() -Infinity, so no line passes.
  const top = layer.contains(range.startContainer) ? Math.min(...rows) : -Infinity
  const bottom = layer.contains(range.endContainer) ? Math.max(...rows) : Infinity
  /** Another column may have some beside them. */
  const isBeside = (line: { left: number; right: number }) =>
    selected.length > 0 && selected.every(({ left, right }) => line.right <= left || line.left >= right)
  // With selected middles at 100 and 140, an unread line at 120 counts, while one at 100 or 160
  // does not.
  return middles('[data-unread]').some(line => line.at > top && line.at < bottom && !isBeside(line))
}

/** Within one page's text. */
function partOf(range: Range, layer: Element): string {
  // A range of its own, so the user's selection stays as it is. It starts as the whole layer and
  // is cut only at an end that lies in it: of a selection over three pages, the middle one is
  // taken whole.
  const part = document.createRange()
  part.selectNodeContents(layer)
  if (layer.contains(range.startContainer)) part.setStart(range.startContainer, range.startOffset)
  if (layer.contains(range.endContainer)) part.setEnd(range.endContainer, range.endOffset)
  return typedText(String(part))
}

/** At once where all of it is there; null where no page's text is selected. */
export function selectedText(
  workspace: Element,
  pages: SelectedPages,
): SelectedText | Promise<SelectedText> | null {
  const selection = getSelection()
  if (!selection?.rangeCount || selection.isCollapsed) return null
  const range = selection.getRangeAt(0)
  const sheets = [...workspace.querySelectorAll<HTMLElement>('[data-page]')].filter(sheet =>
    range.intersectsNode(sheet),
  )
  const layers = sheets.map(sheet => sheet.querySelector('.pdf-read-layer'))
  if (!sheets.length) return null
  // With a layer on each page the answer comes without a promise, straight from the browser's
  // selection.
  if (layers.every(layer => !!layer))
    return { text: typedText(String(selection)), hasUnread: layers.some(layer => hasUnread(range, layer)) }
  const readAll = async () => {
    const parts: SelectedText[] = []
    // Pages are read in turn, so the parts keep their order. A page without a layer gives all its
    // text, wherever the selection begins or ends; data-page counts from 1, textOfPage from 0.
    for (const [i, layer] of layers.entries())
      parts.push(
        layer
          ? { text: partOf(range, layer), hasUnread: hasUnread(range, layer) }
          : await textOfPage(pages, Number(sheets[i]!.dataset.page) - 1),
      )
    // Pages without text add no empty line, but their unread lines still count below.
    const texts = parts.map(part => part.text).filter(Boolean)
    return { text: texts.join('\n'), hasUnread: parts.some(part => part.hasUnread) }
  }
  return readAll()
}
