// What the audience sees: the slide in motion, with ink, a cover and subtitles over it.

import { useMemo } from 'react'
import { isolate, tr, trWith } from '../../../i18n'
import { type SlideData, type SlideElement, STAGE_H } from '../../model'
import { triggers } from '../../motion'
import { LASER_COLOR, PEN_COLOR, type ShowSetup } from '../../show'
import { type Cue, Player } from '../player'
import type { ShowProps } from './controls'
import { InkLayer } from './InkLayer'
import { useSubtitles } from './useSubtitles'

type StageProps = ShowProps & { width: number }

const reduced = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** With `isCopy` it shows the same looks, and neither moves nor sounds. */
function PlayedSlide({ show, width, slide, isCopy }: StageProps & { slide: SlideData; isCopy?: boolean }) {
  const { place } = show.state
  const cue = useMemo((): Cue => {
    const step = slide === show.plan.shown[place.position] ? place.step : Infinity
    return { ...place, step, slide, number: show.numberOf(slide) }
  }, [show, place, slide])
  const triggering = useMemo(() => triggers(slide), [slide])
  const isClickable = (el: SlideElement) =>
    show.state.screen === 'none' && (triggering.has(el.id) || !!el.action || el.kind === 'zoom')
  return (
    <Player
      cue={cue}
      theme={show.setup.theme}
      width={width}
      live={!isCopy}
      still={isCopy || reduced()}
      silent={isCopy}
      noAnimation={show.plan.noAnimation}
      isClickable={isClickable}
      onElementClick={show.clickElement}
    />
  )
}

function Caption({ lang, pos }: NonNullable<ShowSetup['subtitles']>) {
  const { line, partial, error } = useSubtitles(lang)
  if (!line && error === undefined) return null
  return (
    <p className="show-caption" dir="auto" data-pos={pos} data-partial={partial || undefined}>
      {error === undefined ? line : trWith('الترجمة غير متاحة: {0}', isolate(error))}
    </p>
  )
}

export function ShowStage({ show, width }: StageProps) {
  const { slide, surface, strokes } = show
  const { tool, screen } = show.state
  const { stageW, opts, subtitles } = show.setup
  return (
    <div className="show-stage" style={{ width, height: Math.round((width * STAGE_H) / stageW) }}>
      {slide ? (
        <PlayedSlide show={show} slide={slide} width={width} />
      ) : (
        <p className="show-end">{tr('انتهى عرض الشرائح. انقر للخروج.')}</p>
      )}
      {screen !== 'none' && <div className="show-cover" data-cover={screen} />}
      {surface && (
        <InkLayer
          key={surface}
          {...{ strokes, tool, stageW }}
          color={opts.penColor ?? PEN_COLOR}
          laser={opts.laserColor ?? LASER_COLOR}
          onStroke={stroke => show.setStrokes([...show.strokes, stroke])}
          onErase={index => show.setStrokes(show.strokes.filter(stroke => stroke !== strokes[index]))}
        />
      )}
      {subtitles && <Caption {...subtitles} />}
    </div>
  )
}

/** The speaker's picture of the slide that stands in the audience's window; at the end, of the last one. */
export function PresenterCopy({ show, width }: StageProps) {
  const slide = show.slide ?? show.plan.shown.at(-1)
  return slide ? <PlayedSlide isCopy show={show} slide={slide} width={width} /> : <div style={{ width }} />
}
