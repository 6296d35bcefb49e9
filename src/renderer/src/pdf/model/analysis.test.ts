import { expect, test } from 'vitest'
import { boldByDrawing, describeFont } from './analysis'

test.each([
  ['ABCDEF+Calibri-Bold', 'Calibri', true],
  ['TACTGM+NimbusRomNo9L-Medi', 'Times New Roman', true],
  ['NimbusRomNo9L-Regu', 'Times New Roman', false],
  ['CMR10', 'Times New Roman', false],
  ['CMBX12', 'Times New Roman', true],
  ['CMTT9', 'Courier New', false],
  ['CMSansPro', 'CMSansPro', false],
  ['...', 'Arial', false],
])('text in %s is edited in %s', (name, family, bold) => {
  expect(describeFont({ name })).toMatchObject({ family, bold })
})

test('letters drawn under the name of a font that the page has are its bold', () => {
  const drawn = (name: string) => ({ name, isType3Font: true })
  const isBold = boldByDrawing([{ name: 'ABCDEF+Caveat-Regular' }, drawn('GHIJKL+Caveat-Regular')])
  expect(
    [drawn('GHIJKL+Caveat-Regular'), drawn('Amiri-Regular'), { name: 'Caveat-Regular' }].map(isBold),
  ).toEqual([true, false, false])
})
