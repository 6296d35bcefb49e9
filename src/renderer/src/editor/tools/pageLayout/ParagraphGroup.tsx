// The Layout tab's Paragraph group: indents and spacing of the selected paragraphs.

import type { Editor } from '@tiptap/core'
import { tr } from '../../../i18n'
import { Group, Spin } from '../../../ui'
import { type EditorContext, useFollow } from '../../actions'
import type { DocLayout } from '../../pageLayout'
import { asOneStep } from '../../undo/steps'
import { cm, PT_PER_PX, toPx } from '../formatting/lengths'
import { selectionLook } from '../formatting/look'
import { ownIndent, shownLook } from '../formatting/selectionLook'

/**
 * Spread into both indent boxes, so they share one step and one range. The lower bound is negative
 * because text may also stick out past the margin.
 */
const INDENT = { unit: 'سم', step: 0.25, min: -20, max: 20 }
const SPACING = { unit: 'نقطة', step: 6, min: 0, max: 1584 }

/**
 * Shifts the decimals up, rounds and shifts back: rounded(9.4488, 2) goes through 944.88 and 945
 * to 9.45.
 */
const rounded = (number: number, decimals: number) => Math.round(number * 10 ** decimals) / 10 ** decimals

/** Indents in centimetres; spacing in points. */
function readLengths({ state }: Editor, layout: DocLayout) {
  // The right indent does not come with the shown look, so it is read from the block attributes,
  // where a missing or unreadable value counts as 0.
  const { indent = 0, before, after } = shownLook(state, layout)
  return {
    indent: cm(indent),
    indentRight: cm(Number(selectionLook(state).block.indentRight) || 0),
    spaceBefore: rounded(before, 1),
    spaceAfter: rounded(after, 1),
  }
}

export function ParagraphGroup({ editor, actions }: EditorContext) {
  const { layout } = actions
  // The layout is a dependency because the shown look is worked out from it as well as from the
  // editor's state.
  const lengths = useFollow(editor, () => readLengths(editor, layout), [layout])
  const write = (name: string, pixels: number | null) =>
    asOneStep(editor, () =>
      editor
        .chain()
        .focus()
        .setBlockAttr({ [name]: pixels })
        .run(),
    )
  const indent = (name: 'indent' | 'indentRight') => ({
    ...INDENT,
    value: lengths[name],
    onChange: (value: number) => {
      // An indent of 0 becomes null, unlike spacing, where 0 is a value of its own. 0.25 cm is
      // written as 9.45 px.
      const pixels = rounded(toPx(value), 2) || null
      // Only the indent before the text goes through `ownIndent`, the counterpart of the
      // `shownLook` it was read with. The right one was read from the attribute and is written
      // back as it is.
      write(name, name === 'indent' ? ownIndent(editor.state, layout, pixels) : pixels)
    },
  })
  // 0 is written as 0: it takes the design's spacing away.
  const spacing = (name: 'spaceBefore' | 'spaceAfter') => ({
    ...SPACING,
    value: lengths[name],
    // The box holds points and the attribute pixels: 6 points are written as 8.
    onChange: (value: number) => write(name, rounded(value / PT_PER_PX, 2)),
  })
  return (
    <Group title="فقرة" onMore={() => actions.openDialog('paragraph')}>
      <div className="rb-spins">
        <b>{tr('المسافة البادئة')}</b>
        <Spin label="قبل النص" {...indent('indent')} />
        <Spin label="بعد النص" {...indent('indentRight')} />
      </div>
      <div className="rb-spins">
        <b>{tr('التباعد')}</b>
        <Spin label="قبل" {...spacing('spaceBefore')} />
        <Spin label="بعد" {...spacing('spaceAfter')} />
      </div>
    </Group>
  )
}
