// What saving needs of the page: the renderer's eyes and the host's printer.

import { bridge } from '../../../../bridge'
import { textBoxes } from '../model/analysis'
import type { ImageEdit } from '../model/edits'
import type { SaveHelp } from '../model/save'
import { type LoadedPdf, loadPdf, noPassword } from './document'
import { partOfPage } from './draw'

const PRINT_SCALE = 300 / 72

/** `shown` is the open document; its pictures are drawn from it. */
export function saveHelp(shown: LoadedPdf): SaveHelp {
  return {
    print: async (html, width, height) => {
      if (!bridge) throw new Error('no host to print with')
      return bridge.renderPdfOverlay(html, width, height)
    },
    readText: async bytes => {
      const { pdf, destroy } = await loadPdf(bytes, noPassword)
      try {
        const texts = []
        for (let n = 1; n <= pdf.numPages; n++) texts.push(await textBoxes(await pdf.getPage(n)))
        return texts
      } finally {
        destroy()
      }
    },
    drawPicture: async ({ page, origin, preview }: ImageEdit) => {
      const drawn = await partOfPage(await shown.pdf.getPage(page + 1), origin, PRINT_SCALE)
      return drawn ?? preview
    },
  }
}
