// The built-in themes, palettes, font pairs and effects. Decks store their ids.
// biome-ignore-all format: one entry, one line

export interface DeckTheme {
  /**
   * Unique within its own table only: 'violet' is both a theme and a palette. A changed id would
   * leave decks that stored the old one without a match.
   */
  id: string
  label: string
  bg: string
  /**
   * Left out for a plain background. Title and text have to be readable on both colours, as in
   * 'night', which runs from #14161c to #232838 under a white title.
   */
  bg2?: string // the background runs from bg to it
  title: string
  text: string
  /**
   * Where a theme has `accents`, this is the first of them and `accent2` the second. 'facet' has
   * #90c226 and #54a021 in both places, so change them together.
   */
  accent: string
  accent2: string
  /**
   * Eight of the built-in themes leave this out, so it may be undefined.
   */
  accents?: readonly string[] // six
  /**
   * Kept apart from `accents`, so that a choice of other colours does not overwrite them. No
   * built-in theme sets it.
   */
  fileAccents?: readonly string[] // those of the file that the deck came from, whatever colours were chosen since
  /**
   * A CSS font list, not a single name. Names with spaces carry their own quotes inside the
   * string.
   */
  font: string
  titleFont: string
  /**
   * No built-in theme has both a band and a second background colour.
   */
  band?: boolean // along the top edge, in the accent
  /**
   * No built-in theme names one. The type is a plain string, so the compiler accepts an id that is
   * not in EFFECTS.
   */
  effect?: string
}

/**
 * The browser takes the first of these that is installed and has the letter, and `sans-serif`
 * catches the rest.
 */
export const ARABIC_FONT = "'Segoe UI', Tahoma, Arial, sans-serif"

/**
 * Titles and text get the same font, so a theme with two different ones has to set `titleFont`
 * after the spread. Called with nothing, it gives ARABIC_FONT.
 */
const fonts = (font = ARABIC_FONT) => ({ font, titleFont: font })

/**
 * The dark themes, 'night', 'ocean', 'violet', 'ion' and 'gallery', have white titles, and the
 * light ones dark titles. Keep that pairing when a background changes.
 */
