// The lists of slides: thumbnails, the slide sorter, and the Slide Master alone.

export { SLIDE_LIST_KEYS } from './keys'
export { MasterList, SlideList, SlideSorter } from './SlideList'
