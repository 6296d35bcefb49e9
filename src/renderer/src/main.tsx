// The page's entry: language, appearance and title stand before anything is drawn.

import './lib/yjs' // before anything takes from Yjs
import './ui/styles/index.css' // before the styles of the screens, which build on it
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { startInterfaceLanguage } from './i18n'
import { startAppearance } from './lib/appearance'
import { APP_NAMES, currentApp } from './lib/apps'
import { keepCaretsAtFocus } from './lib/caretAtFocus'
import { startFieldUndo } from './lib/fieldUndo'
import { startLamAlefKeys } from './lib/lamAlef'
import { startNumberFields } from './lib/numberFields'
import { shieldSecondPresses } from './lib/secondPress'
import { PdfWindow } from './screens/PdfWindow'
import { SCREENS } from './screens/registry'
import { startWorkbookResults } from './screens/workbookResults'
import { Boundary, copyShownWords, setWindowIcon, startRegionKeys } from './ui'

startInterfaceLanguage()
document.documentElement.dataset.app = currentApp
startAppearance()
shieldSecondPresses() // before others hear of them
startFieldUndo() // before what writes other letters than those typed
startLamAlefKeys()
startNumberFields()
startRegionKeys()
startWorkbookResults()
keepCaretsAtFocus()
copyShownWords()
document.title = APP_NAMES[currentApp]
setWindowIcon()

const exporting = new URLSearchParams(location.search).get('export') === 'video'
const { videoStage: VideoStage } = SCREENS
if (!exporting && currentApp !== 'pdf') void SCREENS[currentApp].start() // loads beside the session
const page = exporting ? <VideoStage /> : currentApp === 'pdf' ? <PdfWindow /> : <App />
createRoot(document.getElementById('root')!).render(<Boundary>{page}</Boundary>)

const FIRST_PAINT_MS = 2000 // a hidden window never paints

/** Settled when the window shows something. */
const painted = new Promise<unknown>(resolve => {
  const look = (list: PerformanceObserverEntryList) =>
    list.getEntriesByName('first-contentful-paint').length && resolve(true)
  new PerformanceObserver(look).observe({ type: 'paint', buffered: true })
  setTimeout(resolve, FIRST_PAINT_MS)
})

// Nothing on screen waits for them. The folder's index would bring along what only an editor uses of it.
// The video stage starts them itself, and waits.
if (!exporting)
  painted
    .then(() => import('./fonts/fonts'))
    .then(({ startFonts }) => startFonts())
    .catch(error => console.error('[fonts]', error))
