/*
 * Checks the timing of animation groups, the looks that add up on a slide, keyframes, Morph, sound
 * samples and the plan of a video. The functions are called directly and no animation is run: most
 * tests build a small slide, let playedAt choose what has been played up to a step, pass that to
 * looksAfter and compare plain values. The expected numbers are worked out from the constants in
 * the code, such as the path length of 200, so changing one of those changes them too.
 */
import { expect, test } from 'vitest'
import { type SlideAnimation, type SlideElement, textOf } from '../model'
import { textHtml } from '../stage/render/textHtml'
import { el, slideOf } from '../testing/decks'
import { slideSeconds, soundsOf, videoSize } from '../video/plan'
import { type EffectId, homeOf, looksAfter, newAnim, playedAt, stepNumbers, timing, withPoints } from '.'
import { keyframes } from './keyframes'
import { asSeen, morphMatch } from './morph'
import { wavBytes } from './sounds'

/**
 * Starts on a click unless `more` says otherwise, since its fields are spread last.
 */
const anim = (id: string, effect: EffectId, more?: Partial<SlideAnimation>) => ({
  ...newAnim(id, effect),
  ...more,
})
/**
 * Only 'a' and 'b' exist on this slide, so an animation for another id has no element.
 */
const slideWith = (...anims: SlideAnimation[]) => slideOf('s', [el('a'), el('b')], { anims })

test('With Previous starts where the one before was started, After Previous where that one ends', () => {
  const group = [
    anim('a', 'fade', { dur: 9 }),
    anim('a', 'fade', { start: 'with', dur: 1, delay: 0.5 }),
    anim('a', 'fade', { start: 'after', dur: 1, delay: 2 }),
    anim('a', 'fade', { start: 'with', dur: 1 }),
  ]
  // The second runs from 0.5 to 1.5. The third counts from that end, not from 9 where the first
  // ends, and its delay makes it 3.5. The fourth shares the starting point 1.5 but not the delay.
  expect(timing(group).map(({ at }) => at)).toEqual([0, 0.5, 3.5, 1.5])
})

test('steps count from 0 when the first plays by itself, and triggers take none', () => {
  const slide = slideWith(
    anim('b', 'spin', { trigger: 'a' }),
    anim('a', 'fade', { start: 'after' }),
    anim('a', 'pulse', { start: 'with' }),
    anim('gone', 'fade'),
    anim('a', 'fadeOut'),
  )
  // The opening fade and the pulse with it share step 0. The animation of 'gone' uses up no
  // number, so the fade out is step 1, and 'b' has no entry because its spin waits for a trigger.
  expect([...stepNumbers(slide)]).toEqual([['a', [0, 1]]])
})

test('on the way of a file things stand where it leads, counted from their own place', () => {
  const first = anim('a', 'lines', { way: [0, 0, 30, 40] })
  const slide = slideWith(first, anim('a', 'lines', { way: [30, 40, 30, 90, 0, 90] }))
  // The last point replaces the first way's 30, 40. Adding them would give 30, 130.
  expect(looksAfter(slide, playedAt(slide, 2)).get('a')).toMatchObject({ tx: 0, ty: 90 })
  const frames = keyframes(slide.anims![1], el('a'), { tx: 30, ty: 40 }, { stageW: 1280 })
  // The legs are 50 and 30 long, so the corner comes at 50 / 80 = 0.625 of the time.
  expect(frames.map(({ translate, offset }) => [translate, offset])).toEqual([
    ['30px 40px', 0],
    ['30px 90px', 0.625],
    ['0px 90px', 1],
  ])
})

test('looks add up over steps and triggers that fire again', () => {
  const slide = slideWith(
    anim('a', 'flyIn'),
    anim('a', 'turns', { opt: 'up-left' }),
    anim('a', 'lines', { start: 'after' }),
    anim('b', 'spin', { opt: 'half', trigger: 'a' }),
  )
  const looks = (step: number, fired?: string[]) =>
    Object.fromEntries(looksAfter(slide, playedAt(slide, step, fired)))
  // Before any step 'a' waits unseen for its entrance, while 'b' has an empty look.
  expect(looks(0)).toEqual({ a: { hidden: true }, b: {} })
  // The turn leads to -200, -200 and the line adds 200 downwards, which leaves ty at 0. Three half
  // turns add up to 540 and are not reduced.
  expect(looks(2, ['a', 'a', 'a'])).toEqual({ a: { hidden: false, tx: -200, ty: 0 }, b: { rotate: 540 } })
})

