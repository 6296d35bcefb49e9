// The page's words, unseen, to select and copy: line by line as they are read.

import { type PDFPageProxy, TextLayer } from 'pdfjs-dist'
import { type ClipboardEvent, useEffect, useMemo, useRef } from 'react'
import type { PageContent, TextBlock } from '../model/analysis'
import { RTL_LETTER } from '../model/arabic'
import { withTablesRead } from '../model/cells'
import { editOf, type PdfEdit, type TextEdit } from '../model/edits'
import { type Box, holds, type Matrix, multiply, type PageBox, toPdfRect } from '../model/geometry'
import { fontStack } from '../model/overlay'
import { inReadingOrder, isBeside, wrappedLines } from '../model/readingOrder'
import { textStyle } from './boxStyle'
import { familyHere } from './fontName'

interface ReadableTextProps {
  page: PDFPageProxy
  box: PageBox
  content: PageContent
  edits: readonly PdfEdit[]
  zoom: number
}

type ReadLine = (TextBlock | TextEdit) & { drawn: number; color: string; cell?: Box }

const SAME_PLACE = 0.5
/** Arabic letter mark: what follows it is laid out as after an Arabic letter. */
const AFTER_ARABIC = '\u061c'
/** Browsers part a word at a line's end by a hyphen of its own kind. */
const UNTYPED = new RegExp(`${AFTER_ARABIC}|\u2010 `, 'g')
const PARTED = /[\p{L}\p{N}]-$/u
const LAST_LETTER = /\p{L}(?=\P{L}*$)/u

/** What is copied is the text alone: its look here is that of a transparent layer. */
function copyText(event: ClipboardEvent): void {
  const text = String(getSelection())
  if (!text) return
  event.clipboardData.setData('text/plain', text.replace(UNTYPED, '').replace(/\s+$/, ''))
  event.preventDefault()
}

export function ReadableText({ page, box, content, edits, zoom }: ReadableTextProps) {
  const [lines, parts] = useMemo(() => {
    const families = new Map(content.texts.map(({ family }) => [family, family]))
    for (const name of families.keys()) families.set(name, familyHere(name))
    const color = 'transparent'
    const own = content.texts.map((block): ReadLine => {
      const edit = editOf(edits, 'text', page.pageNumber - 1, toPdfRect(box, block))
      if (edit) return { ...edit, drawn: block.drawn, cell: block.cell, color }
      return { ...block, family: families.get(block.family)!, color }
    })
    const added = edits.filter((edit): edit is TextEdit => edit.kind === 'text' && !edit.cover)
    const all = [...own, ...added.map((edit): ReadLine => ({ ...edit, drawn: Infinity, color }))]
    const read = withTablesRead(inReadingOrder(all))
    return [read.map(([line]) => line), read.map(([, after]) => after)]
  }, [page, box, content, edits])
  const isWrapped = useMemo(
    () => wrappedLines(lines).map((goesOn, i) => (parts[i] ? parts[i] === ' ' : goesOn)),
    [lines, parts],
  )
  /** Whether the line goes on from Arabic words. */
  const isAfterArabic = (i: number): boolean => {
    const letter = isWrapped[i - 1] && LAST_LETTER.exec(lines[i - 1]!.text)
    return letter ? RTL_LETTER.test(letter[0]) : !!isWrapped[i - 1] && isAfterArabic(i - 1)
  }
  const after = (i: number) => {
    if (isWrapped[i]) return PARTED.test(lines[i]!.text) ? '' : ' '
    if (parts[i]) return parts[i]
    return lines[i + 1] && isBeside(lines[i]!, lines[i + 1]!) ? '\t' : '\n'
  }
  return (
    <div onCopy={copyText}>
      <OtherText page={page} content={content} zoom={zoom} />
      <div
        className="pdf-read-layer"
        style={{ width: box.width, height: box.height, transform: `scale(${zoom})` }}
      >
        {lines.map((line, i) => (
          <p
            key={'id' in line ? line.id : line.key}
            dir={line.rtl ? 'rtl' : 'ltr'}
            translate="no"
            style={textStyle(line, box.width)}
          >
            {'words' in line ? <Words line={line} isAfterArabic={isAfterArabic(i)} /> : line.text}
            {after(i)}
          </p>
        ))}
      </div>
    </div>
  )
}

let ruler: OffscreenCanvasRenderingContext2D | null = null

/** The font here is not quite the page's own: each word is made as wide as the one that it stands over. */
function Words({ line, isAfterArabic }: { line: TextBlock; isAfterArabic: boolean }) {
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d')
  if (ruler) ruler.font = `${line.bold ? 700 : 400} ${line.size}px ${fontStack(line.family)}`
  const other = isAfterArabic ? line.wordsAfterArabic : undefined
  const words = (other ?? line.words).map(({ text, w }, i) => {
    const width = ruler?.measureText(text).width || w
    const fit = text === ' ' ? { letterSpacing: w - width } : { fontSize: (line.size * w) / width }
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: words have nothing but their place
      <span key={i} style={fit}>
        {text}
      </span>
    )
  })
  return (
    <>
      {other && AFTER_ARABIC}
      {words}
    </>
  )
}

interface TextItem {
  str?: string
  transform: number[]
  width: number
}

/** What is not edited as a line, such as turned text, is laid out as the renderer reads it. */
function OtherText({ page, content, zoom }: Pick<ReadableTextProps, 'page' | 'content' | 'zoom'>) {
  const layer = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const container = layer.current
    if (!container) return
    const viewport = page.getViewport({ scale: 1 })
    const isOther = ({ str, transform, width }: TextItem) => {
      if (!str?.trim()) return false
      const [a, b, , , x, y] = multiply(
        transform as unknown as Matrix,
        viewport.transform as unknown as Matrix,
      )
      const isHidden = content.hidden.some(
        point => Math.abs(point[0] - x) < SAME_PLACE && Math.abs(point[1] - y) < SAME_PLACE,
      )
      const middle = [x + (width * page.userUnit) / 2, y - Math.abs(a) / 4] as const
      const isLine = Math.abs(b) < SAME_PLACE && a > 0
      return (
        !isHidden &&
        !(isLine && content.texts.some(({ x, y, w, h }) => holds([x, y, x + w, y + h], ...middle)))
      )
    }
    let text: TextLayer | undefined
    let isWanted = true
    const show = async () => {
      const source = await page.getTextContent()
      const items = (source.items as TextItem[]).filter(isOther) as typeof source.items
      if (!isWanted || !items.length) return
      text = new TextLayer({ textContentSource: { ...source, items }, container, viewport })
      await text.render()
    }
    show().catch(() => undefined) // cancelled, or a page without text to select
    return () => {
      isWanted = false
      text?.cancel()
      container.replaceChildren()
    }
  }, [page, content])
  return <div ref={layer} className="pdf-text-layer" style={{ transform: `scale(${zoom})` }} />
}