export const THEMES: readonly DeckTheme[] = [
  { id: 'plain', label: 'سمة Office البسيطة', bg: '#ffffff', title: '#1d2733', text: '#2b2f36', accent: '#c43e1c', accent2: '#2e75b6', ...fonts() },
  { id: 'veltri', label: 'قرمزي', bg: '#ffffff', title: '#0e0e10', text: '#2b2c31', accent: '#a8141c', accent2: '#6038c8', ...fonts(), band: true },
  { id: 'night', label: 'ليلي', bg: '#14161c', bg2: '#232838', title: '#ffffff', text: '#d9dde6', accent: '#f4b740', accent2: '#5fb3f9', ...fonts() },
  { id: 'ocean', label: 'محيط', bg: '#0f4c75', bg2: '#1b6ca8', title: '#ffffff', text: '#e6f1fa', accent: '#ffd166', accent2: '#9ad1d4', ...fonts() },
  { id: 'forest', label: 'غابة', bg: '#f3f7f1', title: '#1f4d2b', text: '#2d3a2f', accent: '#3f7d3a', accent2: '#c08a2b', ...fonts(), band: true },
  { id: 'sunset', label: 'غروب', bg: '#fff4ec', bg2: '#ffe1cc', title: '#7a2e0e', text: '#4a2a1c', accent: '#e8590c', accent2: '#c2255c', ...fonts() },
  { id: 'violet', label: 'بنفسجي', bg: '#2a1f4a', bg2: '#46327a', title: '#ffffff', text: '#e7e1f7', accent: '#c4a1ff', accent2: '#ff9fd2', ...fonts() },
  { id: 'slate', label: 'رمادي هادئ', bg: '#eef1f4', title: '#22303c', text: '#33424f', accent: '#0f6e6e', accent2: '#b5483b', ...fonts(), band: true },
  { id: 'facet', label: 'أوجه', bg: '#ffffff', title: '#2c5f2d', text: '#2b3a2c', accent: '#90c226', accent2: '#54a021', accents: ['#90c226', '#54a021', '#e6b91e', '#e76618', '#c42f1a', '#918655'], ...fonts("'Trebuchet MS', 'Segoe UI', sans-serif"), band: true },
  { id: 'ion', label: 'أيون', bg: '#0e5a57', bg2: '#0b4644', title: '#ffffff', text: '#e3f2f1', accent: '#b01513', accent2: '#ea6312', accents: ['#b01513', '#ea6312', '#e6b729', '#6aac90', '#5f9c9d', '#9e5e9b'], ...fonts("'Century Gothic', 'Segoe UI', sans-serif") },
  { id: 'retrospect', label: 'استعادي', bg: '#f6f2e9', title: '#5c3a12', text: '#3d3427', accent: '#e48312', accent2: '#bd582c', accents: ['#e48312', '#bd582c', '#865640', '#9b8357', '#c2bc80', '#94a088'], ...fonts("Georgia, 'Times New Roman', serif") },
  { id: 'integral', label: 'متكامل', bg: '#ffffff', title: '#1b2a4a', text: '#2b3445', accent: '#1cade4', accent2: '#2683c6', accents: ['#1cade4', '#2683c6', '#27ced7', '#42ba97', '#3e8853', '#62a39f'], ...fonts("Tahoma, 'Segoe UI', sans-serif"), band: true },
  { id: 'gallery', label: 'معرض', bg: '#1c1c1c', title: '#ffffff', text: '#dcdcdc', accent: '#9c27b0', accent2: '#ff4081', accents: ['#9c27b0', '#ff4081', '#ff9100', '#ffd600', '#00b0ff', '#64dd17'], ...fonts() },
]

/**
 * Six, as in each palette below. The first is also `accent2` of 'plain', written out in both
 * places, so a change to one does not reach the other.
 */
export const DEFAULT_ACCENTS = ['#2e75b6', '#e8590c', '#7f7f7f', '#f4b740', '#5b9bd5', '#70ad47']

/**
 * A palette has six accents and a title colour but no background or text colour. The order of the
 * accents counts: those of 'gray' alternate between lighter and darker, so that neighbours differ
 * clearly, and sorting them would lose that. 'orange' has the same six as the theme 'retrospect',
 * with another title colour.
 */
