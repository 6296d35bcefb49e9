// The renderer of slides: wherever one is seen, it is drawn from here.
export { SlideContext, SlideScope } from './context'
export { effectFilter, shapePaint } from './elementLook'
export { ElementView, SlideView } from './SlideView'
export { shrinkOnSlides, shrinkToFit } from './shrink'
export { TableView } from './TableView'
export { columnNeeds, tableHeights } from './tableHeights'
export { textHtml } from './textHtml'
export { wordsHeights } from './wordsHeights'
