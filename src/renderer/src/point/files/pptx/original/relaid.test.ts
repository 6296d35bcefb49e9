// A slide of an opened file that is given another of its layouts: what it had from the old one stays as it looks.
import { expect, test } from 'vitest'
import { RELATIONSHIPS } from '../../../../office'
import type { Deck } from '../../../model'
import { body, pptxOf, run, shape, xfrm } from '../../../testing/pptx'
import { changed } from '../../../testing/saving'
import { unpackPptx } from '../read'

const NAMES = `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`
const part = (kind: string, objects: string) =>
  `<p:${kind} ${NAMES}><p:cSld><p:spTree><p:nvGrpSpPr/><p:grpSpPr/>${objects}</p:spTree></p:cSld></p:${kind}>`
const relations = (...list: [string, string][]) =>
  `<Relationships>${list.map(([kind, target], i) => `<Relationship Id="r${i}" Type="types/${kind}" Target="${target}"/>`).join('')}</Relationships>`
const title = (side: string) =>
  shape(
    xfrm(50, 50, 900, 90),
    `<p:txBody><a:bodyPr/><a:lstStyle><a:lvl1pPr algn="${side}"/></a:lstStyle><a:p>${run('Title')}</a:p></p:txBody>`,
    '<p:ph type="title"/>',
  )
const numbered = (frame = '') =>
  shape(frame, body('<a:fld type="slidenum"><a:rPr/><a:t>1</a:t></a:fld>'), '<p:ph type="sldNum" idx="12"/>')
const FILE = pptxOf({
  presentation: '<p:sldMasterIdLst><p:sldMasterId id="2147483700" r:id="m"/></p:sldMasterIdLst>',
  parts: {
    '[Content_Types].xml': `<Types><Default Extension="xml" ContentType="application/xml"/><Default Extension="rels" ContentType="${RELATIONSHIPS}"/></Types>`,
    '_rels/.rels': relations(['officeDocument', 'ppt/presentation.xml']),
    'ppt/_rels/presentation.xml.rels':
      '<Relationships><Relationship Id="s1" Type="types/slide" Target="slide.xml"/><Relationship Id="m" Type="types/slideMaster" Target="master.xml"/></Relationships>',
    'ppt/slide.xml': part('sld', shape('', body(run('Sales')), '<p:ph type="title"/>') + numbered()),
    'ppt/layout.xml': part('sldLayout', title('l') + numbered(xfrm(1100, 660, 100, 40))),
    'ppt/other.xml': part('sldLayout', title('ctr')).replace(
      '<p:sldLayout ',
      '<p:sldLayout type="titleOnly" ',
    ),
    'ppt/_rels/other.xml.rels': relations(['slideMaster', '/ppt/master.xml']),
    'ppt/_rels/master.xml.rels': relations(
      ['slideLayout', 'layout.xml'],
      ['slideLayout', 'other.xml'],
      ['theme', 'theme/theme1.xml'],
    ),
  },
})

test.each([
  ['the slide itself', (deck: Deck) => deck.ids()[0]],
  ['a copy of it', (deck: Deck) => deck.duplicate(deck.ids()[0])!],
])('%s keeps its number and the side of its title', async (_what, choose) => {
  const { bytes, data, isOriginal } = await changed(FILE, deck => {
    const { layouts } = deck.design!
    const fileLayout = layouts.find(({ layout }) => layout === 'titleOnly')!.id
    deck.setSlide(choose(deck), { layout: 'titleOnly', fileLayout })
  })
  expect(isOriginal).toBe(true)
  const { deck } = await unpackPptx(bytes, async src => src)
  const shown = ({ slides }: Pick<typeof deck, 'slides'>) =>
    slides.map(({ els }) => els.map(({ ph, field, x, y, align }) => [ph ?? field, x, y, align]))
  expect(shown(deck)).toEqual(shown(data))
  expect(shown(deck).at(-1)).toEqual([
    ['title', 50, 50, 'left'],
    ['slidenum', 1100, 660, 'left'],
  ])
})
