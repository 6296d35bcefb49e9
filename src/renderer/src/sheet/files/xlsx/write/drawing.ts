// The pictures and charts over a sheet's cells, and the picture behind them.

import { drawnOtherwise } from '../../../../drawing/charts'
import { RELATIONSHIP_TYPES, readDataUrl } from '../../../../office'
import { EMU_PER_PX, isOnSide, PER_DEGREE } from '../../boxes'
import { LOSSES } from '../../losses'
import { tag } from '../../markup'
import type { PlacedObject, SheetSnapshot } from '../../snapshot'
import { WARNINGS } from '../warnings'
import { CHART, chartXml, DRAWING } from './chart'
import type { BookContext, SheetPart } from './context'

/**
 * The root of a drawing declares these, so the anchors can be joined as plain strings. The prefix
 * "c" is not among them: frameXml declares it on the chart's own element.
 */
export const DRAWING_NAMESPACES = {
  'xmlns:xdr': 'http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing',
  'xmlns:a': DRAWING,
  'xmlns:r': RELATIONSHIP_TYPES,
}
const DRAWING_TYPE = 'application/vnd.openxmlformats-officedocument.drawing+xml'
const CHART_TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.chart+xml'

/**
 * Pixels to whole EMU, the unit of positions and sizes in a drawing. What would be negative
 * becomes 0, so an extent stays valid.
 */
const emu = (px: number) => Math.max(0, Math.round(px * EMU_PER_PX))

/** The relationship from a part to a picture, which the package holds once. Null for other formats. */
function relatePicture(from: string, src: string, { writer, media, last }: BookContext): string | null {
  // The source itself is the key: a picture used again skips this block and only gets another
  // relationship to the same part.
  if (!media.has(src)) {
    const picture = readDataUrl(src)
    // The captured subtype doubles as the extension, so image/jpeg gives ".jpeg". Any other type,
    // or a source that cannot be read, leaves before the map or the package has changed.
    const extension = /^image\/(png|jpeg|gif)$/.exec(picture?.type ?? '')?.[1]
    if (!picture || !extension) return null
    // The size is read before the entry goes in: with `last` at 0 and two pictures held, the next
    // is image3.
    media.set(src, `media/image${last + media.size + 1}.${extension}`)
    writer.addPicture(`xl/${media.get(src)}`, picture.bytes)
  }
  // The path is relative to the part that asks. Drawings and worksheets both lie one folder below
  // xl, so the same "../" serves objectXml and addBackground.
  return writer.relate(from, 'image', `../${media.get(src)}`)
}

/** The relationship from a drawing to the chart's own part. Null for a chart that has none. */
function relateChart(from: string, xml: string | null, { writer, charts, last }: BookContext): string | null {
  if (!xml) return null
  // Counted before the push, so the first chart after a `last` of 0 is chart1. The list also tells
  // writeXlsx later that the book needs a theme.
  const name = `charts/chart${last + charts.length + 1}.xml`
  charts.push(name)
  writer.addXml(`xl/${name}`, xml, CHART_TYPE)
  return writer.relate(from, 'chart', `../${name}`)
}

/** The object's anchor in a drawing, with the parts that it needs. Null for what no file holds. */
export function objectXml(
  object: PlacedObject,
  number: number,
  drawing: string,
  context: BookContext,
): string | null {
  // The relationship comes first, because the XML of the object has to quote its id.
  const id =
    'src' in object
      ? relatePicture(drawing, object.src, context)
      : relateChart(drawing, chartXml(object.chart, object.data, context.fileName), context)
  // An object counts under one heading: left out altogether, a chart kept only as a picture, or a
  // real chart with the details that are drawn in another way.
  if (!id) context.lost.add(LOSSES.objects)
  else if ('src' in object && object.isOfChart) context.lost.add(LOSSES.pictured)
  else if ('chart' in object)
    for (const loss of drawnOtherwise(object.chart, object.data)) context.lost.add(loss)
  return id && anchorXml(object, ('src' in object ? pictureXml : frameXml)(object, number, id))
}

