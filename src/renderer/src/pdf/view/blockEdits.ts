// The first edit of a line or a picture of the file, with what only the drawn page tells: colours, ink, the picture itself.

import type { ImageBlock, TextBlock } from '../model/analysis'
import { endOf } from '../model/clusters'
import { type ColorSample, sampleColors, seeThrough } from '../model/colors'
import { type ImageEdit, newKey, type TextEdit } from '../model/edits'
import { type Box, boxOnly, type PdfRect } from '../model/geometry'
import { sideInBoxes } from '../model/letterBoxes'
import { frameOf, type LineFrame, roomAround } from '../model/lineFrame'
import { isBehind } from '../model/readingOrder'
import { partOfCanvas } from './draw'
import { familyHere } from './fontName'
import { inkBox } from './inkBox'
import { wholeWords } from './letterGround'
import { letterMask } from './letterMask'
import { withSizesHere } from './letterSize'
import { readableRoom } from './readableRoom'

export interface DrawnPage {
  index: number
  width: number
  canvas: HTMLCanvasElement | null
  lines: readonly TextBlock[]
}

const BORDER = 2 // page units, of a form's field
const STRIP = 3 // page units above a picture, where its background is read
const NO_SAMPLE: ColorSample = { bg: '#ffffff', fg: '#000000' }

const sample = ({ canvas, width }: DrawnPage, place: Box) =>
  canvas ? sampleColors(canvas, place, width) : NO_SAMPLE

/**
 * What is seen of a line: the value of a field ends with it, scanned words reach further than what they were read as, up
 * to those of the next line beside them.
 */
function seenOf(block: TextBlock, page: DrawnPage): Box {
  const { canvas, width, lines } = page
  const { cell, field, ...line } = block
  if (line.isUnseen && canvas) {
    const words = wholeWords(canvas, boxOnly(line), width, sample(page, line).bg)
    const [from, to] = roomAround(
      line,
      lines.filter(other => other !== block),
      [Math.min(line.x, words.x), Math.max(endOf(line), endOf(words))],
    )
    return { ...boxOnly(line), x: from, w: to - from }
  }
  if (!cell || field === undefined) return boxOnly(line)
  const x = Math.max(line.x, cell.x + BORDER)
  return { ...boxOnly(line), x, w: Math.max(1, Math.min(endOf(line), endOf(cell) - BORDER) - x) }
}

function inLetterBoxes({ pitch, cell, size, text }: TextBlock): LineFrame | undefined {
  if (!pitch || !cell) return undefined
  const ends = { from: cell.x, to: endOf(cell) }
  const { at, share } = sideInBoxes(text, ends)
  return { ...ends, at, share, size }
}

export function textEditOf(block: TextBlock, pdfRect: PdfRect, page: DrawnPage): TextEdit {
  const {
    id: _id,
    words: _words,
    wordsAfterArabic: _after,
    wordsBeforeLatin: _before,
    drawn: _drawn,
    cell,
    fullSize: _fullSize,
    isJustified,
    isUnseen: _isUnseen,
    sample: letter,
    ...look
  } = block
  const { canvas, width } = page
  const cover = boxOnly(block)
  const seen = seenOf(block, page)
  const { bg, fg } = sample(page, seen)
  const color = look.color ?? fg // a small letter looks paler than it is
  const ink = canvas ? inkBox(canvas, seen, width, bg) : undefined
  const others = page.lines.filter(other => other !== block)
  const [line, ...around] = withSizesHere([block, ...others])
  // It is drawn over the page: a watermark would hide the words on it.
  const asSeen = (color: string) => (isBehind(block, others) ? seeThrough(color, bg) : color)
  const room = cell ?? (canvas && readableRoom(canvas, block, color, width)) ?? undefined
  return {
    kind: 'text',
    key: newKey('text'),
    page: page.index,
    ...look,
    before: look.text,
    family: familyHere(look.family, letter?.font),
    families: Object.fromEntries(
      Object.entries(look.families).map(([kind, name]) => [kind, familyHere(name)]),
    ),
    parts: look.parts.map(part => ({
      ...part,
      ...(part.family && { family: familyHere(part.family) }),
      ...(part.color && { color: asSeen(part.color) }),
    })),
    cover,
    ink,
    mask:
      canvas && ink
        ? letterMask(canvas, seen, {
            covered: ink,
            outliers: block.outliers,
            others,
            pageWidth: width,
            paper: bg,
          })
        : undefined,
    pdfRect,
    color: asSeen(color),
    bg,
    frame: inLetterBoxes(block) ?? frameOf(line!, around, width, room),
    isFilled: isJustified,
  }
}

export function imageEditOf(block: ImageBlock, pdfRect: PdfRect, page: DrawnPage): ImageEdit {
  const origin = boxOnly(block)
  const { x, y, w } = origin
  const { bg } = sample(page, { x: x - STRIP, y: y - STRIP, w: w + 2 * STRIP, h: STRIP })
  const preview = partOfCanvas(page.canvas, origin, page.width) ?? ''
  const place = { page: page.index, ...origin, origin, pdfRect, pdfTarget: pdfRect }
  return { kind: 'image', key: newKey('image'), src: null, deleted: false, ...place, preview, bg }
}
