// Printed pages: a sheet's cells, objects, headers and footers drawn on paper, for the printer and for the screen.

import './print.css'

export { type PrintJob, printJob } from './job'
export { drawPage } from './page'
export { boxesOf, cellAt, type PagePlan, planOf } from './plan'
export { MOST_PAGES, PrintView } from './view'