/** Gives the sheet's element that names the drawing. */
export function addDrawing(
  { objects, fileShapes = [] }: SheetSnapshot,
  part: SheetPart,
  context: BookContext,
): string {
  const name = `drawings/drawing${part.number}.xml`
  // The number comes from the place in the list, even when an earlier object was left out, so
  // numbers never repeat among the sheet's own objects.
  const own = objects.flatMap((object, i) => {
    const xml = objectXml(object, i + 1, `xl/${name}`, context)
    return xml ? [{ z: i, xml }] : []
  })
  const back = fileShapes.flatMap(shape => {
    // Without carried parts there is no XML either, and the shape is reported as lost.
    const xml = context.carried?.shapeXml(shape, `xl/${name}`, context.writer)
    if (!xml) context.lost.add(WARNINGS.shapes)
    // Half a step puts the shape between two objects: with `above` at 2 it sorts at 1.5, over the
    // object at index 1 and under the one at index 2.
    return xml ? [{ z: shape.above - 0.5, xml }] : []
  })
  // The order of anchors is the stacking order, the last on top. The sort is stable, so shapes
  // with the same `above` keep their order.
  const anchors = [...own, ...back].sort((a, b) => a.z - b.z).map(({ xml }) => xml)
  // With nothing to draw, neither the part nor its relationship is made.
  if (!anchors.length) return ''
  context.writer.addXml(`xl/${name}`, tag('xdr:wsDr', DRAWING_NAMESPACES, anchors.join('')), DRAWING_TYPE)
  return tag('drawing', { 'r:id': context.writer.relate(part.name, 'drawing', `../${name}`) })
}

export function addBackground({ background }: SheetSnapshot, part: SheetPart, context: BookContext): string {
  if (!background) return ''
  // The picture is related to the sheet's part itself, not to its drawing.
  const id = relatePicture(part.name, background, context)
  if (!id) context.lost.add(LOSSES.background)
  return id ? tag('picture', { 'r:id': id }) : ''
}

function anchorXml({ anchor, w, h }: PlacedObject, content: string): string {
  // The schema wants these four in this order, and the entries come out as they are written here.
  const corner = { col: anchor.c, colOff: emu(anchor.dx), row: anchor.r, rowOff: emu(anchor.dy) }
  const from = Object.entries(corner).map(([local, value]) => tag(`xdr:${local}`, {}, String(Number(value))))
  // Only the top left corner is tied to a cell. The size is given outright, so it does not follow
  // the widths and heights of the cells.
  const place = tag('xdr:from', {}, from.join('')) + tag('xdr:ext', { cx: emu(w), cy: emu(h) })
  return tag('xdr:oneCellAnchor', {}, `${place}${content}<xdr:clientData/>`)
}

/**
 * Ids start at 2, for the object with number 1. Without a name of its own, that one is called
 * "Picture 1" or "Chart 1".
 */
const aboutXml = ({ name, alt, hidden }: PlacedObject, word: string, number: number) =>
  tag('xdr:cNvPr', { id: number + 1, name: name || `${word} ${number}`, descr: alt, hidden })

const sizeXml = (w: number, h: number) =>
  tag('a:off', { x: 0, y: 0 }) + tag('a:ext', { cx: emu(w), cy: emu(h) })

function pictureXml(picture: PlacedObject, number: number, relationship: string): string {
  const { w, h, rot, flipH, flipV } = picture
  const turned = { rot: rot ? Math.round(rot * PER_DEGREE) : undefined, flipH, flipV }
  // The transform holds the size before the turn. For a picture on its side the two swap: 200 by
  // 100 is written as 100 by 200, while the anchor keeps w and h as they are.
  const frame = tag('a:xfrm', turned, isOnSide(rot) ? sizeXml(h, w) : sizeXml(w, h))
  return [
    `<xdr:pic><xdr:nvPicPr>${aboutXml(picture, 'Picture', number)}<xdr:cNvPicPr/></xdr:nvPicPr>`,
    `<xdr:blipFill><a:blip r:embed="${relationship}"/><a:stretch><a:fillRect/></a:stretch></xdr:blipFill>`,
    `<xdr:spPr>${frame}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></xdr:spPr></xdr:pic>`,
  ].join('')
}

function frameXml(chart: PlacedObject, number: number, relationship: string): string {
  const link = tag('c:chart', { 'xmlns:c': CHART, 'r:id': relationship })
  // The frame's own transform stays at zero: place and size come from the anchor around it.
  return [
    `<xdr:graphicFrame macro=""><xdr:nvGraphicFramePr>${aboutXml(chart, 'Chart', number)}`,
    `<xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr><xdr:xfrm>${sizeXml(0, 0)}</xdr:xfrm>`,
    `<a:graphic>${tag('a:graphicData', { uri: CHART }, link)}</a:graphic></xdr:graphicFrame>`,
  ].join('')
}
