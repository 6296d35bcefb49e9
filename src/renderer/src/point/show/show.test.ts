/*
 * Drives shows without a page: keys, clicks and player events go in, and the place reached or the
 * result handed over is checked. Most tests call `run`, which builds and begins a Show, and read
 * its place back as `slide:step`. Timers are fake, so a slide's timing moves on when a test
 * advances the clock. The last tests check the helpers for slide lists, clocks and ink directly,
 * without a Show.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inkEl } from '../ink'
import type { SlideAnimation, SlideData } from '../model'
import { beginningOf, clock, pressKey, Show, type ShowResult, type ShowSetup, slideList } from '.'

const BOX = { kind: 'shape', x: 0, y: 0, w: 10, h: 10 } as const
/**
 * `more` is spread last, so it overrides the defaults: without it an animation waits for a click
 * and plays for 1 s.
 */
const fade = (id: string, more: Partial<SlideAnimation>): SlideAnimation => ({
  ...{ id, el: 'box', type: 'entr', effect: 'fade', start: 'click', dur: 1, delay: 0 },
  ...more,
})
const slide = (id: string, more: Partial<SlideData> = {}): SlideData => ({
  id,
  layout: 'blank',
  els: [],
  ...more,
})
/**
 * Left after the 2 s transition plus `after`: `timed('a', 5)` goes on 7 s after it was entered.
 */
const timed = (id: string, after: number) => slide(id, { transition: { kind: 'fade', dur: 2, after } })

/**
 * Slide b is entered at step 1, since its first animation needs no click; one `n` leads to step 2.
 * The animation with a trigger is no step. The numbers to type count the hidden slide too: hidden
 * is 3 and c is 4.
 */
const SLIDES = [
  slide('a'),
  slide('b', {
    els: [{ ...BOX, id: 'box', action: { kind: 'end' } }],
    anims: [fade('1', { start: 'after' }), fade('2', {}), fade('3', { trigger: 'box' })],
  }),
  slide('hidden', { hidden: true }),
  slide('c'),
]

function run(setup: Partial<ShowSetup> = {}) {
  const results: ShowResult[] = []
  // The spread is shallow: a test that gives `opts` replaces them whole. `start` is an index from
  // 0.
  const whole = { slides: SLIDES, stageW: 1280, start: 0, mode: 'show', opts: {}, ...setup } as ShowSetup
  const show = new Show(whole, result => results.push(result))
  // The constructor has set the place; the timings of the first slide start here.
  show.begin()
  /** "ز/Period": what the key writes, and its place. */
  const press = (keys: string) => {
    for (const chord of keys.split(' ')) {
      // Without a slash the code is empty. `^ح/KeyP` becomes Ctrl with the key `ح` and the code
      // `KeyP`.
      const [key, code = ''] = chord.replace('^', '').split('/')
      pressKey(show, { key, code, ctrlKey: chord[0] === '^', metaKey: false, altKey: false, shiftKey: false })
    }
  }
  // A rehearsal hands over its result through a promise, so there `over` comes later than the end
  // itself.
  const where = () => (results.length ? 'over' : `${show.slide?.id ?? 'end'}:${show.state.place.step}`)
  return { show, results, press, where }
}

