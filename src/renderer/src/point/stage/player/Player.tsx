// Draws a slide as its cue leaves it, and animates from the cue before it ahead of the next paint.

import { type MouseEvent, type ReactNode, use, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { inkOn, type SlideElement, STAGE_H, WIDE_STAGE_W } from '../../model'
import { hasMotion, homeOf, lookStyle, looksAfter, pointGroups, withPoints } from '../../motion'
import { ElementView, SlideContext, SlideView } from '../render'
import { type Cue, type Manner, Playback, playedBy } from './playback'
import './player.css'

export interface PlayerProps extends Manner {
  cue: Cue
  width: number
  /** Media play. */
  live?: boolean
  /** What a click on it does. Null: it is one on the slide. */
  clickOn?: (el: SlideElement) => 'acts' | 'nothing' | null
  /** The click goes no further. */
  onElementClick?: (el: SlideElement) => void
  /** The slide has come in, with its transition if it has one. */
  onEntered?: () => void
  /** The group of a step or a trigger has ended. */
  onPlayed?: () => void
  /** Over the slide, in px of the screen. */
  children?: ReactNode
}

function CuedSlide({ cue, theme, width, live, clickOn, onElementClick }: PlayerProps) {
  const motions = useMemo(() => {
    const looks = looksAfter(cue.slide, playedBy(cue))
    return new Map(Array.from(looks, ([id, look]) => [id, lookStyle(look)]))
  }, [cue])

  // Always wrapped: an element whose node is made anew loses its animations.
  const render = (el: SlideElement) => {
    const home = homeOf(el)
    const click = clickOn?.(home)
    const onClick = (event: MouseEvent) => {
      event.stopPropagation()
      event.preventDefault()
      onElementClick?.(home)
    }
    const classes = ['player-el', click === 'acts' && 'clickable', el.id !== home.id && 'points']
    return (
      <div className={classes.filter(Boolean).join(' ')} onClick={click ? onClick : undefined}>
        <ElementView el={el} theme={theme} motion={motions.get(el.id)} />
      </div>
    )
  }
  return (
    <SlideView
      slide={cue.slide}
      theme={theme}
      width={width}
      number={cue.number}
      live={live}
      render={render}
    />
  )
}

export function Player({ cue, ...props }: PlayerProps) {
  const { theme } = props
  const played = useMemo(() => {
    const ink = ({ kind, fill }: SlideElement) =>
      kind === 'shape' && fill !== 'none' ? inkOn(fill ?? theme.accent) : undefined
    return { ...cue, slide: withPoints(cue.slide, ink), groups: pointGroups(cue.slide, cue.groups) }
  }, [cue, theme])
  return <CuedPlayer {...props} cue={played} />
}

function CuedPlayer(props: PlayerProps) {
  const { cue, theme, width, still, children } = props
  const { stageW = WIDE_STAGE_W } = use(SlideContext)
  const [playback] = useState(() => new Playback())
  const [entered, setEntered] = useState<number>()
  const root = useRef<HTMLDivElement>(null)
  const drawn = useRef<{ props: PlayerProps; left?: Cue }>(null)

  // The slide that is left stays in its layer as it was last drawn, until the next has come in.
  const isNewVisit = drawn.current?.props.cue.visit !== cue.visit
  const left = isNewVisit ? drawn.current?.props.cue : drawn.current?.left
  const comesIn = cue.entering && !still && hasMotion(cue.slide.transition) && entered !== cue.visit
  const outgoing = comesIn ? left : undefined

  useLayoutEffect(() => {
    const before = drawn.current?.props.cue
    drawn.current = { props, left: outgoing }
    const nodes = root.current?.querySelectorAll<HTMLElement>(':scope > .player-layer') ?? []
    const layer = { cue, node: nodes[nodes.length - 1] }
    const manner = { ...props, stageW }
    const current = () => (drawn.current?.props.cue.visit === cue.visit ? drawn.current.props : undefined)

    if (before?.visit === cue.visit) {
      void playback.advance(layer, before, manner)?.then(() => current()?.onPlayed?.())
      return
    }
    void playback.enter(layer, outgoing && { cue: outgoing, node: nodes[0] }, manner).then(() => {
      if (comesIn && current()) setEntered(cue.visit)
      current()?.onEntered?.()
    })
  })

  useLayoutEffect(
    () => () => {
      drawn.current = null
      playback.stop()
    },
    [playback],
  )

  return (
    <div className="player" style={{ width, height: Math.round((width * STAGE_H) / stageW) }}>
      <div className="player-layers" ref={root}>
        {[
          outgoing && (
            <div key={outgoing.visit} className="player-layer outgoing">
              <CuedSlide cue={outgoing} theme={theme} width={width} live={props.live} />
            </div>
          ),
          <div key={cue.visit} className="player-layer">
            <CuedSlide {...props} />
          </div>,
        ]}
      </div>
      {children}
    </div>
  )
}
