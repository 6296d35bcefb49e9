// What the audience sees: the slide in motion, with ink, a cover and subtitles over it.

import { useMemo } from 'react'
import { isolate, tr, trWith } from '../../../i18n'
import { type SlideData, type SlideElement, STAGE_H } from '../../model'
import { triggers } from '../../motion'
import type { ShowSetup } from '../../show'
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
    const step = slide === show.slide ? place.step : Infinity
    return { ...place, step, slide, number: show.numberOf(slide) }
  }, [show, place, slide])
  const triggering = useMemo(() => triggers(slide), [slide])
  const clickOn = ({ id, kind, action }: SlideElement) => {
    if (show.state.screen !== 'none') return null
    if (triggering.has(id) || kind === 'zoom') return 'acts'
    return action ? (action.kind === 'none' ? 'nothing' : 'acts') : null
  }
  return (
    <Player
      cue={cue}
      theme={show.setup.theme}
      width={width}
      live={!isCopy}
      still={isCopy || reduced()}
      silent={isCopy}
      noAnimation={show.plan.noAnimation}
      clickOn={clickOn}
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

/**
 * With `isCopy`, the speaker's picture of what stands in the audience's window: the speaker points and draws on it as
 * well, and at the end it keeps the last slide.
 */
export function ShowStage({ show, width, isCopy }: StageProps & { isCopy?: boolean }) {
  const { surface } = show
  const { screen } = show.state
  const { stageW, subtitles } = show.setup
  const slide = isCopy ? show.lastSlide : show.slide
  return (
    <div className="show-stage" style={{ width, height: Math.round((width * STAGE_H) / stageW) }}>
      {slide ? (
        <PlayedSlide isCopy={isCopy} show={show} slide={slide} width={width} />
      ) : (
        <p className="show-end">{tr('انتهى عرض الشرائح. انقر للخروج.')}</p>
      )}
      {screen !== 'none' && <div className="show-cover" data-cover={screen} />}
      {surface && <InkLayer key={surface} show={show} />}
      {subtitles && !isCopy && <Caption {...subtitles} />}
    </div>
  )
}
