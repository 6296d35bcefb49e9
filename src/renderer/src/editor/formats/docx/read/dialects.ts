// What the same XML means in a file that this program wrote last, and in one of Word or another program. Who began the
// document is another question: the names that this program gave still mean the same.

export interface Dialect {
  /** The whole file is kept, to be written into again. */
  isKept: boolean
  /** Paragraph styles tell code, titles of contents, the end of a table in a list and the user's own styles. */
  stylesNameBlocks: boolean
  /** Their ids follow from their names. */
  renamesStyles: boolean
  /** A style whose lines begin at its side was given that alignment; elsewhere each style has one. */
  stylesAreAligned: boolean
  /** Headings are found by the names of their styles, not by outline levels or what the contents list. */
  stylesNameHeadings: boolean
  /** Controls around blocks, and those of pictures, are controls here too. */
  keepsControls: boolean
  /** Title, date and the like are fields here too, also in headers. */
  keepsFields: boolean
  /** Headers and footers come from the document's settings, but for those of another file. */
  setsBands: boolean
  /** Cells have the look of their table written out on them. */
  writesOutLooks: boolean
  /** Text without a colour is white on a dark ground. */
  colorsItself: boolean
  /** Notes may hold pictures. */
  notesHavePictures: boolean
  /** Pictures have the layers and sides that this program writes. */
  placesPictures: boolean
  /** A picture beside the text may be anchored anywhere in its paragraph. */
  anchorsAnywhere: boolean
  /** A tab to a stop at the end of the line leads to a page number. */
  leadsToLineEnd: boolean
  /** The language of a run is the one that it is proofread in. */
  tellsLanguages: boolean
  /** The large first letter of a paragraph is bold by itself. */
  hasBoldCaps: boolean
  /** Hidden text stays away. */
  hidesText: boolean
  /** What shows otherwise here is told on opening. */
  warns: boolean
  /** Distances that are not given are those of the style, and neighbours of one style may have none. */
  spacesByStyle: boolean
  /** A list goes on after other text, on whatever level, and gives its items their indents. */
  listsGoOn: boolean
  /** Numbers look like the end of their paragraph. */
  numbersHaveLooks: boolean
  /** Each paragraph says which way it runs, and its list with it. */
  paragraphsHaveSides: boolean
  /** A line runs from right to left by itself where its letters do. */
  linesFollowLetters: boolean
  /** A page may end inside lists and paragraphs with footnotes. */
  fillsPages: boolean
  /** A heading that begins a page says that it has no space above it. */
  closesTops: boolean
  /** The widths of a table that fits its contents are those that it had on its page. */
  fitsTables: boolean
  /** Rows of tables may end in cells where this program has left their line open. */
  fillsOpenEnds: boolean
  /** A page break and the end of a section in one paragraph lead to the same new page. */
  endsPagesOnce: boolean
  /** Several documents may stand in one text. */
  joinsDocuments: boolean
  /** The text of one field may stand in several. */
  repeatsFields: boolean
}

export const OWN: Dialect = {
  isKept: false,
  stylesNameBlocks: true,
  renamesStyles: false,
  stylesAreAligned: true,
  stylesNameHeadings: true,
  keepsControls: true,
  keepsFields: true,
  setsBands: true,
  writesOutLooks: true,
  colorsItself: false,
  notesHavePictures: true,
  placesPictures: true,
  anchorsAnywhere: false,
  leadsToLineEnd: true,
  tellsLanguages: true,
  hasBoldCaps: true,
  hidesText: false,
  warns: false,
  spacesByStyle: false,
  listsGoOn: false,
  numbersHaveLooks: false,
  paragraphsHaveSides: false,
  linesFollowLetters: true,
  fillsPages: false,
  closesTops: true,
  fitsTables: true,
  fillsOpenEnds: false,
  endsPagesOnce: false,
  joinsDocuments: true,
  repeatsFields: false,
}

export const WORD: Dialect = {
  isKept: true,
  stylesNameBlocks: false,
  renamesStyles: false,
  stylesAreAligned: false,
  stylesNameHeadings: false,
  keepsControls: false,
  keepsFields: false,
  setsBands: false,
  writesOutLooks: false,
  colorsItself: true,
  notesHavePictures: false,
  placesPictures: false,
  anchorsAnywhere: true,
  leadsToLineEnd: false,
  tellsLanguages: false,
  hasBoldCaps: false,
  hidesText: true,
  warns: true,
  spacesByStyle: true,
  listsGoOn: true,
  numbersHaveLooks: true,
  paragraphsHaveSides: true,
  linesFollowLetters: false,
  fillsPages: true,
  closesTops: false,
  fitsTables: false,
  fillsOpenEnds: false,
  endsPagesOnce: false,
  joinsDocuments: false,
  repeatsFields: false,
}

/** Begun here, and saved by another program since. */
export const RESAVED: Dialect = {
  ...WORD,
  stylesNameBlocks: true,
  keepsControls: true,
  keepsFields: true,
  hasBoldCaps: true,
  linesFollowLetters: true,
  closesTops: true,
  fillsOpenEnds: true,
  joinsDocuments: true,
}
