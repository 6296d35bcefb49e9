import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { deckWith, el, exchange, secondDevice, slideOf } from '../testing/decks'
import { type Deck, plainText, type SlideAnimation, TYPING, textOf } from '.'
import { limitUndo } from './undoLimit'

const four = () =>
  deckWith([slideOf('a', [el('p'), el('q'), el('r')]), slideOf('b'), slideOf('c'), slideOf('d')])
const fade = (id: string, el: string, trigger?: string): SlideAnimation => ({
  id,
  el,
  type: 'entr',
  effect: 'fade',
  start: 'click',
  dur: 1,
  delay: 0,
  trigger,
})

function movedOnBoth() {
  const one = four()
  const other = secondDevice(one)
  one.updateEl('a', 'p', { x: 10 })
  one.move('a', 1)
  other.updateEl('a', 'q', { x: 20 })
  other.move('a', 2)
  exchange(one, other)
  return { one, other }
}

test('two devices edit one slide and both move it: it stands once, with both edits', () => {
  const { one, other } = movedOnBoth()
  expect(one.order.length).toBe(5)
  expect(one.ids()).toEqual(['b', 'a', 'c', 'd'])
  expect(one.slide('a')!.els.map(({ x }) => x)).toEqual([10, 20, 0])
  expect(other.toData()).toEqual(one.toData())
})

test.each<[string, (deck: ReturnType<typeof four>) => unknown, string]>([
  ['a move of the repeated slide', deck => deck.move('a', 99), 'bcda'],
  ['a move past the repeat', deck => deck.move('b', 2), 'acbd'],
  ['a new slide', deck => deck.put(slideOf('n'), 3), 'bacnd'],
  ['a removal', deck => deck.remove(['a']), 'bcd'],
  ['a slide whose entry was left over', deck => deck.put(slideOf('gone'), 4), 'bacdgone'],
])('places are counted in the slides that show: %s', (_name, change, order) => {
  const { one } = movedOnBoth()
  one.order.insert(0, ['gone'])
  change(one)
  expect(one.ids().join('')).toBe(order)
})

test('two devices that add elements at once stack them alike', () => {
  const one = four()
  const other = secondDevice(one)
  one.addEl('b', el('z'))
  other.addEl('b', el('y'))
  exchange(one, other)
  expect(one.slide('b')).toEqual(other.slide('b'))
})

test('keys join each other in undo, but never a command, the seed or what came from elsewhere', () => {
  const deck = four()
  const other = secondDevice(deck)
  const type = (text: string) => deck.updateEl('a', 'p', { text: textOf([text]) }, TYPING)
  deck.undo.captureTimeout = 1e9
  type('م')
  type('مر')
  deck.transact(() => {
    deck.setTheme('night')
    deck.updateEl('a', 'p', { x: 5 })
  })
  type('مرح')
  other.setSlide('b', { notes: 'theirs' })
  exchange(deck, other)

  const states = []
  while (deck.undo.undo()) states.push([plainText(deck.element('a', 'p')!.text), deck.theme])
  expect(states).toEqual([
    ['مر', 'night'],
    ['مر', 'plain'],
    ['', 'plain'],
  ])
  expect(deck.slide('b')!.notes).toBe('theirs')
})

test('records keep their identity until they change, and are fresh inside a transaction', () => {
  const deck = four()
  const [before, theme] = [deck.all(), deck.drawnTheme]
  deck.setGuides({ x: [1], y: [] })
  deck.setLook({ size: '4:3' })
  expect(deck.all()).toBe(before)
  expect(deck.drawnTheme).toBe(theme)
  deck.transact(() => {
    deck.updateEl('a', 'p', { x: 1 })
    expect(deck.all()[0].els[0].x).toBe(1)
  })
  expect(deck.all().map((slide, i) => slide === before[i])).toEqual([false, true, true, true])
  expect(deck.all()[0].els[1]).toBe(before[0].els[1])
})

