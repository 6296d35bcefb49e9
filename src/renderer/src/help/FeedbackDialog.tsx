// The feedback dialog: a short note of praise, blame or an idea.

import { useState } from 'react'
import { bridge } from '../../../bridge'
import { tr } from '../i18n'
import { type Session, sendFeedback } from '../lib/serverClient'
import { FieldRow, Icon, Modal } from '../ui'
import { errorText } from './report'
import { ScreenshotChoice } from './ScreenshotChoice'
import './help.css'

/**
 * Takes one note of a chosen kind and either sends it to the server or, where nobody would receive
 * it, copies its text to the clipboard. The kind comes first: until one is chosen, the question,
 * the text box and the screenshot box are not drawn and the submit button stays disabled.
 * hasReader picks between sending and copying, and with it the button's label, the notes and the
 * look of the message. A send that succeeds ends in onSent; one that fails keeps what was entered
 * for another try.
 */
interface FeedbackDialogProps {
  session: Session
  app: string
  onClose: () => void
  onSent: () => void
}

/**
 * The radio buttons compare these objects by identity, so chosen must be one of them and not a
 * copy.
 */
const FEEDBACK_KINDS = [
  { kind: 'like', label: 'أعجبني شيء', icon: 'emoji', question: 'ما الذي أعجبك؟' },
  { kind: 'dislike', label: 'لم يعجبني شيء', icon: 'frown', question: 'ما الذي لم يعجبك؟' },
  { kind: 'idea', label: 'لدي اقتراح', icon: 'light', question: 'ما اقتراحك؟' },
] as const

const LOCAL_NOTE =
  'لا يستقبل أحد ملاحظات من هنا ما دمت تعمل بدون حساب. انسخ نصها وأرسله إلى من تريد أن يقرأه.'
const SERVER_NOTE = 'تصل إلى من يدير الخادم الذي يحفظ مستنداتك.'

export function FeedbackDialog({ session, app, onClose, onSent }: FeedbackDialogProps) {
  const [chosen, setChosen] = useState<(typeof FEEDBACK_KINDS)[number]>()
  const [text, setText] = useState('')
  const [shot, setShot] = useState<string>()
  const [isSending, setSending] = useState(false)
  const [message, setMessage] = useState('')

  // A local session or one without a token cannot send, so the submit button copies instead.
  const hasReader = !session.local && !!session.token
  // Both outcomes become a message, so a refused clipboard is told to the user and not thrown.
  const copy = () =>
    navigator.clipboard.writeText(text.trim()).then(
      () => setMessage('نُسخ النص.'),
      () => setMessage('تعذّر نسخ النص.'),
    )

  const send = async () => {
    // The disabled button already demands a kind; this check also narrows chosen for the lines
    // below.
    if (!chosen) return
    setMessage('')
    setSending(true)
    try {
      const diagnostics = `${app} ${bridge?.version ?? ''}`
      await sendFeedback(session, { kind: chosen.kind, text: text.trim(), screenshot: shot, diagnostics })
      // isSending stays true here, so the button cannot send the same note twice while the dialog
      // is still drawn.
      onSent()
    } catch (error) {
      setMessage(errorText(error))
      setSending(false)
    }
  }

  return (
    <Modal
      title="ملاحظات"
      submit={!hasReader ? 'نسخ النص' : isSending ? 'جارٍ الإرسال…' : 'إرسال'}
      disabled={!chosen || !text.trim() || isSending}
      onSubmit={hasReader ? send : copy}
      onClose={onClose}
    >
      {!hasReader && <p className="help-note">{tr(LOCAL_NOTE)}</p>}
      <div className="feedback-kinds" role="radiogroup" aria-label={tr('نوع الملاحظة')}>
        {FEEDBACK_KINDS.map(choice => (
          <label key={choice.kind} className="choice-card" aria-current={choice === chosen}>
            <input
              type="radio"
              name="feedback-kind"
              checked={choice === chosen}
              onChange={() => setChosen(choice)}
            />
            <Icon name={choice.icon} size={28} />
            {tr(choice.label)}
          </label>
        ))}
      </div>
      {chosen && (
        <>
          <FieldRow label={chosen.question}>
            <textarea
              rows={4}
              dir={text ? 'auto' : undefined}
              aria-label={tr('نص الملاحظة')}
              value={text}
              onChange={({ target }) => setText(target.value)}
            />
          </FieldRow>
          {hasReader && <ScreenshotChoice shot={shot} setShot={setShot} />}
        </>
      )}
      {message && (
        <p className={hasReader ? 'form-error' : 'help-note'} role="alert">
          {tr(message)}
        </p>
      )}
      {hasReader && <p className="hint">{tr(SERVER_NOTE)}</p>}
    </Modal>
  )
}
