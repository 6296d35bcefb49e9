// The editor of one header or footer in its three sections, and the preview of such a line.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { DialogTabs, FieldRow, Modal, stop } from '../../../ui'
import {
  fillCodes,
  type HeaderFooterContext,
  type HeaderSide,
  HF_CODES,
  keysInUse,
  type PartsKey,
  SECTIONS,
  type Section,
  withText,
} from '../../model/headerFooter'
import type { HeaderFooterParts, HeaderFooterSet } from '../../model/records'

const TITLES: Record<HeaderSide, string> = { header: 'رأس مخصص', footer: 'تذييل مخصص' }

const TAB_NAMES: Record<PartsKey, string> = {
  header: 'الرأس',
  footer: 'التذييل',
  firstHeader: 'رأس الصفحة الأولى',
  firstFooter: 'تذييل الصفحة الأولى',
  evenHeader: 'رأس الصفحات الزوجية',
  evenFooter: 'تذييل الصفحات الزوجية',
}

const SECTION_NAMES: Record<Section, string> = { l: 'القسم الأيسر:', c: 'القسم الأوسط:', r: 'القسم الأيمن:' }

/**
 * Each section becomes its own paragraph with its codes filled in from the context. Missing parts,
 * or a missing section, give an empty paragraph, so callers may pass undefined. Direction is
 * worked out per paragraph, as Arabic and Latin texts can stand side by side.
 */
export function HFPreview({ parts, ctx }: { parts?: HeaderFooterParts; ctx: HeaderFooterContext }) {
  return (
    <div className="hf-preview">
      {SECTIONS.map(at => (
        <p key={at} dir="auto">
          {fillCodes(parts?.[at] ?? '', ctx)}
        </p>
      ))}
    </div>
  )
}

interface CustomHFProps {
  which: HeaderSide
  hf: HeaderFooterSet
  ctx: HeaderFooterContext
  onDone: (edited: HeaderFooterSet) => void
  onClose: () => void
}

/**
 * Edits a draft of the whole set. The caller receives it through onDone only on submit; closing
 * drops it.
 */
export function CustomHF({ which, hf, ctx, onDone, onClose }: CustomHFProps) {
  const [edited, setEdited] = useState(hf)
  // A side's name is itself a valid key, so the editor opens on the ordinary header or footer and
  // moves to a variant by its tab.
  const [key, setKey] = useState<PartsKey>(which)
  // The section that the code buttons write to. It starts in the centre to match the textarea that
  // takes the focus, and follows the focus from there.
  const [chosen, setChosen] = useState<Section>('c')
  // Built from the set as it was opened, not from the draft: nothing in this editor switches
  // variants on or off, so the tabs stay the same while it is open.
  const tabs = keysInUse(hf, which).map(value => ({ value, label: TAB_NAMES[value] }))
  // An unset section reads as an empty string, which keeps its textarea controlled. The code
  // buttons add to the end of this text, whatever the position of the caret.
  const textAt = (at: Section) => edited[key]?.[at] ?? ''
  // Edits go to the variant of the current tab; texts typed under other tabs stay in the same
  // draft.
  const write = (at: Section, text: string) => setEdited(withText(edited, key, at, text))
  return (
    <Modal title={TITLES[which]} wide submit="موافق" onSubmit={() => onDone(edited)} onClose={onClose}>
      {tabs.length > 1 && <DialogTabs options={tabs} value={key} onChange={setKey} />}
      <p className="hint">
        {tr('اكتب النص في أي قسم، أو ضع المؤشر في القسم واضغط زرًا لإضافة رقم الصفحة أو التاريخ أو غيرهما.')}
      </p>
      <div className="setup-buttons hf-codes">
        {HF_CODES.map(({ code, label }) => (
          <button
            key={code}
            type="button"
            className="btn"
            onMouseDown={stop}
            onClick={() => write(chosen, textAt(chosen) + code)}
          >
            {tr(label)}
          </button>
        ))}
      </div>
      <div className="hf-sections">
        {SECTIONS.map(at => (
          <FieldRow key={at} label={SECTION_NAMES[at]}>
            <textarea
              dir="auto"
              rows={4}
              spellCheck={false}
              autoFocus={at === 'c'}
              value={textAt(at)}
              onFocus={() => setChosen(at)}
              onChange={({ target }) => write(at, target.value)}
            />
          </FieldRow>
        ))}
      </div>
      <HFPreview parts={edited[key]} ctx={ctx} />
    </Modal>
  )
}
