// The flag that lets a change pass untracked.

/** Transaction metadata: accepting, rejecting and loading content set it. */
export const TRACK_SKIP = 'trackSkip'

/** Its value where deleted words come back with the revisions that they had. That is allowed also where all edits must be tracked. */
export const RETURNED = 'returned'

/** Its values where changes are accepted or rejected. */
export const [ACCEPTED, REJECTED] = ['accepted', 'rejected'] as const

/** Its value where the text follows what was decided. */
export const SETTLED = 'settled'
