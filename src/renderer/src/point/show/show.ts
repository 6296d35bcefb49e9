// A running show: its place, its tools and its timers. The views draw it and call it.

import { bridge } from '../../../../bridge'
import { mediaUrl } from '../media'
import type { ElementAction, SlideData, SlideElement } from '../model'
import { transitionSeconds } from '../motion'
import {
  fire,
  goTo,
  next,
  type Place,
  type Plan,
  playedSeconds,
  playingBefore,
  playingFrom,
  previous,
  returnTo,
  stepsLeft,
} from './place'
import { playingOrder } from './playlist'
import { Pointing } from './pointing'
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
const LONGEST_TIMER = 2 ** 31 - 1
const NO_STROKES: readonly ShowStroke[] = []

const ACTIONS: Record<ElementAction['kind'], (show: Show, action: ElementAction) => void> = {
  next: show => show.next(),
  prev: show => show.previous(),
  first: show => show.goToFirst(),
  last: show => show.goToLast(),
  back: show => show.goBack(),
  end: show => show.end(),
  slide: (show, { slide }) => show.goToSlide(slide),
  url: (show, { url = '' }) => show.follow(url),
  none: () => undefined,
}

export class Show {
  readonly plan: Plan
  readonly rehearsal: Rehearsal | null
  readonly totalClock = new Stopwatch()
  readonly pointing = new Pointing()
  state: ShowState
  #isOver = false
  /** Runs while the slide is seen: its timing and its speaker wait behind the black and the white screen and the grid of all slides. */
  readonly #seenClock = new Stopwatch()
  /** When a slide with a timing is left, and when its next step comes by itself, in seconds of that clock. */
  #leavesAt: number | null = null
  #advancesAt: number | null = null
  #advancing?: ReturnType<typeof setTimeout>
  #narrating?: ReturnType<typeof setTimeout>
  #narration: HTMLAudioElement | null = null
  /** Films and sounds of the slide that were started and have not come to their end: its timing waits for them. */
  readonly #unfinished = new Set<object>()
  /** The slide that was shown before this one, as it stood when it was left. */
  #left?: Place
  #isDue = false
  readonly #listeners = new Set<() => void>()

