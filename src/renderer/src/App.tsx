// The session of a window: the saved one, else the account built into this computer, else the sign-in screen.

import { useCallback, useEffect, useRef, useState } from 'react'
import { bridge, type KnownAccount, type Session } from '../../bridge'
import { watchWindowClose } from './lib/closeGuard'
import { logoutRemote } from './lib/serverClient'
import { AuthScreen, type SignInFor } from './screens/AuthScreen'
import { PagesSign } from './screens/PagesSign'
import { ReadingSign } from './screens/ReadingSign'
import { SignedIn } from './screens/SignedIn'
import { DialogProvider, FullscreenBar, UpdateNotice } from './ui'

/** Clears what is saved only if it is this session: another window may have signed in anew. */
async function forget(session: Session, isExpired?: true): Promise<void> {
  const saved = await bridge?.session.load()
  if (saved?.token === session.token) await bridge?.session.clear(isExpired)
}

const RETRY_MS = 5000

const report = (error: unknown) => console.error('[session]', error)

const endRemotely = async (session: Session) => {
  if (session.token) await logoutRemote(session).catch(report) // it ends here all the same
}

export function App() {
  const [session, setSession] = useState<Session | null>() // undefined: not known yet
  const [hasLocal, setHasLocal] = useState(false)
  const [returnTo, setReturnTo] = useState<Session | null>(null)
  /** Signed in to last, or just signed out by its server. */
  const [known, setKnown] = useState<KnownAccount | null>(null)
  const [signInFor, setSignInFor] = useState<SignInFor | null>(null)
  const [isNew, setIsNew] = useState(false) // signed in on this page, not before it
  const current = useRef<Session | null>(null)

  const enter = useCallback((next: Session | null) => {
    current.current = next
    setSession(next)
    if (next) setSignInFor(null)
    bridge?.session.use(next).catch(report)
  }, [])

  const enterLocal = useCallback(async () => {
    const [local, last] = await Promise.all([askLocal(), askKnown()])
    setHasLocal(!!local)
    setKnown(last)
    enter(local)
  }, [enter])

  useEffect(watchWindowClose, [])
  useEffect(() => {
    async function start() {
      const asked = askLocal() // at once: most starts need it, and every start wants to know of it
      const own = await bridge?.session.own().catch(report)
      if (own && !own.local) enter(own)
      const local = await asked
      setHasLocal(!!local)
      if (own && !own.local) return
      setKnown(await askKnown())
      enter(local)
    }
    void start()
  }, [enter])

  // The documents of this computer open as soon as its disk lets them.
  const isShutOut = session === null && !hasLocal && !returnTo
  useEffect(() => {
    if (!isShutOut) return
    const timer = setInterval(async () => {
      if (await askLocal()) void enterLocal()
    }, RETRY_MS)
    return () => clearInterval(timer)
  }, [isShutOut, enterLocal])

  // A window that the server signed out goes on when another one has signed in again.
  const waitsFor = signInFor?.account.user.id ?? (session && !session.token ? session.user.id : null)
  useEffect(() => {
    if (!waitsFor) return
    return bridge?.session.onSaved(saved => {
      if (saved.user.id !== waitsFor) return
      setIsNew(false) // the other window asks what there is to ask
      enter(saved)
    })
  }, [waitsFor, enter])

  const leave = () => {
    setReturnTo(null)
    enter(null)
  }

  const signIn = async (next: Session) => {
    if (returnTo && !returnTo.local) void endRemotely(returnTo)
    setReturnTo(null)
    await bridge?.session.save(next).catch(report)
    setIsNew(true)
    enter(next)
  }

  const logOut = (ended: Session) => {
    void endRemotely(ended)
    void (ended.token ? forget(ended) : bridge?.session.clear())?.catch(report)
    leave()
  }

  const expire = (ended: Session, title?: string) => {
    if (current.current !== ended) return // the list and the connection both tell
    if (ended.local) return void enterLocal()
    void forget(ended, true).catch(report)
    leave()
    setSignInFor({ account: { serverUrl: ended.serverUrl, user: ended.user, isEnded: true }, title })
  }

  const switchAccount = (left: Session) => {
    setReturnTo(left)
    enter(null)
  }

  const signInAgain = (left: Session, account: KnownAccount) => {
    switchAccount(left)
    setSignInFor({ account })
  }

  const goBack = () => {
    if (!returnTo) return void enterLocal()
    enter(returnTo)
    setReturnTo(null)
  }

  if (session === undefined) return null
  return (
    <DialogProvider>
      <ReadingSign />
      <PagesSign />
      {session ? (
        <SignedIn
          key={session.user.id}
          session={session}
          isNew={isNew}
          known={known}
          onResume={account => enter({ ...account, token: '' })}
          onSignIn={account => signInAgain(session, account)}
          onSignOut={() => logOut(session)}
          onSwitch={() => (session.local && known ? signInAgain(session, known) : switchAccount(session))}
          onExpired={title => expire(session, title)}
        />
      ) : (
        <AuthScreen
          wanted={signInFor}
          onSignedIn={signIn}
          onContinueLocal={hasLocal ? enterLocal : undefined}
          onBack={returnTo || hasLocal ? goBack : undefined}
        />
      )}
      <UpdateNotice />
      <FullscreenBar />
    </DialogProvider>
  )
}

const askKnown = async (): Promise<KnownAccount | null> =>
  (await bridge?.session.known().catch(report)) ?? null

async function askLocal(): Promise<Session | null> {
  try {
    return (await bridge?.localSession()) ?? null
  } catch (error) {
    report(error)
    return null
  }
}
