// The Layout tab's Paragraph group: indents and spacing of the selected paragraphs.

import type { Editor } from '@tiptap/core'
import { tr } from '../../../i18n'
import { Group, Spin } from '../../../ui'
import { type EditorContext, useFollow } from '../../actions'
import type { DocLayout } from '../../pageLayout'
import { asOneStep } from '../../undo/steps'
import { cm, PT_PER_PX, toPx } from '../formatting/lengths'
import { designFor, selectionLook } from '../formatting/look'

const INDENT = { unit: 'سم', step: 0.25, min: -20, max: 20 }
const SPACING = { unit: 'نقطة', step: 6, min: 0, max: 1584 }

const rounded = (number: number, decimals: number) => Math.round(number * 10 ** decimals) / 10 ** decimals

/** Indents in centimetres; spacing in points, the design's where the paragraph has none of its own. */
function readLengths({ state }: Editor, layout: DocLayout) {
  const { block, level } = selectionLook(state)
  const { set, spacing } = designFor(layout)
  const standard = level ? (set.headings[level - 1] ?? set.headings[0]) : spacing
  const points = (own: unknown, otherwise: number) =>
    rounded(typeof own === 'number' ? own * PT_PER_PX : otherwise, 1)
  return {
    indent: cm(Number(block.indent) || 0),
    indentRight: cm(Number(block.indentRight) || 0),
    spaceBefore: points(block.spaceBefore, standard.before),
    spaceAfter: points(block.spaceAfter, standard.after),
  }
}

export function ParagraphGroup({ editor, actions }: EditorContext) {
  const { layout } = actions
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
    onChange: (value: number) => write(name, value ? rounded(toPx(value), 2) : null),
  })
  // 0 is written as 0: it takes the design's spacing away.
  const spacing = (name: 'spaceBefore' | 'spaceAfter') => ({
    ...SPACING,
    value: lengths[name],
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
