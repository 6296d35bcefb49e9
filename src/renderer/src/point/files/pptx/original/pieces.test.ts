import { expect, test } from 'vitest'
import {
  dataUrl,
  noParts,
  openAsRead,
  packAsRead,
  parseXml,
  plantCarried,
  withSigns,
} from '../../../../office'
import { type Deck, type SlideAnimation, type SlideElement, textOf } from '../../../model'
import { deckWith, el, slideOf } from '../../../testing/decks'
import { shapeNote } from '../drawnShapes'
import { joinPieces } from './pieces'

const ARROW = '<a:prstGeom prst="rightArrow"><a:avLst/></a:prstGeom>'
const look = { fill: '#4f81bd', line: '#385d8a', lineW: 2, left: 0.01, top: 0.02 }
const svg = `<svg xmlns="http://www.w3.org/2000/svg">${shapeNote(parseXml(ARROW), look)}</svg>`
const FIGURE = el('figure', {
  kind: 'image',
  ...{ x: 98, y: 98, w: 200, h: 100 },
  src: dataUrl('image/svg+xml', new TextEncoder().encode(svg)),
})
const WORDS = el('words', { x: 100, y: 100, w: 196, h: 96, text: textOf(['Next']), valign: 'middle' })
const comes = (element: string): SlideAnimation => ({
  ...{ id: element, el: element, type: 'entr', effect: 'fade', start: 'click', dur: 1, delay: 0 },
})

/** A document as an earlier version made it of a file, and what its user did since. */
function earlier(...now: SlideElement[]): Deck {
  const anims = [comes('figure'), comes('words')]
  const slide = withSigns(slideOf('a', [FIGURE, WORDS], { anims }))
  const places = { figure: '/4', words: '/4' }
  const record = {
    slides: { a: { part: 'ppt/slide.xml', slide, places, frames: {} } },
    order: ['a'],
    deck: {},
  }
  const deck = deckWith([slideOf('a', now, { anims })])
  plantCarried(deck.ydoc, { parts: noParts(), anchors: null, asRead: packAsRead(record) })
  joinPieces(deck.ydoc)
  return deck
}

test('a drawing and the text on it become the shape that they are in the file, with one effect', () => {
  const deck = earlier({ ...FIGURE, x: 148 }, { ...WORDS, x: 150, text: textOf(['Then']) })
  const { els, anims } = deck.slide('a')!
  expect(els).toMatchObject([
    { id: 'words', kind: 'shape', shape: 'rightArrow', x: 150, y: 100, w: 196, h: 96, fill: '#4f81bd' },
  ])
  expect([els[0].text, anims?.map(each => each.el)]).toEqual([textOf(['Then']), ['words']])
  const { slides } = openAsRead(deck.ydoc.getMap('carried').get('asRead') as Uint8Array) as any
  expect(slides.a.places).toEqual({ words: '/4' })
  expect(slides.a.slide.els).toMatchObject([
    { id: 'words', shape: 'rightArrow', x: 100, text: textOf(['Next']) },
  ])
  expect(deck.undo.undoStack).toEqual([])
})

test.each<[string, SlideElement[]]>([
  ['were moved apart', [FIGURE, { ...WORDS, x: 400 }]],
  ['lost one of them', [WORDS]],
])('pieces that %s stay as they are', (_name, els) => {
  expect(
    earlier(...els)
      .slide('a')!
      .els.map(({ id, kind }) => [id, kind]),
  ).toEqual(els.map(({ id, kind }) => [id, kind]))
})
