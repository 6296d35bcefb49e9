// The page's entry: language, appearance and title stand before anything is drawn.

import './ui/styles/index.css' // before the styles of the screens, which build on it
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { startInterfaceLanguage } from './i18n'
import { startAppearance } from './lib/appearance'
import { APP_NAMES, currentApp } from './lib/apps'
import { SCREENS } from './screens/registry'
import { setWindowIcon } from './ui'

startInterfaceLanguage()
document.documentElement.dataset.app = currentApp
startAppearance()
document.title = APP_NAMES[currentApp]
setWindowIcon()

const exporting = new URLSearchParams(location.search).get('export') === 'video'
const { videoStage: VideoStage } = SCREENS
if (!exporting && currentApp !== 'pdf') void SCREENS[currentApp]?.start() // loads beside the session
const page = exporting ? VideoStage && <VideoStage /> : <App />
createRoot(document.getElementById('root')!).render(page)

// Nothing on screen waits for it.
import('./fonts').then(
  ({ startFonts }) => startFonts(),
  error => console.error('[fonts]', error),
)
