// Everything that takes part in the pages of a document, in the order in which it is drawn.
import type { PageContributor } from './contributor'

export const pageContributors: readonly PageContributor[] = []
