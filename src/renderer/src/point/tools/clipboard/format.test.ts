// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { parseHtml } from '../../../lib/clipboard'
import { type SlideData, type SlideElement, THEMES, textOf } from '../../model'
import { type Copied, clipFrom as clip, copiedIn } from './format'
import { shapeOfDrawing } from './shapes'

/**
 * Every test here copies with the same theme and a right-to-left deck, so a table without a
 * direction of its own comes out as rtl.
 */
const clipFrom = (copied: Copied) => clip(copied, THEMES[0], 'rtl')

const BOX = { x: 0, y: 0, w: 100, h: 50 }
const TEXT: SlideElement = { id: 'a', kind: 'text', ...BOX, text: textOf(['"one" & <two>']) }
const TABLE: SlideElement = { id: 'b', kind: 'table', ...BOX, table: { rows: [['1', '2']] } }
const STAR: SlideElement = { id: 'c', kind: 'shape', shape: 'star', ...BOX }

test('objects and slides come back from the clipboard, and other programs get their words', () => {
  const clip = clipFrom({ els: [TEXT, TABLE, STAR] })
  // The star has no words and drops out, leaving no empty line behind. Cells of a row are parted
  // by a tab.
  expect(clip.text).toBe('"one" & <two>\n1\t2')
  expect(clip.html).toContain('>2</td>')
  const raised = { type: 'text', text: '6', marks: [{ type: 'raised', attrs: { by: 30 } }] }
  const million = { type: 'doc', content: [{ type: 'paragraph', content: [raised] }] }
  expect(clipFrom({ els: [{ ...TEXT, text: million }] }).html).toMatch(/<sup [^>]*>6<\/sup>/)
  expect(copiedIn(clip)?.els).toMatchObject([TEXT, TABLE, STAR])
  const slide: SlideData = { id: 's', layout: 'blank', notes: 'n', els: [STAR] }
  expect(copiedIn(clipFrom({ slides: [slide] }))?.slides).toMatchObject([slide])
})

test('a table goes to the other apps with its direction and the sides of its cells', () => {
  // '-5' has no letters to give it a direction, so in an rtl table it needs its own dir, while the
  // Arabic cell needs none. The chosen centre must win over the left that figures otherwise get.
  const table = { rows: [['البند', '-5']], looks: [[{}, { align: 'center' as const }]] }
  const { html } = clipFrom({ els: [{ ...TABLE, table }] })
  expect(html).toMatch(
    /<table dir="rtl"><tbody><tr><td>البند<\/td><td dir="ltr" style="text-align: center;?">-5</,
  )
})

test('a shape goes to the other apps as a drawing with its words, and comes back as a shape', () => {
  const { html } = clipFrom({ els: [{ ...STAR, fill: '#112233', text: textOf(['Good', 'tea']), rot: 90 }] })
  const { drawing, rotate } = parseHtml(html).querySelector('img')!.dataset
  const spec = JSON.parse(drawing!)
  // The drawing has its own name for the shape, star5, and takes the two paragraphs as lines. The
  // turn travels beside the record as text.
  expect([spec.shape, spec.fill, spec.text, rotate]).toEqual(['star5', '#112233', 'Good\ntea', '90'])
  expect(shapeOfDrawing(spec)).toMatchObject({ kind: 'shape', shape: 'star', fill: '#112233' })
  // A drawing whose shape has no counterpart here is not turned into an element.
  expect(shapeOfDrawing({ ...spec, shape: 'cloud' })).toBeUndefined()
})

test('shapes that touch go to the other apps as one figure, and those apart on their own', () => {
  const part = (id: string, x: number, y: number): SlideElement => ({ ...STAR, id, shape: 'rect', x, y })
  // Each part is 100 by 50. Part 3 leaves a gap of 1 px after part 1, which still counts as
  // touching; part 2 begins 99 px beyond the right edge of part 3.
  const square = [part('1', 0, 0), part('2', 300, 0), part('3', 101, 0), part('4', 0, 50), part('5', 100, 51)]
  const figures = [...parseHtml(clipFrom({ els: square }).html).querySelectorAll('img')]
  // The group comes first because its first member does, although part 2 stands before the other
  // members.
  const [group, alone] = figures.map(({ dataset }) => JSON.parse(dataset.drawing!))
  expect([figures.length, alone.kind, group.kind]).toEqual([2, 'shape', 'group'])
  // Part 3 ends at 101 + 100 = 201, and part 5 at 51 + 50 = 101.
  expect([group.w, group.h]).toEqual([201, 101])
  expect(group.items.map(({ x, y }: SlideElement) => [x, y])).toEqual([
    [0, 0],
    [101, 0],
    [0, 50],
    [100, 51],
  ])
})

test('records that any page could have written are cleaned', () => {
  const written = (value: unknown) => {
    const div = document.createElement('div')
    // A string goes in as it stands, which lets the last check write broken JSON.
    div.dataset.slidmere = typeof value === 'string' ? value : JSON.stringify(value)
    return { text: '', html: div.outerHTML }
  }
  const image = { ...STAR, kind: 'image', src: 'https://example.com/track.png' }
  // An unknown kind and a bare number are dropped, while the image stays and loses only its web
  // address.
  expect(copiedIn(written({ els: [image, { kind: 'hologram' }, 7] }))?.els).toMatchObject([{ kind: 'image' }])
  expect(copiedIn(written({ els: [image] }))?.els?.[0].src).toBeUndefined()
  expect(copiedIn(written({ slides: 'x' }))?.slides).toBeUndefined()
  // Records that cannot be parsed give null and do not throw.
  expect(copiedIn(written('{'))).toBeNull()
})
