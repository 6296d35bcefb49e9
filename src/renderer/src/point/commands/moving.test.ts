// @vitest-environment happy-dom
// One moves a thing while another works on it: both end with what one person alone would have made of it, and each takes
// back his own part.

import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import * as clipboard from '../../lib/clipboard'
import { Line } from '../../lib/testing/line'
import { animsOf, plainText, type SlideElement, TYPING, textOf } from '../model'
import { moveSlide } from '../structure'
import { deckWith, el, slideOf } from '../testing/decks'
import { LISTS } from '../workspace/lists'
import { Controller, type Host } from './controller'

// With `spy` the real functions stay in place but can be replaced later, which `vi.spyOn` could
// not do to the exports of a plain module.
vi.mock(import('../../lib/clipboard'), { spy: true })

/**
 * `pause` is called between taking a thing away and putting it back. Acts done in one go ignore
 * it.
 */
type Act = (controller: Controller, pause: () => void) => unknown

const host = { session: { user: { id: 'me' } }, docId: 'talk' } as unknown as Host
/**
 * The id is built from the element's, so a move can choose the animation as "fade box".
 */
const fade = (el: string) =>
  ({ id: `fade ${el}`, el, type: 'entr', effect: 'fade', start: 'click', dur: 1, delay: 0 }) as const

function open(count: number): Controller[] {
  const { ydoc } = deckWith(
    [
      slideOf('one', [el('title', { text: textOf(['Wells']) })]),
      slideOf(
        'two',
        [
          el('box', { x: 10, text: textOf(['Depth', 'Yield'], true) }),
          el('photo', { kind: 'image', src: 'data:image/png;base64,AAAA', x: 300 }),
          el('table', { kind: 'table', x: 600, table: { rows: [['Mazra', '900']] } }),
        ],
        { notes: 'Greet', anims: [fade('box'), fade('photo')] },
      ),
      slideOf('three'),
    ],
    { dir: 'ltr' },
  )
  // Each copy is loaded from the same encoded document, so all share one history and later updates
  // merge. Decks built separately would hold the same slides as unrelated content.
  return Array.from({ length: count }, () => {
    const copy = new Y.Doc()
    Y.applyUpdate(copy, Y.encodeStateAsUpdate(ydoc), 'server')
    return new Controller(copy, host, LISTS)
  })
}

/**
 * What is compared of a deck. `z` is left out because its values may differ between two ways to
 * the same result; the order of `els` still counts. Animations are compared as `animsOf` gives
 * them, not as stored.
 */
const seen = ({ deck }: Controller) =>
  JSON.parse(
    JSON.stringify(
      deck.all().map(slide => {
        return { ...slide, els: slide.els.map(({ z: _z, ...el }) => el), anims: animsOf(slide) }
      }),
    ),
  )

/**
 * The pause lets the others receive the deletion before the paste brings the element back on slide
 * "three".
 */
const cutAndPaste =
  (id: string): Act =>
  async (controller, pause) => {
    controller.goTo('two', [id])
    controller.cmd.cut()
    pause()
    controller.goTo('three')
    await controller.cmd.paste()
  }

/**
 * The keys complete the test's title, and each gives one test.
 */
const MOVES: Record<string, Act> = {
  'moves the slide': ({ deck }) => moveSlide(deck, 'two', 2),
  'cuts and pastes the slide': async (controller, pause) => {
    controller.goTo('two')
    controller.cmd.cutSlide()
    pause()
    controller.goTo('three')
    await controller.cmd.paste()
  },
  'deletes the slide and undoes that': (controller, pause) => {
    controller.goTo('two')
    controller.cmd.deleteSlide()
    pause()
    controller.cmd.undo()
  },
  'cuts the box and pastes it on another slide': cutAndPaste('box'),
  'cuts the photograph and pastes it on another slide': cutAndPaste('photo'),
  'cuts the table and pastes it on another slide': cutAndPaste('table'),
  'brings the box to the front': controller => {
    controller.goTo('two', ['box'])
    controller.cmd.arrange('front')
  },
  'puts the animations in another order': controller => {
    controller.goTo('two')
    controller.cmd.chooseAnimation('fade box')
    controller.cmd.moveAnimation(1)
  },
}

