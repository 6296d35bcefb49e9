// Opening PDFs with the renderer.

import { GlobalWorkerOptions, getDocument, PasswordResponses, type PDFDocumentProxy } from 'pdfjs-dist'
import rendererUrl from 'pdfjs-dist/build/pdf.renderer.min.mjs?url'
import workerUrl from './readingWorker?worker&url'

GlobalWorkerOptions.workerSrc = workerUrl
// Pages are drawn in a worker too: one that takes seconds does not hold the window.
GlobalWorkerOptions.rendererSrc = rendererUrl

/** The build puts it at the root, whatever the path of the app's page. */
const DATA = new URL('/pdf-data/', location.href).href

export interface LoadedPdf {
  pdf: PDFDocumentProxy
  destroy: () => void
}

/** Answers a password, or null to give up; `wrong` after a refused one. */
export type AskPassword = (wrong: boolean) => Promise<string | null>

export async function loadPdf(data: Blob | Uint8Array, askPassword: AskPassword): Promise<LoadedPdf> {
  const bytes = data instanceof Blob ? new Uint8Array(await data.arrayBuffer()) : data.slice()
  const task = getDocument({
    data: bytes,
    cMapUrl: `${DATA}cmaps/`,
    standardFontDataUrl: `${DATA}standard_fonts/`,
    wasmUrl: `${DATA}wasm/`,
    iccUrl: `${DATA}iccs/`,
    useSystemFonts: true,
    fontExtraProperties: true,
  })
  const destroy = () => void task.destroy().catch(error => console.warn('[pdf]', error))
  task.onPassword = async (answer: (password: string) => void, reason: number) => {
    const password = await askPassword(reason === PasswordResponses.INCORRECT_PASSWORD)
    if (password === null) destroy()
    else answer(password)
  }
  return { pdf: await task.promise, destroy }
}

export const noPassword: AskPassword = async () => null

/** Fails unless the renderer finds as many pages in the files: those that one reader misses would be lost unsaid. */
export async function expectPages(files: readonly Blob[], found: number): Promise<void> {
  let seen = 0
  for (const file of files) {
    const { pdf, destroy } = await loadPdf(file, noPassword)
    seen += pdf.numPages
    destroy()
  }
  if (seen !== found) throw new Error('damaged')
}
