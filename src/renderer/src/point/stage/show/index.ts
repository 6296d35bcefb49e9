// A running show on screen.
export { SlideShow } from './SlideShow'
