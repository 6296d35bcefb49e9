// The renderer of slides: wherever one is seen, it is drawn from here.
export { CameraView } from './CameraView'
export { SlideContext, SlideScope } from './context'
export { effectFilter } from './looks'
export { ElementView, SlideView } from './SlideView'
export { shapePath } from './shapePath'
export { shrinkToFit } from './shrink'
export { TableView } from './TableView'
export { textHtml } from './textHtml'
