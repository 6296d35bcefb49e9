// The document on screen: loaded again whenever the bytes change, the old one staying until then.

import { useEffect, useRef, useState } from 'react'
import {
  type AskPassword,
  type LoadedPdf,
  loadPdf,
  type PageSize,
  type PdfSnap,
  shownBox,
  work,
} from '../../pdf'

export interface ShownPdf extends LoadedPdf {
  sizes: readonly PageSize[]
  rev: number
}

async function load(data: Blob, rev: number, askPassword: AskPassword): Promise<ShownPdf> {
  const loaded = await loadPdf(data, askPassword)
  try {
    const numbers = Array.from({ length: loaded.pdf.numPages }, (_none, index) => index)
    const pages = await Promise.all(numbers.map(index => loaded.pdf.getPage(index + 1)))
    const sizes = pages.map((page, index) => {
      const { width, height } = shownBox(page)
      return { key: `${rev}-${index}`, w: width, h: height }
    })
    return { ...loaded, sizes, rev }
  } catch (error) {
    loaded.destroy()
    throw error
  }
}

export function useShownPdf({ data, rev }: PdfSnap, askPassword: AskPassword) {
  const [shown, setShown] = useState<ShownPdf | null>(null)
  const [failed, setFailed] = useState(false)
  const [canEdit, setCanEdit] = useState<boolean | null>(null) // null: not known yet
  const ask = useRef(askPassword)
  useEffect(() => {
    ask.current = askPassword
  })

  useEffect(() => {
    let isWanted = true
    const open = async () => {
      const next = await load(data, rev, wrong => ask.current(wrong))
      if (!isWanted) return next.destroy()
      setShown(before => {
        before?.destroy()
        return next
      })
      if (rev !== 0) return
      // Both must see the same pages, else an edit would land on another one.
      const editable = await work('canEdit', [data]).catch(() => 0)
      if (isWanted) setCanEdit(editable === next.pdf.numPages)
    }
    open().catch(error => {
      console.warn('[pdf]', error)
      if (isWanted && rev === 0) setFailed(true)
    })
    return () => {
      isWanted = false
    }
  }, [data, rev])

  const last = useRef(shown)
  useEffect(() => {
    last.current = shown
  }, [shown])
  useEffect(() => () => last.current?.destroy(), [])

  return { shown, failed, readOnly: canEdit !== true, isProtected: canEdit === false }
}
