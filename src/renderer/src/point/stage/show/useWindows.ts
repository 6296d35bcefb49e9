// What a show takes from the windows that it stands in: their size, their keys and the whole screen.

import { useEffect, useLayoutEffect, useReducer, useState } from 'react'
import { bridge } from '../../../../../bridge'
import type { Show } from '../../show'
import { pressKey } from '../../show'

const TICK_MS = 500

const sizeOf = (view: Window) => ({ w: view.innerWidth, h: view.innerHeight })

export function useInnerSize(view: Window): { w: number; h: number } {
  const [size, setSize] = useState(() => sizeOf(view))
  useLayoutEffect(() => {
    const measure = () => setSize(sizeOf(view))
    view.addEventListener('resize', measure)
    return () => view.removeEventListener('resize', measure)
  }, [view])
  return size
}

/** Draws a clock anew as time passes. Answers a function that does so at once. */
export function useTicking(): () => void {
  const [, tick] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const timer = setInterval(tick, TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return tick
}

function takeKeysBack({ document }: Window, from: string): void {
  const held = document.activeElement as HTMLElement | null
  if (!held?.matches(from)) return
  held.blur() // beside a film that fills the screen nothing takes the focus
  held.closest<HTMLElement>('.slide-show')?.focus({ preventScroll: true })
}

/** A click into an online video takes the keys to a page that is not ours. Whoever went there by Tab may stay. */
function watchFrames(view: Window, signal: AbortSignal): void {
  // The frame has the focus only after the window's blur.
  view.addEventListener('blur', () => setTimeout(() => takeKeysBack(view, 'iframe:hover')), { signal })
}

const USES = ['play', 'pause', 'seeked', 'volumechange', 'ratechange', 'fullscreenchange', 'pointerover']

const PLAYS = ['play', 'pause', 'ended'] as const

function tellOfPlayers(view: Window, show: Show, signal: AbortSignal): void {
  for (const type of PLAYS) {
    const tell = ({ target }: Event) => {
      const player = target as HTMLMediaElement
      if (player.matches('.slide-video, .slide-player')) show.followPlayer(player, type)
    }
    view.addEventListener(type, tell, { capture: true, signal })
  }
}

/** The browser's controls of a film or a sound keep every key as long as one of them has the focus. */
function watchPlayers(view: Window, signal: AbortSignal): void {
  const onUse = ({ target, type }: Event) => {
    const isLeft = type !== 'pointerover' || target !== view.document.activeElement
    if (isLeft) takeKeysBack(view, 'video, audio')
  }
  for (const type of USES) view.addEventListener(type, onUse, { capture: true, signal })
}

/** What a click on the slide follows. */
const FOLLOWED =
  '.show-floor .player-layer:not(.outgoing) :is(.player-el.clickable > .slide-el, a[data-address])'

/** Tab reaches on the slide what a click follows, and Enter or Space follows it. True when the key is used up. */
function followByKey({ document }: Window, { state }: Show, { key }: KeyboardEvent): boolean {
  if (state.grid || state.typed || state.screen !== 'none') return false
  if (key === 'Tab') {
    for (const stop of document.querySelectorAll<HTMLElement>(FOLLOWED)) stop.tabIndex = 0
  }
  const held = document.activeElement as HTMLElement | null
  if ((key !== 'Enter' && key !== ' ') || !held?.matches(FOLLOWED)) return false
  held.click()
  return true
}

export function useShowKeys(show: Show): void {
  useLayoutEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    const onKey = (view: Window, event: KeyboardEvent) => {
      if (document.querySelector('.modal-backdrop')) return
      if (!followByKey(view, show, event) && !pressKey(show, event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    for (const view of [window, show.setup.audience]) {
      if (!view) continue
      view.addEventListener('keydown', event => onKey(view, event), { capture: true, signal })
      view.addEventListener('click', () => takeKeysBack(view, FOLLOWED), { capture: true, signal })
      watchFrames(view, signal)
      watchPlayers(view, signal)
      tellOfPlayers(view, show, signal)
    }
    return () => listening.abort()
  }, [show])
}

/** The show ends with its full screen, or with its audience's window. */
export function useScreen(show: Show): void {
  useEffect(() => {
    const { windowed, presenter, audience, display } = show.setup
    if (audience) {
      const timer = setInterval(() => audience.closed && show.end(), TICK_MS)
      return () => clearInterval(timer)
    }
    if (windowed || presenter || !bridge) return
    // The host's, not the page's own: there the browser would take Escape.
    const { fullscreen, onFullscreenEnd } = bridge.windows
    const ask = (on: boolean) => fullscreen(on, display).catch(error => console.warn('[show]', error))
    const unheard = onFullscreenEnd(show.end)
    void ask(true)
    return () => {
      unheard()
      void ask(false)
    }
  }, [show])
}
