// The drawing of a page as its unsaved edits have it: without the lines and pictures that they change.

import type { PDFDocumentProxy, PDFPageProxy, RenderTask } from 'pdfjs-dist'
import { useRef } from 'react'
import type { PdfEdit } from '../model/edits'
import { LeavingOut, type OldLine, type OldPicture, oldLinesOf, oldPicturesOf } from '../model/leavingOut'
import { WITH_ANNOTATIONS } from '../model/operations'
import { isOpaque, movedPicture } from './draw'

export interface OldThings {
  lines: readonly OldLine[]
  pictures: readonly OldPicture[]
}

/** What the edits replace: the same as long as the page need not be drawn anew. */
export function useOldThings(edits: readonly PdfEdit[]): OldThings {
  const old = { lines: oldLinesOf(edits), pictures: oldPicturesOf(edits) }
  const places = old.pictures.flatMap(({ to, src }) => (to ? [to.x, to.y, to.w, to.h, src] : []))
  const signs = [...[...old.lines, ...old.pictures].map(({ key }) => key), ...places]
  const known = useRef({ signs, old })
  const isSame = signs.length === known.current.signs.length
  if (!isSame || signs.some((sign, i) => sign !== known.current.signs[i])) known.current = { signs, old }
  return known.current.old
}

export interface PageDrawing {
  canvas: HTMLCanvasElement
  /** The edits whose old lines and pictures it leaves out. */
  gone: ReadonlySet<string>
  /** By the keys of their edits, the page's pictures as their new places show them. */
  moved: () => Promise<ReadonlyMap<string, string>>
}

/** Answers null, or fails, once it is cancelled. */
export function drawPage(
  pdf: PDFDocumentProxy,
  page: PDFPageProxy,
  scale: number,
  { lines, pictures }: OldThings,
): { drawing: Promise<PageDrawing | null>; cancel: () => void } {
  const viewport = page.getViewport({ scale })
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(viewport.width)
  canvas.height = Math.ceil(viewport.height)
  let task: RenderTask | undefined
  let isWanted = true
  const draw = async (): Promise<PageDrawing | null> => {
    const isWhole = !lines.length && !pictures.length
    const layers = isWhole ? null : await pdf.getOptionalContentConfig()
    const leaving =
      layers && new LeavingOut(page, layers, lines, picture => isOpaque(page, picture), pictures)
    if (!isWanted) return null
    task = page.render({
      canvas,
      viewport,
      annotationMode: WITH_ANNOTATIONS,
      operationsFilter: leaving?.draws,
    })
    await task.promise
    const moved = async () => {
      const found = new Map<string, string>()
      for (const old of leaving ? pictures : []) {
        const picture = isWanted && (await movedPicture(page, layers!, old, scale, leaving!.draws))
        if (picture) found.set(old.key, picture)
      }
      return found
    }
    return { canvas, gone: leaving?.gone() ?? new Set(), moved }
  }
  const cancel = () => {
    isWanted = false
    task?.cancel()
  }
  return { drawing: draw(), cancel }
}
