// Tab through a form that goes on on another page.

import { useCallback, useState } from 'react'
import { type FieldWay, fieldPages } from '../../pdf'
import { holdKeys } from './typedAhead'
import type { ShownPdf } from './useShownPdf'

/**
 * Carries Tab from the fields of page `index` to the nearest other page that has some, shows that
 * page and keeps it in `entered` until `onFieldsEntered` clears it. With fields on pages 0, 3 and
 * 5, 'next' from 3 gives 5, the other way 0.
 */
export function useFieldWay(shown: ShownPdf | null, show: (page: number) => void) {
  const [entered, enter] = useState<{ page: number; way: FieldWay }>()
  const pdf = shown?.pdf
  const onFieldsLeft = useCallback(
    async (index: number, way: FieldWay) => {
      const letKeysGo = holdKeys()
      const pages = pdf ? await fieldPages(pdf) : []
      const page = way === 'next' ? pages.find(one => one > index) : pages.findLast(one => one < index)
      if (page === undefined) return letKeysGo()
      show(page)
      enter({ page, way })
    },
    [pdf, show],
  )
  const onFieldsEntered = useCallback(() => enter(undefined), [])
  return { entered, onFieldsLeft, onFieldsEntered }
}
