// Signing in to an account on a document server, or making a new one.

import { type FormEvent, type InvalidEvent, useEffect, useRef, useState } from 'react'
import type { KnownAccount, LocalTrouble, Session } from '../../../bridge'
import { isolate, tr, trWith } from '../i18n'
import { APP_NAMES, currentApp } from '../lib/apps'
import { ApiError, authenticate } from '../lib/serverClient'
import { Icon, LanguageSwitch, Logo, tabKeys, useWindowChrome, WindowDragStrip } from '../ui'
import { areReturning, askTrouble, TROUBLES } from './localTrouble'
import './auth.css'

/**
 * Where localStorage keeps the server of the last successful sign-in.
 */
const SERVER_KEY = 'quorvel:server'
/** A setting of the build. Without one, the address has to be typed in. */
const ONLINE_SERVER: string = import.meta.env.VITE_ONLINE_SERVER ?? ''

/**
 * Keyed by the code of an ApiError. The texts for the email and the weak password also serve the
 * checks made in the browser, and the offline one an address left blank.
 */
const ERRORS: Readonly<Record<string, string>> = {
  offline: 'تعذّر الوصول إلى الخادم. تأكد من تشغيله ومن صحة عنوانه.',
  bad_credentials: 'البريد الإلكتروني أو كلمة المرور غير صحيحة.',
  email_taken: 'هذا البريد مسجّل مسبقًا. جرّب تسجيل الدخول.',
  invalid_email: 'أدخل بريدًا إلكترونيًا صحيحًا.',
  weak_password: 'يجب أن تكون كلمة المرور 8 أحرف على الأقل.',
  too_many_attempts: 'محاولات كثيرة. انتظر قليلًا ثم حاول مجددًا.',
}
/**
 * For failures that are no ApiError, and for codes without a text above.
 */
const UNEXPECTED = 'حدث خطأ غير متوقع. حاول مرة أخرى.'

/**
 * The order of the keys is the order of the tabs, and the key itself is passed to authenticate.
 */
const MODES = {
  login: { label: 'تسجيل الدخول', submit: 'دخول' },
  register: { label: 'حساب جديد', submit: 'إنشاء الحساب' },
}
type Mode = keyof typeof MODES

/**
 * Reading storage can throw where it is blocked. An empty saved value counts as none, so the
 * server of the build is used.
 */
function rememberedServer(): string {
  try {
    return localStorage.getItem(SERVER_KEY) || ONLINE_SERVER
  } catch {
    return ONLINE_SERVER
  }
}

/**
 * Runs between a successful authenticate and onSignedIn, so an error is logged and not thrown:
 * full or blocked storage must not stop the sign-in.
 */
function rememberServer(address: string): void {
  try {
    localStorage.setItem(SERVER_KEY, address)
  } catch (error) {
    console.error('[storage]', error)
  }
}

