// Previews of a transition and of animations: they stand in for the editing stage while they play.

import { type PointerEvent as Press, useEffect, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import type { StandIn } from '../../commands'
import { animsOf, type DeckTheme, type SlideAnimation, type SlideData } from '../../model'
import { clickGroups } from '../../motion'
import { type Cue, Player } from '../../stage/player'
import { motionOf, setMotion } from './state'

const PAUSE_MS = 250

interface PreviewProps {
  /** They play one after another; a first that does not enter is only where they start from. Read once. */
  cues: readonly Cue[]
  theme: DeckTheme
  width: number
  onDone: () => void
}

function transitionCues(from: SlideData | undefined, to: SlideData, number: number): Cue[] {
  const plain = (slide: SlideData, number: number) => ({ slide: { ...slide, anims: [] }, number, step: 0 })
  // With no slide before it, the transition plays with nothing underneath.
  const first = from ? [{ ...plain(from, number - 1), visit: 0 }] : []
  return [...first, { ...plain(to, number), visit: 1, entering: true }]
}

function animationCues(slide: SlideData, play: readonly SlideAnimation[], number: number): Cue[] {
  const anims = animsOf(slide)
  const from = anims.findIndex(({ id }) => id === play[0].id)
  const groups = [anims.slice(0, Math.max(0, from)), ...clickGroups(play)]
  return groups.map((_, index) => ({ slide, number, visit: 0, groups, step: index + 1 }))
}

/** What stands there again takes the press as its own. Beside all elements it only ends the preview: the selection stays. */
function passOn(press: Press, endPreview: () => void): void {
  press.stopPropagation()
  flushSync(endPreview)
  const under = document.elementFromPoint(press.clientX, press.clientY)
  if (under?.closest('[data-hit]')) under.dispatchEvent(new PointerEvent(press.type, press.nativeEvent))
}

function Preview({ theme, width, ...props }: PreviewProps) {
  const [{ cues, onDone }] = useState(props)
  const [at, setAt] = useState(0)
  const [ended, setEnded] = useState<number>()

  useLayoutEffect(() => setAt(cues[0].entering ? 0 : 1), [cues])
  useEffect(() => {
    if (ended === undefined) return
    const timer = setTimeout(() => (ended + 1 < cues.length ? setAt(ended + 1) : onDone()), PAUSE_MS)
    return () => clearTimeout(timer)
  }, [ended, cues, onDone])

  const onEnd = () => setEnded(at)
  return (
    <div className="motion-preview" onPointerDown={event => passOn(event, onDone)}>
      <Player
        cue={cues[at]}
        theme={theme}
        width={width}
        onEntered={cues[at].entering ? onEnd : undefined}
        onPlayed={onEnd}
      />
    </div>
  )
}

export const PREVIEW: StandIn = {
  shown: controller => !!motionOf(controller).preview,
  View({ controller, width }) {
    const { slide, slides, index, theme } = controller
    const { preview } = motionOf(controller)
    if (!slide || !preview) return null
    const cues = preview.play
      ? animationCues(slide, preview.play, index + 1)
      : transitionCues(slides[index - 1], slide, index + 1)
    const onDone = () => setMotion(controller, { preview: null })
    return <Preview key={preview.key} cues={cues} theme={theme} width={width} onDone={onDone} />
  },
}
