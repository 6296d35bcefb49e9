// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { noParts } from '../../../office/carried'
import { documentSchema } from '../../schema'
import { DEFAULT_LAYOUT, pageBox } from '../model'
import { settingsNow } from '../model/carried'
import { letterheadBand, setCarriedBands } from './letterhead'

test('a box in the header of an opened file stands at the side of its text', () => {
  const box = (dir: string, text: string) => ({
    type: 'textBox',
    content: [{ type: 'paragraph', attrs: { dir }, content: [{ type: 'text', text }] }],
  })
  const section = { header: { default: 'top' }, footer: {}, hasFirst: false, setup: [] }
  const anchors = {
    sections: { only: section },
    last: 'only',
    shown: { top: [box('auto', 'Harwell'), box('auto', '2026 السبت'), box('rtl', '2026')] },
    was: settingsNow(DEFAULT_LAYOUT),
  }
  setCarriedBands({ parts: noParts(), anchors })
  const band = letterheadBand(documentSchema(), DEFAULT_LAYOUT, pageBox(DEFAULT_LAYOUT), 'header', 1, 1)!
  const classes = [...band.draw('').querySelectorAll('.text-box')].map(({ className }) => className)
  expect(classes).toEqual(['text-box box-ltr', 'text-box box-rtl', 'text-box box-rtl'])
  setCarriedBands(undefined)
})
