// The page that shows every control, for those who build screens from them: npx vite, then /controls.html?app=word

import '../styles/index.css'
import { createRoot } from 'react-dom/client'
import { startInterfaceLanguage } from '../../i18n'
import { startAppearance } from '../../lib/appearance'
import { currentApp } from '../../lib/apps'
import { DialogProvider } from '..'
import { Showcase } from './Showcase'

startInterfaceLanguage()
document.documentElement.dataset.app = currentApp
startAppearance()
createRoot(document.getElementById('root')!).render(
  <DialogProvider>
    <Showcase />
  </DialogProvider>,
)