export const PALETTES = [
  { id: 'office', label: 'Office', accents: ['#4472c4', '#ed7d31', '#a5a5a5', '#ffc000', '#5b9bd5', '#70ad47'], title: '#44546a' },
  { id: 'office2007', label: 'Office 2007 - 2010', accents: ['#4f81bd', '#c0504d', '#9bbb59', '#8064a2', '#4bacc6', '#f79646'], title: '#1f497d' },
  { id: 'gray', label: 'تدرج الرمادي', accents: ['#7f7f7f', '#595959', '#a5a5a5', '#3f3f3f', '#bfbfbf', '#262626'], title: '#262626' },
  { id: 'blueWarm', label: 'أزرق دافئ', accents: ['#4a66ac', '#629dd1', '#297fd5', '#7f8fa9', '#5aa2ae', '#9d90a0'], title: '#242852' },
  { id: 'blue', label: 'أزرق', accents: ['#0f6fc6', '#009dd9', '#0bd0d9', '#10cf9b', '#7cca62', '#a5c249'], title: '#17406d' },
  { id: 'blueGreen', label: 'أزرق مخضر', accents: ['#3494ba', '#58b6c0', '#75bda7', '#7a8c8e', '#84acb6', '#2683c6'], title: '#373545' },
  { id: 'green', label: 'أخضر', accents: ['#549e39', '#8ab833', '#c0cf3a', '#029676', '#4ab5c4', '#0989b1'], title: '#455f51' },
  { id: 'yellow', label: 'أصفر', accents: ['#ffca08', '#f8931d', '#ce8d3e', '#ec7016', '#e64823', '#9c6a6a'], title: '#4e3b30' },
  { id: 'orange', label: 'برتقالي', accents: ['#e48312', '#bd582c', '#865640', '#9b8357', '#c2bc80', '#94a088'], title: '#637052' },
  { id: 'red', label: 'أحمر', accents: ['#a5300f', '#d55816', '#e19825', '#b19c7d', '#7f5f52', '#b27d49'], title: '#323232' },
  { id: 'violet', label: 'بنفسجي', accents: ['#ad84c6', '#8784c7', '#5d739a', '#6997af', '#84acb6', '#6f8183'], title: '#373545' },
  { id: 'paper', label: 'ورقي', accents: ['#a5b592', '#f3a447', '#e7bc29', '#d092a7', '#9c85c0', '#809ec2'], title: '#444d26' },
  { id: 'marquee', label: 'سرادق', accents: ['#418ab3', '#a6b727', '#f69200', '#838383', '#fec306', '#df5327'], title: '#5e5e5e' },
  { id: 'slipstream', label: 'انسياب', accents: ['#4e67c8', '#5eccf3', '#a7ea52', '#5dceaf', '#ff8021', '#f14124'], title: '#212745' },
]

/**
 * `title` and `body` correspond to `titleFont` and `font` of a theme, so a pair cannot simply be
 * spread into one. In a palette `title` is a colour, here it is a font list. Each list ends in a
 * generic family, for devices without the named fonts. 'typesetting' uses its own font for titles
 * only and has Tahoma for the body.
 */
export const FONT_PAIRS = [
  { id: 'office', label: 'Office', title: "'Calibri Light', Calibri, sans-serif", body: 'Calibri, sans-serif' },
  { id: 'segoe', label: 'Segoe UI', title: "'Segoe UI Semibold', 'Segoe UI', sans-serif", body: "'Segoe UI', sans-serif" },
  { id: 'arial', label: 'Arial', title: 'Arial, sans-serif', body: 'Arial, sans-serif' },
  { id: 'tahoma', label: 'Tahoma', title: 'Tahoma, sans-serif', body: 'Tahoma, sans-serif' },
  { id: 'georgia', label: 'Georgia', title: 'Georgia, serif', body: 'Georgia, serif' },
  { id: 'times', label: 'Times New Roman', title: "'Times New Roman', serif", body: "'Times New Roman', serif" },
  { id: 'cambria', label: 'Cambria / Calibri', title: 'Cambria, serif', body: 'Calibri, sans-serif' },
  { id: 'gothic', label: 'Century Gothic', title: "'Century Gothic', sans-serif", body: "'Century Gothic', sans-serif" },
  { id: 'sakkal', label: 'Sakkal Majalla', title: "'Sakkal Majalla', serif", body: "'Sakkal Majalla', serif" },
  { id: 'traditional', label: 'Traditional Arabic', title: "'Traditional Arabic', serif", body: "'Traditional Arabic', serif" },
  { id: 'simplified', label: 'Simplified Arabic', title: "'Simplified Arabic', sans-serif", body: "'Simplified Arabic', sans-serif" },
  { id: 'typesetting', label: 'Arabic Typesetting', title: "'Arabic Typesetting', serif", body: 'Tahoma, sans-serif' },
]

/**
 * `en` is there for 'raised' alone, so whoever reads it has to allow for undefined.
 */
export const EFFECTS: readonly { id: string; label: string; en?: string }[] = [
  { id: 'flat', label: 'مسطّح' },
  { id: 'subtle', label: 'ظل خفيف' },
  { id: 'raised', label: 'بارز', en: 'Raised' },
  { id: 'outline', label: 'حدود داكنة' },
]
