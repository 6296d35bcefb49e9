// The layer over a shown slide on which the speaker points, draws and erases.

import { memo, type PointerEvent, useEffect, useSyncExternalStore } from 'react'
import { placesPassed } from '../../../ink'
import { useDrag } from '../../../lib/drag'
import { type StagePoint, strokeErased, strokePath } from '../../ink'
import { STAGE_H } from '../../model'
import { LASER_COLOR, PEN_COLOR, type PointerTool, type ShowStroke } from '../../show'
import type { ShowProps } from './controls'

/**
 * Turns presses and moves on the slide into strokes, erasures or a laser dot, all in stage units,
 * so they fit whatever width the slide is drawn at. What is still going on, the live stroke or the
 * laser, lives in `pointing`, which each layer on the same show subscribes to. A finished stroke
 * moves from there to the strokes of the show. The tool decides at the press which way is taken.
 */
type Nib = Pick<ShowStroke, 'width' | 'alpha'> & { color?: string }
type Place = Pick<MouseEvent, 'clientX' | 'clientY'>

/**
 * A tool without an entry here draws nothing. The pen names no colour, so the show's own pen
 * colour holds for it.
 */
const NIBS: Partial<Record<PointerTool, Nib>> = {
  pen: { width: 4, alpha: 1 },
  highlighter: { width: 22, alpha: 0.4, color: '#ffff00' },
}

/**
 * While the live stroke grows, the layer is drawn again with each move; finished strokes keep
 * their `pts` array, so memo spares working out their paths again.
 */
const Stroke = memo(function Stroke({ pts, color, width, alpha }: ShowStroke) {
  return (
    <path
      d={strokePath(pts)}
      stroke={color}
      strokeWidth={width}
      opacity={alpha}
      strokeLinecap={alpha < 1 ? 'square' : 'round'}
    />
  )
})

/** The speaker's slide and the audience's have one each, and draw the same. */
export function InkLayer({ show }: ShowProps) {
  const { strokes, pointing } = show
  const { tool } = show.state
  const { stageW, opts } = show.setup
  const { stroke: live, laser } = useSyncExternalStore(pointing.subscribe, () => pointing.state)
  const startDrag = useDrag()
  // The slide is left: nothing that was begun on it goes on.
  useEffect(() => () => pointing.set({}), [pointing])

  // With a stageW of 960 and a layer 480 px wide, a press 120 px from its left edge gives x = 240.
  const placeIn = (layer: Element, { clientX, clientY }: Place): StagePoint => {
    const { left, top, width, height } = layer.getBoundingClientRect()
    return { x: ((clientX - left) / width) * stageW, y: ((clientY - top) / height) * STAGE_H }
  }
  const write = (press: PointerEvent, nib: Nib) => {
    const { currentTarget: layer } = press
    // The nib is spread after the pen colour, so the highlighter stays yellow whatever colour the
    // pen has.
    let stroke: ShowStroke = { color: opts.penColor ?? PEN_COLOR, ...nib, pts: [placeIn(layer, press)] }
    pointing.set({ stroke })
    startDrag(press, {
      onMove: event => {
        const passed = placesPassed(event).map(place => placeIn(layer, place))
        // A new array each time, not a push: the memoised Stroke would not notice points added to
        // the old one.
        stroke = { ...stroke, pts: [...stroke.pts, ...passed] }
        pointing.set({ stroke })
      },
      onEnd: how => {
        pointing.set({})
        // A drag that was given up leaves no stroke. The strokes are read from the show now, not
        // from the drawing in which the press began.
        if (how !== 'givenUp') show.setStrokes([...show.strokes, stroke])
      },
    })
  }
  const erase = (press: PointerEvent) => {
    const { currentTarget: layer } = press
    let last = placeIn(layer, press)
    const eraseTo = (at: StagePoint) => {
      const { strokes } = show // not those of the last drawing: moves come faster
      // Tests the way from the last place to this one, so a quick move does not jump over a
      // stroke. At most one stroke goes with each move.
      const index = strokeErased(strokes, last, at)
      last = at
      if (index >= 0) show.setStrokes(strokes.filter((_, i) => i !== index))
    }
    startDrag(press, { onMove: event => eraseTo(placeIn(layer, event)) })
    // A way of no length, so that a press without a move erases too.
    eraseTo(last)
  }
  const onPress = (press: PointerEvent) => {
    const nib = NIBS[tool]
    // Other buttons draw nothing; a right click is left to the floor around the slide.
    if (press.button !== 0) return
    if (nib) write(press, nib)
    else if (tool === 'eraser') erase(press)
  }

  return (
    <svg
      className="show-ink"
      data-tool={tool}
      viewBox={`0 0 ${stageW} ${STAGE_H}`}
      aria-hidden="true"
      onPointerDown={onPress}
      onPointerMove={event =>
        tool === 'laser' && pointing.set({ laser: placeIn(event.currentTarget, event) })
      }
      onPointerLeave={() => laser && pointing.set({})}
      onClick={event => event.stopPropagation()}
    >
      {strokes.map((stroke, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stroke has no state
        <Stroke key={i} {...stroke} />
      ))}
      {live && <Stroke {...live} />}
      {tool === 'laser' && laser && (
        <circle cx={laser.x} cy={laser.y} r={9} color={opts.laserColor ?? LASER_COLOR} />
      )}
    </svg>
  )
}
