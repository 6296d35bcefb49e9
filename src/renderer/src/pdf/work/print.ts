// The host's printer, for what is drawn in new letters.

import { bridge } from '../../../../bridge'
import type { Print } from '../model/printed'
import { withFonts } from './embeddedFonts'

export const print: Print = async (html, width, height) => {
  if (!bridge) throw new Error('no host to print with')
  return bridge.renderPdfOverlay(withFonts(html), width, height)
}