// The fake clock must stand before a Show is built, because its stopwatches read the time as they
// are made.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// Each row gives a title, the setup, the keys and the place they lead to; some titles carry on the
// one above. `n n p p` passes b:1, b:2 and b:1 before a:0, as step 1 of b is where that slide
// begins. In the row about black, Shift uncovers nothing, the first `n` uncovers a, Period covers
// it again, the next `n` uncovers it, and the last one moves to b:1.
test.each<[string, Partial<ShowSetup>, string, string]>([
  ['a group without a click plays on entering', {}, 'n', 'b:1'],
  ['hidden slides are skipped', {}, 'n n n', 'c:0'],
  ['going back shows everything done', {}, 'n n n p', 'b:2'],
  ['the first group is not undone', {}, 'n n p p', 'a:0'],
  ['the end screen comes before the end', {}, 'End n', 'end:0'],
  ['and is left by next', {}, 'End n n', 'over'],
  ['or back', {}, 'End n p', 'c:0'],
  ['a loop has none', { opts: { loop: true } }, 'End n', 'a:0'],
  ['a rehearsal never loops', { mode: 'rehearse', opts: { kiosk: true } }, 'End n', 'end:0'],
  ['without animation there are no steps', { opts: { noAnimation: true } }, 'n n p p', 'a:0'],
  ['a hidden slide plays when the show starts on it', { start: 2 }, 'n p', 'hidden:0'],
  [
    'a list plays hidden slides and drops lost ones',
    { opts: { slideIds: ['c', 'x', 'hidden'] } },
    'n',
    'hidden:0',
  ],
  ['an empty list stays on the end screen', { opts: { slideIds: [], loop: true } }, 'p End Home', 'end:0'],
  ['a number is the one that the slide bears, and brings a hidden slide', {}, '٣/Digit3 Enter', 'hidden:0'],
  ['from which the show goes on', {}, '3 Enter n', 'c:0'],
  ['and back', {}, '3 Enter p', 'b:2'],
  ['a hidden first slide is not home', { slides: SLIDES.slice(2), start: 1 }, '1 Enter Home', 'c:0'],
  ['a hidden last slide is not the end', { slides: SLIDES.slice(0, 3) }, 'End n', 'end:0'],
  ['a slide beside the list leads back into it', { opts: { slideIds: ['c', 'a'] } }, '2 Enter n n', 'end:0'],
  ['and the list plays as it stands', { opts: { slideIds: ['c', 'a'] } }, '4 Enter n', 'a:0'],
  ['a number beyond them is dropped', {}, '9 9 Enter Enter', 'b:1'],
  ['another key drops the number', {}, '3 ArrowLeft Enter', 'b:1'],
  ['the first key after black only shows the slide', {}, 'لا/KeyB Shift n ز/Period n n', 'b:1'],
  ['in the grid arrows and Enter choose, and the show stays', {}, 'n ل/KeyG ArrowRight Enter', 'b:1'],
  ['a number closes the grid', {}, 'ل/KeyG 4 Enter n n', 'over'],
  ['Escape closes the grid, then drops the pen', {}, '^ح/KeyP ل/KeyG Escape Escape', 'a:0'],
  ['then ends the show', {}, '^ح/KeyP ل/KeyG Escape Escape Escape', 'over'],
])('%s', (_name, setup, keys, expected) => {
  const { press, where } = run(setup)
  press(keys)
  expect(where()).toBe(expected)
})

test('a trigger fires in place of its action, and only for this visit', () => {
  const { show, press, where } = run({ start: 1 })
  // The box also has the action `end`. `clickElement` tries the trigger first, or the show would
  // be over here.
  show.clickElement(SLIDES[1].els[0])
  expect([where(), show.state.place.fired]).toEqual(['b:1', ['box']])
  // From b:1 back to a, then into b again: a new visit, which starts with nothing fired.
  press('p n')
  expect(show.state.place.fired).toEqual([])
})

test('at the end the speaker still sees the slide that was shown last, also a hidden one', () => {
  const { show, press, where } = run({ slides: [SLIDES[0], SLIDES[2]] })
  // The hidden slide is number 2 of this deck. Leaving it for the end screen keeps it as the place
  // left, which `lastSlide` falls back to.
  press('2 Enter n')
  expect([where(), show.lastSlide?.id]).toEqual(['end:0', 'hidden'])
})

test('a link and a zoom lead to a hidden slide', () => {
  const { show, where } = run()
  show.follow('#slide-hidden')
  expect(where()).toBe('hidden:0')
  show.goToFirst()
  show.clickElement({ ...BOX, id: 'zoom', kind: 'zoom', target: 'hidden' })
  expect(where()).toBe('hidden:0')
})

test('an answer of a quiz leads back to the question that was asked, as it stood', () => {
  const { show, press, where } = run()
  const back = () => show.clickElement({ ...BOX, id: 'back', action: { kind: 'back' } })
  // No slide was left yet, so going back changes nothing.
  back()
  expect(where()).toBe('a:0')
  for (const question of ['b', 'c']) {
    // The question is remembered when it is left for the hidden slide, so `back` finds it and not
    // the slide before it.
    show.goToSlide(question)
    show.goToSlide('hidden')
    back()
    expect(show.slide?.id).toBe(question)
  }
  show.goToSlide('b')
  show.clickElement(SLIDES[1].els[0])
  show.goToSlide('hidden')
  back()
  // Going back restores the place as it was left, fired triggers included, where entering b anew
  // would clear them. The steps then go on from there to b:2.
  expect([where(), show.state.place.fired]).toEqual(['b:1', ['box']])
  press('n')
  expect(where()).toBe('b:2')
})

