// The session of a window: the saved one, else the account built into this computer, else the sign-in screen.

import { useCallback, useEffect, useRef, useState } from 'react'
import { bridge, type Session } from '../../bridge'
import { tr } from './i18n'
import { watchWindowClose } from './lib/closeGuard'
import { logoutRemote } from './lib/serverClient'
import { AuthScreen } from './screens/AuthScreen'
import { ReadingSign } from './screens/ReadingSign'
import { SignedIn } from './screens/SignedIn'
import { DialogProvider, UpdateNotice } from './ui'

/** Clears what is saved only if it is this session: another window may have signed in anew. */
async function forget(session: Session): Promise<void> {
  const saved = await bridge?.session.load()
  if (saved?.token === session.token) await bridge?.session.clear()
}

const report = (error: unknown) => console.error('[session]', error)

const endRemotely = (session: Session) => logoutRemote(session).catch(report) // it ends here all the same

export function App() {
  const [session, setSession] = useState<Session | null>() // undefined: not known yet
  const [hasLocal, setHasLocal] = useState(false)
  const [returnTo, setReturnTo] = useState<Session | null>(null)
  const current = useRef<Session | null>(null)

  const enter = useCallback((next: Session | null) => {
    current.current = next
    setSession(next)
  }, [])

  const enterLocal = useCallback(async () => {
    const local = await askLocal()
    setHasLocal(!!local)
    enter(local)
  }, [enter])

  useEffect(watchWindowClose, [])
  useEffect(() => {
    async function start() {
      const asked = askLocal() // at once: most starts need it, and every start wants to know of it
      const saved = await bridge?.session.load().catch(report)
      if (saved) enter(saved)
      const local = await asked
      setHasLocal(!!local)
      if (!saved) enter(local)
    }
    void start()
  }, [enter])

  const leave = () => {
    setReturnTo(null)
    enter(null)
  }

  const signIn = async (next: Session) => {
    if (returnTo && !returnTo.local) void endRemotely(returnTo)
    setReturnTo(null)
    await bridge?.session.save(next).catch(report)
    enter(next)
  }

  const logOut = (ended: Session) => {
    void endRemotely(ended)
    void forget(ended).catch(report)
    leave()
  }

  const expire = (ended: Session) => {
    if (current.current !== ended) return // the list and the connection both tell
    if (ended.local) return void enterLocal()
    void forget(ended).catch(report)
    leave()
  }

  const switchAccount = (left: Session) => {
    setReturnTo(left)
    enter(null)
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
      {session ? (
        <SignedIn
          key={session.user.id}
          session={session}
          onSignOut={() => logOut(session)}
          onSwitch={() => switchAccount(session)}
          onExpired={() => expire(session)}
        />
      ) : (
        <AuthScreen
          onSignedIn={signIn}
          onContinueLocal={hasLocal ? enterLocal : undefined}
          onBack={returnTo || hasLocal ? goBack : undefined}
        />
      )}
      <UpdateNotice />
    </DialogProvider>
  )
}

async function askLocal(): Promise<Session | null> {
  try {
    const local = await bridge?.localSession()
    // Nobody chose this account's name: it is a word of the interface.
    return local ? { ...local, user: { ...local.user, name: tr(local.user.name) } } : null
  } catch (error) {
    report(error)
    return null
  }
}
