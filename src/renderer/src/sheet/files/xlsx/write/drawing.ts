// The pictures over a sheet's cells, and the one behind them.

import { RELATIONSHIP_TYPES, readDataUrl } from '../../../../office'
import { LOSSES } from '../../losses'
import { tag } from '../../markup'
import type { PlacedPicture, SheetSnapshot } from '../../snapshot'
import type { BookContext, SheetPart } from './context'

const NAMESPACES = {
  'xmlns:xdr': 'http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing',
  'xmlns:a': 'http://schemas.openxmlformats.org/drawingml/2006/main',
  'xmlns:r': RELATIONSHIP_TYPES,
}
const DRAWING_TYPE = 'application/vnd.openxmlformats-officedocument.drawing+xml'
const PER_DEGREE = 60_000

const emu = (px: number) => Math.max(0, Math.round(px * 9525))

/** The relationship from a part to a picture, which the package holds once. Null for other formats. */
function relatePicture(from: string, src: string, { writer, media }: BookContext): string | null {
  if (!media.has(src)) {
    const picture = readDataUrl(src)
    const extension = /^image\/(png|jpeg|gif)$/.exec(picture?.type ?? '')?.[1]
    if (!picture || !extension) return null
    media.set(src, `media/image${media.size + 1}.${extension}`)
    writer.addPicture(`xl/${media.get(src)}`, picture.bytes)
  }
  return writer.relate(from, 'image', `../${media.get(src)}`)
}

/** Gives the sheet's element that names the drawing. */
export function addDrawing({ pictures }: SheetSnapshot, part: SheetPart, context: BookContext): string {
  const name = `drawings/drawing${part.number}.xml`
  const anchors = pictures.flatMap((picture, i) => {
    const id = relatePicture(`xl/${name}`, picture.src, context)
    if (!id) context.lost.add(LOSSES.objects)
    return id ? [anchorXml(picture, i + 1, id)] : []
  })
  if (!anchors.length) return ''
  context.writer.addXml(`xl/${name}`, tag('xdr:wsDr', NAMESPACES, anchors.join('')), DRAWING_TYPE)
  return tag('drawing', { 'r:id': context.writer.relate(part.name, 'drawing', `../${name}`) })
}

export function addBackground({ background }: SheetSnapshot, part: SheetPart, context: BookContext): string {
  if (!background) return ''
  const id = relatePicture(part.name, background, context)
  if (!id) context.lost.add(LOSSES.background)
  return id ? tag('picture', { 'r:id': id }) : ''
}

function anchorXml(picture: PlacedPicture, id: number, relationship: string): string {
  const { anchor, w, h, name, alt, hidden, rot, flipH, flipV } = picture
  const corner = Object.entries({
    col: anchor.c,
    colOff: emu(anchor.dx),
    row: anchor.r,
    rowOff: emu(anchor.dy),
  })
  const size = { cx: emu(w), cy: emu(h) }
  const about = tag('xdr:cNvPr', { id: id + 1, name: name || `Picture ${id}`, descr: alt, hidden })
  const turned = { rot: rot ? Math.round(rot * PER_DEGREE) : undefined, flipH, flipV }
  const frame = tag('a:xfrm', turned, tag('a:off', { x: 0, y: 0 }) + tag('a:ext', size))
  return [
    '<xdr:oneCellAnchor>',
    tag(
      'xdr:from',
      {},
      corner.map(([local, value]) => tag(`xdr:${local}`, {}, String(Number(value)))).join(''),
    ),
    tag('xdr:ext', size),
    `<xdr:pic><xdr:nvPicPr>${about}<xdr:cNvPicPr/></xdr:nvPicPr>`,
    `<xdr:blipFill><a:blip r:embed="${relationship}"/><a:stretch><a:fillRect/></a:stretch></xdr:blipFill>`,
    `<xdr:spPr>${frame}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></xdr:spPr></xdr:pic>`,
    '<xdr:clientData/></xdr:oneCellAnchor>',
  ].join('')
}
