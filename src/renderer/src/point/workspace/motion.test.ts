// @vitest-environment happy-dom
// The transition and animation commands over a real deck.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Controller, type Host, type PointCommands } from '../commands'
import { textOf } from '../model'
import { newAnim } from '../motion'
import { deckWith, el, slideOf } from '../testing/decks'
import { LISTS } from './lists'

let editor: Controller
let cmd: PointCommands

/**
 * One line per animation of the current slide, in list order, such as 'c spin 2 b'. Without a
 * trigger the join leaves a space at the end, which the trim removes.
 */
const listed = () =>
  cmd.anims.map(({ el, effect, dur, trigger }) => [el, effect, dur, trigger].join(' ').trim())

beforeEach(() => {
  const { ydoc } = deckWith([slideOf('one', [el('a'), el('b'), el('c')]), slideOf('two', [el('d')])])
  // Only part of a Host, which is why it is cast through `unknown` below. A command that needs
  // more of the host needs it added here.
  const host = { session: { user: { id: 'me' } }, docId: 'talk', toast: vi.fn() }
  editor = new Controller(ydoc, host as unknown as Host, LISTS)
  cmd = editor.cmd
})
afterEach(() => editor.close())

test('a new transition keeps the advance, and one that says nothing is not stored', () => {
  cmd.setDuration(3)
  // There is no transition yet, so a duration alone leaves nothing worth storing.
  expect(editor.slide?.transition).toBeUndefined()
  cmd.setAdvance({ click: false, after: 0 })
  cmd.setTransition('push')
  cmd.setTransitionOpt('l')
  cmd.setTransition('fade')
  cmd.transitionToAll()
  // The option chosen for push is gone and the duration is 0.7, not the 3 asked for earlier. The
  // advance set before either effect is still there, and `after: 0` counts as a real time, not as
  // a missing one.
  expect(editor.slides[1].transition).toEqual({ kind: 'fade', dur: 0.7, click: false, after: 0 })
  cmd.setTransition('none')
  cmd.setAdvance({ click: true })
  // Advancing on a click says nothing special, so `click` is dropped. The zero in `after` still
  // does, and keeps the record alive with kind 'none'.
  expect(editor.slide?.transition).toEqual({ kind: 'none', dur: 0, after: 0 })
  cmd.setAdvance({ after: null })
  // Slide two still has the fade from the first copy. Copying from a slide without a transition
  // must clear it.
  cmd.transitionToAll()
  expect(editor.slides.map(({ transition }) => transition)).toEqual([undefined, undefined])
})

test('an effect replaces the current animation, and keeps its duration within a type', () => {
  editor.select(['a'])
  cmd.setAnimation('fade')
  cmd.addAnimation('zoom')
  cmd.setAnimTiming({ dur: 3 })
  editor.select(['a', 'b'])
  cmd.setAnimation('wheel')
  // The zoom was the current animation of a, so the wheel takes its place and its 3 seconds, while
  // the earlier fade stays. b had no animation and gets a wheel with 2 seconds.
  expect(listed()).toEqual(['a fade 0.5', 'a wheel 3', 'b wheel 2'])
  cmd.setAnimation('floatOut')
  cmd.moveAnimation(-1)
  cmd.moveAnimation(-1)
  // floatOut is of another type than wheel, so the 3 seconds are not carried over and both get 1.
  // After two moves a's floatOut stands before the fade, and b's is still last.
  expect(listed()).toEqual(['a floatOut 1', 'a fade 0.5', 'b floatOut 1'])
  cmd.setAnimation('none')
  // Choosing 'none' takes out all animations of the selected elements, also a's older fade, and
  // leaves an empty list, not undefined.
  expect(editor.slide?.anims).toEqual([])
})

// The source is the same in all three rows: a spins, triggered by b. The last column is the line
// that `listed` should give for the copy, with the trigger at its end only where it is kept.
test.each([
  ['keeps a trigger', 'one', 'c', 'c spin 2 b'],
  ['drops a trigger that is the target itself', 'one', 'b', 'b spin 2'],
  ['drops a trigger of another slide', 'two', 'd', 'd spin 2'],
])('the painter %s', (_name, slide, target, copy) => {
  editor.select(['a'])
  cmd.setAnimation('spin')
  cmd.setTrigger('b')
  cmd.animPainter()
  editor.goTo(slide)
  // The tool is pressed directly, without a pointer event. If the painter were not armed, the
  // optional calls would do nothing and the next line would fail.
  editor.armedTool?.press?.(editor, el(target))
  expect(listed().at(-1)).toBe(copy)
  // One press uses the painter up.
  expect(cmd.animPainterOn).toBe(false)
})

test('what is chosen for a list that comes in point by point holds for all of it', () => {
  // Three animations of one element, each covering a single paragraph: [0, 0], [1, 1] and [2, 2].
  const points = [0, 1, 2].map(n => ({ ...newAnim('list', 'appear'), points: [n, n] }))
  const list = (id: string, ...lines: string[]) => el(id, { kind: 'text', text: textOf(lines, true) })
  const { ydoc } = deckWith([
    slideOf('one', [list('list', 'a', 'b', 'c'), el('a'), list('other', 'd', 'e', 'f', 'g')], {
      anims: [newAnim('a', 'zoom'), ...points],
    }),
  ])
  // `afterEach` closes only the editor that the variable holds at the end, so the first one is
  // closed before it is replaced.
  editor.close()
  editor = new Controller(ydoc, editor.host, LISTS)
  cmd = editor.cmd
  // Like `listed`, but with the first paragraph of each step in place of duration and trigger, so
  // 'list fade 1' is the second point.
  const told = () => cmd.anims.map(({ el, effect, points }) => [el, effect, points?.[0]].join(' ').trim())

  editor.select(['list'])
  cmd.setAnimation('fade')
  cmd.moveAnimation(-1)
  // Selecting the list chose its three steps together: all became fades, and one move took them
  // past a's zoom as a block.
  expect(told()).toEqual(['list fade 0', 'list fade 1', 'list fade 2', 'a zoom'])
  // The copy is shaped by its target: one animation for a, and one for each of the four lines of
  // the other list, although the source has three.
  for (const [target, copies] of [
    ['a', ['a fade']],
    ['other', ['other fade 0', 'other fade 1', 'other fade 2', 'other fade 3']],
  ] as const) {
    editor.select(['list'])
    cmd.animPainter()
    // The element is taken from the slide because a bare `el('other')` would not carry its four
    // lines.
    editor.armedTool?.press?.(editor, editor.slide!.els.find(({ id }) => id === target)!)
    expect(told().slice(-copies.length)).toEqual(copies)
  }
  cmd.chooseAnimation(cmd.anims[1].id)
  cmd.removeAnimation()
  // Choosing a step by its id narrows the choice to that step, so only the second point goes. The
  // painted fade has also replaced a's zoom.
  expect(told().slice(0, 3)).toEqual(['list fade 0', 'list fade 2', 'a fade'])
})
