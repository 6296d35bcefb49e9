// The drawings of the Border tab: the diagram, the icons of its edges, and the sample of a line style.

import { tr } from '../../../i18n'
import { lineDash, lineWidth } from '../../cellLook'
import type { BorderLine } from '../../model/records'
import type { Side } from './form'

/** As seen on screen, whatever the sheet's direction. */
export type ScreenSide = Side

/** In a box of 200 by 130: the line of each side, and the area in which a press means it. */
const EDGES: Readonly<
  Record<ScreenSide, { path: string; press?: [x: number, y: number, w: number, h: number] }>
> = {
  top: { path: 'M10 10H190', press: [0, 0, 200, 22] },
  bottom: { path: 'M10 120H190', press: [0, 108, 200, 22] },
  left: { path: 'M10 10V120', press: [0, 22, 24, 86] },
  right: { path: 'M190 10V120', press: [176, 22, 24, 86] },
  insideH: { path: 'M10 65H190', press: [24, 56, 152, 18] },
  insideV: { path: 'M100 10V120', press: [90, 22, 20, 86] },
  bd: { path: 'M10 10L190 120' },
  bu: { path: 'M10 120L190 10' },
}

const CORNER_MARKS = 'M3 10h5M10 3v5M197 10h-5M190 3v5M3 120h5M10 127v-5M197 120h-5M190 127v-5'

function Stroke({ path, line: { style, color = '#000000' } }: { path: string; line: BorderLine }) {
  return (
    <>
      <path
        d={path}
        stroke={color}
        strokeWidth={lineWidth(style)}
        strokeDasharray={lineDash(style).join(' ')}
      />
      {style === 'double' && <path className="between-lines" d={path} />}
    </>
  )
}

interface BorderDiagramProps {
  hasRows: boolean
  hasCols: boolean
  lineAt: (side: ScreenSide) => BorderLine | null | undefined
  onToggle: (side: ScreenSide) => void
}

export function BorderDiagram({ hasRows, hasCols, lineAt, onToggle }: BorderDiagramProps) {
  const sides = (Object.keys(EDGES) as ScreenSide[]).filter(
    side => (side !== 'insideH' || hasRows) && (side !== 'insideV' || hasCols),
  )
  return (
    <svg className="border-diagram" width={200} height={130} viewBox="-0.5 -0.5 200 130" aria-hidden="true">
      <path className="corner-marks" d={CORNER_MARKS} />
      {(hasRows ? [42, 97] : [70]).flatMap(y =>
        (hasCols ? [55, 145] : [100]).map(x => (
          <text key={`${x} ${y}`} x={x} y={y}>
            {tr('نص')}
          </text>
        )),
      )}
      {sides.map(side => {
        const line = lineAt(side)
        return line && <Stroke key={side} path={EDGES[side].path} line={line} />
      })}
      {sides.map(side => {
        const [x, y, width, height] = EDGES[side].press ?? []
        return width && <rect key={side} {...{ x, y, width, height }} onClick={() => onToggle(side)} />
      })}
    </svg>
  )
}

export function EdgeIcon({ side }: { side: ScreenSide }) {
  return (
    <svg
      className="edge-icon"
      width={18}
      height={18}
      viewBox="0 0 200 130"
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <path className="faint" d="M10 10H190V120H10z" />
      <path d={EDGES[side].path} />
    </svg>
  )
}

export function LineSample({ style, width = 60 }: { style: string; width?: number }) {
  if (style === 'none') return tr('بلا')
  // A line of odd width is sharp only on the middle of a pixel.
  const y = 5 + (lineWidth(style) % 2) / 2
  return (
    <svg width={width} height={10} aria-hidden="true">
      <Stroke path={`M2 ${y}H${width - 2}`} line={{ style }} />
    </svg>
  )
}
