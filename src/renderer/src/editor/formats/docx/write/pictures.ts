// Pictures in the text of a Word file: in a line, beside the text, or at a place of the page.
import { escapeXml } from '../../../../office'
import type { DocLayout } from '../../../pageLayout/model'
import { CLEAR, CLEAR_ABOVE } from '../../../pageLayout/model/rooms'
import { fittedSize, loadImage } from '../../pictures'
import { clearSides, marginOf } from '../../sections'
import { BASE_LAYER } from '../names'
import { type PageRoom, type Scope, unlessHidden } from './context'
import { type RunForm, runXml, textRun } from './fields'
import { ITALIC, value } from './props'

const EMU = 9525 // per px
const SIDE_GAP = 114300 // EMU between an anchored picture and the text beside it
const emu = (px: number) => Math.round(px * EMU)

/** Only at the wider side of a picture, as on the page. */
const AROUND = 'wrapText="largest"'
const POLYGON =
  '<wp:wrapPolygon edited="0"><wp:start x="0" y="0"/><wp:lineTo x="0" y="21600"/><wp:lineTo x="21600" y="21600"/>' +
  '<wp:lineTo x="21600" y="0"/><wp:lineTo x="0" y="0"/></wp:wrapPolygon>'
const WRAPS: Record<string, string> = {
  tight: `<wp:wrapTight ${AROUND}>${POLYGON}</wp:wrapTight>`,
  through: `<wp:wrapTight ${AROUND}>${POLYGON}</wp:wrapTight>`,
  topBottom: '<wp:wrapTopAndBottom/>',
  behind: '<wp:wrapNone/>',
  front: '<wp:wrapNone/>',
}

type Attrs = Record<string, any>

interface Size {
  width: number
  height: number
}
const sizeOf = ({ width, height }: Size) => `cx="${emu(width)}" cy="${emu(height)}"`

/** How far a turned picture reaches over each of its own sides, in px. Less than nothing where it ends before them. */
function turnedOver({ rotate }: Attrs, { width, height }: Size): { beside: number; above: number } {
  const angle = ((Number(rotate) || 0) * Math.PI) / 180
  const [across, down] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  return {
    beside: (width * across + height * down - width) / 2,
    above: (width * down + height * across - height) / 2,
  }
}

/** What a turned picture needs in its line beyond its own size. */
function turnedRoom(attrs: Attrs, size: Size): string {
  if (!attrs.rotate) return ''
  const { beside, above } = turnedOver(attrs, size)
  const [x, y] = [beside, above].map(side => Math.max(0, emu(side)))
  return `<wp:effectExtent l="${x}" t="${y}" r="${x}" b="${y}"/>`
}

export function imageRun(attrs: Attrs, { context, part, page, room }: Scope, form: RunForm = {}): string {
  // On the page such a picture ends at the margin, too.
  const line = attrs.room ?? page.textTwips / 15
  const most = Math.min(line, room ?? line)
  const picture = loadImage(attrs, context.decoded, most)
  if (!picture) return missingPicture(attrs, form)
  const { width, height } = fittedSize(picture, attrs, most, page.heights)
  const id = context.ids.next('drawing', 1)
  const relationship = part.picture(context.media.add(attrs.src, picture))
  const size = sizeOf({ width, height })
  const name = escapeXml(String(attrs.name || attrs.alt || 'صورة'))
  const alt = escapeXml(String(attrs.alt ?? ''))
  const turn = ((Math.round((Number(attrs.rotate) || 0) * 60000) % 21_600_000) + 21_600_000) % 21_600_000
  const transform = [turn && ` rot="${turn}"`, attrs.flipH && ' flipH="1"', attrs.flipV && ' flipV="1"']
  // A link around its run alone is passed over by others.
  const link = attrs.href ? `<a:hlinkClick r:id="${part.link(attrs.href)}"/>` : ''
  const drawing = [
    `<wp:docPr id="${id}" name="${name}"${attrs.hidden ? ' hidden="1"' : ''} descr="${alt}" title="${alt}">${link}</wp:docPr>`,
    '<wp:cNvGraphicFramePr><a:graphicFrameLocks noChangeAspect="1"/></wp:cNvGraphicFramePr>',
    '<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:pic>',
    `<pic:nvPicPr><pic:cNvPr id="${id}" name="${name}"/><pic:cNvPicPr/></pic:nvPicPr>`,
    `<pic:blipFill><a:blip r:embed="${relationship}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>`,
    `<pic:spPr><a:xfrm${transform.filter(Boolean).join('')}><a:off x="0" y="0"/><a:ext ${size}/></a:xfrm>`,
    '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic>',
  ].join('')
  return runXml(
    unlessHidden(
      attrs,
      `<w:drawing>${placed(attrs, { width, height }, drawing, most, page, room ? null : context.input.layout)}</w:drawing>`,
    ),
    form,
  )
}