  constructor(
    readonly setup: ShowSetup,
    private readonly onExit: (result: ShowResult) => void,
  ) {
    const { slides, start, mode, opts } = setup
    const { first, ...order } = playingOrder(slides, start, opts.slideIds)
    this.plan = {
      ...order,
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

  /** Undefined at the end screen. */
  get slide(): SlideData | undefined {
    return this.plan.order[this.state.place.position]
  }

  /** What the speaker sees: at the end screen still the slide that was shown before it. */
  get lastSlide(): SlideData | undefined {
    return this.slide ?? this.plan.order[this.#left?.position ?? -1]
  }

  /** What the ink lies on: the slide, or the black or white screen over it. Undefined at the end screen. */
  get surface(): string | undefined {
    const { screen } = this.state
    return screen === 'none' ? this.slide?.id : `screen:${screen}`
  }

  get strokes(): readonly ShowStroke[] {
    return (this.surface && this.state.ink[this.surface]) || NO_STROKES
  }

  /** In the whole deck, from 1: the number that the slide bears. */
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
    const inked = Object.entries(this.state.ink).filter(
      ([id, strokes]) => strokes.length && this.plan.order.some(slide => slide.id === id),
    )
    const ink = inked.length ? { ink: Object.fromEntries(inked) } : {}
    if (this.rehearsal) void this.rehearsal.result().then(result => this.onExit({ ...result, ...ink }))
    else this.onExit(ink)
  }

  set(patch: Partial<ShowState>): void {
    this.state = { ...this.state, ...patch }
    const isHidden = this.state.screen !== 'none' || this.state.grid
    if (isHidden !== this.#seenClock.isPaused) {
      this.#seenClock.setPaused(isHidden)
      this.#startTimer()
      if (isHidden) this.#narration?.pause()
      else this.#speak()
    }
    for (const listener of this.#listeners) listener()
  }

  next = (): void => {
    const place = next(this.plan, this.state.place)
    if (place) this.#move(place)
    else this.end()
  }

  previous = (): void => this.#move(previous(this.plan, this.state.place))

  /** Nothing happens where there is no slide at that position. */
  goTo(position: number, entering = true): void {
    if (this.plan.order[position]) this.#move(goTo(this.plan, this.state.place, position, entering))
  }

  goToFirst(entering = true): void {
    this.goTo(playingFrom(this.plan, 0), entering)
  }

  goToLast(entering = true): void {
    this.goTo(playingBefore(this.plan, this.plan.order.length), entering)
  }

  /** To the slide that was shown before this one, wherever it stands: a question comes back without its answer. */
  goBack(): void {
    if (this.#left) this.#move(returnTo(this.state.place, this.#left))
  }

  /** Any slide of the deck comes when it is asked for, also one that the show passes over. */
  goToSlide(slideId?: string): void {
    this.goTo(this.plan.order.findIndex(({ id }) => id === slideId))
  }

  goToNumber(number: number): void {
    const slide = this.setup.slides[number - 1]
    if (!slide) return
    this.set({ grid: false })
    this.goToSlide(slide.id)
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

  followPlayer(player: object, event: 'play' | 'pause' | 'ended'): void {
    if (event === 'play') this.#unfinished.add(player)
    // Nobody comes back to a kiosk to go on with a film.
    else if (event === 'ended' || this.setup.opts.kiosk) this.#unfinished.delete(player)
    if (this.#isDue) this.#advance()
  }

  toggleCover(cover: Cover): void {
    this.set({ screen: this.state.screen === cover ? 'none' : cover })
  }

  setStrokes(strokes: readonly ShowStroke[]): void {
    if (this.surface) this.set({ ink: { ...this.state.ink, [this.surface]: strokes } })
  }

  #move(place: Place): void {
    if (this.#isOver) return
    const isNewVisit = place.visit !== this.state.place.visit
    if (isNewVisit) this.#leave()
    const before = this.state.place
    if (this.slide && place.position !== before.position) this.#left = before
    this.set({ place })
    if (isNewVisit) this.#enter()
    else if (this.#leavesAt !== null) this.#advanceLater(playedSeconds(this.plan, before, place))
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
    const coming = transitionSeconds(transition)
    if (narration && narrations !== false)
      this.#narrating = setTimeout(() => this.#narrate(narration.src), coming * 1000)
    if (transition?.after === undefined || useTimings === false) return
    this.#leavesAt = this.#seenClock.seconds + coming + transition.after
    this.#advanceLater(playedSeconds(this.plan, null, this.state.place), coming)
  }

  /** Steps that nobody clicks play by themselves, spread over the slide's time. It is left when they have ended. */
  #advanceLater(playing: number, coming = 0): void {
    const now = this.#seenClock.seconds
    const rest = (this.#leavesAt ?? 0) - now - coming
    this.#isDue = false
    this.#advancesAt = now + coming + Math.max(playing, rest / (stepsLeft(this.plan, this.state.place) + 1))
    this.#startTimer()
  }

  #startTimer(): void {
    clearTimeout(this.#advancing)
    if (this.#advancesAt === null || this.#seenClock.isPaused) return
    const wait = (this.#advancesAt - this.#seenClock.seconds) * 1000
    this.#advancing = setTimeout(this.#advance, Math.min(LONGEST_TIMER, wait))
  }

  #advance = (): void => {
    this.#isDue = this.#unfinished.size > 0 || this.#seenClock.isPaused
    if (this.#isDue) return
    const place = next(this.plan, this.state.place)
    if (place) this.#move(place)
  }

  #narrate(src: string): void {
    this.#narration = new Audio(mediaUrl(src))
    if (!this.#seenClock.isPaused) this.#speak()
  }

  #speak(): void {
    if (!this.#narration?.ended) this.#narration?.play().catch(error => console.warn('[narration]', error))
  }

  #leave(): void {
    clearTimeout(this.#advancing)
    clearTimeout(this.#narrating)
    this.#leavesAt = null
    this.#advancesAt = null
    this.#isDue = false
    this.#unfinished.clear()
    // Without its source the player is given back at once: the browser has only so many.
    this.#narration?.removeAttribute('src')
    this.#narration?.load()
    this.#narration = null
    this.rehearsal?.leave()
  }
}
