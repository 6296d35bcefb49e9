// Where a paragraph may be cut: between its lines, and at its pictures.
import type { Cut, CutInfo, SplitInfo } from '../../model/cut'
import { ownHeight } from '../elements'
import { type Block, groundOf, insetOf, isJustified, leastLines, offsetOf } from './block'
import { lineCuts } from './lines'
import {
  fillsPage,
  firstPictureCuts,
  lastLinesCut,
  laterPictureCuts,
  type PictureRoom,
  picturesIn,
} from './pictures'

/** `isTall` allows cuts that no block should have that fits a page. */
export function textCuts(block: Block, isTall = false): CutInfo | null {
  const { node, element, zoom } = block
  const least = leastLines(node)
  const found = lineCuts(block, node, 0, element)
  const { cuts: between, lines } = found
  const pictures = isTall ? picturesIn(block) : []
  // Beside narrower ones stand lines of their own, between which pages end, unless those lines are too few for that.
  const isWide = ({ picture }: PictureRoom) => picture.offsetWidth > element.clientWidth * 0.9
  const height = ownHeight(element, zoom)
  const mayEndNear = (picture: PictureRoom) => {
    // One that fills its page has no use for the end right above it.
    const top = picture.top + (fillsPage(block, picture) ? 1 : 0)
    const above =
      between.findLast(({ index, before }) => index >= least && before < top)?.after ??
      Math.min(0, pictures[0].top)
    const below = between.find(({ before }) => before >= top)?.before ?? height + block.hang
    return below - above <= block.contentH
  }
  const later = pictures.filter(picture => !picture.isFirst && (isWide(picture) || !mayEndNear(picture)))
  const atPictures = firstPictureCuts(
    block,
    pictures.filter(({ isFirst }) => isFirst),
  )
  const last = atPictures.at(-1)
  const most = atPictures.length * least // each picture counts as that many lines
  const under = last
    ? between.filter(({ index, before }) => index >= least && before > last.before + 1)
    : between
  const atLater = laterPictureCuts(block, later, under)
  // Above a picture that fills its page the text ends as at the paragraph's end, be it after one line.
  const filling = pictures.filter(picture => !picture.isFirst && fillsPage(block, picture))
  const forced = filling.flatMap(
    ({ at, top }) =>
      atLater.find(cut => cut.pos() === at) ?? under.find(({ before }) => Math.abs(before - top) < 1) ?? [],
  )
  const isNearForced = ({ index, before }: Cut) =>
    forced.some(cut => before < cut.before - 1 && cut.index - index < least)
  const beside = later.filter(({ ownTop }) => ownTop !== undefined)
  const ends = [...new Set([...beside, ...filling])].map(({ bottom }) => bottom)
  const counting = [...ends, ...forced.map(({ before }) => before)]
  const piecesAbove = ({ index, before }: Cut) =>
    index + most + counting.filter(end => end < before + 1).length * least
  const cuts = [
    ...atPictures.map(cut => ({ ...cut, index: cut.index * least })),
    ...[...under.filter(cut => !isNearForced(cut)), ...atLater]
      .sort((a, b) => a.before - b.before)
      .map(cut => ({ ...cut, index: piecesAbove(cut) })),
  ]
  if (!cuts.length && !pictures.length) return null
  const split: SplitInfo = {
    kind: 'text',
    offset: offsetOf(block, element),
    inset: insetOf(element),
    ground: groundOf(block, element),
    justified: isJustified(element),
  }
  const short = { ...split, justified: false }
  const lastLines = lastLinesCut(block, found, pictures, short)
  if (!cuts.length && !lastLines) return null
  return {
    height: ownHeight(element, zoom),
    hang: block.hang,
    cuts: cuts.map(cut => (cut.partsLine ? { ...cut, split: short } : cut)),
    pieces: lines.length + most + counting.length * least,
    minFirst: least,
    minNext: least,
    minLast: least,
    split,
    lastLines,
  }
}
