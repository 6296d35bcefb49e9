// The text that is selected on the pages, also on those that are too far away to be drawn.

import type { PDFDocumentProxy } from 'pdfjs-dist'
import { analyzePage } from '../model/analysis'
import type { PdfEdit } from '../model/edits'
import { WITH_ANNOTATIONS } from '../model/operations'
import { readableLines, textOfLines, typedText } from '../model/readableText'
import { actualTextsOf } from '../work/actualTexts'
import { shownBox } from './draw'

interface SelectedPages {
  pdf: PDFDocumentProxy
  data: Blob
  editsOf: (index: number) => readonly PdfEdit[]
}

const SMALL = 0.1 // a page's fonts are known once it is drawn, however small

async function textOfPage({ pdf, data, editsOf }: SelectedPages, index: number): Promise<string> {
  const page = await pdf.getPage(index + 1)
  const viewport = page.getViewport({ scale: SMALL })
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(viewport.width)
  canvas.height = Math.ceil(viewport.height)
  await page.render({ canvas, viewport, annotationMode: WITH_ANNOTATIONS }).promise
  const content = await analyzePage(pdf, index, () => actualTextsOf(data, index))
  return textOfLines(readableLines(index, shownBox(page), content, editsOf(index)))
}

/** Within one page's text. */
function partOf(range: Range, layer: Element): string {
  const part = document.createRange()
  part.selectNodeContents(layer)
  if (layer.contains(range.startContainer)) part.setStart(range.startContainer, range.startOffset)
  if (layer.contains(range.endContainer)) part.setEnd(range.endContainer, range.endOffset)
  return typedText(String(part))
}

/** At once where all of it is there; null where no page's text is selected. */
export function selectedText(workspace: Element, pages: SelectedPages): string | Promise<string> | null {
  const selection = getSelection()
  if (!selection?.rangeCount || selection.isCollapsed) return null
  const range = selection.getRangeAt(0)
  const sheets = [...workspace.querySelectorAll<HTMLElement>('[data-page]')].filter(sheet =>
    range.intersectsNode(sheet),
  )
  const layers = sheets.map(sheet => sheet.querySelector('.pdf-read-layer'))
  if (!sheets.length) return null
  if (layers.every(Boolean)) return typedText(String(selection))
  const readAll = async () => {
    const texts: string[] = []
    for (const [i, layer] of layers.entries())
      texts.push(layer ? partOf(range, layer) : await textOfPage(pages, Number(sheets[i]!.dataset.page) - 1))
    return texts.filter(Boolean).join('\n')
  }
  return readAll()
}
