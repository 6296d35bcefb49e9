// The logos of the four apps.

import { type AppKind, currentApp } from '../lib/apps'
import pdf from './logos/pdf.svg'
import point from './logos/point.svg'
import sheet from './logos/sheet.svg'
import word from './logos/word.svg'

const LOGOS: Record<AppKind, string> = { word, sheet, point, pdf }

/** The window's icon is the page's. */
export function setWindowIcon(): void {
  document.querySelector('link[rel="icon"]')?.setAttribute('href', LOGOS[currentApp])
}

interface LogoProps {
  size?: number // px
  app?: AppKind
}

export function Logo({ size = 30, app = currentApp }: LogoProps) {
  return <img className="logo" src={LOGOS[app]} width={size} height={size} alt="" draggable={false} />
}
