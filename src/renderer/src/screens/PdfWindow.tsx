// The shell of a PDF window. A PDF is a file of this computer: no account, server or document list stands behind it.

import { Suspense, useCallback, useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import { watchWindowClose } from '../lib/closeGuard'
import { isWindowHeld } from '../lib/windowHold'
import { Boundary, DialogProvider, FullscreenBar, UpdateNotice } from '../ui'
import { ReadingSign } from './ReadingSign'
import { type PdfFile, SCREENS } from './registry'
import { useShownFile } from './shownFile'

const { Screen, Home } = SCREENS.pdf

export function PdfWindow() {
  const { shown, show, showAgain } = useShownFile()
  // Holds Home back until a first round of take has ended, so that a window opened for a file does
  // not show the start page before it.
  const [isReady, setIsReady] = useState(false)

  // The function is the effect itself, so what it returns serves React as the cleanup.
  useEffect(watchWindowClose, [])
  const take = useCallback(async () => {
    // Asking again tells the host that the window is free for another.
    for (let file = await nextFile(); file; file = await nextFile()) await show(file)
    setIsReady(true)
  }, [show])
  // The event only says that something waits; take fetches it. That is why take also runs once at
  // the start, for a file that came before the listener.
  useEffect(() => {
    void take()
    return bridge?.onIncomingFile(() => void take())
  }, [take])

  return (
    <DialogProvider>
      <ReadingSign />
      <Suspense>
        {shown ? (
          <Boundary
            key={shown.n}
            onRetry={showAgain}
            leaveLabel="الرجوع إلى Pagora"
            onLeave={() => show(null)}
          >
            <Screen
              file={shown.file}
              workId={shown.workId}
              fresh={shown.file.fresh}
              backLabel="الرجوع إلى Pagora"
              onClose={() => show(null)}
            />
          </Boundary>
        ) : (
          isReady && <Home onOpen={show} />
        )}
      </Suspense>
      <UpdateNotice />
      <FullscreenBar />
    </DialogProvider>
  )
}

/**
 * A failure counts as no file: the loop in take ends, and Home can still appear.
 */
async function nextFile(): Promise<PdfFile | null> {
  try {
    return (await bridge?.takeIncomingFile(isWindowHeld())) ?? null
  } catch (error) {
    console.error('[open file]', error)
    return null
  }
}