test('reordering sends only the elements that change places', () => {
  const deck = deckWith([slideOf('a', [el('video', { src: `data:,${'v'.repeat(1e6)}` }), el('p'), el('q')])])
  let sent = 0
  deck.ydoc.on('update', update => (sent += update.length))
  deck.reorder('a', 'p', 'front')
  expect(deck.slide('a')!.els.map(({ id, z }) => id + z)).toEqual(['video0', 'q2', 'p3'])
  expect(sent).toBeLessThan(1000)
})

test('a moved video is not sent again, and keeps its place through other changes and undo', () => {
  const one = deckWith([slideOf('a', [el('video', { rot: 30, src: `data:,${'v'.repeat(1e6)}` })])])
  const other = secondDevice(one)
  const before = Y.encodeStateVector(one.ydoc)
  one.updateEl('a', 'video', { x: 5, rot: undefined })
  expect(Y.encodeStateAsUpdate(one.ydoc, before).length).toBeLessThan(200)
  other.updateEl('a', 'video', { alt: 'a film' })
  exchange(one, other)
  expect(other.element('a', 'video')).toMatchObject({ x: 5, alt: 'a film' })
  expect(other.element('a', 'video')!.rot).toBeUndefined()

  one.updateEl('a', 'video', { y: 7, name: 'Film' })
  one.removeEls('a', ['video'])
  const undone = [1, 2, 3].map(() => one.undo.undo() && one.slide('a')!.els[0])
  expect(undone).toMatchObject([
    { x: 5, y: 7 },
    { x: 5, y: 0 },
    { x: 0, rot: 30 },
  ])
})

test.each(['new', 'restored'])('undo leaves a %s slide on which another device has worked', how => {
  const one = four()
  one.setTheme('forest')
  one.put(slideOf('new', [el('text', { text: textOf(['one']) })]))
  if (how !== 'new') {
    one.remove(['new'])
    one.undo.undo()
  }
  one.updateEl('new', 'text', { text: textOf(['one, longer']) })
  const other = secondDevice(one)
  other.updateEl('new', 'text', { text: textOf(['other']) })
  exchange(one, other)
  let told = 0
  one.onSkipped = () => told++
  for (let steps = 2; steps; steps--) one.undo.undo()
  expect(plainText(one.element('new', 'text')?.text)).toBe('other')
  expect([one.theme, told]).toEqual(['forest', 2])
  one.undo.undo()
  expect([one.theme, told, one.undo.canUndo()]).toEqual(['plain', 2, false])
})

const typed = (...lines: string[]) => ({ text: textOf(lines) })

// What one does and another does to it; `redo` where the first has taken it back before that.
test.each<[string, (one: Deck) => unknown, (other: Deck) => unknown, 'redo'?]>([
  ['a deleted slide that is brought back', one => one.remove(['b']), other => other.bringBack('b', 1)],
  ['a moved slide that is moved on', one => one.move('b', 0), other => other.move('b', 3)],
  ['a moved slide that is deleted', one => one.move('b', 0), other => other.remove(['b'])],
  [
    'a pasted slide that is changed',
    one => one.put(slideOf('new', [el('r')])),
    other => other.updateEl('new', 'r', { x: 5 }),
  ],
  [
    'a moved box that is moved on',
    one => one.updateEl('a', 'p', { x: 1 }),
    other => other.updateEl('a', 'p', { x: 5 }),
  ],
  ['a new box that is deleted', one => one.addEl('a', el('s')), other => other.removeEls('a', ['s'])],
  ['a moved box that is cut', one => one.updateEl('a', 'p', { x: 1 }), other => other.cutEls('a', ['p'])],
  [
    'words that are deleted',
    one => one.updateEl('a', 'p', typed('one')),
    other => other.updateEl('a', 'p', typed('')),
  ],
  [
    'words in a box that is deleted',
    one => one.updateEl('a', 'p', typed('one')),
    other => other.removeEls('a', ['p']),
  ],
  [
    'words on a slide that is deleted',
    one => one.updateEl('a', 'p', typed('one')),
    other => other.remove(['a']),
  ],
  ['a moved slide that is moved elsewhere', one => one.move('b', 0), other => other.move('b', 3), 'redo'],
  ['a deleted slide that is moved', one => one.remove(['b']), other => other.move('b', 3), 'redo'],
  [
    'a moved box that is moved elsewhere',
    one => one.updateEl('a', 'p', { x: 1 }),
    other => other.updateEl('a', 'p', { x: 5 }),
    'redo',
  ],
  [
    'words in a box that is deleted',
    one => one.updateEl('a', 'p', typed('one')),
    other => other.removeEls('a', ['p']),
    'redo',
  ],
])(
  '%s by another device stays so, which is told, and no other step goes in its place',
  (_what, act, then, redo) => {
    const one = four()
    one.setTheme('forest')
    act(one)
    if (redo) one.undo.undo()
    const other = secondDevice(one)
    then(other)
    exchange(one, other)
    let told = 0
    one.onSkipped = () => told++
    const left = one.toData()
    one.undo[redo ?? 'undo']()
    expect([told, one.toData()]).toEqual([1, left])
    // The first undo only leads back to before the redo.
    const times = redo ? 2 : 1
    for (let i = 0; i < times; i++) one.undo.undo()
    expect([told, one.theme]).toEqual([times, 'plain'])
  },
)

