// The page's entry: language, appearance and title stand before anything is drawn.

import './ui/styles/index.css' // before the styles of the screens, which build on it
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { startInterfaceLanguage } from './i18n'
import { startAppearance } from './lib/appearance'
import { APP_NAMES, currentApp } from './lib/apps'
import { VideoStage } from './screens/registry'
import { setWindowIcon } from './ui'

startInterfaceLanguage()
document.documentElement.dataset.app = currentApp
startAppearance()
document.title = APP_NAMES[currentApp]
setWindowIcon()

const exporting = new URLSearchParams(location.search).get('export') === 'video'
createRoot(document.getElementById('root')!).render(exporting && VideoStage ? <VideoStage /> : <App />)
