// The document on screen: loaded again whenever the bytes change, the old one staying until then.

import { useEffect, useRef, useState } from 'react'
import {
  type AskPassword,
  forgetFonts,
  type LoadedPdf,
  loadPdf,
  type PageSize,
  type PdfSnap,
  shownBox,
  showTicks,
  work,
} from '../../pdf'

export interface ShownPdf extends LoadedPdf {
  sizes: readonly PageSize[]
  data: Blob
  rev: number
}

export interface PdfAccess {
  canEdit: boolean
  isSigned: boolean
  isEncrypted: boolean
}

const UNKNOWN = { pages: 0, isSigned: false, isEncrypted: false }

/** So many are measured before anything shows; until the others are, they count as large as the first. */
const PAGES_AT_ONCE = 24

async function measure({ pdf }: LoadedPdf, rev: number, first: number): Promise<PageSize[]> {
  const length = Math.min(PAGES_AT_ONCE, pdf.numPages - first)
  const numbers = Array.from({ length }, (_none, index) => first + index + 1)
  const pages = await Promise.all(numbers.map(number => pdf.getPage(number)))
  return pages.map((page, index) => {
    const { width, height } = shownBox(page)
    return { key: `${rev}-${first + index}`, w: width, h: height }
  })
}

/** Some at a time: the renderer answers in order, and the pages in view must not wait for a thousand others. */
async function measureAll(shown: ShownPdf): Promise<PageSize[]> {
  const sizes = shown.sizes.slice(0, PAGES_AT_ONCE)
  while (sizes.length < shown.pdf.numPages) sizes.push(...(await measure(shown, shown.rev, sizes.length)))
  return sizes
}

async function load(data: Blob, rev: number, askPassword: AskPassword): Promise<ShownPdf> {
  const loaded = await loadPdf(data, askPassword)
  try {
    await showTicks(loaded.pdf, data)
    const { numPages } = loaded.pdf
    const sizes = await measure(loaded, rev, 0)
    for (let index = sizes.length; index < numPages; index++)
      sizes.push({ ...sizes[0]!, key: `${rev}-${index}` })
    return { ...loaded, sizes, data, rev }
  } catch (error) {
    loaded.destroy()
    throw error
  }
}

const isSame = (a: readonly PageSize[], b: readonly PageSize[]) =>
  a.every(({ w, h }, index) => w === b[index]!.w && h === b[index]!.h)

export function useShownPdf({ data, rev }: PdfSnap, askPassword: AskPassword) {
  const [shown, setShown] = useState<ShownPdf | null>(null)
  const [failed, setFailed] = useState(false)
  const [access, setAccess] = useState<PdfAccess | null>(null) // null: not known yet
  const ask = useRef(askPassword)
  const shownRev = useRef<number>(undefined)
  useEffect(() => {
    ask.current = askPassword
    shownRev.current = shown?.rev
  })

  useEffect(() => {
    // Another version was taken back before it was shown.
    if (shownRev.current === rev) return
    let isWanted = true
    const open = async () => {
      const next = await load(data, rev, wrong => ask.current(wrong))
      if (!isWanted) return next.destroy()
      setShown(next)
      if (next.pdf.numPages > PAGES_AT_ONCE)
        measureAll(next).then(
          sizes => {
            if (!isSame(sizes, next.sizes)) setShown(now => (now?.pdf === next.pdf ? { ...now, sizes } : now))
          },
          error => console.warn('[pdf]', error),
        )
      if (rev !== 0) return
      // Both must see the same pages, else an edit would land on another one.
      const { pages, ...found } = await work('examine', [data]).catch(() => UNKNOWN)
      if (isWanted) setAccess({ ...found, canEdit: pages === next.pdf.numPages })
    }
    open().catch(error => {
      console.warn('[pdf]', error)
      if (isWanted && rev === 0) setFailed(true)
    })
    return () => {
      isWanted = false
    }
  }, [data, rev])

  // Only once the next document's pages have taken the place of its own: one that draws after it breaks the screen.
  const destroy = shown?.destroy
  useEffect(() => destroy, [destroy])
  useEffect(() => forgetFonts, [])

  return { shown, failed, access }
}
