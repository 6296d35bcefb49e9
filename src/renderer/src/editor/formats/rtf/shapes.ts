// Drawn objects of a Rich Text file: pictures in their line, beside the text and on the page, and watermarks.
import { toHex } from '../../../office'
import type { TextWatermark } from '../../design'
import type { LoadedImage } from '../pictures'
import { clearSides, type TextColumns } from '../sections'
import { escapeRtf, shapeColor, twips } from './text'

type Attrs = Record<string, any>

function pictureRtf({ bytes, mime, width, height }: LoadedImage): string {
  const kind = mime === 'image/jpeg' ? '\\jpegblip' : '\\pngblip'
  return `{\\pict${kind}\\picwgoal${twips(width)}\\pichgoal${twips(height)} ${toHex(bytes)}}`
}

const EMU = 9525 // per px
const SIDE_GAP = 114300 // EMU

const property = (name: string, value: string | number) => `{\\sp{\\sn ${name}}{\\sv ${value}}}`

const distances = (left: number, right: number) =>
  property('dxWrapDistLeft', Math.round(left)) + property('dxWrapDistRight', Math.round(right))

/** In px from where its place counts. */
interface Box {
  x: number
  y: number
  width: number
  height: number
}

const shape = ({ x, y, width, height }: Box, place: string, properties: string) =>
  `{\\shp{\\*\\shpinst\\shpleft${twips(x)}\\shptop${twips(y)}\\shpright${twips(x + width)}\\shpbottom${twips(y + height)}${place}${properties}}}`

/** A picture at a place of its page; one in its line as it is. */
export function placedPicture(
  { wrapType, posX, posY }: Attrs,
  picture: LoadedImage,
  columns?: TextColumns,
): string {
  if (typeof posX !== 'number' || typeof posY !== 'number') return pictureRtf(picture)
  const around =
    { behind: '\\shpwr3\\shpfblwtxt1', front: '\\shpwr3\\shpfblwtxt0', topBottom: '\\shpwr1' }[
      String(wrapType)
    ] ?? '\\shpwr2\\shpwrk3'
  const { width, height } = picture
  const sides = columns && clearSides(posX, width, columns, SIDE_GAP / EMU)
  const properties = [
    property('shapeType', 75),
    property('pib', pictureRtf(picture)),
    sides ? distances(sides.left * EMU, sides.right * EMU) : '',
  ].join('')
  return shape({ x: posX, y: posY, width, height }, `\\shpbxpage\\shpbypage${around}`, properties)
}

const SIDES = { left: 1, right: 3 }

interface Line {
  width: number // px
  rtl: boolean
}

/** A picture at that side of the paragraph that it begins, whose text runs beside it. */
export function besidePicture(side: 'left' | 'right', picture: LoadedImage, line: Line): string {
  const { width, height } = picture
  // LibreOffice knows no sides here, and counts from where the line begins.
  const x = (side === 'left') === line.rtl ? Math.max(0, line.width - width) : 0
  const properties = [
    property('shapeType', 75),
    property('pib', pictureRtf(picture)),
    property('posh', SIDES[side]) + property('posrelh', 2),
    distances(SIDE_GAP, SIDE_GAP),
  ].join('')
  return shape({ x, y: 0, width, height }, '\\shpbxcolumn\\shpbypara\\shpwr2\\shpwrk0', properties)
}

/** Before the properties of a paragraph: it stands at that side, and the next one runs beside it. */
export const frameRtf = (side: 'left' | 'right', width: number) =>
  `\\absw${twips(width)}\\phcol\\posx${side[0]}\\pvpara\\posy0\\dfrmtxtx180\\dfrmtxty0`

const CENTERED = property('posh', 2) + property('posrelh', 0) + property('posv', 2) + property('posrelv', 1)
const DIAGONAL = 315 * 65536 // degrees, as shapes have them

/** Words behind the text of every page, for its header. */
export function textMark(mark: TextWatermark, box: Box): string {
  return shape(
    box,
    '\\shpbxmargin\\shpbymargin\\shpwr3\\shpfblwtxt1',
    [
      property('shapeType', 136),
      property('gtextUNICODE', escapeRtf(mark.text)),
      property('gtextFont', escapeRtf(mark.font)),
      property('fGtext', 1),
      mark.layout === 'diagonal' ? property('rotation', DIAGONAL) : '',
      property('fillColor', shapeColor(mark.color.slice(1))),
      mark.semitransparent ? property('fillOpacity', 32768) : '',
      property('fLine', 0),
      property('wzName', 'PowerPlusWaterMarkObject1'),
      CENTERED,
      property('fBehindDocument', 1),
    ].join(''),
  )
}

const WASHOUT = property('pictureContrast', 19661) + property('pictureBrightness', 22938)

export function pictureMark(picture: LoadedImage, box: Box, isWashedOut: boolean): string {
  const properties =
    property('shapeType', 75) +
    property('pib', pictureRtf(picture)) +
    (isWashedOut ? WASHOUT : '') +
    CENTERED +
    property('fBehindDocument', 1)
  return shape(box, '\\shpbxmargin\\shpbymargin\\shpwr3\\shpfblwtxt1', properties)
}

/** The colour of the paper. */
export const background = (digits: string) =>
  `{\\*\\background{\\shp{\\*\\shpinst\\shpleft0\\shptop0\\shpright0\\shpbottom0${property('shapeType', 1)}${property('fillColor', shapeColor(digits))}${property('fFilled', 1)}${property('fBackground', 1)}}}}`