// The number in each row picks the frame to check: 0 is where the entrance starts and 1 where the
// two exits and emphases end. For the first row, 960 - 100 + 20 = 880.
test.each([
  ['flies in from just beyond a narrow stage', 'flyIn', 'r', 0, { translate: '880px 0px' }],
  [
    'floats out downwards unless told otherwise',
    'floatOut',
    undefined,
    1,
    { translate: '0px 60px', opacity: 0 },
  ],
  [
    'keeps its shadow while it darkens',
    'darken',
    undefined,
    1,
    { filter: expect.stringMatching(/^shadow .*brightness\(0.6\)/) },
  ],
] as const)('an element %s', (_name, effect, opt, index, frame) => {
  const frames = keyframes(
    anim('a', effect, { opt }),
    el('a', { x: 100 }),
    {},
    { stageW: 960, ownFilter: 'shadow' },
  )
  expect(frames[index]).toMatchObject(frame)
})

const star = (id: string, more?: Partial<SlideElement>) => el(id, { kind: 'shape', shape: 'star', ...more })

// The last column is the id expected. In the first row an old element shares the id 'x', yet the
// one with the same name wins, and in the second the words match once spaces around them are
// trimmed.
test.each([
  ['a name before an id', el('x', { name: 'n' }), [el('x'), el('y', { name: 'n' })], 'y'],
  [
    'the same words',
    el('x', { text: textOf([' سلام']) }),
    [el('y'), el('z', { text: textOf(['سلام']) })],
    'z',
  ],
  ['no empty box for another', el('x'), [el('y')], undefined],
  ['a shape with its fill', star('x', { fill: '#111111' }), [star('y'), star('z', { fill: '#111111' })], 'z'],
  ['nothing that is taken, or of another kind', star('x'), [star('taken'), el('x')], undefined],
])('Morph matches %s', (_name, next, old, id) => {
  expect(morphMatch(next, old, new Set(['taken']))?.id).toBe(id)
})

test('Morph starts from where animations left the objects, without those that are gone', () => {
  const slide = slideWith(anim('a', 'lines'), anim('a', 'growShrink'), anim('b', 'fadeOut'))
  // 'b' has faded out and is missing from the list. 'a' went down 200 and grew from 100 by 50 to
  // 150 by 75 about its centre, which moves its corner by -25 and -12.5, hence y 187.5.
  expect(asSeen(slide.els, looksAfter(slide, playedAt(slide, 3)))).toMatchObject([
    { x: -25, y: 187.5, w: 150, h: 75 },
  ])
})

test('samples beyond the range are held at its ends', () => {
  const bytes = wavBytes(Float32Array.of(1, -1, 3, -3, 0.5))
  // The samples start after the 44 bytes of the WAV header. Half of 32767 is 16383.5, and the
  // fraction is cut off.
  expect([...new Int16Array(bytes.buffer, 44)]).toEqual([32767, -32767, 32767, -32767, 16383])
})

// The transition takes 1 second, so the recorded 3 make 4 and the narration of 12 makes 13.
// Without timings the chosen 5 seconds hold as they are.
test.each([
  ['its recorded time after its transition', { after: 3 }, true, 4],
  ['its narration after its transition', {}, true, 13],
  ['the chosen seconds without timings', { after: 3 }, false, 5],
])('in a video a slide lasts %s', (_name, advance, useTimings, seconds) => {
  const slide = slideOf('s', [], {
    transition: { kind: 'push', dur: 1, ...advance },
    narration: { src: 'data:', dur: 12 },
  })
  expect(slideSeconds(slide, { secs: 5, useTimings })).toBe(seconds)
  // The narration starts once the transition is over, at second 1. Without timings there is no
  // sound at all.
  expect(soundsOf(slide, useTimings).map(({ at }) => at)).toEqual(useTimings ? [1] : [])
})

test('the width of a video is even', () => {
  // In proportion the first width would be 853.3, which becomes the even 854.
  expect([videoSize('480', 1280).width, videoSize('720', 960).width]).toEqual([854, 960])
})

test('points come one by one, each in its own place', () => {
  const list = el('a', { kind: 'text', text: textOf(['one', 'two', 'three'], true) })
  // Only points 1 and 2 have an entrance, so point 0 is there from the start. The last animation
  // names no points and takes the whole list away.
  const anims = [...[1, 2].map(n => anim('a', 'fade', { points: [n, n] })), anim('a', 'fadeOut')]
  const slide = withPoints(slideOf('s', [list], { anims }), () => undefined)
  // Collects the words that can be read at a step: hidden elements are dropped first, then the
  // paragraphs marked visible are picked from the markup of the rest.
  const seenAt = (step: number) => {
    const looks = looksAfter(slide, playedAt(slide, step))
    const shown = slide.els.filter(({ id }) => !looks.get(id)?.hidden)
    const items = shown.flatMap(
      ({ text }) => textHtml(text!).match(/<p[^>]*visibility: visible[^>]*>\w+/g) ?? [],
    )
    return items.map(item => item.replace(/.*>/, '')).join(' ')
  }
  expect([0, 1, 2, 3].map(seenAt)).toEqual(['one', 'one two', 'one two three', ''])
  // The parts made by withPoints lead back to the one list they came from.
  expect(new Set(slide.els.map(homeOf))).toEqual(new Set([list]))
})