/** "server.example.com" means https; a name or number of the own network is served plainly. */
function withScheme(address: string): string {
  const bare = address.trim()
  // Blank stays blank, which submit takes as a missing address, and a scheme that was typed is
  // kept.
  if (!bare || /^https?:\/\//i.test(bare)) return bare
  // The host must be followed by an optional port and then a slash or the end. "nas:8080" fits as
  // a name without dots and gets http; in "example.com" the dot comes where the name should end,
  // so it gets https.
  return /^(localhost|[\d.]+|\[[\da-f:]+\]|[^./:]+)(:\d+)?(\/|$)/i.test(bare)
    ? `http://${bare}`
    : `https://${bare}`
}

/** Whoever was signed out in the middle of a sentence goes on typing: the fields wait for a pause. */
const PAUSE_MS = 1000

/** An account to sign in to again. */
export interface SignInFor {
  account: KnownAccount
  title?: string // of the document that waits
}

interface AuthScreenProps {
  wanted: SignInFor | null
  onSignedIn: (session: Session) => void
  onContinueLocal?: () => void // only when this computer has an account of its own
  onBack?: () => void // only when there is somewhere to go back to
}

export function AuthScreen({ wanted, onSignedIn, onContinueLocal, onBack }: AuthScreenProps) {
  const [mode, setMode] = useState<Mode>('login')
  const [name, setName] = useState('')
  // Filled in from the wanted account on the first render only, so a later change of that prop
  // does not overwrite typing.
  const [email, setEmail] = useState(wanted?.account.user.email ?? '')
  const [password, setPassword] = useState('')
  // The function is passed without being called, so storage is read on the first render and not on
  // each key press.
  const [server, setServer] = useState(wanted?.account.serverUrl ?? rememberedServer)
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)
  // With no address known, the server settings start open, since nothing can be sent without one.
  const [settingsOpen, setSettingsOpen] = useState(!server)
  const [trouble, setTrouble] = useState<LocalTrouble | null>(null)
  // A plain boolean for the effect below: the callback itself could be a new function on each
  // render and would ask again each time.
  const hasLocal = !!onContinueLocal
  useEffect(() => {
    if (!hasLocal) void askTrouble().then(setTrouble)
  }, [hasLocal])
  useWindowChrome('canvas')
  useEscape(onBack)
  const form = useRef<HTMLFormElement>(null)
  useFirstField(form, wanted?.account.isEnded === true)

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    const address = withScheme(server)
    if (!address) {
      // The server field is not marked required, so the browser does not stop a blank one. The
      // settings are opened to show what is missing.
      setSettingsOpen(true)
      return setError(ERRORS.offline)
    }
    // Reset on failure alone: after success the button stays disabled, so it cannot send a second
    // request.
    setBusy(true)
    setError('')
    // A name typed under the register tab stays in state but is not sent when logging in.
    const fields = mode === 'register' ? { email, password, name } : { email, password }
    try {
      const session = await authenticate(address, mode, fields)
      // Saved after success, so a mistyped address does not replace one that worked. The session's
      // own address is stored, not the typed text.
      rememberServer(session.serverUrl)
      onSignedIn(session)
    } catch (failure) {
      setError((failure instanceof ApiError && ERRORS[failure.code]) || UNEXPECTED)
      setBusy(false)
    }
  }

  return (
    <div className="auth">
      <WindowDragStrip />
      {onBack && (
        <button type="button" className="auth-back" title={tr('رجوع (Esc)')} onClick={onBack}>
          <Icon name="back" size={18} />
          {tr('رجوع')}
        </button>
      )}
      <main className="auth-card">
        <header>
          <Logo size={44} />
          <h1 translate="no">{APP_NAMES[currentApp]}</h1>
          <p className="hint">
            {tr(
              currentApp === 'sheet' ? 'مصنفاتك معك على كل جهاز، مجانًا' : 'مستنداتك معك على كل جهاز، مجانًا',
            )}
          </p>
        </header>
        {wanted?.account.isEnded && (
          <p className="auth-reason" role="status">
            {endedText(wanted)}
          </p>
        )}
        {trouble && !areReturning(trouble) && (
          <p className="form-error" role="alert">
            {tr(TROUBLES[trouble])}
          </p>
        )}
        <div className="tabs" role="tablist" onKeyDown={tabKeys}>
          {(Object.keys(MODES) as Mode[]).map(id => (
            <button key={id} type="button" role="tab" aria-selected={id === mode} onClick={() => setMode(id)}>
              {tr(MODES[id].label)}
            </button>
          ))}
        </div>
        <form ref={form} onSubmit={submit} onInvalid={sayInvalid} onInput={sayValid}>
          {mode === 'register' && (
            <label className="field">
              <span>{tr('الاسم')}</span>
              <input
                dir="auto"
                autoComplete="name"
                value={name}
                onChange={event => setName(event.target.value)}
              />
            </label>
          )}
          <label className="field">
            <span>{tr('البريد الإلكتروني')}</span>
            <input
              type="email"
              dir="ltr"
              autoComplete="email"
              required
              value={email}
              onChange={event => setEmail(event.target.value)}
            />
          </label>
          <label className="field">
            <span>{tr('كلمة المرور')}</span>
            <input
              type="password"
              dir="ltr"
              autoComplete={mode === 'register' ? 'new-password' : 'current-password'}
              required
              minLength={mode === 'register' ? 8 : undefined}
              value={password}
              onChange={event => setPassword(event.target.value)}
            />
          </label>
          {error && (
            <p className="form-error" role="alert">
              {tr(error)}
            </p>
          )}
          <button type="submit" className="btn primary" disabled={busy}>
            {tr(busy ? 'لحظة…' : MODES[mode].submit)}
          </button>
          {onContinueLocal && (
            <button type="button" className="btn" onClick={onContinueLocal}>
              {tr('متابعة بدون حساب')}
            </button>
          )}
          <LanguageSwitch />
          <details open={settingsOpen} onToggle={event => setSettingsOpen(event.currentTarget.open)}>
            <summary>
              <Icon name="chevron-down" size={12} />
              {tr('إعدادات الخادم')}
            </summary>
            <label className="field">
              <span>{tr('عنوان الخادم')}</span>
              <input
                dir="ltr"
                inputMode="url"
                spellCheck={false}
                value={server}
                onChange={event => setServer(event.target.value)}
              />
            </label>
          </details>
        </form>
      </main>
    </div>
  )
}

