// The worker that reads PDFs for the renderer.

import 'pdfjs-dist/build/pdf.worker.min.mjs'
import { dropLetterBounds } from './letterBounds'

const post = self.postMessage.bind(self) as (message: object, options?: unknown) => void
self.postMessage = (message: object, options?: unknown) => {
  dropLetterBounds(message)
  post(message, options)
}
