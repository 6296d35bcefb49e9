// A slicer: a button for each value of a table's column.

import { useMemo } from 'react'
import { tr } from '../../../i18n'
import { VirtualList } from '../../../ui'
import { asOffered } from '../../model/lists/otherForms'
import { keepWheel, OWN_PRESSES, SlicerFrame } from './SlicerFrame'
import { afterClick, distinctTexts } from './slicing'
import { type SlicedColumn, useReading, useSlicing } from './useSlicing'

/**
 * Offers the distinct texts of a table's column as buttons in a virtual list and turns clicks into
 * picks. The texts come from distinctTexts, the current ticks from useSlicing, and afterClick
 * works out the next list. With nothing chosen, all buttons look pressed, because an empty pick
 * shows every row.
 */
const ROW_HEIGHT = 28

export function Slicer(column: SlicedColumn) {
  const slicing = useSlicing(column)
  const { pick } = slicing
  const read = useReading(column, distinctTexts)
  const texts = read?.texts ?? []
  // distinctTexts drops the texts it lists under others, so ticks are matched to the offered forms
  // before buttons are compared with them.
  const chosen = useMemo(
    () => (read ? asOffered(slicing.chosen, read.others) : slicing.chosen),
    [slicing.chosen, read],
  )
  const ticked = useMemo(() => new Set(chosen), [chosen])
  return (
    <SlicerFrame slicing={slicing} onClear={() => pick([])}>
      <VirtualList className="slicer-list" count={texts.length} rowHeight={ROW_HEIGHT} onWheel={keepWheel}>
        {index => (
          <button
            {...OWN_PRESSES}
            type="button"
            className="slicer-button"
            aria-pressed={!chosen.length || ticked.has(texts[index])}
            onClick={event => pick(afterClick(chosen, texts[index], event.ctrlKey || event.metaKey))}
          >
            <span dir="auto">{texts[index] || tr('(فارغ)')}</span>
          </button>
        )}
      </VirtualList>
    </SlicerFrame>
  )
}
