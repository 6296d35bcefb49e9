// Everything that takes part in the pages of a document, in the order in which it is drawn.
import type { PageContributor } from './contributor'
import { letterheadSections } from './draw/letterhead'
import { changeBars } from './parts/changeBars'
import { hyphenation } from './parts/hyphenation'
import { pageLayers } from './parts/layers'
import { leaningMarks } from './parts/leaningMarks'
import { lineNumbers } from './parts/lineNumbers'
import { placedPictures } from './parts/placed'
import { tabs } from './parts/tabs'

export const pageContributors: readonly PageContributor[] = [
  letterheadSections,
  hyphenation,
  tabs,
  pageLayers,
  placedPictures,
  leaningMarks,
  lineNumbers,
  changeBars,
]