type Act = (deck: Deck) => unknown

test.each<[string, Act, Act]>([
  ['a deleted slide', deck => deck.remove(['a']), deck => deck.bringBack('a', 0)],
  ['a cut box', deck => deck.cutEls('a', ['p']), deck => deck.pasteEl('a', 'p', {})],
  ['a cut box on another slide', deck => deck.cutEls('a', ['p']), deck => deck.pasteEl('b', 'p', {})],
  [
    'a deleted box',
    deck => deck.removeEls('a', ['p']),
    deck => deck.addEl('a', el('p', { text: textOf(['words']) })),
  ],
])(
  'undo brings back %s that another device has brought back and taken away again with its undo, not with a deletion',
  (_what, remove, bringBack) => {
    for (const isDeleted of [false, true]) {
      const one = four()
      one.updateEl('a', 'p', { text: textOf(['words']) })
      const other = secondDevice(one)
      const isThere = () => {
        exchange(one, other)
        const there = [one, other].map(deck => plainText(deck.element('a', 'p')?.text) === 'words')
        expect(there[0]).toBe(there[1])
        return there[0]
      }
      remove(one)
      expect(isThere()).toBe(false)
      bringBack(other)
      exchange(one, other)
      if (isDeleted) {
        for (const slide of other.all()) if (other.element(slide.id, 'p')) other.removeEls(slide.id, ['p'])
        one.undo.undo()
        expect(isThere()).toBe(false)
        continue
      }
      other.undo.undo()
      expect(isThere()).toBe(false)
      for (const way of ['undo', 'redo', 'undo'] as const) {
        one.undo[way]()
        expect(isThere()).toBe(way === 'undo')
      }
    }
  },
)

test.each([
  ['one by one', true],
  ['at once', false],
])(
  'undo takes back a move although another has moved the box since, and undone that, heard %s',
  (_how, isHeard) => {
    const one = four()
    one.updateEl('a', 'q', { x: 5 })
    one.undo.stopCapturing()
    one.updateEl('a', 'p', { x: 10 })
    const other = secondDevice(one)
    other.updateEl('a', 'p', { x: 20 })
    if (isHeard) exchange(one, other)
    other.undo.undo()
    exchange(one, other)
    const places = () =>
      [one, other].map(deck =>
        deck
          .slide('a')!
          .els.map(({ x }) => x)
          .join(),
      )
    expect(places()).toEqual(['10,5,0', '10,5,0'])
    for (const [how, expected] of [
      ['undo', '0,5,0'],
      ['redo', '10,5,0'],
      ['undo', '0,5,0'],
      ['undo', '0,0,0'],
    ] as const) {
      one.undo[how]()
      exchange(one, other)
      expect(places()).toEqual([expected, expected])
    }
  },
)