/** On whatever slide it is. */
const change =
  (id: string, patch: (el: SlideElement) => Partial<SlideElement>, ...typed: [unknown, number] | []): Act =>
  ({ deck }) => {
    // Looked up by element: in `alone` the move comes first, so the box may already be on "three".
    const slide = deck.all().find(({ els }) => els.some(each => each.id === id))!
    deck.updateEl(slide.id, id, patch(deck.element(slide.id, id)!), ...typed)
  }

/**
 * The number beside `TYPING` equals the length of what is written: "Depth in metres" has 15
 * letters, "Greet them" 10.
 */
const ACTS: Record<string, Act> = {
  'writes in the box': change(
    'box',
    ({ text }) => ({ text: textOf([`${plainText(text).split('\n')[0]} in metres`, 'Yield'], true) }),
    TYPING,
    15,
  ),
  'colours the box': change('box', () => ({ fill: '#ff0000' })),
  'frames the photograph': change('photo', () => ({ line: '#ff0000' })),
  'writes in the table': change('table', () => ({ table: { rows: [['Mazra', '950']] } }), TYPING, 9),
  'writes notes': ({ deck }) => deck.setSlide('two', { notes: 'Greet them' }, TYPING, 10),
  'gives the slide a ground': ({ deck }) => deck.setSlide('two', { bg: '#123456' }),
  'animates the table': ({ deck }) =>
    deck.setSlide('two', { anims: [...deck.slide('two')!.anims!, fade('table')] }),
  'adds a box': ({ deck }) => void deck.addEl('two', el('new', { text: textOf(['Salt']) })),
}

/**
 * The expected result: the acts run one after another on a single deck, with nobody to wait for in
 * a pause. It is read before `close`, which destroys the deck.
 */
async function alone(...acts: Act[]) {
  const [controller] = open(1)
  for (const act of acts) await act(controller, () => undefined)
  const made = seen(controller)
  controller.close()
  return made
}

test.each(Object.keys(MOVES))('one %s, another works on it', async move => {
  let clip: Parameters<typeof clipboard.writeClip>[0]
  // The clip is kept in memory as it was handed over, possibly still a promise, so `readClip`
  // awaits it.
  vi.spyOn(clipboard, 'writeClip').mockImplementation(async written => {
    clip = written
  })
  vi.spyOn(clipboard, 'readClip').mockImplementation(async () => (await clip)!)
  // Eight acts, three cases of absence and two of undoing make 48 rounds for each move. `away` is
  // null when everybody stays connected, 0 for the mover, 1 for the other.
  for (const [name, act] of Object.entries(ACTS))
    for (const away of [null, 0, 1])
      for (const undoes of [0, 1]) {
        const people = open(3)
        const line = new Line(
          people.map(({ deck }) => deck),
          () => 2,
        )
        const settle = () => {
          // Typing is written out first, so that the exchange after it carries the words.
          for (const { deck } of people) deck.writeTyped()
          line.settle()
        }
        const [mover, other, third] = people
        if (away !== null) line.disconnect(people[away].deck)
        await act(other, () => undefined)
        // This pause exchanges without `writeTyped`, unlike `settle`.
        await MOVES[move](mover, () => line.settle())
        if (away !== null) line.reconnect(people[away].deck)
        settle()
        const where = `${name}, away: ${away}`
        // The third person only receives, so his deck shows what the exchange alone produces.
        expect(seen(third), where).toEqual(await alone(MOVES[move], act))
        for (const each of [mover, other]) expect(seen(each), where).toEqual(seen(third))
        const { undo } = people[undoes].deck
        while (undo.canUndo()) undo.undo()
        settle()
        // With `undoes` 1 the other's act is gone and the move remains; with 0 it is the reverse.
        expect(seen(third), `${where}, undone by ${undoes}`).toEqual(await alone(undoes ? MOVES[move] : act))
        for (const each of people) each.close()
      }
})
