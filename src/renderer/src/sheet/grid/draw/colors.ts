// The colours of the canvas, which cannot read the style sheet's variables.

export const ACCENT = '#107c41'
export const PAPER = '#ffffff'
export const TEXT = '#000000'
export const GRIDLINE = '#e2e4e7'
export const FROZEN_LINE = '#9aa3ad'

export const HEAD_BG = '#f5f6f7'
export const HEAD_ACTIVE = '#d3e8dc'
export const HEAD_TEXT = '#444444'
export const HEAD_FILTERED = '#1d4ed8'
export const HEAD_LINE = '#d0d4d9'
export const SELECT_ALL = '#b5bcc4'
export const GUTTER = '#fafbfc'

/**
 * ACCENT's #107c41 in decimals, to which an alpha is added, here and in AREA_SHADE. A new accent
 * has to be carried over to both by hand.
 */
export const SHADE = 'rgba(16, 124, 65, 0.1)'
export const AREA_SHADE = 'rgba(16, 124, 65, 0.18)'
export const SPILL = '#5b9bd5'

export const MANUAL_BREAK = '#2563eb'
export const PRINT_AREA = '#6b7280'
/**
 * The two greys are translucent because the preview is painted over the cells, which have to show
 * through.
 */
export const PREVIEW = {
  outside: 'rgba(120, 120, 120, 0.35)',
  label: 'rgba(150, 150, 150, 0.35)',
  line: '#1f4fd6',
}

export const FILTER = { outline: '#8a949e', glyph: '#4b5563' }
export const MARKS = { comment: '#7c3aed', resolved: '#9ca3af', note: '#c00000' }
export const CHECK_OUTLINE = '#6b7280'
export const TYPE_MARK = '#3f6fb5'
