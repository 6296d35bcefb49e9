// The flag that lets a change pass untracked.

/** Transaction metadata: accepting, rejecting and loading content set it. */
export const TRACK_SKIP = 'trackSkip'
