/*
 * Runs design values through the writers, parses the XML that comes out and expects the readers to
 * return the same value, so each pair is checked as one round trip. Themes, gradients, page
 * borders and text watermarks are covered this way. A second theme test reads handwritten XML
 * instead, to pin the fallbacks and the cases that give null.
 */
import { expect, test } from 'vitest'
import { parseXml } from '../../../../office'
import { COLOR_SCHEMES, FONT_SCHEMES } from '../../../../themes'
import { readThemeFile, readThemeXml, themeFile } from '../../../../themes/themePart'
import type { PageBorder, PageFill, TextWatermark } from '../../../design'
import { pageBordersXml, pageFillXml, readPageBorders, readPageFill, readWatermark, textWatermark } from '.'

const root = (inner: string) => parseXml(`<w:root>${inner}</w:root>`)

test('a theme file comes back with its colours and fonts', () => {
  const [, colors] = COLOR_SCHEMES
  const [, fonts] = FONT_SCHEMES
  const theme = readThemeFile(themeFile(colors, fonts, 'A & "B"'))
  expect(theme?.name).toBe('A & "B"')
  expect(theme?.fonts).toEqual({ ...fonts, id: 'file' })
  // The reader hands colours back in upper case, so the scheme's own are raised before they are
  // compared.
  const upper = (color: string) => color.toUpperCase()
  expect(theme?.colors.accents).toEqual(colors.accents.map(upper))
  expect(theme?.colors.hlink).toBe(upper(colors.hlink))
})

test('a theme without fonts falls back, one without colours or in pieces is none', () => {
  // The colour is taken from `lastClr`, not `val`; `lt2` and the fonts are absent and come from
  // the defaults.
  const theme = readThemeXml(
    '<a:theme><a:clrScheme><a:dk2><a:sysClr lastClr="abcdef" val="x"/></a:dk2></a:clrScheme></a:theme>',
  )
  expect(theme).toMatchObject({
    name: 'من الملف',
    colors: { dk2: '#ABCDEF', lt2: '#E7E6E6' },
    fonts: { body: 'Calibri' },
  })
  expect(readThemeXml('<a:theme/>')).toBeNull()
  expect(readThemeXml('<a:theme>')).toBeNull()
})

// 270 is written as -90 and still has to come back as 270.
test.each([0, 45, 90, 180, 270])('a gradient at %i degrees comes back at its angle', angle => {
  const fill: PageFill = { kind: 'gradient', from: '#112233', to: '#445566', angle }
  expect(readPageFill(root(pageFillXml({ color: null, fill })), new Map(), () => undefined)).toEqual(fill)
})

test('page borders and watermarks come back', () => {
  const border: PageBorder = {
    setting: 'shadow',
    style: 'thickThin',
    art: '',
    color: '#AABBCC',
    width: 1.5,
    sides: { top: false, right: true, bottom: true, left: true },
    applyTo: 'exceptFirst',
    offsetFrom: 'text',
    offset: 12,
  }
  expect(readPageBorders(root(pageBordersXml(border)))).toEqual(border)
  const mark: TextWatermark = {
    kind: 'text',
    text: 'سري "1"',
    font: 'Arial',
    size: 0,
    color: '#C0C0C0',
    semitransparent: true,
    layout: 'diagonal',
  }
  // Size 60 gives a height of 60 × 0.72 = 43.2pt, and index 1 moves the layer from 251658752 to
  // 251658753.
  const shape = textWatermark({ ...mark, size: 60 }, { textWidthPt: 450, textHeightPt: 700 }, 1)
  expect(shape).toContain('height:43.2pt;rotation:315;z-index:-251658753')
  expect(readWatermark(root(shape), new Map(), () => undefined, 450)).toEqual(mark)
})