test('a timed slide waits for its transition, and goes on after it was entered anew', () => {
  const { show, press, where } = run({ slides: [timed('a', 5), timed('b', 1)], opts: { kiosk: true } })
  // In a kiosk a click beside the elements does not move the show on.
  show.click()
  vi.advanceTimersByTime(6900)
  // Home enters a anew with 0.1 s left, and its 7 s start over: it stays at 6.9 s and is gone at
  // 7.1 s. Then b has its 2 + 1 s, and the kiosk loops back to a.
  press('Home')
  vi.advanceTimersByTime(6900)
  expect(where()).toBe('a:0')
  vi.advanceTimersByTime(200)
  expect(where()).toBe('b:0')
  vi.advanceTimersByTime(3000)
  expect(where()).toBe('a:0')

  const alone = run({ slides: [timed('a', 1)], opts: { loop: true } })
  vi.advanceTimersByTime(9000)
  // Alone in a loop the slide follows itself every 3 s, and each time counts as a visit: at 0, 3,
  // 6 and 9 s.
  expect(alone.show.state.place.visit).toBe(4)
})

test('a timed slide shows all its steps before it is left, spread over its time', () => {
  const anims = [fade('1', { dur: 0.5 }), fade('2', { dur: 0.5 })]
  const stepped = (transition: SlideData['transition']) =>
    run({ slides: [slide('a', { els: [{ ...BOX, id: 'box' }], anims, transition }), slide('b')] })
  const { where } = stepped({ kind: 'fade', dur: 2, after: 3 })
  // Checked at 2.9, 3.1, 3.9, 4.1, 4.9 and 5.1 s. The 3 s after the transition are shared by two
  // steps and the leaving, so these come at 3, 4 and 5 s.
  const seen = [2.9, 0.2, 0.8, 0.2, 0.8, 0.2].map(secs => {
    vi.advanceTimersByTime(secs * 1000)
    return where()
  })
  expect(seen).toEqual(['a:0', 'a:1', 'a:1', 'a:2', 'a:2', 'b:0'])

  // A click is not repeated, and a time that is too short is made longer.
  const short = stepped({ kind: 'none', dur: 0, after: 0 })
  // The slide has no time to share out, so the 0.5 s of each animation count: a:1 holds until 500
  // ms and a:2 until 1000 ms.
  short.press('n')
  vi.advanceTimersByTime(490)
  expect(short.where()).toBe('a:1')
  vi.advanceTimersByTime(20)
  expect(short.where()).toBe('a:2')
  vi.advanceTimersByTime(500)
  expect(short.where()).toBe('b:0')
})

test('a timed slide stays until the film that was started on it has ended', () => {
  const film = {}
  const { show, press, where } = run({ slides: [timed('a', 1), timed('b', 1)] })
  show.followPlayer(film, 'play')
  // The slide was due after 3 s. The film holds it, and pausing does not release it outside a
  // kiosk; `ended` moves on at once because the slide is overdue.
  vi.advanceTimersByTime(20_000)
  show.followPlayer(film, 'pause')
  expect(where()).toBe('a:0')
  show.followPlayer(film, 'ended')
  expect(where()).toBe('b:0')
  show.followPlayer(film, 'play')
  // Leaving b forgets its film, so a keeps to its own 3 s.
  press('p')
  show.followPlayer(film, 'pause') // as it is left
  vi.advanceTimersByTime(3100)
  expect(where()).toBe('b:0')
})

test.each(['b', 'w', 'g'])('a timed slide waits while it is out of sight: %s', key => {
  const film = {}
  const { show, press, where } = run({ slides: [timed('a', 3), timed('b', 3), timed('c', 3)] })
  // Due at 5 s of seen time: 4 s pass before the cover and the minute behind it does not count, so
  // 0.9 s more is too early and 1.1 s is enough.
  vi.advanceTimersByTime(4000)
  press(key)
  vi.advanceTimersByTime(60_000)
  press(key)
  vi.advanceTimersByTime(900)
  expect(where()).toBe('a:0')
  vi.advanceTimersByTime(200)
  expect(where()).toBe('b:0')

  show.followPlayer(film, 'play')
  vi.advanceTimersByTime(6000)
  press(key)
  // The film ends while the slide is covered. The slide stays due, and uncovering starts a timer
  // that fires at once.
  show.followPlayer(film, 'ended')
  expect(where()).toBe('b:0')
  press(key)
  vi.advanceTimersByTime(10)
  expect(where()).toBe('c:0')
})

