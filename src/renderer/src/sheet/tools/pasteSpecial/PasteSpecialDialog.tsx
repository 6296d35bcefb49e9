// Paste Special: what to paste of the cells copied in this window, and how.

import { type KeyboardEvent, useState } from 'react'
import { isolate, tr } from '../../../i18n'
import { chordsOf } from '../../../lib/chords'
import { CheckBox, type Choice, RadioGroup } from '../../../ui'
import { type Hosted, type HostedProps, type Need, type SheetController, useController } from '../../commands'
import { asItStands } from '../../model/copiedCells'
import { eachPart } from '../../model/slices'
import { type PasteOptions, specialSteps } from '../../model/specialPaste'
import { joiningPasted } from '../clipboard/joining'
import { placesToPaste } from '../clipboard/places'
import { OkDialog } from '../parts'

/**
 * Can name the view above its definition because function declarations are hoisted.
 */
export const PASTE_DIALOG: Hosted = { slot: 'editing', View: PasteSpecialDialog }

/** Chosen by its letter too. */
type LetteredChoice<Value extends string> = Choice<Value> & { letter: string }

/**
 * A letter may occur only once in this list and PASTE_OPS together: one key is looked up in both,
 * and a match here wins.
 */
const PASTE_WHAT: readonly LetteredChoice<PasteOptions['what']>[] = [
  { value: 'all', label: 'الكل', letter: 'A' },
  { value: 'formulas', label: 'الصيغ', letter: 'F' },
  { value: 'values', label: 'القيم', letter: 'V' },
  { value: 'formats', label: 'التنسيقات', letter: 'T' },
  { value: 'notes', label: 'التعليقات والملاحظات', letter: 'C' },
  { value: 'validation', label: 'التحقق من الصحة', letter: 'N' },
  { value: 'noBorders', label: 'الكل ما عدا الحدود', letter: 'X' },
  { value: 'widths', label: 'عرض الأعمدة', letter: 'W' },
  { value: 'formulasNumbers', label: 'الصيغ وتنسيقات الأرقام', letter: 'R' },
  { value: 'valuesNumbers', label: 'القيم وتنسيقات الأرقام', letter: 'U' },
]

const PASTE_OPS: readonly LetteredChoice<PasteOptions['op']>[] = [
  { value: 'none', label: 'بلا', letter: 'O' },
  { value: 'add', label: 'جمع', letter: 'D' },
  { value: 'sub', label: 'طرح', letter: 'S' },
  { value: 'mul', label: 'ضرب', letter: 'M' },
  { value: 'div', label: 'قسمة', letter: 'I' },
]

/**
 * Translates the label before the letter joins it, since the two together are no longer the text
 * that `tr` was given to look up. The letter itself is taken out of the option.
 */
const withLetters = <Value extends string>(options: readonly LetteredChoice<Value>[]): Choice<Value>[] =>
  options.map(({ letter, ...option }) => ({
    ...option,
    label: `${tr(option.label)} ${isolate(`(${letter})`)}`,
    own: true,
  }))

/** These two write no cells, so the cells' guard would let them through. */
const NEEDS: Partial<Record<PasteOptions['what'], Need>> = { widths: 'formatColumns', validation: 'never' }

/**
 * Tells `join` that the pasted cells may hold formulas; a link is reported as having none,
 * whatever is chosen.
 */
const WITH_FORMULAS = new Set<PasteOptions['what']>(['all', 'noBorders', 'formulas', 'formulasNumbers'])
/**
 * For these `join` is told that no records were pasted, unless it is a link.
 */
const FILLS_NOTHING: readonly PasteOptions['what'][] = ['formats', 'notes', 'validation', 'widths']

/**
 * Works in two stages: `read` plans the steps for each place, then the callback gets them as
 * `writes` and carries them out. Without a copy or a place for it, nothing happens.
 */