const position = (axis: 'H' | 'V', from: string, place: string) =>
  `<wp:position${axis} relativeFrom="${from}">${place}</wp:position${axis}>`
const offset = (px: number) => `<wp:posOffset>${emu(px)}</wp:posOffset>`
const aligned = (side: string) => `<wp:align>${side}</wp:align>`

function placeOnPage(
  { posX, posY, fromParagraph, was }: Attrs,
  { width }: Size,
  page: PageRoom,
  layout: DocLayout | null,
): string {
  // In Arabic text, LibreOffice counts other places from the right.
  const margin = layout && page.hasUsualMargins && marginOf(posX, width, layout)
  const across = margin ? position('H', 'margin', aligned(margin)) : position('H', 'page', offset(posX))
  if (fromParagraph)
    return across + position('V', 'paragraph', offset((was?.fromParagraph ? was : { posY }).posY))
  return across + position('V', 'page', offset(posY))
}

/** `aside` is how far others keep it from its side. */
function acrossText(side: string, { width }: Size, aside: number, room: number, over: number): string {
  // The place is that of the picture before it was turned.
  const spot = side === 'left' ? aside + over : room - aside - width - over
  return position('H', 'column', aside || over ? offset(spot) : aligned(side))
}

/** `room` is the width of what the picture stands in; outside cells and boxes it has a place on the page of this layout. */
function placed(
  attrs: Attrs,
  shown: Size,
  drawing: string,
  room: number,
  page: PageRoom,
  layout: DocLayout | null,
): string {
  const size = sizeOf(shown)
  const isBeside = attrs.wrap === 'left' || attrs.wrap === 'right'
  const kind: string | null = attrs.wrapType ?? (isBeside ? 'square' : null)
  const onPage = typeof attrs.posX === 'number' && typeof attrs.posY === 'number'
  if (!onPage && kind !== 'topBottom' && !isBeside) {
    return `<wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent ${size}/>${turnedRoom(attrs, shown)}${drawing}</wp:inline>`
  }
  const side = kind === 'topBottom' ? 'center' : attrs.wrap
  const { aside, below = 0, isNeighbour } = attrs
  const moved = (isBeside && !isNeighbour && aside) || 0
  const over = isBeside ? turnedOver(attrs, shown) : { beside: 0, above: 0 }
  const place = onPage
    ? placeOnPage(attrs, shown, page, layout)
    : acrossText(side, shown, moved, room, over.beside) +
      // As on the page, one beside the text begins at the line in which it stands, unless others keep it lower.
      position('V', isBeside && !below ? 'line' : 'paragraph', offset(below + over.above))
  const gap = SIDE_GAP / EMU
  const { left, right } =
    onPage && layout && page.columns
      ? clearSides(attrs.posX, shown.width, page.columns, gap)
      : { left: gap, right: gap }
  // Lines end at the same words as here.
  const [above, under] = onPage ? [CLEAR + CLEAR_ABOVE, CLEAR] : [0, 0]
  // One that was moved says to which side it belongs.
  const around = moved ? `wrapText="${side === 'left' ? 'right' : 'left'}"` : AROUND
  const wrap = WRAPS[kind ?? '']?.replace(AROUND, around) ?? `<wp:wrapSquare ${around}/>`
  const layer = Math.max(1, BASE_LAYER + (Math.round(Number(attrs.z)) || 0))
  return [
    `<wp:anchor distT="${emu(above)}" distB="${emu(under)}" distL="${emu(left)}" distR="${emu(right)}" simplePos="0" relativeHeight="${layer}"`,
    ` behindDoc="${kind === 'behind' ? 1 : 0}" locked="0" layoutInCell="1" allowOverlap="${aside || below ? 0 : 1}">`,
    `<wp:simplePos x="0" y="0"/>${place}<wp:extent ${size}/>`,
    `<wp:effectExtent l="0" t="0" r="0" b="0"/>${wrap}`,
    `${drawing}</wp:anchor>`,
  ].join('')
}

/** Says what stood here: an empty place would look like nothing was lost. */
function missingPicture(attrs: Attrs, form: RunForm): string {
  const name = attrs.alt || String(attrs.src ?? '').slice(0, 60)
  // Arabic data: part of the file, which is the same whoever writes it.
  return textRun(`[صورة: ${name}]`, { ...form, props: { ...form.props, ...ITALIC, color: value('808080') } })
}
