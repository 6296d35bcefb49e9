import { expect, test } from 'vitest'
import { inFillingOrder } from './fieldOrder'

const field = (id: string, x: number, y: number) => ({ id, x, y, w: 40, h: 12 })

test.each([
  ['of an Arabic form go from the right', 'LibreOffice 24.8', '5R 9R 8R 7R', '5R 7R 8R 9R'],
  ['of an English form go from the left', 'LibreOffice 24.8', '5R 7R 8R 9R', '5R 7R 8R 9R'],
  ['of another program stay as it lists them', 'Acrobat', '5R 9R 8R 7R', '5R 9R 8R 7R'],
])('the fields of a row %s', (_name, producer, listed, expected) => {
  const [name, ...row] = listed.split(' ')
  const fields = [field(name!, 300, 0), ...row.map((id, i) => field(id, 100 * i, 30 + (i % 2)))]
  expect(inFillingOrder(fields, producer).map(({ id }) => id)).toEqual(expected.split(' '))
})
