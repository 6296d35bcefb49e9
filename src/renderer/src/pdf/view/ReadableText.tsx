// The page's words, unseen, to select and copy: line by line as they are read.

import { type PDFPageProxy, TextLayer } from 'pdfjs-dist'
import { useEffect, useMemo, useRef } from 'react'
import type { PageContent, Word } from '../model/analysis'
import type { PdfEdit } from '../model/edits'
import { holds, type Matrix, multiply, type PageBox } from '../model/geometry'
import { fontStack } from '../model/overlay'
import { type ReadableLine, readableLines } from '../model/readableText'
import { type TextPiece, turnedLines } from '../model/turnedText'
import { textStyle } from './boxStyle'
import { familyHere } from './fontName'

interface ReadableTextProps {
  page: PDFPageProxy
  box: PageBox
  content: PageContent
  edits: readonly PdfEdit[]
  zoom: number
}

const SAME_PLACE = 0.5

/**
 * Both layers are laid out at scale 1 and enlarged by a CSS transform alone. A new zoom therefore
 * changes styles without building the lines or reading the page's text again.
 */
export function ReadableText({ page, box, content, edits, zoom }: ReadableTextProps) {
  const lines = useMemo(
    () => readableLines(page.pageNumber - 1, box, content, edits),
    [page, box, content, edits],
  )
  return (
    <>
      <div
        className="pdf-read-layer"
        style={{ width: box.width, height: box.height, transform: `scale(${zoom})` }}
      >
        {lines.map(({ line, mark, words, after }) => (
          <p
            key={'id' in line ? line.id : line.key}
            dir={line.rtl ? 'rtl' : 'ltr'}
            translate="no"
            style={textStyle({ ...line, color: 'transparent' }, box.width)}
          >
            {mark}
            {words ? <Words line={line} words={words} /> : line.text}
            <span style={{ whiteSpace: 'pre' }}>{after}</span>
          </p>
        ))}
        {content.unread.map(({ x, y, w, h }) => (
          <i key={`${x} ${y}`} data-unread style={{ left: x, top: y, width: w, height: h }} />
        ))}
      </div>
      <OtherText page={page} content={content} zoom={zoom} />
    </>
  )
}

/**
 * Shared by all words and made when first needed. Each line sets its own font on it before
 * measuring, since another line may have left a different one.
 */
let ruler: OffscreenCanvasRenderingContext2D | null = null

/** The font here is not quite the page's own: each word is made as wide as the one that it stands over. */
function Words({ line, words }: Pick<ReadableLine, 'line'> & { words: readonly Word[] }) {
  const family = useMemo(() => familyHere(line.family), [line.family])
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d')
  if (ruler) ruler.font = `${line.bold ? 700 : 400} ${line.size}px ${fontStack(family)}`
  return words.map(({ text, w }, i) => {
    // A measured width of zero, or no context at all, falls back to the word's own width. This
    // keeps the size as it is and the division below away from zero.
    const width = ruler?.measureText(text).width || w
    // A word 50 wide that measures 40 at size 12 is set at 12 * 50 / 40 = 15. A blank keeps its
    // size and takes the difference as spacing: 5 wide and measured as 3, it gets 2px more.
    const fit = text === ' ' ? { letterSpacing: w - width } : { fontSize: (line.size * w) / width }
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: words have nothing but their place
      <span key={i} style={{ fontFamily: fontStack(family), ...fit }}>
        {text}
      </span>
    )
  })
}

/** What is not edited as a line, such as turned text, is laid out as the renderer reads it, and comes last. */
function OtherText({ page, content, zoom }: Pick<ReadableTextProps, 'page' | 'content' | 'zoom'>) {
  const layer = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const container = layer.current
    if (!container) return
    const viewport = page.getViewport({ scale: 1 })
    // Carries a piece's matrix into the viewport's space at scale 1, where y grows downward.
    const placeOf = ({ transform }: TextPiece) =>
      multiply(transform as unknown as Matrix, viewport.transform as unknown as Matrix)
    // The first two numbers give the direction of the baseline: level text has almost no slope and
    // runs rightward. Text that is upside down has a negative a, so it counts as turned.
    const isLevel = (item: TextPiece) => {
      const [a, b] = placeOf(item)
      return Math.abs(b) < SAME_PLACE && a > 0
    }
    const isOther = (item: TextPiece) => {
      const { str, width } = item
      // Blanks count only between turned pieces; level ones and empty strings are dropped.
      if (!str?.trim()) return !!str && !isLevel(item)
      const [a, , , , x, y] = placeOf(item)
      const isHidden = content.hidden.some(
        point => Math.abs(point[0] - x) < SAME_PLACE && Math.abs(point[1] - y) < SAME_PLACE,
      )
      // A point well inside the letters: half the width along, and a quarter of the type's size
      // above the baseline. A piece at (100, 200), 40 wide and of size 12, gives (120, 197) where
      // userUnit is 1.
      const middle = [x + (width * page.userUnit) / 2, y - Math.abs(a) / 4] as const
      return (
        !isHidden &&
        !(isLevel(item) && content.texts.some(({ x, y, w, h }) => holds([x, y, x + w, y + h], ...middle)))
      )
    }
    let text: TextLayer | undefined
    let isWanted = true
    const show = async () => {
      const source = await page.getTextContent()
      const others = (source.items as TextPiece[]).filter(isOther)
      const turned = turnedLines(others.filter(item => !isLevel(item)))
      // Level pieces come before the turned ones. Each ends its line, so that copied pieces do not
      // run together.
      const items = [...others.filter(isLevel), ...turned].map(item => ({ ...item, hasEOL: true }))
      // The cleanup may have run while the text was being read, when there was no layer yet to
      // cancel.
      if (!isWanted || !items.length) return
      text = new TextLayer({
        textContentSource: { ...source, items: items as typeof source.items },
        container,
        viewport,
      })
      await text.render()
    }
    show().catch(() => undefined) // cancelled, or a page without text to select
    return () => {
      isWanted = false
      text?.cancel()
      // The text layer adds its spans to this container, so those of an earlier run must go before
      // the next one fills it.
      container.replaceChildren()
    }
  }, [page, content])
  return <div ref={layer} className="pdf-text-layer" style={{ transform: `scale(${zoom})` }} />
}
