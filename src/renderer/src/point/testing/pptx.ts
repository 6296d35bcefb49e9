// Small PPTX packages, written by hand as another program would.

import { type ArchiveEntry, relationshipsPart, writeArchive } from '../../office'

/**
 * Keyed by relationship id, the one that `r:id` and `r:embed` refer to. Without a mode the target
 * is internal.
 */
type Related = Record<string, [kind: string, target: string, mode?: 'External']>

export interface PptxSketch {
  objects?: string
  background?: string
  /** Follows the slide's shapes: its transition, its timing. */
  motion?: string
  /**
   * Of the slide part. Spread over the built-in 'layout' and 'pic', so using one of these ids
   * replaces that relationship.
   */
  related?: Related
  layout?: string // its objects
  master?: string
  colorMap?: string
  size?: [cx: number, cy: number]
  /** In the presentation part, after the slide size. */
  presentation?: string
  /**
   * An id needs a relationship in the presentation part: "s2" has one to second.xml, but the test
   * must supply that slide in `parts`.
   */
  slideIds?: string[] // relationships; "s1" is the slide
  /**
   * By full name, such as 'ppt/slide.xml'. They are spread last, so they add parts or replace
   * generated ones.
   */
  parts?: Record<string, ArchiveEntry['content']>
}

/**
 * From pixels to the units of the file, English Metric Units: 914400 to the inch, at 96 pixels an
 * inch.
 */
const PX = 9525
const SCHEME = { dk1: '000000', lt1: 'FFFFFF', dk2: '102040', accent1: '4472C4' }
/**
 * Sizes are in hundredths of a point, so the first level has 32 points and the second 20.
 */
const BODY_STYLE = `<a:lvl1pPr algn="l"><a:buChar char="•"/><a:defRPr sz="3200"/></a:lvl1pPr>
  <a:lvl2pPr><a:buChar char="-"/><a:defRPr sz="2000"/></a:lvl2pPr>`

export const solid = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`

export const xfrm = (x: number, y: number, w: number, h: number, attributes = '') =>
  `<a:xfrm ${attributes}><a:off x="${x * PX}" y="${y * PX}"/><a:ext cx="${w * PX}" cy="${h * PX}"/></a:xfrm>`

export const FRAME = xfrm(100, 100, 400, 200)

/**
 * The text goes into the XML as it is, so a test that wants "&" or "<" must write it escaped.
 */
export const run = (text: string, properties = '<a:rPr/>') => `<a:r>${properties}<a:t>${text}</a:t></a:r>`

export const body = (...paragraphs: string[]) =>
  `<p:txBody><a:bodyPr/>${paragraphs.map(each => `<a:p>${each}</a:p>`).join('')}</p:txBody>`

export const WORDS = body(run('كلمة'))

export const preset = (name: string) => `<a:prstGeom prst="${name}"/>`

export const RECT = FRAME + preset('rect')

export const shape = (properties: string, rest = '', ph = '', identity = '') =>
  `<p:sp><p:nvSpPr><p:cNvPr id="2">${identity}</p:cNvPr><p:nvPr>${ph}</p:nvPr></p:nvSpPr>
   <p:spPr>${properties}</p:spPr>${rest}</p:sp>`

/**
 * "pic" is the relationship that `pptxOf` gives the slide, to ppt/a.png. A test can point it
 * elsewhere through `related`.
 */
export const picture = (properties = FRAME, fill = '', role = '') =>
  `<p:pic><p:nvPicPr><p:cNvPr id="3"/><p:nvPr>${role}</p:nvPr></p:nvPicPr>
   <p:blipFill><a:blip r:embed="pic"/>${fill}</p:blipFill><p:spPr>${properties}</p:spPr></p:pic>`

/**
 * Gives a pair of part name and content, ready for `Object.fromEntries` in `pptxOf`.
 */
function relationships(part: string, related: Related): [string, string] {
  const rows = Object.entries(related).map(
    ([id, [kind, target, mode = 'Internal']]) =>
      `<Relationship Id="${id}" Type="types/${kind}" Target="${target}" TargetMode="${mode}"/>`,
  )
  return [relationshipsPart(part), `<Relationships>${rows.join('')}</Relationships>`]
}

export function pptxOf(sketch: PptxSketch): Uint8Array {
  const { objects = '', background = '', motion = '', layout = '', master = '', presentation = '' } = sketch
  // The default size is 1280 by 720 pixels, written as 12192000 by 6858000.
  const { size: [cx, cy] = [1280 * PX, 720 * PX], slideIds = ['s1'], colorMap = '' } = sketch
  const tree = (inner: string, bg = '') => `<p:cSld>${bg}<p:spTree>${inner}</p:spTree></p:cSld>`
  const colors = Object.entries(SCHEME).map(
    ([name, hex]) => `<a:${name}><a:srgbClr val="${hex}"/></a:${name}>`,
  )
  // The format takes slide ids from 256 upwards, so the first slide has 256 and the second 257.
  const slides = slideIds.map((id, i) => `<p:sldId r:id="${id}" id="${256 + i}"/>`).join('')
  // The slide leads to the layout, the layout to the master, each by its relationships. The order
  // of the spreads matters: the parts of the sketch come last and win over those with the same
  // name.
  const parts = {
    'ppt/presentation.xml': `<p:presentation><p:sldIdLst>${slides}</p:sldIdLst><p:sldSz cx="${cx}" cy="${cy}"/>${presentation}</p:presentation>`,
    'ppt/slide.xml': `<p:sld>${tree(objects, background && `<p:bg>${background}</p:bg>`)}${motion}</p:sld>`,
    'ppt/layout.xml': `<p:sldLayout>${tree(layout)}</p:sldLayout>`,
    'ppt/master.xml': `<p:sldMaster>${tree(master)}<p:clrMap ${colorMap}/><p:txStyles><p:bodyStyle>${BODY_STYLE}</p:bodyStyle></p:txStyles></p:sldMaster>`,
    'ppt/theme/theme1.xml': `<a:theme><a:themeElements><a:clrScheme>${colors.join('')}</a:clrScheme></a:themeElements></a:theme>`,
    'ppt/a.png': new Uint8Array([1, 2, 3]),
    ...Object.fromEntries([
      relationships('ppt/presentation.xml', {
        s1: ['slide', 'slide.xml'],
        s2: ['slide', 'second.xml'],
        props: ['presProps', 'presProps.xml'],
      }),
      relationships('ppt/slide.xml', {
        layout: ['slideLayout', 'layout.xml'],
        pic: ['image', 'a.png'],
        ...sketch.related,
      }),
      relationships('ppt/layout.xml', { master: ['slideMaster', '/ppt/master.xml'] }),
    ]),
    ...sketch.parts,
  }
  return writeArchive(Object.entries(parts).map(([name, content]) => ({ name, content })))
}
