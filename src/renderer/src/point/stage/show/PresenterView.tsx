// What the speaker sees: the slide, what comes next, the notes and the time.

import { type ReactNode, useState } from 'react'
import { tr, trWith, uiLocale } from '../../../i18n'
import { plainText, STAGE_H } from '../../model'
import { clock, hasStepsLeft, playingFrom, Stopwatch } from '../../show'
import { SlideView } from '../render'
import { EndButton, NextButton, PreviousButton, ShowButton, type ShowProps, ToolButtons } from './controls'
import { useInnerSize, useTicking } from './useWindows'

/**
 * Lays out the speaker's screen from the size of the window and the state of the show. The large
 * slide comes from the caller through `current`, which is told only the width: the smaller of 0.6
 * of the window's width and what the height leaves once BARS_HEIGHT is taken off. The clocks and
 * the size of the notes keep their own state, so they outlast a change of slide.
 */
const BARS_HEIGHT = 150
/**
 * From 18 in steps of 2 both ends are met exactly, and the buttons stop there.
 */
const NOTES_SIZE = { first: 18, least: 10, most: 48, step: 2 }
const TITLE_LENGTH = 60
const TIME_OF_DAY = new Intl.DateTimeFormat(uiLocale, { hour: '2-digit', minute: '2-digit' })

function Clocks() {
  // Made once for as long as the view is mounted. React does not see it change, so the time is
  // read anew at each tick.
  const [timer] = useState(() => new Stopwatch())
  const tick = useTicking()
  const run = (paused: boolean) => {
    timer.setPaused(paused)
    // Without this the icon would keep its old look until the next tick.
    tick()
  }
  const restart = () => {
    timer.reset()
    // A paused timer runs again after a reset, rather than standing at zero.
    run(false)
  }
  return (
    <>
      <time role="timer">{clock(timer.seconds)}</time>
      <ShowButton
        icon={timer.isPaused ? 'play' : 'pause'}
        label={timer.isPaused ? 'متابعة المؤقت' : 'إيقاف المؤقت مؤقتًا'}
        onClick={() => run(!timer.isPaused)}
      />
      <ShowButton icon="refresh" label="إعادة تعيين المؤقت" onClick={restart} />
      <time className="quiet presenter-rest">{TIME_OF_DAY.format()}</time>
    </>
  )
}

function Notes({ show }: ShowProps) {
  const [size, setSize] = useState(NOTES_SIZE.first)
  const { least, most, step } = NOTES_SIZE
  // Notes of nothing but spaces count as none.
  const notes = show.slide?.notes?.trim()
  // The position as key builds the box anew for each slide, so long notes start at their top
  // again, while the chosen size stays.
  return (
    <>
      <div key={show.state.place.position} className="presenter-notes" style={{ fontSize: size }}>
        {notes ? <p dir="auto">{notes}</p> : <p className="quiet">{tr('لا توجد ملاحظات')}</p>}
      </div>
      <div className="presenter-sizes">
        <ShowButton label="تكبير خط الملاحظات" onClick={() => setSize(Math.min(most, size + step))}>
          <bdi dir="ltr">A+</bdi>
        </ShowButton>
        <ShowButton label="تصغير خط الملاحظات" onClick={() => setSize(Math.max(least, size - step))}>
          <bdi dir="ltr">A-</bdi>
        </ShowButton>
      </div>
    </>
  )
}

export function PresenterView({ show, current }: ShowProps & { current: (width: number) => ReactNode }) {
  const { w, h } = useInnerSize(window)
  const { plan, slide, lastSlide } = show
  const { slides, theme, stageW } = show.setup
  const { place } = show.state
  // As long as the current slide has steps left, it is itself what comes next. After that it is
  // the next slide that plays, looked for from the following position; past the last there is
  // none, and the words for the end stand instead.
  const coming = hasStepsLeft(plan, place) ? slide : plan.order[playingFrom(plan, place.position + 1)]
  // A window 1000 px wide gives 300; from 1200 px on it stays at 360.
  const comingWidth = Math.min(360, 0.3 * w)
  const title = plainText(slide?.els.find(({ ph }) => ph === 'title')?.text)
  return (
    <div className="presenter">
      <header className="show-bar">
        <Clocks />
        <EndButton show={show} />
      </header>
      {current(Math.max(1, Math.floor(Math.min(0.6 * w, ((h - BARS_HEIGHT) * stageW) / STAGE_H))))}
      <aside>
        <h2>{tr('التالي')}</h2>
        <div
          className="presenter-next"
          style={{ width: comingWidth, height: (comingWidth * STAGE_H) / stageW }}
          inert
        >
          {coming ? (
            <SlideView slide={coming} theme={theme} width={comingWidth} number={show.numberOf(coming)} />
          ) : (
            tr('نهاية عرض الشرائح')
          )}
        </div>
        <Notes show={show} />
      </aside>
      <footer className="show-bar">
        <PreviousButton show={show} />
        <output>{trWith('شريحة {0} من {1}', lastSlide ? show.numberOf(lastSlide) : 0, slides.length)}</output>
        <NextButton show={show} />
        <ToolButtons show={show} />
        <span className="quiet presenter-rest">
          <bdi dir="auto">{title.slice(0, TITLE_LENGTH)}</bdi>
        </span>
      </footer>
    </div>
  )
}