test('a recorded speaker is silent behind the black screen, and goes on after it', () => {
  const did: string[] = []
  class Player {
    ended = false
    /**
     * Must answer a promise, since the show chains `catch` to it.
     */
    play = async () => void did.push('play')
    pause = () => void did.push('pause')
    removeAttribute = () => undefined
    load = () => undefined
  }
  vi.stubGlobal('Audio', Player)
  const { press } = run({ slides: [slide('a', { narration: { src: 'data:audio/webm,', dur: 9 } })] })
  // The speaker starts from a timer even where no transition comes first, so there is no player
  // before the clock moves.
  vi.advanceTimersByTime(10)
  press('b')
  press('b')
  expect(did).toEqual(['play', 'pause', 'play'])
  vi.unstubAllGlobals()
})

test('what is written on the black screen stays there, and on no slide', () => {
  const { show, press, results } = run()
  const stroke = { pts: [{ x: 1, y: 1 }], color: '#fff', width: 4, alpha: 1 }
  press('b')
  // Ink is filed under what it lies on, here `screen:black`. The result takes ink of slides alone,
  // hence the empty one at the end.
  show.setStrokes([stroke])
  press('b')
  expect(show.strokes).toEqual([])
  press('b')
  expect(show.strokes).toEqual([stroke])
  press('Escape')
  expect(results).toEqual([{}])
})

test('a rehearsal sums visits, leaves out pauses and repeats, and answers once', async () => {
  const { show, press, results } = run({ mode: 'rehearse', slides: [timed('a', 1), slide('b')] })
  const after = (secs: number, act: () => void) => {
    vi.advanceTimersByTime(secs * 1000)
    act()
  }
  // On a 10 s count, 10 s are paused and 10 s count; the later visit adds 1.5 s, which makes 21.5.
  // On b `repeat` drops the 50 s, and 3 s remain. The timing of a does not run in a rehearsal.
  after(10, () => show.rehearsal?.setPaused(true))
  after(10, () => show.rehearsal?.setPaused(false))
  after(10, () => press('n'))
  after(50, () => show.rehearsal?.repeat())
  after(3, () => press('p'))
  after(1.5, () => press('Escape Escape n'))
  await vi.runAllTimersAsync()
  expect(results).toMatchObject([{ times: { a: 21.5, b: 3 } }])
})

// Each row gives the show settings, the start index, the wish and the ids to play, where undefined
// means the whole deck. A range counts from 1 with both ends included: 2 to 4 covers b, hidden and
// c.
test.each([
  ['a range leaves out hidden slides', { range: { from: 2, to: 4 } }, 0, {}, ['b', 'c']],
  ['typed the wrong way round it is the same', { range: { from: 4, to: 2 } }, 0, {}, ['b', 'c']],
  ['one without a slide plays the deck', { range: { from: 8, to: 9 } }, 0, {}, undefined],
  ['and counts only from the beginning', { range: { from: 2, to: 4 } }, 2, {}, undefined],
  ['the chosen custom show comes first', { custom: 'k', range: { from: 1, to: 1 } }, 0, {}, ['c', 'a']],
  ['unless it is gone', { custom: 'gone', range: { from: 1, to: 1 } }, 0, {}, ['a']],
  ['one that is asked for and gone plays the deck', { custom: 'k' }, 0, { custom: 'gone' }, undefined],
])('slideList: %s', (_name, show, start, wish, expected) => {
  const customShows = [{ id: 'k', name: '', slides: ['c', 'a'] }]
  expect(slideList({ slides: SLIDES, show, customShows }, start, wish)).toEqual(expected)
})

test('beginnings, clocks and dots', () => {
  // The beginning is the first slide that is not hidden, or 0 where all are.
  expect([SLIDES.slice(2), [SLIDES[2]]].map(beginningOf)).toEqual([1, 0])
  expect([65.9, 3725].map(clock)).toEqual(['01:05', '1:02:05'])
  // One point still needs a line to be seen, so the path runs 0.2 to the side. The box reaches 4
  // around the point at 100.
  const dot = { x: 96, y: 96, w: 8, h: 8, path: 'M 4.0 4.0 L 4.2 4.0' }
  expect(inkEl([{ x: 100, y: 100 }], { lineW: 3 })).toMatchObject(dot)
})
