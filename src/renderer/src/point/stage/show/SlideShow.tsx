// A show on screen: over the whole screen, as the reading view, or as the presenter view with its audience.

import { type MouseEvent, memo, type ReactNode, useLayoutEffect, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { tr, trWith } from '../../../i18n'
import { plainText } from '../../model'
import { BAR, type Show, type ShowSetup, sizeToFit } from '../../show'
import { SlideScope } from '../render'
import { ReadingBar, RehearsalBar, type ShowProps, Toolbar } from './controls'
import { PresenterView } from './PresenterView'
import { ShowStage } from './ShowStage'
import { SlideGrid } from './SlideGrid'
import { useInnerSize, useScreen, useShowKeys } from './useWindows'
import './show.css'

/** The slide by its number and title, for those who do not see it. */
function heard({ slide, setup: { slides } }: Show): string {
  // After the last slide there is none to name, so the end itself is announced.
  if (!slide) return tr('نهاية عرض الشرائح')
  const title = plainText(slide.els.find(({ ph }) => ph === 'title')?.text).trim()
  // Counted among all slides of the setup, not by the position in the show, which may leave some
  // out or repeat them.
  const number = trWith('الشريحة {0}', slides.findIndex(({ id }) => id === slide.id) + 1)
  return title ? `${number}: ${title}` : number
}

/**
 * Kept outside the component so that it stays the same function: React would call a new one after
 * every drawing, and the show would pull the focus back each time.
 */
const takeFocus = (element: HTMLElement | null) => element?.focus({ preventScroll: true })

/** The speaker's picture of a film or a sound starts and stops the one that the audience sees. */
function togglePlayer(picture: Element, { audience }: ShowSetup): void {
  const id = picture.closest<HTMLElement>('[data-el]')?.dataset.el ?? ''
  // Searched in the audience's document, since the speaker's own picture is silent and still. The
  // id is escaped because it goes into a selector.
  const found = audience?.document.querySelectorAll<HTMLMediaElement>(
    `[data-el="${CSS.escape(id)}"] :is(video, audio)`,
  )
  const player = found?.[found.length - 1] // the slide that is being left stands before the one that comes in
  // The browser may refuse to play, which rejects the promise; that is only logged. Where no
  // player is found, both branches do nothing.
  if (player?.paused) player.play().catch(error => console.warn('[show]', error))
  else player?.pause()
}

/** Where a click counts as one on the show. */
function Floor({ show, isCopy, children }: ShowProps & { isCopy?: boolean; children: ReactNode }) {
  const click = (event: MouseEvent) => {
    // Only on the speaker's copy. Elsewhere a click on a film goes on to the checks below.
    const picture = isCopy && (event.target as Element).closest('.slide-video, .slide-sound')
    if (picture) return togglePlayer(picture, show.setup)
    const address = (event.target as Element).closest('a')?.dataset.address
    // A link is followed instead of advancing, so one click never does both.
    if (address) show.follow(address)
    else show.click()
  }
  const goBack = (event: MouseEvent) => {
    event.preventDefault()
    // The browser's menu is kept away in any case, but with a presenter view a right click does
    // not go back, in the audience's window either.
    if (!show.setup.presenter) show.previous()
  }
  return (
    <div className="show-floor" onClick={click} onContextMenu={goBack}>
      {children}
    </div>
  )
}

/**
 * `view` is this window or the audience's, and the slide is fitted to that one's size. In the
 * reading view the height of its bar is taken off first.
 */
function WholeWindow({ show, view }: ShowProps & { view: Window }) {
  const { w, h } = useInnerSize(view)
  const { windowed, stageW } = show.setup
  return (
    <Floor show={show}>
      <ShowStage show={show} width={sizeToFit(w, windowed ? h - BAR : h, stageW)} />
    </Floor>
  )
}

function Presenting({ show }: ShowProps) {
  // Without an audience window the speaker's slide is no copy: it moves and sounds itself. With
  // one, the portal draws into the other window from the same React tree, so both sides share one
  // show and one scope.
  const { audience } = show.setup
  return (
    <>
      <PresenterView
        show={show}
        current={width => (
          <Floor show={show} isCopy={!!audience}>
            <ShowStage isCopy={!!audience} show={show} width={width} />
          </Floor>
        )}
      />
      {audience &&
        !audience.closed &&
        createPortal(
          <div className="slide-show" tabIndex={-1}>
            <WholeWindow show={show} view={audience} />
          </div>,
          audience.document.body,
        )}
    </>
  )
}

export const SlideShow = memo(function SlideShow({ show }: ShowProps) {
  // Only `grid` is used here, but the subscription draws the whole show again at each change of
  // state. The parts below read `show.state` without subscribing, and rely on this.
  const { grid } = useSyncExternalStore(show.subscribe, () => show.state)
  // Stands before the hooks for keys and screen, as effects of one kind run in order: the show has
  // begun before the first key is heard. Another show closes the old one first.
  useLayoutEffect(() => {
    show.begin()
    return () => show.close()
  }, [show])
  useShowKeys(show)
  useScreen(show)
  const { rehearsal } = show
  const { slides, dir, stageW, windowed, presenter, opts } = show.setup

  // The reading view, the presenter view and a rehearsal bring buttons of their own, and a kiosk
  // gets none, so the toolbar is left for the plain full screen.
  return (
    <SlideScope
      slides={slides}
      dir={dir}
      stageW={stageW}
      master={opts.master}
      backings={opts.backings}
      hideInk={opts.hideInk}
      noControls={opts.mediaControls === false}
    >
      <section className="slide-show" aria-label={tr('عرض الشرائح')} tabIndex={-1} ref={takeFocus}>
        <output className="show-heard">{heard(show)}</output>
        {presenter ? <Presenting show={show} /> : <WholeWindow show={show} view={window} />}
        {windowed && <ReadingBar show={show} />}
        {rehearsal && <RehearsalBar show={show} rehearsal={rehearsal} />}
        {!(windowed || presenter || rehearsal || opts.kiosk) && <Toolbar show={show} />}
        {grid && <SlideGrid show={show} />}
      </section>
    </SlideScope>
  )
})
