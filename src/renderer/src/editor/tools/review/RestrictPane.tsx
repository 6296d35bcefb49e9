// The Restrict Editing pane, and the ribbon's group that opens it.

import { useEffect, useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, ChoiceInput, Group } from '../../../ui'
import type { EditorContext, PaneProps } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import { forbidsEdits, isProtected, type ProtectionSettings } from '../../review'
import { PaneButton } from '../reviewPane/PaneButton'
import { ReviewPane, WideButton } from '../reviewPane/ReviewPane'
import { markException, startProtection, stopProtection } from './protecting'

/**
 * Lets the user set up, start and stop the protection of a document. RestrictPane shows one of two
 * faces: a form while nothing is protected, or the sentence from stateOf with a stop button. The
 * form's choices live in local state and are handed on only when startProtection is called. The
 * labels here serve both the menu of modes and that sentence.
 */
const MODE_LABEL = {
  readOnly: 'بلا تغييرات (قراءة فقط)',
  tracked: 'التغييرات المتعقَّبة',
  comments: 'التعليقات',
  forms: 'تعبئة النماذج',
}
type Mode = keyof typeof MODE_LABEL
/**
 * Object.keys is typed as plain strings, hence the cast. The menu lists the modes in the order of
 * the keys above.
 */
const MODES = (Object.keys(MODE_LABEL) as Mode[]).map(value => ({ value, label: MODE_LABEL[value] }))

/**
 * An empty mode adds nothing to the sentence. With 'comments' and formatting both set it has four
 * parts: protected, the mode's name, the clause on formatting, and the full stop.
 */
const stateOf = ({ mode, formatting }: ProtectionSettings) =>
  [
    tr('المستند محمي'),
    mode && `: ${tr(MODE_LABEL[mode])}`,
    formatting ? tr('، ولا يمكن تغيير التنسيق') : '',
    '.',
  ].join('')

export function RestrictPane({ onClose, ...context }: PaneProps) {
  const { editor, actions } = context
  const { protection } = actions.layout
  // These three states take their first values from the protection when the pane opens; a later
  // change of it does not reset them.
  const [formatting, setFormatting] = useState(protection.formatting)
  const [limited, setLimited] = useState(!!protection.mode)
  // An empty mode means that editing is not limited, so the menu then starts at 'readOnly'.
  // Because limited is kept apart, unticking that box does not lose the chosen mode.
  const [mode, setMode] = useState<Mode>(protection.mode || 'readOnly')
  const locked = !useEditable(editor)
  // Exceptions have a use only where the chosen mode forbids edits, so the other modes show no
  // buttons for them.
  const hasExceptions = limited && forbidsEdits(mode)

  // One has to see exceptions to mark them.
  useEffect(() => {
    // The attribute sits on the editor's own element, which this pane does not draw. The cleanup
    // takes it off again when the pane closes.
    const { dom } = editor.view
    dom.toggleAttribute('data-exceptions', hasExceptions)
    return () => dom.removeAttribute('data-exceptions')
  }, [editor, hasExceptions])

  // The fieldset disables all its controls at once while the editor can't be edited. Starting
  // needs at least one of the two restrictions, and an unticked limit is passed on as the empty
  // mode, whatever the menu says.
  const setUp = (
    <fieldset disabled={locked}>
      <h3>{tr('1. قيود التنسيق')}</h3>
      <CheckBox label="منع تغيير التنسيق" value={formatting} onChange={setFormatting} />
      <h3>{tr('2. قيود التحرير')}</h3>
      <CheckBox label="السماح بهذا النوع من التحرير فقط" value={limited} onChange={setLimited} />
      <ChoiceInput
        label="نوع التحرير المسموح"
        // The last is that of forms from Word, which can be closed again.
        options={MODES.filter(({ value }) => value !== 'forms' || value === mode)}
        value={mode}
        disabled={!limited}
        onChange={setMode}
      />
      {hasExceptions && (
        <>
          <h4>{tr('استثناءات: يعدّلها الجميع')}</h4>
          <WideButton label="استثناء التحديد" onClick={() => markException(context, true)} />
          <WideButton label="إلغاء الاستثناء" onClick={() => markException(context, false)} />
        </>
      )}
      <h3>{tr('3. بدء الفرض')}</h3>
      <WideButton
        primary
        label="نعم، ابدأ فرض الحماية"
        disabled={!formatting && !limited}
        onClick={() => startProtection(actions, { mode: limited ? mode : '', formatting })}
      />
    </fieldset>
  )
  return (
    <ReviewPane title="تقييد التحرير" icon="restrict" onClose={onClose}>
      <div className="pane-body">
        {isProtected(protection) ? (
          <>
            <p className="protection-state">{stateOf(protection)}</p>
            <WideButton label="إيقاف الحماية" disabled={locked} onClick={() => stopProtection(actions)} />
          </>
        ) : (
          setUp
        )}
        <p className="hint">
          {tr('تمنع هذه الحماية التغيير بالخطأ، لكنها ليست تشفيرًا للملف، مثلها مثل حماية Word.')}
        </p>
      </div>
    </ReviewPane>
  )
}

export function ProtectGroup({ actions }: EditorContext) {
  return (
    <Group title="حماية">
      <PaneButton actions={actions} pane="restrict" icon="restrict" label="تقييد التحرير" />
    </Group>
  )
}
