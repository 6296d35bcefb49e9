// The support pane: a problem told to whoever runs the server, and the answers to earlier ones.

import { useCallback, useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import { tr, uiLocale } from '../i18n'
import { type FeedbackItem, listFeedback, type Session, sendFeedback } from '../lib/serverClient'
import { CheckBox, ChoiceInput, FieldRow } from '../ui'
import { Pane } from './Pane'
import { buildReport, errorText, type SupportContext } from './report'
import { ScreenshotChoice } from './ScreenshotChoice'

/**
 * Gathers a problem, an optional technical report and an optional screenshot, and lists earlier
 * support requests with their replies. With an account the message goes through sendFeedback,
 * after which the list is loaded again; without one the same text can be copied or opened as a
 * mail. The report is built once when the pane mounts and shown before it goes anywhere. state
 * tracks the sending, while message carries errors and the outcome of copying.
 */
interface SupportPaneProps {
  session: Session
  context: SupportContext
  topics: readonly string[]
  onClose: () => void
}

const LOCAL_NOTE =
  'لا يستقبل أحد رسائل من هنا ما دمت تعمل بدون حساب. اكتب ما حدث، ثم انسخه مع التقرير أو أرسله بالبريد إلى من يساعدك.'
const SERVER_NOTE =
  'تصل الرسالة إلى من يدير الخادم الذي يحفظ مستنداتك. التقرير لا يحمل شيئًا من محتوى مستنداتك.'

/**
 * Takes milliseconds since 1970, as Date does, and writes them in the interface's locale and the
 * computer's time zone.
 */
const dateText = (time: number) =>
  new Date(time).toLocaleString(uiLocale, { dateStyle: 'medium', timeStyle: 'short' })

/**
 * Draws nothing without items, so the heading never stands alone. Text and reply each find their
 * own direction, since either may be in another language than the interface.
 */
function Requests({ items }: { items: readonly FeedbackItem[] }) {
  if (!items.length) return null
  return (
    <section>
      <h4>{tr('طلباتك')}</h4>
      {items.map(({ id, topic, text, createdAt, reply }) => (
        <div key={id} className="help-request">
          <small className="hint">{`${tr(topic ?? '')} · ${dateText(createdAt)}`}</small>
          <p dir="auto">{text}</p>
          {reply ? (
            <p>
              <b>{tr('الرد:')}</b> <span dir="auto">{reply}</span>
            </p>
          ) : (
            <p className="hint">{tr('لم يصل رد بعد.')}</p>
          )}
        </div>
      ))}
    </section>
  )
}

export function SupportPane({ session, context, topics, onClose }: SupportPaneProps) {
  // Decides whether the pane can send and load requests, or offers only copying and mail.
  const hasReader = !session.local && !!session.token
  const [state, setState] = useState<'idle' | 'sending' | 'sent'>('idle')
  // The first topic is chosen from the start, so a message can be sent without touching the field.
  const [topic, setTopic] = useState(topics[0])
  const [text, setText] = useState('')
  const [report, setReport] = useState('')
  const [withReport, setWithReport] = useState(true)
  const [shot, setShot] = useState<string>()
  const [message, setMessage] = useState('')
  const [requests, setRequests] = useState<readonly FeedbackItem[]>([])

  // Keeps only the support kind, because the list can also hold notes sent from the feedback
  // dialog. A failure is just logged: the requests already shown stay, and writing a new message
  // still works.
  const loadRequests = useCallback(() => {
    if (!hasReader) return
    listFeedback(session).then(
      items => setRequests(items.filter(({ kind }) => kind === 'support')),
      error => console.warn('[support]', error),
    )
  }, [session, hasReader])
  // loadRequests changes with the session, which makes this load again. It returns nothing, as an
  // effect without a cleanup must.
  useEffect(loadRequests, [loadRequests])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the report tells of the moment the pane opened
  useEffect(() => {
    // Without a bridge the report is an empty string; then its preview is not drawn and the copy
    // button stays disabled.
    buildReport(context).then(setReport, error => console.error('[support]', error))
  }, [])

  const send = async () => {
    setMessage('')
    setState('sending')
    try {
      // Unticked, or still empty because it is not built yet, the report becomes undefined and not
      // an empty text.
      const diagnostics = (withReport && report) || undefined
      await sendFeedback(session, {
        kind: 'support',
        topic,
        text: text.trim(),
        diagnostics,
        screenshot: shot,
      })
      // The form is emptied only after the server took the message, so a failure loses nothing.
      // The thanks stay until the next send begins, and the list is fetched again to include the
      // new request.
      setState('sent')
      setText('')
      setShot(undefined)
      loadRequests()
    } catch (error) {
      setState('idle')
      setMessage(errorText(error))
    }
  }
  // The topic, then the text on the next line, then a blank line and the report if it is ticked.
  const whole = () => `${tr(topic)}\n${text}${withReport ? `\n\n${report}` : ''}`
  const mail = () => {
    const subject = `${context.app}: ${tr(topic)}`
    // Both parts are encoded because a bare & or # in the user's text would cut the body short.
    // The address is left empty for the user to fill in.
    void bridge?.openExternal(
      `mailto:?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(whole())}`,
    )
  }
  const copy = () =>
    navigator.clipboard.writeText(whole()).then(
      () => setMessage('نُسخ التقرير.'),
      () => setMessage('تعذّر نسخ التقرير.'),
    )

  return (
    <Pane title="الاتصال بالدعم" icon="support" onClose={onClose}>
      {!hasReader && <p className="help-note">{tr(LOCAL_NOTE)}</p>}
      {state === 'sent' && (
        <p className="help-note" role="status" ref={reveal}>
          {tr('وصلت رسالتك. سيظهر الرد هنا عندما يجيب من يدير الخادم.')}
        </p>
      )}
      <FieldRow label="الموضوع" en="Topic">
        <ChoiceInput
          label="موضوع المشكلة"
          options={topics.map(label => ({ value: label, label }))}
          value={topic}
          onChange={setTopic}
        />
      </FieldRow>
      <FieldRow label="ماذا حدث؟">
        <textarea
          rows={5}
          dir={text ? 'auto' : undefined}
          aria-label={tr('وصف المشكلة')}
          placeholder={tr('ما الذي كنت تفعله، وما الذي حدث بدل المتوقع')}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </FieldRow>
      <CheckBox label="إرفاق تقرير تقني" value={withReport} onChange={setWithReport} />
      {withReport && report && (
        <pre className="help-report" translate="no">
          {report}
        </pre>
      )}
      {hasReader && <ScreenshotChoice shot={shot} setShot={setShot} />}
      {message && (
        <p className="help-note" role="alert">
          {tr(message)}
        </p>
      )}
      <div className="pane-buttons">
        {hasReader && (
          <button
            type="button"
            className="btn primary"
            disabled={!text.trim() || state === 'sending'}
            onClick={send}
          >
            {tr(state === 'sending' ? 'جارٍ الإرسال…' : 'إرسال')}
          </button>
        )}
        <button type="button" className={hasReader ? 'btn' : 'btn primary'} disabled={!report} onClick={copy}>
          {tr('نسخ التقرير')}
        </button>
        {!hasReader && (
          <button type="button" className="btn" disabled={!text.trim()} onClick={mail}>
            {tr('إرسال بالبريد')}
          </button>
        )}
      </div>
      {hasReader && <p className="hint">{tr(SERVER_NOTE)}</p>}
      <Requests items={requests} />
    </Pane>
  )
}

/** The button that sent it may stand a screen further down. */
function reveal(element: HTMLElement | null): void {
  // React passes the element when the note appears and null when it goes. As the function keeps
  // its identity between renders, typing afterwards does not scroll the pane again.
  element?.scrollIntoView({ block: 'nearest' })
}
