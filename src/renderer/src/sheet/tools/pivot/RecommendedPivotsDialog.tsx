// The dialog that offers ready-made summaries of a range.

import { useMemo, useState } from 'react'
import { COMMA, isolate, tr } from '../../../i18n'
import { Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { shiftReference } from '../../model/positions'
import { type PivotChoice, recommendPivots, valueName } from '../../pivot'
import { useShifts } from '../picking'
import { pivotHere } from './creating'
import { PIVOT_DIALOG } from './PivotDialog'
import { PivotPreview, previewOf } from './PivotPreview'
import { useSource } from './useSource'

/**
 * Offers ready-made summaries of a range, each with a caption and a preview of a few rows, and
 * creates the chosen one on a new sheet. The source text is held in state and moved along when
 * cells shift; useSource makes a reader of it, and the suggestions are worked out again when
 * either changes. A click stores the index of a suggestion, while the submit button or a double
 * click goes through `pick`. The blank choice shows PIVOT_DIALOG with the same source.
 */
const PREVIEW_ROWS = 6

/**
 * The names are isolated once at the start, so that a header running in the other direction does
 * not disturb the order of the words around it. With rows [0] and cols [2], header 0 follows the
 * first joining word and header 2 the second; with no cols the caption ends after the rows.
 */
function captionOf({ rows, cols, values }: PivotChoice, headers: readonly string[]): string {
  const names = headers.map(isolate)
  const listed = (fields: number[]) => fields.map(field => names[field]).join(COMMA)
  const caption = `${values.map(value => valueName(value, names)).join(COMMA)} ${tr('حسب')} ${listed(rows)}`
  return cols.length ? `${caption} ${tr('و')} ${listed(cols)}` : caption
}

function RecommendedPivotsDialog({ args, onClose }: HostedProps<{ source: string }>) {
  const ctl = useController()
  const [sheet] = useState(ctl.sheet)
  const [source, setSource] = useState(args.source)
  useShifts((...shifted) => setSource(now => shiftReference(now, ...shifted)))
  const [chosen, setChosen] = useState(0)
  const reader = useSource(sheet, source)
  const suggestions = useMemo(() => {
    if (!reader) return []
    // Captions and previews are made together with the suggestions, so choosing another one lays
    // nothing out again.
    return recommendPivots(ctl.book, ctl.calc, sheet, source).map(choice => ({
      choice,
      caption: captionOf(choice, reader.source.headers),
      result: previewOf(reader, choice, PREVIEW_ROWS),
    }))
  }, [ctl, sheet, source, reader])

  // Needs an index that exists. The submit button is disabled when `chosen` has no suggestion, as
  // when a changed source gives fewer of them.
  const pick = (index: number) => {
    onClose()
    void pivotHere(ctl, suggestions[index].choice, 'new')
  }
  return (
    <Modal
      title="PivotTables موصى بها"
      wide
      submit="موافق"
      disabled={!suggestions[chosen]}
      onSubmit={() => pick(chosen)}
      onClose={onClose}
      actions={
        <button type="button" className="btn" onClick={() => ctl.show(PIVOT_DIALOG, { source })}>
          {tr('PivotTable فارغ')}
        </button>
      }
    >
      {!suggestions.length && (
        <p className="hint">{tr('لم نجد ملخصات مقترحة لهذه البيانات. جرّب PivotTable فارغًا.')}</p>
      )}
      <div className="pivot-suggestions">
        {suggestions.map(({ choice, caption, result }, i) => (
          <button
            key={JSON.stringify(choice)}
            type="button"
            aria-pressed={i === chosen}
            aria-label={caption}
            translate="no"
            onClick={() => setChosen(i)}
            onDoubleClick={() => pick(i)}
          >
            <b>{caption}</b>
            <PivotPreview result={result} />
          </button>
        ))}
      </div>
    </Modal>
  )
}

export const RECOMMENDED_PIVOTS_DIALOG: Hosted<{ source: string }> = {
  slot: 'dialog',
  View: RecommendedPivotsDialog,
}
