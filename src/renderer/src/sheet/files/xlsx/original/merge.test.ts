import { expect, test } from 'vitest'
import { elementsIn, parseXml } from '../../../../office'
import { merged } from './merge'

test.each([
  [
    'frozen panes',
    '<sheetView><selection/></sheetView>',
    '<sheetView/>',
    '<sheetView><pane/></sheetView>',
    'pane selection',
  ],
  [
    'a tab colour',
    '<sheetPr><outlinePr/></sheetPr>',
    '<sheetPr/>',
    '<sheetPr><tabColor/></sheetPr>',
    'tabColor outlinePr',
  ],
  [
    'the filter of a table, whose columns are written by themselves',
    '<table><tableColumns/><tableStyleInfo/></table>',
    '<table><tableStyleInfo/></table>',
    '<table><autoFilter/><tableStyleInfo/></table>',
    'autoFilter tableColumns tableStyleInfo',
  ],
  [
    'labels of a series with error bars that are not read',
    '<c:ser xmlns:c="c"><c:idx/><c:errBars/><c:val/></c:ser>',
    '<c:ser xmlns:c="c"><c:idx/><c:val/></c:ser>',
    '<c:ser xmlns:c="c"><c:idx/><c:dLbls/><c:val/></c:ser>',
    'idx dLbls errBars val',
  ],
  [
    'anything',
    '<other><a/><extLst/></other>',
    '<other><a/></other>',
    '<other><a/><b/></other>',
    'a b extLst',
  ],
])('new in an element, %s stands where the format wants it', (_what, file, was, is, expected) => {
  const { children } = merged(parseXml(file), parseXml(was), parseXml(is))
  expect(
    elementsIn({ ...parseXml(file), children })
      .map(({ local }) => local)
      .join(' '),
  ).toBe(expected)
})
