// The ready-made designs. Each lists a slide's elements anew, bottom first.

import {
  type Backings,
  BLACK,
  type DeckTheme,
  STAGE_H as H,
  inkOn,
  isDark,
  mix,
  type SlideElement,
  WHITE,
  withoutArtwork,
} from '../model'
import { column, decoration, pile, type Roles } from './placing'

/**
 * What a design needs to know besides the elements. The designs below read the theme, the width
 * and the direction; the height is fixed.
 */
export interface Setting {
  theme: DeckTheme
  stageW: number
  rtl: boolean
  /** What stands behind the slides of an opened file. */
  backings?: Backings
}

/**
 * The order of `els` is the order of stacking. `bg` is set by `contrast`, and by `frame` on a
 * light theme; the others leave it out.
 */
interface Layout {
  label: string
  bg?: string
  els: SlideElement[]
}

/** Stored with the slide: they tell which design it has. */
export const DECORATIONS = {
  band: 'Design band',
  side: 'Design panel',
  center: 'Design rule',
  contrast: 'Design line',
  picture: 'Design picture side',
  frame: 'Design frame',
}
export type DesignId = keyof typeof DECORATIONS

/**
 * The theme's title colour is meant for the theme's background, so a title on the accent needs an
 * ink worked out from the accent itself.
 */
const onAccent = ({ accent }: DeckTheme) =>
  ({ valign: 'middle', align: 'start', color: inkOn(accent) }) as const

/** The words' colour where light and dark are turned round. */
export const contrastInk = ({ bg }: DeckTheme): string => (isDark(bg) ? mix(bg, BLACK, 0.2) : WHITE)

/**
 * Boxes are [x, y, w, h] in px. A design returns null where it does not suit the slide. A new one
 * needs a key in `DECORATIONS` as well, since the ids are taken from there.
 */
export const DESIGNS: Record<DesignId, (roles: Roles, setting: Setting) => Layout | null> = {
  // The texts keep the full width, even beside pictures, so a long line can run under the pile at
  // the end of the slide.
  band: ({ titles, texts, pictures, others }, { theme, stageW: W, rtl }) => ({
    label: 'شريط العنوان',
    els: [
      decoration(DECORATIONS.band, [0, 0, W, 170], { fill: theme.accent }),
      ...column(titles, [70, 30, W - 140, 110], onAccent(theme)),
      ...column(texts, [70, 210, W - 140, H - 260]),
      ...others,
      ...pile(pictures, [rtl ? 70 : W - 530, 210, 460, H - 260], 10),
    ],
  }),

  side({ titles, texts, pictures, others }, { theme, stageW: W, rtl }) {
    // For 1280 px the panel is 435 wide; read from left to right, the rest starts at 485 and is
    // 745 wide, which leaves 50 px at the edge.
    const panelW = Math.round(0.34 * W)
    const panelX = rtl ? W - panelW : 0
    const [x, w] = [rtl ? 50 : panelW + 50, W - panelW - 100]
    return {
      label: 'لوحة جانبية',
      els: [
        decoration(DECORATIONS.side, [panelX, 0, panelW, H], { fill: theme.accent }),
        ...column(titles, [panelX + 40, 120, panelW - 80, H - 240], onAccent(theme)),
        ...pile(pictures, [x, 60, w, texts.length ? 300 : H - 120], 12),
        ...column(texts, pictures.length ? [x, 400, w, H - 460] : [x, 80, w, H - 160]),
        ...others,
      ],
    }
  },

  // Titles sit at the bottom of their box, which ends at 280, just above the rule at 300. Texts
  // and pictures both start at 330 and share the middle, so several lines can meet a picture. No
  // colours are given: words stand on the slide's own ground.
  center: ({ titles, texts, pictures, others }, { theme, stageW: W }) => ({
    label: 'في الوسط',
    els: [
      ...column(titles, [100, 130, W - 200, 150], { align: 'center', valign: 'bottom' }),
      decoration(DECORATIONS.center, [W / 2 - 60, 300, 120, 6], { fill: theme.accent }),
      ...column(texts, [160, 330, W - 320, H - 400], { align: 'center' }),
      ...others,
      ...pile(pictures, [W / 2 - 200, 330, 400, H - 380]),
    ],
  }),

  contrast({ titles, texts, pictures, others }, { theme, stageW: W, rtl }) {
    // Titles and texts both need it, as the theme's own colours suit the background that is turned
    // round here.
    const color = contrastInk(theme)
    return {
      ...(isDark(theme.bg)
        ? { label: 'خلفية فاتحة', bg: WHITE }
        : { label: 'خلفية داكنة', bg: mix(withoutArtwork(theme).title, BLACK, 0.25) }),
      els: [
        decoration(DECORATIONS.contrast, [rtl ? W - 80 : 70, 60, 10, 130], { fill: theme.accent }),
        ...column(titles, [rtl ? 70 : 100, 60, W - 170, 130], { valign: 'middle', color }),
        ...column(texts, [100, 230, W - 200, H - 290], { color }),
        ...others,
        ...pile(pictures, [rtl ? 100 : W - 560, 230, 460, H - 290]),
      ],
    }
  },

  picture({ titles, texts, pictures, others }, { theme, stageW, rtl }) {
    if (!pictures.length) return null
    // For 1280 px the words get 540 of the 640 px in their half: from 50 when the picture is at
    // the right, from 690 when it is at the left.
    const half = stageW / 2
    const pictureX = rtl ? 0 : half
    const [x, w] = [rtl ? half + 50 : 50, half - 100]
    const fill = mix(theme.accent, isDark(theme.bg) ? theme.bg : WHITE, 0.8)
    return {
      label: 'صورة بنصف الشريحة',
      els: [
        decoration(DECORATIONS.picture, [pictureX, 0, half, H], { fill }),
        ...pile(pictures.slice(0, 1), [pictureX + 30, 30, half - 60, H - 60]),
        ...column(titles, [x, 70, w, 150], { valign: 'bottom' }),
        ...column(texts, [x, 250, w, H - 320]),
        ...pile(pictures.slice(1), [x, 250, w, 200], 20),
        ...others,
      ],
    }
  },

  frame({ titles, texts, pictures, others }, { theme, stageW: W }) {
    // Without a fill the background shows through, and the frame can lie under all the words.
    const outline = { shape: 'roundRect', fill: 'none', line: theme.accent, lineW: 3 }
    return {
      label: 'إطار',
      bg: isDark(theme.bg) ? undefined : mix(theme.accent, WHITE, 0.94),
      els: [
        decoration(DECORATIONS.frame, [30, 30, W - 60, H - 60], outline),
        ...column(titles, [90, 70, W - 180, 120], { align: 'center', valign: 'middle' }),
        ...column(texts, [110, 210, W - 220, H - 290]),
        ...others,
        ...pile(pictures, [W / 2 - 220, 210, 440, H - 290]),
      ],
    }
  },
}