test('undo takes away those of several added slides on which nobody else has worked', () => {
  const one = four()
  one.transact(() => {
    for (const id of ['new', 'shared', 'newer']) one.put(slideOf(id, [el('text')]), 1)
  })
  const other = secondDevice(one)
  other.updateEl('shared', 'text', { x: 5 })
  exchange(one, other)
  const both = one.ids()
  one.undo.undo()
  expect([one.ids().join(), one.element('shared', 'text')?.x]).toEqual(['a,shared,b,c,d', 5])
  one.undo.redo()
  expect(one.ids()).toEqual(both)
  expect(one.element('newer', 'text')).toBeDefined()
})

test('undo lets go of old copies of a video, and the remaining steps still work on every device', () => {
  const deck = deckWith([slideOf('a', [el('video', { src: `data:,${'v'.repeat(1e6)}` })])])
  for (let x = 1; x <= 20; x++) {
    deck.updateEl('a', 'video', { x, alt: `take ${x}` })
    limitUndo(deck.undo, 3.5e6)
  }
  expect(Y.encodeStateAsUpdate(deck.ydoc).length).toBeLessThan(4.1e6)
  while (deck.undo.undo());
  expect(secondDevice(deck).element('a', 'video')).toMatchObject({
    x: 17,
    src: expect.stringContaining('vvv'),
  })
  while (deck.undo.redo());
  expect(deck.element('a', 'video')!.x).toBe(20)
})

test('a duplicate follows its slide, with its own ids in elements and animations', () => {
  const fields = { section: 'S', anims: [fade('1', 'p', 'q'), fade('2', 'gone')] }
  const deck = deckWith([slideOf('a', [el('p'), el('q')], fields), slideOf('b')])
  const copy = deck.slide(deck.duplicate('a')!)!
  expect(deck.ids()).toEqual(['a', copy.id, 'b'])
  expect(copy.section).toBeUndefined()
  expect(copy.els[0].id).not.toBe('p')
  expect(copy.anims).toMatchObject([{ el: copy.els[0].id, trigger: copy.els[1].id }])
})

test('animations of old decks become a list, unless the slide has one', () => {
  const els = [el('p', { anim: { effect: 'fly', order: 2 } }), el('q', { anim: { effect: 'odd', order: 1 } })]
  const [old, emptied] = deckWith([slideOf('a', els), slideOf('b', els, { anims: [] })]).all()
  expect(old.anims).toMatchObject([
    { id: 'aq', effect: 'fade' },
    { id: 'ap', effect: 'flyIn' },
  ])
  expect(emptied.anims).toEqual([])
})

test('what another device sends is cleaned when it is read', () => {
  const deck = four()
  const other = secondDevice(deck)
  other.els('a')!.set('p', { ...el('other id'), kind: 'image', src: 'https://evil.example/p.png', w: 'wide' })
  other.els('a')!.set('q', 7)
  other.slides.get('b')!.set('bg', 'url(//evil.example)')
  other.slides.get('b')!.set('els', 'none')
  other.slides.set('c', 'oops' as never)
  other.props.set('guides', { x: 'none' })
  exchange(deck, other)
  expect(deck.toData()).toEqual({
    theme: 'plain',
    guides: { x: [], y: [] },
    slides: [slideOf('a', [el('p', { kind: 'image' }), el('r', { z: 2 })]), slideOf('b'), slideOf('d')],
  })
})