function endedText({ title }: SignInFor): string {
  const what = tr('سُجّل خروجك من هذا الحساب. كل ما كتبته محفوظ على هذا الجهاز.')
  const next = title
    ? trWith('سجّل الدخول لتكمل «{0}».', isolate(title))
    : tr('سجّل الدخول لتكمل من حيث توقفت.')
  return `${what} ${next}`
}

/** The browser would say it in its own language, which is not the program's. */
function sayInvalid({ target }: InvalidEvent<HTMLFormElement>): void {
  // The handler sits on the form, so the event type names the form, but the target is the field
  // that failed.
  const field = target as unknown as HTMLInputElement
  const isEmail = field.type === 'email'
  // Any fault of the email gets one text. A password is either missing or, when registering, too
  // short: 5 characters against a minimum of 8 give the weak password text.
  const message = isEmail
    ? ERRORS.invalid_email
    : field.validity.valueMissing
      ? 'اكتب كلمة المرور.'
      : ERRORS.weak_password
  // A custom message keeps the field invalid until it is emptied. Without sayValid clearing it on
  // input, a corrected form could not be submitted.
  field.setCustomValidity(tr(message))
}

function sayValid({ target }: FormEvent<HTMLFormElement>): void {
  if (target instanceof HTMLInputElement) target.setCustomValidity('')
}

/** The first empty field takes the keys; for someone who was signed out, once no more keys come. */
function useFirstField(form: { current: HTMLFormElement | null }, isAgain: boolean): void {
  useEffect(() => {
    const focus = () => {
      // The name is not required and so is passed over. With the email filled in, the password
      // takes the focus; with nothing empty, the first field does.
      const fields = [...(form.current?.querySelectorAll<HTMLInputElement>('[required]') ?? [])]
      ;(fields.find(field => !field.value) ?? fields[0])?.focus()
    }
    if (!isAgain) return focus()
    let timer = setTimeout(focus, PAUSE_MS)
    // Each key restarts the pause: keys at 0, 600 and 1200 ms bring the focus at 2200 ms.
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(focus, PAUSE_MS)
    }
    const stop = () => {
      clearTimeout(timer)
      window.removeEventListener('keydown', wait)
    }
    window.addEventListener('keydown', wait)
    // Once something takes the focus, by the user or by the timer, the waiting ends and the focus
    // is not moved again.
    window.addEventListener('focusin', stop, { once: true })
    return () => {
      stop()
      // The once listener removes itself only if it has fired, so leaving earlier has to remove it
      // here.
      window.removeEventListener('focusin', stop)
    }
  }, [form, isAgain])
}

function useEscape(onEscape: (() => void) | undefined): void {
  useEffect(() => {
    // Without somewhere to go back to, no listener is added.
    if (!onEscape) return
    const onKey = (event: KeyboardEvent) => {
      // A prevented event means that something else has already used this Escape.
      if (event.key !== 'Escape' || event.defaultPrevented) return
      // An open dialog or popover keeps the key, so closing it does not also leave the screen.
      if (document.querySelector('.modal-backdrop, .popover')) return
      onEscape()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [onEscape])
}
