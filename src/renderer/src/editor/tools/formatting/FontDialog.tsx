// The Font dialog: the looks of the selected text in one form.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { FontPicker } from '../../../ui/fontPicker'
import type { PaneProps } from '../../actions'
import { asOneStep } from '../../undo/steps'
import { EFFECTS, LEAST_SIZE, MOST_SIZE, UNDERLINE_VARIANTS } from './choices'
import { hexOf } from './color'
import { ChoiceField, FormatDialog, NumberField } from './FormatDialog'
import { designFor, selectionLook } from './look'
import { setShown, shownLook, shows } from './selectionLook'

/**
 * Fills a form with the looks of the selection and writes back what was changed in it. The looks
 * are read once, at opening, and kept as a baseline beside the edited values. Applying compares
 * the two field by field and gathers the differences in one command chain, run as a single undo
 * step. Fields left alone are not written, so a mixed selection keeps its differences there.
 */
const STYLES = [
  { value: '', label: 'عادي' },
  { value: 'b', label: 'عريض' },
  { value: 'i', label: 'مائل' },
  { value: 'bi', label: 'عريض مائل' },
]
/**
 * A plain underline has no variant name, but a select needs a string. 'single' stands in for null
 * here and is turned back on applying.
 */
const UNDERLINES = [
  { value: 'none', label: 'بلا خط' },
  ...UNDERLINE_VARIANTS.map(({ value, label }) => ({ value: value ?? 'single', label })),
]
const EFFECT_CHOICES = [{ value: '', label: 'بلا تأثير' }, ...EFFECTS]

export function FontDialog({ editor, actions, onClose }: PaneProps) {
  const { layout } = actions
  // The state has no setter on purpose of comparison: isChanged needs the looks as they were at
  // opening. The style string is built with b before i, so both together give 'bi', as STYLES
  // spells it.
  const [start] = useState(() => {
    const { marks, text } = selectionLook(editor.state)
    const { font, size, underline } = shownLook(editor.state, layout)
    return {
      family: font,
      size: String(size),
      color: (text.color as string | null) || null, // null: as its style has it
      style: `${shows(editor.state, layout, 'bold') ? 'b' : ''}${shows(editor.state, layout, 'italic') ? 'i' : ''}`,
      underline: underline ? (marks.underline?.variant ?? 'single') : 'none',
      effect: text.textEffect ?? '',
    }
  })
  const [values, setValues] = useState(start)
  // Makes a setter for one field. Null is meant for the colour alone, where it stands for the
  // automatic one.
  const set = (name: keyof typeof values) => (value: string | null) =>
    setValues(before => ({ ...before, [name]: value }))
  const { heading, body } = designFor(layout).fonts

  // What was not changed here stays with the style, and with each part of a mixed selection.
  const apply = () => {
    const { family, size, color, style, underline, effect } = values
    const isChanged = (name: keyof typeof values) => values[name] !== start[name]
    const points = Number(size)
    // Input that is no number gives NaN, which fails both comparisons. A size out of range is left
    // out while the other changes still apply.
    const isSize = points >= LEAST_SIZE && points <= MOST_SIZE
    // A field that did not change spreads nothing, so its attribute is absent and setMark keeps
    // what the text has. A changed field may write null, which clears the attribute;
    // removeEmptyTextStyle then drops marks that hold nothing any more.
    const steps = editor
      .chain()
      .focus()
      .setMark('textStyle', {
        ...(isChanged('family') && { fontFamily: family }),
        ...(isChanged('effect') && { textEffect: effect || null }),
        ...(isChanged('color') && { color }),
        ...(isChanged('size') && isSize && { fontSize: `${points}pt` }),
      })
      .removeEmptyTextStyle()
      .command(({ tr }) => {
        for (const [flag, letter] of [
          ['bold', 'b'],
          ['italic', 'i'],
        ] as const) {
          const on = style.includes(letter)
          // Each flag is compared by its own letter: going from 'b' to 'bi' sets italic and leaves
          // bold alone.
          if (on !== start.style.includes(letter)) setShown(tr, layout, flag, on)
        }
        // A chain counts false as a failed command, so true is returned even when neither flag
        // changed.
        return true
      })
    // Underline is a mark of its own, not an attribute of textStyle, so it is set or removed
    // separately.
    if (isChanged('underline')) {
      if (underline === 'none') steps.unsetMark('underline')
      else steps.setMark('underline', { variant: underline === 'single' ? null : underline })
    }
    // The chain gathers its changes in one transaction, which reaches the document only when run
    // dispatches it.
    asOneStep(editor, () => steps.run())
  }

  return (
    <FormatDialog title="الخط" onApply={apply} onClose={onClose}>
      <div className="field">
        <span>{tr('نوع الخط')}</span>
        <FontPicker
          className="font-field"
          value={values.family}
          theme={{ heading, body }}
          onPick={set('family')}
        />
      </div>
      <NumberField label="الحجم" value={values.size} onChange={set('size')} />
      <ChoiceField label="النمط" value={values.style} onChange={set('style')} options={STYLES} />
      <div className="field">
        <span>{tr('اللون')}</span>
        <div className="color-field">
          <input
            type="color"
            aria-label={tr('اللون')}
            value={hexOf(values.color ?? shownLook(editor.state, layout).color)}
            onChange={event => set('color')(event.target.value)}
          />
          <button
            type="button"
            className="btn"
            aria-pressed={!values.color}
            onClick={() => set('color')(null)}
          >
            {tr('اللون التلقائي')}
          </button>
        </div>
      </div>
      <ChoiceField
        label="خط تحت النص"
        value={values.underline}
        onChange={set('underline')}
        options={UNDERLINES}
      />
      <ChoiceField label="التأثير" value={values.effect} onChange={set('effect')} options={EFFECT_CHOICES} />
    </FormatDialog>
  )
}
