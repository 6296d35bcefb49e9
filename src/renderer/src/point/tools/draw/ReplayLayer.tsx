// Ink Replay: the slide's strokes draw themselves again, one after another.

import { useLayoutEffect, useRef } from 'react'
import type { StageLayer } from '../../commands'
import { strokeTime } from '../../ink'
import type { DeckTheme, SlideElement } from '../../model'
import { ElementView } from '../../stage/render'
import { drawState } from './state'

export const ReplayLayer: StageLayer = ({ controller }) => {
  const { replay } = drawState(controller)
  return replay && <Replay strokes={replay.strokes} theme={controller.theme} />
}

/**
 * Draws the strokes as ordinary elements and animates their paths. The effect depends on `strokes`
 * alone, so a new theme recolours them without starting the replay again.
 */
function Replay({ strokes, theme }: { strokes: readonly SlideElement[]; theme: DeckTheme }) {
  const layer = useRef<HTMLDivElement>(null)
  // A layout effect runs before the browser paints, so the stage is marked before the first frame
  // of the replay.
  useLayoutEffect(() => {
    // Not by :has(), which would have every stroke styled anew whenever one comes or goes.
    const stage = layer.current?.closest('.editing-stage')
    stage?.toggleAttribute('data-replaying', true)
    let delay = 0
    const animations = strokes.map((el, i) => {
      // Each stroke waits for those before it: with times of 0.5 and 1 second, the second starts
      // at 500 ms and the replay ends at 1500 ms. 'forwards' holds a finished stroke at its last
      // frame but applies nothing during the delay, so a waiting stroke keeps its stylesheet look.
      const timing = { delay, duration: 1000 * strokeTime(el), fill: 'forwards' } as const
      delay += timing.duration
      const line = layer.current?.children[i]?.querySelector('path')
      // With the length declared as 1, a dash offset from 1 to 0 spans the whole path whatever its
      // real length.
      line?.setAttribute('pathLength', '1')
      return line?.animate({ strokeDashoffset: [1, 0], visibility: ['visible', 'visible'] }, timing)
    })
    return () => {
      stage?.removeAttribute('data-replaying')
      for (const animation of animations) animation?.cancel()
    }
  }, [strokes])
  return (
    <div ref={layer} className="ink-replay">
      {strokes.map(el => (
        <ElementView key={el.id} el={el} theme={theme} />
      ))}
    </div>
  )
}