test('a moved picture is copied, stored and undone like any other element', () => {
  const [pictures, boxes] = ['data:,p', undefined].map(src =>
    deckWith([slideOf('a', [el('p', { src }), el('q')])]),
  )
  const seen = (deck: Deck) =>
    deck.all().map(({ els }) => els.map(({ x, z, rot, alt }) => ({ x, z, rot, alt })))
  const steps: ((deck: Deck) => unknown)[] = [
    deck => deck.updateEl('a', 'p', { x: 5, rot: 30 }),
    deck => deck.duplicate('a'),
    deck => deck.reorder('a', 'p', 'front'),
    deck => deck.addEl('a', { ...deck.element('a', 'p')!, id: 'copy' }),
    deck => deck.updateEl('a', 'p', { alt: 'a cat' }),
    deck => deck.updateEl('a', 'p', { x: 9, rot: undefined }),
    deck => deck.addEl('a', { ...deck.element('a', 'p')!, x: 1 }),
    deck => deck.updateEl('a', 'p', { x: 12 }),
    deck => deck.load(deck.toData(), null),
    deck => deck.updateEl('a', 'p', { x: 20 }),
    deck => deck.removeEls('a', ['p']),
    deck => deck.remove(['a']),
  ]
  const back = steps.map(() => (deck: Deck) => deck.undo.undo())
  const forth = steps.map(() => (deck: Deck) => deck.undo.redo())
  for (const step of [...steps, ...back, ...forth, ...back]) {
    step(pictures)
    step(boxes)
    expect(seen(pictures)).toEqual(seen(boxes))
    expect(seen(secondDevice(pictures))).toEqual(seen(boxes))
  }
})

test('a deck keeps the direction of its first words, whatever is added later', () => {
  const said = (id: string, ...lines: string[]) => slideOf(id, [el('t', { text: textOf(lines) })])
  const deck = deckWith([slideOf('a', [el('t')])])
  expect(deck.dir).toBeUndefined()
  deck.updateEl('a', 't', { text: textOf(['خطة']) }, TYPING)
  expect(deck.dir).toBeUndefined()
  deck.put(said('b', 'One', 'Two', 'Three'))
  expect([deck.dir, secondDevice(deck).dir, deck.toData().dir]).toEqual(['rtl', 'rtl', 'rtl'])
  deck.undo.undo()
  deck.remove(['a'])
  expect(deck.dir).toBe('rtl')

  const named = deckWith([slideOf('a', [el('t')])])
  named.updateEl('a', 't', { text: textOf(['Git']) }, TYPING)
  named.put(said('b', 'أهلًا', 'وسهلًا')) // an Arabic deck may begin with a foreign name
  named.put(said('c'))
  expect(named.dir).toBe('rtl')
})

test('a deck turns round once its words plainly run the other way, and not back for a few slides', () => {
  const said = (id: string, ...lines: string[]) => slideOf(id, [el('t', { text: textOf(lines) })])
  const deck = deckWith([said('greeting', 'بسم الله')])
  const after = (...slides: ReturnType<typeof said>[]) => {
    for (const slide of slides) deck.put(slide)
    deck.settleDir()
    return deck.dir
  }
  expect(after(said('a', 'Plan', 'Wells', 'Roads'), said('b', 'Costs', 'Pumps'))).toBe('rtl')
  expect(after(said('c', 'Thanks'))).toBe('ltr')
  expect(after(said('d', 'شكرًا'), said('e', 'أسئلة'), said('f', 'خاتمة'))).toBe('ltr')

  const lecture = deckWith([said('title', 'أفعال إنجليزية')])
  lecture.settleDir()
  for (const id of ['a', 'b', 'c', 'd', 'e']) lecture.put(said(id, 'أمثلة', 'go', 'went', 'gone', 'be'))
  lecture.settleDir()
  expect(lecture.dir).toBe('rtl')
})

test.each([
  ['an older Arabic deck', ['عنوان', 'Git'], 'rtl'],
  ['an older English deck', ['Title'], 'ltr'],
  ['figures', ['12'], undefined],
])('%s runs as its words do, and reading it writes nothing', (_name, lines, dir) => {
  const deck = deckWith([slideOf('a', [el('t', { text: textOf(lines) })])])
  let writes = 0
  deck.ydoc.on('update', () => writes++)
  expect([deck.dir, writes]).toEqual([dir, 0])
})
