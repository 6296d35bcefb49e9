import { expect, test } from 'vitest'
import { countLines } from './heights'
import { wrapText } from './text'

test('lines are counted as they are drawn', () => {
  const texts = [
    '',
    'one',
    'one two  three',
    ' a  bb ccc\n\ndddddddddddd e ',
    'x\r\ny\rz ',
    'a'.repeat(30),
    '  ',
  ]
  const widthOf = (text: string) => text.length
  for (const text of texts)
    for (let room = 0; room < 16; room++) {
      const drawn = wrapText({ measureText: part => ({ width: widthOf(part) }) }, text, room)
      expect([text, room, countLines(text, room, widthOf)]).toEqual([text, room, drawn.length])
    }
})
