/*
 * Each case goes through a file twice. unpackPptx reads the shape as an image element, packPptx
 * writes that deck to a new file, and the slide's XML must hold a shape or connector again. A
 * second reading must then match the first.
 */
import { expect, test } from 'vitest'
import { openArchive } from '../../../office'
import { pptxOf, preset, shape, solid, xfrm } from '../../testing/pptx'
import { unpackPptx } from './read'
import { packPptx } from './write'

const line = (end = '') => `<a:ln w="28575">${solid('C00000')}${end}</a:ln>`
const ARROW = '<a:tailEnd type="triangle"/>'
/**
 * Only a: elements and no prefixed attributes, as shapeNote leaves out the note for any other
 * geometry.
 */
const CUSTOM =
  '<a:custGeom><a:pathLst><a:path w="10" h="10"><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:lnTo><a:pt x="10" y="10"/></a:lnTo></a:path></a:pathLst></a:custGeom>'

test.each([
  ['a bent connector', preset('bentConnector3') + line(ARROW), /<p:cxnSp>.*bentConnector3.*tailEnd/],
  ['a straight arrow', preset('straightConnector1') + line(ARROW), /<p:cxnSp>.*straightConnector1.*tailEnd/],
  ['a brace', preset('leftBrace') + line(), /<p:sp>.*"leftBrace".*C00000/],
  ['a freely drawn shape', CUSTOM + line(), /<p:sp>.*custGeom.*C00000/],
])(
  '%s is drawn as a picture, stands where it stood, and goes back as a shape',
  async (_name, look, expected) => {
    const place = xfrm(100, 50, 200, 80, 'flipV="1"')
    const read = (data: Uint8Array) => unpackPptx(data, async src => src)
    const { deck } = await read(pptxOf({ objects: shape(place + look) }))
    const [el] = deck.slides[0].els
    expect(el.kind).toBe('image')
    const { bytes, lost } = packPptx({ deck, title: '', rtl: false })
    const slide = openArchive(bytes).text('ppt/slides/slide1.xml')
    expect(lost).toEqual([])
    expect(slide).toMatch(expected)
    // At 9525 EMU a pixel, x 100 is 952500 and width 200 is 1905000: the shape's own frame,
    // without the margin its picture may have.
    expect(slide).toContain('<a:off x="952500" y="476250"/><a:ext cx="1905000" cy="762000"/>')
    // These three may differ between the readings.
    const { id: _id, z: _z, name: _named, ...same } = el
    expect((await read(bytes)).deck.slides[0].els[0]).toMatchObject(same)
  },
)
