// What shapes are called in a presentation file.

import type { DateFormat } from '../../model'

/** Begins the names of the Slide Master's shapes, which stand on every slide that shows the master. */
export const MASTER_NAME = 'Slidmere Master'
export const PROGRAM_NAME = 'Slidmere'
/** Ends the name of a date there that stays as it is. */
export const FIXED_DATE = 'dated'
export const THEME_NAME = 'Slidmere'
export const BAND_NAME = 'Band' // the theme's stripe along the top
/** With its place behind it, the name of an object that has none. */
export const OBJECT_NAMES = {
  text: 'TextBox',
  shape: 'Shape',
  image: 'Picture',
  ink: 'Ink',
  table: 'Table',
  media: 'Media',
  camera: 'Cameo',
  zoom: 'Slide Zoom',
}
export const DEFAULT_NAMES = Object.values(OBJECT_NAMES)
export const NARRATION_NAME = 'Narration'

/** From an element's shape to the preset geometry. */
export const PPTX_SHAPES: Readonly<Record<string, string>> = {
  rect: 'rect',
  roundRect: 'roundRect',
  ellipse: 'ellipse',
  triangle: 'triangle',
  diamond: 'diamond',
  rightArrow: 'rightArrow',
  leftArrow: 'leftArrow',
  star: 'star5',
  hexagon: 'hexagon',
  line: 'line',
  callout: 'wedgeRectCallout',
}

/** From an automatic date's format to the field that other programs keep up to date. */
export const DATE_FIELDS: Readonly<Record<DateFormat, string>> = {
  short: 'datetime1',
  medium: 'datetime5',
  long: 'datetime3',
  full: 'datetime2',
  time: 'datetime8',
}

/** From a numbered list's type to the scheme of automatic numbering. */
export const NUMBERINGS: Readonly<Record<string, string>> = {
  1: 'arabicPeriod',
  a: 'alphaLcPeriod',
  A: 'alphaUcPeriod',
  i: 'romanLcPeriod',
  I: 'romanUcPeriod',
}

/** The element in which an object says what else a deck knows of it. Other programs pass over it. */
export const OWN_OBJECT = 'slideObject'
export const OWN_NAMESPACE = 'urn:slidmere:presentation'
/** Of the presentation: the theme and its look as they were chosen. */
export const OWN_DESIGN = 'deckDesign'
