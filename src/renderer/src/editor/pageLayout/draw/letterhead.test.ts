// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { elementsIn, parseXml, writeArchive, type XmlElement } from '../../../office'
import { documentSchema, type NodeJson } from '../../schema'
import { DEFAULT_LAYOUT, pageBox } from '../model'
import { settingsNow } from '../model/carried'
import { letterheadBand, setCarriedBands } from './letterhead'

/**
 * Checks how the header of an opened file is drawn: the side of its text boxes, the places of its
 * pictures, its tab stops and its crops. showHeader sets the carried bands to one section whose
 * header shows the given nodes, with a small archive that holds the logo. Each test calls it
 * before letterheadBand, which takes no such content as an argument and so finds it in shared
 * module state.
 */
const showHeader = (shown: NodeJson[], setup: XmlElement[] = []) => {
  const section = { header: { default: 'top' }, footer: {}, hasFirst: false, setup }
  const anchors = {
    sections: { only: section },
    last: 'only',
    shown: { top: shown },
    was: settingsNow(DEFAULT_LAYOUT),
  }
  setCarriedBands({ parts: writeArchive([{ name: 'logo.svg', content: '<svg/>' }]), anchors })
}
// The carried bands outlive a test, so they are cleared lest the header of one show up in the
// next.
afterEach(() => setCarriedBands(undefined))

test('a box in the header of an opened file stands at the side of its text', () => {
  const box = (dir: string, text: string) => ({
    type: 'textBox',
    content: [{ type: 'paragraph', attrs: { dir }, content: [{ type: 'text', text }] }],
  })
  // With 'auto' the first letter with a direction decides: digits have none, so the Arabic word
  // makes the second box right to left. The third has digits alone and follows its explicit
  // direction.
  showHeader([box('auto', 'Harwell'), box('auto', '2026 السبت'), box('rtl', '2026')])
  const band = letterheadBand(documentSchema(), DEFAULT_LAYOUT, pageBox(DEFAULT_LAYOUT), 'header', 1, {
    number: 1,
    count: 1,
  })!
  const classes = [...band.draw('').querySelectorAll('.text-box')].map(({ className }) => className)
  expect(classes).toEqual(['text-box box-ltr', 'text-box box-rtl', 'text-box box-rtl'])
})

test('the header of an opened file stands above its text on both of two facing pages', () => {
  const layout = { ...DEFAULT_LAYOUT, mirrorMargins: true, marginLeft: 90, marginRight: 50 }
  const logo = (attrs: object) => ({ type: 'image', attrs: { src: 'logo.svg', posX: 100, ...attrs } })
  showHeader([{ type: 'paragraph', content: [logo({ fromMargin: true }), logo({})] }])
  const shown = [1, 2].map(page => {
    const band = letterheadBand(documentSchema(), layout, pageBox(layout), 'header', page, {
      number: page,
      count: 2,
    })!.draw('')
    // Places count from the edge of the text. At 100 on the paper a picture is 100 - 90 = 10 from
    // it on page 1 and 100 - 50 = 50 on page 2; the one bound to the margin stays at 10 on both.
    return [band.style.paddingInline, ...[...band.querySelectorAll('img')].map(({ style }) => style.left)]
  })
  // The second picture keeps its place on the paper.
  expect(shown).toEqual([
    ['90px 50px', '10px', '10px'],
    ['50px 90px', '10px', '50px'],
  ])
})

// The columns are the stops in the file, then where they are expected with margins of 192 and of
// 48. With 192 the text is 2 * 96 = 192 px narrower than in the file, so an end at 624 moves to
// 432 and the middle to half of that, 216.
test.each([
  ['of its paper', [300.87, 601.73], [205, 410], [349, 698]],
  ['of wider paper', [312, 624], [216, 432], [360, 720]],
])(
  'words at the middle and the end %s stand there in a header between other margins',
  (_name, [middle, end], narrow, wide) => {
    // Measures here are twentieths of a point, 15 to a pixel: margins of 1440 are 96 px, and the
    // text is (11906 - 2880) / 15 = 601.73 px wide, which is the end stop of the first case.
    const setup = elementsIn(
      parseXml(
        '<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:left="1440" w:right="1440" w:bottom="1440"/></w:sectPr>',
      ),
    )
    const stops = [
      { at: 200, align: 'left' },
      { at: middle, align: 'center' },
      { at: end, align: 'right' },
    ]
    // Three tabs, one for each stop, so the band is expected to hold three placed words after the
    // first.
    const content = [{ type: 'text', text: 'Harwell\tNo. 7\tDraft\t4 May' }]
    showHeader([{ type: 'paragraph', attrs: { dir: 'ltr', stops }, content }], setup)
    const placesIn = (margin: number) => {
      const layout = { ...DEFAULT_LAYOUT, marginLeft: margin, marginRight: margin }
      const band = letterheadBand(documentSchema(), layout, pageBox(layout), 'header', 1, {
        number: 1,
        count: 1,
      })!.draw('')
      const places = [...band.querySelectorAll<HTMLElement>('.pw-stop')]
      return places.map(({ style }) => Math.round(Number.parseFloat(style.left)))
    }
    // A margin of 96 is that of the file and leaves the stops where they were. The left stop at
    // 200 stays in all three, as it is bound to neither the middle nor the end.
    expect([96, 192, 48].map(placesIn)).toEqual([
      [200, Math.round(middle), Math.round(end)],
      [200, ...narrow],
      [200, ...wide],
    ])
  },
)

test('the words of a header stand on a letterhead picture behind them, which is cropped as in its file', () => {
  const crop = JSON.stringify({ t: 0, r: 50, b: 0, l: 0 })
  const picture = (wrapType: string) => ({
    type: 'image',
    attrs: { src: 'logo.svg', posX: 0, wrapType, crop },
  })
  showHeader([{ type: 'paragraph', content: [picture('behind'), picture('front')] }])
  const band = letterheadBand(documentSchema(), DEFAULT_LAYOUT, pageBox(DEFAULT_LAYOUT), 'header', 1, {
    number: 1,
    count: 1,
  })!.draw('')
  const styles = [...band.querySelectorAll('img')].map(({ style }) => style)
  // Only the picture behind the text gets a z-index of its own. Both are cropped alike, the 50 at
  // the right becoming the second value of the inset, whose order is top, right, bottom, left.
  expect(styles.map(({ zIndex }) => zIndex)).toEqual(['-1', ''])
  expect(styles.map(style => style.getPropertyValue('object-view-box'))).toEqual(
    Array(2).fill('inset(0% 50% 0% 0%)'),
  )
})