function paste(ctl: SheetController, options: PasteOptions): void {
  const { book, calc, sheet, protection } = ctl
  const copy = ctl.clip && ctl.state.clip
  const places = copy && placesToPaste(ctl, asItStands(copy), options.transpose)
  if (!places) return
  const read = () => eachPart(places, place => specialSteps(book, calc, copy, sheet, place, options))
  // A link asks for 'cells' whatever is chosen. Otherwise 'widths' asks for 'formatColumns',
  // 'validation' for 'never', and 'values', which has no entry in NEEDS, falls back to 'cells'.
  void ctl.applyPlanned((!options.link && NEEDS[options.what]) || 'cells', read, writes => {
    if (!ctl.showSheet(sheet.id)) return
    // Noted before the writes, as a refusal shows only in this value being another one afterwards.
    const { refusals } = protection
    const clip = asItStands(copy)
    // Has to be prepared before the writes and called after them, with the blocks that they
    // covered.
    const join = joiningPasted(ctl, clip, places)
    // One transaction holds the writes for all places, and each write gives back the block that it
    // covered.
    const covered = book.transact(() => writes.map(write => write()))
    // After a refusal the joining is left out, a cut stays on the clipboard and the selection
    // stays where it was.
    if (protection.refusals !== refusals) return
    join(covered, {
      areRecords: options.link || !FILLS_NOTHING.includes(options.what),
      hasFormulas: !options.link && WITH_FORMULAS.has(options.what),
      isTransposed: options.transpose,
    })
    // Cells that were cut can be pasted once; a copy stays for the next paste.
    if (clip.cut) ctl.set({ clip: null })
    // The last block becomes the main selection and those before it the further areas: of three
    // blocks, the third leads. This counts on at least one write.
    ctl.selectRange(covered.at(-1)!, covered.slice(0, -1))
  })
}

function PasteSpecialDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  // Has no `link` yet: `finish` adds it, false from OK and true from the button beside it.
  const [options, setOptions] = useState({
    what: 'all',
    op: 'none',
    skipBlanks: false,
    transpose: false,
  } as PasteOptions)
  const set = (patch: Partial<PasteOptions>) => setOptions({ ...options, ...patch })
  // Closes the dialog before pasting, so the paste shows its sheet and selects its cells with the
  // dialog already told to go.
  const finish = (link: boolean) => {
    onClose()
    paste(ctl, { ...options, link })
  }
  // Letters work wherever the focus is inside the dialog's content, as the key event bubbles up to
  // the element around it.
  const onLetter = (event: KeyboardEvent) => {
    const chords = chordsOf(event.nativeEvent)
    const what = PASTE_WHAT.find(({ letter }) => chords.includes(letter))?.value
    const op = PASTE_OPS.find(({ letter }) => chords.includes(letter))?.value
    if (!what && !op) return
    // Only for a letter that was found, so Tab, arrows and the rest keep their usual effect.
    event.preventDefault()
    set(what ? { what } : { op })
  }
  return (
    <OkDialog
      title="لصق خاص"
      onSubmit={() => finish(false)}
      onClose={onClose}
      onKeyDown={onLetter}
      actions={
        <button type="button" className="btn" onClick={() => finish(true)}>
          {tr('لصق ارتباط')}
        </button>
      }
    >
      <fieldset className="field-box two-columns">
        <legend>{tr('لصق')}</legend>
        <RadioGroup
          label="لصق"
          options={withLetters(PASTE_WHAT)}
          value={options.what}
          onChange={what => set({ what })}
        />
      </fieldset>
      <fieldset className="field-box check-row">
        <legend>{tr('العملية')}</legend>
        <RadioGroup
          label="العملية"
          options={withLetters(PASTE_OPS)}
          value={options.op}
          onChange={op => set({ op })}
        />
      </fieldset>
      <div className="check-row">
        <CheckBox
          label="تخطي الفراغات"
          value={options.skipBlanks}
          onChange={skipBlanks => set({ skipBlanks })}
        />
        <CheckBox
          label="تبديل الصفوف والأعمدة"
          value={options.transpose}
          onChange={transpose => set({ transpose })}
        />
      </div>
    </OkDialog>
  )
}
