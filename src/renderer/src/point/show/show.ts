// A running show: its place, its tools and its timers. The views draw it and call it.

import { bridge } from '../../../../bridge'
import { mediaUrl } from '../media'
import type { ElementAction, SlideData, SlideElement } from '../model'
import { transitionSeconds } from '../motion'
import { fire, goTo, next, type Place, type Plan, previous } from './place'
import { shownSlides } from './playlist'
import type { PointerTool, ShowResult, ShowSetup, ShowStroke } from './records'
import { Rehearsal } from './rehearsal'
import { Stopwatch } from './stopwatch'

export type Cover = 'none' | 'black' | 'white'

export interface ShowState {
  place: Place
  tool: PointerTool
  ink: Readonly<Record<string, readonly ShowStroke[]>>
  screen: Cover
  grid: boolean
  menu: boolean
  /** The digits of a slide to jump to. */
  typed: string
}

const SLIDE_LINK = '#slide-'
const NO_STROKES: readonly ShowStroke[] = []

const ACTIONS: Record<ElementAction['kind'], (show: Show, action: ElementAction) => void> = {
  next: show => show.next(),
  prev: show => show.previous(),
  first: show => show.goTo(0),
  last: show => show.goTo(show.count - 1),
  end: show => show.end(),
  slide: (show, { slide }) => show.goToSlide(slide),
  url: (show, { url = '' }) => show.follow(url),
}

export class Show {
  readonly plan: Plan
  readonly rehearsal: Rehearsal | null
  readonly totalClock = new Stopwatch()
  state: ShowState
  #isOver = false
  #timers: ReturnType<typeof setTimeout>[] = []
  #narration: HTMLAudioElement | null = null
  readonly #listeners = new Set<() => void>()

  constructor(
    readonly setup: ShowSetup,
    private readonly onExit: (result: ShowResult) => void,
  ) {
    const { slides, start, mode, opts } = setup
    const { shown, first } = shownSlides(slides, start, opts.slideIds)
    this.plan = {
      shown,
      loops: mode === 'show' && !!(opts.loop || opts.kiosk),
      noAnimation: !!opts.noAnimation,
    }
    this.rehearsal = mode === 'show' ? null : new Rehearsal(mode === 'record')
    const place = goTo(this.plan, { visit: 0 }, first)
    this.state = { place, tool: 'arrow', ink: {}, screen: 'none', grid: false, menu: false, typed: '' }
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  get count(): number {
    return this.plan.shown.length
  }

  /** Undefined at the end screen. */
  get slide(): SlideData | undefined {
    return this.plan.shown[this.state.place.position]
  }

  get strokes(): readonly ShowStroke[] {
    return (this.slide && this.state.ink[this.slide.id]) ?? NO_STROKES
  }

  /** In the whole deck, from 1. */
  numberOf(slide: SlideData): number {
    return this.setup.slides.indexOf(slide) + 1
  }

  /** When the first slide is on screen. */
  begin(): void {
    this.totalClock.reset()
    this.#enter()
  }

  /** When the show has left the screen, ended or not. */
  close(): void {
    this.#isOver = true
    this.rehearsal?.cancel()
    this.#leave()
  }

  end = (): void => {
    if (this.#isOver) return
    this.#isOver = true
    this.#leave()
    const inked = Object.entries(this.state.ink).filter(([, strokes]) => strokes.length)
    const ink = inked.length ? { ink: Object.fromEntries(inked) } : {}
    if (this.rehearsal) void this.rehearsal.result().then(result => this.onExit({ ...result, ...ink }))
    else this.onExit(ink)
  }

  set(patch: Partial<ShowState>): void {
    this.state = { ...this.state, ...patch }
    for (const listener of this.#listeners) listener()
  }

  next = (): void => {
    const place = next(this.plan, this.state.place)
    if (place) this.#move(place)
    else this.end()
  }

  previous = (): void => this.#move(previous(this.plan, this.state.place))

  /** Nothing happens where no slide is shown at that position. */
  goTo(position: number, entering = true): void {
    if (this.plan.shown[position]) this.#move(goTo(this.plan, this.state.place, position, entering))
  }

  goToSlide(slideId?: string): void {
    this.goTo(this.plan.shown.findIndex(({ id }) => id === slideId))
  }

  follow(address: string): void {
    if (address.startsWith(SLIDE_LINK)) this.goToSlide(address.slice(SLIDE_LINK.length))
    else if (/^(https?|mailto):/i.test(address))
      bridge?.openExternal(address).catch(error => console.error('[link]', error))
  }

  /** A click beside all that is clickable. */
  click(): void {
    if (this.state.menu) this.set({ menu: false })
    else if (this.state.screen !== 'none') this.set({ screen: 'none' })
    else if (!this.slide || (!this.setup.opts.kiosk && this.slide.transition?.click !== false)) this.next()
  }

  clickElement = (el: SlideElement): void => {
    const fired = fire(this.plan, this.state.place, el.id)
    if (fired) this.#move(fired)
    else if (el.kind === 'zoom') this.goToSlide(el.target)
    else if (el.action) ACTIONS[el.action.kind](this, el.action)
  }

  toggleCover(cover: Cover): void {
    this.set({ screen: this.state.screen === cover ? 'none' : cover })
  }

  setStrokes(strokes: readonly ShowStroke[]): void {
    if (this.slide) this.set({ ink: { ...this.state.ink, [this.slide.id]: strokes } })
  }

  #move(place: Place): void {
    if (this.#isOver) return
    const isNewVisit = place.visit !== this.state.place.visit
    if (isNewVisit) this.#leave()
    this.set({ place })
    if (isNewVisit) this.#enter()
  }

  #enter(): void {
    const { slide, rehearsal } = this
    if (!slide) return
    if (rehearsal) {
      rehearsal.enter(slide)
      return
    }
    const { narrations, useTimings } = this.setup.opts
    const { narration, transition } = slide
    const later = (secs: number, run: () => void) =>
      this.#timers.push(setTimeout(run, Math.min(2 ** 31 - 1, (transitionSeconds(transition) + secs) * 1000)))
    if (narration && narrations !== false) later(0, () => this.#narrate(narration.src))
    if (transition?.after !== undefined && useTimings !== false)
      later(transition.after, () =>
        this.#move(goTo(this.plan, this.state.place, this.state.place.position + 1)),
      )
  }

  #narrate(src: string): void {
    this.#narration = new Audio(mediaUrl(src))
    this.#narration.play().catch(error => console.warn('[narration]', error))
  }

  #leave(): void {
    for (const timer of this.#timers.splice(0)) clearTimeout(timer)
    // Without its source the player is given back at once: the browser has only so many.
    this.#narration?.removeAttribute('src')
    this.#narration?.load()
    this.#narration = null
    this.rehearsal?.leave()
  }
}
