// What an OpenDocument text cannot keep of a document.

import { cleanDesign } from '../../design'
import { hasSpecialBorder, type LossTable, NOT_IN_OFFICE } from '../losses'

const BORDERS = ['single', 'dotted', 'dashed', 'double']

export const LOST_IN_ODT: LossTable = {
  ...NOT_IN_OFFICE,
  'حدود الصفحة': (input, kinds) => {
    const { pageBorder: border } = cleanDesign(input.layout)
    // A style outside the list, such as 'triple', is written as its nearest relative, and a shadow
    // is not written at all, so both count as lost.
    const isOther = border && (border.setting === 'shadow' || !BORDERS.includes(border.style))
    return isOther || hasSpecialBorder(input, kinds)
  },
}
