// Says whose documents this computer has while nobody is signed in to their account, and opens them.

import type { KnownAccount, Session } from '../../../../bridge'
import { isolate, tr, trWith } from '../../i18n'

/**
 * Draws a notice in two cases: the session belongs to an account but has no token, or an account
 * is known from before. The first case wins and names the session's own user. With neither,
 * nothing is drawn.
 */
interface AccountNoticeProps {
  session: Session
  known: KnownAccount | null // only where nobody is signed in
  onResume: (account: KnownAccount) => void
  onSignIn: (account: KnownAccount) => void
}

export function AccountNotice({ session, known, onResume, onSignIn }: AccountNoticeProps) {
  const isResumed = !session.local && !session.token
  const account = isResumed ? session : known
  if (!account) return null
  // An empty email counts as missing too, and the name takes its place.
  const who = isolate(account.user.email || account.user.name)
  const text = isResumed
    ? 'هذه مستندات {0} على هذا الجهاز. تصل تغييراتك إلى الحساب بعد تسجيل الدخول.'
    : 'كنت مسجّل الدخول بحساب {0}، ومستنداته باقية على هذا الجهاز.'
  // Signing in is offered in both cases, opening the documents only for a known account that has
  // not ended.
  return (
    <section className="start-notice" aria-label={tr('الحساب')}>
      <p translate="no">{trWith(text, who)}</p>
      {known && !known.isEnded && (
        <button type="button" className="btn primary" onClick={() => onResume(known)}>
          {tr('فتح مستنداته')}
        </button>
      )}
      <button type="button" className="btn" onClick={() => onSignIn(account)}>
        {tr('تسجيل الدخول')}
      </button>
    </section>
  )
}
