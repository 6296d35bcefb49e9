/*
 * Checks that `inFillingOrder` sorts a row by the numbers in its ids where these run steadily one
 * way across the page, and only for forms from LibreOffice.
 */
import { expect, test } from 'vitest'
import { inFillingOrder } from './fieldOrder'

const field = (id: string, x: number, y: number) => ({ id, x, y, w: 40, h: 12 })

test.each([
  ['of an Arabic form go from the right', 'LibreOffice 24.8', '5R 9R 8R 7R', '5R 7R 8R 9R'],
  ['of an English form go from the left', 'LibreOffice 24.8', '5R 7R 8R 9R', '5R 7R 8R 9R'],
  ['of another program stay as it lists them', 'Acrobat', '5R 9R 8R 7R', '5R 9R 8R 7R'],
])('the fields of a row %s', (_name, producer, listed, expected) => {
  const [name, ...row] = listed.split(' ')
  // The first field has a row to itself. The others differ by 1 in height, less than half of their
  // 12, and so still count as one row.
  const fields = [field(name!, 300, 0), ...row.map((id, i) => field(id, 100 * i, 30 + (i % 2)))]
  expect(inFillingOrder(fields, producer).map(({ id }) => id)).toEqual(expected.split(' '))
})

test('a text field beside boxes to tick is filled in where it stands, though it is listed last', () => {
  const row = (...listed: [string, number][]) => listed.map(([id, x]) => field(id, x, 0))
  const order = (fields: ReturnType<typeof row>) =>
    inFillingOrder(fields, 'LibreOffice 7.4').map(({ id }) => id)
  expect(order(row(['10R', 356], ['9R', 430], ['11R', 186]))).toEqual(['9R', '10R', '11R'])
  expect(order(row(['6R', 200], ['7R', 300], ['5R', 50]))).toEqual(['5R', '6R', '7R'])
  // By number the x positions are 300, 200, 250: left, then right. With no single direction the
  // row stays as listed.
  expect(order(row(['6R', 200], ['5R', 300], ['7R', 250]))).toEqual(['6R', '5R', '7R'])
})
