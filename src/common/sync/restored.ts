/** Whoever goes back to a version says so in this map first, in the same update. */
export const RESTORED = 'restored'
